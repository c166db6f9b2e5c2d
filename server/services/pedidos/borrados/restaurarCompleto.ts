// Brings a deleted order back from its full copy. What can no longer be as it was is emptied, skipped or
// changed, and said in a notice.
import type { FilaLinea, FilaPedido } from '../../../../comun/tipos/pedido.ts';
import { type Base, esFalloDeRestriccion, lista, type Valor } from '../../../db/sqlite.ts';
import { nowUtc } from '../../../utils/fechas.ts';
import { reponerEfectivo } from '../../caja/devoluciones.ts';
import { lectorDeContados } from '../../caja/periodosCaja.ts';
import type { FilaCobro } from '../../caja/registrarCobro.ts';
import { marcarReabierta } from '../../facturacion/marcaReabierta.ts';
import { cerrarEnviosCortados } from '../../verifactu/facturaService.ts';
import { sincronizarRepartidor } from '../cambios/liberarRepartidor.ts';
import { moverStockDeLinea } from '../lineas/stockDePedido.ts';
import type { CopiaDePedido, TablaDelPedido } from './auditoriaService.ts';
import { retirarDevolucionWeb } from './devolucionWeb.ts';

/** Card payments before the parts of the bill that point at them. */
const COBROS_Y_FACTURAS: TablaDelPedido[] = [
  'pagos',
  'pagos_master',
  'cobros_pedido',
  'facturas',
  'verifactu_registros',
];

type Fila = Record<string, unknown>;

export function restaurarCompleto(db: Base, copia: CopiaDePedido): { id: number; avisos: string[] } {
  const { pedido, tablas, facturas_propias, pedidos_web } = copia;
  const avisos: string[] = [];
  const id = insertarPedido(db, pedido, avisos);
  db.sql.run`UPDATE pedidos_web SET pedido_id = ${id}
    WHERE pedido_id IS NULL AND id IN (SELECT value FROM json_each(${lista(pedidos_web ?? [])}))`;
  const usuarios = new Set<unknown>(db.sql.all<{ id: number }>`SELECT id FROM usuarios`.map(({ id }) => id));
  const perdidas = insertarLineas(db, id, (tablas.items_pedido ?? []) as unknown as FilaLinea[], usuarios);
  if (perdidas) {
    avisos.push(`${perdidas} línea(s) no se han podido recuperar porque su producto ya no existe.`);
  }
  const omitidas = insertarCobrosYFacturas(db, id, tablas, usuarios);
  if (omitidas) {
    avisos.push(
      `${omitidas} cobro(s) o factura(s) no se han recuperado porque ya existían o no eran válidos: revísalos.`,
    );
  }
  cerrarEnviosCortados(db, 'El pedido se borró durante el envío', id);
  enlazarFacturas(db, id, facturas_propias ?? []);
  // Only a bill that was opened again has an invoice and is not paid.
  if (pedido.estado_pago !== 'pagado') marcarReabierta(db, id);
  if (pedido.estado !== 'cancelado') {
    reponerEfectivo(db, id);
    retirarDevolucionWeb(db, id);
  }
  if (pedido.estado_pago === 'pagado' && cobradoEnCajaCerrada(db, copia)) {
    avisos.push(
      'Estaba cobrado en una caja que ya se cerró: no se suma a ningún cierre (figura en el Historial con su fecha original).',
    );
  }
  if (pedido.estado === 'en_reparto' && pedido.repartidor_id) {
    sincronizarRepartidor(db, pedido.repartidor_id);
  }
  return { id, avisos };
}

function insertarPedido(db: Base, pedido: FilaPedido, avisos: string[]): number {
  const ocupado = db.sql.get`SELECT 1 FROM pedidos WHERE id = ${pedido.id}`;
  if (ocupado) {
    avisos.push(`El número interno ${pedido.id} ya lo usa otro pedido: se ha recuperado con uno nuevo.`);
  }
  const enOtro = db.sql.get`SELECT 1 FROM pedidos WHERE avisador IS NOT NULL AND avisador = ${pedido.avisador}
    AND estado NOT IN ('entregado', 'cancelado')`;
  if (enOtro) {
    avisos.push(`El avisador ${pedido.avisador} está ahora en otro pedido: se ha quitado de este.`);
  }
  const llamadaUsada = db.sql.get`SELECT 1 FROM pedidos
    WHERE voz_llamada_id IS NOT NULL AND voz_llamada_id = ${pedido.voz_llamada_id}`;
  const ahora = nowUtc();
  return insertar(db, 'pedidos', pedido as unknown as Fila, {
    ...referenciasQueQuedan(db, pedido),
    ...(ocupado ? { id: undefined } : {}),
    ...(enOtro ? { avisador: null } : {}),
    ...(llamadaUsada ? { voz_llamada_id: null } : {}),
    estado_actualizado_en: ahora,
    updated_at: ahora,
  }) as number;
}

/** Who and what the order named, or null for those that are gone. */
const referenciasQueQuedan = (db: Base, pedido: FilaPedido): Fila =>
  db.sql.get`SELECT
    (SELECT id FROM clientes WHERE id = ${pedido.cliente_id}) AS cliente_id,
    (SELECT id FROM repartidores WHERE id = ${pedido.repartidor_id}) AS repartidor_id,
    (SELECT id FROM camareros WHERE id = ${pedido.camarero_id}) AS camarero_id,
    (SELECT id FROM usuarios WHERE id = ${pedido.usuario_id}) AS usuario_id,
    (SELECT id FROM usuarios WHERE id = ${pedido.cobrado_usuario_id}) AS cobrado_usuario_id,
    (SELECT id FROM cierres_turno_repartidor WHERE id = ${pedido.cierre_turno_id}) AS cierre_turno_id` as Fila;

