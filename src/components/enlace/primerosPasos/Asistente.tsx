/*
 * Walks through the first-run steps one at a time, keeping only the index of the current one. Each
 * body receives a paso object with its texts, its position and the two ways out: seguir moves on,
 * or ends the wizard at the last step, and saltar ends it from anywhere.
 */
import { useState } from 'react';
import { PasoImpresora } from './PasoImpresora.tsx';
import { PasoLocal } from './PasoLocal.tsx';
import { PasoPin } from './PasoPin.tsx';
import { PasoRed } from './PasoRed.tsx';

const PASOS_PRIMEROS = [
  { Cuerpo: PasoLocal, titulo: 'Datos del local', ayuda: 'Salen en los tickets y en las facturas.' },
  {
    Cuerpo: PasoImpresora,
    titulo: 'Impresora de tickets',
    ayuda: 'La impresora principal. Las de cocina vienen desactivadas: se activan en Ajustes > Impresoras.',
  },
  { Cuerpo: PasoPin, titulo: 'PIN de supervisor', ayuda: '4 cifras. Se pide para las acciones delicadas.' },
  {
    Cuerpo: PasoRed,
    titulo: 'Red local',
    ayuda: 'Para que los terminales y los móviles del local puedan conectar con este PC.',
  },
] as const;

export function Asistente({ alTerminar }: { alTerminar(): Promise<void> }) {
  const [indice, ponerIndice] = useState(0);
  const { Cuerpo, titulo, ayuda } = PASOS_PRIMEROS[indice] ?? PASOS_PRIMEROS[0];
  const [numero, de] = [indice + 1, PASOS_PRIMEROS.length];
  // numero counts from 1, so it is also the index of the next step: at index 1 it is 2, which
  // opens the third body. At 4 of 4 alTerminar runs instead.
  const seguir = numero === de ? alTerminar : async () => ponerIndice(numero);
  return <Cuerpo paso={{ titulo, ayuda, numero, de, seguir, saltar: alTerminar }} />;
}
