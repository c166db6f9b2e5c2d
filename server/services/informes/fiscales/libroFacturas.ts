// The book of issued invoices. Each row shows its own amounts; the totals are the period's, not the rows' sum.

import { type Dias, fechaES } from '../../../../comun/dias.ts';
import { eurosTexto } from '../../../../comun/dinero.ts';
import { TIPOS_TEXTO } from '../../../../comun/textosFactura.ts';
import type { TablaDeInforme } from '../../../../comun/tipos/informe.ts';
import { alerta, col, type Generador, tabla, valor } from '../piezas.ts';
import {
  type Cadenas,
  contarFacturas,
  crearCadenas,
  deTodosLosTipos,
  type Factura,
  facturasEntre,
  notaDeFuera,
  type PorTipo,
  propios,
} from './cadenas.ts';

/**
 * Rows and totals come by different ways. Say an invoice of 110 from March is replaced in April by
 * one of 88. April's book shows a row of 88, but its total takes 88 less the 110 that the chain
 * was worth on the eve of the period: -22.
 */
export const libroFacturas: Generador = (db, r) => {
  const facturas = facturasEntre(db, r);
  // The invoices just read are handed over, so that following a link within the period needs no
  // query. The same object later serves the text of each row's state, which may name an invoice
  // from outside the period.
  const cadenas = crearCadenas(db, facturas);
  const efecto = cadenas.efectoDelPeriodo(facturas, r);
  const { base, cuota, total } = deTodosLosTipos(efecto);
  // These count the invoices dated in the period by their present state, whereas the amounts
  // beside them in the summary are worked out by chain.
  const cuantas = contarFacturas(facturas);
  // No keys to total are passed here: adding up the rows would count an invoice and its substitute
  // twice. The totals are put in on return, from `efecto`.
  const libro = tabla(
    `Libro de facturas emitidas del ${fechaES(r.desde)} al ${fechaES(r.hasta)}`,
    [
      col('numero', 'Número'),
      col('fecha', 'Fecha', 'fecha'),
      col('tipo', 'Tipo'),
      col('cliente', 'Cliente'),
      col('nif', 'NIF'),
      col('base10', 'Base 10 %', 'euro'),
      col('cuota10', 'Cuota 10 %', 'euro'),
      col('base21', 'Base 21 %', 'euro'),
      col('cuota21', 'Cuota 21 %', 'euro'),
      col('baseOtros', 'Base otros', 'euro'),
      col('cuotaOtros', 'Cuota otros', 'euro'),
      col('total', 'Total', 'euro'),
      col('estado', 'Estado'),
    ],
    facturas.map((factura) => ({
      numero: factura.numero_texto,
      fecha: factura.fecha,
      tipo: TIPOS_TEXTO[factura.tipo],
      cliente: factura.cliente_nombre ?? '',
      nif: factura.cliente_nif ?? '',
      ...celdasLibro(propios(factura)),
      estado: textoDeEstado(factura, r, cadenas),
    })),
  );
  // `celdasLibro` makes both the cells of a row and the totals, so the two share their keys and
  // the same treatment of the 4 %. A column added there reaches both.
  return {
    nota: notaDeFuera(db, r),
    resumen: [
      valor('Total facturado (IVA incluido)', total),
      valor('Base imponible', base),
      valor('IVA repercutido', cuota),
      valor('Facturas en vigor', cuantas.emitidas, 'num'),
      valor('Rectificativas', cuantas.rectificativas, 'num'),
      alerta('Anuladas', cuantas.anuladas),
      valor('Importe anulado', cuantas.importeAnulado, 'euro', cuantas.anuladas > 0),
      valor('Sustituidas (modificadas)', cuantas.modificadas, 'num'),
    ],
    tablas: [{ ...libro, totales: celdasLibro(efecto) }, tablaDeTipos(efecto)],
  };
};

/** The book keeps the 4 % among the other rates. */
const celdasLibro = ({ 4: al4, 10: al10, 21: al21, otros }: PorTipo) => ({
  base10: al10.base,
  cuota10: al10.cuota,
  base21: al21.base,
  cuota21: al21.cuota,
  baseOtros: al4.base + otros.base,
  cuotaOtros: al4.cuota + otros.cuota,
  total: al4.total + al10.total + al21.total + otros.total,
});

/**
 * The order of the checks matters: a voided invoice says so even if it also replaces another,
 * because it adds nothing to any total.
 */
function textoDeEstado(factura: Factura, { desde, hasta }: Dias, cadenas: Cadenas): string {
  if (factura.estado === 'anulada') return `Anulada (importe anulado ${eurosTexto(factura.total_original)})`;
  if (factura.estado === 'modificada') {
    const nueva = cadenas.fila(factura.reemplazada_por_id);
    // An invoice of 28 March replaced on 2 April reads "en otro periodo" in March's book, where it
    // still counts, and "no suma" in the year's book, where its substitute takes its place. If the
    // substitute can't be found, the text shows a dash and "en otro periodo".
    const cuando = nueva && nueva.fecha <= hasta ? 'no suma' : 'en otro periodo';
    return `Sustituida por ${nueva?.numero_texto ?? '—'} (${cuando})`;
  }
  const anterior = cadenas.fila(factura.rectifica_id);
  if (!anterior) return 'Emitida';
  // When the invoice it replaces is dated before the period, that one was already counted there,
  // so this one adds just the difference. When both fall within the period, this one stands in for
  // the other whole.
  return anterior.fecha < desde
    ? `Emitida · corrige a ${anterior.numero_texto} (suma la diferencia)`
    : `Emitida · sustituye a ${anterior.numero_texto}`;
}

/**
 * Rates with nothing in them are dropped, but a negative amount stays, as when a correction lowers
 * an earlier period. The rows come out as 4, 10, 21 and then the others, since JavaScript lists
 * whole-number keys first and in ascending order.
 */
const tablaDeTipos = (efecto: PorTipo): TablaDeInforme =>
  tabla(
    'Resumen por tipo de IVA (lo que suma el periodo)',
    [
      col('tipo', 'Tipo de IVA'),
      col('base', 'Base imponible', 'euro'),
      col('cuota', 'Cuota', 'euro'),
      col('total', 'Total', 'euro'),
    ],
    Object.entries(efecto)
      .filter(([, { base, cuota, total }]) => base || cuota || total)
      .map(([tipo, importes]) => ({ tipo: tipo === 'otros' ? 'Otros tipos' : `${tipo} %`, ...importes })),
    ['base', 'cuota', 'total'],
  );
