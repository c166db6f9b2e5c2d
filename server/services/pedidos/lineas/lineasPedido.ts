// The lines of an order that exists. Each change keeps lines, stock and total in step.
import { normalizarAlergias } from '../../../../comun/alergenos.ts';
import type { Canal } from '../../../../comun/tipos/canales.ts';
import type { CosteExtra, FilaLinea, FilaPedido, PedidoCompleto } from '../../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { sinValor, textoRecortado } from '../../../utils/entradas.ts';
import { fallo } from '../../../utils/fallo.ts';
import { exigirSinCobros } from '../../caja/cuentaPedido.ts';
import { alRebajar } from '../../caja/devoluciones.ts';
import { exigirDisponiblesEnCanal } from '../../catalogo/canalesService.ts';
import { apuntarCambios } from '../../cocinas/cambiosACocina.ts';
import { recordarNotas } from '../../cocinas/notasEnPapel.ts';
import { exigirPrincipal } from '../../equipos/enlaceMaster.ts';
import { corregirRebajada } from '../../facturacion/cuentaReabierta.ts';
import { exigirSinFacturaFuera } from '../../verifactu/facturadoFuera.ts';
import { registrarLinea } from '../borrados/anulacionesService.ts';
import { cambiarPedido, exigirPedido, exigirSinPagar, pedidoAbierto } from '../cambios/cambiarPedido.ts';
import { sumarAlergias } from '../cambios/cambiosPedido.ts';
import { volverACocina } from '../cambios/estadosPedido.ts';
import { getPedidoCompleto } from '../lectura/pedidoCompleto.ts';
import { recalcularTotal } from '../precio/consumoPersonal.ts';
import { insertarCosteExtra, normalizarExtras } from '../precio/costesExtra.ts';
import {
  insertarLinea,
  type LineaPedida,
  leerCantidad,
  leerLineas,
  productoPedible,
  separarUnidades,
  sumarAIgual,
  valorarLinea,
} from './lineaNueva.ts';
import { anularLinea } from './lineasAnuladas.ts';
import { moverStockDeLinea } from './stockDePedido.ts';

/** What a call added, for whoever prints just that. */
export type Anadido = Pick<FilaLinea, 'producto_id' | 'cantidad' | 'notas' | 'detalle_json'> & {
  /** The line that has them now. */
  linea_id: number;
};

interface OpcionesAlAnadir {
  canal?: Canal | null;
  /** True: a waiter adds more before the kitchens hear of it. */
  diferir_impresion?: unknown;
}

/** Open accounts and waiters' orders print what was added at once; the others wait for «Listo». */
export const imprimeLoAnadido = (
  { evento, origen }: Pick<FilaPedido, 'evento' | 'origen'>,
  diferir: unknown,
): boolean => Boolean(evento) || (origen === 'camarero' && diferir !== true);

/** The order's state does not matter, as long as it is not paid. No JSON of the order shows its `anadido`. */
export function agregarItem(
  db: Base,
  pedidoId: number,
  { canal = null, diferir_impresion, ...linea }: LineaPedida & OpcionesAlAnadir,
): PedidoCompleto & { anadido: Anadido } {
  const { pedido, anadidos } = anadir(db, pedidoId, { lineas: [linea], canal, diferir_impresion });
  return Object.defineProperty(pedido, 'anadido', { value: anadidos[0] }) as ReturnType<typeof agregarItem>;
}

/** Several products and extra costs at once, or none of them. */
export function anadirALaCuenta(
  db: Base,
  pedidoId: number,
  {
    items,
    extras,
    alergias,
    ...opciones
  }: { items?: unknown; extras?: unknown; alergias?: unknown } & OpcionesAlAnadir,
): { pedido: PedidoCompleto; anadidos: Anadido[] } {
  const { id } = pedidoAbierto(db, pedidoId, 'añadir productos');
  const costes = normalizarExtras(extras);
  const lineas = leerLineas(items);
  if (!lineas.length && !costes.length) throw fallo('No hay nada que añadir', 400);
  return anadir(db, id, { lineas, costes, alergias, ...opciones });
}

