import { useRef, useState } from 'react';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import type { Ejecutar } from '../../../utils/usarAccion.ts';

interface Cambios {
  ocupado: boolean;
  error: string;
  ponerError(texto: string): void;
  ejecutar: Ejecutar;
  /** Runs a call that answers the changed order, and hands that to the opener. */
  cambiar(llamada: () => Promise<PedidoListado>): Promise<boolean>;
  /** As `cambiar`, for a field that saves on being left: the button that the finger is on stays open meanwhile. */
  guardarAlSalir(llamada: () => Promise<PedidoListado>): Promise<boolean>;
  /** Waits for what is on its way; false when the last of it has failed. */
  terminar(): Promise<boolean>;
}

/** The dialog's calls, one after another: a note that is saved on leaving its field waits its turn and is never dropped. */
export function usarCambios(onCambiado: (pedido: PedidoListado) => void): Cambios {
  const [enMarcha, ponerEnMarcha] = useState(0);
  const [error, ponerError] = useState('');
  const ultimo = useRef<Promise<boolean> | null>(null);

  const ponerEnCola: Ejecutar = (trabajo) => {
    ponerError('');
    const turno: Promise<boolean> = Promise.resolve(ultimo.current)
      .then(trabajo)
      .then(
        () => true,
        (fallo) => {
          ponerError(mensajeDeError(fallo));
          return false;
        },
      )
      .finally(() => {
        if (ultimo.current === turno) ultimo.current = null;
      });
    ultimo.current = turno;
    return turno;
  };
  const ejecutar: Ejecutar = (trabajo) => {
    ponerEnMarcha((antes) => antes + 1);
    return ponerEnCola(trabajo).finally(() => ponerEnMarcha((antes) => antes - 1));
  };
  const conPedido = (llamada: () => Promise<PedidoListado>) => async () => onCambiado(await llamada());

  return {
    ocupado: enMarcha > 0,
    error,
    ponerError,
    ejecutar,
    cambiar: (llamada) => ejecutar(conPedido(llamada)),
    guardarAlSalir: (llamada) => ponerEnCola(conPedido(llamada)),
    terminar: () => ultimo.current ?? Promise.resolve(true),
  };
}

/** What every block of the dialog is given. */
export interface PropsDeBloque {
  pedido: PedidoListado;
  cambios: Cambios;
}
