// What this PC keeps for itself, outside the base: `device-settings.json`.
import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, writeSync } from 'node:fs';
import { dirname } from 'node:path';
import { renombrarYa } from '../server/utils/disco.ts';

export interface AjustesLocales {
  /** `servidor` or `cliente`; anything else counts as no role. */
  modo?: string;
  puerto?: number;
  ip_servidor?: string;
  principal_nombre?: string;
  canal?: string;
  terminal_token?: string;
  terminal_token_cifrado?: boolean;
  /** Encrypted: what its principal proves itself with. */
  terminal_secreto?: string;
  /** Where the LAN search looks first. */
  principal_anterior?: string;
  /** This one and the next are encrypted JSON. */
  relevo_permiso?: string;
  relevo_pendiente?: string;
  /** The last step of a take-over, left for the start that finds the restored base. */
  relevo_limpiar?: { terminal_id: string; con_copia?: boolean };
  relevo_slave_id_principal?: string;
  actualizacion_credenciales?: string;
  version_fijada?: string;
  version_fijada_antes?: string;
  pantalla_cliente_ventana?: string;
  pantalla_cliente_monitor?: string;
}

export interface Ajustes {
  leer(): Readonly<AjustesLocales>;
  /** All the changes or none; `undefined` deletes a key. */
  guardar(cambios: { [K in keyof AjustesLocales]: AjustesLocales[K] | undefined }): void;
}

export function abrirAjustes(fichero: string): Ajustes {
  let ajustes = leerFichero(fichero);
  return {
    leer: () => ajustes,
    guardar(cambios) {
      const nuevos = JSON.parse(JSON.stringify({ ...ajustes, ...cambios })) as AjustesLocales;
      escribirEntero(fichero, JSON.stringify(nuevos, null, 2));
      ajustes = nuevos;
    },
  };
}

function leerFichero(fichero: string): AjustesLocales {
  let texto: string;
  try {
    texto = readFileSync(fichero, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return {};
    throw error;
  }
  try {
    return JSON.parse(texto);
  } catch {
    // Going on without them could turn a terminal into a second principal.
    throw new Error(`Los ajustes de este equipo están dañados: corrige o borra el archivo ${fichero}.`);
  }
}

/** A power cut leaves the old file or the new one, never half of it. */
function escribirEntero(fichero: string, texto: string): void {
  mkdirSync(dirname(fichero), { recursive: true });
  const nuevo = openSync(`${fichero}.nuevo`, 'w', 0o600);
  writeSync(nuevo, texto);
  fsyncSync(nuevo);
  closeSync(nuevo);
  renombrarYa(`${fichero}.nuevo`, fichero);
}
