// The calls to Windows that Node has no door to. Only Windows loads this.
import { win32 } from 'node:path';
import { promisify } from 'node:util';
import koffi from 'koffi';
import type { Cifrado } from '../../server/services/config/configService.ts';
import type { OpcionesDeDialogo } from './tipos.ts';

// A dialog brings the extensions of the real shell along, which count on the stack of an ordinary thread.
koffi.config({ async_stack_size: 4 * 2 ** 20 });

// Whoever is called reads four bytes of it: with its own `bool` koffi would fill in only one.
koffi.alias('BOOL', 'int');

const kernel32 = koffi.load('kernel32.dll');
const user32 = koffi.load('user32.dll');

// ---- Encryption with the key of the signed-in Windows user

koffi.struct('DATA_BLOB', { cbData: 'uint32', pbData: 'void *' });
const crypt32 = koffi.load('crypt32.dll');
const protegidos = (funcion: string) =>
  crypt32.func(
    `BOOL __stdcall ${funcion}(DATA_BLOB *, void *, void *, void *, void *, uint32, _Out_ DATA_BLOB *)`,
  );
const proteger = protegidos('CryptProtectData');
const desproteger = protegidos('CryptUnprotectData');
const liberar = kernel32.func('void *__stdcall LocalFree(void *)');
const SIN_PREGUNTAR = 1;

function pasar(funcion: typeof proteger, datos: Buffer): Buffer {
  const salida = { cbData: 0, pbData: null };
  const entrada = { cbData: datos.length, pbData: datos };
  if (!funcion(entrada, null, null, null, null, SIN_PREGUNTAR, salida))
    throw new Error('Windows no ha podido cifrar o descifrar con la clave de este usuario.');
  const copia = Buffer.from(koffi.decode(salida.pbData, 'uint8_t', salida.cbData));
  liberar(salida.pbData);
  return copia;
}

export const cifradoDeWindows: Cifrado = {
  disponible: () => true,
  cifrar: (texto) => pasar(proteger, Buffer.from(texto)),
  descifrar: (datos) => pasar(desproteger, datos).toString(),
};

// ---- One program for each data folder

const crearMutex = kernel32.func('void *__stdcall CreateMutexW(void *, BOOL, str16)');
const ultimoError = kernel32.func('uint32 __stdcall GetLastError()');
const cerrarAsa = kernel32.func('BOOL __stdcall CloseHandle(void *)');
const YA_EXISTE = 183;

/** Returns what releases the lock, or null when another process holds it. */
export function tomarCerrojo(nombre: string): (() => void) | null {
  const asa = crearMutex(null, 0, nombre);
  if (ultimoError() !== YA_EXISTE) return () => void cerrarAsa(asa);
  cerrarAsa(asa);
  return null;
}

// ---- Logoff, shutdown and the installer

const crearVentana = user32.func(
  'void *__stdcall CreateWindowExW(uint32, str16, str16, uint32, int, int, int, int, void *, void *, void *, void *)',
);
const ponerDato = user32.func('void *__stdcall SetWindowLongPtrW(void *, int, void *)');
const porDefecto = user32.func('intptr __stdcall DefWindowProcW(void *, uint32, uintptr, intptr)');
const sacarMensaje = user32.func('BOOL __stdcall PeekMessageW(void *, void *, uint32, uint32, uint32)');
const repartirMensaje = user32.func('intptr __stdcall DispatchMessageW(void *)');
const Atencion = koffi.proto('intptr __stdcall Atencion(void *, uint32, uintptr, intptr)');
const GWLP_WNDPROC = -4;
const WM_CLOSE = 0x10;
const WM_QUERYENDSESSION = 0x11;
const WM_ENDSESSION = 0x16;

let ventana: unknown = null;

/**
 * Windows tells only windows, and not hidden ones without a place of their own: this one exists to be told.
 * The installer finds it by its class and title.
 */
export function oirAWindows(oyente: { alTerminarSesion(): void; alPedirCierre(): void }): void {
  ventana = crearVentana(0, 'STATIC', 'Tavol', 0, 0, 0, 0, 0, null, null, null, null);
  const atender = (asa: unknown, mensaje: number, w: number, l: number): number => {
    if (mensaje === WM_QUERYENDSESSION) return 1;
    if (mensaje === WM_CLOSE) setImmediate(oyente.alPedirCierre);
    else if (mensaje !== WM_ENDSESSION) return porDefecto(asa, mensaje, w, l);
    else if (w) oyente.alTerminarSesion();
    return 0;
  };
  ponerDato(ventana, GWLP_WNDPROC, koffi.register(atender, koffi.pointer(Atencion)));
  const mensaje = Buffer.alloc(48);
  const SACAR = 1;
  setInterval(() => {
    while (sacarMensaje(mensaje, ventana, 0, 0, SACAR)) repartirMensaje(mensaje);
  }, 100).unref();
}

const medidaDelSistema = user32.func('int __stdcall GetSystemMetrics(int)');
const SM_SHUTTINGDOWN = 0x2000;

export const terminaLaSesion = (): boolean => medidaDelSistema(SM_SHUTTINGDOWN) !== 0;

// ---- The foreground

const ventanaDelante = user32.func('void *__stdcall GetForegroundWindow()');
const preguntar = user32.func(
  'intptr __stdcall SendMessageTimeoutW(void *, uint32, uintptr, intptr, uint32, uint32, void *)',
);
const hiloDeVentana = user32.func('uint32 __stdcall GetWindowThreadProcessId(void *, void *)');
const hiloPropio = kernel32.func('uint32 __stdcall GetCurrentThreadId()');
const unirEntrada = user32.func('BOOL __stdcall AttachThreadInput(uint32, uint32, BOOL)');
const ponerDelante = user32.func('BOOL __stdcall SetForegroundWindow(void *)');
const dejarPonerseDelante = user32.func('BOOL __stdcall AllowSetForegroundWindow(uint32)');
const CUALQUIERA = 0xffffffff;

