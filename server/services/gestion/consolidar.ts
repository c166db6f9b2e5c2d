// Turns the marks that the triggers leave into numbered changes, each the latest version of one record. It runs
// when the management web asks: a sale only ever pays for its mark.
import { setImmediate as otroTurno } from 'node:timers/promises';
import { type Base, motivoDeFallo, transaccion } from '../../db/sqlite.ts';
import { enFila } from '../../utils/enFila.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { leerJson, type Registro } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { siguienteSeq } from '../config/secuencias.ts';
import { construirRegistro, idConPasado, type RegistroDeOficina } from '../oficina/oficinaPayloads.ts';
import { estaActiva } from './enlace.ts';
import { accionRepetida, anulacionDeLinea, anularConCobrada } from './registros/anulaciones.ts';
import { cierreGestion } from './registros/cierre.ts';
import { facturaGestion } from './registros/factura.ts';
import { ventaGestion } from './registros/venta.ts';

/** The rest waits for the next request. */
const MAX_MARCAS_POR_VEZ = 500;
/** One commit and one turn of the loop for this much work. */
const TANDA_MS = 10;
const FACTURAS_POR_TANDA = 2000;
const CARGA_HECHA = 'gestion_facturas_migrado';

export interface Marca {
  tipo: string;
  ref: string;
}

/** Answers how many changes it wrote. */
export const consolidar = (db: Base): Promise<number> =>
  enFila(db, 'gestion', async () => {
    await cargaInicialFacturas(db);
    const cuenta = { marcas: 0, cambios: 0 };
    while (cuenta.marcas < MAX_MARCAS_POR_VEZ && estaActiva(db) && primeraMarca(db)) {
      transaccion(db, () => consolidarTanda(db, cuenta));
      await otroTurno();
    }
    return cuenta.cambios;
  });

const primeraMarca = (db: Base) =>
  db.sql.get<Marca>`SELECT tipo, ref FROM gestion_marcas ORDER BY rowid LIMIT 1`;

/** A mark is read, built and deleted with no wait in between, so no change can hide behind a spent one. */
function consolidarTanda(db: Base, cuenta: { marcas: number; cambios: number }): void {
  const fin = performance.now() + TANDA_MS;
  for (let marca = primeraMarca(db); marca; marca = primeraMarca(db)) {
    db.sql.run`DELETE FROM gestion_marcas WHERE tipo = ${marca.tipo} AND ref = ${marca.ref}`;
    const registro = construirONada(db, marca);
    if (registro && guardarCambio(db, registro)) cuenta.cambios++;
    if (++cuenta.marcas >= MAX_MARCAS_POR_VEZ || performance.now() >= fin) return;
  }
}

/** A record that cannot be built must not hold up the others; a failing disk undoes the batch, marks included. */
function construirONada(db: Base, marca: Marca): RegistroDeOficina | null {
  try {
    return construir(db, marca);
  } catch (error) {
    if (motivoDeFallo(error)) throw error;
    console.error(`[gestion] no se pudo preparar ${marca.tipo} ${marca.ref}: ${mensajeDe(error)}`);
    return null;
  }
}

function construir(db: Base, marca: Marca): RegistroDeOficina | null {
  const { tipo, ref } = marca;
  const suyo = idConPasado(tipo, ref);
  const anterior = suyo && leerJson<Registro>(ultimoCambio(db, ...suyo));
  if (tipo === 'venta') return ventaGestion(db, ref, anterior);
  if (tipo === 'anulacion_linea')
    return anulacionDeLinea(db, ref, Boolean(ultimoCambio(db, 'anulaciones', `V-${ref}`)));
  if (tipo === 'factura') return facturaGestion(db, ref);
  if (tipo === 'cierre_caja') return cierreGestion(db, ref);
  if (tipo === 'accion' && accionRepetida(db, ref)) return null;
  return anularConCobrada(db, marca, construirRegistro(db, tipo, ref, { anterior }));
}

const ultimoCambio = (db: Base, tipo: string, id: string): string | undefined =>
  db.sql.get<{ payload: string }>`SELECT payload FROM gestion_cambios
    WHERE tipo = ${tipo} AND registro_id = ${id} ORDER BY seq DESC LIMIT 1`?.payload;

/** False when the web already has exactly this version. */
function guardarCambio(db: Base, { tipo, id, item }: RegistroDeOficina): boolean {
  const texto = JSON.stringify(item);
  if (texto === ultimoCambio(db, tipo, id)) return false;
  const seq = siguienteSeq(db);
  db.sql.run`DELETE FROM gestion_cambios WHERE tipo = ${tipo} AND registro_id = ${id}`;
  db.sql
    .run`INSERT INTO gestion_cambios (seq, tipo, registro_id, payload) VALUES (${seq}, ${tipo}, ${id}, ${texto})`;
  return true;
}

/** Invoices go before the sales that carry their numbers. */
const CARGA_INICIAL = [
  ['fact_facturas', "'factura', 'f' || id", 'true'],
  ['verifactu_registros', "'factura', 'v' || id", 'true'],
  ['facturas', "'factura', 'q' || id", "estado = 'enviado'"],
  ['fact_facturas', "'venta', '' || pedido_id", "estado = 'emitida' AND pedido_id IS NOT NULL"],
  ['verifactu_registros', "'venta', '' || pedido_id", 'pedido_id IS NOT NULL'],
] as const;

/** Marks what was invoiced before the link was first on. Cut short, it starts over: no mark is made twice. */
async function cargaInicialFacturas(db: Base): Promise<void> {
  if (!estaActiva(db) || getConfig(db, CARGA_HECHA) === 'si') return;
  for (const [tabla, marca, condicion] of CARGA_INICIAL) {
    const siguiente = db.prepare(`SELECT min(id) AS id FROM ${tabla} WHERE id >= ?`);
    const marcar = db.prepare(`INSERT OR IGNORE INTO gestion_marcas (tipo, ref)
      SELECT ${marca} FROM ${tabla} WHERE id >= ? AND id < ? AND ${condicion} ORDER BY id`);
    for (let desde = siguiente.get(0)?.id; typeof desde === 'number'; ) {
      const hasta: number = desde + FACTURAS_POR_TANDA;
      marcar.run(desde, hasta);
      await otroTurno();
      if (!estaActiva(db)) return;
      desde = siguiente.get(hasta)?.id;
    }
  }
  setConfig(db, CARGA_HECHA, 'si');
}
