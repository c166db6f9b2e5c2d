// The switch that the triggers read, and the marks of rows that are older than it.
import { type Base, transaccion } from '../../db/sqlite.ts';
import { textoUtc } from '../../utils/fechas.ts';
import { porTurnos } from '../../utils/porTurnos.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { TIPOS, type TipoDeRegistro } from './oficinaPayloads.ts';

const DIAS_BACKFILL = 30;
const SIEMPRE = '1970-01-01 00:00:00';
const FILAS_POR_TRAMO = 2000;

export const oficinaActiva = (db: Base): boolean => db.isOpen && getConfig(db, 'oficina_activa') === 'si';

export const activar = (db: Base): void => setConfig(db, 'oficina_activa', 'si');

/** What was confirmed or set aside stays. The next activation marks the last days again. */
export function desactivar(db: Base): void {
  transaccion(db, () => {
    setConfig(db, 'oficina_activa', 'no');
    setConfig(db, 'oficina_backfill_v2', '');
    db.sql.run`DELETE FROM oficina_marcas`;
    db.sql.run`DELETE FROM oficina_cambios WHERE estado = 'pendiente'`;
  });
}

const historicosDebidos = (db: Base): TipoDeRegistro[] => {
  const debidos = getConfig(db, 'oficina_reenviar')?.split(',') ?? [];
  return TIPOS.filter((tipo) => debidos.includes(tipo));
};

/** Years of rows cannot be marked in one go, so the debt is written down and outlives a restart. */
export const pedirHistorico = (db: Base, tipo: TipoDeRegistro): void =>
  setConfig(db, 'oficina_reenviar', [...historicosDebidos(db), tipo].join());

/** Marks what is owed from the past: the last days after an activation, and the histories asked for. */
export async function marcarAtrasos(db: Base, ahora: number): Promise<void> {
  if (getConfig(db, 'oficina_backfill_v2') !== 'si') {
    if (!(await backfill(db, textoUtc(new Date(ahora - DIAS_BACKFILL * 86_400_000)), TIPOS))) return;
    setConfig(db, 'oficina_backfill_v2', 'si');
  }
  for (const tipo of historicosDebidos(db)) {
    if (!(await backfill(db, SIEMPRE, [tipo]))) return;
    const resto = historicosDebidos(db).filter((otro) => otro !== tipo);
    setConfig(db, 'oficina_reenviar', resto.join());
  }
}

type Fuente = readonly [tabla: string, marca: string, prefijo: string, condicion: string];

const FUENTES: Record<TipoDeRegistro, readonly Fuente[]> = {
  ventas: [
    ['pedidos', 'venta', '', "estado_pago = 'pagado' AND coalesce(pagado_at, created_at) >= :desde"],
    // Those that were undone since: the central server may still have them as sales.
    ['oficina_ventas_enviadas', 'venta', '', 'enviada_at >= :desde'],
  ],
  facturas: [
    ['verifactu_registros', 'factura', 'v', 'created_at >= :desde'],
    ['facturas', 'factura', 'q', "estado = 'enviado' AND updated_at >= :desde"],
    ['fact_facturas', 'factura', 'f', 'emitida_at >= :desde'],
  ],
  cierres: [['cierres_caja', 'cierre_caja', '', 'created_at >= :desde']],
  anulaciones: [
    ['pedidos_anulados', 'anulacion', '', 'anulado_at >= :desde'],
    ['registro_acciones', 'accion', '', 'created_at >= :desde'],
  ],
  descuentos: [
    [
      'items_pedido',
      'descuento',
      '',
      `coalesce(invitacion_tipo, precio_sin_dto) IS NOT NULL
        AND (SELECT created_at FROM pedidos WHERE id = pedido_id) >= :desde`,
    ],
  ],
};

/** In stretches of ids, with the tills served in between. False when the sync stopped halfway. */
async function backfill(db: Base, desde: string, tipos: readonly TipoDeRegistro[]): Promise<boolean> {
  if (!oficinaActiva(db)) return false;
  const tramos = tipos.flatMap((tipo) => FUENTES[tipo]).flatMap((fuente) => tramosDe(db, fuente, desde));
  for await (const marcar of porTurnos(tramos)) {
    if (!oficinaActiva(db)) return false;
    marcar();
  }
  return oficinaActiva(db);
}

function tramosDe(db: Base, [tabla, marca, prefijo, condicion]: Fuente, desde: string): (() => void)[] {
  const ultimo = Number(db.prepare(`SELECT max(id) AS id FROM ${tabla}`).get()?.id);
  const marcar = db.prepare(`INSERT OR IGNORE INTO oficina_marcas (tipo, ref)
    SELECT '${marca}', '${prefijo}' || id FROM ${tabla} NOT INDEXED
    WHERE id > :tras AND id <= :tras + ${FILAS_POR_TRAMO} AND ${condicion}`);
  return Array.from(
    { length: Math.ceil(ultimo / FILAS_POR_TRAMO) },
    (_, i) => () => void marcar.run({ tras: i * FILAS_POR_TRAMO, desde }),
  );
}
