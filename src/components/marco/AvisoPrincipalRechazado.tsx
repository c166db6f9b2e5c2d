/*
 * Warns with a band while the principal is open in spite of being refused. The state is read once
 * through usarDatos and then replaced by each event, so the band comes and goes without another
 * request. The button to the connection appears only for those allowed on the settings screen.
 */
import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { usarPermisoDePantalla } from '../../utils/sesion/almacenSesion.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';

/** Stays above the staff's screens while the central server refuses a principal that goes on selling. */
export function AvisoPrincipalRechazado({ irALaConexion }: { irALaConexion(): void }) {
  const puedeAjustar = usarPermisoDePantalla('ajustes');
  const { datos, poner } = usarDatos(
    async () => (await clienteApiDeFondo.getArranqueMaster()).abiertoPeseAlRechazo,
  );
  // Only the flag is taken from the event, the same shape the first read stores.
  usarEvento('arranque:master', ({ abiertoPeseAlRechazo }) => poner(() => abiertoPeseAlRechazo));
  if (!datos) return null;
  return (
    <Banda tipo="ojo" acciones={puedeAjustar && <Boton onClick={irALaConexion}>Ver la conexión</Boton>}>
      El servidor ya no reconoce a este PC principal: puede que otro haya ocupado su lugar. Puedes seguir
      vendiendo, pero avisa hoy mismo al administrador.
    </Banda>
  );
}
