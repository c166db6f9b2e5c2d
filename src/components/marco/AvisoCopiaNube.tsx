import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { Banda } from '../Banda.tsx';

/** Stays above every screen while the copies that a take-over would need keep failing, or have grown too large. */
export function AvisoCopiaNube() {
  const { datos, poner } = usarDatos(() => clienteApiDeFondo.getCopiaNube());
  usarEvento('copia-nube:estado', (estado) => poner(() => estado));
  const texto = datos?.noCabe ? NO_CABE : datos?.avisoCopias && SIN_CONEXION;
  return texto ? <Banda tipo="ojo">{texto}</Banda> : null;
}

const NO_CABE =
  'La copia de seguridad ya no cabe en el servidor. Las de este PC se siguen haciendo: avisa a soporte.';
const SIN_CONEXION =
  'No se están pudiendo enviar las copias de seguridad al servidor (3 intentos seguidos). Revisa la conexión a internet de este PC.';
