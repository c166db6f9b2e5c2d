// Checks of what arrives in a request. Each refuses with 400 what it cannot read, before anything is written.
import { fallo } from './fallo.ts';

export const sinValor = (valor: unknown): boolean => valor === undefined || valor === null || valor === '';

/** Beyond any note or address: what is stored with an order travels to every screen at each change. */
const MAX_TEXTO = 4000;

export function exigirLargo(texto: string, campo: string): string {
  if (texto.length > MAX_TEXTO) throw fallo(`${campo} no puede pasar de ${MAX_TEXTO} caracteres`, 400);
  return texto;
}

/** Null for an absent or empty text; the text itself is not trimmed. */
export function textoOpcional(valor: unknown, campo: string): string | null {
  if (sinValor(valor)) return null;
  if (typeof valor === 'string') return exigirLargo(valor, campo);
  if (typeof valor === 'number') return String(valor);
  throw fallo(`${campo} debe ser un texto`, 400);
}

export const textoRecortado = (valor: unknown, campo: string): string | null =>
  textoOpcional(valor, campo)?.trim() || null;

/** Whatever came, as trimmed text; empty for none. */
export const textoEscrito = (valor: unknown): string => String(valor ?? '').trim();

export function listaOpcional(valor: unknown, campo: string): unknown[] {
  if (valor === undefined || valor === null) return [];
  if (!Array.isArray(valor)) throw fallo(`${campo} debe ser una lista`, 400);
  return valor;
}

/** A number, or the number that a text holds; anything else is none. */
export const numeroDe = (valor: unknown): number =>
  typeof valor === 'number' || (typeof valor === 'string' && valor.trim()) ? Number(valor) : Number.NaN;

/** How many rows of a list were asked for; undefined for all of them. */
export function topeDe(valor: unknown): number | undefined {
  if (sinValor(valor)) return undefined;
  const tope = numeroDe(valor);
  if (!Number.isSafeInteger(tope) || tope < 1)
    throw fallo('El límite debe ser un número mayor que cero', 400);
  return tope;
}
