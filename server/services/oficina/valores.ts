// How values are written for those who read the restaurant from outside: the office and the management web.
import type { FilaPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import type { Registro } from '../../utils/json.ts';
import { ivaLocal } from '../config/datosLocal.ts';
import { aIsoZ } from '../tunel/protocolo/protocolo.ts';
import { calcularDesglosePorTipo, type LineaConIva } from '../verifactu/lineas.ts';

export const euros = (centimos: unknown): number => (Math.round(Number(centimos)) || 0) / 100;

/** A text without zone is UTC, as the base writes it; a bare date is its midnight. */
export function isoZ(texto: string | null | undefined): string | null {
  if (!texto) return null;
  const iso = /^\d{4}-\d\d-\d\d$/.test(texto) ? `${texto}T00:00:00` : texto.replace(' ', 'T');
  return aIsoZ(/z|[+-]\d\d:\d\d$/i.test(iso) ? iso : `${iso}Z`);
}

/** The first of these that is an instant. The clock is the last resort: it makes every rebuild differ. */
export const instante = (...textos: (string | null | undefined)[]): string =>
  textos.map(isoZ).find(Boolean) ?? aIsoZ(Date.now());

/** The tax agency's DD-MM-YYYY as YYYY-MM-DD. */
export const fechaAeat = (texto: string | null | undefined): string | null =>
  texto && /^\d\d-\d\d-\d{4}$/.test(texto) ? texto.split('-').reverse().join('-') : null;

/** Leaves out what is absent, null or an empty text. Zero, false and empty lists stay. */
export const sinVacios = (campos: Registro): Registro =>
  Object.fromEntries(Object.entries(campos).filter(([, valor]) => !sinValor(valor)));

export const CANAL_DE_ORIGEN: Record<string, string> = { retell: 'telefono', web: 'web', kiosko: 'kiosco' };
const CANAL_DE_TIPO: Record<string, string> = { delivery: 'domicilio', recogida: 'llevar' };

export const canalDe = (pedido: Pick<FilaPedido, 'origen' | 'tipo' | 'mesa_numero'>): string =>
  CANAL_DE_ORIGEN[pedido.origen] ?? CANAL_DE_TIPO[pedido.tipo] ?? (pedido.mesa_numero ? 'sala' : 'barra');

export interface GrupoDeIva {
  tipo_iva: number;
  base_cents: number;
  iva_cents: number;
}

/** Rates in order of appearance. Base and VAT are rounded apart, so their sum may miss the total by a cent. */
export const desglose = (db: Base, lineas: readonly LineaConIva[]): GrupoDeIva[] =>
  calcularDesglosePorTipo(lineas, ivaLocal(db)).map(({ tipo, base, cuota }) => ({
    tipo_iva: tipo,
    base_cents: Math.round(base),
    iva_cents: Math.round(cuota),
  }));
