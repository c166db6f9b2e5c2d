import { useEffect, useRef, useState } from 'react';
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
  /** What is typed in fields that have a button of their own, and not yet sent. */
  escritos: Set<Escrito>;
  /** Sends that; false when some of it is not valid, which is said. */
  guardarEscritos(para?: 'cobrar'): Promise<boolean>;
  /** Cents that it adds to the bill. */
  importeEscrito(): number;
}

interface Escrito {
  /** Says nothing to whoever charges the order. */
  sobraAlCobrar?: boolean;
  /** Cents that it adds to the bill. */
  importe?: number;
  enviar(): Promise<boolean>;
}

/** The dialog's calls, one after another: a note that is saved on leaving its field waits its turn and is never dropped. */
export function usarCambios(onCambiado: (pedido: PedidoListado) => void): Cambios {
  const [enMarcha, ponerEnMarcha] = useState(0);
  const [error, ponerError] = useState('');
  const ultimo = useRef<Promise<boolean> | null>(null);
  const [escritos] = useState(() => new Set<Escrito>());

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
    escritos,
    async guardarEscritos(para) {
      for (const { enviar, sobraAlCobrar } of [...escritos]) {
        if (!(para && sobraAlCobrar) && !(await enviar())) return false;
      }
      return true;
    },
    importeEscrito: () => [...escritos].reduce((suma, { importe = 0 }) => suma + importe, 0),
  };
}

/**
 * For a field with a button of its own: the dialog's larger buttons take along what is typed there. `texto` is empty
 * when there is nothing to send. Gives what the field's own button calls: the same text never goes out twice.
 */
export function usarEscrito(
  { escritos }: Cambios,
  texto: string,
  { enviar, ...resto }: Escrito,
): () => Promise<boolean> {
  const enviado = useRef<Promise<boolean> | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text is another thing to send.
  useEffect(() => {
    enviado.current = null;
  }, [texto]);
  async function enviarUnaVez(): Promise<boolean> {
    enviado.current ??= enviar();
    const bien = await enviado.current;
    if (!bien) enviado.current = null;
    return bien;
  }
  useEffect(() => {
    if (!texto) return;
    const escrito: Escrito = { ...resto, enviar: enviarUnaVez };
    escritos.add(escrito);
    return () => void escritos.delete(escrito);
  });
  return enviarUnaVez;
}

/** What every block of the dialog is given. */
export interface PropsDeBloque {
  pedido: PedidoListado;
  cambios: Cambios;
}
