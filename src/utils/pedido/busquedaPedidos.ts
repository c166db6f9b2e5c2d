// Finds an order by whatever is at hand: a dish, a name, a phone, a pager, an amount.
import { eurosSinSimbolo } from '../../../comun/dinero.ts';
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import { clave as normalizarBusqueda } from '../../../comun/nombres.ts';
import type {
  CobroPedido,
  DatosWeb,
  EstadoPedido,
  FilaPedido,
  LineaPedido,
  OrigenPedido,
  TipoPedido,
} from '../../../comun/tipos/pedido.ts';
import { fechaServidor, horaDeServidor } from '../fechas.ts';

/** Lists carry more or less of an order: what one lacks is not found. */
export interface PedidoBuscable extends Partial<Omit<FilaPedido, 'alergias'>> {
  cliente?: { nombre?: string | null; telefono?: string | null } | null;
  web?: Pick<DatosWeb, 'codigo'> | null;
  items?: readonly Pick<LineaPedido, 'producto_nombre' | 'notas'>[];
  cobros?: readonly Pick<CobroPedido, 'comensal' | 'metodo'>[];
}

/**
 * These words are searched by substring, so "domi" already finds a delivery. The Record type makes
 * the compiler ask for an entry when a new type is added.
 */
const PALABRAS_TIPO: Record<TipoPedido, string> = {
  mesa: 'mesa',
  delivery: 'delivery domicilio reparto',
  recogida: 'recogida recoger',
};

/**
 * An accepted order also carries "pendiente", so that word finds both states.
 */
const PALABRAS_ESTADO: Record<EstadoPedido, string> = {
  pendiente: 'pendiente',
  aceptado: 'pendiente aceptado',
  en_preparacion: 'en preparacion preparando',
  listo: 'listo',
  en_reparto: 'en reparto',
  entregado: 'entregado finalizado',
  cancelado: 'cancelado',
};

const PALABRAS_ORIGEN: Record<OrigenPedido, string> = {
  retell: 'telefono llamada voz retell',
  kiosko: 'kiosko autoservicio cliente movil',
  camarero: 'camarero movil tablet',
  web: 'web online carta internet',
  tpv: 'manual local tpv',
};

/**
 * Added only while the order is not paid; afterwards metodo_pago supplies the word.
 */
const PALABRAS_PAGO_PREVISTO = { efectivo: 'pago en efectivo', tarjeta: 'pago con tarjeta' };

/**
 * Digits are required, so a bare "avisador" stays an ordinary word. The spaces around a match are
 * checked but not consumed, which lets two pagers in a row both match. The g flag is needed, as
 * matchAll throws without it.
 */
const PATRON_AVISADOR =
  /(?<=^| )(?:avisadores|avisador|aviso|avis|avi|av)\.? *(?:n[º°o]?\.? *)?#?(\d+)(?= |$)/g;

/** The very same list for an empty query. */
export function filtrarPedidos<P extends PedidoBuscable>(pedidos: readonly P[], consulta = ''): readonly P[] {
  // Query and order texts go through the same normalizing, which is what lets "champinones" find
  // "champiñones".
  const texto = normalizarBusqueda(consulta);
  if (!texto) return pedidos;
  // Number drops leading zeros, so "avisador 03" compares as 3.
  const avisadores = [...texto.matchAll(PATRON_AVISADOR)].map(([, numero]) => Number(numero));
  // Pager phrases are cut out so that their digits are not searched again as bare numbers: "aviso
  // #7 quesos" leaves only "quesos". The filter drops the empty pieces left by the spaces.
  const palabras = texto.replace(PATRON_AVISADOR, '').split(' ').filter(Boolean);
  // Two different pager numbers find nothing, as an order holds one. With pagers alone the word
  // list is empty and coincideBusqueda accepts the order.
  return pedidos.filter(
    (pedido) =>
      avisadores.every((numero) => numero === pedido.avisador) && coincideBusqueda(pedido, palabras),
  );
}

