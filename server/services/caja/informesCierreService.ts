// The close-out reports: of the tills as they are now, of one business day, and of a close-out already made.

import { PRINCIPAL, TODAS } from '../../../comun/tipos/equipo.ts';
import {
  type Arqueo,
  type CajaAbierta,
  type CajaCerrada,
  type FotoDelPeriodo,
  type InformeCierre,
  SECCIONES,
  type Seccion,
  TOTALES_DE_ARQUEO,
} from '../../../comun/tipos/informeCierre.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { nowUtc } from '../../utils/fechas.ts';
import { leerJson } from '../../utils/json.ts';
import { jornadaDe, limitesJornada } from '../config/jornadaService.ts';
import { cajaElegida, listarCajas, listarEquipos, nombreDeEquipo } from '../equipos/equiposService.ts';
import { detalleDeCierre } from './arqueoService.ts';
import {
  type EstadoDeCaja,
  estadoDeCaja,
  type FilaCierre,
  leerCierre,
  type PeriodoDeCaja,
  pedidosDiaNoche,
  resumenPeriodo,
  tuvoActividad,
} from './periodosCaja.ts';
import { cajasFueraDeListaSinCerrar } from './saldosCaja.ts';
import { partes } from './seccionesCierre.ts';

export { SECCIONES } from '../../../comun/tipos/informeCierre.ts';

const TODAS_LAS_CAJAS = 'Todas las cajas';

/**
 * Values arrive unchecked: `generar` refuses an unknown `modo`, and `leerSecciones` a choice with
 * no known section.
 */
export interface OpcionesInforme {
  modo?: unknown;
  /** Only for `parcial`; none means every till. */
  caja?: unknown;
  /** Only for `global`; none means the current business day. */
  jornada?: unknown;
  /** A list, or a text with commas; none means all. */
  secciones?: unknown;
}

export function generar(
  db: Base,
  { modo = 'parcial', caja, jornada, secciones }: OpcionesInforme = {},
): InformeCierre {
  // Read before the mode is looked at, so a choice with no known section is refused before any
  // till is queried.
  const elegidas = leerSecciones(secciones);
  if (modo === 'parcial') return parcial(db, caja, elegidas);
  if (modo === 'global') return global(db, jornada, elegidas);
  // A null `modo` ends here too, since the default only replaces undefined.
  throw fallo('El informe debe ser «parcial» o «global»', 400);
}

/** What each till holds since its own last close-out. */
function parcial(db: Base, caja: unknown, secciones: Seccion[]): InformeCierre {
  // A till asked for by name goes through `cajaElegida`. With none, or `TODAS`, the report also
  // takes in tills that left the list without being closed.
  const ids = caja && caja !== TODAS ? [cajaElegida(db, caja)] : cajasConAlgo(db);
  const estados = ids.map((id) => estadoDeCaja(db, id));
  // `unica` is set when exactly one till results, whether it was asked for or is the only one
  // there is. With none or several it stays undefined, and the report is headed as one of all the
  // tills.
  const [unica] = estados.length === 1 ? estados : [];
  // A single till is shown even if idle. Among several, one with no activity and a `fondo` of 0
  // gets no row in the cash count. The other sections and `cobrado` still use the whole of
  // `estados`.
  const mostradas = unica ? [unica] : estados.filter((estado) => tuvoActividad(estado) || estado.fondo !== 0);
  // Read once, so the business day and the end of the report refer to the same instant.
  const ahora = nowUtc();
  // `desde` is the earliest start among the tills, found by sorting the dates as text. With no
  // tills at all it equals `ahora`, which leaves an empty period.
  return {
    modo: 'parcial',
    jornada: jornadaDe(db, ahora),
    caja: unica?.caja ?? TODAS,
    cajaNombre: unica ? nombreDeEquipo(db, unica.caja) : TODAS_LAS_CAJAS,
    desde: estados.map(({ desde }) => desde).sort()[0] ?? ahora,
    hasta: ahora,
    secciones,
    arqueo: secciones.includes('arqueo')
      ? arqueo(mostradas.map((estado) => filaAbierta(db, estado)))
      : undefined,
    ...partes(db, estados, secciones),
    cobrado: estados.reduce((total, { resumen }) => total + resumen.ventasTotal, 0),
  };
}

