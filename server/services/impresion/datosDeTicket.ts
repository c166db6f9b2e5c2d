// What each placeholder of the customer ticket stands for. Prices already hold their VAT.
import { PORCENTAJE_CONSUMO } from '../../../comun/consumoPersonal.ts';
import { eurosSinSimbolo, eurosTexto } from '../../../comun/dinero.ts';
import { sinImporte } from '../../../comun/extras.ts';
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import { colapsar } from '../../../comun/nombres.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { DesgloseIva } from '../../../comun/tipos/factura.ts';
import type { LineaAnulada, LineaPedido, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { fechaDeUtc, ymdLocal } from '../../utils/fechas.ts';
import { lineasCobradas } from '../pedidos/lineas/lineasCobradas.ts';
import { NOMBRE_PRODUCTO_COSTE_EXTRA } from '../pedidos/lineas/productosInternos.ts';
import { CONCEPTOS_AUTOMATICOS } from '../pedidos/precio/cargosAutomaticos.ts';
import { importesDescuento, precioDeCarta } from '../pedidos/precio/consumoPersonal.ts';
import { alinear, envolver } from './escpos.ts';
import { eur } from './lineasTicket.ts';

export interface DatosTicket {
  nombreLocal?: string | null;
  /** VAT rate of the products that have none of their own. */
  ivaPorcentaje?: number;
  /** The company's own name, when the restaurant goes by another. */
  emisor?: string;
  nif?: string;
  direccionLocal?: string;
  /** Number of the order's invoice. */
  factura?: string;
  /**
   * Printed only together with factura; an empty or absent label becomes "Factura".
   */
  facturaEtiqueta?: string;
  /** The invoice's own VAT, which it rounds line by line; without it the ticket works out the order's. */
  desglose?: readonly DesgloseIva[];
  /**
   * Adds the voided lines, marked ANULADO, after the charged ones; off by default.
   */
  conAnulados?: boolean;
}

const ANCHO_TICKET = 48;
const ANCHO_CANT = 4;
const ANCHO_IMPORTE = 7;
/**
 * The 3 are the single spaces between the four columns: 48 - 4 - 14 - 3 leaves 27 for the
 * description.
 */
const ANCHO_DESCRIPCION = ANCHO_TICKET - ANCHO_CANT - 2 * ANCHO_IMPORTE - 3;

/**
 * Takes cents, and fills the given width with the label on one side and the amount on the other.
 */
const renglon = (izquierda: string, centimos: number, ancho = ANCHO_TICKET): string =>
  alinear(izquierda, eurosTexto(centimos), ancho);

/** Values of all placeholders by name; `qr` is none of them, since it is not text. */
export function datosDePedido(pedido: PedidoCompleto, datos: DatosTicket): Record<string, string> {
  // desgloseDelTicket receives the raw datos and applies its own default rate, so the 10 here and
  // the one there must stay equal.
  const { ivaPorcentaje = 10, conAnulados = false, factura } = datos;
  const { cliente, direccion, avisador, camarero_nombre: camarero } = pedido;
  const [fecha, hora] = diaYHora(fechaDeUtc(pedido.created_at));
  const grupos = desgloseDelTicket(pedido, datos);
  // Adds up whole cents over all rates; the sums become text only at the end.
  const suma = (campo: 'base' | 'cuota') => grupos.reduce((total, grupo) => total + grupo[campo], 0);
  return {
    local: datos.nombreLocal ?? '',
    emisor: envolver(datos.emisor ?? '', ANCHO_TICKET).join('\n'),
    nif: datos.nif ?? '',
    direccion_local: lineasDireccionLocal(datos.direccionLocal ?? ''),
    numero_pedido: String(numeroDePedido(pedido)),
    factura: factura ? `${datos.facturaEtiqueta || 'Factura'} ${factura}` : '',
    avisador: avisador ? `AV: [NEGRITA][GRANDE]${avisador}[/GRANDE][/NEGRITA]` : '',
    tipo_pedido: tipoPedido(pedido),
    fecha,
    hora,
    camarero: camarero ? `Camarero: ${camarero}` : '',
    datos_cliente: lineasCliente(pedido),
    cabecera_items: CABECERA_ITEMS,
    tabla_items: tablaItems(pedido, conAnulados),
    total_grande: renglon('TOTAL', pedido.total, ANCHO_TICKET / 2),
    bases_iva: basesIva(grupos, ivaPorcentaje),

    // Only templates of the older list design use the rest.
    cliente: cliente?.nombre || '-',
    telefono: cliente?.telefono || '-',
    tipo: tipoLinea(pedido),
    direccion: direccion || '-',
    items: listaItems(pedido, conAnulados),
    subtotal: eur(suma('base')),
    iva: eur(suma('cuota')),
    iva_porcentaje: grupos.length > 1 ? 'varios' : String(grupos[0]?.tipo ?? ivaPorcentaje),
    desglose_iva: grupos.length > 1 ? grupos.map(lineaDesglose).join('\n') : '',
    total: eur(pedido.total),
  };
}

/** "25/09/2026" and "21:05", in this PC's time. */
export const diaYHora = (instante: Date): [dia: string, hora: string] => [
  ymdLocal(instante).split('-').reverse().join('/'),
  instante.toTimeString().slice(0, 5),
];

type DatosDeTipo = Pick<PedidoCompleto, 'tipo' | 'mesa_numero' | 'evento' | 'evento_nombre'>;

/**
 * Whatever is neither a table nor a pickup reads as a delivery. A birthday at table 5 for Ana
 * gives "MESA 5 - CUMPLEAÑOS Ana"; a missing table number shows as "?".
 */
function tipoLinea({ tipo, mesa_numero: mesa, evento, evento_nombre: nombre }: DatosDeTipo): string {
  if (tipo !== 'mesa') return tipo === 'recogida' ? 'RECOGIDA' : 'DELIVERY';
  const cumple = evento === 'cumpleanos' ? ` - CUMPLEAÑOS${nombre ? ` ${nombre}` : ''}` : '';
  return `MESA ${mesa || '?'}${cumple}`;
}

/** Empty for a counter sale that is eaten in: it has no table to name. */
export const tipoPedido = (pedido: DatosDeTipo): string =>
  pedido.tipo === 'mesa' && !pedido.mesa_numero && !pedido.evento ? '' : tipoLinea(pedido);

/** «Grande, extra bacón +1,20 €» gives « (Grande) (extra bacón)». */
const formatearModificaciones = (notas: string | null | undefined): string =>
  entreParentesis(modificaciones(notas));

/**
 * Each part brings its own leading space, so the result can be glued to a name, and no parts give
 * an empty string.
 */
const entreParentesis = (partes: string[]): string => partes.map((parte) => ` (${parte})`).join('');

/**
 * Amounts come off before the filter, so a part left empty prints no bare parentheses. The last
 * step touches only parts that begin with "sin" and end in a parenthesis: the example becomes "sin
 * orégano - 1/2 Barbacoa".
 */
const modificaciones = (notas: string | null | undefined): string[] =>
  partesDeNota(notas)
    .map((parte) => sinImporte(colapsar(parte)))
    .filter(Boolean)
    // No parenthesis stands inside another: «sin orégano (1/2 Barbacoa)» loses its own.
    .map((parte) => parte.replace(/^(sin\s.*?)\s*\(([^()]*)\)$/i, '$1 - $2'));

type Linea = Pick<LineaPedido | LineaAnulada, 'producto_nombre' | 'notas'>;

/**
 * A note that is one of the automatic concepts stands as it is; any other gets "Extra: " in front,
 * and an empty one reads "Extra: coste extra".
 */
const textoCosteExtra = ({ notas }: Linea): string =>
  CONCEPTOS_AUTOMATICOS.includes(notas ?? '') ? `${notas}` : `Extra: ${notas || 'coste extra'}`;

/** How a line reads to the customer. */
export function nombreYDetalles(linea: Linea): { nombre: string; detalles: string[] } {
  const { producto_nombre: nombre, notas } = linea;
  // For these internal products the note is the text of the line, so it takes the place of the
  // name and is not repeated as a detail.
  if (nombre === PRODUCTO_TELEFONO) return { nombre: notas || nombre, detalles: [] };
  if (nombre === NOMBRE_PRODUCTO_COSTE_EXTRA) return { nombre: textoCosteExtra(linea), detalles: [] };
  return { nombre, detalles: modificaciones(notas) };
}

function descripcion(linea: Linea): string {
  const { nombre, detalles } = nombreYDetalles(linea);
  return nombre + entreParentesis(detalles);
}

const CABECERA_ITEMS = [
  'Cant'.padEnd(ANCHO_CANT),
  'Descripción'.padEnd(ANCHO_DESCRIPCION),
  'Precio'.padStart(ANCHO_IMPORTE),
  'Total'.padStart(ANCHO_IMPORTE),
].join(' ');

/**
 * Charged lines come first, then voided ones, then the discount, which is shown once at the foot:
 * each line carries its precioDeCarta price.
 */
function tablaItems(pedido: PedidoCompleto, conAnulados: boolean): string {
  const columna = (centimos: number) => eurosSinSimbolo(centimos).padStart(ANCHO_IMPORTE);
  const filas = pedido.items.flatMap((linea) => {
    const precio = precioDeCarta(linea);
    return filasDeLinea(linea, `${columna(precio)} ${columna(precio * linea.cantidad)}`);
  });
  // Voided extra costs are left out. ANULADO is padded to 15 columns, the width of both amounts
  // and the space between them.
  const anuladas = conAnulados
    ? pedido.items_anulados
        .filter((linea) => linea.producto_nombre !== NOMBRE_PRODUCTO_COSTE_EXTRA)
        .flatMap((linea) => filasDeLinea(linea, 'ANULADO'.padStart(2 * ANCHO_IMPORTE + 1)))
    : [];
  return [...filas, ...anuladas, ...filasDescuento(pedido)].join('\n');
}

/**
 * The text wraps in what the amounts leave. With 15 columns of amounts, 48 - 3 - 15 - 2 is 28,
 * capped at 27; with 17 it is 26, so a wide price shortens the description instead of overflowing
 * the paper.
 */
function filasDeLinea(linea: Linea & { cantidad: number }, importes: string): string[] {
  // One column less than its heading.
  const cantidad = String(linea.cantidad).padStart(ANCHO_CANT - 1);
  // Amounts that are wider than their columns take from it.
  const ancho = Math.min(ANCHO_DESCRIPCION, ANCHO_TICKET - cantidad.length - importes.length - 2);
  // The default keeps the quantity and amounts on the paper even if wrapping gives no text.
  const [primera = '', ...resto] = envolver(descripcion(linea), ancho);
  return [
    `${cantidad} ${primera.padEnd(ancho)} ${importes}`,
    ...resto.map((continuacion) => ' '.repeat(ANCHO_CANT + 1) + continuacion),
  ];
}

export const textoDescuento = (pedido: PedidoCompleto): string =>
  `Consumo personal -${pedido.descuento_personal ?? PORCENTAJE_CONSUMO} %`;

/**
 * The discount arrives as a positive number and is negated here; when it is zero there is no rule
 * and no subtotal either.
 */
function filasDescuento(pedido: PedidoCompleto): string[] {
  const { sinDescuento, descuento } = importesDescuento(pedido.items);
  if (!descuento) return [];
  return [
    '-'.repeat(ANCHO_TICKET),
    renglon('Subtotal', sinDescuento),
    renglon(textoDescuento(pedido), -descuento),
  ];
}

/**
 * One line per item, without prices. Extra costs show no quantity, and the minus of the discount
 * is written by hand because eur gets the positive amount.
 */
function listaItems(pedido: PedidoCompleto, conAnulados: boolean): string {
  const { sinDescuento, descuento } = importesDescuento(pedido.items);
  return [
    ...pedido.items.map((linea) =>
      linea.producto_nombre === NOMBRE_PRODUCTO_COSTE_EXTRA
        ? textoCosteExtra(linea)
        : `x${linea.cantidad} ${descripcion(linea)}`,
    ),
    ...(conAnulados ? pedido.items_anulados : []).map(
      (linea) =>
        `x${linea.cantidad} ${linea.producto_nombre}${formatearModificaciones(linea.notas)} - ANULADO`,
    ),
    ...(descuento ? [`Subtotal: ${eur(sinDescuento)}`, `${textoDescuento(pedido)}: -${eur(descuento)}`] : []),
  ].join('\n');
}

/**
 * Rows without a value disappear with their label, so an order with no customer data gives an
 * empty string.
 */
const lineasCliente = ({ cliente, direccion }: PedidoCompleto): string =>
  [
    ['Cliente', cliente?.nombre],
    ['Tel', cliente?.telefono],
    ['Dirección', direccion],
  ]
    .filter(([, valor]) => valor)
    .flatMap(([etiqueta, valor]) => envolver(`${etiqueta}: ${valor}`, ANCHO_TICKET, { sangria: '  ' }))
    .join('\n');

/** Street and town on lines of their own: they part at the last comma. */
function lineasDireccionLocal(direccion: string): string {
  const texto = direccion.trim();
  const coma = texto.lastIndexOf(',');
  // "Calle Mayor, 5, Madrid" parts into "Calle Mayor, 5" and "Madrid". With no comma, or only one
  // at the very start, the address stays whole.
  const partes = coma > 0 ? [texto.slice(0, coma), texto.slice(coma + 1)] : [texto];
  return partes.flatMap((parte) => envolver(parte, ANCHO_TICKET)).join('\n');
}

/**
 * An invoice's breakdown wins even when it is an empty list; only an absent one is worked out from
 * the order.
 */
export const desgloseDelTicket = (
  pedido: PedidoCompleto,
  { desglose, ivaPorcentaje = 10 }: DatosTicket,
): readonly DesgloseIva[] => desglose ?? desgloseIva(pedido, ivaPorcentaje);

/** By rate, rising. The VAT is what the rounded base leaves of the total, so that both always add up. */
function desgloseIva(pedido: PedidoCompleto, tasaGeneral: number): DesgloseIva[] {
  const totales = new Map<number, number>();
  for (const { iva_facturado, producto_iva_porcentaje, importe } of lineasCobradas(pedido)) {
    // The rate already invoiced goes before the product's, and that before the general one. A rate
    // of 0 is valid, which is why this uses ?? and not ||.
    const tasa = iva_facturado ?? producto_iva_porcentaje ?? tasaGeneral;
    totales.set(tasa, (totales.get(tasa) ?? 0) + importe);
  }
  return [...totales]
    .sort(([una], [otra]) => una - otra)
    .map(([tipo, total]) => {
      // For 1000 cents at 10 %, 1000 / 1.1 rounds to 909 and the VAT is 91. Rounding both apart
      // could miss the total by a cent.
      const base = Math.round(total / (1 + tipo / 100));
      return { tipo, base, cuota: total - base, total };
    });
}

/**
 * The rate is named beside the base only when there are several. With no groups, two zero rows at
 * the general rate keep the block from being empty.
 */
function basesIva(grupos: readonly DesgloseIva[], tasaGeneral: number): string {
  const conTasa = grupos.length > 1;
  return (grupos.length ? grupos : [{ tipo: tasaGeneral, base: 0, cuota: 0 }])
    .flatMap(({ tipo, base, cuota }) => [
      renglon(conTasa ? `Base ${tipo} %` : 'Base imponible', base),
      renglon(`IVA ${tipo} %`, cuota),
    ])
    .join('\n');
}

const lineaDesglose = ({ tipo, base, cuota }: DesgloseIva): string =>
  `Base ${tipo}%: ${eur(base)} - IVA ${tipo}%: ${eur(cuota)}`;
