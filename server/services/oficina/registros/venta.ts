import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import type { FilaPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { leerJson, type Registro } from '../../../utils/json.ts';
import { recortar } from '../../../utils/recortar.ts';
import type { CopiaDePedido } from '../../pedidos/borrados/auditoriaService.ts';
import { leerLineasBorradas } from '../../pedidos/borrados/pedidosBorrados.ts';
import type { PasadoDeRegistro } from '../oficinaPayloads.ts';
import { canalDe, euros, instante, sinVacios } from '../valores.ts';
import { type LineaVendida, lineaDeVenta, lineasDe } from './lineas.ts';

const MAX_LINEAS = 200;

/** An order that stops being a sale goes again as cancelled, unless the office never heard of it. */
export function venta(db: Base, ref: string, { anterior, enviada }: PasadoDeRegistro): Registro | null {
  const id = Number(ref);
  const pedido = db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${id}`;
  if (pedido?.estado_pago === 'pagado' && pedido.estado !== 'cancelado') {
    return comoVenta(db, pedido, lineasDe(db, id));
  }
  const ultima =
    anterior ?? (enviada ? (pedido ? comoVenta(db, pedido, lineasDe(db, id)) : ventaBorrada(db, id)) : null);
  return ultima && { ...ultima, estado: 'anulada' };
}

function comoVenta(db: Base, pedido: FilaPedido, lineas: LineaVendida[]): Registro {
  return sinVacios({
    id: `T-${pedido.id}`,
    fecha_hora: instante(pedido.pagado_at, pedido.updated_at, pedido.created_at),
    canal: canalDe(pedido),
    total: euros(pedido.total),
    forma_pago: recortar(pedido.metodo_pago ?? formaDeLosCobros(db, pedido.id), 40),
    usuario: recortar(nombreDe(db, pedido.cobrado_usuario_id) ?? nombreDe(db, pedido.usuario_id), 80),
    mesa: recortar(pedido.mesa_numero, 20),
    ticket_numero: recortar(numeroDePedido(pedido), 40),
    factura_numero: recortar(facturaVigente(db, pedido.id), 40),
    estado: 'cobrada',
    lineas: lineas.slice(0, MAX_LINEAS).map((linea) => lineaDeVenta(db, linea)),
  });
}

export const nombreDe = (db: Base, usuarioId: number | null | undefined): string | undefined =>
  db.sql.get<{ nombre: string }>`SELECT nombre FROM usuarios WHERE id = ${usuarioId ?? null}`?.nombre;

export function formaDeLosCobros(db: Base, pedidoId: number): string | undefined {
  const metodos = db.sql.all<{ metodo: string }>`SELECT DISTINCT metodo FROM cobros_pedido
    WHERE pedido_id = ${pedidoId}`;
  return metodos.length > 1 ? 'mixto' : metodos[0]?.metodo;
}

export const facturaVigente = (db: Base, pedidoId: number): string | null | undefined =>
  db.sql.get<{ numero: string | null }>`SELECT coalesce(
    (SELECT numero_texto FROM fact_facturas WHERE pedido_id = ${pedidoId} AND estado = 'emitida'
      ORDER BY id DESC LIMIT 1),
    (SELECT num_serie_factura FROM verifactu_registros WHERE pedido_id = ${pedidoId}
      ORDER BY tipo_factura IN ('F1', 'F3') DESC, id DESC LIMIT 1)) AS numero`?.numero;

/** From what the recycle bin keeps: the full copy where there is one, over the summary that there always is. */
function ventaBorrada(db: Base, id: number): Registro | null {
  const resumen = db.sql.get<FilaPedido & { items_json: string; datos_json: string | null }>`
    SELECT pedido_id AS id, numero_dia, tipo, mesa_numero, total, metodo_pago, pedido_creado_en AS created_at,
      items_json, datos_json
    FROM pedidos_anulados a WHERE pedido_id = ${id} ORDER BY a.id DESC LIMIT 1`;
  if (!resumen) return null;
  const copia = leerJson<CopiaDePedido>(resumen.datos_json);
  // Both list the order's lines by their ids.
  const lineas = leerLineasBorradas(resumen.items_json).map((linea, i): LineaVendida => {
    const entera = copia?.tablas?.items_pedido?.[i] as
      | (Pick<LineaVendida, 'producto_id' | 'precio_sin_dto'> & { venta_familia?: string | null })
      | undefined;
    return {
      ...linea,
      producto_id: entera?.producto_id ?? null,
      categoria: entera?.venta_familia ?? null,
      precio_sin_dto: entera?.precio_sin_dto ?? null,
      iva_porcentaje: null,
    };
  });
  return comoVenta(db, copia?.pedido ?? resumen, lineas);
}