/** One whole business day of every till. */
function global(db: Base, pedida: unknown, secciones: Seccion[]): InformeCierre {
  const actual = jornadaDe(db);
  const jornada = pedida ? String(pedida) : actual;
  const { inicio, fin } = limitesJornada(db, jornada);
  // The count joins the close-outs of the day with the open tills whose period overlaps it. In the
  // current day any activity earns an open till its row; in another day it must have collected
  // something within the limits. Those rows show whole periods, which may go beyond the day, so
  // `cobrado` is not added up from them but worked out again between `inicio` and `fin`.
  return {
    modo: 'global',
    jornada,
    caja: TODAS,
    cajaNombre: TODAS_LAS_CAJAS,
    desde: inicio,
    hasta: fin,
    secciones,
    arqueo: secciones.includes('arqueo')
      ? arqueo([
          ...cierresDeJornada(db, jornada, inicio, fin).map((cierre) => arqueoDeCierre(db, cierre)),
          ...cajasConAlgo(db)
            .map((id) => estadoDeCaja(db, id))
            .filter((estado) => estado.desde < fin && estado.hasta > inicio)
            .filter((estado) =>
              jornada === actual ? tuvoActividad(estado) : cobroEntre(db, estado, inicio, fin),
            )
            .map((estado) => filaAbierta(db, estado)),
        ])
      : undefined,
    ...partes(db, [{ desde: inicio, hasta: fin }], secciones),
    cobrado: listarEquipos(db).reduce(
      (total, { id }) =>
        total + resumenPeriodo(db, { caja: id, desde: inicio, hasta: fin, tras: null }).ventasTotal,
      0,
    ),
  };
}

/** The sections are those stored when the till was closed: what changed afterwards belongs to later periods. */
export function deCierre(db: Base, id: unknown, secciones?: unknown): InformeCierre {
  const cierre = leerCierre(db, id);
  if (!cierre) throw fallo('Ese cierre no existe', 404);
  const elegidas = leerSecciones(secciones);
  const caja = cierre.caja || PRINCIPAL;
  // The stored copy wins. When `leerJson` gives none, the sections are worked out from the orders
  // as they are now, over the same dates, but `cobrado` still comes from the total saved in the
  // close-out.
  const foto =
    leerJson<FotoDelPeriodo>(cierre.informe_json) ??
    fotoDelPeriodo(db, {
      ...{ caja, desde: cierre.desde, hasta: cierre.hasta, tras: null },
      cobrado: cierre.ventas_total,
    });
  // The cash count is built from the row of the close-out itself, so only the other sections are
  // picked out of `foto` by name.
  const deVentas = elegidas.filter((seccion) => seccion !== 'arqueo');
  return {
    modo: 'cierre',
    cierre: cierre.id,
    jornada: cierre.jornada || jornadaDe(db, cierre.hasta),
    caja,
    cajaNombre: nombreDeEquipo(db, caja),
    desde: cierre.desde,
    hasta: cierre.hasta,
    secciones: elegidas,
    arqueo: elegidas.includes('arqueo') ? arqueo([arqueoDeCierre(db, cierre)]) : undefined,
    ...Object.fromEntries(deVentas.map((seccion) => [seccion, foto[seccion]])),
    cobrado: foto.cobrado,
    vendido: foto.vendido,
  };
}

/** What a close-out stores of its period. */
export function fotoDelPeriodo(
  db: Base,
  { cobrado, ...periodo }: PeriodoDeCaja & { cobrado: number },
): FotoDelPeriodo {
  // All the sections are asked for, so that `deCierre` can later serve whichever are chosen.
  // `cobrado` is supplied by the caller and is kept out of the period handed to `partes`.
  const { vendido, ...secciones } = partes(db, [periodo], SECCIONES);
  return { v: 1, ...secciones, cobrado, vendido } as FotoDelPeriodo;
}

function leerSecciones(valor: unknown): Seccion[] {
  // A copy, so that a caller changing its list does not alter the shared constant.
  if (valor === undefined || valor === null) return [...SECCIONES];
  const pedidas = Array.isArray(valor) ? valor.map(String) : String(valor).split(',');
  // Walking `SECCIONES` instead of the request keeps the fixed order, removes duplicates and
  // ignores unknown names: «arqueo, arqueo,x» gives just `arqueo`.
  const elegidas = SECCIONES.filter((seccion) => pedidas.some((pedida) => pedida.trim() === seccion));
  // An empty text or an empty list is not the same as none: it matches nothing and is refused.
  if (!elegidas.length) throw fallo('Marca al menos un informe', 400);
  return elegidas;
}

