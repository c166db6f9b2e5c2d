import { Delete } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { clases } from '../../utils/clases.ts';
import { explicarFalloDePin } from '../../utils/sesion/textosPersonal.ts';
import { Boton } from '../Boton.tsx';
import estilos from './TecladoPin.module.css';

export const LARGO_PIN = 4;

interface PropsDeTecladoPin {
  digitos: string;
  alCambiar(digitos: string): void;
  estado: ReactNode;
  /** The status line tells of something wrong. */
  mal?: boolean;
  bloqueado?: boolean;
  /** With it there is an «Atrás» key beside the 0. */
  alVolver?: () => void;
}

const CIFRAS = ['1', '2', '3', '4', '5', '6', '7', '8', '9'];

/** Four dots, a status line and a keypad. */
export function TecladoPin({ digitos, alCambiar, estado, mal, bloqueado, alVolver }: PropsDeTecladoPin) {
  const tecla = (cifra: string) => (
    <button
      key={cifra}
      type="button"
      className={estilos.tecla}
      disabled={bloqueado}
      onClick={() => digitos.length < LARGO_PIN && alCambiar(digitos + cifra)}
    >
      {cifra}
    </button>
  );
  return (
    <div className={estilos.teclado}>
      <div className={estilos.puntos} role="img" aria-label={`${digitos.length} de ${LARGO_PIN} números`}>
        {Array.from({ length: LARGO_PIN }, (_, n) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the dots are their places.
          <span key={n} className={clases(n < digitos.length && estilos.lleno)} />
        ))}
      </div>
      <p className={clases(estilos.estado, mal && estilos.mal)} role="status">
        {estado}
      </p>
      <div className={estilos.teclas}>
        {CIFRAS.map(tecla)}
        {alVolver ? (
          <Boton className={estilos.mando} onClick={alVolver}>
            Atrás
          </Boton>
        ) : (
          <span />
        )}
        {tecla('0')}
        <button
          type="button"
          className={clases(estilos.tecla, estilos.mando)}
          aria-label="Borrar"
          disabled={bloqueado}
          onClick={() => alCambiar(digitos.slice(0, -1))}
        >
          <Delete aria-hidden />
        </button>
      </div>
    </div>
  );
}

/** A personal PIN being typed: its digits, what the server said of it, and the lock after too many wrong ones. */
export function usarPinPersonal() {
  const [digitos, ponerDigitos] = useState('');
  const [mensaje, ponerMensaje] = useState('');
  const [bloqueo, ponerBloqueo] = useState(0);
  const bloqueado = bloqueo > 0;
  useEffect(() => {
    if (!bloqueado) return;
    const reloj = setInterval(() => ponerBloqueo((segundos) => segundos - 1), 1_000);
    return () => clearInterval(reloj);
  }, [bloqueado]);
  return {
    digitos,
    ponerDigitos,
    bloqueado,
    estado: bloqueado ? `Bloqueado ${bloqueo} s` : mensaje || 'Escribe tu PIN',
    mal: bloqueado || mensaje !== '',
    limpiar() {
      ponerDigitos('');
      ponerMensaje('');
    },
    fallo(error: unknown) {
      const explicado = explicarFalloDePin(error);
      ponerDigitos('');
      ponerMensaje(explicado.mensaje);
      ponerBloqueo(explicado.bloqueo);
    },
  };
}
