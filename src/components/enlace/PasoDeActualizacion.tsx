/*
 * Draws one snapshot of the update: its message and error, a progress bar while it downloads, the
 * versions, and a warning not to close the program while estaActualizando holds. It keeps no
 * state, so the caller moves it on by passing a newer snapshot.
 */
import { CircleCheck, Download, TriangleAlert } from 'lucide-react';
import type { EstadoActualizacionTerminal } from '../../../comun/tipos/puente.ts';
import { Banda } from '../Banda.tsx';
import { Progreso } from '../Progreso.tsx';
import { estaActualizando } from './decidirArranque.ts';
import estilos from './TarjetaDeArranque.module.css';

/** What the start-up card says of the update. */
export function PasoDeActualizacion({ estado }: { estado: EstadoActualizacionTerminal }) {
  const { fase, mensaje, progreso, versionActual, versionNueva, error } = estado;
  // Phases other than al_dia and omitida share the download icon, so a phase added later gets it
  // too unless it is named here.
  const Icono = fase === 'al_dia' ? CircleCheck : fase === 'omitida' ? TriangleAlert : Download;
  return (
    <>
      <div>
        <p className={estilos.esperando}>
          <Icono aria-hidden />
          {mensaje || 'Comprobando si hay actualizaciones…'}
        </p>
        {error && <p className={estilos.nota}>{error}</p>}
      </div>
      {fase === 'descargando' && <Progreso valor={progreso} />}
      <p>
        Versión instalada: <b>{versionActual}</b>
        {versionNueva && (
          <>
            {' '}
            · Nueva versión: <b>{versionNueva}</b>
          </>
        )}
      </p>
      {estaActualizando(estado) && (
        <Banda tipo="nota">No cierres la aplicación: se reiniciará sola al terminar.</Banda>
      )}
    </>
  );
}
