// A principal changes version through its server; a terminal through its own bridge.
import type {
  EstadoCambioVersion,
  ListaDeVersiones,
  PosVersiones,
  RespuestaVersiones,
} from '../../../comun/tipos/puente.ts';
import { puente } from '../../utils/puente.ts';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { conectarSocket } from '../../utils/servidor/conectarSocket.ts';

/**
 * The contract that both routes meet. desfijar resolves to a fresh list, so the caller can replace
 * its own directly, and alCambiar returns the function that ends the subscription.
 */
export interface CambioDeVersion {
  listar(): Promise<ListaDeVersiones>;
  instalar(version: string): Promise<unknown>;
  desfijar(): Promise<ListaDeVersiones>;
  estado(): Promise<EstadoCambioVersion>;
  alCambiar(oyente: (estado: EstadoCambioVersion) => void): () => void;
}

const porElServidor: CambioDeVersion = {
  listar: () => clienteApi.getVersiones(),
  instalar: (version) => clienteApi.instalarVersion(version),
  // The list is requested only after the release has succeeded, so it shows the new pinning.
  desfijar: () => clienteApi.desfijarVersion().then(() => clienteApi.getVersiones()),
  estado: () => clienteApi.getEstadoVersiones(),
  alCambiar(oyente) {
    const socket = conectarSocket().on('version:progreso', oyente);
    // Removes just this listener, which must be the same function given to on; the socket itself
    // stays open.
    return () => void socket.off('version:progreso', oyente);
  },
};

/**
 * The spread comes first so that the three wrapped calls replace the originals, while estado and
 * alCambiar pass through unchanged.
 */
const porElPuente = (pos: PosVersiones): CambioDeVersion => ({
  ...pos,
  listar: () => pos.listar().then(exigirOk),
  instalar: (version) => pos.instalar(version).then(exigirOk),
  desfijar: () => pos.desfijar().then(exigirOk),
});

/**
 * The bridge reports failure as a value with ok false. Throwing makes it a rejection, as callers
 * expect from either route.
 */
function exigirOk<T>(respuesta: RespuestaVersiones<T>): T {
  if (!respuesta.ok) throw new Error(respuesta.error || 'No se ha podido completar la operación.');
  return respuesta;
}

/**
 * Decided once, when the module loads. It is undefined on a terminal whose bridge has no
 * posVersiones, and the page then leaves out the whole block.
 */
export const cambioDeVersion: CambioDeVersion | undefined = esModoTerminal()
  ? puente.posVersiones && porElPuente(puente.posVersiones)
  : porElServidor;
