// What left the restaurant without being sold: treats, what the staff consumed, and waste.
import { type Merma, MOTIVOS_MERMA } from '../../../../comun/tipos/merma.ts';
import type { TipoInvitacion, TipoPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { agrupar, deMayorAMenor, pct, suma, totalesDe } from '../cuentas.ts';
import {
  col,
  etiquetaTipo,
  type Filtros,
  type Generador,
  numeroPedido,
  type Rango,
  tabla,
  valor,
} from '../piezas.ts';
import { cargarVentas } from '../ventas.ts';

/**
 * Called in two steps: the first call fixes the class of line and the two labels, and the function
 * it returns builds the report from base, range and filters. One load of cargarInvitaciones feeds
 * the summary, the detail table and the table by article, so all three add up to the same units
 * and value.
 */
const informeRegalos =
  (clase: TipoInvitacion, etiquetaValor: string, detalle: string): Generador =>
  (db, r, filtros) => {
    const filas = cargarInvitaciones(db, r, clase, filtros);
    const regalado = suma(filas, 'valor');
    // Sold in the same range and under the same filters as the gifts, because it goes into the
    // divisor of the percentage below. With 1500 given away and 13500 sold, the share is 1500 of
    // 15000, not of 13500.
    const vendido = suma(cargarVentas(db, r, filtros), 'total');
    // The key is the name, not the product id, so two products with the same name share a row
    // here.
    const articulos = agrupar(
      filas,
      ({ articulo }) => articulo,
      (lineas, articulo) => ({ articulo, ...totalesDe(lineas, ['cantidad', 'valor']) }),
    );
    return {
      resumen: [
        valor('Líneas', filas.length, 'num'),
        valor('Unidades', suma(filas, 'cantidad'), 'num'),
        valor(etiquetaValor, regalado),
        valor('% sobre lo vendido', pct(regalado, vendido + regalado), 'pct'),
      ],
      tablas: [
        tabla(
          detalle,
          [
            col('fecha', 'Fecha', 'fechahora'),
            col('numero', 'Pedido'),
            col('donde', 'Tipo / mesa'),
            col('articulo', 'Artículo'),
            col('notas', 'Opciones / notas'),
            col('cantidad', 'Uds.', 'num'),
            col('unitario', 'Valor ud.', 'euro'),
            col('valor', 'Valor total', 'euro'),
          ],
          filas,
          ['cantidad', 'valor'],
        ),
        tabla(
          'Por artículo',
          [col('articulo', 'Artículo'), col('cantidad', 'Uds.', 'num'), col('valor', 'Valor', 'euro')],
          deMayorAMenor(articulos, 'valor'),
          ['cantidad', 'valor'],
        ),
      ],
    };
  };

/**
 * Only lines marked 'invitacion' get here. A line that is listed just for its staff discount has
 * no mark, and the query counts it as 'consumo_personal'.
 */
export const informeInvitaciones = informeRegalos(
  'invitacion',
  'Valor de las invitaciones',
  'Detalle de las invitaciones',
);

/**
 * Two kinds of line meet here. One marked 'consumo_personal' is worth its whole original price;
 * one with only a staff discount is worth the difference, so 1000 before and 700 after count as
 * 300 a unit.
 */
export const informeConsumoPersonal = informeRegalos(
  'consumo_personal',
  'Valor del consumo personal',
  'Detalle del consumo personal',
);

/**
 * The row as the query gives it. The map at the end of cargarInvitaciones turns numero, tipo and
 * mesa into text for the sheet, adds the total value, and leaves out the two fields that only
 * serve to write the note.
 */
interface LineaRegalada {
  fecha: string;
  /**
   * The number of the day, or the id of the order when it has none.
   */
  numero: number;
  tipo: TipoPedido;
  mesa: string | null;
  articulo: string;
  notas: string;
  cantidad: number;
  /**
   * Depends on the line: the original price when it is marked, with 0 if none was kept, or the
   * amount taken off when it only has the discount.
   */
  unitario: number;
  /**
   * Null means that the line was picked for its precio_sin_dto, and its note then gets the
   * percentage added.
   */
  invitacion_tipo: TipoInvitacion | null;
  /**
   * Belongs to the order, not to the line, and is read only when invitacion_tipo is null. With 30
   * and an empty note, the text becomes "(descuento 30 %)", and the trim drops the leading space.
   */
  descuento_personal: number | null;
}

/** By the day of their order, paid or not. Of a line with the staff discount, only what was taken off counts. */
export const cargarInvitaciones = (db: Base, r: Rango, clase: TipoInvitacion, { tipo }: Filtros = {}) =>
  db.sql.all<LineaRegalada>`SELECT p.created_at AS fecha, coalesce(p.numero_dia, p.id) AS numero, p.tipo,
      p.mesa_numero AS mesa, a.nombre AS articulo, coalesce(i.notas, '') AS notas, i.cantidad, i.invitacion_tipo,
      iif(i.invitacion_tipo IS NULL, i.precio_sin_dto - i.precio_unitario, coalesce(i.precio_original, 0))
        AS unitario,
      p.descuento_personal
    FROM pedidos p CROSS JOIN items_pedido i ON i.pedido_id = p.id JOIN productos a ON a.id = i.producto_id
    WHERE p.created_at >= ${r.inicio} AND p.created_at < ${r.fin} AND p.estado <> 'cancelado'
      AND p.tipo = coalesce(${tipo ?? null}, p.tipo)
      AND (i.invitacion_tipo IS NOT NULL OR i.precio_sin_dto IS NOT NULL)
      AND coalesce(i.invitacion_tipo, 'consumo_personal') = ${clase}
    ORDER BY p.created_at, i.id`.map(({ fecha, articulo, notas, cantidad, unitario, ...linea }) => ({
    fecha,
    numero: numeroPedido(linea.numero),
    donde: etiquetaTipo(linea.tipo, linea.mesa),
    articulo,
    notas: linea.invitacion_tipo ? notas : `${notas} (descuento ${linea.descuento_personal} %)`.trim(),
    cantidad,
    unitario,
    valor: cantidad * unitario,
  }));

/**
 * Takes no filters: a waste record is picked by its date alone.
 */
export const informeMermas: Generador = (db, r) => {
  const filas = cargarMermas(db, r);
  // A plain sum is enough, since crearMerma stores in valor the worth of the whole record, already
  // multiplied by the quantity.
  const perdido = suma(filas, 'valor');
  // The rows come from the reasons found in the records, not from MOTIVOS_MERMA. crearMerma
  // accepts any text of up to 60 characters, so a reason outside that list gets its own row.
  const motivos = agrupar(
    filas,
    ({ motivo }) => motivo,
    (mermas, motivo) => ({ motivo, registros: mermas.length, valor: suma(mermas, 'valor') }),
  );
  // The acciones given here replace the null that generarInforme puts in first.
  return {
    acciones: { registrarMerma: true, motivos: MOTIVOS_MERMA },
    resumen: [
      valor('Registros', filas.length, 'num'),
      valor('Valor perdido (a coste)', perdido, 'euro', perdido > 0),
    ],
    tablas: [
      tabla(
        'Roturas y mermas registradas',
        [
          col('fecha', 'Fecha', 'fechahora'),
          col('concepto', 'Producto / concepto'),
          col('cantidad', 'Cantidad', 'num'),
          col('motivo', 'Motivo'),
          col('valor', 'Valor', 'euro'),
          col('nota', 'Nota'),
        ],
        filas,
        ['cantidad', 'valor'],
      ),
      tabla(
        'Por motivo',
        [col('motivo', 'Motivo'), col('registros', 'Registros', 'num'), col('valor', 'Valor', 'euro')],
        deMayorAMenor(motivos, 'valor'),
        ['registros', 'valor'],
      ),
    ],
  };
};

/**
 * fecha and nota are declared apart because the query makes them: fecha is created_at under
 * another name, and nota is an empty text where the record has none.
 */
type FilaDeMerma = Pick<Merma, 'id' | 'concepto' | 'cantidad' | 'motivo' | 'valor'> &
  Record<'fecha' | 'nota', string>;

/** Newest first. The id lets the sheet delete a record. */
export const cargarMermas = (db: Base, r: Rango): FilaDeMerma[] =>
  db.sql.all<FilaDeMerma>`SELECT id, created_at AS fecha, concepto, cantidad, motivo, valor,
      coalesce(nota, '') AS nota
    FROM mermas WHERE created_at >= ${r.inicio} AND created_at < ${r.fin} ORDER BY created_at DESC, id DESC`;
