// The online-menu service, played over HTTP: it offers each paid order until it is acknowledged.
import { EventEmitter, once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { setConfig } from '../../server/services/config/configService.ts';
import type { Restaurante } from '../elenco/restaurante.ts';

export const TOKEN_WEB = 'tienda-5f2c9a';

export interface Recibida {
  /** Such as «POST /pedidos/7/ack». */
  orden: string;
  // biome-ignore lint/suspicious/noExplicitAny: a test reads whatever the restaurant sent
  cuerpo: any;
  /**
   * The content type as it came. Only with exactly `application/json` is `cuerpo` parsed;
   * otherwise it holds the raw bytes.
   */
  tipo: string | undefined;
}

/** What happens before the usual answer; that one is left out when this has begun another. */
type Desvio = (respuesta: ServerResponse) => unknown;

/**
 * A text goes out as it is and anything else as JSON. It ends the response, so the usual answer is
 * left out.
 */
export const conEstado =
  (status: number, cuerpo: unknown = ''): Desvio =>
  (respuesta) =>
    respuesta.writeHead(status).end(typeof cuerpo === 'string' ? cuerpo : JSON.stringify(cuerpo));

export const pedidoWeb = (id: number, productoId: number) => ({
  id,
  codigo: `W${id}`,
  cliente: { nombre: 'Carmen', telefono: '600111222' },
  entrega: { direccion: 'Calle Mayor 3', ciudad: 'Soria' },
  lineas: [{ ref: `P${productoId}`, nombre: 'Cola', precio_cents: 250, cantidad: 2, nota: 'muy fría' }],
  total_cents: 700,
});

/** The restaurant's link to it is set up and switched on. */
export async function abrirTiendaWeb({ db }: Restaurante) {
  let recibidas: Recibida[] = [];
  // By `orden`, without the `/api/local` prefix, as in «GET /pedidos». An entry serves every such
  // request until it is removed.
  const desvios = new Map<string, Desvio>();
  const llegadas = new EventEmitter();

  // «POST /pedidos/7/ack» takes order 7 off the list and answers with its id and `cuerpo.minutos`,
  // or 40 if there are none. Another action on an order gets the same answer but leaves the list
  // alone.
  function contestar({ orden, cuerpo }: Recibida): object {
    const [, id, accion] = /^POST \/pedidos\/(\d+)\/(\w+)$/.exec(orden) ?? [];
    // The list may hold null, which a test can put there, hence the `?.`.
    if (accion === 'ack') tienda.pedidos = tienda.pedidos.filter((pedido) => pedido?.id !== Number(id));
    if (id) return { pedido: { id: Number(id), tiempo_estimado_min: cuerpo.minutos ?? 40 } };
    if (orden === 'GET /pedidos') return { pedidos: tienda.pedidos, estado: { abierto: true } };
    return { ajustes: { nombre: 'Casa Pepa' } };
  }

  const http = createServer(async (peticion, respuesta) => {
    const [bytes, tipo] = [await buffer(peticion), peticion.headers['content-type']];
    const orden = `${peticion.method} ${peticion.url?.replace('/api/local', '')}`;
    const recibida = { orden, tipo, cuerpo: tipo === 'application/json' ? JSON.parse(String(bytes)) : bytes };
    recibidas.push(recibida);
    const { authorization } = peticion.headers;
    // `tienda.token` is read at each request, so changing it in mid-test has the key in the
    // settings refused from then on.
    const negar = conEstado(401, { error: { codigo: 'no_autorizado', mensaje: `No vale ${authorization}` } });
    // The detour starts before `llegadas` announces the request, so whoever was waiting on `llega`
    // finds it already under way. Refused requests are announced as well.
    const desvio = (authorization === `Bearer ${tienda.token}` ? desvios.get(orden) : negar)?.(respuesta);
    llegadas.emit(orden);
    await desvio;
    // A detour that only waits lets the usual answer follow. One that has answered skips
    // `contestar`, so a diverted acknowledgement leaves its order on offer.
    if (respuesta.headersSent) return;
    if (peticion.method === 'DELETE') respuesta.writeHead(204).end();
    else respuesta.end(JSON.stringify(contestar(recibida)));
  }).listen(0, '127.0.0.1');
  await once(http, 'listening');

  // The handler above reads this object at each request, so a test changes the service by
  // assigning to `pedidos` or `token`.
  const tienda = {
    url: `http://127.0.0.1:${(http.address() as AddressInfo).port}`,
    token: TOKEN_WEB,
    pedidos: [] as (Record<string, unknown> | null)[],
    desvios,
    /** Resolves at the next request of that kind. */
    llega: (orden: string) => once(llegadas, orden),
    /** The requests since the last look that begin so. */
    recibidas(prefijo = ''): Recibida[] {
      // What is returned is also taken out, so a second look gives only what came since. Requests
      // with another beginning stay for later.
      const suyas = recibidas.filter(({ orden }) => orden.startsWith(prefijo));
      recibidas = recibidas.filter((recibida) => !suyas.includes(recibida));
      return suyas;
    },
    // This and `cuerpos` go through `recibidas` and use the requests up: asking for both with one
    // prefix leaves the second empty. Call `recibidas` when both are needed.
    ordenes: (prefijo?: string): string[] => tienda.recibidas(prefijo).map(({ orden }) => orden),
    cuerpos: (prefijo: string): Recibida['cuerpo'][] => tienda.recibidas(prefijo).map(({ cuerpo }) => cuerpo),
    cerrar(): void {
      // Connections still waiting on a detour are cut too, so closing doesn't depend on their
      // being answered.
      http.closeAllConnections();
      http.close();
    },
  };
  setConfig(db, 'cartaweb_url', `${tienda.url}/`);
  setConfig(db, 'cartaweb_token', TOKEN_WEB, { secret: true });
  setConfig(db, 'cartaweb_activa', 'si');
  return tienda;
}

export type TiendaWeb = Awaited<ReturnType<typeof abrirTiendaWeb>>;
