// How an order is named and read on its card and in its dialog.
import { porDevolver } from '../../../comun/devolucion.ts';
import { formatoEuros } from '../../../comun/dinero.ts';
import { PRODUCTO_TELEFONO, PRODUCTOS_DE_SISTEMA } from '../../../comun/filasDeSistema.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { tieneComanda } from '../../../comun/papelDeCocina.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { DatosWeb, FilaPedido, LineaPedido, PedidoListado } from '../../../comun/tipos/pedido.ts';
import { diaYMes, fechaHoy, fechaIso, fechaServidor, horaDeServidor } from '../../utils/fechas.ts';

const [, ...CONCEPTOS_COSTE_EXTRA] = PRODUCTOS_DE_SISTEMA;

export const FACTURA_RECHAZADA = 'Factura rechazada por la AEAT';

type Linea = Pick<LineaPedido, 'producto_nombre'>;
type Numerado = Pick<FilaPedido, 'id' | 'numero_dia'>;

/** A dish dictated by phone: its note is all that names it. */
export const esDictada = (linea: Linea): boolean => linea.producto_nombre === PRODUCTO_TELEFONO;

export const nombreDeLinea = (linea: LineaPedido): string =>
  esDictada(linea) ? (linea.notas ?? '') : linea.producto_nombre;

export const esCosteExtra = (linea: Linea): boolean =>
  CONCEPTOS_COSTE_EXTRA.some((concepto) => concepto === linea.producto_nombre);

/** "#0007" */
export const numeroConCeros = (pedido: Numerado): string =>
  `#${String(numeroDePedido(pedido)).padStart(4, '0')}`;

/** " (Sin carne) (Sin cebolla)" */
export const notasEntreParentesis = (notas: string | null): string =>
  partesDeNota(notas)
    .map((parte) => ` (${parte})`)
    .join('');

/** "09:05" today, "28/03 23:40" on another day. */
export function horaPedido(texto: string, hoy = fechaHoy()): string {
  const fecha = fechaServidor(texto);
  if (Number.isNaN(fecha.getTime())) return '';
  return `${fechaIso(fecha) === hoy ? '' : `${diaYMes(fecha)} `}${horaDeServidor(texto)}`;
}

export const COCINA_CON_COMANDA = 'La cocina ya tiene su comanda: avísala.';

/** Somebody is cooking from its ticket, and goes on with it until told. */
export const estaEnCocina = ({ estado, impresiones_cocina }: PedidoListado): boolean =>
  estado !== 'en_reparto' &&
  estado !== 'entregado' &&
  impresiones_cocina.some(({ cocina }) => tieneComanda({ impresiones_cocina }, cocina));

/** Cents that go back to the cards of web customers if these orders go now; those of a rejected one are owed already. */
export const aDevolverDeLaWeb = (pedidos: readonly PedidoListado[]): number =>
  pedidos
    .filter(
      ({ web, estado }) =>
        web && web.estado_web !== 'rechazado' && estado !== 'entregado' && estado !== 'cancelado',
    )
    .reduce((suma, pedido) => suma + porDevolver(pedido, 0), 0);

export const textoDeDevolucionWeb = (importe: number): string =>
  `Pagado en la web: hay que devolver ${formatoEuros(importe)} a la tarjeta del cliente. Quedará como devolución pendiente en Ajustes > Carta web.`;

/** Empty unless it is a web order that the house has accepted. */
export const textoAceptado = (web: DatosWeb | null): string =>
  web?.estado_web === 'aceptado' ? conPuntos('Aceptado', web.minutos ? `${web.minutos} min` : '') : '';

/** `sin` is what the warning about a removal adds to its question. */
export function textoAvisoMenu(aviso: FilaPedido['aviso_menu'], sin = ''): string {
  if (aviso === 'corregido') return '⚠ Menú corregido automáticamente: revisa';
  return aviso === 'sin' ? `⚠ Revisar un «sin»: no es un ingrediente${sin}` : '⚠ Revisar menú';
}
