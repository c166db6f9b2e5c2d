// The invoice on 80 mm paper.
import { fechaES } from '../../../../comun/dias.ts';
import { eurosSinSimbolo, eurosTexto } from '../../../../comun/dinero.ts';
import { lineasDeDireccion } from '../../../../comun/direccionFactura.ts';
import { conComa, etiquetaFormaPago, TITULOS_DE_FACTURA } from '../../../../comun/textosFactura.ts';
import { fechaDeUtc } from '../../../utils/fechas.ts';
import * as escpos from '../../impresion/escpos.ts';
import { avisosDeFactura, type Emisor, type FacturaEnTicket, llevaCliente, notaAlPie } from './rotulos.ts';

/**
 * Characters of normal size in one line. Large letters take twice the width, so the TOTAL line is
 * laid out in half of it, 24.
 */
const ANCHO = 48;
const RAYA = '-'.repeat(ANCHO);

/**
 * Joins the printer's bytes in the order of the paper. Start-up and code page come before any
 * text, and the cut comes last, after feeding enough paper. The middle parts are built as plain
 * texts and become bytes only in `renglon`, while `encabezado` returns bytes because its lines
 * differ in style.
 */
export function construirTicketFactura(factura: FacturaEnTicket, emisor: Emisor): Buffer {
  // An absent original total is treated like null, and then the cancelled amount is not printed.
  const { estado, total_original: original = null, forma_pago } = factura;
  const nota = notaAlPie(factura);
  return Buffer.concat([
    escpos.iniciar(),
    escpos.seleccionarCodepage(),
    ...encabezado(factura, emisor),
    ...[
      ...(llevaCliente(factura) ? cliente(factura) : []),
      RAYA,
      ...tablaDeLineas(factura.lineas),
      RAYA,
      ...desglose(factura),
    ].map((texto) => renglon(texto)),
    renglon(escpos.alinear('TOTAL', eurosTexto(factura.total), ANCHO / 2), { negrita: true, grande: true }),
    ...[
      ...(estado === 'anulada' && original !== null
        ? [aDosLados('Importe anulado', eurosTexto(original))]
        : []),
      ...(forma_pago ? [aDosLados('Forma de pago', etiquetaFormaPago(forma_pago))] : []),
      ...(nota ? ['', ...partir(nota)] : []),
    ].map((texto) => renglon(texto)),
    ...(emisor.pie ? [renglon(''), ...partir(emisor.pie).map((texto) => centrado(texto))] : []),
    escpos.avanzar(4),
    escpos.cortar(),
  ]);
}

/**
 * An empty address yields one empty line from `partir`, which the filter removes. Long notices are
 * split first and each piece is centred on its own, so that the critical ones stay bold on every
 * line.
 */
const encabezado = (factura: FacturaEnTicket, { nombre, nif, direccion, telefono }: Emisor): Buffer[] => [
  centrado(nombre, { negrita: true, grande: true }),
  ...[nif && `NIF: ${nif}`, ...partir(direccion), telefono && `Tel. ${telefono}`]
    .filter(Boolean)
    .map((texto) => centrado(texto)),
  renglon(RAYA),
  centrado(TITULOS_DE_FACTURA[factura.tipo], { negrita: true }),
  centrado(factura.numero_texto, { negrita: true, grande: true }),
  centrado(fechaYHora(factura)),
  ...(factura.pedido_numero ? [centrado(`Pedido n.º ${factura.pedido_numero}`)] : []),
  ...avisosDeFactura(factura).flatMap(({ texto, critico }) =>
    partir(texto).map((trozo) => centrado(trozo, { negrita: critico })),
  ),
];

/**
 * The day is the invoice's own date and the time comes from the moment of issue, in the server's
 * time zone. When that moment cannot be read, the date stands alone.
 */
function fechaYHora({ fecha, emitida_at }: FacturaEnTicket): string {
  const emitida = fechaDeUtc(emitida_at);
  return fechaES(fecha) + (Number.isNaN(emitida.getTime()) ? '' : ` ${emitida.toTimeString().slice(0, 5)}`);
}

