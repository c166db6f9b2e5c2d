import { avisar } from '../../../utils/avisos.ts';
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';

/** On the principal. It also listens while nobody is logged in: the notice then waits for whoever comes first. */
export function AvisoDeRedCerrada() {
  usarEvento('red:cerrada', ({ terminal }) =>
    avisar(
      'error',
      `«${terminal}» ya es un terminal. Desde ahora los móviles y tablets no entran sin token: en Ajustes > Conexiones > Red local pulsa «Activar token» y escríbelo en cada uno.`,
      0,
    ),
  );
  return null;
}
