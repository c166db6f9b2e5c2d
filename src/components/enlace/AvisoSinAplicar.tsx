/*
 * Holds back its children while the bridge's configuration reports a change that was not applied,
 * and tells what was kept, where to retry and the reason. The report is read once, on the first
 * render; the button clears only this component's copy of it, and then the children appear.
 */
import { type ReactNode, useState } from 'react';
import { puente } from '../../utils/puente.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import estilos from './TarjetaDeArranque.module.css';
import { TarjetaDeArranque } from './TarjetaDeArranque.tsx';

/**
 * Keyed by sinAplicar.cambio. A new kind of change needs its entry here, or taking titulo from
 * undefined would throw during the render.
 */
const TEXTOS = {
  restauracion: {
    titulo: 'No se ha restaurado la copia',
    datos: 'Tavol sigue con los datos que tenía antes, no con los de la copia.',
    donde: 'Actualizaciones y copias',
  },
  reset: {
    titulo: 'No se ha hecho el reset de fábrica',
    datos: 'No se ha borrado nada: todos los datos siguen en este PC.',
    donde: 'Datos',
  },
};

/** Whoever asked for a restore or a reset takes the restart for its success, so a failure is told before all else. */
export function AvisoSinAplicar({ children }: { children: ReactNode }) {
  const [sinAplicar, ponerSinAplicar] = useState(puente.posConfig?.sinAplicar);
  if (!sinAplicar) return children;
  const { titulo, datos, donde } = TEXTOS[sinAplicar.cambio];
  return (
    <TarjetaDeArranque titulo={titulo}>
      <Banda tipo="mal">{datos}</Banda>
      <p>Puedes volver a intentarlo en Ajustes &gt; {donde}. Si falla otra vez, avisa a soporte.</p>
      <p className={estilos.nota}>Motivo: {sinAplicar.error}</p>
      <Boton tecla tono="lleno" onClick={() => ponerSinAplicar(null)}>
        Entendido
      </Boton>
    </TarjetaDeArranque>
  );
}
