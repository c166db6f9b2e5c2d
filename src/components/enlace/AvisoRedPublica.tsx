import type { EstadoCortafuegos } from '../../../comun/tipos/red.ts';
import { Banda } from '../Banda.tsx';

/** The firewall rule lets nobody in on a network that Windows takes for a public one. */
export function AvisoRedPublica({ redes }: Pick<EstadoCortafuegos, 'redes'>) {
  const publicas = redes.filter(({ categoria }) => /public/i.test(categoria));
  if (!publicas.length) return null;
  return (
    <Banda tipo="ojo">
      Windows considera «pública» la red {publicas.map(({ nombre }) => nombre).join(', ')}: ahí no se abre
      nada. Cámbiala a «privada» en Configuración de Windows &gt; Red e Internet.
    </Banda>
  );
}
