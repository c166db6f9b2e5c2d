// Who is logged in on this window, and the prompts (PIN, owner's password, reason) that calls wait for.
import type { IdPantalla, SesionDeUsuario } from '../../../comun/tipos/sesion.ts';
import type { Usuario } from '../../../comun/tipos/usuario.ts';
import { crearAlmacen, usarAlmacen } from '../almacen.ts';
import { ErrorApi } from '../errores.ts';
import { guardarMemoria, leerMemoria } from '../memoria.ts';

interface Sesion {
  /** Empty when nobody is logged in. */
  token: string;
  usuario: Usuario | null;
  /** Null when every screen is allowed. */
  pantallas: IdPantalla[] | null;
}

type DatosDeSolicitud =
  | { tipo: 'pin'; datos: { tipo: string; mensaje: string | null }; llamada?: Promise<void> }
  | { tipo: 'elevacion'; datos: null }
  | { tipo: 'motivo'; datos: string };

type Solicitud = DatosDeSolicitud & {
  id: number;
  resolver(valor: unknown): void;
  rechazar(error: Error): void;
};

const SIN_SESION: Sesion = { token: '', usuario: null, pantallas: null };

/** `guardada` keeps the session across a reload of the window. */
export function crearAlmacenSesion(guardada: { leer(): Sesion | null; guardar(sesion: Sesion): void }) {
  const sesion = crearAlmacen<Sesion>(guardada.leer() ?? SIN_SESION);
  const pendientes = crearAlmacen<readonly Solicitud[]>([]);
  /** PINs that have been typed, until the call that they were typed for is over. */
  const comprobando = crearAlmacen<readonly Solicitud[]>([]);
  let ultimoId = 0;
  let elevacion: Promise<unknown> | null = null;

  function ponerSesion(nueva: Sesion): void {
    sesion.poner(nueva);
    guardada.guardar(nueva);
  }

  function pedir(datos: DatosDeSolicitud): Promise<unknown> {
    return new Promise((resolver, rechazar) => {
      const solicitud: Solicitud = { ...datos, id: ++ultimoId, resolver, rechazar };
      pendientes.poner((antes) => [...antes, solicitud]);
    });
  }

  /** Takes the prompt on show off the queue, so that the next one shows before the waiting call goes on. */
  function sacarPrimera(): Solicitud | undefined {
    const [primera, ...resto] = pendientes.leer();
    if (primera) pendientes.poner(resto);
    return primera;
  }

  function responderSolicitud(valor: unknown): void {
    const [primera] = pendientes.leer();
    if (primera?.tipo === 'pin' && primera.llamada) {
      comprobando.poner((antes) => [...antes, primera]);
      void primera.llamada.then(() => comprobando.poner((antes) => antes.filter((otra) => otra !== primera)));
    }
    sacarPrimera()?.resolver(valor);
  }

  return {
    sesion,
    pendientes,
    comprobando,
    tokenUsuario: () => sesion.leer().token,
    guardarSesion({ token, usuario, pantallas }: SesionDeUsuario): void {
      ponerSesion({ token, usuario, pantallas: pantallas ?? null });
    },
    cerrarSesionLocal: () => ponerSesion(SIN_SESION),
    /** `llamada` resolves when the call that needs it is over: until then the prompt stays on show, busy. */
    pedirPinUsuario: (tipo: string, mensaje: string | null = null, llamada?: Promise<void>) =>
      pedir({ tipo: 'pin', datos: { tipo, mensaje }, llamada }) as Promise<string>,
    /** One password opens all the calls that wait for it. */
    pedirElevacion(): Promise<unknown> {
      elevacion ??= pedir({ tipo: 'elevacion', datos: null }).finally(() => {
        elevacion = null;
      });
      return elevacion;
    },
    pedirMotivoUsuario: (accion: string) => pedir({ tipo: 'motivo', datos: accion }) as Promise<string>,
    responderSolicitud,
    cancelarSolicitud: () => sacarPrimera()?.rechazar(new ErrorApi('Cancelado', { cancelado: true })),
  };
}

export type AlmacenSesion = ReturnType<typeof crearAlmacenSesion>;

export const almacenSesion = crearAlmacenSesion({
  leer: () => leerMemoria<Sesion | null>('sesion', null),
  guardar: (sesion) => guardarMemoria('sesion', sesion),
});

export const { responderSolicitud, cancelarSolicitud } = almacenSesion;

/** The session, and the prompt to show now; `contestada` when it only waits for the server. */
export function usarSesion(): { sesion: Sesion; solicitud: Solicitud | undefined; contestada: boolean } {
  const sesion = usarAlmacen(almacenSesion.sesion);
  const pendiente = usarAlmacen(almacenSesion.pendientes, (pendientes) => pendientes[0]);
  const enCamino = usarAlmacen(almacenSesion.comprobando, (pines) => pines.at(-1));
  return { sesion, solicitud: pendiente ?? enCamino, contestada: !pendiente && Boolean(enCamino) };
}

/** Whether whoever is logged in may open that screen. */
export function usarPermisoDePantalla(id: IdPantalla): boolean {
  const { pantallas } = usarSesion().sesion;
  return !pantallas || pantallas.includes(id);
}