export function agregarCosteExtra(db: Base, pedidoId: number, coste: unknown): PedidoCompleto {
  const costes = normalizarExtras([coste]);
  const { id } = pedidoAbierto(db, pedidoId, 'añadir un coste extra');
  return anadir(db, id, { costes }).pedido;
}

function anadir(
  db: Base,
  pedidoId: number,
  {
    lineas = [],
    costes = [],
    alergias,
    canal = null,
    diferir_impresion,
  }: { lineas?: LineaPedida[]; costes?: CosteExtra[]; alergias?: unknown } & OpcionesAlAnadir,
): { pedido: PedidoCompleto; anadidos: Anadido[] } {
  exigirPrincipal(db);
  const anadidos: Anadido[] = [];
  const pedido = cambiarPedido(db, pedidoId, (abierto) => {
    const { id } = abierto;
    exigirSinPagar(db, abierto, 'añadir productos');
    sumarAlergias(db, abierto, alergias);
    for (const linea of lineas) anadidos.push(anadirLinea(db, id, linea ?? {}, canal));
    for (const coste of costes) insertarCosteExtra(db, id, coste);
    recalcularTotal(db, id);
    volverACocina(
      db,
      id,
      anadidos.map(({ linea_id }) => linea_id),
    );
    if (anadidos.length && imprimeLoAnadido(abierto, diferir_impresion)) {
      apuntarCambios(db, id, normalizarAlergias(alergias).length ? undefined : ['anadido']);
    }
  });
  return { pedido, anadidos };
}

function anadirLinea(db: Base, pedidoId: number, pedida: LineaPedida, canal: Canal | null): Anadido {
  const producto = productoPedible(db, pedida.producto_id);
  exigirDisponiblesEnCanal(db, canal, [producto.id]);
  const valorada = valorarLinea(db, producto, pedida);
  const { producto_id, cantidad, detalle_json } = valorada;
  const notas = valorada.notas?.trim() || null;
  const linea = { ...valorada, notas, pendiente_cocina: cantidad };
  const linea_id = sumarAIgual(db, pedidoId, linea) ?? insertarLinea(db, pedidoId, linea);
  moverStockDeLinea(db, linea, -cantidad);
  return { producto_id, cantidad, notas, detalle_json, linea_id };
}

/**
 * How many of a line a change leaves. `desde` is what the screen showed: what another one has added or taken off
 * meanwhile stays so, and only whoever leaves none takes the line off.
 */
export function cantidadQueQueda(
  db: Base,
  pedidoId: number,
  itemId: number,
  { cantidad, desde }: { cantidad: unknown; desde?: unknown },
): number {
  const pedida = leerCantidad(cantidad);
  if (sinValor(desde)) return pedida;
  const sumadas = pedida - leerCantidad(desde);
  return Math.max(obtenerItem(db, pedidoId, itemId).cantidad + sumadas, Math.min(pedida, 1));
}

/** 0 or less takes the line off. */
export function actualizarCantidadItem(
  db: Base,
  pedidoId: number,
  itemId: number,
  valor: unknown,
): PedidoCompleto {
  const nueva = leerCantidad(valor);
  return cambiarLinea(db, pedidoId, itemId, (linea) => {
    const cambio = nueva - linea.cantidad;
    if (cambio < 0) return rebajar(db, linea, nueva);
    if (!cambio) return;
    exigirSinPagar(db, exigirPedido(db, linea.pedido_id), 'añadir productos');
    ponerCantidad(db, linea, nueva);
    volverACocina(db, linea.pedido_id, [linea.id]);
  });
}

export function eliminarItem(db: Base, pedidoId: number, itemId: number): PedidoCompleto {
  return cambiarLinea(db, pedidoId, itemId, (linea) => rebajar(db, linea, 0));
}

