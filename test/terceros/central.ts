// The central server, played over real HTTP for every area that rides on the link:
//   const central = await abrirCentral(local);         enrolled, and the first heartbeat is answered
//   central.atender('POST /api/slave/pagos', () => ({ pago_id: 'p1' }));
//   central.dejar('pagos_confirmados', { pago_id: 'p1', … });
//   await central.latido();
import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { onTestFinished } from 'vitest';
import { parteDe } from '../../server/partes.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import type { Tunel } from '../../server/services/tunel/iniciarTunel.ts';
import { hashConfig } from '../../server/services/tunel/protocolo/protocolo.ts';
import { leerJson } from '../../server/utils/json.ts';
import { crearPersona, type Respuesta, type Restaurante } from '../elenco/restaurante.ts';
import type { TunelFingido } from './tunelFingido.ts';

// biome-ignore lint/suspicious/noExplicitAny: a test reads whatever the device sends
type Cuerpo = any;

export interface Llamada {
  /** Method and path with its query, as in `GET /api/slave/carta?canal=web`. */
  ruta: string;
  cabeceras: IncomingHttpHeaders;
  cuerpo: Cuerpo;
  bytes: Buffer;
}

/** Anything but a `Response` is answered as JSON with 200. */
type Atencion = (llamada: Llamada) => unknown;

/** The lists that are repeated until acknowledged, each with the field that names an item. */
const LISTAS = {
  terminales_revocados: null,
  pagos_confirmados: 'pago_id',
  cobros_efectivo: 'cobro_id',
  cobros_datafono: 'cobro_id',
  solicitudes_factura: 'id',
  supervisor_pines: 'id',
} as const;
type Lista = keyof typeof LISTAS;

/** A refusal as the central server words it. */
export const negar = (status: number, code: string, mas: object = {}, headers = {}): Response =>
  Response.json({ error: { code, message: `El master dice ${code}`, ...mas } }, { status, headers });

export const saturado = (segundos: number): Response =>
  negar(429, 'RATE_LIMITED', {}, { 'Retry-After': `${segundos}` });

/** The request is taken and never answered. */
export const silencio = (): Promise<never> => new Promise(() => {});

export const tunelDe = (local: Restaurante) =>
  parteDe(local.servidor.app, 'tunel') as Tunel & { supervisor: TunelFingido };

export type Central = Awaited<ReturnType<typeof abrirCentral>>;

