// The customer's tax data on an invoice, and the customer record that remembers them.

import { normalizarNif, validarNifLibre } from '../../../comun/nif.ts';
import { clave } from '../../../comun/nombres.ts';
import type { ClienteFactura } from '../../../comun/tipos/factura.ts';
import type { Base } from '../../db/sqlite.ts';
import { errorDatos } from './calculo.ts';
import { limpiar, limpiarOpcional } from './textos.ts';

/** Tax data as a screen, the office or a customer record gives them. */
export interface DatosFiscales {
  cliente_id?: unknown;
  nif?: unknown;
  razon_social?: unknown;
  nombre?: unknown;
  direccion?: unknown;
  cp?: unknown;
  localidad?: unknown;
  provincia?: unknown;
  email?: unknown;
}

export type ClienteConNif = ClienteFactura & { nif: string; nombre: string; direccion: string };

export function clienteFiscal(datos: DatosFiscales): ClienteConNif {
  const nif = validarNifLibre(datos.nif);
  if (!nif.valido) throw errorDatos(nif.motivo);
  const nombre = limpiar(datos.razon_social ?? datos.nombre, 120);
  if (!nombre) throw errorDatos('Falta la razón social o el nombre del cliente');
  const direccion = limpiar(datos.direccion, 250);
  if (!direccion) throw errorDatos('Falta la dirección del cliente');
  return { ...clienteSinNif(datos), nif: nif.nif, nombre, direccion };
}

export const clienteSinNif = (datos: DatosFiscales): ClienteFactura => ({
  cliente_id: idDeCliente(datos.cliente_id),
  nif: null,
  nombre: limpiarOpcional(datos.nombre || datos.razon_social, 120),
  direccion: limpiarOpcional(datos.direccion, 250),
  cp: limpiarOpcional(datos.cp, 10),
  localidad: limpiarOpcional(datos.localidad, 80),
  provincia: limpiarOpcional(datos.provincia, 80),
  email: limpiarOpcional(datos.email, 120),
});

function idDeCliente(valor: unknown): number | null {
  const id = Number(valor);
  return Number.isSafeInteger(id) && id > 0 ? id : null;
}

interface Ficha {
  id: number;
  nif: string | null;
  /** As it goes on an invoice. */
  nombre: string | null;
}

const DATOS = ['nif', 'nombre', 'direccion', 'cp', 'localidad', 'provincia', 'email'] as const;

/** An empty text and an absent one are the same. */
export const datosCambiados = (antes: ClienteFactura, ahora: ClienteFactura): (typeof DATOS)[number][] =>
  DATOS.filter((campo) => (antes[campo] ?? '') !== (ahora[campo] ?? ''));

/**
 * Keeps the tax data in the customer's record and gives its id: the record named, else `preferido`, unless it is
 * another company's; else the one with that tax id, else a new one. Of an invoice that was made out to `antes`, an
 * existing record takes only what was corrected: it may have been brought up to date since.
 */
export function guardarFichaCliente(
  db: Base,
  cliente: ClienteFactura,
  preferido: number | null,
  antes?: ClienteFactura,
): number {
  const candidata = db.sql.get<Ficha>`SELECT id, nif, coalesce(nullif(razon_social, ''), nombre) AS nombre
    FROM clientes WHERE id = ${cliente.cliente_id ?? preferido}`;
  const ficha =
    candidata && !esDeOtro(candidata, cliente)
      ? candidata
      : db.sql.get<{ id: number }>`SELECT id FROM clientes WHERE nif = ${cliente.nif} ORDER BY id LIMIT 1`;
  const { nif, nombre, direccion, cp, localidad, provincia, email } = cliente;
  if (ficha) {
    const cambiados = antes ? datosCambiados(antes, cliente) : DATOS;
    const cambia = (campo: (typeof DATOS)[number]) => Number(cambiados.includes(campo));
    const seMuda = cambia('direccion');
    // The rest of an address goes with its street.
    db.sql.run`UPDATE clientes SET nif = iif(${cambia('nif')}, ${nif}, nif),
        razon_social = iif(${cambia('nombre')}, ${nombre}, razon_social),
        direccion_fiscal = iif(${seMuda}, ${direccion}, direccion_fiscal),
        cp_fiscal = iif(${seMuda} OR (${cambia('cp')} AND direccion_fiscal IS ${direccion}), ${cp}, cp_fiscal),
        localidad_fiscal = iif(${seMuda} OR (${cambia('localidad')} AND direccion_fiscal IS ${direccion}),
          ${localidad}, localidad_fiscal),
        provincia_fiscal = iif(${seMuda} OR (${cambia('provincia')} AND direccion_fiscal IS ${direccion}),
          ${provincia}, provincia_fiscal),
        email = coalesce(iif(${cambia('email')}, ${email}, NULL), email)
      WHERE id = ${ficha.id}`;
    return ficha.id;
  }
  const { lastInsertRowid } = db.sql
    .run`INSERT INTO clientes (nombre, razon_social, direccion, direccion_fiscal,
      nif, cp_fiscal, localidad_fiscal, provincia_fiscal, email)
    VALUES (${nombre}, ${nombre}, ${direccion}, ${direccion}, ${nif}, ${cp}, ${localidad}, ${provincia}, ${email})`;
  return Number(lastInsertRowid);
}

/** A tax id or a name may be corrected; where both differ it is somebody else. */
const esDeOtro = (ficha: Ficha, cliente: ClienteFactura): boolean =>
  Boolean(ficha.nif) &&
  normalizarNif(ficha.nif) !== cliente.nif &&
  clave(ficha.nombre) !== clave(cliente.nombre);
