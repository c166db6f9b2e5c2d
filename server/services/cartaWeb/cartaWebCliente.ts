// The one client of the online-menu service. It keeps nothing and never retries: its callers decide.
import type { Base } from '../../db/sqlite.ts';
import { sha256De } from '../../utils/huella.ts';
import { leerJson, registroDe } from '../../utils/json.ts';
import { crearAlarma, type Reloj } from '../../utils/reloj.ts';
import { getConfig } from '../config/configService.ts';
import { llevaAEsteServidor } from '../equipos/origenPeticion.ts';

const TOPE_CABECERAS_MS = 8000;
/** Passes never overlap, so one answer that stalls halfway would end web orders for good. */
const TOPE_CUERPO_MS = 20_000;
const EQUIPO_PROPIO = ['localhost', '127.0.0.1', '[::1]'];

export interface Imagen {
  bytes: Buffer;
  tipo: 'image/jpeg' | 'image/png';
}

export class ErrorCartaWeb extends Error {
  override name = 'ErrorCartaWeb';
  readonly codigo: string | null;
  /** The status of the service's answer; 0 when there was none. */
  readonly status: number;
  /** The service could not be reached at all. */
  readonly red: boolean;

  constructor(mensaje: string, codigo: string | null, { status = 0, red = false } = {}) {
    super(mensaje);
    this.codigo = codigo;
    this.status = status;
    this.red = red;
  }
}

export function crearCliente({ url, token }: { url: string | null; token: string }, reloj: Reloj) {
  if (!url) throw new ErrorCartaWeb('La URL de zoved-uvi no es válida (debe ser https://…)', 'url_no_valida');
  if (!token) throw new ErrorCartaWeb('Falta el token de zoved-uvi', 'sin_token');

  async function llamar(method: string, ruta: string, cuerpo?: { bytes: Buffer; tipo: string }) {
    const { status, texto } = await pedir(reloj, `${url}/api/local${ruta}`, {
      method,
      headers: {
        Authorization: `Bearer ${token}`,
        Accept: 'application/json',
        ...(cuerpo && { 'Content-Type': cuerpo.tipo }),
      },
      ...(cuerpo && { body: new Uint8Array(cuerpo.bytes) }),
    });
    const respuesta = registroDe(leerJson(texto));
    if (status >= 200 && status < 300) return respuesta;
    // The service's words go to screens and logs, and may quote the token that it refuses.
    const sinToken = (valor: unknown) => typeof valor === 'string' && valor.replaceAll(token, '…');
    const { mensaje, codigo } = registroDe(respuesta.error);
    throw new ErrorCartaWeb(sinToken(mensaje) || `zoved-uvi respondió ${status}`, sinToken(codigo) || null, {
      status,
    });
  }

  const enviar = (method: string, ruta: string, datos: object) =>
    llamar(method, ruta, { bytes: Buffer.from(JSON.stringify(datos)), tipo: 'application/json' });

  return {
    /** Tells one shop from another; it is too short to give the token away. */
    destino: sha256De(`${url}\n${token}`).slice(0, 8),
    /** The service takes this call as the restaurant's heartbeat. */
    pedidos: () => llamar('GET', '/pedidos'),
    ack: (id: number) => enviar('POST', `/pedidos/${id}/ack`, {}),
    aceptar: async (id: number, minutos: number | null) =>
      registroDe((await enviar('POST', `/pedidos/${id}/aceptar`, minutos ? { minutos } : {})).pedido),
    rechazar: (id: number, motivo: string | null) =>
      enviar('POST', `/pedidos/${id}/rechazar`, motivo ? { motivo } : {}),
    subirCarta: (carta: object) => enviar('PUT', '/carta', carta),
    subirFoto: (ref: string, imagen: Imagen) => llamar('PUT', `/productos/${ref}/foto`, imagen),
    borrarFoto: (ref: string) => llamar('DELETE', `/productos/${ref}/foto`),
    ajustes: async () => registroDe((await llamar('GET', '/ajustes')).ajustes),
    fijarTiempoCarga: (minutos: number | null) =>
      enviar('PATCH', '/ajustes', { tiempo_por_carga_min: minutos }),
  };
}

export type ClienteCartaWeb = ReturnType<typeof crearCliente>;

async function pedir(reloj: Reloj, url: string, peticion: RequestInit) {
  const corte = new AbortController();
  const tope = crearAlarma(reloj);
  try {
    tope.poner(TOPE_CABECERAS_MS, () => corte.abort());
    // A redirection would turn a POST into a GET, whose success would pass for the POST's.
    const respuesta = await fetch(url, { ...peticion, redirect: 'manual', signal: corte.signal });
    tope.poner(TOPE_CUERPO_MS, () => corte.abort());
    return { status: respuesta.status, texto: await respuesta.text() };
  } catch {
    throw corte.signal.aborted
      ? new ErrorCartaWeb('zoved-uvi no responde (tiempo agotado)', 'timeout', { red: true })
      : new ErrorCartaWeb('Sin conexión con zoved-uvi', 'sin_conexion', { red: true });
  } finally {
    tope.quitar();
  }
}

export function leerConfiguracion(db: Base) {
  const urlEscrita = (getConfig(db, 'cartaweb_url') ?? '').trim();
  return {
    activa: getConfig(db, 'cartaweb_activa') === 'si',
    url: llevaAEsteServidor(db, urlEscrita) ? null : normalizarUrl(urlEscrita),
    urlEscrita,
    token: (getConfig(db, 'cartaweb_token') ?? '').trim(),
  };
}

/** The token travels in every request, so plain http is good only within this machine. */
function normalizarUrl(texto: string): string | null {
  const base = texto.replace(/\/+$/, '');
  const url = URL.parse(base);
  const segura = url?.protocol === 'https:';
  return segura || (url?.protocol === 'http:' && EQUIPO_PROPIO.includes(url.hostname)) ? base : null;
}
