/*
 * Supplies the frame shared by the start-up screens and two pieces to put inside it: the list of
 * the two steps and a waiting line with a spinner. The states of the steps come from the verdict,
 * and one table turns each into an icon with a spoken name.
 */
import { Circle, CircleCheck, CircleX, LoaderCircle, SkipForward } from 'lucide-react';
import type { ReactNode } from 'react';
import { Marca } from '../marco/Marca.tsx';
import type { EstadoDePaso, Veredicto } from './decidirArranque.ts';
import estilos from './TarjetaDeArranque.module.css';

/**
 * Thanks to as const each entry is a fixed pair, so Paso can take it apart into a component and a
 * string; a plain array would give a mixture of both for either.
 */
const ESTADOS = {
  en_curso: [LoaderCircle, 'en curso'],
  hecho: [CircleCheck, 'hecho'],
  error: [CircleX, 'ha fallado'],
  omitido: [SkipForward, 'omitido'],
  pendiente: [Circle, 'pendiente'],
} as const;

/** The whole screen while the program is not open yet. */
export function TarjetaDeArranque({ titulo, children }: { titulo: string; children: ReactNode }) {
  return (
    <div className={estilos.puerta}>
      <div role="status" className={estilos.tarjeta}>
        <Marca />
        <h1>{titulo}</h1>
        {children}
      </div>
    </div>
  );
}

export function PasosDeArranque({ paso1, paso2 }: Pick<Veredicto, 'paso1' | 'paso2'>) {
  return (
    <ol className={estilos.pasos}>
      <Paso estado={paso1}>1. Conexión con el servidor</Paso>
      <Paso estado={paso2}>2. Actualizaciones</Paso>
    </ol>
  );
}

/**
 * The words of a step are the same in every state, so the icon's label is what tells a screen
 * reader how it stands.
 */
function Paso({ estado, children }: { estado: EstadoDePaso; children: string }) {
  const [Icono, nombre] = ESTADOS[estado];
  return (
    <li data-estado={estado}>
      <Icono role="img" aria-label={nombre} className={estado === 'en_curso' ? 'gira' : undefined} />
      {children}
    </li>
  );
}

export function Esperando({ children }: { children: string }) {
  return (
    <p className={estilos.esperando}>
      <LoaderCircle className="gira" aria-hidden />
      {children}
    </p>
  );
}
