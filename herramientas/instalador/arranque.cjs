// Where the installed program begins, inside its executable: it finds the files of its version, or says that they fail.
// `construir.ts` puts VERSION before it.
const { spawnSync } = require('node:child_process');
const { createRequire } = require('node:module');

// Of the program's own files none can be counted on here.
const AVISAR = "(New-Object -ComObject WScript.Shell).Popup($env:TAVOL_AVISO, 0, 'Tavol', 0x1030)";

async function arrancar() {
  await createRequire(process.execPath)(`./versiones/${VERSION}/desktop/entrada.cjs`);
}

arrancar().catch((error) => {
  console.error(error);
  // The installer, which has a version check itself, needs only the exit code.
  if (!process.argv.includes('--comprobar')) {
    const TAVOL_AVISO = `Tavol no puede arrancar: le falta algún archivo o está dañado, quizá por el antivirus.

Vuelve a instalarlo con su instalador: los datos no se tocan.

Motivo: ${error.message}`;
    // It hides its console itself: `windowsHide` may hide the message too.
    const oculto = ['-NoProfile', '-NonInteractive', '-WindowStyle', 'Hidden'];
    spawnSync('powershell.exe', [...oculto, '-Command', AVISAR], {
      env: { ...process.env, TAVOL_AVISO },
      stdio: 'ignore',
    });
  }
  process.exit(1);
});
