// Voids for the management web: single lines, deleted orders and sensitive actions, each told once.

import { PRINCIPAL } from '../../../../comun/tipos/equipo.ts';
import type { Base } from '../../../db/sqlite.ts';
import { recortar } from '../../../utils/recortar.ts';
import type { RegistroDeOficina } from '../../oficina/oficinaPayloads.ts';
import { euros, isoZ, sinVacios } from '../../oficina/valores.ts';
import type { Marca } from '../consolidar.ts';
import { rotuloDe } from './equipos.ts';

type Anulacion = Record<'importe' | 'cantidad' | 'cobrado' | 'pedido_id' | 'numero_dia', number | null> &
  Record<
    'created_at' | 'tipo' | 'nombre' | 'familia' | 'usuario_nombre' | 'caja' | 'rescatada_at',
    string | null
  >;

/** A deleted order travels whole, not line by line. A void undone before it was sent is never sent. */
export function anulacionDeLinea(db: Base, ref: string, yaEnviada: boolean): RegistroDeOficina | null {
  const fila = db.sql.get<Anulacion>`SELECT * FROM anulaciones_registro WHERE id = ${Number(ref)}`;
  if (!fila || fila.tipo === 'pedido' || (fila.rescatada_at && !yaEnviada)) return null;
  const id = `V-${ref}`;
  const item = sinVacios({
    id,
    fecha_hora: isoZ(fila.created_at),
    importe: fila.rescatada_at ? 0 : euros(fila.importe),
    usuario: recortar(fila.usuario_nombre, 80),
    tipo: fila.tipo,
    producto: recortar(fila.nombre, 200),
    familia: recortar(fila.familia, 100),
    cantidad: fila.cantidad,
    venta_id: fila.pedido_id && `T-${fila.pedido_id}`,
    ticket_numero: recortar(fila.numero_dia ?? fila.pedido_id, 40),
    caja: rotuloDe(db, fila.caja || PRINCIPAL),
    cobrada: Boolean(fila.cobrado),
    eliminada: Boolean(fila.rescatada_at),
  });
  return { tipo: 'anulaciones', id, item };
}

/** The deletion of an order or of a line has a record of its own already. */
export function accionRepetida(db: Base, ref: string): boolean {
  const fila = db.sql.get<{ accion: string }>`SELECT accion FROM registro_acciones WHERE id = ${Number(ref)}`;
  return /^DELETE \/api\/pedidos\/\d+(\/items\/\d+)?$/.test(fila?.accion ?? '');
}

/** Adds to the office's record whether its order was paid, where that is known. No amount is told twice. */
export function anularConCobrada(
  db: Base,
  marca: Marca,
  registro: RegistroDeOficina | null,
): RegistroDeOficina | null {
  if (!registro) return null;
  const estado = estadoDePago(db, marca)?.estado_pago;
  const item = {
    ...registro.item,
    ...(seContoAlCancelar(db, marca) && { importe: 0 }),
    ...(!!estado && { cobrada: estado === 'pagado' }),
  };
  return { ...registro, item };
}

/** The order was cancelled before it was deleted, and the web has what its lines were worth. */
const seContoAlCancelar = (db: Base, { tipo, ref }: Marca): boolean =>
  tipo === 'anulacion' &&
  !!db.sql.get`SELECT 1 FROM pedidos_anulados a JOIN anulaciones_registro r USING (pedido_id)
    JOIN gestion_cambios c ON c.tipo = 'anulaciones' AND c.registro_id = 'V-' || r.id
    WHERE a.id = ${Number(ref)} AND r.tipo = 'cancelado' AND r.rescatada_at IS NULL`;

function estadoDePago(db: Base, { tipo, ref }: Marca) {
  if (tipo === 'anulacion')
    return db.sql.get`SELECT estado_pago FROM pedidos_anulados WHERE id = ${Number(ref)}`;
  if (tipo !== 'accion') return undefined;
  return db.sql.get`SELECT p.estado_pago FROM registro_acciones r JOIN pedidos p ON p.id = r.pedido_id
    WHERE r.id = ${Number(ref)}`;
}