function cliente(factura: FacturaEnTicket): string[] {
  const datos = [
    factura.cliente_nombre ?? '',
    ...(factura.cliente_nif ? [`NIF: ${factura.cliente_nif}`] : []),
  ];
  // Wrapped at 46 characters, as the indent of two brings each line back to 48.
  const trozos = [...datos, ...lineasDeDireccion(factura)].flatMap((dato) => partir(dato, ANCHO - 2));
  return [RAYA, 'Cliente:', ...trozos.map((trozo) => `  ${trozo}`)];
}

/** Each column of figures is as wide as its widest one, and the description has what is left of the paper. */
function tablaDeLineas(lineas: FacturaEnTicket['lineas']): string[] {
  // The figures become text once, so the widths are measured on exactly what is printed. Rows keep
  // the index of their line, which is how they are matched below.
  const cifras = lineas.map(({ cantidad, precio_unitario, total }) => [
    conComa(cantidad),
    eurosSinSimbolo(precio_unitario),
    eurosSinSimbolo(total),
  ]);
  // The minimum leaves room for the headings and is all that remains when there are no lines.
  const anchoDe = (columna: number, minimo: number) =>
    Math.max(minimo, ...cifras.map((fila) => fila[columna]?.length ?? 0));
  const [deCantidad, dePrecio, deTotal] = [anchoDe(0, 4), anchoDe(1, 7), anchoDe(2, 7)];
  // The 3 are the spaces between the four columns. With the minimum widths, 48 - 4 - 7 - 7 - 3
  // leaves 27 for the description.
  const deDescripcion = ANCHO - deCantidad - dePrecio - deTotal - 3;
  const fila = ([cantidad = '', precio = '', total = '']: string[], descripcion: string) =>
    [
      cantidad.padStart(deCantidad),
      descripcion.padEnd(deDescripcion),
      precio.padStart(dePrecio),
      total.padStart(deTotal),
    ].join(' ');
  return [
    fila(['Cant', 'Precio', 'Total'], 'Descripción'),
    ...lineas.flatMap(({ descripcion, descuento }, n) => {
      // Only the first piece of a description shares its line with the figures. The others, and
      // the discount if there is one, are indented by the quantity column and its space, so they
      // start right under the description.
      const [primero = '', ...resto] = partir(descripcion, deDescripcion);
      if (descuento) resto.push(`Dto. -${eurosSinSimbolo(descuento)}`);
      return [fila(cifras[n] ?? [], primero), ...resto.map((texto) => ' '.repeat(deCantidad + 1) + texto)];
    }),
  ];
}

/**
 * With a single rate the base needs no percentage; with several, each base names its own so that
 * it can be matched with its tax.
 */
const desglose = ({ desglose: grupos }: FacturaEnTicket): string[] =>
  grupos.flatMap(({ tipo, base, cuota }) => [
    aDosLados(grupos.length === 1 ? 'Base imponible' : `Base ${conComa(tipo)} %`, eurosTexto(base)),
    aDosLados(`IVA ${conComa(tipo)} %`, eurosTexto(cuota)),
  ]);

const aDosLados = (izquierda: string, derecha: string): string => escpos.alinear(izquierda, derecha, ANCHO);

/** An empty text is one empty line. */
function partir(texto: string, ancho = ANCHO): string[] {
  const trozos = escpos.envolver(texto, ancho, { conGrupos: false });
  return trozos.length ? trozos : [''];
}

interface Estilo {
  negrita?: boolean;
  grande?: boolean;
}

function renglon(texto: string, { negrita, grande }: Estilo = {}): Buffer {
  // The printer's table has no long dash.
  let bytes = escpos.texto(`${texto.replaceAll('—', '-')}\n`);
  // The line feed is already in the bytes, so size and bold are switched off after the line ends.
  // Bold wraps size: the last one switched on is the first switched off.
  if (grande) bytes = entre(escpos.tamanoTexto, bytes);
  return negrita ? entre(escpos.negrita, bytes) : bytes;
}

const centrado = (texto: string, estilo?: Estilo): Buffer => entre(escpos.centrar, renglon(texto, estilo));

/**
 * Each order is undone right after its text, so no style leaks into the next line and the lines
 * can be moved freely.
 */
const entre = (orden: (activa: boolean) => Buffer, bytes: Buffer): Buffer =>
  Buffer.concat([orden(true), bytes, orden(false)]);
