// The recycle bin of orders.
import type {
  Papelera,
  PedidoBorrado,
  PedidoCompleto,
  PedidoRecuperado,
  RecuperacionDeTodos,
} from '../../../../comun/tipos/pedido.ts';
import { sinClave } from '../../../db/claveDePeticion.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { leerJson } from '../../../utils/json.ts';
import { porTurnos } from '../../../utils/porTurnos.ts';
import { getPedidoCompleto } from '../lectura/pedidoCompleto.ts';
import type { CopiaDePedido } from './auditoriaService.ts';
import { restaurarCompleto } from './restaurarCompleto.ts';
import { restaurarParcial } from './restaurarParcial.ts';

const LIMITE_POR_DEFECTO = 300;
const LIMITE_MAXIMO = 2000;

export type FilaBorrada = Omit<PedidoBorrado, 'completo' | 'lineas'> & {
  items_json: string;
  datos_json: string | null;
};

/** The full copies never leave the server. */
export function listarBorrados(
  db: Base,
  { limite, recuperados = true }: { limite?: unknown; recuperados?: boolean } = {},
): Papelera {
  const maximo = Math.min(Math.max(Math.trunc(Number(limite)) || LIMITE_POR_DEFECTO, 1), LIMITE_MAXIMO);
  const filas = db.sql.all<Omit<FilaBorrada, 'datos_json'> & { con_copia: number }>`
    SELECT id, pedido_id, numero_dia, tipo, mesa_numero, cliente_nombre, cliente_telefono, total, estado_previo,
      estado_pago, metodo_pago, factura, pedido_creado_en, anulado_at, motivo, usuario_nombre, restaurado_en,
      restaurado_pedido_id, items_json, datos_json IS NOT NULL AS con_copia
    FROM pedidos_anulados WHERE ${recuperados ? 1 : 0} OR restaurado_en IS NULL
    ORDER BY anulado_at DESC, id DESC LIMIT ${maximo}`;
  const cuentas = db.sql.get<{ total: number; pendientes: number }>`
    SELECT (SELECT count(*) FROM pedidos_anulados) AS total,
      (SELECT count(*) FROM pedidos_anulados WHERE restaurado_en IS NULL) AS pendientes` as {
    total: number;
    pendientes: number;
  };
  return {
    ...cuentas,
    pedidos: filas.map(({ items_json, con_copia, ...fila }) => ({
      ...fila,
      completo: con_copia === 1,
      lineas: leerLineasBorradas(items_json).map(({ producto, cantidad, precio_unitario, notas }) => ({
        producto,
        cantidad,
        precio_unitario,
        notas: notas || null,
      })),
    })),
  };
}

export interface LineaBorrada {
  producto: string;
  cantidad: number;
  precio_unitario: number;
  notas: string | null;
  invitacion_tipo?: string | null;
  precio_original?: number | null;
}

export function leerLineasBorradas(texto: string): LineaBorrada[] {
  const lineas = leerJson(texto);
  return Array.isArray(lineas) ? (lineas as LineaBorrada[]) : [];
}

/** With everything it had, or from the summary alone when no full copy was kept. */
export function restaurarPedidoBorrado(db: Base, borradoId: number): PedidoRecuperado {
  return transaccion(db, () => {
    const borrado = db.sql.get<FilaBorrada>`SELECT * FROM pedidos_anulados WHERE id = ${borradoId}`;
    if (!borrado) throw fallo('Ese pedido borrado no existe', 404);
    if (borrado.restaurado_en) throw fallo('Este pedido ya se recuperó', 409);
    const copia = leerJson<CopiaDePedido>(borrado.datos_json);
    const { id, avisos } = copia?.pedido
      ? restaurarCompleto(db, copia)
      : restaurarParcial(db, borrado, leerLineasBorradas(borrado.items_json));
    db.sql.run`UPDATE pedidos_anulados SET restaurado_en = datetime('now'), restaurado_pedido_id = ${id}
      WHERE id = ${borrado.id}`;
    return { pedido: getPedidoCompleto(db, id) as PedidoCompleto, avisos, completo: Boolean(copia?.pedido) };
  });
}

/**
 * Each order on its own, and told to `alRecuperar` as it comes back: one that fails stays in the bin. Sent
 * again, it goes on with what is left.
 */
export async function restaurarTodos(
  db: Base,
  alRecuperar: (pedido: PedidoCompleto) => void,
): Promise<RecuperacionDeTodos> {
  const pendientes = db.sql.all<{ id: number; numero: number | null }>`
    SELECT id, coalesce(numero_dia, pedido_id) AS numero FROM pedidos_anulados
    WHERE restaurado_en IS NULL ORDER BY anulado_at, id`;
  const resultado: RecuperacionDeTodos = { recuperados: 0, parciales: 0, avisos: 0, fallidos: [] };
  for await (const { id, numero } of porTurnos(pendientes)) {
    if (!db.isOpen) break;
    // Somebody else may have brought it back meanwhile.
    if (!db.sql.get`SELECT 1 FROM pedidos_anulados WHERE id = ${id} AND restaurado_en IS NULL`) continue;
    try {
      const { pedido, avisos, completo } = sinClave(() => restaurarPedidoBorrado(db, id));
      alRecuperar(pedido);
      resultado.recuperados++;
      if (!completo) resultado.parciales++;
      else if (avisos.length) resultado.avisos++;
    } catch (error) {
      const mensaje = (error as Error).message;
      console.error(`[papelera] no se pudo recuperar el pedido borrado ${id}:`, mensaje);
      resultado.fallidos.push({ numero, error: mensaje });
    }
  }
  return resultado;
}