/** Lines keep their ids, which payments by lines point at. Gives how many have no product any more. */
function insertarLineas(db: Base, pedidoId: number, lineas: FilaLinea[], usuarios: Set<unknown>): number {
  const productos = new Set(
    db.sql.all<{ id: number }>`SELECT id FROM productos WHERE id IN
        (SELECT value FROM json_each(${lista(lineas.map(({ producto_id }) => producto_id))}))`.map(
      ({ id }) => id,
    ),
  );
  const ocupadas = new Set(
    db.sql.all<{ id: number }>`SELECT id FROM items_pedido WHERE id IN
        (SELECT value FROM json_each(${lista(lineas.map(({ id }) => id))}))`.map(({ id }) => id),
  );
  const posibles = lineas.filter(({ producto_id }) => productos.has(producto_id));
  for (const linea of posibles) {
    insertar(db, 'items_pedido', linea as unknown as Fila, {
      pedido_id: pedidoId,
      invitacion_usuario_id: usuarios.has(linea.invitacion_usuario_id) ? linea.invitacion_usuario_id : null,
      ...(ocupadas.has(linea.id) ? { id: undefined } : {}),
    });
    moverStockDeLinea(db, { ...linea, pedido_id: pedidoId }, -linea.cantidad);
  }
  return lineas.length - posibles.length;
}

function insertarCobrosYFacturas(
  db: Base,
  pedidoId: number,
  tablas: CopiaDePedido['tablas'],
  usuarios: Set<unknown>,
): number {
  let omitidas = 0;
  for (const tabla of COBROS_Y_FACTURAS) {
    for (const fila of tablas[tabla] ?? []) {
      if (tabla === 'verifactu_registros' && reenlazarRegistro(db, pedidoId, fila)) continue;
      const fijos: Fila = { pedido_id: pedidoId };
      if ('usuario_id' in fila && !usuarios.has(fila.usuario_id)) fijos.usuario_id = null;
      try {
        if (insertar(db, tabla, fila, fijos, { ignorar: true }) === null) omitidas++;
      } catch (error) {
        if (!esFalloDeRestriccion(error)) throw error;
        omitidas++;
        console.error(`[papelera] no se pudo recuperar una fila de ${tabla}:`, (error as Error).message);
      }
    }
  }
  // A late notice of the bank finds its payment by the number it was sent with.
  db.sql.run`INSERT OR IGNORE INTO pagos_referencias (referencia, pago_id)
    SELECT referencia_externa, id FROM pagos WHERE pedido_id = ${pedidoId} AND referencia_externa IS NOT NULL
    UNION SELECT r.value, p.id FROM json_each(${JSON.stringify(tablas.pagos ?? [])}) c
      JOIN pagos p ON p.id = c.value ->> 'id' AND p.pedido_id = ${pedidoId}, json_each(c.value, '$.referencias') r`;
  return omitidas;
}

/** Its own invoices, and those that took their place meanwhile. */
function enlazarFacturas(db: Base, pedidoId: number, facturas: number[]): void {
  db.sql.run`WITH RECURSIVE suyas (id) AS (
      SELECT value FROM json_each(${lista(facturas)})
      UNION SELECT f.id FROM suyas JOIN fact_facturas f
        ON f.pedido_id IS NULL AND suyas.id IN (f.rectifica_id, f.rehecha_de_id))
    UPDATE fact_facturas SET pedido_id = ${pedidoId} WHERE pedido_id IS NULL AND id IN (SELECT id FROM suyas)`;
}

/** A record for the tax agency outlives its order; only an old copy holds one that is gone. */
const reenlazarRegistro = (db: Base, pedidoId: number, { id, huella_actual }: Fila): boolean =>
  db.sql.run`UPDATE verifactu_registros SET pedido_id = ${pedidoId}
    WHERE id = ${id as Valor} AND huella_actual = ${huella_actual as Valor}`.changes > 0;

function cobradoEnCajaCerrada(db: Base, { pedido, tablas }: CopiaDePedido): boolean {
  const contado = lectorDeContados(db);
  const partes = (tablas.cobros_pedido ?? []) as unknown as FilaCobro[];
  if (partes.length) return partes.some((parte) => contado({ ...parte, cuando: parte.created_at }));
  const { cobrado_caja: caja, pagado_at: cuando, tras_cierre } = pedido;
  return cuando !== null && contado({ caja, cuando, tras_cierre });
}

/**
 * Inserts a stored row with the columns that the table has today; `fijos` win over it, and an undefined `id`
 * lets the base choose one. Gives the new id, or null when a clash was ignored.
 */
function insertar(
  db: Base,
  tabla: 'pedidos' | TablaDelPedido,
  fila: Fila,
  fijos: Fila,
  { ignorar = false }: { ignorar?: boolean } = {},
): number | null {
  const valores = { ...fila, ...fijos };
  const columnas = db.sql.all<{ name: string }>`SELECT name FROM pragma_table_info(${tabla})`
    .map(({ name }) => name)
    .filter((nombre) => valores[nombre] !== undefined);
  const { changes, lastInsertRowid } = db
    .prepare(
      `INSERT ${ignorar ? 'OR IGNORE' : ''} INTO ${tabla} (${columnas.join(', ')})
        VALUES (${columnas.map(() => '?').join(', ')})`,
    )
    .run(...columnas.map((nombre) => valores[nombre] as Valor));
  return changes ? Number(lastInsertRowid) : null;
}
