// The VAT that was charged, by calendar quarter and by month, laid out for the quarterly return.
import { cadaDia, fechaES } from '../../../../comun/dias.ts';
import { agrupar, suma } from '../cuentas.ts';
import { alerta, col, type Generador, tabla, valor } from '../piezas.ts';
import { contarFacturas, crearCadenas, deTodosLosTipos, facturasEntre, notaDeFuera } from './cadenas.ts';

/**
 * Both tables use these columns and total all of them. Each `clave` has to be a numeric field of
 * the row that `trozos` builds.
 */
const CIFRAS = [
  col('facturas', 'Facturas', 'num'),
  col('rectificativas', 'Rectificativas', 'num'),
  col('anuladas', 'Anuladas', 'num'),
  col('base4', 'Base 4 %', 'euro'),
  col('cuota4', 'Cuota 4 %', 'euro'),
  col('base10', 'Base 10 %', 'euro'),
  col('cuota10', 'Cuota 10 %', 'euro'),
  col('base21', 'Base 21 %', 'euro'),
  col('cuota21', 'Cuota 21 %', 'euro'),
  col('baseOtros', 'Base otros', 'euro'),
  col('cuotaOtros', 'Cuota otros', 'euro'),
  col('baseTotal', 'Base total', 'euro'),
  col('repercutido', 'IVA repercutido', 'euro'),
  col('total', 'Total', 'euro'),
];

/**
 * '2025-05-14' gives '2025-05'.
 */
const mesDe = (dia: string): string => dia.slice(0, 7);

/**
 * '2025-05-14' gives '2025 T2': month 5 divided by 3 is 1.67, rounded up to 2. The year is part of
 * the name, so that the same quarter of two years makes two rows.
 */
const trimestreDe = (dia: string): string => `${dia.slice(0, 4)} T${Math.ceil(Number(dia.slice(5, 7)) / 3)}`;

export const resumenIva: Generador = (db, r) => {
  const todas = facturasEntre(db, r);
  // One set of chains, built from the whole range, serves every slice by quarter and by month. A
  // link from one slice into another is thus found at hand, and one that leads out of the range is
  // read once.
  const cadenas = crearCadenas(db, todas);
  const porDia = Map.groupBy(todas, ({ fecha }) => fecha);

  /** The first and the last slice may be cut by the range: each row says what it covers. */
  const trozos = (nombreDe: (dia: string) => string) =>
    agrupar(cadaDia(r), nombreDe, (dias, periodo) => {
      // A group has at least one day, so `desde` is there. This relies on `cadaDia` giving the
      // days in order: the first and the last of the group become the limits of the slice.
      const [desde] = dias;
      const hasta = dias.at(-1) ?? desde;
      const facturas = dias.flatMap((dia) => porDia.get(dia) ?? []);
      // Each slice counts what its chains were worth at its end, less what they were worth on its
      // eve. An invoice of 110 in March, replaced by one of 88 in May, gives 110 in March and -22
      // in May. The eve of a slice is the end of the one before, so the rows add up to the effect
      // of the whole range, here 88.
      const efecto = cadenas.efectoDelPeriodo(facturas, { desde, hasta });
      const { base, cuota, total } = deTodosLosTipos(efecto);
      const { emitidas, rectificativas, anuladas } = contarFacturas(facturas);
      return {
        periodo,
        cubre: `${fechaES(desde)} – ${fechaES(hasta)}`,
        facturas: emitidas,
        rectificativas,
        anuladas,
        base4: efecto[4].base,
        cuota4: efecto[4].cuota,
        base10: efecto[10].base,
        cuota10: efecto[10].cuota,
        base21: efecto[21].base,
        cuota21: efecto[21].cuota,
        baseOtros: efecto.otros.base,
        cuotaOtros: efecto.otros.cuota,
        baseTotal: base,
        repercutido: cuota,
        total,
      };
    });

  // Kept apart because the summary adds up these same rows. The months would add up to the same
  // amounts, being another cut of the same days.
  const trimestres = trozos(trimestreDe);
  const cuadro = (titulo: string, primera: string, filas: typeof trimestres) =>
    tabla(
      titulo,
      [col('periodo', primera), col('cubre', 'Cubre'), ...CIFRAS],
      filas,
      CIFRAS.map(({ clave }) => clave),
    );
  return {
    nota: notaDeFuera(db, r),
    resumen: [
      valor('IVA repercutido (cuota total)', suma(trimestres, 'repercutido')),
      valor('Base imponible total', suma(trimestres, 'baseTotal')),
      valor('Total facturado (IVA incluido)', suma(trimestres, 'total')),
      valor('Facturas en vigor', suma(trimestres, 'facturas'), 'num'),
      valor('Rectificativas', suma(trimestres, 'rectificativas'), 'num'),
      alerta('Anuladas', suma(trimestres, 'anuladas')),
    ],
    tablas: [
      cuadro('IVA repercutido por trimestre natural (modelo 303)', 'Trimestre', trimestres),
      cuadro('Detalle por mes', 'Mes', trozos(mesDe)),
    ],
  };
};
