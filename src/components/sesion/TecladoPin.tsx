import { Delete } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useState } from 'react';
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
  /** For a code that may be longer than a PIN: it needs a key that ends it, `aceptar`. */
  largo?: number;
  aceptar?: ReactNode;
}

const CIFRAS = ['1', '2', '3', '4', '5', '6', '7', '8', '9'];

/** A dot for each digit, a status line and a keypad. */
export function TecladoPin(props: PropsDeTecladoPin) {
  const { digitos, alCambiar, estado, mal, bloqueado, alVolver, largo = LARGO_PIN, aceptar } = props;
  const tecla = (cifra: string) => (
    <button
      key={cifra}
      type="button"
      className={estilos.tecla}
      disabled={bloqueado}
      onClick={() => digitos.length < largo && alCambiar(digitos + cifra)}
    >
      {cifra}
    </button>
  );
  const borrar = (
    <button
      type="button"
      className={clases(estilos.tecla, estilos.mando)}
      aria-label="Borrar"
      disabled={bloqueado || (Boolean(aceptar) && !digitos)}
      onClick={() => alCambiar(digitos.slice(0, -1))}
    >
      <Delete aria-hidden />
    </button>
  );
  return (
    <div className={estilos.teclado}>
      <div className={estilos.puntos} role="img" aria-label={`${digitos.length} de ${largo} números`}>
        {Array.from({ length: largo }, (_, n) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: the dots are their places.
            key={n}
            className={clases(n < digitos.length && estilos.lleno, n >= LARGO_PIN && estilos.opcional)}
          />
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
        ) : aceptar ? (
          borrar
        ) : (
          <span />
        )}
        {tecla('0')}
        {aceptar ?? borrar}
      </div>
    </div>
  );
}

/** A personal PIN being typed: its digits, what the server said of it, and the lock after too many wrong ones. */
export function usarPinPersonal(enReposo: ReactNode = 'Escribe tu PIN') {
  const [digitos, ponerDigitos] = useState('');
  const [mensaje, ponerMensaje] = useState('');
  const [bloqueo, ponerBloqueo] = useState(0);
  const bloqueado = bloqueo > 0;
  useEffect(() => {
    if (!bloqueado) return;
    const reloj = setInterval(() => ponerBloqueo((segundos) => segundos - 1), 1_000);
    return () => clearInterval(reloj);
  }, [bloqueado]);
  const callar = useCallback(() => ponerMensaje(''), []);
  return {
    callar,
    digitos,
    ponerDigitos,
    bloqueado,
    estado: bloqueado ? `Bloqueado ${bloqueo} s` : mensaje || enReposo,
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
