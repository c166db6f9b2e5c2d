// The settings that are this PC's identity before the central server, or its own record with it. They do not come
// back from a copy: its token may have been revoked or replaced since.
import type { Base } from '../../db/sqlite.ts';
import { CLAVE_TOKEN } from '../equipos/origenPeticion.ts';

const CLAVES_DE_ESTE_EQUIPO = {
  exactas: [
    'instalacion_id',
    'panel_url',
    'voz_token',
    CLAVE_TOKEN,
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
  updated_at: string;
}

export const esDeEsteEquipo = ({ clave }: Pick<FilaDeAjuste, 'clave'>): boolean =>
  CLAVES_DE_ESTE_EQUIPO.exactas.includes(clave) ||
  CLAVES_DE_ESTE_EQUIPO.prefijos.some((prefijo) => clave.startsWith(prefijo));

export const ajustesDeEsteEquipo = (db: Base): FilaDeAjuste[] =>
  db.sql.all<FilaDeAjuste>`SELECT clave, valor, cifrado, updated_at FROM configuracion`.filter(
    esDeEsteEquipo,
  );

/** A key that this PC lacks disappears from the copy too, but for the one that keeps strangers out. */
export function ponerAjustesDeEsteEquipo(copia: Base, propios: FilaDeAjuste[]): void {
  for (const { clave } of ajustesDeEsteEquipo(copia))
    if (clave !== CLAVE_TOKEN) copia.sql.run`DELETE FROM configuracion WHERE clave = ${clave}`;
  for (const fila of propios) ponerSiNoEsAnterior(copia, fila);
}

/** The network stays closed with the token that was set last, on this PC or on the one that the copy comes from. */
export function ponerTokenDeDispositivos(copia: Base, propios: FilaDeAjuste[]): void {
  for (const fila of propios) if (fila.clave === CLAVE_TOKEN) ponerSiNoEsAnterior(copia, fila);
}

const ponerSiNoEsAnterior = (copia: Base, { clave, valor, cifrado, updated_at }: FilaDeAjuste): unknown =>
  copia.sql.run`INSERT INTO configuracion (clave, valor, cifrado, updated_at)
    VALUES (${clave}, ${valor}, ${cifrado}, ${updated_at})
    ON CONFLICT (clave) DO UPDATE
    SET valor = excluded.valor, cifrado = excluded.cifrado, updated_at = excluded.updated_at
    WHERE excluded.updated_at >= updated_at`;