/** The tills of the list, and those outside it that still hold something. */
const cajasConAlgo = (db: Base): string[] => [
  ...new Set([
    ...listarCajas(db).map(({ id }) => id),
    ...cajasFueraDeListaSinCerrar(db).map(({ caja }) => caja),
  ]),
];

/** Close-outs older than the column belong to the day in which they ended. */
const cierresDeJornada = (db: Base, jornada: string, inicio: string, fin: string): FilaCierre[] =>
  db.sql.all<FilaCierre>`SELECT * FROM cierres_caja
    WHERE jornada = ${jornada} OR (jornada IS NULL AND hasta > ${inicio} AND hasta <= ${fin}) ORDER BY id`;

/**
 * Counting starts at the later of the two dates. If the day begins at 06:00 and the till has been
 * open since 14:00, it counts from 14:00, because what came before belongs to its previous
 * close-out. A negative total also counts as activity.
 */
const cobroEntre = (db: Base, { caja, desde }: EstadoDeCaja, inicio: string, fin: string): boolean =>
  resumenPeriodo(db, { caja, desde: desde > inicio ? desde : inicio, hasta: fin, tras: null }).ventasTotal !==
  0;

// ---- The cash count

function arqueo(cajas: Arqueo['cajas']): Arqueo {
  // Open and closed tills share the list, but some columns exist only in closed ones. A missing or
  // null value adds 0: a closed till with 300 and an open one without the column total 300.
  const sumar = (columna: (typeof TOTALES_DE_ARQUEO)[number]): number =>
    cajas.reduce((total, caja) => total + ((caja as Partial<CajaCerrada>)[columna] ?? 0), 0);
  return {
    cajas,
    totales: Object.fromEntries(
      TOTALES_DE_ARQUEO.map((columna) => [columna, sumar(columna)]),
    ) as Arqueo['totales'],
  };
}

function filaAbierta(db: Base, estado: EstadoDeCaja): CajaAbierta {
  const { caja, desde, hasta, resumen } = estado;
  // `estado` only brings the number of orders as a whole, so the split between day and night is
  // asked for separately.
  const turnos = pedidosDiaNoche(db, estado);
  return {
    estado: 'abierta',
    caja,
    nombre: nombreDeEquipo(db, caja),
    desde,
    hasta,
    pedidos: resumen.pedidosContados,
    pedidos_dia: turnos.dia,
    pedidos_noche: turnos.noche,
    fondo: estado.fondo,
    efectivo: resumen.ventasEfectivo,
    tarjeta: resumen.ventasTarjeta,
    total: resumen.ventasTotal,
    entradas: estado.totalEntradas,
    salidas: estado.totalSalidas,
    entregas: estado.totalEntregas,
    esperado: estado.efectivoEsperado,
  };
}

/**
 * The amounts are those saved on closing, not sums made again, so later changes to orders do not
 * move them. Only the name of the till, and the business day when the row has none, are looked up
 * now.
 */
function arqueoDeCierre(db: Base, cierre: FilaCierre): CajaCerrada {
  const caja = cierre.caja || PRINCIPAL;
  return {
    estado: 'cerrada',
    cierre: cierre.id,
    caja,
    nombre: nombreDeEquipo(db, caja),
    desde: cierre.desde,
    hasta: cierre.hasta,
    jornada: cierre.jornada || jornadaDe(db, cierre.hasta),
    usuario: cierre.usuario_nombre,
    notas: cierre.notas,
    pedidos: cierre.pedidos_contados,
    pedidos_dia: cierre.pedidos_dia,
    pedidos_noche: cierre.pedidos_noche,
    fondo: cierre.efectivo_inicial,
    efectivo: cierre.ventas_efectivo,
    tarjeta: cierre.ventas_tarjeta,
    total: cierre.ventas_total,
    entradas: cierre.total_entradas,
    salidas: cierre.total_salidas,
    entregas: cierre.total_entregas,
    esperado: cierre.efectivo_esperado,
    contado: cierre.efectivo_contado,
    descuadre: cierre.descuadre,
    recuento: detalleDeCierre(cierre),
    cambio_billetes: cierre.cambio_billetes,
    cambio_apertura: cierre.cambio_apertura,
    retirado: cierre.retirado,
  };
}
