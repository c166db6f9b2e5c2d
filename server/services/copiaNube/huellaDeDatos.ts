// Tells whether the restaurant's data have changed since the last copy that the central server took.
import { createHash } from 'node:crypto';
import type { Base } from '../../db/sqlite.ts';
import { esDeEsteEquipo, type FilaDeAjuste } from '../copias/clavesDeEsteEquipo.ts';

/**
 * What the program notes of its own work: a PC where nobody sells writes it too. The queues towards the outside
 * repeat what other tables say.
 */
const APUNTES = {
  tablas: [
    ...['copias_seguridad', 'cola_eventos_master', 'idempotencia', 'sesiones_usuario'],
    ...['oficina_marcas', 'oficina_cambios', 'oficina_ventas_enviadas', 'reparto_marcas', 'reparto_master'],
    ...['gestion_marcas', 'gestion_cambios', 'gestion_seq'],
  ],
  columnas: ['ultimo_visto', 'ultima_ip'],
  ajustes:
    /^(oficina_|usuarios_sync_(hash|rechazada|enviados)$|reparto_(sync_activa|backfill)$|voz_local_recibida_en$|gestion_(ultima_|seq_))/,
};

export function huellaDeDatos(db: Base): string {
  const suma = createHash('sha256');
  const tablas = db.sql.all<{ name: string }>`SELECT name FROM sqlite_master
    WHERE type = 'table' AND name NOT GLOB 'sqlite_*' ORDER BY name`;
  for (const { name: tabla } of tablas) {
    if (tabla === 'configuracion' || APUNTES.tablas.includes(tabla)) continue;
    const columnas = db.sql.all<{ name: string }>`SELECT name FROM pragma_table_info(${tabla})`
      .map(({ name }) => name)
      .filter((nombre) => !APUNTES.columnas.includes(nombre));
    suma.update(`${tabla}(${columnas})`);
    const filas = db.prepare(
      `SELECT concat_ws(',', ${columnas.map((columna) => `quote(${columna})`).join(', ')}) AS fila FROM ${tabla}`,
    );
    for (const { fila } of filas.iterate()) suma.update(`${fila}\n`);
  }
  const delLocal = db.sql
    .all<FilaDeAjuste>`SELECT clave, valor, cifrado FROM configuracion ORDER BY clave`.filter(
    (ajuste) => !esDeEsteEquipo(ajuste) && !APUNTES.ajustes.test(ajuste.clave),
  );
  return suma.update(JSON.stringify(delLocal)).digest('hex');
}
