import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { Banda } from '../Banda.tsx';

/** Stays above every screen while the copies that a take-over would need keep failing. */
export function AvisoCopiaNube() {
  const { datos, poner } = usarDatos(async () => (await clienteApiDeFondo.getCopiaNube()).avisoCopias);
  usarEvento('copia-nube:estado', ({ avisoCopias }) => poner(() => avisoCopias));
  if (!datos) return null;
  return (
    <Banda tipo="ojo">
      No se están pudiendo enviar las copias de seguridad al servidor (3 intentos seguidos). Revisa la
      conexión a internet de este PC.
    </Banda>
  );
}
