// Checks of what the management web sends. One bad element refuses the whole body before anything is written.
import { fallo } from '../../utils/fallo.ts';

export function exigir(condicion: unknown, mensaje: string): asserts condicion {
  if (!condicion) throw fallo(mensaje, 400, 'FORMATO_INVALIDO');
}

export const esTexto = (valor: unknown): valor is string => typeof valor === 'string';

export const esTextoOpcional = (valor: unknown): valor is string | null | undefined => esTexto(valor ?? '');

export const esNumeroHasta = (valor: unknown, maximo: number): valor is number =>
  typeof valor === 'number' && Math.abs(valor) <= maximo;

export const exigirCabida = (campo: string, elementos: unknown[], maximo: number): void =>
  exigir(elementos.length <= maximo, `${campo} tiene demasiados elementos (máximo ${maximo}).`);
