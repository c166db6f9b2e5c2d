// Every call to the principal's server. What the server demands (a PIN, the owner's password, a reason)
// is asked here, and the call goes on.

import { avisar } from '../avisos.ts';
import { type DetalleDeError, ErrorApi } from '../errores.ts';
import { type AlmacenSesion, almacenSesion } from '../sesion/almacenSesion.ts';
import { avisarPrincipal, canalActual, esModoTerminal, tokenTerminal, urlApi } from './baseApi.ts';
import { cabeceraPin, crearCachePines, type Pines } from './cachePines.ts';
import {
  type ColaDeEspera,
  colaEnvios,
  enviarHastaQueLlegue,
  esUnGuardado,
  nuevaClaveEnvio,
  PLAZO_ENVIO_MS,
} from './envioSeguro.ts';
import { crearClavesSinRespuesta, huellaTexto } from './idempotencia.ts';

export interface OpcionesPeticion {
  method?: string;
  /** A form travels as it is; any other body is JSON text. */
  body?: string | FormData;
  headers?: Record<string, string>;
  /** Request key, sent as `Idempotency-Key`. Without it a save gets one, which is kept until it is answered. */
  clave?: string;
  /** What the user does with this save, where its body follows what others change: his second try is told by it. */
  accion?: string;
  /** The answer is a `File`, with the name that the server gives it. */
  blob?: boolean;
  plazoMs?: number;
  /** Called after success with the PINs typed during the call, by kind. */
  alPinAceptado?(pines: Pines): void;
  /** For reloads that nobody asked for: a demand of the server fails the call and opens no prompt. */
  sinPreguntar?: boolean;
}

export type Pedir = <T>(ruta: string, opciones?: OpcionesPeticion) => Promise<T>;

/** A request on its way, and what is done with what becomes of its key. */
type Peticion = OpcionesPeticion & {
  /** No answer has come. */
  alQuedarSinSaber?(): void;
  /** An earlier try had got through: its answer has come now. */
  alEstarHecha?(): void;
};

type Cabeceras = Record<string, string>;

const YA_ESTABA_HECHA =
  'Eso ya se había guardado antes: no se ha hecho otra vez. Si querías repetirlo, vuelve a hacerlo.';

const INTENTOS_MAXIMOS = 8;

/** What the client needs of the window; tests play it. */
interface Entorno {
  fetch: typeof fetch;
  urlApi(): string;
  canalActual(): string;
  esModoTerminal(): boolean;
  tokenTerminal(): string;
  avisarPrincipal: typeof avisarPrincipal;
  avisar: typeof avisar;
  sesion: AlmacenSesion;
  cola: ColaDeEspera;
  esperar?(): Promise<void>;
  ahora?(): number;
}

