// Brings the central server's copy of one delivery order up to date. `reparto_master` holds what it last took.
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { leerJson } from '../../utils/json.ts';
import { getPedidoCompleto } from '../pedidos/pedidoCompleto.ts';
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
  const anterior = leerJson<CuerpoPedido>(
    db.sql.get<{ enviado: string }>`SELECT enviado FROM reparto_master WHERE pedido_id = ${id}`?.enviado,
  );
  // Payments mark orders of every type.
  const esDomicilio = db.sql.get`SELECT 1 FROM pedidos WHERE id = ${id} AND tipo = 'delivery'`;
  const pedido = esDomicilio && getPedidoCompleto(db, id);
  if (!pedido) return anterior ? soloElEstado(db, cliente, id, anterior, { estado: 'cancelado' }) : 'omitido';

  const toca = forzar || anterior || ESTADOS_DE_CALLE.includes(pedido.estado) || tuvoEnlace(db, id);
  const cuerpo = toca && cuerpoPedido(db, pedido, formaPago);
  if (!cuerpo || JSON.stringify(cuerpo) === JSON.stringify(anterior)) return 'omitido';
  if (!importeAdmitido(cuerpo))
    return anterior ? soloElEstado(db, cliente, id, anterior, partirCuerpo(cuerpo).corto) : 'omitido';

  const corta =
    anterior &&
    bastaElEstado(anterior, cuerpo) &&
    (await cliente.estadoPedidoReparto(id, partirCuerpo(cuerpo).corto));
  const entero = anterior?.paga_con && !cuerpo.paga_con ? { ...cuerpo, paga_con: null } : cuerpo;
  const resultado = corta && corta.status !== 404 ? corta : await cliente.registrarPedidoReparto(id, entero);
  const envio = claseDe(resultado);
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
  anterior: CuerpoPedido,
  corto: CuerpoCorto,
): Promise<Envio> {
  const { estado, repartidor, pagado, hora_pago } = corto;
  const cuerpo = {
    ...anterior,
    estado,
    ...(repartidor && { repartidor }),
    ...(pagado && { pagado, hora_pago }),
  };
  if (JSON.stringify(cuerpo) === JSON.stringify(anterior)) return 'omitido';
  const resultado = await cliente.estadoPedidoReparto(id, corto);
  if (!resultado.ok && resultado.status !== 404) return claseDe(resultado);
  recordar(db, id, cuerpo);
  return 'ok';
}

const claseDe = ({ ok, clase, status }: ResultadoMaster): Envio =>
  ok ? 'ok' : clase === 'rechazada' && status >= 400 ? 'permanente' : 'reintentar';

function recordar(db: Base, id: number, cuerpo: CuerpoPedido): void {
  db.sql
    .run`INSERT OR REPLACE INTO reparto_master (pedido_id, enviado) VALUES (${id}, ${JSON.stringify(cuerpo)})`;
}
