// What changes in an order besides its state and its lines.
import { normalizarAlergias } from '../../../../comun/alergenos.ts';
import type { FilaPedido, PedidoCompleto } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { numeroDe, sinValor, textoRecortado } from '../../../utils/entradas.ts';
import { fallo } from '../../../utils/fallo.ts';
import { exigirSinCobros } from '../../caja/cuentaPedido.ts';
import { alergiasDePedido, alergiasParaGuardar } from '../../catalogo/alergenosService.ts';
import { recordarNotas } from '../../cocinas/notasEnPapel.ts';
import { normalizarMesa } from '../../config/mesasService.ts';
import { apuntarAlMover } from '../../impresion/momentosImpresion.ts';
import { camareroParaPedido } from '../../personal/camarerosService.ts';
import { upsertCliente } from '../alta/clientesDePedido.ts';
import { getPedidoCompleto } from '../lectura/pedidoCompleto.ts';
import { aplicarCargosAutomaticos } from '../precio/cargosAutomaticos.ts';
import { exigirAvisadorLibre, normalizarAvisador } from './avisadoresService.ts';
import { cambiarPedido } from './cambiarPedido.ts';
import { guardarPagaCon } from './pagaCon.ts';

/**
 * Changes single aspects of an existing order: its move to home delivery, table, pager, tip,
 * waiter, allergies and the amount the customer pays with. The exported changes that return an
 * order run inside `cambiarPedido`, so a check that throws midway undoes what was written before
 * it, and the caller gets the order as read after the change. `sumarAlergias` opens no
 * transaction, and shares with `actualizarAlergias` the one function that writes allergies.
 */
const MAX_PROPINA = 100_000;

/**
 * Values arrive unchecked, hence `unknown`; `moverADelivery` trims and checks them. The name is
 * required there, even if the order already has a customer.
 */
interface DatosDeEntrega {
  /** Absent: the order's own address. */
  direccion?: unknown;
  nombre?: unknown;
  telefono?: unknown;
  paga_con?: unknown;
}

export function moverADelivery(db: Base, pedidoId: number, datos: DatosDeEntrega): PedidoCompleto {
  return cambiarPedido(db, pedidoId, (pedido) => {
    const { id } = pedido;
    // Every refusal comes before the first write, the customer's included.
    exigirSinCobros(db, id, 'pasar a domicilio');
    if (pedido.tipo === 'delivery') throw fallo('Este pedido ya es a domicilio', 409);
    if (pedido.estado === 'entregado' || pedido.estado === 'cancelado') {
      throw fallo('No se puede mover a domicilio un pedido ya entregado o cancelado', 409);
    }
    // `??` falls back to the order's address only when none was sent; an empty string does not
    // bring it in.
    const direccion = textoRecortado(datos.direccion ?? pedido.direccion, 'direccion');
    if (!direccion) throw fallo('Indica la dirección de entrega', 400);
    const nombre = textoRecortado(datos.nombre, 'nombre');
    if (!nombre) throw fallo('Indica el nombre del cliente', 400);
    const clienteId = upsertCliente(db, { nombre, telefono: textoRecortado(datos.telefono, 'telefono') });
    // Table and pager go in the same statement as the type, since a pager is only for orders of
    // type `mesa`.
    db.sql.run`UPDATE pedidos SET tipo = 'delivery', mesa_numero = NULL, avisador = NULL,
      direccion = ${direccion}, cliente_id = ${clienteId}, updated_at = datetime('now') WHERE id = ${id}`;
    // What was paid is what it costs.
    if (pedido.estado_pago !== 'pagado') aplicarCargosAutomaticos(db, id, 'delivery');
    // Without a value, this step leaves what the order had.
    if (!sinValor(datos.paga_con)) guardarPagaCon(db, id, datos.paga_con);
    apuntarAlMover(db, id);
  });
}

export const actualizarPagaCon = (db: Base, pedidoId: number, euros: unknown): PedidoCompleto =>
  cambiarPedido(db, pedidoId, ({ id }) => guardarPagaCon(db, id, euros));

/**
 * Null leaves the order without a table, which is how `liberarMesa` uses it.
 */
