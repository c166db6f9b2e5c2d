import type { AvisoDeCopias } from '../../../comun/tipos/copias.ts';
import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { Banda } from '../Banda.tsx';

/** Stays above every screen while the folder of the daily copies takes none: it may be on a stick that is gone. */
export function AvisoCopias() {
  const aviso = usarDatos(() => clienteApiDeFondo.getAvisoDeCopias(), { ambitos: ['config'] }).datos?.aviso;
  if (!aviso) return null;
  return (
    <Banda tipo="ojo">
      Hace más de un día que no se guardan copias de seguridad en «{aviso.carpeta}». {queHacer(aviso)}
    </Banda>
  );
}

const MOTIVO = 'El motivo está en Ajustes > Actualizaciones y copias.';

function queHacer({ reserva }: AvisoDeCopias): string {
  if (!reserva) return MOTIVO;
  // What ails both may be the disk or the base, and no other unit helps.
  if (!reserva.seGuarda) return `Tampoco se puede en «${reserva.carpeta}». ${MOTIVO}`;
  return `Conecta esa unidad o cambia la carpeta en Ajustes. Mientras, se guarda una al día en «${reserva.carpeta}».`;
}
