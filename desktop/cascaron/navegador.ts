// The browser that the PC already has, found and started without its own habits.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { Duplex, Readable, Writable } from 'node:stream';
import { prepararPerfil } from './perfil.ts';
import { crearProtocolo, type Protocolo } from './protocolo.ts';

export interface Navegador {
  protocolo: Protocolo;
  /**
   * A browser that cannot be started is usually told by this process's `error` event; no listener
   * for it is added here.
   */
  proceso: ChildProcess;
}

export interface OpcionesDeNavegador {
  perfil: string;
  /** Whole screen, without frame. */
  kiosco: boolean;
  /** Draws on no display: for tests. */
  sinPantalla?: boolean;
  argumentos?: string[];
}

/** `TAVOL_NAVEGADOR`, else Edge or Chrome on Windows, else what PATH offers; null without any. */
export function buscarNavegador(): string | null {
  const elegido = process.env.TAVOL_NAVEGADOR;
  // Taken without looking whether the file exists, so a wrong path shows only at the start.
  if (elegido) return elegido;
  const candidatos = process.platform === 'win32' ? deWindows() : delPath();
  return candidatos.find((ruta) => existsSync(ruta)) ?? null;
}

function delPath(): string[] {
  const nombres = ['chromium', 'chromium-browser', 'google-chrome', 'microsoft-edge'];
  const carpetas = (process.env.PATH ?? '').split(delimiter);
  // The name counts before the folder: with PATH `/a:/b`, `/b/chromium` comes before
  // `/a/google-chrome`.
  return nombres.flatMap((nombre) => carpetas.map((carpeta) => join(carpeta, nombre)));
}

function deWindows(): string[] {
  // An unset variable gives an empty list, which `flatMap` drops, so no path is built from it.
  const carpetas = ['ProgramFiles(x86)', 'ProgramFiles', 'LOCALAPPDATA'].flatMap((n) => process.env[n] ?? []);
  const en = (programa: string) => carpetas.map((carpeta) => join(carpeta, programa));
  // Order is preference: any Edge found wins over Chrome, and for each the registered path comes
  // before the usual folders. The whole list is built first, so `reg.exe` runs four times,
  // blocking, even when the first path exists.
  return [
    ...registrado('msedge.exe'),
    ...en('Microsoft\\Edge\\Application\\msedge.exe'),
    ...registrado('chrome.exe'),
    ...en('Google\\Chrome\\Application\\chrome.exe'),
  ];
}

function registrado(programa: string): string[] {
  const clave = `SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\App Paths\\${programa}`;
  // The user's own installation comes before the one for the whole machine.
  return ['HKCU', 'HKLM'].flatMap((raiz) => {
    const { stdout } = spawnSync('reg.exe', ['query', `${raiz}\\${clave}`, '/ve'], {
      encoding: 'utf8',
      windowsHide: true,
    });
    // A line ending in `REG_SZ    "C:\X\msedge.exe"` gives `C:\X\msedge.exe`. Without the key
    // nothing matches, and without `reg.exe` there is no output; both add no candidate.
    return /REG_SZ\s+(.+?)\s*$/m.exec(stdout ?? '')?.[1]?.replaceAll('"', '') ?? [];
  });
}

/** Shown until the screens are there, in their background colour. */
const PAGINA_INICIAL = 'data:text/html,<title>Tavol</title><body style="background:%23dfe5e8">';

/**
 * Switches for every start. The first makes the browser speak DevTools on descriptors 3 and 4,
 * which `lanzarNavegador` has to open. The disabled features share one joined switch, because a
 * repeated switch replaces the earlier one.
 */
const FIJOS = [
  '--remote-debugging-pipe',
  `--app=${PAGINA_INICIAL}`,
  '--lang=es',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-component-extensions-with-background-pages',
  '--disable-breakpad',
  '--disable-domain-reliability',
  '--disable-field-trial-config',
  '--no-pings',
  '--no-service-autorun',
  '--disable-search-engine-choice-screen',
  '--password-store=basic',
  '--metrics-recording-only',
  '--disable-pinch',
  '--disable-session-crashed-bubble',
  '--hide-crash-restore-bubble',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // Without these two Edge may start itself again and lose the pipe.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
  '--gaia-url=http://127.0.0.1:9',
  '--host-resolver-rules=MAP *.google.com ~NOTFOUND,MAP *.googleapis.com ~NOTFOUND,MAP *.gvt1.com ~NOTFOUND',
  `--disable-features=${[
    // A finger that swipes to the right would leave the screens for the page before them.
    'OverscrollHistoryNavigation',
    'Translate',
    'MediaRouter',
    'OptimizationHints',
    'NetworkTimeServiceQuerying',
    'AimEnabled',
    'PreconnectToSearch',
    'HttpsUpgrades',
    'HttpsFirstBalancedModeAutoEnable',
    'LocalNetworkAccessChecks',
    'CalculateNativeWinOcclusion',
    'msForceBrowserSignIn',
    'msImplicitSignin',
  ].join(',')}`,
];

/**
 * The profile is written before the start, since a running browser keeps its own preferences and
 * would write over them.
 */
export function lanzarNavegador(ruta: string, opciones: OpcionesDeNavegador): Navegador {
  prepararPerfil(opciones.perfil);
  const proceso = spawn(ruta, [...FIJOS, ...argumentos(ruta, opciones)], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  // Seen from here: the browser reads its commands from descriptor 3 and writes answers and events
  // to 4. Node's types know only the first three by kind, hence the cast.
  const [, , , salida, entrada] = proceso.stdio as unknown as [null, null, null, Writable, Readable & Duplex];
  return { proceso, protocolo: crearProtocolo(salida, entrada) };
}

function argumentos(
  ruta: string,
  { perfil, kiosco, sinPantalla, argumentos = [] }: OpcionesDeNavegador,
): string[] {
  // Edge's kiosk forgets everything at the end, the order in progress too.
  const entera = /edge/i.test(ruta) ? '--start-fullscreen' : '--kiosk';
  // The extra arguments go last. `getuid` does not exist on Windows, so the root switches are
  // never added there.
  return [
    `--user-data-dir=${perfil}`,
    kiosco ? entera : '--window-size=1280,800',
    ...(sinPantalla ? ['--headless=new'] : []),
    // The browser refuses to run as root with its sandbox; only test machines do that.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type', '--disable-dev-shm-usage'] : []),
    ...argumentos,
  ];
}