/** It closes by itself when the test ends. With a restaurant, it enrols it. */
export async function abrirCentral(primero?: Restaurante) {
  let local = primero as Restaurante;
  const atenciones: { ruta: string; atencion: Atencion }[] = [];
  const esperas: { ruta: string; listo: (llamada: Llamada) => void }[] = [];
  const recibidas: Llamada[] = [];
  const gastados = new Set<string>();

  const http = createServer(async (req, res) => {
    const bytes = await buffer(req).catch(() => Buffer.alloc(0));
    const cuerpo = req.headers['content-type'] === 'application/json' ? leerJson(bytes.toString()) : null;
    const llamada = { ruta: `${req.method} ${req.url}`, cabeceras: req.headers, cuerpo, bytes };
    recibidas.push(llamada);
    for (const espera of esperas) if (coincide(espera.ruta, llamada)) espera.listo(llamada);
    const dada = rechazar(llamada) ?? (await contestar(llamada));
    const respuesta = dada instanceof Response ? dada : Response.json(dada ?? { ok: true });
    res.writeHead(respuesta.status, Object.fromEntries(respuesta.headers));
    res.end(Buffer.from(await respuesta.arrayBuffer()));
  });
  await once(http.listen(0, '127.0.0.1'), 'listening');
  const cerrar = () => http.close().closeAllConnections();
  onTestFinished(cerrar);

  function rechazar({ ruta, cabeceras, cuerpo }: Llamada): Response | undefined {
    if (!ruta.includes(' /api/slave/')) return undefined;
    const { slaveId, token } = central.credenciales;
    if (cabeceras['x-slave-id'] !== slaveId || cabeceras.authorization !== `Bearer ${token}`) {
      return negar(401, 'UNAUTHENTICATED');
    }
    if (central.revocado) return negar(403, 'SLAVE_REVOKED');
    return cuerpo?.slave_id === undefined || cuerpo.slave_id === slaveId
      ? undefined
      : negar(400, 'SLAVE_ID_MISMATCH');
  }

  const contestar = (llamada: Llamada): unknown =>
    (atenciones.findLast(({ ruta }) => coincide(ruta, llamada))?.atencion ?? (() => negar(404, 'NOT_FOUND')))(
      llamada,
    );

  function heartbeat({ cuerpo }: Llamada): unknown {
    const listas = Object.keys(LISTAS) as Lista[];
    if (listas.some((lista) => !esListaDeIds(cuerpo[`${lista}_ack`] ?? []))) return negar(400, 'BAD_REQUEST');
    if (!esPuestaEnMarcha(cuerpo.puesta_en_marcha ?? {})) return negar(400, 'BAD_REQUEST');
    for (const lista of listas) {
      const campo = LISTAS[lista];
      const acks: unknown[] = cuerpo[`${lista}_ack`] ?? [];
      central.pendientes[lista] = central.pendientes[lista].filter(
        (uno) => !acks.includes(campo ? uno[campo] : uno),
      );
    }
    const { terminales_revocados: revocados, ...resto } = central.pendientes;
    return {
      ok: true,
      config_version: central.config.version,
      server_time: new Date().toISOString(),
      ...resto,
      ...central.estado,
      terminales: { revocados, ...central.estado.terminales },
    };
  }

  function eventos({ cuerpo: { events } }: Llamada): unknown {
    if (events.length > 50 || !events.every(esEvento)) return negar(400, 'BAD_REQUEST');
    const nuevos = events.filter((uno: Cuerpo) => !central.eventos.some((e) => e.event_id === uno.event_id));
    central.eventos.push(...nuevos);
    return { accepted: nuevos.length, duplicates: events.length - nuevos.length };
  }

  const canjear =
    (gastar: boolean): Atencion =>
    ({ cuerpo: { codigo, nombre } }) => {
      const id = central.codigos.get(codigo);
      if (!id || gastados.has(codigo)) return negar(400, id ? 'CODIGO_USADO' : 'CODIGO_INVALIDO');
      if (!gastar) return { valido: true, expira: '2030-01-01T00:00:00Z' };
      gastados.add(codigo);
      return Response.json({ terminal: { id, nombre } }, { status: 201 });
    };

  const central = {
    puerto: (http.address() as AddressInfo).port,
    /** The only premises that it knows. */
    credenciales: { slaveId: 'local-1', token: 'token-del-local-1' },
    revocado: false,
    /** Fields that every heartbeat's answer carries as they stand: `cartas`, `voz`, `reparto`, `terminales`. */
    estado: {} as Record<string, Cuerpo>,
    /** What the device has not acknowledged yet. */
    pendientes: Object.fromEntries(Object.keys(LISTAS).map((l) => [l, [] as Cuerpo[]])) as Record<
      Lista,
      Cuerpo[]
    >,
    config: { version: 0, config: {} as unknown },
    /** The events that it holds, each one once. */
    eventos: [] as Cuerpo[],
    /** Codes that pair a terminal once, each with the id that it gives. */
    codigos: new Map<string, string>(),

    /**
     * Answers a route such as `PUT /api/slave/pedidos/*`, in which `*` stands for anything; the newest rule
     * wins, so this also makes a route fail. What it returns takes the rule away again.
     */
    atender(ruta: string, atencion: Atencion): () => void {
      const regla = { ruta, atencion };
      atenciones.push(regla);
      return () => void atenciones.splice(atenciones.indexOf(regla), 1);
    },
    /** As `atender`, for the next call alone. */
    atenderUnaVez(ruta: string, atencion: Atencion): void {
      const quitar = central.atender(ruta, (llamada) => {
        quitar();
        return atencion(llamada);
      });
    },
    /** The calls that reached that route so far, refused ones too. */
    llamadas: (ruta = '*'): Llamada[] => recibidas.filter((llamada) => coincide(ruta, llamada)),
    /** The next call to reach that route. */
    espera: (ruta: string) => new Promise<Llamada>((listo) => esperas.push({ ruta, listo })),
    /** Every heartbeat's answer repeats these items until the device acknowledges them. */
    dejar: (lista: Lista, ...items: unknown[]): void => void central.pendientes[lista].push(...items),
    publicarConfig(config: unknown): void {
      central.config = { version: central.config.version + 1, config };
    },

    /** Stores the settings that an enrolment leaves, and brings the tunnel up. Use it again after `reabrir`. */
    enlazar(restaurante: Restaurante): void {
      local = restaurante;
      setConfig(local.db, 'tunel_master_host', 'master.example');
      setConfig(local.db, 'tunel_master_host_key_huella', `SHA256:${'A'.repeat(43)}`);
      setConfig(local.db, 'tunel_puerto_asignado', 9001);
      setConfig(local.db, 'tunel_master_api_port', central.puerto);
      setConfig(local.db, 'slave_id', central.credenciales.slaveId);
      setConfig(local.db, 'slave_token', central.credenciales.token, { secret: true });
      tunelDe(local).supervisor.reintentarAhora();
    },
    /** On the real clock: one heartbeat now, with all that it sets going. Gives the body that it carried. */
    async latido(): Promise<Cuerpo> {
      await local.todoHecho();
      const llega = central.espera('POST /api/slave/heartbeat');
      tunelDe(local).sincronizador.reintentarAhora();
      const { cuerpo } = await llega;
      await local.todoHecho();
      return cuerpo;
    },
    /** Calls the device back with its own credentials, as through the reverse forward. */
    async avisar(ruta: string, cuerpo: unknown = {}, cabeceras = {}, metodo = 'POST'): Promise<Respuesta> {
      const { listener } = tunelDe(local);
      await listener.sincronizar();
      const { slaveId, token } = central.credenciales;
      const propias = { 'X-Slave-Id': slaveId, Authorization: `Bearer ${token}` };
      const master = crearPersona(`http://127.0.0.1:${listener.estado().puerto}`, 'Master', propias);
      return master.pedir(metodo, ruta, metodo === 'GET' ? undefined : cuerpo, cabeceras);
    },
    /** From here on every connection is refused. */
    cerrar,
  };

  central.atender('GET /api/ping', () => ({ ok: true }));
  central.atender('POST /api/slave/heartbeat', heartbeat);
  central.atender('POST /api/slave/events', eventos);
  central.atender('GET /api/slave/config', () => ({
    ...central.config,
    hash: hashConfig(central.config.config),
  }));
  central.atender('POST /api/slave/shutdown', () => ({ ok: true }));
  central.atender('POST /api/slave/terminales/comprobar', canjear(false));
  central.atender('POST /api/slave/terminales', canjear(true));

  if (primero) {
    const llega = central.espera('POST /api/slave/heartbeat');
    central.enlazar(primero);
    await llega;
    await primero.todoHecho();
  }
  return central;
}

