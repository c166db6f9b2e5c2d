// How much cash each till holds right now.
import type { CajaFueraDeLista, SaldoCaja } from '../../../comun/tipos/caja.ts';
import type { Base } from '../../db/sqlite.ts';
import { listarCajas, listarEquipos } from '../equipos/equiposService.ts';
import { aperturasPendientes, estadoDeCaja, tuvoActividad } from './periodosCaja.ts';

/**
 * Builds one row for each till that listarCajas gives, worked out afresh on each call from the
 * state of its current period.
 */
export const resumenCajas = (db: Base): SaldoCaja[] =>
  listarCajas(db).map(({ id, nombre, principal, estado: estadoDelEquipo }) => {
    // The till's cash state; the device's own `estado` was renamed above so that the two don't
    // mix, and it is the device's that goes out under that name.
    const estado = estadoDeCaja(db, id);
    const { desde, ultimo, resumen } = estado;
    // `aperturasPorCobro` is a subset of `aperturas`, so the two must not be added up.
    const aperturas = aperturasPendientes(db, estado);
    return {
      caja: id,
      nombre,
      principal,
      estado: estadoDelEquipo,
      desde,
      fondo: estado.fondo,
      ventasEfectivo: resumen.ventasEfectivo,
      ventasTarjeta: resumen.ventasTarjeta,
      pedidos: resumen.pedidosContados,
      entradas: estado.totalEntradas,
      entregas: estado.totalEntregas,
      salidas: estado.totalSalidas,
      efectivoEsperado: estado.efectivoEsperado,
      aperturas: aperturas.length,
      aperturasPorCobro: aperturas.filter(({ origen }) => origen === 'cobro').length,
      ultimoCierre: ultimo ? { id: ultimo.id, hasta: ultimo.hasta, descuadre: ultimo.descuadre } : null,
    };
  });

/** Tills that nobody sees any more and that still hold money nobody closed. */
export function cajasFueraDeListaSinCerrar(db: Base): CajaFueraDeLista[] {
  // Shuts out the tills that resumenCajas already shows, so no till turns up in both results.
  const listadas = new Set(listarCajas(db).map(({ id }) => id));
  // The listed ones drop out first, so the state is worked out only for the rest. A revoked device
  // gives 'baja', one in another state 'sin_caja'.
  return listarEquipos(db)
    .filter(({ id }) => !listadas.has(id))
    .map((equipo) => ({ equipo, estado: estadoDeCaja(db, equipo.id) }))
    .filter(({ estado }) => tuvoActividad(estado))
    .map(({ equipo, estado }) => ({
      caja: equipo.id,
      nombre: equipo.nombre,
      motivo: equipo.estado === 'revocado' ? 'baja' : 'sin_caja',
      efectivoEsperado: estado.efectivoEsperado,
    }));
}
