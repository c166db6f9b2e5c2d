// The kitchen ticket: what one kitchen has to prepare for an order. It shows no prices and no phone number.
import { textoAlergias } from '../../../comun/alergenos.ts';
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { observacionesDe } from '../../../comun/observaciones.ts';
import type { LineaPedido, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { fechaDeUtc } from '../../utils/fechas.ts';
import { diaYHora, tipoPedido } from '../impresion/datosDeTicket.ts';
import * as escpos from '../impresion/escpos.ts';
import { modificacionesDeCocina } from './modificacionesCocina.ts';
import { esInterna, type LineaDeComanda, restoDeComanda, rolEnSigue, sinCocinaConAjustes } from './sigue.ts';

export type LineaImpresa = LineaDeComanda &
  Pick<LineaPedido, 'cantidad' | 'notas' | 'producto_familia_orden' | 'partes_extra' | 'partes_elegidas'>;

export type PedidoDeComanda = Pick<
  PedidoCompleto,
  | 'id'
  | 'numero_dia'
  | 'tipo'
  | 'mesa_numero'
  | 'evento'
  | 'evento_nombre'
  | 'avisador'
  | 'direccion'
  | 'alergias'
  | 'created_at'
  | 'web'
  | 'origen'
  | 'notas'
> & { cliente?: { nombre: string | null }; items: LineaImpresa[]; items_anulados: LineaImpresa[] };

export interface OpcionesDeComanda {
  /** Without an id: the bar's copy, on which every line counts as its own. */
  cocina: { id: number | null; nombre: string };
  nombreLocal?: string;
  /** One more large row under the kitchen's name. */
  titulo?: string;
  /** Printed in place of the order's creation. */
  fecha?: Date;
  conAnulados?: boolean;
}

// Characters that fit on 80 mm paper, less a few: a printer that breaks a row by itself cuts words.
const ANCHO_NORMAL = 46;
/** Font B at double size. */
const ANCHO_GRANDE = 30;
const ANCHO_AVISO = 22;
const SANGRIA = 3;
const SEPARADOR = '-'.repeat(48);
const TITULO_RESTO = 'sigue, sigue';

// Dots, 8 to the millimetre. Never 10: print filters take that byte for a line feed.
const HUECO_MODIFICACIONES = 20;
const HUECO_ENTRE_MODIFICACIONES = 14;

export function construirComandaCocina(pedido: PedidoDeComanda, opciones: OpcionesDeComanda): Buffer {
  const { propias, hayResto, resto } = repartirLineas(pedido, opciones);
  return Buffer.concat([
    escpos.iniciar(),
    escpos.seleccionarCodepage(),
    escpos.centrar(true),
    ...cabecera(pedido, opciones),
    escpos.centrar(false),
    ...escribirProductos(propias, true),
    ...(hayResto
      ? [
          renglon(SEPARADOR),
          escpos.centrar(true),
          ...grande(TITULO_RESTO),
          escpos.centrar(false),
          renglon(),
          ...escribirProductos(resto, false),
        ]
      : []),
    escpos.avanzar(4),
    escpos.cortar(),
  ]);
}

function repartirLineas(pedido: PedidoDeComanda, opciones: OpcionesDeComanda) {
  const { cocina, conAnulados = false } = opciones;
  const { id } = cocina;
  const esPropia = (linea: LineaImpresa) => !esInterna(linea) && (id === null || linea.cocina === id);
  const anuladas = conAnulados ? pedido.items_anulados : [];
  const propias = [
    ...pedido.items.filter(esPropia).toSorted(porFamilia),
    ...anuladas.filter(esPropia).toSorted(porFamilia).map(marcarAnulada),
  ];
  if (id === null) return { propias, hayResto: false, resto: [] };
  const { haySigue, detallados } = restoDeComanda(pedido.items, id, pedido.tipo);
  const anuladasDetalladas = anuladas
    .filter((linea) => sinCocinaConAjustes(linea) && rolEnSigue(linea, id, pedido.tipo) === 'detalle')
    .map(marcarAnulada);
  return {
    propias,
    hayResto: haySigue || anuladasDetalladas.length > 0,
    resto: [...detallados, ...anuladasDetalladas].toSorted(
      (una, otra) => (una.cocina ?? Infinity) - (otra.cocina ?? Infinity) || porFamilia(una, otra),
    ),
  };
}

const porFamilia = (una: LineaImpresa, otra: LineaImpresa): number =>
  una.producto_familia_orden - otra.producto_familia_orden;

const marcarAnulada = (linea: LineaImpresa): LineaImpresa =>
  esDictada(linea)
    ? { ...linea, notas: `${linea.notas} - ANULADO` }
    : { ...linea, producto_nombre: `${linea.producto_nombre} - ANULADO` };

/** The free text of a phone order stands in place of a dish. */
const esDictada = ({ producto_nombre, notas }: LineaImpresa): boolean =>
  producto_nombre === PRODUCTO_TELEFONO && Boolean(notas);

function cabecera(pedido: PedidoDeComanda, { cocina, nombreLocal, titulo, fecha }: OpcionesDeComanda) {
  const { avisador, cliente, direccion, alergias, created_at } = pedido;
  const local = nombreLocal?.trim().toUpperCase();
  const tipo = tipoPedido(pedido);
  const observaciones = observacionesDe(pedido);
  const destino = [cliente?.nombre, direccion].flatMap((dato) => escpos.envolver(dato ?? '', ANCHO_NORMAL));
  return [
    ...(local ? [renglon(local)] : []),
    escpos.texto('Pedido Nº '),
    ...grande(String(numeroDePedido(pedido))),
    ...(avisador ? [escpos.texto('AV: '), ...grande(String(avisador))] : []),
    ...(tipo ? enNegrita([tipo]) : []),
    renglon(diaYHora(fecha ?? fechaDeUtc(created_at)).join(' ')),
    ...(destino.length ? [renglon(), ...enNegrita(destino)] : []),
    renglon(),
    ...(alergias.length ? aviso(`ALERGIA: ${textoAlergias(alergias)}`) : []),
    ...grande(cocina.nombre.toUpperCase(), ...(titulo ? [titulo] : [])),
    renglon(),
    ...(observaciones ? aviso(observaciones) : []),
  ];
}

/** As large as the dishes: whoever cooks must not miss it. */
const aviso = (texto: string): Buffer[] => [...grande(...escpos.envolver(texto, ANCHO_AVISO)), renglon()];

const renglon = (contenido = ''): Buffer => escpos.texto(`${contenido}\n`);

const enNegrita = (renglones: string[]): Buffer[] => [
  escpos.negrita(true),
  ...renglones.map(renglon),
  escpos.negrita(false),
];

const grande = (...renglones: string[]): Buffer[] => [
  escpos.negrita(true),
  escpos.tamanoTexto(true),
  ...renglones.map(renglon),
  escpos.tamanoTexto(false),
  escpos.negrita(false),
];

interface Fila {
  texto: string;
  /** Paper to feed before it, so that each modification stands apart. */
  hueco?: number;
}

/** The block stands in the middle of the paper as a whole: its quantities stay aligned. */
function escribirProductos(lineas: LineaImpresa[], conNegrita: boolean): Buffer[] {
  if (!lineas.length) return [];
  const filas = lineas.flatMap((linea) => [...filasDeLinea(linea), { texto: '' }]);
  const masLarga = Math.max(...filas.map(({ texto }) => texto.length));
  const margen = ' '.repeat(Math.max(0, Math.floor((ANCHO_GRANDE - masLarga) / 2)));
  // Chosen again for each row, so that none can come out in another size.
  const letra = [escpos.fuenteB(true), escpos.negrita(conNegrita), escpos.tamanoTexto(true)];
  return [
    ...filas.flatMap(({ texto, hueco }) => [
      ...(hueco ? [escpos.avanzarPuntos(hueco)] : []),
      ...(texto ? [...letra, renglon(margen + texto)] : [renglon()]),
    ]),
    escpos.tamanoTexto(false),
    escpos.negrita(false),
    escpos.fuenteB(false),
  ];
}

function filasDeLinea(linea: LineaImpresa): Fila[] {
  const { cantidad, producto_nombre, notas } = linea;
  const dictada = esDictada(linea);
  const plato = dictada ? notas : producto_nombre;
  const nombre = escpos
    .envolver(`${cantidad} ${plato}`, ANCHO_GRANDE - 1, { sangria: ' '.repeat(SANGRIA) })
    // Wrapping makes one blank of two: the second one after the quantity comes now.
    .map((texto, i): Fila => ({ texto: i ? texto : texto.replace(' ', '  ') }));
  const modificaciones = dictada
    ? []
    : modificacionesDeCocina(notas, linea.partes_extra, linea.partes_elegidas);
  return [
    ...nombre,
    ...modificaciones.flatMap(({ texto, sangria }, cual) =>
      escpos.envolver(texto, ANCHO_GRANDE - sangria, { sangria: ' ' }).map(
        (trozo, i): Fila => ({
          texto: ' '.repeat(sangria) + trozo,
          ...(i ? {} : { hueco: cual ? HUECO_ENTRE_MODIFICACIONES : HUECO_MODIFICACIONES }),
        }),
      ),
    ),
  ];
}