/** For a program that a person has just opened, or that has the foreground: no other may let the rest take it. */
export const permitirPrimerPlano = (): void => void dejarPonerseDelante(CUALQUIERA);

/**
 * The foreground is the browser's: this program takes it first, which Windows allows to a thread that shares the
 * browser's input.
 */
export function cederPrimerPlano(): void {
  const [UNIR, SEPARAR] = [1, 0];
  const delante = ventanaDelante();
  if (delante && !contesta(delante)) return;
  const [propio, ajeno] = [hiloPropio(), hiloDeVentana(delante, null)];
  const unidos = unirEntrada(propio, ajeno, UNIR);
  ponerDelante(ventana);
  permitirPrimerPlano();
  if (unidos) unirEntrada(propio, ajeno, SEPARAR);
}

/** A window that does not would hold this thread too, and with it the server. */
function contesta(asa: unknown): boolean {
  const [WM_NULL, NO_SI_ESTA_COLGADA, TOPE_MS] = [0, 2, 300];
  return Number(preguntar(asa, WM_NULL, 0, 0, NO_SI_ESTA_COLGADA, TOPE_MS, null)) !== 0;
}

// ---- Dialogs

let dialogosAbiertos = 0;

export const hayDialogoAbierto = (): boolean => dialogosAbiertos > 0;

/** On a thread of its own: the server goes on while the dialog waits. */
async function abrirDialogo(dialogo: koffi.KoffiFunction, ...argumentos: unknown[]): Promise<unknown> {
  dialogosAbiertos++;
  try {
    return await promisify(dialogo.async)(...argumentos);
  } finally {
    dialogosAbiertos--;
  }
}

koffi.struct('OPENFILENAMEW', {
  lStructSize: 'uint32',
  hwndOwner: 'void *',
  hInstance: 'void *',
  lpstrFilter: 'void *',
  lpstrCustomFilter: 'void *',
  nMaxCustFilter: 'uint32',
  nFilterIndex: 'uint32',
  lpstrFile: 'void *',
  nMaxFile: 'uint32',
  lpstrFileTitle: 'void *',
  nMaxFileTitle: 'uint32',
  lpstrInitialDir: 'void *',
  lpstrTitle: 'void *',
  Flags: 'uint32',
  nFileOffset: 'uint16',
  nFileExtension: 'uint16',
  lpstrDefExt: 'void *',
  lCustData: 'intptr',
  lpfnHook: 'void *',
  lpTemplateName: 'void *',
  pvReserved: 'void *',
  dwReserved: 'uint32',
  FlagsEx: 'uint32',
});
const dialogoDeArchivo = koffi
  .load('comdlg32.dll')
  .func('BOOL __stdcall GetOpenFileNameW(_Inout_ OPENFILENAMEW *)');
const LARGO_RUTA = 32_768;
/** Only files that exist; the process keeps its folder. */
const DIALOGO = 0x80000 | 0x1000 | 0x800 | 0x8 | 0x4;

/** Over the window in use. */
export async function elegirArchivoDeWindows(opciones: OpcionesDeDialogo): Promise<string | null> {
  const { titulo, tipo, extensiones, inicio = '' } = opciones;
  const texto = (valor: string) => Buffer.from(`${valor}\0`, 'utf16le');
  const patrones = extensiones.map((extension) => `*.${extension}`).join(';');
  const ruta = Buffer.alloc(LARGO_RUTA * 2);
  ruta.write(win32.basename(inicio), 'utf16le');
  const datos = {
    lStructSize: koffi.sizeof('OPENFILENAMEW'),
    hwndOwner: ventanaDelante(),
    lpstrFilter: texto(`${tipo}\0${patrones}\0Todos los archivos\0*.*\0`),
    nFilterIndex: 1,
    lpstrFile: ruta,
    nMaxFile: LARGO_RUTA,
    lpstrInitialDir: texto(win32.dirname(inicio)),
    lpstrTitle: texto(titulo),
    Flags: DIALOGO,
  };
  if (!(await abrirDialogo(dialogoDeArchivo, datos))) return null;
  return ruta.toString('utf16le').split('\0', 1)[0] ?? null;
}

// ---- The rest

const abrir = koffi
  .load('shell32.dll')
  .func('intptr __stdcall ShellExecuteW(void *, str16, str16, str16, str16, int)');

/** Opens an address, a file or a folder with the program that Windows has for it. */
export function abrirConWindows(urlORuta: string): void {
  const NORMAL = 1;
  cederPrimerPlano();
  if (Number(abrir(null, 'open', urlORuta, null, null, NORMAL)) <= 32)
    throw new Error('Windows no tiene ningún programa para abrirlo.');
}

const cajaDeMensaje = user32.func('int __stdcall MessageBoxW(void *, str16, str16, uint32)');

export async function mostrarMensaje(mensaje: string): Promise<void> {
  const AVISO_DELANTE = 0x30 | 0x10000 | 0x40000;
  await abrirDialogo(cajaDeMensaje, null, mensaje, 'Tavol', AVISO_DELANTE);
}

const carpetaEspecial = koffi
  .load('shell32.dll')
  .func('int __stdcall SHGetFolderPathW(void *, int, void *, uint32, void *)');

export function documentosDeWindows(): string {
  const DOCUMENTOS = 5;
  const ruta = Buffer.alloc(520);
  carpetaEspecial(null, DOCUMENTOS, null, 0, ruta);
  return ruta.toString('utf16le').split('\0', 1)[0] ?? '';
}
