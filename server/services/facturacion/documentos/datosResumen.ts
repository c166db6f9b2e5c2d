// The figures of a summary for the accountant. Cancelled and replaced invoices are listed, and add nothing.
import { totalesDe } from '../../../../comun/calculoFactura.ts';
import { fechaES } from '../../../../comun/dias.ts';
import { etiquetaFormaPago, totalEnVigor } from '../../../../comun/textosFactura.ts';
import type { FacturaCompleta } from '../../../../comun/tipos/factura.ts';

type Facturas = readonly FacturaCompleta[];

/**
 * Counted from zero, so porPeriodos takes 1 from the month digits: 03 gives index 2, 'marzo'.
 */
const MESES =
  'enero febrero marzo abril mayo junio julio agosto septiembre octubre noviembre diciembre'.split(' ');

/**
 * The sums, the VAT groups and the payment groups pass through this filter; porPeriodos and
 * numeracion take the whole list, so a cancelled number leaves no break.
 */
const enVigor = (facturas: Facturas): Facturas => facturas.filter(({ estado }) => estado === 'emitida');

export function sumasDe(facturas: Facturas): [base: number, iva: number, total: number] {
  const vigentes = enVigor(facturas);
  const sumar = (campo: 'base' | 'iva' | 'total') =>
    vigentes.reduce((suma, factura) => suma + factura[campo], 0);
  return [sumar('base'), sumar('iva'), sumar('total')];
}

/** The invoices come by date, and so do their days or months. */
export const porPeriodos = (facturas: Facturas, agrupar: 'dia' | 'mes'): Map<string, Facturas> =>
  Map.groupBy(facturas, ({ fecha }) =>
    agrupar === 'dia' ? fechaES(fecha) : `${MESES[Number(fecha.slice(5, 7)) - 1]} ${fecha.slice(0, 4)}`,
  );

/**
 * Hands the groups of each invoice's breakdown to totalesDe as if they were lines, with the rate
 * under the name that a line gives it.
 */
export const porTipoDeIva = (facturas: Facturas) =>
  totalesDe(
    enVigor(facturas).flatMap(({ desglose }) =>
      desglose.map((grupo) => ({ ...grupo, iva_porcentaje: grupo.tipo })),
    ),
  ).desglose;

/**
 * Groups by label and not by stored value; an empty label falls under 'Sin indicar'.
 */
export const porFormaDePago = (facturas: Facturas) =>
  [...Map.groupBy(enVigor(facturas), ({ forma_pago }) => etiquetaFormaPago(forma_pago) || 'Sin indicar')]
    .map(([pago, suyas]) => ({ pago, cuantas: suyas.length, total: totalEnVigor(suyas) }))
    .sort((a, b) => a.pago.localeCompare(b.pago, 'es'));

type Numerada = Pick<FacturaCompleta, 'serie' | 'anio' | 'numero' | 'numero_texto'>;

/** "A-2026-00001 a 00003, 00007 · F-2026-00001": a missing number shows as a break. */
export function numeracion(facturas: readonly Numerada[]): string {
  return [...Map.groupBy(facturas, ({ serie, anio }) => `${serie}-${anio}`)]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([serie, suyas]) => `${serie}-${tramosDe(suyas).join(', ')}`)
    .join(' · ');
}

/**
 * Works on a sorted copy, so the order received does not matter. Numbers 1, 2, 3, 7: 1 opens a
 * run, 2 and 3 extend it, and 7 is not 3 + 1, so it opens another.
 */
function tramosDe(facturas: readonly Numerada[]): string[] {
  const tramos: { primera: Numerada; ultima: Numerada }[] = [];
  for (const factura of facturas.toSorted((a, b) => a.numero - b.numero)) {
    const tramo = tramos.at(-1);
    // Before the first run the left side is undefined and matches no number, so the first invoice
    // opens one. A repeated number opens a run too.
    if (tramo?.ultima.numero === factura.numero - 1) tramo.ultima = factura;
    else tramos.push({ primera: factura, ultima: factura });
  }
  const corto = ({ numero_texto }: Numerada) => numero_texto.slice(numero_texto.lastIndexOf('-') + 1);
  // A run of one holds the same object at both ends, so comparing identity is enough to print it
  // without "a".
  return tramos.map(
    ({ primera, ultima }) => corto(primera) + (primera === ultima ? '' : ` a ${corto(ultima)}`),
  );
}
