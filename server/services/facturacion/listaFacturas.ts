// The list of invoices and its sums. A year holds tens of thousands: these run in the reader thread.

import type { EstadoFactura } from '../../../comun/tipos/factura.ts';
import {
  CAMPOS_DE_LISTA,
  type FacturaDeLista,
  type FacturaElegida,
  type FiltrosDeFacturas,
  type PaginaDeFacturas,
  type ResumenDeFacturas,
  type SumaDeFacturas,
} from '../../../comun/tipos/listasFacturas.ts';
import { type Base, lista, type Valor } from '../../db/sqlite.ts';
import { hoyYMD } from '../../utils/fechas.ts';
import { textoDe } from '../../utils/json.ts';
import { enterosDe } from './textos.ts';

/** A query as it came. */
export type ConsultaDeFacturas = Partial<
  Record<keyof FiltrosDeFacturas | 'estado' | 'ids' | 'limit' | 'offset', unknown>
>;

const POR_PAGINA = 200;
const MAX_PAGINA = 1000;
/**
 * Ceiling of the reads without pages; rows past it, in the order of each read, are left out.
 */
const MAX_SIN_PAGINAS = 1_000_000;
/**
 * Within a day the series go in ascending order, each with its highest number first. Series and
 * number settle the ties of a date, so that pages cut by offset do not overlap.
 */
const RECIENTES_PRIMERO = 'f.fecha DESC, f.serie, f.numero DESC';

/**
 * Subqueries rather than joins: each invoice stays one row, and a number is null when there is no
 * order or other invoice to take it from. They rely on the alias `f` that `leer` gives the table.
 */
const DE_LISTA = `${CAMPOS_DE_LISTA.map((campo) => `f.${campo}`).join(', ')},
  (SELECT numero_dia FROM pedidos WHERE id = f.pedido_id) AS pedido_numero,
  (SELECT numero_texto FROM fact_facturas WHERE id = f.rectifica_id) AS rectifica_numero,
  (SELECT numero_texto FROM fact_facturas WHERE id = f.reemplazada_por_id) AS reemplazada_por_numero`;

export function listar(db: Base, consulta: ConsultaDeFacturas): PaginaDeFacturas {
  // Text that is no number becomes 0. The upper bound keeps a very long run of digits from
  // reaching the SQL in exponent form.
  const entero = (valor: unknown) =>
    Math.min(Number.parseInt(String(valor), 10), Number.MAX_SAFE_INTEGER) || 0;
  // A missing limit or 0 gives 200, -5 gives 1 and 5000 gives 1000.
  const cuantas = Math.min(Math.max(entero(consulta.limit) || POR_PAGINA, 1), MAX_PAGINA);
  const saltadas = Math.max(entero(consulta.offset), 0);
  // Counts with the same filters but without limit, so the total covers all the pages.
  const [cuenta] = leer<{ total: number }>(db, 'count(*) AS total', consulta, '');
  return {
    facturas: leer(
      db,
      DE_LISTA,
      consulta,
      `ORDER BY ${RECIENTES_PRIMERO} LIMIT ${cuantas} OFFSET ${saltadas}`,
    ),
    total: cuenta?.total ?? 0,
  };
}

/** Every invoice that the filters keep, with just enough to mark it. */
export const seleccion = (
  db: Base,
  { ids: _, ...consulta }: ConsultaDeFacturas,
): { facturas: FacturaElegida[] } => ({
  facturas: leer(
    db,
    'f.id, f.numero_texto, f.total, f.estado',
    consulta,
    `ORDER BY ${RECIENTES_PRIMERO} LIMIT ${MAX_SIN_PAGINAS}`,
  ),
});

/** Every invoice that the filters keep, oldest first. */
export const listarTodas = (db: Base, consulta: ConsultaDeFacturas): FacturaDeLista[] =>
  leer(db, DE_LISTA, consulta, `ORDER BY f.fecha, f.serie, f.numero LIMIT ${MAX_SIN_PAGINAS}`);

/**
 * `campos` and `orden` enter the SQL as plain text, so they may hold only constants or numbers
 * already bounded; what the user typed travels as bound values.
 */
function leer<F>(db: Base, campos: string, consulta: ConsultaDeFacturas, orden: string): F[] {
  const filtros = filtrosDe(consulta);
  // The brackets matter: some conditions contain OR, which would otherwise escape the AND with the
  // others.
  const donde = filtros.map(([condicion]) => `(${condicion})`).join(' AND ') || 'true';
  // The values are flattened in the order of the conditions, which is what pairs each with its
  // placeholder.
  return db
    .prepare(`SELECT ${campos} FROM fact_facturas f WHERE ${donde} ${orden}`)
    .all(...filtros.flatMap(([, ...valores]) => valores)) as F[];
}