export function crearPeticiones(entorno: Entorno) {
  const cache = crearCachePines(entorno.ahora);
  const sinRespuesta = crearClavesSinRespuesta(entorno.ahora);

  function cabecerasDe(opciones: OpcionesPeticion, extra: Cabeceras): Cabeceras {
    const token = entorno.sesion.tokenUsuario();
    const terminal = entorno.tokenTerminal();
    return {
      ...(opciones.body instanceof FormData ? {} : { 'Content-Type': 'application/json' }),
      ...(entorno.canalActual() === 'kiosco' ? { 'X-Canal': 'kiosco' } : {}),
      ...(token ? { 'X-Usuario-Token': token } : {}),
      ...(terminal ? { 'X-Terminal-Token': terminal } : {}),
      ...(opciones.clave ? { 'Idempotency-Key': opciones.clave } : {}),
      ...opciones.headers,
      // What was typed for this call replaces what the caller brought.
      ...extra,
    };
  }

  function falloDeRed(causa: unknown, metodo = 'GET'): ErrorApi {
    if (!entorno.esModoTerminal()) {
      return new ErrorApi(
        'Tavol no contesta. Espera un momento y vuelve a intentarlo; si sigue igual, cierra Tavol y vuelve a abrirlo.',
        { cause: causa },
      );
    }
    entorno.avisarPrincipal({ ok: false });
    // What a screen reads comes by itself with the network, as do the saves that wait.
    const repetir = metodo === 'GET' ? '' : ' Vuelve a intentarlo cuando se recupere.';
    return new ErrorApi(`Sin conexión con el PC principal.${repetir}`, { sinConexion: true, cause: causa });
  }

  /** A terminal that was long away is let in again after greeting the principal. */
  const saludar = (terminal: string): Promise<unknown> =>
    entorno
      .fetch(`${entorno.urlApi()}/api/terminal/contacto`, {
        method: 'POST',
        headers: { 'X-Terminal-Token': terminal },
      })
      .catch(() => null);

  async function leerRespuesta(ruta: string, opciones: OpcionesPeticion, extra: Cabeceras) {
    const corte = new AbortController();
    const reloj = opciones.plazoMs ? setTimeout(() => corte.abort(), opciones.plazoMs) : undefined;
    try {
      const respuesta = await entorno.fetch(entorno.urlApi() + ruta, {
        method: opciones.method ?? 'GET',
        body: opciones.body,
        headers: cabecerasDe(opciones, extra),
        signal: corte.signal,
      });
      // The body is read here: an answer cut off half way is no answer.
      const valor = await (respuesta.ok && opciones.blob ? leerArchivo(respuesta) : respuesta.text());
      return { respuesta, valor };
    } catch (error) {
      throw falloDeRed(error, opciones.method);
    } finally {
      clearTimeout(reloj);
    }
  }

  /** One request; its answer, or the failure as an `ErrorApi`. */
  async function pedirApiUnaVez<T>(
    ruta: string,
    opciones: Peticion,
    extra: Cabeceras = {},
    repetida = false,
  ): Promise<T> {
    const { respuesta, valor } = await leerRespuesta(ruta, opciones, extra);
    if (respuesta.ok) {
      if (respuesta.headers.has('Idempotent-Replay')) opciones.alEstarHecha?.();
      if (respuesta.status === 204) return null as T;
      return (typeof valor === 'string' ? leerJson(valor, respuesta.status) : valor) as T;
    }
    const detalle = leerDetalle(valor);
    const terminal = entorno.tokenTerminal();
    if (respuesta.status === 403 && detalle.codigo === 'TERMINAL_INACTIVO' && terminal && !repetida) {
      await saludar(terminal);
      return pedirApiUnaVez(ruta, opciones, extra, true);
    }
    if (respuesta.status === 403 && detalle.codigo === 'TERMINAL_REVOCADO') {
      entorno.avisarPrincipal({ ok: false, revocado: true });
    }
    if (
      respuesta.status === 401 &&
      (detalle.codigo === 'TERMINAL_NO_AUTORIZADO' || detalle.codigo === 'DISPOSITIVO_NO_AUTORIZADO')
    ) {
      entorno.avisarPrincipal({ ok: false, noAutorizado: true });
    }
    throw new ErrorApi(detalle.error || `Error ${respuesta.status}`, { status: respuesta.status, detalle });
  }

  /** Asks the user for what the server demanded; false when the failure is no demand. */
  async function atender(
    error: ErrorApi,
    peticion: { accion: string; extra: Cabeceras; pines: Pines; fin: Promise<void> },
  ): Promise<boolean> {
    const { sesion } = entorno;
    switch (error.codigo) {
      case 'PIN_REQUERIDO':
      case 'PIN_INCORRECTO': {
        const tipo = error.detalle?.pin;
        if (!tipo) return false;
        cache.olvidar(tipo);
        const pin = await sesion.pedirPinUsuario(
          tipo,
          error.codigo === 'PIN_INCORRECTO' ? error.message : null,
          peticion.fin,
        );
        peticion.pines[tipo] = pin;
        peticion.extra[cabeceraPin(tipo)] = pin;
        return true;
      }
      case 'ELEVACION_REQUERIDA':
        await sesion.pedirElevacion();
        return true;
      case 'MOTIVO_REQUERIDO':
        peticion.extra['X-Motivo'] = encodeURIComponent(await sesion.pedirMotivoUsuario(peticion.accion));
        return true;
      default:
        return false;
    }
  }

  /** Sends the request, answering the server's demands until it is served or refused. */
  function pedirApi<T>(ruta: string, opciones: OpcionesPeticion = {}): Promise<T> {
    const fin = Promise.withResolvers<void>();
    return insistir<T>(ruta, opciones, fin.promise).finally(fin.resolve);
  }

  /** Tells a second try from another action: by who does it, where, and what with. */
  function accionDe(ruta: string, { method, body, accion }: OpcionesPeticion): string {
    const quien = entorno.sesion.sesion.leer().usuario?.id ?? 0;
    return `${quien} ${method} ${ruta} ${accion ?? huellaTexto(String(body))}`;
  }

  /** Every save has one key for all its attempts, the user's own included: whatever gets through, it is done once. */
  function conClave(ruta: string, opciones: OpcionesPeticion): Peticion {
    if (!esUnGuardado(ruta, opciones.method)) return opciones;
    const comun = entorno.esModoTerminal() ? { ...opciones, plazoMs: PLAZO_ENVIO_MS } : opciones;
    if (opciones.clave || opciones.body instanceof FormData) return { clave: nuevaClaveEnvio(), ...comun };
    const accion = accionDe(ruta, opciones);
    const anterior = sinRespuesta.tomar(accion);
    const clave = anterior ?? nuevaClaveEnvio();
    return {
      ...comun,
      clave,
      alQuedarSinSaber: () => sinRespuesta.guardar(accion, clave),
      ...(anterior && { alEstarHecha: () => entorno.avisar('ok', YA_ESTABA_HECHA) }),
    };
  }

  async function insistir<T>(ruta: string, opciones: OpcionesPeticion, fin: Promise<void>): Promise<T> {
    const peticion = {
      accion: `${opciones.method ?? 'GET'} ${ruta}`,
      extra: cache.cabecerasPin(entorno.sesion.tokenUsuario()),
      pines: {} as Pines,
      fin,
    };
    const conCola = entorno.esModoTerminal() && esUnGuardado(ruta, opciones.method);
    const finales = conClave(ruta, opciones);
    for (let intento = 0; intento < INTENTOS_MAXIMOS; intento++) {
      const token = entorno.sesion.tokenUsuario();
      try {
        const enviar = () => pedirApiUnaVez<T>(ruta, finales, peticion.extra);
        const valor = await (conCola ? enviarHastaQueLlegue(enviar, entorno) : enviar());
        cache.recordar(peticion.pines, token);
        opciones.alPinAceptado?.({ ...peticion.pines });
        return valor;
      } catch (error) {
        if (!(error instanceof ErrorApi)) throw error;
        if (dejaEnDuda(error)) finales.alQuedarSinSaber?.();
        if (!opciones.sinPreguntar && (await atender(error, peticion))) continue;
        // Somebody else may have logged in while this request was on its way.
        if (error.codigo === 'SESION_REQUERIDA' && token && token === entorno.sesion.tokenUsuario()) {
          entorno.sesion.cerrarSesionLocal();
        }
        throw error;
      }
    }
    throw new ErrorApi('No se pudo completar la operación');
  }

  return { pedirApi };
}

