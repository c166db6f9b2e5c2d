import type { Base } from '../../../db/sqlite.ts';
import { hoyYMD, limiteDiaUtc } from '../../../utils/fechas.ts';

/**
 * Call it inside the creating transaction. The deleted orders and the day's counter take part, so that a
 * number already called out never comes back.
 */
export function siguienteNumeroDia(db: Base): number {
  const hoy = hoyYMD();
  const desde = limiteDiaUtc(hoy, false);
  const { numero } = db.sql.get<{ numero: number }>`
    SELECT 1 + max(
      coalesce((SELECT max(numero_dia) FROM pedidos WHERE created_at >= ${desde}), 0),
      coalesce((SELECT max(numero_dia) FROM pedidos_anulados WHERE pedido_creado_en >= ${desde}), 0),
      coalesce((SELECT ultimo FROM contador_pedidos WHERE dia = ${hoy}), 0)) AS numero` as { numero: number };
  db.sql.run`INSERT INTO contador_pedidos (dia, ultimo) VALUES (${hoy}, ${numero})
    ON CONFLICT (dia) DO UPDATE SET ultimo = excluded.ultimo`;
  return numero;
}
