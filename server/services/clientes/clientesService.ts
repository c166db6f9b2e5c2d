// The customers as people keep them. What a person writes here, calls and orders no longer overwrite.

import { normalizarNif } from '../../../comun/nif.ts';
import type { Cliente, ClienteFiscal } from '../../../comun/tipos/cliente.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { textoRecortado } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { datosFiscales } from './datosFiscales.ts';

/** The body of a creation or a correction. */
type DatosCliente = Record<string, unknown>;

const MAX_BUSQUEDA = 8;

/** Every row, newest first. The base writes the JSON: making thousands of objects would hold the tills up. */
export function clientesEnJson(db: Base): Buffer {
  const { json } = db.sql.get<{ json: Uint8Array }>`SELECT CAST(json_group_array(json_object(
      'id', id, 'nombre', nombre, 'telefono', telefono, 'direccion', direccion, 'veces_llamado', veces_llamado,
      'nombre_manual', nombre_manual, 'direccion_manual', direccion_manual, 'created_at', created_at, 'nif', nif,
      'razon_social', razon_social, 'direccion_fiscal', direccion_fiscal, 'cp_fiscal', cp_fiscal,
      'localidad_fiscal', localidad_fiscal, 'provincia_fiscal', provincia_fiscal, 'email', email,
      'siempre_factura_completa', siempre_factura_completa)) AS BLOB) AS json
    FROM (SELECT * FROM clientes ORDER BY id DESC)` as { json: Uint8Array };
  return Buffer.from(json.buffer, json.byteOffset, json.length);
}

/** Who the invoice is for: by name, legal name, phone or tax id. */
export function buscarClientesFiscal(db: Base, busqueda: unknown): ClienteFiscal[] {
  const texto = typeof busqueda === 'string' ? busqueda.trim() : '';
  if (!texto) return [];
  // `instr` takes every sign as it stands; `lower` leaves accented letters alone on both sides.
  const nif = normalizarNif(texto);
  return db.sql
    .all<ClienteFiscal>`SELECT id, nombre, telefono, direccion, nif, razon_social, direccion_fiscal,
      cp_fiscal, localidad_fiscal, provincia_fiscal, email, siempre_factura_completa
    FROM clientes
    WHERE instr(lower(nombre), lower(${texto})) OR instr(lower(razon_social), lower(${texto}))
      OR instr(telefono, ${texto}) OR (${nif} <> '' AND instr(upper(nif), ${nif}))
    ORDER BY coalesce(nif, '') = '', veces_llamado DESC, id DESC LIMIT ${MAX_BUSQUEDA}`;
}

export function crearCliente(db: Base, datos: DatosCliente): Cliente {
  const contacto = leerContacto(datos);
  const { nombre, telefono, direccion } = contacto;
  const fiscal = datosFiscales(datos, contacto);
  return transaccion(db, () => {
    if (clienteConTelefono(db, telefono)) throw fallo('Ya existe un cliente con ese teléfono', 409);
    const { lastInsertRowid } = db.sql.run`INSERT INTO clientes
      (nombre, telefono, direccion, nombre_manual, direccion_manual,
        nif, razon_social, direccion_fiscal, email, siempre_factura_completa)
      VALUES (${nombre}, ${telefono}, ${direccion}, ${nombre ? 1 : 0}, ${direccion ? 1 : 0},
        ${fiscal.nif}, ${fiscal.razon_social}, ${fiscal.direccion_fiscal}, ${fiscal.email},
        ${fiscal.siempre_factura_completa})`;
    return exigirCliente(db, lastInsertRowid);
  });
}

/** What the request does not mention stays as it is. */
export function corregirCliente(db: Base, id: number, datos: DatosCliente): Cliente {
  return transaccion(db, () => {
    const cliente = exigirCliente(db, id);
    const contacto = leerContacto({ ...cliente, ...datos });
    const { nombre, telefono, direccion } = contacto;
    const fiscal = datosFiscales(datos, { ...cliente, ...contacto });
    if ((clienteConTelefono(db, telefono) ?? id) !== id) {
      throw fallo('Ya existe otro cliente con ese teléfono', 409);
    }
    db.sql.run`UPDATE clientes SET nombre = ${nombre}, telefono = ${telefono}, direccion = ${direccion},
        nombre_manual = ${marcaManual(nombre, cliente.nombre, cliente.nombre_manual)},
        direccion_manual = ${marcaManual(direccion, cliente.direccion, cliente.direccion_manual)},
        nif = ${fiscal.nif}, razon_social = ${fiscal.razon_social},
        cp_fiscal = iif(direccion_fiscal IS ${fiscal.direccion_fiscal}, cp_fiscal, NULL),
        localidad_fiscal = iif(direccion_fiscal IS ${fiscal.direccion_fiscal}, localidad_fiscal, NULL),
        provincia_fiscal = iif(direccion_fiscal IS ${fiscal.direccion_fiscal}, provincia_fiscal, NULL),
        direccion_fiscal = ${fiscal.direccion_fiscal}, email = ${fiscal.email},
        siempre_factura_completa = ${fiscal.siempre_factura_completa}
      WHERE id = ${id}`;
    return exigirCliente(db, id);
  });
}

/** Their orders and invoices stay, without customer. */
export function eliminarCliente(db: Base, id: number): void {
  transaccion(db, () => {
    exigirCliente(db, id);
    db.sql.run`DELETE FROM clientes WHERE id = ${id}`;
  });
}

function leerContacto({ nombre, telefono, direccion }: DatosCliente) {
  const contacto = {
    nombre: textoRecortado(nombre, 'nombre'),
    telefono: textoRecortado(telefono, 'telefono'),
    direccion: textoRecortado(direccion, 'direccion'),
  };
  if (!contacto.nombre && !contacto.telefono) {
    throw fallo('Indica al menos el nombre o el teléfono', 400);
  }
  return contacto;
}

/** Saving without changes protects nothing, and an emptied field is free again for calls and orders. */
function marcaManual(nuevo: string | null, guardado: string | null, marca: number): number {
  if (!nuevo) return 0;
  return nuevo === guardado ? marca : 1;
}

/** By the stored text alone: two customers never share it. */
const clienteConTelefono = (db: Base, telefono: string | null): number | null =>
  telefono
    ? (db.sql.get<{ id: number }>`SELECT id FROM clientes WHERE telefono = ${telefono}`?.id ?? null)
    : null;

function exigirCliente(db: Base, id: number): Cliente {
  const cliente = db.sql.get<Cliente>`SELECT * FROM clientes WHERE id = ${id}`;
  if (!cliente) throw fallo('Cliente no encontrado', 404);
  return cliente;
}