const coincide = (patron: string, { ruta }: Llamada): boolean =>
  new RegExp(`^${patron.split('*').map(RegExp.escape).join('.*')}$`).test(ruta);

const esListaDeIds = (ids: unknown): boolean =>
  Array.isArray(ids) &&
  ids.length <= 100 &&
  ids.every((id) => Number.isInteger(id) || (typeof id === 'string' && /^.{1,40}$/.test(id)));

const INSTANTE = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/;

const esPuestaEnMarcha = ({
  alergenos_revisados = false,
  primer_pedido_at = null,
  ...cuentas
}: Cuerpo): boolean =>
  typeof alergenos_revisados === 'boolean' &&
  (primer_pedido_at === null || INSTANTE.test(primer_pedido_at)) &&
  Object.values(cuentas).every((cuenta) => Number.isInteger(cuenta) && Number(cuenta) >= 0);

const esEvento = ({ event_id, severity, occurred_at, details = null }: Cuerpo): boolean =>
  !!event_id &&
  ['info', 'warning', 'error'].includes(severity) &&
  INSTANTE.test(occurred_at) &&
  JSON.stringify(details).length <= 2000;

/** The calls of the link itself. What rides on it, such as the office's sync, keeps a clock of its own. */
export const llamadasDelEnlace = (central: Central): Llamada[] =>
  central.llamadas().filter(({ ruta }) => /\/api\/slave\/(heartbeat|events|config|shutdown)$/.test(ruta));
