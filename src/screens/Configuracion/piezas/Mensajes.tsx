import { Banda } from '../../../components/Banda.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { traerALaVista } from '../../../utils/traerALaVista.ts';
import type { Guardado } from './usarGuardado.ts';

/** How the last action went. */
export function Mensajes({ de }: { de: Guardado }) {
  if (!de.error && !de.hecho) return null;
  return (
    <Banda
      // A failure told below the edge of the screen would pass for a success.
      ref={de.error ? traerALaVista : undefined}
      tipo={de.error ? 'mal' : 'bien'}
      alCerrar={() => de.ponerError('')}
    >
      {de.error || de.hecho}
    </Banda>
  );
}

/** Stands in for data of `usarDatos` that have not come. A reload that fails says nothing: the shown data stay. */
export function Carga({ de }: { de: { datos: unknown; error: string; cargando: boolean } }) {
  if (de.datos !== undefined) return null;
  if (de.error) return <Banda tipo="mal">{de.error}</Banda>;
  return de.cargando ? <Vacio cargando>Cargando…</Vacio> : null;
}
