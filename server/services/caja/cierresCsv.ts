// The close-outs as a spreadsheet with Spanish settings opens them: one row for each, box by box as on paper.
import { type CeldaCsv, textoCsv } from '../../../comun/csv.ts';
import { eurosSinSimbolo } from '../../../comun/dinero.ts';
import { BILLETES, type CierreCaja, type FilaDeRecuento, MONEDAS } from '../../../comun/tipos/caja.ts';
import type { Base } from '../../db/sqlite.ts';
import { fechaDeUtc } from '../../utils/fechas.ts';
import { jornadaDe } from '../config/jornadaService.ts';
import { lectorDeNombres } from '../equipos/equiposService.ts';
import { valorFacial } from './ticketCierre.ts';

/**
 * Header and reader of one column sit together: `cierresACsv` takes the titles from the first half
 * and each row's cells from the second, so both keep the same order.
 */
type Columna = [cabecera: string, valor: (cierre: CierreCaja) => CeldaCsv];

/**
 * No time zone is given, so the closing time comes out in that of the running process.
 */
const FECHA_HORA = new Intl.DateTimeFormat('es-ES', { dateStyle: 'short', timeStyle: 'short' });

/**
 * A missing amount stays null rather than becoming zero: a till closed without a count by face
 * value has no change or withdrawal figures.
 */
const importe = (centimos: number | null | undefined): CeldaCsv =>
  centimos === null || centimos === undefined ? null : eurosSinSimbolo(centimos);

/**
 * Gives undefined both when the close-out has no breakdown and when that face value is not in it.
 */
const unidades = (filas: FilaDeRecuento[] | undefined, valor: number): CeldaCsv =>
  filas?.find((fila) => fila.valor === valor)?.unidades;

/** Oldest first. */
export function cierresACsv(db: Base, cierres: readonly CierreCaja[]): string {
  const todas = columnas(db);
  // `toSorted` works on a copy, so the caller's list, newest first when it comes from
  // `listarCierres`, keeps its order.
  return textoCsv([
    todas.map(([cabecera]) => cabecera),
    ...cierres.toSorted((a, b) => a.id - b.id).map((cierre) => todas.map(([, valor]) => valor(cierre))),
  ]);
}

/**
 * The order of this array is the order of the columns. Cash handed over by drivers has none, as it
 * is no part of the expected sum: 10000 of float, 50000 of cash sales, 2000 in and 5000 out make
 * 57000, and a count of 56500 gives a difference of -500.
 */
function columnas(db: Base): Columna[] {
  const nombrar = lectorDeNombres(db);
  // A stored day such as 2025-03-09 is turned round to 09/03/2025; a row without one gets it
  // worked out from its closing time.
  return [
    ['Cierre', ({ id }) => id],
    ['Jornada', ({ jornada, hasta }) => (jornada || jornadaDe(db, hasta)).split('-').reverse().join('/')],
    ['Cerrada', ({ hasta }) => FECHA_HORA.format(fechaDeUtc(hasta))],
    ['Caja', ({ caja }) => nombrar(caja)],
    ['Quién', (cierre) => cierre.usuario_nombre],
    ['Pedidos día', (cierre) => cierre.pedidos_dia],
    ['Pedidos noche', (cierre) => cierre.pedidos_noche],
    ...BILLETES.map(
      (valor): Columna => [
        `Billetes de ${valorFacial(valor)} €`,
        ({ recuento }) => unidades(recuento?.billetes, valor),
      ],
    ),
    ...MONEDAS.map(
      (valor): Columna => [
        `Monedas de ${valorFacial(valor)} €`,
        ({ recuento }) => unidades(recuento?.monedas, valor),
      ],
    ),
    ['Total billetes', ({ recuento }) => importe(recuento?.totalBilletes)],
    ['Total monedas', ({ recuento }) => importe(recuento?.totalMonedas)],
    ['Total contado', (cierre) => importe(cierre.efectivo_contado)],
    ['Billetes de cambio', (cierre) => importe(cierre.cambio_billetes)],
    ['Cambio para abrir', (cierre) => importe(cierre.cambio_apertura)],
    ['Retirado en billetes', (cierre) => importe(cierre.retirado)],
    ['Ventas efectivo', (cierre) => importe(cierre.ventas_efectivo)],
    ['Ventas tarjeta', (cierre) => importe(cierre.ventas_tarjeta)],
    ['Fondo inicial', (cierre) => importe(cierre.efectivo_inicial)],
    ['Entradas', (cierre) => importe(cierre.total_entradas)],
    ['Salidas', (cierre) => importe(cierre.total_salidas)],
    ['Debería haber', (cierre) => importe(cierre.efectivo_esperado)],
    ['Diferencia', (cierre) => importe(cierre.descuadre)],
    ['Observaciones', (cierre) => cierre.notas],
  ];
}
