// How much work waits today: the phone line, the promised times and the online menu go by it.
import { type EstadoPedido, TIPOS_PEDIDO, type TipoPedido } from '../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../comun/tipos/reparto.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { hoyYMD, limiteDiaUtc, textoUtc } from '../../utils/fechas.ts';

const HORA_MS = 3_600_000;

/** The pick-up and delivery orders that nobody has started. */
export const contarPendientes = (db: Base): number =>
  contar(db, ['recogida', 'delivery'], ['pendiente', 'aceptado']);

/** Tables too, and every order until it is handed over. */
export const contarEnMarcha = (db: Base): number =>
  contar(db, TIPOS_PEDIDO, [...ESTADOS_PRE_SALIDA, 'en_reparto']);

/**
 * Where the kitchen works from paper nobody moves the cards: a table or a pick-up that is paid is done with an hour
 * after it came in. What is paid beforehand, as web orders are, or has to be taken somewhere waits for a person.
 */
const contar = (db: Base, tipos: readonly TipoPedido[], estados: readonly EstadoPedido[]): number =>
  db.sql.get<{ cuantos: number }>`SELECT count(*) AS cuantos FROM pedidos
    WHERE estado IN (SELECT value FROM json_each(${lista(estados)}))
      AND tipo IN (SELECT value FROM json_each(${lista(tipos)}))
      AND created_at >= ${limiteDiaUtc(hoyYMD(), false)}
      AND (estado_pago <> 'pagado' OR tipo = 'delivery' OR origen = 'web'
        OR created_at > ${textoUtc(new Date(Date.now() - HORA_MS))})`?.cuantos ?? 0;
