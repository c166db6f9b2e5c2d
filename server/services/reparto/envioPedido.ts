// Brings the central server's copy of one delivery order up to date. `reparto_master` holds what it last took, and
// what may have reached it since: an answer can be lost.
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { leerJson } from '../../utils/json.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import type { Log } from '../tunel/logger.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import type { ResultadoMaster } from '../tunel/protocolo/peticionMaster.ts';
import {
  type CuerpoCorto,
  type CuerpoPedido,
  cuerpoPedido,
  ESTADOS_DE_CALLE,
  importeAdmitido,
  partirCuerpo,
  tuvoEnlace,
} from './cuerpoPedido.ts';

/** `permanente` is a refusal that only a change of the order could mend. */
export type Envio = 'ok' | 'omitido' | 'permanente' | 'reintentar';

export interface DependenciasDeEnvio {
  db: Base;
  io: ServidorIo;
  cliente: Pick<ClienteMaster, 'registrarPedidoReparto' | 'estadoPedidoReparto'>;
  log: Log;
}

export interface OpcionesDeEnvio {
  /** Also an order that has not left yet. */
  forzar?: boolean;
  formaPago?: string;
}

export async function enviarPedido(
  { db, io, cliente, log }: DependenciasDeEnvio,
  id: number,
  { forzar = false, formaPago }: OpcionesDeEnvio = {},
): Promise<Envio> {
  const conocido = loQueConoce(db, id);
  // Payments mark orders of every type.
  const esDomicilio = db.sql.get`SELECT 1 FROM pedidos WHERE id = ${id} AND tipo = 'delivery'`;
  const pedido = esDomicilio && getPedidoCompleto(db, id);
  if (!pedido) return soloElEstado(db, cliente, id, conocido, { estado: 'cancelado' });

  const { anterior, enDuda } = conocido;
  const toca = forzar || anterior || enDuda || ESTADOS_DE_CALLE.includes(pedido.estado) || tuvoEnlace(db, id);
  const cuerpo = toca && cuerpoPedido(db, pedido, formaPago);
  if (!cuerpo || yaEsta(conocido, cuerpo)) return 'omitido';
  if (!importeAdmitido(cuerpo)) return soloElEstado(db, cliente, id, conocido, partirCuerpo(cuerpo).corto);

  const olvidarPagaCon = !cuerpo.paga_con && [anterior, enDuda].some((uno) => uno && 'paga_con' in uno);
  const entero = olvidarPagaCon ? { ...cuerpo, paga_con: null } : cuerpo;
  dudar(db, id, entero);
  // Only the whole of it puts right whatever may have arrived.
  const corta =
    !enDuda &&
    anterior &&
    bastaElEstado(anterior, cuerpo) &&
    (await cliente.estadoPedidoReparto(id, partirCuerpo(cuerpo).corto));
  const resultado = corta && corta.status !== 404 ? corta : await cliente.registrarPedidoReparto(id, entero);
  const envio = claseDe(resultado);
  if (noLaTiene(resultado)) dudar(db, id, enDuda);
  if (envio === 'ok') {
    recordar(db, id, cuerpo);
    io.emit('reparto:sincronizado', { pedido_id: id, estado: cuerpo.estado });
  } else if (envio === 'permanente') {
    const { code = resultado.status, details = [] } = resultado.error ?? {};
    log.warn(`reparto: el master rechaza el pedido ${id}: ${code} ${details.join('; ')}`.slice(0, 300));
  }
  return envio;
}

/** The short update takes nothing away: neither a driver, nor a payment that was undone. */
const bastaElEstado = (antes: CuerpoPedido, ahora: CuerpoPedido): boolean =>
  partirCuerpo(antes).resto === partirCuerpo(ahora).resto &&
  !(antes.repartidor && !ahora.repartidor) &&
  !(antes.pagado && !ahora.pagado);

/**
 * For an order that is gone, that is no delivery any more, or whose amount the central server does not take: the
 * rest stays there as it was.
 */
async function soloElEstado(
  db: Base,
  cliente: DependenciasDeEnvio['cliente'],
  id: number,
  conocido: Conocido,
  corto: CuerpoCorto,
): Promise<Envio> {
  const ultimo = conocido.enDuda ?? conocido.anterior;
  if (!ultimo) return 'omitido';
  const { estado, repartidor, pagado, hora_pago } = corto;
  const cuerpo = {
    ...ultimo,
    estado,
    ...(repartidor && { repartidor }),
    ...(pagado && { pagado, hora_pago }),
  };
  if (yaEsta(conocido, cuerpo)) return 'omitido';
  dudar(db, id, cuerpo);
  const resultado = await cliente.estadoPedidoReparto(id, corto);
  if (!resultado.ok && resultado.status !== 404) {
    if (noLaTiene(resultado)) dudar(db, id, conocido.enDuda);
    return claseDe(resultado);
  }
  recordar(db, id, cuerpo);
  return 'ok';
}

const claseDe = ({ ok, clase, status }: ResultadoMaster): Envio =>
  ok ? 'ok' : clase === 'rechazada' && status >= 400 ? 'permanente' : 'reintentar';

/** It was refused, or never left. */
const noLaTiene = ({ status, error }: ResultadoMaster): boolean =>
  (status >= 400 && status < 500) || !!error?.sinSalir;

interface Conocido {
  /** What the central server last took. */
  anterior: CuerpoPedido | null;
  /** What has left since, and was neither taken nor refused. */
  enDuda: CuerpoPedido | null;
}

function loQueConoce(db: Base, id: number): Conocido {
  const fila = db.sql.get<{
    enviado: string;
    en_duda: string | null;
  }>`SELECT enviado, en_duda FROM reparto_master WHERE pedido_id = ${id}`;
  return { anterior: leerJson(fila?.enviado), enDuda: leerJson(fila?.en_duda) };
}

const yaEsta = ({ anterior, enDuda }: Conocido, cuerpo: CuerpoPedido): boolean =>
  !enDuda && JSON.stringify(cuerpo) === JSON.stringify(anterior);

/** Before it leaves, so that a power cut does not forget it. */
function dudar(db: Base, id: number, cuerpo: CuerpoPedido | null): void {
  const enDuda = cuerpo && JSON.stringify(cuerpo);
  db.sql.run`INSERT INTO reparto_master (pedido_id, enviado, en_duda) VALUES (${id}, '', ${enDuda})
    ON CONFLICT (pedido_id) DO UPDATE SET en_duda = excluded.en_duda`;
}

function recordar(db: Base, id: number, cuerpo: CuerpoPedido): void {
  db.sql
    .run`INSERT OR REPLACE INTO reparto_master (pedido_id, enviado) VALUES (${id}, ${JSON.stringify(cuerpo)})`;
}
