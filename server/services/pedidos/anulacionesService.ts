// The register of everything taken away from orders. It only records: rows are added, never deleted, and stop
// counting when what they tell of comes back.
import type { FilaLinea, FilaPedido } from '../../../comun/tipos/pedido.ts';
import { asegurarDisparador } from '../../db/disparadores.ts';
import type { Base } from '../../db/sqlite.ts';
import { tieneCobros } from '../caja/cuentaPedido.ts';
import { cajaDe, PRINCIPAL } from '../caja/equiposService.ts';
import { equipoActual, usuarioActual } from '../personal/usuarioContexto.ts';

type TipoAnulacion = 'linea' | 'cantidad' | 'pedido' | 'cancelado';

export interface Anulacion {
  id: number;
  created_at: string;
  tipo: TipoAnulacion;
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
  const pedido = db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${item.pedido_id}`;
  // A cancelled order already counts whole.
  if (!pedido || pedido.estado === 'cancelado' || cantidad <= 0) return;
  const vendida = lineasVendidas(db, pedido.id).find(({ id }) => id === item.id);
  if (!vendida) return;
  anotar(db, pedido, { tipo, anuladoId }, [
    { ...vendida, cantidad, importe: item.precio_unitario * cantidad },
  ]);
}

/** A whole order, line by line. Call it before the order changes or goes. */
export function registrarPedido(
  db: Base,
  pedidoId: number,
  {
    tipo = 'pedido',
    pedidoAnuladoId = null,
  }: { tipo?: 'pedido' | 'cancelado'; pedidoAnuladoId?: number | null } = {},
): void {
  const pedido = db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${pedidoId}`;
  if (!pedido) return;
  const yaContado =
    tipo === 'pedido' &&
    pedido.estado === 'cancelado' &&
    db.sql.get`SELECT 1 FROM anulaciones_registro
      WHERE pedido_id = ${pedidoId} AND tipo = 'cancelado' AND rescatada_at IS NULL`;
  if (yaContado) return;
  const lineas = repartirTotal(lineasVendidas(db, pedidoId), pedido.total);
  const sinLineas = {
    nombre: 'Pedido sin líneas',
    familia: null,
    iva: null,
    cantidad: 1,
    importe: pedido.total,
  };
  if (lineas.length) anotar(db, pedido, { tipo, pedidoAnuladoId }, lineas);
  else if (pedido.total) anotar(db, pedido, { tipo, pedidoAnuladoId }, [sinLineas]);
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

type Vendida = Pick<FilaLinea, 'id' | 'cantidad' | 'precio_unitario'> &
  Pick<Anulacion, 'nombre' | 'familia' | 'iva'>;

/** Lines sold before the sale data existed read them from the menu as it is now. */
const lineasVendidas = (db: Base, pedidoId: number): Vendida[] =>
  db.sql.all<Vendida>`SELECT i.id, i.cantidad, i.precio_unitario,
      coalesce(i.venta_nombre, p.nombre, 'Producto borrado') AS nombre,
      CASE WHEN i.venta_nombre IS NULL THEN c.nombre ELSE i.venta_familia END AS familia,
      CASE WHEN i.venta_nombre IS NULL THEN p.iva_porcentaje ELSE i.venta_iva END AS iva
    FROM items_pedido i LEFT JOIN productos p ON p.id = i.producto_id
      LEFT JOIN categorias c ON c.id = p.categoria_id
    WHERE i.pedido_id = ${pedidoId} ORDER BY i.id`;

/** Shares the order's total out by what each line is worth; the last one takes the remainder. */
function repartirTotal(lineas: Vendida[], total: number): (Vendida & { importe: number })[] {
  const valorDe = (linea: Vendida): number => linea.precio_unitario * linea.cantidad;
  const suma = lineas.reduce((acumulado, linea) => acumulado + valorDe(linea), 0);
  let queda = total;
  return lineas.map((linea, indice) => {
    const parte = suma > 0 ? Math.round((valorDe(linea) * total) / suma) : 0;
    const importe = indice === lineas.length - 1 ? queda : parte;
    queda -= importe;
    return { ...linea, importe };
  });
}

function anotar(
  db: Base,
  pedido: FilaPedido,
  {
    tipo,
    anuladoId = null,
    pedidoAnuladoId = null,
  }: {
    tipo: TipoAnulacion;
    anuladoId?: number | null;
    pedidoAnuladoId?: number | null;
  },
  lineas: Pick<Anulacion, 'nombre' | 'familia' | 'iva' | 'cantidad' | 'importe'>[],
): void {
  const equipo = equipoActual() ?? PRINCIPAL;
  const caja = cajaDe(db, equipo);
  const cobrado = pedido.estado_pago === 'pagado' || tieneCobros(db, pedido.id) ? 1 : 0;
  for (const { nombre, familia, iva, cantidad, importe } of lineas) {
    db.sql.run`INSERT INTO anulaciones_registro (tipo, pedido_id, numero_dia, pedido_anulado_id, anulado_id,
        nombre, familia, iva, cantidad, importe, cobrado, usuario_nombre, equipo, caja)
      VALUES (${tipo}, ${pedido.id}, ${pedido.numero_dia}, ${pedidoAnuladoId}, ${anuladoId},
        ${nombre}, ${familia}, ${iva}, ${cantidad}, ${importe}, ${cobrado}, ${usuarioActual()?.nombre ?? null},
        ${equipo}, ${caja})`;
  }
}
