// One exchange with the central server, through the local end of the tunnel, and the class of its outcome.
import { writeFile } from 'node:fs/promises';
import { mensajeDe } from '../../../utils/fallo.ts';
import { esRegistro, type Registro } from '../../../utils/json.ts';
import { conTope, type Reloj } from '../../../utils/reloj.ts';
import { enviarBinario } from './enviarBinario.ts';
import type { Credenciales } from './protocolo.ts';

/** Ten mebibytes above the largest copy that the central server takes. */
const MAX_DESCARGA_BYTES = 110 * 1024 * 1024;

const DURANTE_EL_RELEVO =
  /^GET \/api\/(ping|slave\/(config|backup))|^POST \/api\/slave\/(heartbeat|events|shutdown)$/;

type ClaseMaster = 'ok' | 'auth' | 'reintentable' | 'rechazada';

interface ErrorMaster {
  code?: string;
  message?: string;
  details?: string[];
  /** It never left this PC, so that the central server cannot have received it. */
  sinSalir?: boolean;
}

export interface ResultadoMaster {
  ok: boolean;
  /** 0 when no answer arrived. */
  status: number;
  clase: ClaseMaster;
  /** Null unless the body is a JSON object. Nothing inside it has been checked. */
  json: Registro | null;
  error: ErrorMaster | null;
  retryAfterS: number | null;
}

export type DescargaMaster =
  | {
      ok: true;
      status: number;
      clase: 'ok';
      /** The size of the file that was written. */
      bytes: number;
      sha256: string | null;
      tomadaEn: string | null;
      origen: string | null;
      recibidaEn: string | null;
      error: null;
    }
  | { ok: false; status: number; clase: ClaseMaster; bytes: null; error: ErrorMaster | null };

/** Port and credentials are read at every call: a new port or an enrolment counts from the next one. */
export interface EntradasDelCliente {
  obtenerAjustes(): { localPort?: number };
  obtenerCredenciales(): Credenciales;
  /** While it is true, only the link's own exchanges and the download of a copy go out. */
  enRelevo?(): boolean;
  /** The tunnel still leads to the server that an enrolment has replaced, which must not see the new token. */
  haciaOtroServidor?(): boolean;
  reloj: Reloj;
}

interface Peticion {
  timeoutMs: number;
  autenticado?: boolean;
  cuerpo?: object;
  conSlaveId?: boolean;
  cuerpoBinario?: Blob;
  cabecerasExtra?: Record<string, string>;
}

export function crearPeticiones({
  obtenerAjustes,
  obtenerCredenciales,
  enRelevo,
  haciaOtroServidor,
  reloj,
}: EntradasDelCliente) {
  async function intercambiar<T>(
    metodo: string,
    ruta: string,
    peticion: Peticion,
    leer: (respuesta: Response) => Promise<T>,
    sinRespuesta: (error: ErrorMaster) => T,
  ): Promise<T> {
    const { localPort } = obtenerAjustes();
    const credenciales = peticion.autenticado === false ? { slaveId: '', token: '' } : obtenerCredenciales();
    const noSale = (message: string) => sinRespuesta({ code: 'NETWORK', message, sinSalir: true });
    if (!localPort) return noSale('el puerto local no es válido');
    if (enRelevo?.() && !DURANTE_EL_RELEVO.test(`${metodo} ${ruta}`))
      return noSale('este equipo está tomando el relevo');
    if (credenciales.token && haciaOtroServidor?.()) return noSale('el túnel aún va al servidor anterior');
    return conTope(reloj, peticion.timeoutMs, async (signal) => {
      try {
        const url = `http://127.0.0.1:${localPort}${ruta}`;
        const envio = { method: metodo, signal, ...contenido(peticion, credenciales) };
        if (peticion.cuerpoBinario)
          return await leer(await enviarBinario(url, envio, peticion.cuerpoBinario));
        // A redirection would take the token somewhere else.
        return await leer(await fetch(url, { ...envio, redirect: 'manual' }));
      } catch (error) {
        if (signal.aborted) return sinRespuesta({ code: 'TIMEOUT', message: 'timeout' });
        const message = textoDelFallo(error, credenciales.token);
        const causa = (error as { cause?: NodeJS.ErrnoException }).cause;
        return causa?.code === 'ECONNREFUSED' ? noSale(message) : sinRespuesta({ code: 'NETWORK', message });
      }
    });
  }

  return {
    pedir: (metodo: string, ruta: string, peticion: Peticion): Promise<ResultadoMaster> =>
      intercambiar(metodo, ruta, peticion, leerResultado, (error) => ({
        ...fracaso(0, error),
        json: null,
        retryAfterS: null,
      })),

    descargar(ruta: string, timeoutMs: number, destino: string): Promise<DescargaMaster> {
      const peticion = { timeoutMs, cabecerasExtra: { Accept: 'application/octet-stream' } };
      const leer = (respuesta: Response) => guardarDescarga(respuesta, destino);
      return intercambiar('GET', ruta, peticion, leer, (error) => sinCopia(0, error));
    },
  };
}

