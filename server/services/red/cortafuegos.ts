// The Windows firewall rules that let the restaurant's own network reach this PC.
import type { DireccionLocal, EstadoCortafuegos } from '../../../comun/tipos/red.ts';
import { interfacesDeRed } from '../../utils/network.ts';
import { ejecutarPowerShell, literal } from '../../utils/powershell.ts';

/**
 * Queries, removal and creation find the rule by this display name alone. With another name, a
 * rule already on a PC would no longer be found, and the state would read 'no'.
 */
export const NOMBRE_REGLA = 'Tavol (red local)';
const NOMBRE_REGLA_MDNS = 'Tavol (mDNS)';

/**
 * A caller may replace part of this; whatever it leaves out comes from `REAL`.
 */
interface Entorno {
  ruta: string;
  ejecutar: typeof ejecutarPowerShell;
  plataforma: string;
}

const REAL: Entorno = { ruta: process.execPath, ejecutar: ejecutarPowerShell, plataforma: process.platform };

export const direccionesLocales = (port: number): DireccionLocal[] =>
  interfacesDeRed().map((una) => ({ ...una, url: `http://${una.direccion}:${port}` }));

/**
 * At the program's first start Windows asks whether to let the network in. «Cancelar», or any answer of a user who
 * is no administrator, leaves rules that forbid it, and those win over every rule that allows.
 */
const buscarBloqueos = (ruta: string): string => `
$bloqueos = @(Get-NetFirewallApplicationFilter -ErrorAction SilentlyContinue |
  Where-Object { $_.Program -eq ${literal(ruta)} } | Get-NetFirewallRule | Where-Object {
    $_.Enabled -eq 'True' -and $_.Direction -eq 'Inbound' -and $_.Action -eq 'Block' -and $_.Profile -ne 'Public'
  })
`;

/**
 * It prints one `KEY=value` line per fact, and `interpretarEstado` reads them back, so both must
 * change together. A `REGLA` line comes out whether the rule exists or not: its absence means that
 * the query did not get that far.
 */
const consulta = (ruta: string): string => `${buscarBloqueos(ruta)}
foreach ($b in $bloqueos) { 'BLOQUEO=' + $b.DisplayName }
$reglas = @(Get-NetFirewallRule -DisplayName ${literal(NOMBRE_REGLA)} -ErrorAction SilentlyContinue)
if ($reglas.Count -eq 0) { 'REGLA=no' } else {
  'REGLA=si'
  foreach ($r in $reglas) {
    'HABILITADA=' + $r.Enabled
    'PERFIL=' + $r.Profile
    foreach ($f in @($r | Get-NetFirewallApplicationFilter)) { 'PROGRAMA=' + $f.Program }
  }
}
foreach ($n in @(Get-NetConnectionProfile -ErrorAction SilentlyContinue)) { 'RED=' + $n.Name + '|' + $n.NetworkCategory }
exit 0
`;

/**
 * The order of the checks decides the answer: query failed, blocked, no rule, rule of another
 * program, and only then enabled or not.
 */
export function interpretarEstado(salida: string, ruta: string): Omit<EstadoCortafuegos, 'soportado'> {
  const lineas = salida
    .split(/\r?\n/)
    .map((linea) => linea.trim())
    .filter(Boolean);
  // Only the prefix is cut, so a later `=` stays in the value: 'RED=Casa=2|Private' gives
  // 'Casa=2|Private'.
  const valores = (nombre: string): string[] =>
    lineas.filter((l) => l.startsWith(`${nombre}=`)).map((l) => l.slice(nombre.length + 1));
  // 'Bar|Private' becomes nombre 'Bar' and categoria 'Private'; without a bar the whole text is
  // the name.
  const redes = valores('RED').map((red) => {
    const corte = red.indexOf('|');
    return corte < 0
      ? { nombre: red, categoria: '' }
      : { nombre: red.slice(0, corte), categoria: red.slice(corte + 1) };
  });
  const regla = valores('REGLA')[0];
  if (regla === undefined) return { estado: 'desconocido', redes };
  // This goes before any look at the allowing rule, because a block beats it: with REGLA=si and
  // HABILITADA=True the PC still cannot be reached.
  if (valores('BLOQUEO').length) return { estado: 'bloqueada', redes };
  if (regla === 'no') return { estado: 'no', redes };
  // Windows paths ignore case, so they are compared in lower case. A rule made for an executable
  // in another folder does not let this one in.
  const esEsta = valores('PROGRAMA').some((programa) => programa.toLowerCase() === ruta.toLowerCase());
  if (!esEsta) return { estado: 'otra-ruta', redes };
  const habilitada = valores('HABILITADA').some((valor) => /^(true|1)$/i.test(valor));
  return { estado: habilitada ? 'activa' : 'desactivada', redes };
}

