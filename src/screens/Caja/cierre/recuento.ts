// A count by notes and coins as it is typed. Face values and amounts are cents.

import { centimosDeTexto, eurosSinSimbolo, eurosTexto } from '../../../../comun/dinero.ts';
import { BILLETES, MONEDAS, type PeriodoPendiente, type Recuento } from '../../../../comun/tipos/caja.ts';

/** Face value to the text of its field. */
export type Escrito = Readonly<Record<number, string>>;

/** The fields of a count: the units, and the notes that stay in the drawer as change. */
export interface Conteo {
  escrito: Escrito;
  cambio: string;
}

export type ConteoLeido = ReturnType<typeof leerConteo>;

/** What a count adds up to; `reparto` is null until a till can be closed with it. */
export function leerConteo({ escrito, cambio }: Conteo) {
  const suma = totalRecuento(escrito);
  const cambioBilletes = centimosOCero(cambio);
  const { error, ...partes } = repartoCambio(suma, cambioBilletes);
  const valido = suma.algo && suma.mal.length === 0 && !error;
  return {
    ...suma,
    cambioBilletes: cambioBilletes ?? 0,
    errorDeCambio: suma.algo ? error : null,
    reparto: valido ? partes : null,
  };
}

export const conteoSugerido = ({ cambioBilletesSugerido }: PeriodoPendiente): Conteo => ({
  escrito: {},
  cambio: cambioBilletesSugerido === null ? '' : eurosSinSimbolo(cambioBilletesSugerido),
});

function totalRecuento(escrito: Escrito) {
  const valores = [...BILLETES, ...MONEDAS];
  const recuento: Recuento = {};
  for (const valor of valores) {
    const unidades = unidadesContadas(escrito[valor]);
    if (unidades) recuento[valor] = unidades;
  }
  const valorDe = (clases: readonly number[]) =>
    clases.reduce((suma, valor) => suma + valor * (recuento[valor] ?? 0), 0);
  return {
    recuento,
    billetes: valorDe(BILLETES),
    monedas: valorDe(MONEDAS),
    contado: valorDe(valores),
    algo: valores.some((valor) => escrito[valor]?.trim()),
    mal: valores.filter((valor) => unidadesContadas(escrito[valor]) === null),
  };
}

/** Every coin stays for the next opening; only notes leave. */
function repartoCambio({ billetes, monedas }: { billetes: number; monedas: number }, cambio: number | null) {
  const negado = (error: string) => ({ error, apertura: 0, retirado: 0 });
  if (cambio === null || cambio < 0)
    return negado('Escribe cuánto dejas de cambio en billetes (0 si no dejas).');
  if (cambio > billetes) return negado('El cambio en billetes es mayor que los billetes contados.');
  return { error: null, apertura: monedas + cambio, retirado: billetes - cambio };
}

/** Null when the text is no whole number of up to five digits. */
export const unidadesContadas = (texto = ''): number | null =>
  /^\d{0,5}$/.test(texto.trim()) ? Number(texto) : null;

/** A blank amount is 0; one that cannot be read is null. */
export const centimosOCero = (texto: string): number | null => (texto.trim() ? centimosDeTexto(texto) : 0);

export const textoValorCaja = (valor: number): string =>
  valor >= 100 ? `${valor / 100} €` : eurosTexto(valor);
