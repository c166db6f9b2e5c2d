// What a copy still had to send when it took the place of a base. That base may have sent it since, and then the copy
// takes over how it went.
import type { LineaPedido } from '../../../comun/tipos/pedido.ts';
import type { RegistroVerifactu } from '../../../comun/tipos/verifactu.ts';
import type { Base } from '../../db/sqlite.ts';
import { enDuda, type FilaEnvio } from './facturaService.ts';
import { guardarIvaFacturado } from './lineas.ts';

export function continuarRegistros(db: Base, anterior: Base): void {
  const pendientes = db.sql.all<RegistroVerifactu>`
    SELECT id, huella_actual FROM verifactu_registros WHERE estado = 'PENDING'`;
  for (const { id, huella_actual } of pendientes) {
    const alli = anterior.sql.get<RegistroVerifactu>`SELECT estado, csv_rvs, ultimo_error, pudo_llegar
      FROM verifactu_registros WHERE id = ${id} AND huella_actual = ${huella_actual}`;
    if (!alli) continue;
    db.sql.run`UPDATE verifactu_registros SET estado = ${alli.estado}, csv_rvs = ${alli.csv_rvs},
        ultimo_error = ${alli.ultimo_error}, pudo_llegar = ${alli.pudo_llegar}, updated_at = datetime('now')
      WHERE id = ${id}`;
  }
}

export interface EnvioSinConfirmar extends Pick<FilaEnvio, 'id' | 'pedido_id' | 'created_at'> {
  numero_dia: number | null;
}

/**
 * Gives the invoices of which nobody knows whether the provider has them. `anterior` is the base that was in use until
 * then, if it is at hand: what that one owed too is owed.
 */
export function continuarEnvios(db: Base, anterior?: Base): EnvioSinConfirmar[] {
  const porEnviar = db.sql.all<EnvioSinConfirmar>`SELECT f.id, f.pedido_id, f.created_at, p.numero_dia
    FROM facturas f JOIN pedidos p ON p.id = f.pedido_id
    WHERE f.estado <> 'enviado' AND NOT EXISTS (SELECT 1 FROM verifactu_registros WHERE pedido_id = p.id)
      AND NOT EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = p.id)
    ORDER BY f.id`;
  return porEnviar.filter((envio) => {
    const alli = anterior && comoQuedo(anterior, envio);
    if (anterior && alli?.estado === 'enviado') {
      darPorEnviada(db, alli, anterior);
      return false;
    }
    if (alli?.estado === 'error' && !alli.en_duda && !alli.propia) return false;
    db.sql.run`UPDATE facturas SET estado = 'error', en_duda = 1, updated_at = datetime('now'),
      ultimo_error = ${enDuda('Se ha restaurado una copia de antes')} WHERE id = ${envio.id}`;
    return true;
  });
}

/** `propia`: the order was invoiced here afterwards. */
const comoQuedo = (anterior: Base, { id, pedido_id, created_at }: EnvioSinConfirmar) =>
  anterior.sql.get<FilaEnvio & { propia: number }>`SELECT *,
      EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = f.pedido_id) AS propia
    FROM facturas f WHERE id = ${id} AND pedido_id = ${pedido_id} AND created_at = ${created_at}`;

function darPorEnviada(db: Base, enviada: FilaEnvio, anterior: Base): void {
  const { id, pedido_id, referencia_externa, url_pdf, updated_at } = enviada;
  db.sql.run`UPDATE facturas SET estado = 'enviado', referencia_externa = ${referencia_externa},
    url_pdf = ${url_pdf}, en_duda = 0, updated_at = ${updated_at} WHERE id = ${id}`;
  const lineas = anterior.sql.all<LineaPedido>`SELECT * FROM items_pedido WHERE pedido_id = ${pedido_id}`;
  guardarIvaFacturado(db, lineas);
}
