// The invoice on 80 mm paper.
import { eurosSinSimbolo, eurosTexto } from '../../../../comun/dinero.ts';
import { lineasDeDireccion } from '../../../../comun/direccionFactura.ts';
import { conComa, etiquetaFormaPago, fechaES, TITULOS_DE_FACTURA } from '../../../../comun/textosFactura.ts';
import { fechaDeUtc } from '../../../utils/fechas.ts';
import * as escpos from '../../impresion/escpos.ts';
import { avisosDeFactura, type Emisor, type FacturaEnTicket, llevaCliente, notaAlPie } from './rotulos.ts';

const ANCHO = 48;
const ANCHO_DESCRIPCION = 27;
const RAYA = '-'.repeat(ANCHO);

export function construirTicketFactura(factura: FacturaEnTicket, emisor: Emisor): Buffer {
  const { estado, total_original: original = null, forma_pago } = factura;
  const nota = notaAlPie(factura);
  return Buffer.concat([
    escpos.iniciar(),
    escpos.seleccionarCodepage(),
    ...encabezado(factura, emisor),
    ...[
      ...(llevaCliente(factura) ? cliente(factura) : []),
      RAYA,
      columnas('Cant', 'Descripción', 'Precio', 'Total'),
      ...factura.lineas.flatMap(renglonesDeLinea),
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

function fechaYHora({ fecha, emitida_at }: FacturaEnTicket): string {
  const emitida = fechaDeUtc(emitida_at);
  return fechaES(fecha) + (Number.isNaN(emitida.getTime()) ? '' : ` ${emitida.toTimeString().slice(0, 5)}`);
}

function cliente(factura: FacturaEnTicket): string[] {
  const datos = [
    factura.cliente_nombre ?? '',
    ...(factura.cliente_nif ? [`NIF: ${factura.cliente_nif}`] : []),
  ];
  const trozos = [...datos, ...lineasDeDireccion(factura)].flatMap((dato) => partir(dato, ANCHO - 2));
  return [RAYA, 'Cliente:', ...trozos.map((trozo) => `  ${trozo}`)];
}

function renglonesDeLinea({
  descripcion,
  cantidad,
  precio_unitario,
  descuento,
  total,
}: FacturaEnTicket['lineas'][number]): string[] {
  const [primero = '', ...resto] = partir(descripcion, ANCHO_DESCRIPCION);
  return [
    columnas(conComa(cantidad), primero, eurosSinSimbolo(precio_unitario), eurosSinSimbolo(total)),
    ...[...resto, ...(descuento ? [`Dto. -${eurosSinSimbolo(descuento)}`] : [])].map(
      (texto) => `     ${texto}`,
    ),
  ];
}

/** An amount too wide for its column makes the row longer: it is never cut. */
const columnas = (cantidad: string, descripcion: string, precio: string, total: string): string =>
  [cantidad.padStart(4), descripcion.padEnd(ANCHO_DESCRIPCION), precio.padStart(7), total.padStart(7)].join(
    ' ',
  );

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
  if (grande) bytes = entre(escpos.tamanoTexto, bytes);
  return negrita ? entre(escpos.negrita, bytes) : bytes;
}

const centrado = (texto: string, estilo?: Estilo): Buffer => entre(escpos.centrar, renglon(texto, estilo));

const entre = (orden: (activa: boolean) => Buffer, bytes: Buffer): Buffer =>
  Buffer.concat([orden(true), bytes, orden(false)]);
