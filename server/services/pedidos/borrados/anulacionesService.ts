// The register of everything taken away from orders. It only records: rows are added, never deleted, and stop
// counting when what they tell of comes back.

import { PRINCIPAL } from '../../../../comun/tipos/equipo.ts';
import type { FilaLinea } from '../../../../comun/tipos/pedido.ts';
import { asegurarDisparador } from '../../../db/disparadores.ts';
import type { Base } from '../../../db/sqlite.ts';
import { cajaDe } from '../../equipos/equiposService.ts';
import { equipoActual, usuarioActual } from '../../personal/usuarioContexto.ts';

export interface Anulacion {
  id: number;
  created_at: string;
  tipo: 'linea' | 'cantidad' | 'pedido' | 'cancelado';
  pedido_id: number | null;
  numero_dia: number | null;
  pedido_anulado_id: number | null;
  anulado_id: number | null;
  nombre: string;
  familia: string | null;
  iva: number | null;
  cantidad: number;
  importe: number;
  cobrado: number;
  usuario_nombre: string | null;
  equipo: string | null;
  caja: string;
  rescatada_at: string | null;
}

/** Every line keeps the name, family and VAT rate its product had when it was sold. */
export function asegurarEsquema(db: Base): void {
  asegurarDisparador(
    db,
    'trg_items_venta',
    `AFTER INSERT ON items_pedido WHEN NEW.venta_nombre IS NULL BEGIN
      UPDATE items_pedido SET (venta_nombre, venta_familia, venta_iva) = (
        SELECT p.nombre, c.nombre, coalesce(p.iva_porcentaje,
          (SELECT CAST(valor AS REAL) FROM configuracion WHERE clave = 'iva_porcentaje' AND trim(valor) <> ''), 10)
        FROM productos p LEFT JOIN categorias c ON c.id = p.categoria_id WHERE p.id = NEW.producto_id)
      WHERE id = NEW.id;
    END`,
  );
}

/** Units taken off a line. Call it before the line and the total change. */
export function registrarLinea(
  db: Base,
  {
    item,
    cantidad = item.cantidad,
    tipo = 'linea',
    anuladoId = null,
  }: { item: FilaLinea; cantidad?: number; tipo?: 'linea' | 'cantidad'; anuladoId?: number | null },
): void {
  const { id: linea_id, pedido_id, precio_unitario } = item;
  const importe = precio_unitario * cantidad;
  anotar(db, tipo, [{ pedido_id, linea_id, cantidad, importe, anulado_id: anuladoId }]);
}

/** Whole orders, line by line. Call it before they change or go. */
export function registrarPedidos(
  db: Base,
  tipo: 'pedido' | 'cancelado',
  pedidos: { pedido_id: number; pedido_anulado_id?: number }[],
): void {
  anotar(db, tipo, pedidos);
}

interface Quitado {
  pedido_id: number;
  /** Of a deleted order: its row in the recycle bin. */
  pedido_anulado_id?: number;
  /** Of a line: which one, and how much of it. Without them, the whole order. */
  linea_id?: number;
  cantidad?: number;
  importe?: number;
  /** The voided line, while it can be brought back. */
  anulado_id?: number | null;
}

/**
 * One statement for any number of orders. What was charged is shared out by what each line is worth, and the
 * last one takes the remainder. Lines sold before the sale data existed read them from the menu as it is now.
 */
function anotar(db: Base, tipo: Anulacion['tipo'], quitados: Quitado[]): void {
  const equipo = equipoActual() ?? PRINCIPAL;
  db.sql.run`
    WITH quitados AS MATERIALIZED (
      SELECT p.id AS pedido_id, p.numero_dia, q.value ->> 'pedido_anulado_id' AS pedido_anulado_id,
        q.value ->> 'anulado_id' AS anulado_id, q.value ->> 'linea_id' AS linea_id,
        q.value ->> 'cantidad' AS cantidad, coalesce(q.value ->> 'importe', p.total) AS total,
        p.estado_pago = 'pagado' OR EXISTS (SELECT 1 FROM cobros_pedido WHERE pedido_id = p.id) AS cobrado
      FROM json_each(${JSON.stringify(quitados)}) q JOIN pedidos p ON p.id = q.value ->> 'pedido_id'
      -- What a cancelled order held already counts.
      WHERE ${tipo} = 'cancelado' OR p.estado <> 'cancelado' OR (${tipo} = 'pedido' AND NOT EXISTS (
        SELECT 1 FROM anulaciones_registro WHERE pedido_id = p.id AND tipo = 'cancelado' AND rescatada_at IS NULL))
    ), lineas AS (
      SELECT q.*, i.id, coalesce(q.cantidad, i.cantidad, 1) AS unidades, i.cantidad * i.precio_unitario AS valor,
        iif(i.id IS NULL, 'Pedido sin líneas', coalesce(i.venta_nombre, p.nombre, 'Producto borrado')) AS nombre,
        iif(i.venta_nombre IS NULL, c.nombre, i.venta_familia) AS familia,
        iif(i.venta_nombre IS NULL, p.iva_porcentaje, i.venta_iva) AS iva
      FROM quitados q LEFT JOIN items_pedido i ON i.pedido_id = q.pedido_id AND i.id = coalesce(q.linea_id, i.id)
        LEFT JOIN productos p ON p.id = i.producto_id LEFT JOIN categorias c ON c.id = p.categoria_id
    ), partes AS (
      SELECT *, coalesce(round(1.0 * valor * total / nullif(sum(valor) OVER pedido, 0)), 0) AS parte,
        id IS max(id) OVER pedido AS ultima
      FROM lineas WINDOW pedido AS (PARTITION BY pedido_id)
    )
    INSERT INTO anulaciones_registro (tipo, pedido_id, numero_dia, pedido_anulado_id, anulado_id, nombre, familia,
      iva, cantidad, importe, cobrado, usuario_nombre, equipo, caja)
    SELECT ${tipo}, pedido_id, numero_dia, pedido_anulado_id, anulado_id, nombre, familia, iva, unidades,
      iif(ultima, total - sum(parte) OVER (PARTITION BY pedido_id) + parte, parte), cobrado,
      ${usuarioActual()?.nombre ?? null}, ${equipo}, ${cajaDe(db, equipo)}
    FROM partes WHERE unidades > 0 AND (id IS NOT NULL OR total <> 0) ORDER BY pedido_id, id`;
}

export function marcarRescatada(db: Base, anuladoId: number): void {
  db.sql.run`UPDATE anulaciones_registro SET rescatada_at = datetime('now')
    WHERE anulado_id = ${anuladoId} AND rescatada_at IS NULL`;
}

/** The order is no longer cancelled. */
export function reactivarPedido(db: Base, pedidoId: number): void {
  db.sql.run`UPDATE anulaciones_registro SET rescatada_at = datetime('now')
    WHERE pedido_id = ${pedidoId} AND tipo = 'cancelado' AND rescatada_at IS NULL`;
}

/** What counts after `desde` and up to `hasta`, so that periods in a row never count an entry twice. */
export const listar = (
  db: Base,
  { desde, hasta, caja = null }: { desde: string; hasta: string; caja?: string | null },
): Anulacion[] =>
  db.sql.all<Anulacion>`SELECT r.* FROM anulaciones_registro r
    LEFT JOIN pedidos_anulados a ON a.id = r.pedido_anulado_id
    WHERE r.created_at > ${desde} AND r.created_at <= ${hasta} AND r.rescatada_at IS NULL
      AND a.restaurado_en IS NULL AND (${caja ?? 'todas'} = 'todas' OR r.caja = ${caja})
    ORDER BY r.created_at, r.id`;
