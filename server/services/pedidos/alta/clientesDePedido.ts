// The customer record that an order or a call leaves behind. What a person corrected by hand stays.
import type { TipoPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { buscarCliente, esTelefono } from '../../clientes/llamadaEntrante.ts';

interface Contacto {
  nombre?: string | null;
  telefono?: string | null;
}

interface Llamada extends Contacto {
  direccion?: string | null;
}

/**
 * Who ordered by phone. Whom somebody has to find is written down: at home, or by name at the counter. Anybody else
 * is linked when known.
 */
export function clienteDeLlamada(db: Base, tipo: TipoPedido, llamada: Llamada): number | null {
  const { nombre, telefono } = llamada;
  if (tipo === 'delivery') return registrarLlamada(db, llamada);
  if (tipo === 'recogida' && nombre) return registrarLlamada(db, { nombre, telefono });
  return buscarCliente(db, telefono)?.id ?? null;
}

export function upsertCliente(db: Base, { nombre, telefono: dado }: Contacto): number | null {
  const telefono = telefonoUtil(dado);
  if (!nombre && !telefono) return null;
  const id = buscarCliente(db, telefono)?.id;
  if (!id) return insertarCliente(db, { nombre, telefono }, 0);
  if (nombre) {
    db.sql.run`UPDATE clientes SET nombre = ${nombre}
      WHERE id = ${id} AND nombre_manual = 0 AND nombre IS NOT ${nombre}`;
  }
  return id;
}

/** A call of the voice agent; a field marked as corrected by hand but still empty is filled. */
function registrarLlamada(db: Base, { nombre, telefono: dado, direccion }: Llamada): number | null {
  const telefono = telefonoUtil(dado);
  if (!nombre && !telefono) return null;
  const id = buscarCliente(db, telefono)?.id;
  if (!id) return insertarCliente(db, { nombre, telefono, direccion }, 1);
  db.sql.run`UPDATE clientes SET
    nombre = CASE WHEN nombre_manual = 1 AND nombre IS NOT NULL THEN nombre
      ELSE coalesce(${nombre || null}, nombre) END,
    direccion = CASE WHEN direccion_manual = 1 AND direccion IS NOT NULL THEN direccion
      ELSE coalesce(${direccion || null}, direccion) END,
    veces_llamado = veces_llamado + 1
    WHERE id = ${id}`;
  return id;
}

const telefonoUtil = (telefono: string | null | undefined): string | null =>
  telefono && esTelefono(telefono) ? telefono : null;

const insertarCliente = (db: Base, { nombre, telefono, direccion }: Llamada, llamadas: number): number =>
  db.sql.run`INSERT INTO clientes (nombre, telefono, direccion, veces_llamado)
    VALUES (${nombre || null}, ${telefono || null}, ${direccion || null}, ${llamadas})`.lastInsertRowid;
