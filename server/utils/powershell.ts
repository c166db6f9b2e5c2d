import { execFile } from 'node:child_process';

// Without it whatever has an accent arrives garbled, and is never found.
const EN_UTF8 = 'try { [Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false } catch { }; ';

/**
 * Gives what the commands write, and fails with what they say. In place of commands it takes a script file with
 * its arguments, which sees to its own UTF-8.
 */
export function ejecutarPowerShell(orden: string | string[], topeMs = 15_000): Promise<string> {
  const propios = typeof orden === 'string' ? ['-Command', EN_UTF8 + orden] : ['-File', ...orden];
  return new Promise((resolver, rechazar) => {
    execFile(
      'powershell.exe',
      ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', ...propios],
      { windowsHide: true, timeout: topeMs, encoding: 'utf8' },
      (error, salida, errores) => {
        if (!error) return resolver(salida);
        const textos = [errores, salida, error.message].map((texto) => texto.trim());
        rechazar(
          new Error(textos.find(Boolean) ?? 'Error desconocido al ejecutar PowerShell', { cause: error }),
        );
      },
    );
  });
}

/** A text as PowerShell reads it, which takes a curly quote for a straight one. */
export const literal = (texto: string): string => `'${texto.replace(/['‘’‚‛]/g, '$&$&')}'`;
