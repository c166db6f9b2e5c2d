// Each day's invoices as they stand. Unlike the book it knows no chains: a substitute counts whole on its own day.
import { cadaDia } from '../../../../comun/dias.ts';
import type { FormaPagoFactura } from '../../../../comun/tipos/factura.ts';
import { limiteDiaUtc, ymdLocalDeUtc } from '../../../utils/fechas.ts';
import { cerradoHasta } from '../../facturacion/facturacionService.ts';
import { suma } from '../cuentas.ts';
import { alerta, col, type Generador, siONo, tabla, valor } from '../piezas.ts';
import { ventasSinFactura } from '../ventasSinFactura.ts';
import { contarFacturas, facturasEntre, notaDeFuera } from './cadenas.ts';

/**
 * These columns serve twice: as headings, and through their `clave` as the list of what the table
 * totals. A key here must therefore match a numeric field of the rows below. The day and the state
 * of the till stay out, since neither can be summed.
 */
const CIFRAS = [
  col('facturado', 'Facturado', 'euro'),
  col('efectivo', 'Efectivo', 'euro'),
  col('tarjeta', 'Tarjeta/QR', 'euro'),
  col('datafono', 'Datáfono', 'euro'),
  col('mixto', 'Mixto', 'euro'),
  col('emitidas', 'Emitidas', 'num'),
  col('rectificativas', 'Rectificativas', 'num'),
  col('modificadas', 'Modificadas', 'num'),
  col('anuladas', 'Anuladas', 'num'),
  col('importeAnulado', 'Importe anulado', 'euro'),
  col('sinFactura', 'Cobrados sin factura', 'num'),
];

export const cierreDiario: Generador = (db, r) => {
  const porDia = Map.groupBy(facturasEntre(db, r), ({ fecha }) => fecha);
  // Discarded sales are left out. The time of payment is in UTC, so it is turned into a local day
  // first; otherwise a sale near midnight could miss the row of its `dia`.
  const sinFactura = Map.groupBy(
    ventasSinFactura(db, r).filter(({ descartada }) => !descartada),
    ({ cobrado_at }) => ymdLocalDeUtc(cobrado_at),
  );
  const ultimoCierre = cerradoHasta(db);
  // The rows come from the calendar and not from the invoices, so a day without any still gets
  // one, with zeros.
  const filas = cadaDia(r).map((dia) => {
    const facturas = porDia.get(dia) ?? [];
    const enVigor = facturas.filter(({ estado }) => estado === 'emitida');
    // An invoice without a payment method counts as cash. Otherwise its amount would be in
    // `facturado` and in none of the columns by method.
    const pagado = (forma: FormaPagoFactura) =>
      suma(
        enVigor.filter(({ forma_pago }) => (forma_pago ?? 'efectivo') === forma),
        'total',
      );
    // The invoices come ordered by date and number, not by time of issue, hence the sort. Voided
    // and replaced ones take part too. It is undefined on a day without invoices, and `cerrado`
    // then compares the last close with the limit of the day itself.
    const ultima = facturas
      .map(({ emitida_at }) => emitida_at)
      .sort()
      .at(-1);
    return {
      dia,
      facturado: suma(enVigor, 'total'),
      efectivo: pagado('efectivo'),
      tarjeta: pagado('tarjeta'),
      datafono: pagado('datafono'),
      mixto: pagado('mixto'),
      ...contarFacturas(facturas),
      sinFactura: sinFactura.get(dia)?.length ?? 0,
      cerrado: siONo(ultimoCierre >= (ultima ?? limiteDiaUtc(dia, false))),
    };
  });
  const anuladas = suma(filas, 'anuladas');
  return {
    nota: notaDeFuera(db, r),
    resumen: [
      valor('Facturado (facturas en vigor)', suma(filas, 'facturado')),
      valor('Facturas emitidas', suma(filas, 'emitidas'), 'num'),
      valor('Rectificativas emitidas', suma(filas, 'rectificativas'), 'num'),
      valor('Modificadas (sustituidas)', suma(filas, 'modificadas'), 'num'),
      alerta('Anuladas', anuladas),
      valor('Importe anulado', suma(filas, 'importeAnulado'), 'euro', anuladas > 0),
      alerta('Cobrados sin factura', suma(filas, 'sinFactura')),
    ],
    tablas: [
      tabla(
        'Cierre diario de facturación',
        [col('dia', 'Día', 'fecha'), ...CIFRAS, col('cerrado', 'Caja cerrada')],
        filas,
        CIFRAS.map(({ clave }) => clave),
      ),
    ],
  };
};
