// The cash count by notes and coins. Face values are cents.
import {
  BILLETES,
  type FilaDeRecuento,
  MONEDAS,
  type Recuento,
  type RecuentoDetallado,
} from '../../../comun/tipos/caja.ts';
import { numeroDe } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerJson } from '../../utils/json.ts';

const MAX_UNIDADES = 100_000;
const MAX_EFECTIVO = 1_000_000_000_000;

const VALORES: readonly number[] = [...BILLETES, ...MONEDAS];

export interface Arqueado {
  /** Only what was counted. */
  recuento: Recuento;
  billetes: number;
  monedas: number;
  contado: number;
  cambioBilletes: number;
  /** Left in the drawer for the next opening: every coin and the notes kept as change. */
  cambioApertura: number;
  retirado: number;
}

export function calcularArqueo(recuento: unknown, cambioBilletes?: unknown): Arqueado {
  const limpio = limpiarRecuento(recuento);
  const billetes = valorDe(BILLETES, limpio);
  const monedas = valorDe(MONEDAS, limpio);
  const cambio = vacio(cambioBilletes) ? 0 : numeroDe(cambioBilletes);
  if (!Number.isInteger(cambio) || cambio < 0) {
    throw fallo('El cambio que se deja en billetes no es válido', 400);
  }
  if (cambio > billetes) {
    throw fallo('El cambio en billetes no puede ser mayor que los billetes contados', 400);
  }
  return {
    recuento: limpio,
    billetes,
    monedas,
    contado: billetes + monedas,
    cambioBilletes: cambio,
    cambioApertura: monedas + cambio,
    retirado: billetes - cambio,
  };
}

function limpiarRecuento(recuento: unknown): Recuento {
  if (typeof recuento !== 'object' || recuento === null || Array.isArray(recuento)) {
    throw fallo('El recuento no es válido', 400);
  }
  const limpio: Recuento = {};
  for (const [clave, valor] of Object.entries(recuento)) {
    const denominacion = Number(clave);
    if (!VALORES.includes(denominacion)) {
      throw fallo(`No se reconoce el billete o la moneda «${clave}»`, 400);
    }
    if (vacio(valor)) continue;
    const unidades = numeroDe(valor);
    if (!Number.isInteger(unidades) || unidades < 0 || unidades > MAX_UNIDADES) {
      throw fallo('Las cantidades del recuento deben ser números enteros, sin negativos', 400);
    }
    if (unidades) limpio[denominacion] = unidades;
  }
  return limpio;
}

/** The count of a close-out with every denomination; null when only its total was typed. */
export function detalleDeCierre({
  recuento_json,
}: {
  recuento_json: string | null;
}): RecuentoDetallado | null {
  const recuento = leerJson<Recuento>(recuento_json);
  if (!recuento) return null;
  const filas = (valores: readonly number[]): FilaDeRecuento[] =>
    valores.map((valor) => {
      const unidades = recuento[valor] ?? 0;
      return { valor, unidades, importe: valor * unidades };
    });
  return {
    billetes: filas(BILLETES),
    monedas: filas(MONEDAS),
    totalBilletes: valorDe(BILLETES, recuento),
    totalMonedas: valorDe(MONEDAS, recuento),
  };
}

const valorDe = (valores: readonly number[], recuento: Recuento): number =>
  valores.reduce((total, valor) => total + valor * (recuento[valor] ?? 0), 0);

/** Whole cents that a person typed; null when it is no amount, or one that no till could add up. */
export function leerEfectivo(valor: unknown): number | null {
  const centimos = numeroDe(valor);
  return Number.isInteger(centimos) && Math.abs(centimos) <= MAX_EFECTIVO ? centimos : null;
}

/** An amount that was left blank: it is missing, not 0. */
export const vacio = (valor: unknown): boolean =>
  valor === null || valor === undefined || (typeof valor === 'string' && valor.trim() === '');
