// What each driver delivered in some days, in all or day by day.
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { CifrasDeReparto, EstadisticasDeReparto } from '../../../comun/tipos/reparto.ts';
import type { Base } from '../../db/sqlite.ts';
import { rangoUtc, ymdLocalDeUtc } from '../../utils/fechas.ts';

/**
 * Reads the delivered orders of a date range in one query, then groups them in memory by driver
 * and, if asked, by local day. The same sum serves each group and the grand total, so the rows add
 * up to the totals.
 */
interface Entrega {
  repartidor_id: number;
  nombre: string;
  fecha: string;
  total: number;
  metodo_pago: MetodoPago | null;
}

export function estadisticas(
  db: Base,
  filtros: { desde?: string; hasta?: string; repartidorId: number | null; porDia: boolean },
): EstadisticasDeReparto {
  const { repartidorId, porDia } = filtros;
  const { desdeUtc, hastaUtc, desdeYMD, hastaYMD } = rangoUtc(filtros.desde, filtros.hasta);
  // An order without a return time is dated by its last update.
  const entregas = db.sql.all<Entrega>`SELECT p.repartidor_id, r.nombre, p.total, p.metodo_pago,
      coalesce(p.hora_vuelta, p.updated_at) AS fecha
    FROM pedidos p JOIN repartidores r ON r.id = p.repartidor_id
    WHERE p.tipo = 'delivery' AND p.estado = 'entregado' AND fecha BETWEEN ${desdeUtc} AND ${hastaUtc}
      AND (${repartidorId} IS NULL OR p.repartidor_id = ${repartidorId})`;
  const diaDe = ({ fecha }: Entrega) => (porDia ? ymdLocalDeUtc(fecha) : null);
  // Without `porDia` the key ends in the text null, as in "7 null", which leaves one group for
  // each driver.
  const grupos = Map.groupBy(entregas, (entrega) => `${entrega.repartidor_id} ${diaDe(entrega)}`);
  const filas = Array.from(grupos.values(), (grupo) => {
    const [primera] = grupo as [Entrega];
    return {
      repartidor_id: primera.repartidor_id,
      nombre: primera.nombre,
      dia: diaDe(primera),
      ...sumar(grupo),
    };
  }).sort((a, b) => (a.dia ?? '').localeCompare(b.dia ?? '') || a.nombre.localeCompare(b.nombre, 'es'));
  return { desde: desdeYMD, hasta: hastaYMD, porDia, filas, totales: sumar(entregas) };
}

function sumar(entregas: readonly Entrega[]): CifrasDeReparto {
  const cifras = { pedidos: entregas.length, efectivo: 0, tarjeta: 0, total: 0 };
  for (const { total, metodo_pago } of entregas) {
    cifras.total += total;
    // An order without a payment method counts only in the total: 1200 in cash and 800 with no
    // method give total 2000, efectivo 1200, tarjeta 0.
    if (metodo_pago) cifras[metodo_pago] += total;
  }
  return cifras;
}
