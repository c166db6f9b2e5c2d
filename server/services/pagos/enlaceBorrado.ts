// A link goes to the recycle bin with its order, but the QR already printed can still be paid.
import type { PagoDiscrepante } from '../../../comun/tipos/pago.ts';
import type { Base } from '../../db/sqlite.ts';

export const PEDIDO_BORRADO = 'El pedido se ha borrado: hay que devolverlo al cliente';

interface EnlaceBorrado {
  anulado_id: number;
  pedido_id: number;
  numero_dia: number | null;
  /** Where the link's row is in the order's copy. */
  ruta: string;
}

/** Marks the unpaid link in the bin's copy, so that neither a repeat nor a restored order takes the payment. */
export function marcarEnlaceBorrado(db: Base, pagoId: string): EnlaceBorrado | undefined {
  // Only the copies that hold the id are parsed.
  const enlace = db.sql.get<EnlaceBorrado>`SELECT a.id AS anulado_id, a.pedido_id, a.numero_dia,
      '$.tablas.pagos_master[' || e.key || ']' AS ruta
    FROM pedidos_anulados a, json_each(a.datos_json, '$.tablas.pagos_master') e
    WHERE a.restaurado_en IS NULL AND instr(a.datos_json, '"master_pago_id":' || json_quote(${pagoId}))
      AND e.value ->> 'master_pago_id' = ${pagoId} AND e.value ->> 'estado' = 'enlace'
    ORDER BY a.id DESC LIMIT 1`;
  if (!enlace) return undefined;
  db.sql.run`UPDATE pedidos_anulados SET datos_json = json_set(datos_json,
      ${`${enlace.ruta}.estado`}, 'discrepante', ${`${enlace.ruta}.detalle`}, ${PEDIDO_BORRADO})
    WHERE id = ${enlace.anulado_id}`;
  return enlace;
}

/** The same for the bank's page, which the customer had open. The copy keeps the notice, so a repeat finds nothing. */
export function marcarPagoBorrado(db: Base, referencia: string, aviso: string): PagoDiscrepante | undefined {
  const pago = db.sql.get<
    EnlaceBorrado & { importe: number }
  >`SELECT a.id AS anulado_id, a.pedido_id, a.numero_dia,
      '$.tablas.pagos[' || e.key || ']' AS ruta, e.value ->> 'importe' AS importe
    FROM pedidos_anulados a, json_each(a.datos_json, '$.tablas.pagos') e
    WHERE a.restaurado_en IS NULL AND instr(a.datos_json, json_quote(${referencia}))
      AND (e.value ->> 'referencia_externa' = ${referencia}
        OR ${referencia} IN (SELECT value FROM json_each(e.value, '$.referencias')))
      AND e.value ->> 'raw_response' IS NOT ${aviso}
    ORDER BY a.id DESC LIMIT 1`;
  if (!pago) return undefined;
  const { anulado_id, ruta, ...pagado } = pago;
  db.sql
    .run`UPDATE pedidos_anulados SET datos_json = json_set(datos_json, ${`${ruta}.raw_response`}, ${aviso})
    WHERE id = ${anulado_id}`;
  return { ...pagado, motivo: PEDIDO_BORRADO };
}
