/*
 * Turns what a request or an intake asks for into a stored order and returns it as read back from
 * the database. Type, event, extras and items are checked first; then one transaction links the
 * customer, prices the lines, writes the order with its history, lines, stock and charges, works
 * out the total and sets up the printing. Pricing collects warnings in a shared list that the
 * order row, the history and the answer all use, so the lines are priced before the row is
 * written. The origin decides which of these steps apply.
 */
import { PORCENTAJE_CONSUMO } from '../../../../comun/consumoPersonal.ts';
import type { Canal } from '../../../../comun/tipos/canales.ts';
import {
  METODOS,
  type MetodoPago,
  type OrigenPedido,
  type PedidoCompleto,
  TIPOS_PEDIDO,
  type TipoPedido,
} from '../../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { sinValor, textoOpcional, textoRecortado } from '../../../utils/entradas.ts';
import { fallo } from '../../../utils/fallo.ts';
import { alergiasParaGuardar } from '../../catalogo/alergenosService.ts';
import { exigirDisponiblesEnCanal } from '../../catalogo/canalesService.ts';
import { type AvisoSin, textoAvisoSin } from '../../catalogo/precioLinea.ts';
import { cocinasSinComanda } from '../../cocinas/sinImprimir.ts';
import { normalizarMesa } from '../../config/mesasService.ts';
import { exigirPrincipal } from '../../equipos/enlaceMaster.ts';
import { apuntarAlEntrar } from '../../impresion/momentosImpresion.ts';
import { ticketAlCrear } from '../../impresion/politicaImpresion.ts';
import { camareroParaPedido } from '../../personal/camarerosService.ts';
import { equipoActual, usuarioIdActual } from '../../personal/usuarioContexto.ts';
import { exigirAvisadorLibre, normalizarAvisador } from '../cambios/avisadoresService.ts';
import { guardarPagaCon } from '../cambios/pagaCon.ts';
import { registrarHistorial } from '../lectura/historialPedido.ts';
import { getPedidoCompleto } from '../lectura/pedidoCompleto.ts';
import {
  insertarLinea,
  type LineaPedida,
  type LineaPorGuardar,
  leerLineas,
  productoPedible,
  valorarLinea,
} from '../lineas/lineaNueva.ts';
import { moverStockDeLinea } from '../lineas/stockDePedido.ts';
import { aplicarCargosAutomaticos } from '../precio/cargosAutomaticos.ts';
import { recalcularTotal } from '../precio/consumoPersonal.ts';
import { insertarCosteExtra, normalizarExtras } from '../precio/costesExtra.ts';
import { regalada } from '../precio/invitaciones.ts';
import { clienteDeLlamada, upsertCliente } from './clientesDePedido.ts';
import { siguienteNumeroDia } from './numeroDia.ts';
import { textoDeDireccion } from './textoDeVoz.ts';

/** What a request or an intake asks for; only the caller decides `origen`, `canal` and `cocina_retenida`. */
export interface DatosPedido {
  tipo?: unknown;
  items?: unknown;
  mesa_numero?: unknown;
  /**
   * Without it the order is linked to no customer, and no customer record is touched.
   */
  cliente?: { nombre?: unknown; telefono?: unknown } | null;
  notas?: unknown;
  direccion?: unknown;
  origen?: OrigenPedido;
  /** Menu that every product must be in; none checks nothing. */
  canal?: Canal | null;
  evento?: unknown;
  evento_nombre?: unknown;
  extras?: unknown;
  avisador?: unknown;
  pago_previsto?: unknown;
  cocina_retenida?: unknown;
  alergias?: unknown;
  paga_con?: unknown;
  /** Call of the central server's own voice: it gets its own words, and may name options by text. */
  voz_llamada_id?: unknown;
  aviso_menu?: unknown;
  /**
   * Cents; a fraction is rounded, and anything but a finite number is stored as null.
   */
  total_agente?: unknown;
  historial?: { evento: string; detalle?: string }[];
  camarero_id?: unknown;
  /**
   * Counts only for origin 'tpv'; the percentage stored is the fixed PORCENTAJE_CONSUMO, not a
   * value from here.
   */
  descuento_personal?: unknown;
}

