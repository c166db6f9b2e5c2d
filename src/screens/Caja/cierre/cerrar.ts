// The calls that close tills and print their tickets.
import type { CierreCaja, PagosPendientes } from '../../../../comun/tipos/caja.ts';
import type { Repartidor } from '../../../../comun/tipos/reparto.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import type { ClienteApi } from '../../../utils/servidor/clienteApi.ts';
import { informesAlCerrar, leerPreferenciasInformes } from '../informes/preferencias.ts';
import type { Mensaje } from '../textosCaja.ts';
import type { CierreListo } from './cierres.ts';

type Api = Pick<ClienteApi, 'cerrarCaja' | 'imprimirCierreCaja'>;

export interface PendientesDeCierre {
  pendientes: PagosPendientes;
  repartidores: Repartidor[];
}

/** It names the counted period, which somebody else may have closed while the question stood open. */
export const cerrarUna = (api: Api, { periodo, datos }: CierreListo, notas: string): Promise<CierreCaja> =>
  api.cerrarCaja({ ...datos, notas: notas.trim() || undefined, caja: periodo.caja, desde: periodo.desde });

/** Gives why the ticket did not come out; empty when it did, or when none is wanted. */
export async function imprimirAlCerrar(api: Api, { id }: CierreCaja): Promise<string> {
  const preferencias = leerPreferenciasInformes();
  const secciones = informesAlCerrar(preferencias);
  try {
    if (secciones.length) await api.imprimirCierreCaja(id, { secciones, iva: preferencias.iva });
    return '';
  } catch (fallo) {
    return mensajeDeError(fallo);
  }
}

export const nombresDe = (cierres: readonly CierreListo[]): string =>
  cierres.map(({ periodo }) => periodo.cajaNombre).join(', ');

/** One after another, each with its ticket. A close-out that fails stops the rest; a ticket that fails does not. */
export async function cerrarEnOrden(
  api: Api,
  cierres: readonly CierreListo[],
  notas: string,
): Promise<Mensaje> {
  const sinTicket: string[] = [];
  const tickets = () => (sinTicket.length ? ` No se ha podido imprimir: ${sinTicket.join(', ')}.` : '');
  for (const [n, cierre] of cierres.entries()) {
    try {
      const porque = await imprimirAlCerrar(api, await cerrarUna(api, cierre, notas));
      if (porque) sinTicket.push(`${cierre.periodo.cajaNombre} (${porque})`);
    } catch (fallo) {
      const hechas = n > 0 ? `Se han cerrado: ${nombresDe(cierres.slice(0, n))}.${tickets()} ` : '';
      const resto = nombresDe(cierres.slice(n));
      return { ok: false, texto: `${hechas}No se ha cerrado ${resto}: ${mensajeDeError(fallo)}` };
    }
  }
  const titulo = cierres.length === 1 ? 'Caja cerrada' : 'Cajas cerradas';
  return { ok: true, texto: `${titulo}: ${nombresDe(cierres)}.${tickets()}` };
}

/** The money that a close-out would leave out. A lookup that fails stops nothing. */
export async function cargarPendientesCierre(api: ClienteApi): Promise<PendientesDeCierre> {
  const [pendientes, { repartidores }] = await Promise.all([
    api.getPagosPendientes().catch(() => ({ pedidos: [], total: 0 })),
    api.getRepartidores().catch(() => ({ repartidores: [] })),
  ]);
  return { pendientes, repartidores: repartidores.filter(({ a_entregar }) => a_entregar > 0) };
}