/** What is taken off a paid order goes back to the customer, and its invoice says so. */
function rebajar(db: Base, linea: FilaLinea, nueva: number): void {
  const { id, total, estado_pago } = exigirPedido(db, linea.pedido_id);
  exigirSinCobros(db, id);
  const pagado = estado_pago === 'pagado';
  if (pagado) {
    exigirSinFacturaFuera(db, id, 'El pedido ya está facturado: no se puede quitar nada de lo cobrado');
  }
  alRebajar(db, id, () => {
    if (nueva <= 0) anularLinea(db, linea);
    else {
      registrarLinea(db, { item: linea, cantidad: linea.cantidad - nueva, tipo: 'cantidad' });
      ponerCantidad(db, linea, nueva);
    }
    if (!pagado) return;
    // The lines of an order taken in words may be worth more than was paid for it.
    db.sql.run`UPDATE pedidos SET total = min(total, ${total}) WHERE id = ${id}`;
  });
  if (pagado) corregirRebajada(db, id);
}

function ponerCantidad(db: Base, linea: FilaLinea, nueva: number): void {
  const cambio = nueva - linea.cantidad;
  // Raising is adding: the new units wait for their kitchen. When lowering, a trigger drops those first.
  db.sql.run`UPDATE items_pedido SET cantidad = ${nueva},
    pendiente_cocina = pendiente_cocina + ${Math.max(cambio, 0)},
    adelantado_cocina = min(adelantado_cocina, ${nueva}) WHERE id = ${linea.id}`;
  moverStockDeLinea(db, linea, -cambio);
  recalcularTotal(db, linea.pedido_id);
}

export function actualizarNotasItem(
  db: Base,
  pedidoId: number,
  itemId: number,
  notas: unknown,
): PedidoCompleto {
  const nota = textoRecortado(notas, 'notas');
  return cambiarLinea(db, pedidoId, itemId, (linea) => ponerNota(db, linea, nota));
}

/** A note for one unit of several: that unit leaves for a line of its own, or for its equal. */
export function actualizarNotaUnidad(
  db: Base,
  pedidoId: number,
  itemId: number,
  notas: unknown,
): PedidoCompleto {
  const nota = textoRecortado(notas, 'notas');
  return cambiarLinea(db, pedidoId, itemId, (linea) => {
    if (linea.cantidad === 1) return ponerNota(db, linea, nota);
    exigirSinCobros(db, linea.pedido_id, 'separar unidades de una línea');
    if (nota === (linea.notas || null)) return;
    recordarNotas(db, getPedidoCompleto(db, linea.pedido_id));
    const unidad = { ...separarUnidades(db, linea, 1), notas: nota };
    if (!sumarAIgual(db, linea.pedido_id, unidad)) insertarLinea(db, linea.pedido_id, unidad);
  });
}

function ponerNota(db: Base, { id, pedido_id }: FilaLinea, nota: string | null): void {
  recordarNotas(db, getPedidoCompleto(db, pedido_id));
  db.sql.run`UPDATE items_pedido SET notas = ${nota} WHERE id = ${id}`;
}

function cambiarLinea(
  db: Base,
  pedidoId: number,
  itemId: number,
  trabajo: (linea: FilaLinea) => void,
): PedidoCompleto {
  return transaccion(db, () => {
    const linea = obtenerItem(db, pedidoId, itemId);
    trabajo(linea);
    db.sql.run`UPDATE pedidos SET updated_at = datetime('now') WHERE id = ${linea.pedido_id}`;
    return getPedidoCompleto(db, pedidoId) as PedidoCompleto;
  });
}

export function obtenerItem(db: Base, pedidoId: number, itemId: number): FilaLinea {
  const linea = db.sql
    .get<FilaLinea>`SELECT * FROM items_pedido WHERE id = ${itemId} AND pedido_id = ${pedidoId}`;
  if (!linea) throw fallo('línea de pedido no encontrada', 404);
  return linea;
}
