// The pairing form's searches and checks. They overlap freely, and only the latest one counts.
import { PUERTO_POR_DEFECTO } from '../../../../comun/direccionDeRed.ts';
import type { BusquedaPrincipales, PosConfig } from '../../../../comun/tipos/puente.ts';
import { crearAlmacen } from '../../../utils/almacen.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import { LARGO_CODIGO, limpiarCodigo } from '../codigoTerminal.ts';
import {
  type Direccion,
  type Fila,
  type Principal,
  principalAMano,
  respuestaDe,
  resumenComprobacion,
} from './altaTerminalEnRed.ts';

export interface EstadoDelFormulario {
  codigo: string;
  buscando: boolean;
  /** It is null until the first search has ended. */
  lista: BusquedaPrincipales | null;
  /**
   * A row whose r is null is still waiting for its answer; empezar throws such rows away and keeps
   * the answered ones.
   */
  filas: Fila[];
  elegido: Principal | undefined;
  aMano: boolean;
  direccion: Direccion;
  filaAMano: Fila | null;
  error: string;
}

export type FormularioDeAlta = ReturnType<typeof crearFormularioDeAlta>;

export function crearFormularioDeAlta(
  posConfig: Pick<PosConfig, 'buscarPrincipales' | 'comprobarCodigoTerminal'>,
) {
  const almacen = crearAlmacen<EstadoDelFormulario>({
    ...{ codigo: '', buscando: false, lista: null, filas: [], elegido: undefined, error: '' },
    ...{ aMano: false, direccion: { ip: '', puerto: String(PUERTO_POR_DEFECTO) }, filaAMano: null },
  });
  const poner = (cambios: Partial<EstadoDelFormulario>) =>
    almacen.poner((antes) => ({ ...antes, ...cambios }));
  let generacion = 0;

  /** Whatever was waiting for an answer is dropped. It gives a test for still being the latest. */
  function empezar(cambios: Partial<EstadoDelFormulario>): () => boolean {
    // Each start takes the next number, and the returned test compares it with the counter. If a
    // search takes 4 and the code is then edited, the counter moves to 5 and the search's test
    // turns false, so its late answer is not written.
    const mia = ++generacion;
    const { filas, filaAMano } = almacen.leer();
    const contestadas = { filas: filas.filter(({ r }) => r), filaAMano: filaAMano?.r ? filaAMano : null };
    // The caller's changes are spread last so that they win over the resets: a search sets
    // buscando back to true and empties the rows that would otherwise be kept.
    poner({ buscando: false, error: '', ...contestadas, ...cambios });
    return () => mia === generacion;
  }

  async function buscarYComprobar(): Promise<void> {
    const vigente = empezar({ buscando: true, filas: [], elegido: undefined });
    // A search that fails counts as one that found nothing, so it ends in the switch to manual
    // entry below, with no error text.
    const lista = await posConfig.buscarPrincipales().catch(() => ({ principales: [], ignorados: 0 }));
    if (!vigente()) return;
    // With an incomplete code the principals found are still stored in lista, but none is asked
    // about the code and no rows appear.
    const preguntados = completo(almacen.leer()) ? lista.principales : [];
    poner({ buscando: false, lista, filas: preguntados.map((principal) => ({ principal, r: null })) });
    if (!lista.principales.length) return poner({ aMano: true });
    // The rows were shown unanswered first and are replaced together once the slowest answer is
    // in. Promise.all cannot reject here, because comprobar turns a failure into a row.
    const filas = await Promise.all(preguntados.map(comprobar));
    if (vigente()) poner({ filas, elegido: resumenComprobacion(filas).elegido });
  }

  async function comprobarEnIpManual(): Promise<void> {
    const principal = principalAMano(almacen.leer().direccion);
    if ('error' in principal) return poner({ error: principal.error });
    const espera = { principal, r: null };
    // Starting here also ends a search under way, whose test then fails.
    empezar({ filaAMano: espera });
    const fila = await comprobar(principal);
    // The waiting row itself serves as the test. A later start drops it or puts another in its
    // place, and the identity no longer matches.
    if (almacen.leer().filaAMano === espera) poner({ filaAMano: fila });
  }

  async function comprobar(principal: Principal): Promise<Fila> {
    const { ip, puerto } = principal;
    try {
      return {
        principal,
        r: await posConfig.comprobarCodigoTerminal({ ip, puerto, codigo: almacen.leer().codigo }),
      };
    } catch (error) {
      return { principal, r: { ok: false, codigo: 'ERROR', error: mensajeDeError(error) } };
    }
  }

  return {
    almacen,
    poner,
    buscarYComprobar,
    comprobarEnIpManual,
    async escribirCodigo(texto: string): Promise<void> {
      const codigo = limpiarCodigo(texto).slice(0, LARGO_CODIGO);
      // Text that cleans up to the code already held must not start anything, or it would discard
      // answers that are still good.
      if (codigo === almacen.leer().codigo) return;
      empezar({ codigo, filas: [], filaAMano: null, elegido: undefined });
      if (completo({ codigo })) await buscarYComprobar();
    },
  };
}

export const completo = ({ codigo }: { codigo: string }): boolean => codigo.length === LARGO_CODIGO;

/**
 * Manual mode uses at most one row, the one for the typed address, and leaves the found rows out.
 */
export const filasEnUso = ({ aMano, filaAMano, filas }: EstadoDelFormulario): Fila[] =>
  aMano ? (filaAMano ? [filaAMano] : []) : filas;

/** The principal to pair with: the chosen one, once it has recognised the code. */
export function destinoDelAlta(estado: EstadoDelFormulario): Principal | undefined {
  // In manual mode the target comes from the checked row, not from the address fields, so edits to
  // the address that have not been checked do not change it.
  const destino = estado.aMano ? estado.filaAMano?.principal : estado.elegido;
  return !estado.buscando && respuestaDe(filasEnUso(estado), destino)?.ok ? destino : undefined;
}