/**
 * A condition must have as many placeholders as values follow it.
 */
type Filtro = [condicion: string, ...valores: Valor[]];

function filtrosDe(consulta: ConsultaDeFacturas): Filtro[] {
  // The keys are the fields looked up in the query; other fields are ignored here.
  const porCampo: Partial<Record<keyof ConsultaDeFacturas, (texto: string) => Filtro>> = {
    desde: (dia) => ['f.fecha >= ?', dia],
    hasta: (dia) => ['f.fecha <= ?', dia],
    // Cancelled and replaced invoices show only under their own name, not under their type.
    tipo: (tipo) =>
      tipo === 'anulada' || tipo === 'modificada'
        ? ['f.estado = ?', tipo]
        : ["f.tipo = ? AND f.estado = 'emitida'", tipo],
    estado: (estado) => ['f.estado = ?', estado],
    forma_pago: (forma) => ['f.forma_pago = ?', forma],
    serie: (serie) => ['f.serie = ?', serie.toUpperCase()],
    cliente: (texto) => ['f.cliente_nombre LIKE ? OR f.cliente_nif LIKE ?', `%${texto}%`, `%${texto}%`],
    q: busqueda,
  };
  // A field that is missing or blank after trimming adds no condition.
  const filtros = Object.entries(porCampo).flatMap(([campo, filtro]) => {
    const texto = textoDe(consulta[campo as keyof ConsultaDeFacturas]).trim();
    return texto ? [filtro(texto)] : [];
  });
  // An empty list still filters, and keeps nothing, while a missing one keeps everything. The ids
  // go as one JSON value, however many there are.
  if (Array.isArray(consulta.ids)) {
    filtros.push(['f.id IN (SELECT value FROM json_each(?))', lista(enterosDe(consulta.ids))]);
  }
  return filtros;
}

function busqueda(texto: string): Filtro {
  const patron = `%${texto}%`;
  const contiene = 'f.numero_texto LIKE ? OR f.cliente_nif LIKE ? OR f.cliente_nombre LIKE ?';
  // `%` patterns suffice for names and tax numbers; only a text made of digits goes on to the
  // exact comparison.
  if (!/^\d+$/.test(texto)) return [contiene, patron, patron, patron];
  // So 42 also finds the invoice of order 42, or of the order with day number 42, though its own
  // number lacks those digits.
  const esSuNumero = '? IN (f.numero, f.pedido_id, (SELECT numero_dia FROM pedidos WHERE id = f.pedido_id))';
  // Bound as a number, because SQLite would not find the text '42' equal to an integer in this
  // list.
  return [`${contiene} OR ${esSuNumero}`, patron, patron, patron, Number(texto)];
}

/** Without dates the period is this month so far. */
export function resumen(db: Base, consulta: ConsultaDeFacturas): ResumenDeFacturas {
  // Read once, so that all the sums share the same day even around midnight.
  const hoy = hoyYMD();
  // From 2025-03-18 it keeps `2025-03-` and adds `01`.
  const inicioDeMes = `${hoy.slice(0, 8)}01`;
  // Each end falls back on its own: a future `desde` without `hasta` gives an empty period, whose
  // sums are 0.
  const desde = textoDe(consulta.desde).trim() || inicioDeMes;
  const hasta = textoDe(consulta.hasta).trim() || hoy;
  // Both days are included. Cancelled invoices add their original total, and `coalesce` turns the
  // null sum of no rows into 0.
  const sumar = (estado: EstadoFactura, primero: string, ultimo: string) =>
    db.sql
      .get<SumaDeFacturas>`SELECT count(*) AS n, coalesce(sum(iif(estado = 'anulada', total_original, total)), 0) AS total
      FROM fact_facturas WHERE fecha BETWEEN ${primero} AND ${ultimo} AND estado = ${estado}` as SumaDeFacturas;
  // Today and the month ignore the dates of the query. Replaced invoices give only their count, as
  // their replacements carry the amount.
  return {
    hoy: sumar('emitida', hoy, hoy),
    mes: sumar('emitida', inicioDeMes, hoy),
    periodo: {
      desde,
      hasta,
      anuladas: sumar('anulada', desde, hasta),
      modificadas: sumar('modificada', desde, hasta).n,
      facturado: sumar('emitida', desde, hasta),
    },
  };
}