/** Neither done nor refused for certain: the server may have failed after storing it. */
const dejaEnDuda = ({ status, codigo }: ErrorApi): boolean =>
  !status || status >= 500 || codigo === 'EN_CURSO';

async function leerArchivo(respuesta: Response): Promise<File> {
  const nombre = /filename="([^"]*)"/.exec(respuesta.headers.get('Content-Disposition') ?? '')?.[1];
  const contenido = await respuesta.blob();
  return new File([contenido], nombre ?? '', { type: contenido.type });
}

function leerJson(texto: string, status: number): unknown {
  try {
    return JSON.parse(texto);
  } catch (error) {
    throw new ErrorApi('Tavol ha contestado algo que no se entiende.', { status, cause: error });
  }
}

function leerDetalle(valor: unknown): DetalleDeError {
  try {
    const detalle: unknown = JSON.parse(String(valor));
    return detalle && typeof detalle === 'object' ? (detalle as DetalleDeError) : {};
  } catch {
    return {};
  }
}

export const { pedirApi } = crearPeticiones({
  fetch: (...datos) => fetch(...datos),
  urlApi,
  canalActual,
  esModoTerminal,
  tokenTerminal,
  avisarPrincipal,
  avisar,
  sesion: almacenSesion,
  cola: colaEnvios,
});
