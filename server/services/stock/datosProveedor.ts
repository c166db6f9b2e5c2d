// What a supplier's sheet accepts in each field.

import { validarNifLibre } from '../../../comun/nif.ts';
import { colapsar } from '../../../comun/nombres.ts';
import { type DatosProveedor, FORMAS_PAGO_PROVEEDOR } from '../../../comun/tipos/proveedor.ts';
import { textoEscrito } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';

/**
 * Turns loosely typed input into supplier fields and throws a 400 error at the first value that
 * fails, so a caller gets a whole result or none. In limpiarCampos an absent field stays out of
 * the result while an empty text becomes null, which keeps "leave as it is" apart from "clear".
 * The lengths here also drive its loop over the plain texts; the fields with rules of their own
 * follow one by one. The supplier's name does not pass through there: validarNombre checks it.
 */
export const TEXTOS = {
  razon_social: 160,
  direccion: 200,
  codigo_postal: 12,
  poblacion: 80,
  provincia: 80,
  pais: 60,
  persona_contacto: 80,
  telefono: 30,
  movil: 30,
  email: 120,
  web: 160,
  categoria: 60,
  productos: 400,
  registro_sanitario: 40,
  dias_pedido: 120,
  dias_reparto: 120,
  titular_cuenta: 160,
  notas: 600,
} as const;

const MAX_NOMBRE = 120;

export function validarNombre(valor: unknown): string {
  const nombre = colapsar(valor);
  if (!nombre) throw fallo('El nombre del proveedor es obligatorio', 400);
  if (nombre.length > MAX_NOMBRE)
    throw fallo(`El nombre del proveedor admite hasta ${MAX_NOMBRE} caracteres`, 400);
  return nombre;
}

/** Only the fields that are there, each checked; an empty one is null. */
export function limpiarCampos(datos: Record<string, unknown>): Partial<DatosProveedor> {
  const campos: Partial<DatosProveedor> = {};
  for (const [campo, max] of Object.entries(TEXTOS) as [keyof typeof TEXTOS, number][]) {
    if (datos[campo] === undefined) continue;
    const texto = textoEscrito(datos[campo]);
    if (texto.length > max)
      throw fallo(`El campo «${campo.replaceAll('_', ' ')}» admite hasta ${max} caracteres`, 400);
    campos[campo] = texto || null;
  }
  if (campos.email && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(campos.email))
    throw fallo('El email no es válido', 400);
  if (datos.nif !== undefined) campos.nif = validarNif(datos.nif);
  if (datos.iban !== undefined) campos.iban = validarIban(datos.iban) || null;
  if (datos.forma_pago !== undefined) {
    const forma = FORMAS_PAGO_PROVEEDOR.find(({ value }) => value === String(datos.forma_pago ?? ''))?.value;
    if (forma === undefined) throw fallo('La forma de pago no es válida', 400);
    campos.forma_pago = forma || null;
  }
  if (datos.plazo_pago_dias !== undefined)
    campos.plazo_pago_dias = entero(datos.plazo_pago_dias, 365, 'El plazo de pago son días entre 0 y 365');
  if (datos.pedido_minimo !== undefined)
    campos.pedido_minimo = entero(datos.pedido_minimo, 100_000_000, 'El pedido mínimo no es válido');
  return campos;
}

function validarNif(valor: unknown): string | null {
  if (!textoEscrito(valor)) return null;
  const resultado = validarNifLibre(valor);
  if (!resultado.valido) throw fallo(`NIF / CIF: ${resultado.motivo}`, 400);
  return resultado.nif;
}

function entero(valor: unknown, maximo: number, mensaje: string): number | null {
  // Tested before the conversion because Number('') is 0, which would store a blank as a real
  // zero.
  if (textoEscrito(valor) === '') return null;
  const numero = Number(valor);
  if (!Number.isInteger(numero) || numero < 0 || numero > maximo) throw fallo(mensaje, 400);
  return numero;
}

/** Upper case without blanks or hyphens; its check digits must be right. */
export function validarIban(valor: unknown): string {
  const iban = textoEscrito(valor).replace(/[\s-]/g, '').toUpperCase();
  if (!iban) return '';
  const forma = /^[A-Z]{2}\d{2}[A-Z0-9]{10,30}$/.test(iban) && (!iban.startsWith('ES') || iban.length === 24);
  // Moves the first four characters to the end and turns letters into numbers, A = 10 to Z = 35,
  // so "ES" becomes "1428". The resulting number must leave 1 when divided by 97.
  const digitos = `${iban.slice(4)}${iban.slice(0, 4)}`.replace(/[A-Z]/g, (letra) =>
    String(letra.charCodeAt(0) - 55),
  );
  // The shape goes first because BigInt throws its own error on stray characters. BigInt is needed
  // since so many digits exceed what a Number holds exactly.
  if (!forma || BigInt(digitos) % 97n !== 1n)
    throw fallo('El IBAN no es válido: revisa que esté completo y bien escrito', 400);
  return iban;
}
