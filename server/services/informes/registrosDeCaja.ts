// What the tills wrote down in a range, of all of them or of one.
import type { AperturaCajon, CierreCaja, MovimientoCaja } from '../../../comun/tipos/caja.ts';
import type { Base } from '../../db/sqlite.ts';
import { repartirMovimientos } from '../caja/movimientosCaja.ts';
import { sinLoRebajado } from '../caja/salidasDeVentas.ts';
import type { Filtros, Rango } from './piezas.ts';

/** What a driver hands in stands apart from the entries: it is among the cash sales already. */
export const cargarMovimientos = (db: Base, r: Rango, { caja }: Filtros = {}) =>
  repartirMovimientos(db.sql.all<MovimientoCaja>`SELECT * FROM salidas_caja
    WHERE created_at >= ${r.inicio} AND created_at < ${r.fin} AND caja = coalesce(${caja ?? null}, caja)
    ORDER BY created_at, id`);

/** For reports that show the sales as they are now: what was given back for a sale that counts less since is left out. */
export function cargarEntradasYSalidas(db: Base, r: Rango, filtros: Filtros = {}) {
  const { entradas, salidas } = cargarMovimientos(db, r, filtros);
  return { entradas, salidas: sinLoRebajado(db, salidas) };
}

export const cargarAperturas = (db: Base, r: Rango, { caja }: Filtros = {}): AperturaCajon[] =>
  db.sql.all<AperturaCajon>`SELECT * FROM cajon_aperturas
    WHERE created_at >= ${r.inicio} AND created_at < ${r.fin} AND caja = coalesce(${caja ?? null}, caja)
    ORDER BY created_at, id`;

/** The close-outs that ended in the range, with their figures as they were stored. */
export const cargarCierres = (db: Base, r: Rango, { caja }: Filtros = {}) =>
  db.sql.all<
    Pick<CierreCaja, 'caja' | 'desde' | 'descuadre'> &
      Record<'cerrado' | 'notas', string> &
      Record<
        'pedidos' | 'inicial' | 'efectivo' | 'tarjeta' | 'entradas' | 'salidas' | 'esperado' | 'contado',
        number
      >
  >`SELECT caja, hasta AS cerrado, desde, pedidos_contados AS pedidos, efectivo_inicial AS inicial,
      ventas_efectivo AS efectivo, ventas_tarjeta AS tarjeta, total_entradas AS entradas,
      total_salidas AS salidas, efectivo_esperado AS esperado, efectivo_contado AS contado, descuadre,
      coalesce(notas, '') AS notas
    FROM cierres_caja
    WHERE hasta >= ${r.inicio} AND hasta < ${r.fin} AND caja = coalesce(${caja ?? null}, caja) ORDER BY id`;

interface IntentoDePago {
  created_at: string;
  pedido_id: number;
  numero_dia: number | null;
  estado: 'iniciado' | 'autorizado' | 'denegado' | 'error';
  importe: number;
  referencia_externa: string | null;
}

/** Online card payments belong to no till. */
export const cargarIntentosDePago = (db: Base, r: Rango): IntentoDePago[] =>
  db.sql.all<IntentoDePago>`SELECT g.created_at, g.pedido_id, p.numero_dia, g.estado, g.importe,
      g.referencia_externa
    FROM pagos g LEFT JOIN pedidos p ON p.id = g.pedido_id
    WHERE g.created_at >= ${r.inicio} AND g.created_at < ${r.fin} ORDER BY g.created_at, g.id`;

export const contarFallidos = (intentos: IntentoDePago[]): number =>
  intentos.filter(({ estado }) => estado === 'denegado' || estado === 'error').length;
