// The settings that are this PC's identity before the central server, or its own record with it. They do not come
// back from a copy: its token may have been revoked or replaced since.
import type { Base } from '../../db/sqlite.ts';

const CLAVES_DE_ESTE_EQUIPO = {
  exactas: [
    'instalacion_id',
    'panel_url',
    'voz_token',
    'dispositivos_token',
    'terminales_codigos_master',
    'app_version_vista',
    'master_ultimo_ok',
  ],
  prefijos: ['tunel_', 'slave_', 'master_config_', 'copia_nube', 'gestion_clave_master'],
};

/** As it is stored: a secret stays encrypted. */
export interface FilaDeAjuste {
  clave: string;
  valor: string | null;
  cifrado: number;
}

export const esDeEsteEquipo = ({ clave }: Pick<FilaDeAjuste, 'clave'>): boolean =>
  CLAVES_DE_ESTE_EQUIPO.exactas.includes(clave) ||
  CLAVES_DE_ESTE_EQUIPO.prefijos.some((prefijo) => clave.startsWith(prefijo));

export const ajustesDeEsteEquipo = (db: Base): FilaDeAjuste[] =>
  db.sql.all<FilaDeAjuste>`SELECT clave, valor, cifrado FROM configuracion`.filter(esDeEsteEquipo);

/** A key that this PC lacks disappears from the copy too. */
export function ponerAjustesDeEsteEquipo(copia: Base, propios: FilaDeAjuste[]): void {
  for (const { clave } of ajustesDeEsteEquipo(copia))
    copia.sql.run`DELETE FROM configuracion WHERE clave = ${clave}`;
  for (const { clave, valor, cifrado } of propios)
    copia.sql.run`INSERT INTO configuracion (clave, valor, cifrado, updated_at)
      VALUES (${clave}, ${valor}, ${cifrado}, datetime('now'))`;
}