export const cambiarMesa = (db: Base, pedidoId: number, mesa: unknown): PedidoCompleto =>
  cambiarPedido(db, pedidoId, ({ id }) => {
    db.sql.run`UPDATE pedidos SET mesa_numero = ${normalizarMesa(mesa)}, updated_at = datetime('now')
      WHERE id = ${id}`;
  });

/** The table is free again; the order goes on. */
export const liberarMesa = (db: Base, pedidoId: number): PedidoCompleto => cambiarMesa(db, pedidoId, null);

export function cambiarAvisador(db: Base, pedidoId: number, valor: unknown): PedidoCompleto {
  return cambiarPedido(db, pedidoId, ({ id, tipo }) => {
    const avisador = normalizarAvisador(valor);
    // Null passes for any type of order, so a pager can be taken off wherever it is.
    if (avisador !== null && tipo !== 'mesa') {
      throw fallo('Solo los pedidos en el local llevan avisador', 400);
    }
    // The order's own id goes along so that saving the pager it already has does not clash with
    // itself.
    exigirAvisadorLibre(db, avisador, id);
    db.sql.run`UPDATE pedidos SET avisador = ${avisador}, updated_at = datetime('now') WHERE id = ${id}`;
  });
}

export function actualizarPropina(db: Base, pedidoId: number, valor: unknown): PedidoCompleto {
  return cambiarPedido(db, pedidoId, ({ id }) => {
    // Rounded to whole cents before the range check, so 250.4 is kept as 250 and 100000.4 still
    // passes as 100000. The check is written as a negated range because NaN fails both comparisons
    // and is refused too.
    const propina = Math.round(numeroDe(valor));
    if (!(propina >= 0 && propina <= MAX_PROPINA)) {
      throw fallo('La propina debe ser un importe en céntimos entre 0 y 100000', 400);
    }
    db.sql.run`UPDATE pedidos SET propina = ${propina}, updated_at = datetime('now') WHERE id = ${id}`;
  });
}

export const cambiarCamarero = (db: Base, pedidoId: number, valor: unknown): PedidoCompleto =>
  cambiarPedido(db, pedidoId, ({ id }) => {
    db.sql.run`UPDATE pedidos SET camarero_id = ${camareroParaPedido(db, valor)}, updated_at = datetime('now')
      WHERE id = ${id}`;
  });

/** `desde` is what the screen showed: what another one has declared meanwhile stays. */
export const actualizarAlergias = (
  db: Base,
  pedidoId: number,
  { alergias, desde }: { alergias?: unknown; desde?: unknown },
): PedidoCompleto =>
  cambiarPedido(db, pedidoId, (pedido) => {
    const vistas = normalizarAlergias(desde);
    // If the screen showed A, the order now has A and B, and the screen sends only C, then B is
    // kept as foreign, A goes, and C and B are saved. Without `desde` nothing counts as foreign
    // and the list sent replaces the old one.
    const ajenas = desde ? alergiasDePedido(pedido).filter((alergia) => !vistas.includes(alergia)) : [];
    guardarAlergias(db, pedidoId, [...normalizarAlergias(alergias), ...ajenas]);
  });

/** Those that the order has stay. Runs inside the caller's transaction. */
export function sumarAlergias(db: Base, pedido: FilaPedido, nuevas: unknown): void {
  // When nothing is left after normalising, the order is not written at all. The write replaces
  // the whole value, so the allergies it had are passed along with the new ones.
  const declaradas = normalizarAlergias(nuevas);
  if (declaradas.length) guardarAlergias(db, pedido.id, [...alergiasDePedido(pedido), ...declaradas]);
}

function guardarAlergias(db: Base, pedidoId: number, alergias: unknown): void {
  // Has to run before the UPDATE: it reads the order afresh, and afterwards the old allergies
  // would no longer be there to read.
  recordarNotas(db, getPedidoCompleto(db, pedidoId));
  db.sql.run`UPDATE pedidos SET alergias = ${alergiasParaGuardar(alergias)}, updated_at = datetime('now')
    WHERE id = ${pedidoId}`;
}