/** Every word must be found, each wherever it is. */
function coincideBusqueda(pedido: PedidoBuscable, palabras: readonly string[]): boolean {
  const { productos, todo } = textosBusqueda(pedido);
  return palabras
    .map((palabra) => palabra.replace(/^#/, ''))
    .every((palabra) =>
      /^\d+$/.test(palabra) ? coincideNumero(pedido, palabra, productos) : todo.includes(palabra),
    );
}

/** A bare number is never looked for in quantities, amounts or dates: it would find every order. */
function coincideNumero(pedido: PedidoBuscable, palabra: string, productos: string): boolean {
  // "0010" becomes "10", while a lone "0" stays because a digit must follow the zeros removed. The
  // phone check below uses the word as typed.
  const numero = palabra.replace(/^0+(?=\d)/, '');
  // Splitting at non-digits gives whole numbers: "Salto de la Reja 16, 3B" yields 16 and 3, so "1"
  // does not match. Empty pieces do no harm, since the number sought has at least one digit.
  const enteros = `${pedido.direccion ?? ''} ${productos}`.split(/\D+/);
  // The day's number hides the id whenever there is one. Missing fields turn into the text
  // "undefined", which equals no number. Only the phone is searched by part, and only from three
  // digits on.
  return (
    [pedido.avisador, pedido.numero_dia ?? pedido.id, pedido.mesa_numero?.trim(), ...enteros].some(
      (dato) => String(dato) === numero,
    ) ||
    (palabra.length >= 3 && soloDigitos(pedido.cliente?.telefono).includes(palabra))
  );
}

/**
 * A missing phone gives empty text, which contains no digits to match.
 */
const soloDigitos = (texto: string | null | undefined): string => (texto ?? '').replace(/\D/g, '');

/**
 * Dropping falsy parts lets callers write `condition && text` without "false" or "undefined"
 * becoming searchable.
 */
const juntar = (partes: unknown[]): string => normalizarBusqueda(partes.filter(Boolean).join(' '));

/**
 * The products are returned apart because bare numbers are looked for in them, but not in the full
 * text with its amounts and dates.
 */
function textosBusqueda(pedido: PedidoBuscable): { productos: string; todo: string } {
  const { cliente, tipo, estado, pago_previsto, items = [], cobros = [] } = pedido;
  // The system's phone line loses its name but keeps its notes, so "automatico" finds nothing
  // while "oregano" in the notes does.
  const productos = juntar(
    items.flatMap((linea) => [
      linea.producto_nombre !== PRODUCTO_TELEFONO && linea.producto_nombre,
      linea.notas,
    ]),
  );
  // An order without `estado_pago` counts as unpaid, and one without `origen` as "tpv". The total
  // is compared with undefined so that 0 stays searchable; 2040 cents are found as "20,40".
  const todo = juntar([
    productos,
    cliente?.nombre,
    cliente?.telefono,
    pedido.direccion,
    pedido.mesa_numero && `mesa ${pedido.mesa_numero}`,
    pedido.evento === 'cumpleanos' && `cumpleanos cuenta abierta ${pedido.evento_nombre ?? ''}`,
    tipo && PALABRAS_TIPO[tipo],
    estado && PALABRAS_ESTADO[estado],
    pedido.avisador && `avisador ${pedido.avisador}`,
    PALABRAS_ORIGEN[pedido.origen ?? 'tpv'],
    pedido.web?.codigo,
    ...(pedido.estado_pago === 'pagado'
      ? ['pagado']
      : ['sin pagar pendiente de pago', pago_previsto && PALABRAS_PAGO_PREVISTO[pago_previsto]]),
    pedido.metodo_pago,
    pedido.notas,
    ...cobros.flatMap(({ comensal, metodo }) => [comensal, metodo]),
    pedido.total !== undefined && `${eurosSinSimbolo(pedido.total)} eur`,
    fechaHoraBusqueda(pedido.created_at),
  ]);
  return { productos, todo };
}

/** "5/3/2026 09:05" */
function fechaHoraBusqueda(texto = ''): string {
  // Missing text makes an invalid date. The check must come before horaDeServidor, because
  // formatting an invalid date throws and would break the whole search.
  const fecha = fechaServidor(texto);
  if (Number.isNaN(fecha.getTime())) return '';
  return `${fecha.getDate()}/${fecha.getMonth() + 1}/${fecha.getFullYear()} ${horaDeServidor(texto)}`;
}
