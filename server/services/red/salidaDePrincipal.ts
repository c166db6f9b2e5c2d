// Before a principal becomes a terminal: what the other principal will not have, and a copy that is kept for ever.
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { ResumenSalida } from '../../../comun/tipos/puente.ts';
import { type Base, instantanea } from '../../db/sqlite.ts';
import { selloLocal } from '../../utils/fechas.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { getConfig } from '../config/configService.ts';
import { ANTES_DE_SER_TERMINAL } from '../copias/archivos.ts';

export function resumenSalida(db: Base): ResumenSalida {
  const alta = getConfig(db, 'tunel_alta_en') ?? '';
  // An empty date of the last cloud copy counts as none, hence `||`. The enrolment date stands in
  // for it only if it parses; otherwise `desde` is null.
  const desde = getConfig(db, 'copia_nube_ultimo_ok') || (Number.isNaN(Date.parse(alta)) ? null : alta);
  // Without a starting date, this one lies before any real record, so everything dated is counted.
  const corte = desde ?? '0000-01-01';
  type Cuenta = { n: number };
  // A count that fails becomes 0 and does not stop the others, so a 0 here does not prove that
  // nothing is pending.
  const contar = (consulta: () => Cuenta | undefined) =>
    intentar('[terminal] no se pudo contar lo que falta por subir:', consulta)?.n ?? 0;

  // `datetime()` on both sides brings the dates to one format: compared as plain text,
  // "2024-05-01T10:00:00Z" would come after "2024-05-01 12:00:00".
  const ventas = contar(
    () => db.sql.get<Cuenta>`SELECT count(*) AS n FROM pedidos WHERE estado_pago = 'pagado'
      AND datetime(coalesce(pagado_at, updated_at, created_at)) > datetime(${corte})`,
  );
  const dePersonal = contar(
    () =>
      db.sql.get<Cuenta>`SELECT count(*) AS n FROM fichajes WHERE datetime(fecha_hora) > datetime(${corte})`,
  );
  const deCamareros = contar(
    () => db.sql.get<Cuenta>`SELECT count(*) AS n FROM fichajes_camareros
      WHERE datetime(fecha_hora) > datetime(${corte})`,
  );
  return { desde, ventas, fichajes: dePersonal + deCamareros };
}

/** Gives the path of the copy. */
export async function copiarAntesDeSalir(db: Base, dataDir: string): Promise<string> {
  const carpeta = join(dataDir, ANTES_DE_SER_TERMINAL);
  const destino = join(carpeta, `pos-${selloLocal()}.db`);
  // The folder has to exist before the copy is written; `recursive` also accepts one left by an
  // earlier copy.
  await mkdir(carpeta, { recursive: true });
  await instantanea(db, destino);
  return destino;
}
