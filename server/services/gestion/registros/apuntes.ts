// Waste and cash movements, from their row or from the snapshot that its deletion left.

import { PRINCIPAL } from '../../../../comun/tipos/equipo.ts';
import type { Base } from '../../../db/sqlite.ts';
import type { Registro } from '../../../utils/json.ts';
import { recortar } from '../../../utils/recortar.ts';
import { idProducto } from '../../catalogo/idsEstables.ts';
import { euros, isoZ, sinVacios } from '../../oficina/valores.ts';
import { rotuloDe } from './equipos.ts';

/**
 * `N` names the numeric columns of a table and `T` its text columns. `eliminada` is no column
 * here: conEliminadas adds it, and so a live row and a snapshot arrive in the same form.
 */
type Apunte<N extends string, T extends string> = Record<'id' | 'gseq', number> &
  Record<N, number | null> &
  Record<T | 'created_at' | 'concepto' | 'nota', string | null> & { eliminada: boolean };

export function itemDeMerma(
  _db: Base,
  fila: Apunte<'producto_id' | 'cantidad' | 'valor' | 'descontado_stock', 'motivo'>,
): Registro {
  // Waste noted without a product keeps its empty value here, and `concepto` is then what
  // describes it. Otherwise the same stable id goes out in both `producto_id` and `articulo`.
  const producto = fila.producto_id && idProducto(fila.producto_id);
  // The id comes from the row's own number, so row 12 is `M-12` both while it exists and when its
  // deletion is told. The reader can then replace the item instead of adding another.
  return sinVacios({
    id: `M-${fila.id}`,
    seq: fila.gseq,
    fecha_hora: isoZ(fila.created_at),
    producto_id: producto,
    articulo: producto,
    concepto: recortar(fila.concepto, 120),
    cantidad: fila.cantidad,
    motivo: recortar(fila.motivo, 60),
    valor: euros(fila.valor),
    nota: recortar(fila.nota, 300),
    descontado_stock: Boolean(fila.descontado_stock),
    eliminada: fila.eliminada,
  });
}

/**
 * This expands to `usuario_nombre`, `proveedor_nombre` and `repartidor_nombre`.
 */
type Nombres = `${'usuario' | 'proveedor' | 'repartidor'}_nombre`;

/**
 * Any type other than `entrada` goes out as `salida`, and any origin other than `cajon` as `caja`,
 * so the reader meets two values in each. A row without `equipo` takes its `caja`, and one without
 * either takes PRINCIPAL. The id is the bare row number as text, without a prefix.
 */
export const itemDeCaja = (
  db: Base,
  fila: Apunte<'importe' | 'proveedor_id', 'tipo' | 'origen' | 'caja' | 'equipo' | Nombres>,
): Registro =>
  sinVacios({
    id: String(fila.id),
    seq: fila.gseq,
    fecha_hora: isoZ(fila.created_at),
    tipo: fila.tipo === 'entrada' ? 'entrada' : 'salida',
    importe: euros(fila.importe),
    concepto: recortar(fila.concepto, 120),
    nota: recortar(fila.nota, 300),
    origen: fila.origen === 'cajon' ? 'cajon' : 'caja',
    usuario: recortar(fila.usuario_nombre, 80),
    caja: rotuloDe(db, fila.caja || PRINCIPAL),
    equipo: rotuloDe(db, fila.equipo || fila.caja || PRINCIPAL),
    proveedor_id: fila.proveedor_id?.toString(),
    proveedor_nombre: recortar(fila.proveedor_nombre, 120),
    repartidor_nombre: recortar(fila.repartidor_nombre, 100),
    eliminada: fila.eliminada,
  });
