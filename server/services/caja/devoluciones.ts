// Cash goes back to a customer once. A sale that is undone, lowered, cancelled or deleted before its till is closed
// takes its cash out of the till's sums: what was handed back for its cancelled invoice does not leave again.
import { porDevolver } from '../../../comun/devolucion.ts';
import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import type { EstadoPago, EstadoPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { cajaDe } from '../equipos/equiposService.ts';
import { equipoActual } from '../personal/usuarioContexto.ts';
import { leerDevuelto } from './cuentaPedido.ts';
import {
  apuntarDevolucion,
  apuntarRebaja,
  apuntarRebajadoEnOtra,
  apuntarYaDevuelto,
  eliminarMovimiento,
} from './movimientosCaja.ts';
import { lectorDeContados } from './periodosCaja.ts';

/** The cash leaves the drawer beside whoever gives it back. */
const cajaQueDevuelve = (db: Base): string => cajaDe(db, equipoActual());

/** For an invoice that is being cancelled. */
export function devolverEfectivo(db: Base, factura: FilaFactura, nota: string): void {
  apuntarDevolucion(db, {
    factura,
    importe: factura.total - yaDevuelto(db, factura),
    nota,
    caja: cajaQueDevuelve(db),
  });
}

/** Call it before orders are cancelled or deleted; their copies in the bin have to know of it. */
export function retirarEfectivo(db: Base, pedidosIds: readonly number[]): void {
  const conDevolucion = new Set(
    db.sql.all<{ id: number }>`SELECT pedido_id AS id FROM fact_facturas
      WHERE devolucion = 'salida_caja' AND pedido_id IN (SELECT value FROM json_each(${lista(pedidosIds)}))`.map(
      ({ id }) => id,
    ),
  );
  const devuelto = [...Map.groupBy(leerEfectivo(db, pedidosIds), ({ id }) => id)].map(([id, pagos]) => {
    const retirado = pagos.filter(({ contado }) => !contado);
    const queda = sumar(pagos) - sumar(retirado);
    return [id, sumar(retirado) - (conDevolucion.has(id) ? descontar(db, id, retirado, queda) : 0)];
  });
  db.sql.run`UPDATE pedidos SET efectivo_devuelto = e.value ->> 1
    FROM json_each(${JSON.stringify(devuelto)}) e WHERE pedidos.id = e.value ->> 0`;
}

/** Call it once an order counts again: the customer pays again what he was given, and no more. */
export function reponerEfectivo(db: Base, pedidoId: number): void {
  const devuelto = db.sql.get`SELECT efectivo_devuelto AS n FROM pedidos WHERE id = ${pedidoId}`?.n;
  db.sql.run`UPDATE pedidos SET efectivo_devuelto = NULL WHERE id = ${pedidoId}`;
  const factura = db.sql.get<FilaFactura>`SELECT * FROM fact_facturas
    WHERE pedido_id = ${pedidoId} AND devolucion = 'salida_caja' ORDER BY id DESC LIMIT 1`;
  if (!factura || typeof devuelto !== 'number') return;
  const pagos = leerEfectivo(db, [pedidoId]).filter(({ contado }) => !contado);
  let falta = sumar(pagos) - devuelto;
  const movimientos = leerMovimientos(db, pedidoId);
  for (const { caja, efectivo } of pagos)
    falta -= acortar(db, movimientos, { caja, tipo: 'entrada' }, efectivo);
  for (const { caja, efectivo } of pagos) {
    const importe = Math.min(falta, efectivo);
    apuntarDevolucion(db, { factura, importe, nota: factura.motivo ?? '', caja });
    falta -= importe;
  }
}

/** For work that undoes payments: they leave the tills that took them. */
export function alDeshacer(db: Base, pedidoId: number, trabajo: () => void): void {
  const antes = leerEfectivo(db, [pedidoId]);
  trabajo();
  const despues = leerEfectivo(db, [pedidoId]);
  const cajas = [...new Set(antes.map(({ caja }) => caja))];
  const enCaja = (pagos: readonly Pago[], caja: string) => sumar(pagos.filter((pago) => pago.caja === caja));
  const retirado = cajas.map((caja) => ({ caja, efectivo: enCaja(antes, caja) - enCaja(despues, caja) }));
  descontar(db, pedidoId, retirado, sumar(despues));
}

/**
 * For work that may lower what an order that stands has paid, which it did in one go. The customer gets the
 * difference here, and the till that took the money may be another one, or closed: then its sums do not say so.
 */
export function alRebajar(db: Base, pedidoId: number, trabajo: () => void): void {
  const [pago] = leerEfectivo(db, [pedidoId]);
  trabajo();
  if (!pago) return;
  const queda = sumar(leerEfectivo(db, [pedidoId]));
  const aqui = cajaQueDevuelve(db);
  const { caja, contado } = pago;
  const rebaja = pago.efectivo - queda;
  const importe = porDevolver({ total: pago.efectivo, devuelto: devueltoPorFacturas(db, pedidoId) }, queda);
  if (!contado) descontar(db, pedidoId, [{ caja, efectivo: rebaja }], queda);
  if (contado || caja !== aqui) apuntarRebaja(db, pedidoId, { importe, caja: aqui, contado });
  if (!contado && caja !== aqui) apuntarRebajadoEnOtra(db, pedidoId, importe, caja);
}

interface EnCaja {
  caja: string;
  efectivo: number;
}

interface Pago extends EnCaja {
  id: number;
  /** By a close-out. */
  contado: boolean;
}

interface Movimiento {
  id: number;
  tipo: 'entrada' | 'salida';
  importe: number;
  caja: string;
  cierre_id: number | null;
}

/**
 * Cash leaves the sums of its tills, and `queda` stays: what the customer had got back beyond that is not handed to
 * him again. It had left the same till, or another one, and then this till still has it. Gives how much that is.
 */
function descontar(db: Base, pedidoId: number, retirado: readonly EnCaja[], queda: number): number {
  const movimientos = leerMovimientos(db, pedidoId);
  const deMas = Math.max(0, devueltoPorFacturas(db, pedidoId) - queda);
  let falta = deMas;
  for (const { caja, efectivo } of retirado) {
    const importe = Math.min(falta, efectivo);
    if (importe <= 0) continue;
    const deAqui = acortar(db, movimientos, { caja, tipo: 'salida' }, importe);
    apuntarYaDevuelto(db, pedidoId, importe - deAqui, caja);
    falta -= importe;
  }
  return deMas - falta;
}

/** Takes an amount off the open movements of a till, and gives how much there was. */
function acortar(
  db: Base,
  movimientos: readonly Movimiento[],
  { caja, tipo }: Pick<Movimiento, 'caja' | 'tipo'>,
  importe: number,
): number {
  let queda = importe;
  for (const movimiento of movimientos) {
    if (movimiento.caja !== caja || movimiento.tipo !== tipo || movimiento.cierre_id !== null) continue;
    const menos = Math.min(queda, movimiento.importe);
    if (menos <= 0) continue;
    movimiento.importe -= menos;
    if (!movimiento.importe) eliminarMovimiento(db, movimiento.id);
    else db.sql.run`UPDATE salidas_caja SET importe = ${movimiento.importe} WHERE id = ${movimiento.id}`;
    queda -= menos;
  }
  return importe - queda;
}

const leerMovimientos = (db: Base, pedidoId: number): Movimiento[] =>
  db.sql.all<Movimiento>`SELECT s.id, s.tipo, s.importe, s.caja, s.cierre_id
    FROM fact_facturas f JOIN salidas_caja s ON s.factura_id = f.id
    WHERE f.pedido_id = ${pedidoId} AND s.factura_id IS NOT NULL ORDER BY s.id`;

/** The cash that the customer has got back for the cancelled invoices of the order. */
const devueltoPorFacturas = (db: Base, pedidoId: number): number =>
  leerDevuelto(db, [pedidoId]).get(pedidoId)?.efectivo ?? 0;

/** What the customer got back when the sale was undone, cancelled or deleted: from now on, for this invoice. */
function yaDevuelto(db: Base, { id, total, pedido_id }: FilaFactura): number {
  if (pedido_id === null) return devueltoAlBorrar(db, id, total);
  const { estado, estado_pago, precio, efectivo_devuelto, cobrado } = db.sql.get`SELECT estado, estado_pago,
      p.total AS precio, efectivo_devuelto,
      (SELECT coalesce(sum(importe), 0) FROM cobros_pedido WHERE pedido_id = p.id) AS cobrado
    FROM pedidos p WHERE id = ${pedido_id}` as {
    estado: EstadoPedido;
    estado_pago: EstadoPago;
    precio: number;
    efectivo_devuelto: number | null;
    cobrado: number;
  };
  if (estado !== 'cancelado') {
    if (estado_pago !== 'pagado') return Math.max(0, total - cobrado);
    // An invoice that was issued again brought no new money.
    const antes = devueltoPorFacturas(db, pedido_id);
    return Math.max(0, Math.min(antes, total + antes - precio));
  }
  const devuelto = Math.min(total, efectivo_devuelto ?? 0);
  db.sql.run`UPDATE pedidos SET efectivo_devuelto = efectivo_devuelto - ${devuelto} WHERE id = ${pedido_id}`;
  return devuelto;
}

function devueltoAlBorrar(db: Base, facturaId: number, total: number): number {
  const borrado = pedidoBorrado(db, facturaId);
  const devuelto = Math.min(total, borrado?.efectivo ?? 0);
  if (borrado && devuelto) {
    db.sql.run`UPDATE pedidos_anulados SET datos_json =
      json_set(datos_json, '$.pedido.efectivo_devuelto', ${(borrado.efectivo ?? 0) - devuelto}) WHERE id = ${borrado.id}`;
  }
  return devuelto;
}

/** What the parts of a deleted bill had brought by card. */
export const tarjetaAlBorrar = (db: Base, facturaId: number): number =>
  db.sql.get<{ suma: number }>`SELECT coalesce(sum(value ->> 'importe'), 0) AS suma
    FROM pedidos_anulados a, json_each(datos_json, '$.tablas.cobros_pedido')
    WHERE a.id = ${pedidoBorrado(db, facturaId)?.id ?? null} AND value ->> 'metodo' = 'tarjeta'`?.suma ?? 0;

/** The bin knows the invoices that the order had: this one may have taken the place of one of them since. */
export const pedidoBorrado = (
  db: Base,
  facturaId: number,
): { id: number; efectivo: number | null } | undefined =>
  db.sql.get<{ id: number; efectivo: number | null }>`WITH RECURSIVE antes AS (
      SELECT id, emitida_at, rectifica_id, rehecha_de_id FROM fact_facturas WHERE id = ${facturaId}
      UNION SELECT f.id, f.emitida_at, f.rectifica_id, f.rehecha_de_id
      FROM antes JOIN fact_facturas f ON f.id IN (antes.rectifica_id, antes.rehecha_de_id))
    SELECT id, datos_json ->> '$.pedido.efectivo_devuelto' AS efectivo FROM pedidos_anulados
    WHERE restaurado_en IS NULL AND anulado_at >= (SELECT datetime(min(emitida_at), '-2 days') FROM antes)
      AND EXISTS (SELECT 1 FROM json_each(datos_json, '$.facturas_propias') WHERE value IN (SELECT id FROM antes))`;

const sumar = (pagos: readonly EnCaja[]): number => pagos.reduce((suma, { efectivo }) => suma + efectivo, 0);

/** The cash that orders which stand have paid, by till. */
function leerEfectivo(db: Base, pedidosIds: readonly number[]): Pago[] {
  const contado = lectorDeContados(db);
  return db.sql.all<Pago & { cuando: string; tras_cierre: number | null }>`
    SELECT pedido_id AS id, importe AS efectivo, caja, cuando, tras_cierre FROM cobrado
    WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidosIds)})) AND metodo = 'efectivo'`.map(
    (pago) => ({ ...pago, contado: contado(pago) }),
  );
}
