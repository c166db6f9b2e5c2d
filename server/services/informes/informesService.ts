// Builds any report of the catalogue.
import { contarDias } from '../../../comun/dias.ts';
import type { CatalogoDeInformes, FiltrosInforme, Informe } from '../../../comun/tipos/informe.ts';
import { TIPOS_PEDIDO } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { hoyYMD, nowUtc, ymdLocal } from '../../utils/fechas.ts';
import { nombreDeEquipo } from '../equipos/equiposService.ts';
import { AYUDAS } from './ayudas.ts';
import { GRUPOS, INFORMES } from './catalogo.ts';
import { type Filtros, type Rango, rangoDe } from './piezas.ts';

/**
 * Ten years of 366 days, so that any ten calendar years fit, leap days included.
 */
const MAX_DIAS = 3660;

/**
 * leerConsulta throws before the base is touched, so a bad request costs no query.
 */
export function generarInforme(db: Base, id: string, consulta: FiltrosInforme = {}): Informe {
  const { entrada, r, filtros } = leerConsulta(id, consulta);
  const { tipo = null, caja = null } = filtros;
  const cajaNombre = caja ? nombreDeEquipo(db, caja) : 'Todas las cajas';
  // The result of the generator is spread last on purpose: acciones and nota stay null unless the
  // report brings its own, as informeMermas does with acciones.
  return {
    id,
    titulo: entrada.titulo,
    ayuda: AYUDAS[entrada.id],
    periodo: { desde: r.desde, hasta: r.hasta, dias: r.dias },
    filtros: { tipo, caja, cajaNombre: entrada.filtroCaja ? cajaNombre : null },
    generado: nowUtc(),
    acciones: null,
    nota: null,
    ...entrada.generar(db, r, filtros),
  };
}

/**
 * The filter flags default to false, so the client gets a boolean for every report even where the
 * entry leaves them out.
 */
export const catalogo = (): CatalogoDeInformes => ({
  grupos: Object.entries(GRUPOS).map(([id, titulo]) => ({
    id,
    titulo,
    informes: INFORMES.filter(({ grupo }) => grupo === id).map(
      ({ id, titulo, descripcion, filtroTipo = false, filtroCaja = false }) => ({
        id,
        titulo,
        descripcion,
        filtroTipo,
        filtroCaja,
      }),
    ),
  })),
});

/** Refuses an unknown report first, then a bad type, then bad dates. It needs no base. */
export function leerConsulta(id: string, consulta: FiltrosInforme) {
  const entrada = INFORMES.find((informe) => informe.id === id);
  if (!entrada) throw fallo('Informe no encontrado', 404);
  const tipo = TIPOS_PEDIDO.find((conocido) => conocido === consulta.tipo);
  // Fails only when something was asked for and not recognised; an empty type means no filter. The
  // check also applies to reports that do not filter by type.
  if (consulta.tipo && !tipo) throw fallo('El tipo de pedido no es válido', 400);
  // An empty text counts as absent too. Without dates the report covers today, and with only the
  // first it covers that one day.
  const desde = consulta.desde || hoyYMD();
  // A filter that the report does not offer is dropped rather than refused, so its generator does
  // not see it.
  const filtros: Filtros = {
    tipo: entrada.filtroTipo ? tipo : undefined,
    caja: entrada.filtroCaja && consulta.caja && consulta.caja !== 'todas' ? consulta.caja : undefined,
  };
  return { entrada, r: rango(desde, consulta.hasta || desde), filtros };
}

/**
 * Both days are checked for format first, because the comparisons below work on text: year, month
 * and day with fixed digits sort like dates.
 */
function rango(desde: string, hasta: string): Rango {
  exigirDia(desde);
  exigirDia(hasta);
  if (hasta < desde) throw fallo('La fecha "desde" no puede ser posterior a "hasta"', 400);
  if (contarDias({ desde, hasta }) > MAX_DIAS)
    throw fallo('El periodo es demasiado largo (máximo 10 años)', 400);
  if (hasta === ULTIMO_DIA) throw fallo('Una de las fechas no es válida', 400);
  return rangoDe({ desde, hasta });
}

/** The day after it, where its range would end, cannot be written with four digits. */
const ULTIMO_DIA = '9999-12-31';

function exigirDia(dia: string): void {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(dia)) throw fallo('Las fechas deben tener el formato AAAA-MM-DD', 400);
  // The pattern lets 2025-02-30 through, so the day is turned into a local date and written back;
  // a day that is not in the calendar does not come back the same.
  if (ymdLocal(new Date(`${dia}T00:00`)) !== dia) throw fallo('Una de las fechas no es válida', 400);
}
