// The customer ticket: the owner's template filled with an order, as text and as printer bytes.
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { leerPlantilla } from './archivoPlantilla.ts';
import { type DatosTicket, datosDePedido } from './datosDeTicket.ts';
import * as escpos from './escpos.ts';

export interface DatosTicketImpreso extends DatosTicket {
  /** Payment link, printed as a QR code where the template says. */
  qrUrl?: string | null;
  /** A line on how the order is to be paid, at the end. */
  avisoPago?: string;
}

const MARCAS = /\[\/?(?:CENTRAR|NEGRITA|GRANDE)\]/g;
const MARCADOR = /\{\{\s*(\w+)\s*\}\}/g;
const SOLO_UN_MARCADOR = /^\{\{\s*(\w+)\s*\}\}$/;

/** A line that holds only one of these goes away when there is no such datum. */
const MARCADORES_OPCIONALES: readonly string[] = [
  'emisor',
  'nif',
  'direccion_local',
  'factura',
  'avisador',
  'tipo_pedido',
  'camarero',
  'datos_cliente',
  'bases_iva',
];

/** The line of the tax id, after the marks that it begins with. */
const LINEA_DE_NIF = /^((?:\[\/?[A-Z]+\])*)(?=.*\{\{\s*nif\s*\}\})/m;

/** Keeps the format marks and `{{qr}}`. */
export const construirTicketTexto = (pedido: PedidoCompleto, datos: DatosTicket): string =>
  sustituirDatos(leerPlantilla(), datosDePedido(pedido, datos));

export const sustituirDatos = (plantilla: string, valores: Record<string, string>): string =>
  quitarLineasVacias(conEmisor(plantilla, valores.emisor), valores).replace(
    MARCADOR,
    (tal, nombre: string) => (Object.hasOwn(valores, nombre) ? `${valores[nombre]}` : tal),
  );

/** Whoever edited the template may have typed the company into it. */
const conEmisor = (plantilla: string, emisor = ''): string =>
  soloLetras(plantilla).includes(soloLetras(emisor))
    ? plantilla
    : plantilla.replace(LINEA_DE_NIF, '$1{{emisor}}\n');

const soloLetras = (texto: string): string => texto.replace(/[^\p{L}\p{N}]/gu, '').toLowerCase();

function quitarLineasVacias(plantilla: string, valores: Record<string, string>): string {
  const lineas: string[] = [];
  // What a dropped line opened or closed still holds for the next one.
  let marcas = '';
  for (const linea of plantilla.split('\n')) {
    const nombre = SOLO_UN_MARCADOR.exec(linea.replace(MARCAS, '').trim())?.[1] ?? '';
    if (MARCADORES_OPCIONALES.includes(nombre) && !valores[nombre]) {
      marcas += (linea.match(MARCAS) ?? []).join('');
    } else {
      lineas.push(marcas + linea);
      marcas = '';
    }
  }
  return [...lineas, ...(marcas ? [marcas] : [])].join('\n');
}

const ORDENES = new Map([
  ['[CENTRAR]', escpos.centrar(true)],
  ['[/CENTRAR]', escpos.centrar(false)],
  ['[NEGRITA]', escpos.negrita(true)],
  ['[/NEGRITA]', escpos.negrita(false)],
  ['[GRANDE]', escpos.tamanoTexto(true)],
]);
const PIEZAS = /(\[\/?(?:CENTRAR|NEGRITA|GRANDE)\]|\{\{\s*qr\s*\}\})/;
const NO_SUELTAN_LA_GRANDE = /^\[\/?(?:CENTRAR|NEGRITA)\]$/;

export function construirTicketEscPos(pedido: PedidoCompleto, datos: DatosTicketImpreso): Buffer {
  const { qrUrl, avisoPago } = datos;
  const bytes = [escpos.iniciar(), escpos.seleccionarCodepage()];
  // The large letter ends only after the line feed of its line: the feed takes the height it finds.
  let porSoltar = false;
  for (const pieza of construirTicketTexto(pedido, datos).split(PIEZAS)) {
    if (!pieza) continue;
    let resto = pieza;
    if (porSoltar && !NO_SUELTAN_LA_GRANDE.test(pieza)) {
      const salto = /^\r?\n/.exec(pieza)?.[0] ?? '';
      resto = pieza.slice(salto.length);
      bytes.push(escpos.texto(salto), escpos.tamanoTexto(false));
      porSoltar = false;
    }
    const orden = ORDENES.get(resto);
    if (orden) bytes.push(orden);
    else if (resto === '[/GRANDE]') porSoltar = true;
    else if (!PIEZAS.test(resto)) bytes.push(escpos.texto(resto));
    else if (qrUrl) bytes.push(escpos.qr(qrUrl));
  }
  if (porSoltar) bytes.push(escpos.tamanoTexto(false));
  if (avisoPago) {
    bytes.push(
      escpos.centrar(true),
      escpos.negrita(true),
      escpos.texto(`${avisoPago}\n`),
      escpos.negrita(false),
      escpos.centrar(false),
    );
  }
  return Buffer.concat([...bytes, escpos.avanzar(4), escpos.cortar()]);
}