function clasificar(status: number): ClaseMaster {
  if (status >= 200 && status < 300) return 'ok';
  if (status === 401 || status === 403) return 'auth';
  return status === 0 || status === 429 || status >= 500 ? 'reintentable' : 'rechazada';
}

/** For a log line about a call that failed. */
export const codigoDe = ({ error, status }: Pick<ResultadoMaster, 'error' | 'status'>): string =>
  error?.code || String(status);

/** Why a request did not go out. The HTTP client quotes a header that it cannot send, bearer token and all. */
export function textoDelFallo(error: unknown, token: string): string {
  const texto = mensajeDe((error as Error).cause ?? error) || mensajeDe(error);
  return token.trim() ? texto.replaceAll(token.trim(), '***') : texto;
}

function contenido(peticion: Peticion, { slaveId, token }: Credenciales) {
  const { cuerpo, conSlaveId, cabecerasExtra } = peticion;
  const headers: Record<string, string> = { Accept: 'application/json', ...cabecerasExtra };
  if (slaveId) headers['X-Slave-Id'] = slaveId;
  if (token) headers.Authorization = `Bearer ${token}`;
  if (!cuerpo) return { headers };
  return {
    headers: { ...headers, 'Content-Type': 'application/json' },
    body: JSON.stringify(conSlaveId && slaveId ? { slave_id: slaveId, ...cuerpo } : cuerpo),
  };
}

async function leerResultado(respuesta: Response): Promise<ResultadoMaster> {
  const { ok, status, headers } = respuesta;
  const leido: unknown = await respuesta.json().catch(() => null);
  const json = esRegistro(leido) ? leido : null;
  const espera = Number(headers.get('Retry-After'));
  return {
    ok,
    status,
    clase: clasificar(status),
    json,
    error: leerError(json?.error),
    retryAfterS: Number.isFinite(espera) && espera > 0 ? espera : null,
  };
}

/** Only texts get through: they end up in logs, in the base and on screens. */
function leerError(error: unknown): ErrorMaster | null {
  if (!esRegistro(error)) return null;
  const { code, message, details } = error;
  return {
    ...(typeof code === 'string' ? { code } : {}),
    ...(typeof message === 'string' ? { message } : {}),
    ...(Array.isArray(details) ? { details: details.filter((texto) => typeof texto === 'string') } : {}),
  };
}

async function guardarDescarga(respuesta: Response, destino: string): Promise<DescargaMaster> {
  const { ok, status, headers, body } = respuesta;
  if (!ok) {
    const { error, json } = await leerResultado(respuesta);
    return sinCopia(status, typeof json?.error === 'string' ? { code: json.error } : error);
  }
  const excesiva = sinCopia(413, {
    code: 'PAYLOAD_TOO_LARGE',
    message: 'La copia es más grande de lo esperado.',
  });
  if (Number(headers.get('Content-Length')) > MAX_DESCARGA_BYTES) {
    await body?.cancel();
    return excesiva;
  }
  let recibidos = 0;
  async function* hastaElTope() {
    for await (const trozo of body ?? []) {
      recibidos += trozo.length;
      if (recibidos > MAX_DESCARGA_BYTES) return;
      yield trozo;
    }
  }
  try {
    await writeFile(destino, hastaElTope());
  } catch (error) {
    // Only the disk's failures name a system call: `fetch` wraps those of the network.
    if (!(error as NodeJS.ErrnoException).syscall) throw error;
    await body?.cancel().catch(() => {});
    return sinCopia(0, { code: 'DISCO', message: mensajeDe(error) });
  }
  if (recibidos > MAX_DESCARGA_BYTES) return excesiva;
  return {
    ok,
    status,
    clase: 'ok',
    bytes: recibidos,
    sha256: headers.get('X-Backup-Sha256'),
    tomadaEn: headers.get('X-Backup-Taken-At'),
    origen: headers.get('X-Backup-Origin'),
    recibidaEn: headers.get('X-Backup-Received-At'),
    error: null,
  };
}

const fracaso = (status: number, error: ErrorMaster | null) =>
  ({ ok: false, status, clase: clasificar(status), error }) as const;

const sinCopia = (status: number, error: ErrorMaster | null): DescargaMaster => ({
  ...fracaso(status, error),
  bytes: null,
});
