// What the handover keeps in the device settings. The permit and the pending code are never written in the clear.
import { leerPermiso, type Permiso } from '../../server/services/red/relevo/permisos.ts';
import type { Guardado } from '../../server/services/red/relevo/relevoTerminal.ts';
import type { RelevoPendiente } from '../../server/services/red/relevo/solicitud.ts';
import type { Contexto } from '../partes.ts';

export interface TomaPendiente extends RelevoPendiente {
  /** When it began, in milliseconds since the epoch. */
  en: number;
  /** This PC is enrolled already. */
  activado?: boolean;
  /** How many starts have failed to finish it. */
  fallos?: number;
}

export type AlmacenDeRelevo = ReturnType<typeof crearAlmacenDeRelevo>;

export function crearAlmacenDeRelevo({ ajustes, cascaron: { cifrado } }: Contexto) {
  const cifrar = (valor: object): string => cifrado.cifrar(JSON.stringify(valor)).toString('base64');

  /** Another user or machine reads nothing. */
  function descifrar<T>(guardado: string | undefined): T | null {
    try {
      return guardado ? JSON.parse(cifrado.descifrar(Buffer.from(guardado, 'base64'))) : null;
    } catch {
      return null;
    }
  }

  // Every greeting brings these two again: only a change is worth a write to the disk.
  const permiso: Guardado<Permiso> = {
    leer: () => leerPermiso(descifrar(ajustes.leer().relevo_permiso)),
    guardar(nuevo) {
      if (JSON.stringify(nuevo) !== JSON.stringify(permiso.leer()))
        ajustes.guardar({ relevo_permiso: nuevo ? cifrar(nuevo) : undefined });
    },
  };
  const slaveIdPrincipal: Guardado<string> = {
    leer: () => ajustes.leer().relevo_slave_id_principal ?? null,
    guardar(nuevo) {
      if (nuevo !== slaveIdPrincipal.leer())
        ajustes.guardar({ relevo_slave_id_principal: nuevo ?? undefined });
    },
  };
  const pendiente: Guardado<TomaPendiente> = {
    leer: () => descifrar(ajustes.leer().relevo_pendiente),
    guardar: (nuevo) => ajustes.guardar({ relevo_pendiente: nuevo ? cifrar(nuevo) : undefined }),
  };

  /** It is one write: a power cut leaves a terminal, or a principal that knows what it has to finish. */
  const pasarAPrincipal = (toma: TomaPendiente): void =>
    ajustes.guardar({
      modo: 'servidor',
      relevo_pendiente: cifrar(toma),
      principal_anterior: ajustes.leer().ip_servidor,
      ...{
        terminal_token: undefined,
        terminal_secreto: undefined,
        ip_servidor: undefined,
        principal_nombre: undefined,
      },
    });

  return { permiso, slaveIdPrincipal, pendiente, pasarAPrincipal };
}
