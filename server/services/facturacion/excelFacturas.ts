/*
 * Turns a query for invoices into a spreadsheet with one row per invoice and a line of totals
 * below. `exportarExcel` reads the whole list without pages, `filaDe` gives each invoice the keys
 * that the columns ask for, and `crearXlsx` builds the file from both. Amounts arrive in cents and
 * leave in euros, so rows and totals are each divided by 100 here.
 */
import { etiquetaFormaPago, TIPOS_TEXTO } from '../../../comun/textosFactura.ts';
import type { EstadoFactura } from '../../../comun/tipos/factura.ts';
import type { FacturaDeLista } from '../../../comun/tipos/listasFacturas.ts';
import type { Base } from '../../db/sqlite.ts';
import { type ColumnaXlsx, crearXlsx } from '../../utils/xlsx.ts';
import { type ConsultaDeFacturas, listarTodas } from './listaFacturas.ts';

/**
 * Typed by `EstadoFactura`, so a new state does not compile until it has its text.
 */
const ESTADOS_TEXTO: Readonly<Record<EstadoFactura, string>> = {
  emitida: 'Emitida',
  anulada: 'Anulada',
  modificada: 'Modificada (sustituida por otra)',
};

/**
 * Each `clave` has to match a key that `filaDe` returns; the totals use `base`, `iva` and `total`
 * from the same keys.
 */
const COLUMNAS: readonly ColumnaXlsx[] = [
  { clave: 'fecha', titulo: 'Fecha', ancho: 12, tipo: 'fecha' },
  { clave: 'numero', titulo: 'Número', ancho: 17, tipo: 'texto' },
  { clave: 'serie', titulo: 'Serie', ancho: 7, tipo: 'texto' },
  { clave: 'tipo', titulo: 'Tipo', ancho: 15, tipo: 'texto' },
  { clave: 'estado', titulo: 'Estado', ancho: 31, tipo: 'texto' },
  { clave: 'cliente', titulo: 'Cliente', ancho: 32, tipo: 'texto' },
  { clave: 'nif', titulo: 'NIF / CIF', ancho: 14, tipo: 'texto' },
  { clave: 'base', titulo: 'Base imponible (€)', ancho: 18, tipo: 'dinero' },
  { clave: 'iva', titulo: 'IVA (€)', ancho: 12, tipo: 'dinero' },
  { clave: 'total', titulo: 'Total (€)', ancho: 13, tipo: 'dinero' },
  { clave: 'original', titulo: 'Importe original (€)', ancho: 19, tipo: 'dinero' },
  { clave: 'pago', titulo: 'Forma de pago', ancho: 15, tipo: 'texto' },
  { clave: 'pedido', titulo: 'Pedido', ancho: 9, tipo: 'entero' },
  { clave: 'rectifica', titulo: 'Corrige a', ancho: 17, tipo: 'texto' },
  { clave: 'sustituida', titulo: 'Sustituida por', ancho: 17, tipo: 'texto' },
  { clave: 'nota', titulo: 'Nota', ancho: 40, tipo: 'texto' },
];

/** Every invoice that the filters keep; the totals count those in force only. */
export function exportarExcel(db: Base, consulta: ConsultaDeFacturas): Buffer {
  const facturas = listarTodas(db, consulta);
  // An invoice of 50 € replaced by one of 60 € gives two rows, but only the 60 € reach the totals.
  const vigentes = facturas.filter(({ estado }) => estado === 'emitida');
  // Adds up cents and divides once at the end, so rounding errors do not pile up row by row: 1010
  // + 2020 gives 30.3.
  const euros = (campo: 'base' | 'iva' | 'total') =>
    vigentes.reduce((suma, factura) => suma + factura[campo], 0) / 100;
  return crearXlsx({
    hoja: 'Facturas',
    columnas: COLUMNAS,
    filas: facturas.map(filaDe),
    totales: {
      etiqueta: `TOTAL de las facturas en vigor (emitidas): ${vigentes.length}`,
      valores: { base: euros('base'), iva: euros('iva'), total: euros('total') },
    },
  });
}

/**
 * `original` is filled for cancelled invoices only and stays null for the rest. A payment form
 * without a label shows its raw value, and an empty note gives way to the reason.
 */
const filaDe = (factura: FacturaDeLista) => ({
  fecha: factura.fecha,
  numero: factura.numero_texto,
  serie: factura.serie,
  tipo: TIPOS_TEXTO[factura.tipo],
  estado: ESTADOS_TEXTO[factura.estado],
  cliente: factura.cliente_nombre,
  nif: factura.cliente_nif,
  base: factura.base / 100,
  iva: factura.iva / 100,
  total: factura.total / 100,
  original: factura.estado === 'anulada' ? (factura.total_original ?? 0) / 100 : null,
  pago:
    factura.forma_pago === 'mixto' ? 'Mixto' : etiquetaFormaPago(factura.forma_pago) || factura.forma_pago,
  pedido: factura.pedido_numero ?? factura.pedido_id,
  rectifica: factura.rectifica_numero,
  sustituida: factura.reemplazada_por_numero,
  nota: factura.nota || factura.motivo,
});