export function createPedido(db: Base, datos: DatosPedido): PedidoCompleto {
  exigirPrincipal(db);
  const { origen = 'tpv', canal = null } = datos;
  const tipo = exigirTipo(datos.tipo);
  const evento = leerEvento(datos.evento);
  // For other types and for event accounts a given avisador is dropped without an error.
  const avisador = tipo === 'mesa' && !evento ? normalizarAvisador(datos.avisador) : null;
  if (evento && tipo !== 'mesa') throw fallo('Una cuenta de cumpleaños es siempre una cuenta de mesa', 400);
  const extras = normalizarExtras(datos.extras);
  const items = leerLineas(datos.items);
  // An event account may be opened empty and get its items later; any other order needs at least
  // one.
  if (!items.length && !evento) throw fallo('el pedido no tiene items', 400);
  // The list may hold empty entries, hence the optional access here and the empty object that
  // stands in for them when the lines are prepared.
  exigirDisponiblesEnCanal(
    db,
    canal,
    items.map((item) => item?.producto_id),
  );
  const camareroId = camareroParaPedido(db, datos.camarero_id);
  const avisosSin: AvisoSin[] = [];

  // A failure in any step takes back all the others, the customer's call count and the day's
  // number included.
  return transaccion(db, () => {
    exigirAvisadorLibre(db, avisador);
    const direccion = textoDeDireccion(datos.direccion) || null;
    const clienteId = clienteDelPedido(db, datos.cliente, { origen, tipo, direccion });
    // Must run before the INSERT: pricing fills avisosSin, and avisoDeMenu reads that list for the
    // order row.
    const lineas = items.map((item) => prepararLinea(db, item ?? {}, datos, avisosSin));
    const pedidoId = db.sql.run`INSERT INTO pedidos (tipo, mesa_numero, cliente_id, notas, direccion, origen,
        numero_dia, evento, evento_nombre, avisador, pago_previsto, cocina_retenida, usuario_id, alergias,
        voz_llamada_id, aviso_menu, total_agente, camarero_id, equipo, descuento_personal)
      VALUES (${tipo}, ${normalizarMesa(datos.mesa_numero)}, ${clienteId}, ${textoOpcional(datos.notas, 'notas')},
        ${direccion}, ${origen}, ${siguienteNumeroDia(db)}, ${evento},
        ${evento ? nombreDeCuenta(datos.evento_nombre) : null}, ${avisador}, ${metodoPrevisto(datos.pago_previsto)},
        ${datos.cocina_retenida && seRetiene(origen) ? 1 : 0}, ${usuarioIdActual()},
        ${alergiasParaGuardar(datos.alergias)}, ${textoOpcional(datos.voz_llamada_id, 'voz_llamada_id')},
        ${avisoDeMenu(datos.aviso_menu, avisosSin)}, ${centimosDeAgente(datos.total_agente)}, ${camareroId},
        ${equipoActual()}, ${datos.descuento_personal && origen === 'tpv' ? PORCENTAJE_CONSUMO : null})`
      .lastInsertRowid;
    // The caller's own entries go in first, then one entry for each warning found while pricing.
    for (const { evento: suceso, detalle } of datos.historial ?? []) {
      registrarHistorial(db, pedidoId, suceso, detalle);
    }
    for (const aviso of avisosSin) registrarHistorial(db, pedidoId, 'menu_sin_revisar', textoAvisoSin(aviso));
    for (const linea of lineas) {
      insertarLinea(db, pedidoId, linea);
      // The null is only a default: a detalle_json of the line itself overrides it. The quantity
      // is negative because the order takes from the stock.
      moverStockDeLinea(db, { detalle_json: null, ...linea }, -linea.cantidad);
    }
    for (const extra of extras) insertarCosteExtra(db, pedidoId, extra);
    // A web order has been paid at its own total, so no charge is added to it here.
    if (origen !== 'web') aplicarCargosAutomaticos(db, pedidoId, tipo);
    // Comes after lines, extras and automatic charges, so that all of them are stored when the
    // total is worked out.
    recalcularTotal(db, pedidoId);
    if (!sinValor(datos.paga_con)) guardarPagaCon(db, pedidoId, datos.paga_con);
    // An event account opened without items gets no printing row.
    if (items.length) crearImpresion(db, pedidoId, { origen, tipo });
    // Read only now, so that the answer holds the charges and the total written above.
    const pedido = getPedidoCompleto(db, pedidoId) as PedidoCompleto;
    if (avisosSin.length) pedido.avisos_sin = avisosSin.map((aviso) => textoAvisoSin(aviso));
    const sinComanda = origen === 'tpv' ? cocinasSinComanda(db, pedido) : [];
    if (sinComanda.length) pedido.cocinas_sin_comanda = sinComanda;
    return pedido;
  });
}

