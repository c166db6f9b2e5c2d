// The Windows firewall rules that let the restaurant's own network reach this PC.
import { execFile } from 'node:child_process';
import type { DireccionLocal, EstadoCortafuegos } from '../../../comun/tipos/red.ts';
import { interfacesIPv4 } from '../../utils/network.ts';

export const NOMBRE_REGLA = 'Tavol (red local)';
const NOMBRE_REGLA_MDNS = 'Tavol (mDNS)';

type Ejecutar = (script: string, limiteMs?: number) => Promise<{ codigo: number; salida: string }>;

interface Entorno {
  ruta: string;
  ejecutar: Ejecutar;
  plataforma: string;
}

const REAL: Entorno = { ruta: process.execPath, ejecutar: ejecutarPowerShell, plataforma: process.platform };

const ADAPTADOR_VIRTUAL = /vethernet|wsl|hyper-v|virtualbox|vmware|docker|vpn|tailscale|loopback/i;

export function direccionesLocales(port: number): DireccionLocal[] {
  const todas = interfacesIPv4()
    .filter(({ direccion }) => !direccion.startsWith('169.254.'))
    .map((d) => ({ ...d, url: `http://${d.direccion}:${port}` }));
  const reales = todas.filter(({ interfaz }) => !ADAPTADOR_VIRTUAL.test(interfaz));
  return reales.length ? reales : todas;
}

function ejecutarPowerShell(script: string, limiteMs = 20_000): ReturnType<Ejecutar> {
  const argumentos = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', script];
  return new Promise((resolver) => {
    execFile('powershell.exe', argumentos, { timeout: limiteMs, windowsHide: true }, (error, stdout) => {
      const codigo = error ? (typeof error.code === 'number' ? error.code : 1) : 0;
      resolver({ codigo, salida: String(stdout) });
    });
  });
}

const literal = (texto: string): string => `'${texto.replaceAll("'", "''")}'`;

const CONSULTA = `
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
`;

export function interpretarEstado(salida: string, ruta: string): Omit<EstadoCortafuegos, 'soportado'> {
  const lineas = salida
    .split(/\r?\n/)
    .map((linea) => linea.trim())
    .filter(Boolean);
  const valores = (nombre: string): string[] =>
    lineas.filter((l) => l.startsWith(`${nombre}=`)).map((l) => l.slice(nombre.length + 1));
  const redes = valores('RED').map((red) => {
    const corte = red.indexOf('|');
    return corte < 0
      ? { nombre: red, categoria: '' }
      : { nombre: red.slice(0, corte), categoria: red.slice(corte + 1) };
  });
  const regla = valores('REGLA')[0];
  if (regla === undefined) return { estado: 'desconocido', redes };
  if (regla === 'no') return { estado: 'no', redes };
  const esEsta = valores('PROGRAMA').some((programa) => programa.toLowerCase() === ruta.toLowerCase());
  if (!esEsta) return { estado: 'otra-ruta', redes };
  const habilitada = valores('HABILITADA').some((valor) => /^(true|1)$/i.test(valor));
  return { estado: habilitada ? 'activa' : 'desactivada', redes };
}

export async function estadoFirewall(entorno: Partial<Entorno> = {}): Promise<EstadoCortafuegos> {
  const { ruta, ejecutar, plataforma } = { ...REAL, ...entorno };
  if (plataforma !== 'win32') return { soportado: false, estado: 'desconocido', redes: [] };
  const { codigo, salida } = await ejecutar(CONSULTA);
  if (codigo !== 0 && !salida.trim()) return { soportado: true, estado: 'desconocido', redes: [] };
  return { soportado: true, ...interpretarEstado(salida, ruta) };
}

const scriptCrearRegla = (ruta: string): string => `
$ErrorActionPreference = 'Stop'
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
  const codificado = Buffer.from(scriptCrearRegla(ruta), 'utf16le').toString('base64');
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
  const { codigo } = await ejecutar(comandoElevado(ruta), 120_000);
  const firewall = await estadoFirewall({ ruta, ejecutar, plataforma });
  if (firewall.estado === 'activa') return { ok: true, firewall };
  const motivo =
    codigo === 0
      ? 'No se pudo comprobar que la regla quedara creada.'
      : 'Windows no dio permiso de administrador (o se canceló el aviso). Inténtalo de nuevo y pulsa «Sí».';
  return { ok: false, firewall, motivo };
}