export async function estadoFirewall(entorno: Partial<Entorno> = {}): Promise<EstadoCortafuegos> {
  const { ruta, ejecutar, plataforma } = { ...REAL, ...entorno };
  if (plataforma !== 'win32') return { soportado: false, estado: 'desconocido', redes: [] };
  // A failed or timed out query becomes empty output, which has no `REGLA` line and so reads as
  // 'desconocido' with no networks.
  const salida = await ejecutar(consulta(ruta), 20_000).catch((error) => {
    console.error('[red] no se pudo consultar el cortafuegos:', error.message);
    return '';
  });
  return { soportado: true, ...interpretarEstado(salida, ruta) };
}

// Without a name `Remove-NetFirewallRule` removes every rule of the PC: none is left to what a pipe may bring.
const scriptCrearRegla = (ruta: string): string => `
$ErrorActionPreference = 'Stop'
${buscarBloqueos(ruta)}
foreach ($b in $bloqueos) { Remove-NetFirewallRule -Name $b.Name }
Remove-NetFirewallRule -DisplayName ${literal(NOMBRE_REGLA)} -ErrorAction SilentlyContinue
New-NetFirewallRule -DisplayName ${literal(NOMBRE_REGLA)} -Direction Inbound -Action Allow -Protocol TCP -Program ${literal(ruta)} -Profile Private,Domain | Out-Null
Remove-NetFirewallRule -DisplayName ${literal(NOMBRE_REGLA_MDNS)} -ErrorAction SilentlyContinue
New-NetFirewallRule -DisplayName ${literal(NOMBRE_REGLA_MDNS)} -Direction Inbound -Action Allow -Protocol UDP -LocalPort 5353 -Profile Private,Domain | Out-Null
`;

/**
 * The script travels encoded, so that no quoting can break it on its way through the administrator prompt.
 * Without `Stop`, a prompt that the user refuses would end with code 0.
 */
function comandoElevado(ruta: string): string {
  // `-EncodedCommand` expects base64 of UTF-16LE text; UTF-8 bytes would reach PowerShell as
  // garbage.
  const codificado = Buffer.from(scriptCrearRegla(ruta), 'utf16le').toString('base64');
  // `-Wait` and `-PassThru` together hand back the finished process, so that the elevated script's
  // exit code becomes this one's. Base64 holds no quotes and fits between the single ones.
  return `$ErrorActionPreference = 'Stop'; $p = Start-Process powershell.exe -Verb RunAs -Wait -PassThru -WindowStyle Hidden -ArgumentList '-NoProfile','-ExecutionPolicy','Bypass','-EncodedCommand','${codificado}'; exit $p.ExitCode`;
}

interface ResultadoApertura {
  ok: boolean;
  firewall?: EstadoCortafuegos;
  motivo?: string;
}

export async function abrirFirewall(entorno: Partial<Entorno> = {}): Promise<ResultadoApertura> {
  const { ruta, ejecutar, plataforma } = { ...REAL, ...entorno };
  if (plataforma !== 'win32') return { ok: false, motivo: 'Solo disponible en Windows.' };
  // The two minutes include the time the user takes to answer the prompt. The outcome only picks
  // the message below; it does not decide success.
  const permitido = await ejecutar(comandoElevado(ruta), 120_000).then(
    () => true,
    () => false,
  );
  // The rule is read back with the same path and runner, and only 'activa' counts as opened, even
  // if the command ended well.
  const firewall = await estadoFirewall({ ruta, ejecutar, plataforma });
  if (firewall.estado === 'activa') return { ok: true, firewall };
  const motivo = permitido
    ? 'No se pudo comprobar que la regla quedara creada.'
    : 'Windows no dio permiso de administrador (o se canceló el aviso). Inténtalo de nuevo y pulsa «Sí».';
  return { ok: false, firewall, motivo };
}
