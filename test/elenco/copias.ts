// What the tests of copies look at: the files of a PC, and all that a base holds.
import { globSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Base } from '../../server/db/sqlite.ts';
import type { OpcionesServidor } from '../../server/montaje/servidor.ts';
import { sha256De } from '../../server/utils/huella.ts';
import { type Central, type Llamada, negar } from '../terceros/central.ts';
import { abrirRestaurante } from './restaurante.ts';

export type Archivos = Record<string, string>;

export const FOTOS: Archivos = { 'cola.png': 'una cola', 'logos/ñ.png': 'el logo', 'vacía.png': '' };

export function escribirArchivos(carpeta: string, archivos: Archivos): void {
  for (const [nombre, contenido] of Object.entries(archivos)) {
    mkdirSync(dirname(join(carpeta, nombre)), { recursive: true });
    writeFileSync(join(carpeta, nombre), contenido, 'latin1');
  }
}

export const leerArchivos = (carpeta: string): Archivos =>
  Object.fromEntries(
    globSync('**/*', { cwd: carpeta })
      .filter((nombre) => statSync(join(carpeta, nombre)).isFile())
      .map((nombre) => [nombre.replaceAll('\\', '/'), readFileSync(join(carpeta, nombre), 'latin1')]),
  );

/** Every row of every table but those named. */
export const volcar = (db: Base, ...menos: string[]) =>
  Object.fromEntries(
    db.sql.all<{ name: string }>`SELECT name FROM sqlite_master WHERE type = 'table'`
      .filter(({ name }) => !menos.includes(name))
      .map(({ name }) => [name, db.prepare(`SELECT * FROM ${name}`).all()]),
  );

/** Leaves damage that the base only notices when it is checked. */
export function danar(db: Base): void {
  db.exec(`CREATE TABLE rota (n INTEGER CHECK (n > 0));
    PRAGMA ignore_check_constraints = ON; INSERT INTO rota VALUES (-1); PRAGMA ignore_check_constraints = OFF`);
}

/** A second, empty PC, which closes when the test ends. */
export async function abrirOtroPc(opciones: Partial<OpcionesServidor> = {}) {
  const pc = {
    local: await abrirRestaurante(opciones),
    async reabrir() {
      pc.local = await pc.local.reabrir();
    },
  };
  onTestFinished(() => pc.local.cerrar());
  return pc;
}

/** Has the central server take cloud copies, describe them and hand them back. */
export function guardarCopias(central: Central): void {
  const copias: Llamada[] = [];
  const describir = (copia?: Llamada) =>
    copia && {
      received_at: copia.cabeceras['x-backup-taken-at'],
      taken_at: String(copia.cabeceras['x-backup-taken-at']),
      origin: String(copia.cabeceras['x-backup-origin']),
      bytes: copia.bytes.length,
      sha256: sha256De(copia.bytes),
      integrity: 'ok',
    };
  central.atender('PUT /api/slave/backup', (copia) => {
    if (copia.cabeceras['x-backup-sha256'] !== sha256De(copia.bytes)) return negar(400, 'BAD_CHECKSUM');
    copias.unshift(copia);
    return describir(copia);
  });
  central.atender('GET /api/slave/backup', () => ({
    latest: describir(copias[0]) ?? null,
    previous: describir(copias[1]) ?? null,
  }));
  central.atender('GET /api/slave/backup/*', ({ ruta }) => {
    const copia = copias[ruta.endsWith('previous') ? 1 : 0];
    const descrita = describir(copia);
    if (!copia || !descrita) return negar(404, 'NOT_FOUND');
    const { sha256, taken_at, origin } = descrita;
    const headers = { 'X-Backup-Sha256': sha256, 'X-Backup-Taken-At': taken_at, 'X-Backup-Origin': origin };
    return new Response(new Uint8Array(copia.bytes), { headers });
  });
}
