// Which deliveries the list shows. What is typed stays a text; one that cannot be read sets no bound.
import { centimosDeTexto } from '../../../comun/dinero.ts';
import type { FilaDeReparto as Reparto } from '../../../comun/tipos/pedido.ts';
import { horaDeServidor } from '../../utils/fechas.ts';
import { estadoReparto, minutosFuera, repartidorDe } from './resumenRepartos.ts';

/** The empty name is a choice of its own: the orders without a driver. */
export const TODOS = '__todos__';

/** Those behind «Más». */
const DE_MAS = {
  propina: '',
  origen: '',
  importeMin: '',
  importeMax: '',
  fueraMin: '',
  horaDesde: '',
  horaHasta: '',
};

export const FILTROS_REPARTOS_VACIOS = { repartidor: TODOS, estado: '', pago: '', ...DE_MAS };

export type Filtros = typeof FILTROS_REPARTOS_VACIOS;

export function contarFiltrosRepartos(filtros: Filtros): { todos: number; deMas: number } {
  const enUso = (Object.keys(filtros) as (keyof Filtros)[]).filter(
    (clave) => filtros[clave] !== FILTROS_REPARTOS_VACIOS[clave],
  );
  return { todos: enUso.length, deMas: enUso.filter((clave) => clave in DE_MAS).length };
}

export function filtrarRepartos(repartos: readonly Reparto[], filtros: Filtros): Reparto[] {
  const { repartidor, estado, pago, propina, origen, fueraMin } = filtros;
  const minimo = centimosDeTexto(filtros.importeMin) ?? Number.NEGATIVE_INFINITY;
  const maximo = centimosDeTexto(filtros.importeMax) ?? Number.POSITIVE_INFINITY;
  return repartos.filter(
    (reparto) =>
      (repartidor === TODOS || repartidor === repartidorDe(reparto)) &&
      (!estado || estado === estadoReparto(reparto)) &&
      (!pago || pago === reparto.forma_cobro) &&
      (!propina || (propina === 'con') === reparto.propina > 0) &&
      (!origen || origen === reparto.origen) &&
      reparto.total >= minimo &&
      reparto.total <= maximo &&
      (!fueraMin || (minutosFuera(reparto) ?? -1) >= Number(fueraMin)) &&
      entraEnHoras(reparto, filtros),
  );
}

/** Hours are "HH:MM". A window that ends before it begins runs across midnight. */
function entraEnHoras({ created_at }: Reparto, { horaDesde, horaHasta }: Filtros): boolean {
  if (!horaDesde && !horaHasta) return true;
  const [desde, hasta, hora] = [horaDesde || '00:00', horaHasta || '23:59', horaDeServidor(created_at)];
  return desde <= hasta ? desde <= hora && hora <= hasta : hora >= desde || hora <= hasta;
}
