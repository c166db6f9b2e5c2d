// The words of a print rule, and what is left of one when it is copied to another order type.
import { pluralizar } from '../../../../comun/textos.ts';
import {
  type AjustesImpresion,
  type ImpresionPedidos,
  MOMENTOS,
  type MomentoCocina,
  type MomentoImpresion,
  type ReglaImpresion,
} from '../../../../comun/tipos/impresion.ts';
import type { TipoPedido } from '../../../../comun/tipos/pedido.ts';

/**
 * The long text labels the options and the short one goes inside the summary. The Record type
 * makes a new moment fail to compile until it has both.
 */
const MOMENTOS_IMPRESION: Readonly<Record<MomentoImpresion, { largo: string; corto: string }>> = {
  entrar: { largo: 'Al entrar el pedido', corto: 'al entrar el pedido' },
  preparar: { largo: 'Al pasar a «En preparación» (al aceptarlo)', corto: 'al pasar a «En preparación»' },
  reparto: {
    largo: 'Al pasar a «En reparto» (al salir con el repartidor)',
    corto: 'al pasar a «En reparto»',
  },
  manual: { largo: 'Solo a mano (con los botones de imprimir)', corto: 'solo a mano' },
};

/**
 * Each piece brings its own leading comma, so the parts can be joined with nothing between them.
 */
const QR_EN_RESUMEN = { heredar: '', si: ', con QR de pago', no: ', sin QR' };

export function resumenReglaImpresion(regla: AjustesImpresion, cocinas: ImpresionPedidos['cocinas']): string {
  const cuando = (momento: MomentoImpresion, detalle: string) =>
    `${MOMENTOS_IMPRESION[momento].corto} (${detalle})`;
  // Two copies, printer 'Barra', qr 'no' and ticket_pagados 'no' give "2 copias en Barra, sin QR,
  // salvo si ya viene pagado".
  const delTicket = [
    textoCopias(regla.ticket_copias),
    regla.impresora && ` en ${regla.impresora}`,
    QR_EN_RESUMEN[regla.qr],
    regla.ticket_pagados === 'no' ? ', salvo si ya viene pagado' : '',
  ].join('');
  const partes = [
    `Ticket: ${regla.ticket === 'si' ? cuando(regla.ticket_cuando, delTicket) : 'no se imprime'}`,
    ...cocinas.map(({ id, nombre }) => {
      const momento = regla[campoDeCocina(id)];
      return `${nombre}: ${momento === 'no' ? 'no imprime' : cuando(momento, textoCopias(regla.cocinas_copias))}`;
    }),
  ];
  return `${partes.join(' · ')}.`;
}

/**
 * Taking id and nombre out keeps the target type from receiving the identity of the origin. The
 * three moments are then adapted: 'reparto' becomes 'entrar' outside delivery, while 'no' and
 * 'manual' pass unchanged.
 */
export function reglaPara(tipo: TipoPedido, { id, nombre, ...regla }: ReglaImpresion): AjustesImpresion {
  const suyo = <M extends MomentoCocina>(momento: M) => momentoPara(tipo, momento);
  return {
    ...regla,
    ticket_cuando: suyo(regla.ticket_cuando),
    cocina1_cuando: suyo(regla.cocina1_cuando),
    cocina2_cuando: suyo(regla.cocina2_cuando),
  };
}

/** The same moment in that type; on entry where it has none such. */
export const momentoPara = <M extends MomentoCocina>(tipo: TipoPedido, momento: M): M | 'entrar' =>
  existeEn(tipo, momento) ? momento : 'entrar';

/**
 * The options follow the order of MOMENTOS.
 */
export const momentosDeTipo = (tipo: TipoPedido) =>
  MOMENTOS.filter((momento) => existeEn(tipo, momento)).map((value) => ({
    value,
    label: MOMENTOS_IMPRESION[value].largo,
  }));

export const textoCopias = (n: number): string => pluralizar(n, 'copia', 'copias');

/**
 * Rules have two kitchen fields; any id other than 1 reads and writes the second.
 */
export const campoDeCocina = (id: number) => (id === 1 ? 'cocina1_cuando' : 'cocina2_cuando');

/**
 * The one place that ties 'reparto' to delivery; both the options offered and the copied rules
 * depend on it.
 */
const existeEn = (tipo: TipoPedido, momento: MomentoCocina): boolean =>
  momento !== 'reparto' || tipo === 'delivery';
