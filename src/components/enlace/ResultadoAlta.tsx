/*
 * Lists the steps of an enrolment with an icon for the state of each and, once the operation has
 * ended, adds a banner with the success or the failure. It only draws the operation it is given,
 * so progress shows when the caller passes a newer one.
 */
import { Circle, CircleCheck, CircleX, LoaderCircle } from 'lucide-react';
import type { OperacionAlta } from '../../../comun/tipos/tunel.ts';
import { Banda } from '../Banda.tsx';
import estilos from './Alta.module.css';
import { conSigueConectado, type EnlaceActual, mensajeFalloOperacion, tituloPaso } from './conexionTextos.ts';

const ICONOS = {
  ok: <CircleCheck aria-label="Hecho" />,
  en_curso: <LoaderCircle className="gira" aria-label="En curso" />,
  error: <CircleX aria-label="Ha fallado" />,
  pendiente: <Circle aria-label="Pendiente" />,
};

/** The steps of an enrolment and, at its end, how it went. */
export function ResultadoAlta({
  operacion,
  estadoActual,
}: {
  operacion: OperacionAlta;
  estadoActual?: EnlaceActual;
}) {
  // The current link is passed on to the failure text only when revertido is set; without it,
  // conSigueConectado gets undefined and has no restored connection to speak of.
  const { pasos, terminado, ok, revertido } = operacion;
  return (
    <>
      <ol className={estilos.pasos}>
        {pasos.map((paso) => (
          <li key={paso.id} data-estado={paso.estado}>
            {ICONOS[paso.estado]}
            {tituloPaso(paso)}
          </li>
        ))}
      </ol>
      {terminado && (
        <Banda tipo={ok ? 'bien' : 'mal'}>
          {ok
            ? 'Listo: este equipo ya está conectado al panel.'
            : conSigueConectado(mensajeFalloOperacion(operacion), revertido ? estadoActual : undefined)}
        </Banda>
      )}
    </>
  );
}
