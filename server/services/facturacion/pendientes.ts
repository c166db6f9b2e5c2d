// Paid orders that still wait for their full invoice: they are invoiced now, or marked as never to be.
import { conPuntos } from '../../../comun/textos.ts';
import type {
  LoteDeFacturas,
  PedidoPendienteDeFactura,
  PedidoSinCobrar,
  PedidoSinFactura,
  PendientesDeFactura,
} from '../../../comun/tipos/listasFacturas.ts';
import { sinClave } from '../../db/claveDePeticion.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { porTurnos } from '../../utils/porTurnos.ts';
import { usuarioActual } from '../personal/usuarioContexto.ts';
import { exigirSinFacturaFuera } from '../verifactu/facturadoFuera.ts';
import { registrar } from './auditoria.ts';
import { errorDatos } from './calculo.ts';
import { emitirDePedido } from './emitir.ts';
import { vigenteDePedido } from './registroFacturas.ts';
import { enterosDe, limpiar } from './textos.ts';

export const pendientesDeFactura = (db: Base): PendientesDeFactura => ({
  pendientes: pendientes(db),
  sin_factura: sinFactura(db),
  sin_cobrar: sinCobrar(db),
});

/**
 * An order whose invoices were all cancelled is a sale taken back: it waits for nothing. Nor does one whose invoice
 * is made out to its customer, as `esConDatos` has it.
 */
const pendientes = (db: Base) => db.sql.all<PedidoPendienteDeFactura>`
  SELECT p.id, p.numero_dia, p.tipo, p.total, p.metodo_pago, p.pagado_at, p.created_at, p.cliente_id,
    c.nombre AS cliente_nombre,
    (SELECT ultimo_error FROM facturas WHERE pedido_id = p.id AND estado = 'error' ORDER BY id DESC LIMIT 1)
      AS error_antiguo,
    f.numero_texto AS factura_numero, f.tipo AS factura_tipo
  FROM pedidos p
    LEFT JOIN clientes c ON c.id = p.cliente_id
    LEFT JOIN fact_facturas f
      ON f.id = (SELECT max(id) FROM fact_facturas WHERE pedido_id = p.id AND estado = 'emitida')
  WHERE p.estado_pago = 'pagado' AND p.estado <> 'cancelado'
    AND (iif(f.tipo = 'rectificativa', coalesce(f.cliente_nif, '') = '', f.tipo = 'simplificada')
      OR NOT EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = p.id))
    AND NOT EXISTS (SELECT 1 FROM fact_sin_factura WHERE pedido_id = p.id)
    AND NOT EXISTS (SELECT 1 FROM facturas WHERE pedido_id = p.id AND estado = 'enviado')
    AND NOT EXISTS (SELECT 1 FROM verifactu_registros WHERE pedido_id = p.id)
  ORDER BY coalesce(p.pagado_at, p.created_at), p.id`;

const sinCobrar = (db: Base) => db.sql.all<PedidoSinCobrar>`
  SELECT p.id, p.numero_dia, p.tipo, p.estado, p.total, p.created_at, p.cliente_id, c.nombre AS cliente_nombre
  FROM pedidos p LEFT JOIN clientes c ON c.id = p.cliente_id
  WHERE p.estado_pago <> 'pagado' AND p.estado <> 'cancelado'
    AND NOT EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = p.id)
  ORDER BY p.created_at DESC, p.id DESC`;

const sinFactura = (db: Base) => db.sql.all<PedidoSinFactura>`
  SELECT s.*, p.numero_dia, p.total, p.pagado_at
  FROM fact_sin_factura s LEFT JOIN pedidos p ON p.id = s.pedido_id
  ORDER BY s.created_at DESC, s.pedido_id DESC`;

/** In the order of payment, each order on its own: one that fails keeps its mark and stops no other. */
export async function facturarDiferida(
  db: Base,
  pedidoIds: unknown,
  opciones: { nota?: unknown } = {},
): Promise<LoteDeFacturas> {
  const pedidos = db.sql.all<{ id: number }>`SELECT id FROM pedidos
    WHERE id IN (SELECT value FROM json_each(${lista(elegidos(pedidoIds))}))
    ORDER BY coalesce(pagado_at, created_at), id`;
  const nota = conPuntos('Facturación diferida', limpiar(opciones.nota, 200));
  const lote: LoteDeFacturas = { emitidas: [], fallidas: [] };
  for await (const { id: pedido_id } of porTurnos(pedidos)) {
    try {
      // A batch cut short has to run again; the orders that it reached give back the invoice that they have.
      const { id, numero_texto, yaExistia } = sinClave(() =>
        transaccion(db, () => {
          if (!vigenteDePedido(db, pedido_id)) exigirSinFacturaFuera(db, pedido_id);
          desmarcar(db, [pedido_id]);
          return emitirDePedido(db, pedido_id, { nota, origen: 'diferida' });
        }),
      );
      lote.emitidas.push({ pedido_id, factura_id: id, numero: numero_texto, yaExistia });
    } catch (error) {
      lote.fallidas.push({ pedido_id, error: (error as Error).message });
    }
  }
  return lote;
}

export function marcarSinFactura(db: Base, pedidoIds: unknown, motivo: unknown): { marcados: number } {
  const pedidos = elegidos(pedidoIds);
  if (!limpiar(motivo, 200)) throw errorDatos('Indica el motivo');
  return transaccion(db, () => {
    db.sql.run`INSERT OR REPLACE INTO fact_sin_factura (pedido_id, motivo, usuario_nombre)
      SELECT value, ${limpiar(motivo, 200)}, ${usuarioActual()?.nombre ?? null} FROM json_each(${lista(pedidos)})
      WHERE NOT EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = value AND estado = 'emitida' AND tipo = 'completa')`;
    registrar(db, 'sin_factura', null, { motivo, despues: { pedidos } });
    return { marcados: pedidos.length };
  });
}

export function quitarSinFactura(db: Base, pedidoIds: unknown): { restaurados: number } {
  const pedidos = enterosDe(pedidoIds);
  return transaccion(db, () => {
    desmarcar(db, pedidos);
    registrar(db, 'sin_factura', null, { motivo: 'Vuelven a pendientes', despues: { pedidos } });
    return { restaurados: pedidos.length };
  });
}

function desmarcar(db: Base, pedidos: number[]): void {
  db.sql
    .run`DELETE FROM fact_sin_factura WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidos)}))`;
}

function elegidos(pedidoIds: unknown): number[] {
  const pedidos = [...new Set(enterosDe(pedidoIds))];
  if (!pedidos.length) throw errorDatos('No has elegido ningún pedido');
  return pedidos;
}