/**
 * Only the exact values of TIPOS_PEDIDO pass; there is no trimming or change of case as there is
 * for the event.
 */
export function exigirTipo(valor: unknown): TipoPedido {
  const tipo = TIPOS_PEDIDO.find((conocido) => conocido === valor);
  if (!tipo) throw fallo('tipo de pedido inválido', 400);
  return tipo;
}

/** What the order is to print. A customer ticket that is not due on entry counts as dealt with. */
export function crearImpresion(
  db: Base,
  pedidoId: number,
  pedido: { origen: OrigenPedido; tipo: TipoPedido; pagado?: boolean },
): void {
  const estado = ticketAlCrear(db, pedido) ? 'pendiente' : 'enviado';
  db.sql.run`INSERT INTO impresiones (pedido_id, estado) VALUES (${pedidoId}, ${estado})`;
  apuntarAlEntrar(db, pedidoId);
}

/**
 * Spelling is forgiven: ' Cumpleaños ' is trimmed, put in lower case and written with n, which
 * gives 'cumpleanos'. Empty means no event; any other word fails with 400.
 */
function leerEvento(valor: unknown): 'cumpleanos' | null {
  const evento = String(valor ?? '')
    .trim()
    .toLowerCase()
    .replace('cumpleaños', 'cumpleanos');
  if (!evento) return null;
  if (evento !== 'cumpleanos') throw fallo('Tipo de cuenta no válido', 400);
  return evento;
}

const nombreDeCuenta = (valor: unknown): string | null =>
  textoOpcional(valor, 'evento_nombre')?.trim().slice(0, 80) || null;

/**
 * An unknown method is stored as null and does not stop the order.
 */
const metodoPrevisto = (valor: unknown): MetodoPago | null =>
  METODOS.find((conocido) => conocido === valor) ?? null;

/**
 * Orders from 'retell' and 'web' go to the kitchen at once, even if cocina_retenida is set.
 */
const seRetiene = (origen: OrigenPedido): boolean => origen !== 'retell' && origen !== 'web';

const centimosDeAgente = (total: unknown): number | null =>
  typeof total === 'number' && Number.isFinite(total) ? Math.round(total) : null;

/**
 * One mark is kept, by rank: 'revisar' wins over warnings from pricing, and these win over
 * 'corregido'. Any other value without warnings gives null.
 */
function avisoDeMenu(aviso: unknown, avisosSin: AvisoSin[]): string | null {
  if (aviso === 'revisar') return aviso;
  if (avisosSin.length) return 'sin';
  return aviso === 'corregido' ? aviso : null;
}

function clienteDelPedido(
  db: Base,
  cliente: DatosPedido['cliente'],
  { origen, tipo, direccion }: { origen: OrigenPedido; tipo: TipoPedido; direccion: string | null },
): number | null {
  if (!cliente) return null;
  const nombre = textoRecortado(cliente.nombre, 'cliente.nombre');
  const telefono = textoRecortado(cliente.telefono, 'cliente.telefono');
  // Only calls go through clienteDeLlamada, which may count the call and store the address; for
  // other origins the address stays on the order alone.
  if (origen !== 'retell') return upsertCliente(db, { nombre, telefono });
  return clienteDeLlamada(db, tipo, { nombre, telefono, direccion });
}

/**
 * A 'retell' order without voz_llamada_id may lack obligatory options; every other order must
 * bring them. With voz_llamada_id, what a dish is to leave out is checked too, and findings land
 * in avisos.
 */
function prepararLinea(db: Base, item: LineaPedida, datos: DatosPedido, avisos: AvisoSin[]): LineaPorGuardar {
  const { origen = 'tpv' } = datos;
  const vozPropia = Boolean(datos.voz_llamada_id);
  const producto = productoPedible(db, item.producto_id);
  const linea = valorarLinea(db, producto, item, {
    exigirObligatorios: origen !== 'retell' || vozPropia,
    avisoVoz: vozPropia,
    validarSin: vozPropia,
    avisos,
  });
  if (!item.invitacion) return linea;
  const regalo = regalada(linea, item.invitacion);
  // The gift holds only at the 'tpv' and for a product without a free price; otherwise the line
  // keeps its normal price.
  return origen === 'tpv' && !producto.precio_libre ? regalo : linea;
}
