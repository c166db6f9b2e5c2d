// What the recycle bin says of its rows and of bringing them back.
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import { pluralizar } from '../../../../comun/textos.ts';
import type { PedidoBorrado, PedidoRecuperado, RecuperacionDeTodos } from '../../../../comun/tipos/pedido.ts';
import { diaYMes, fechaServidor, horaDeServidor } from '../../../utils/fechas.ts';

const LINEAS_A_LA_VISTA = 3;
/**
 * Limits only the failures that are spelled out; the rest are summed up in one last line.
 */
const FALLOS_A_LA_VISTA = 5;

export interface Recuperacion {
  texto: string;
  avisos: string[];
}

export const recuperacionDeUno = ({ pedido, completo, avisos }: PedidoRecuperado): Recuperacion => ({
  texto: `Pedido #${numeroDePedido(pedido)} recuperado${completo ? '' : ' (copia parcial)'}.`,
  avisos,
});

/**
 * Turns the server's counts into one sentence and a list of warnings, in the order in which they
 * are shown.
 */
export function recuperacionDeTodos({
  recuperados,
  parciales,
  avisos,
  fallidos,
}: RecuperacionDeTodos): Recuperacion {
  // With 7 failures this is 2, so five are named and «…y 2 más» follows; with 3 it is -2 and that
  // line is left out.
  const deMas = fallidos.length - FALLOS_A_LA_VISTA;
  // Each condition that does not hold leaves a false in the list, which the filter removes; with
  // nothing to warn of, avisos is empty and the dialog draws no band.
  return {
    texto: `${pluralizar(recuperados, 'pedido recuperado', 'pedidos recuperados')}.`,
    avisos: [
      parciales > 0 &&
        `${parciales} se han recuperado de forma parcial (se borraron antes de que Tavol guardara la copia completa).`,
      avisos > 0 &&
        `${avisos} tienen algo que revisar (por ejemplo, un cobro de una caja ya cerrada o un avisador ocupado).`,
      ...fallidos
        .slice(0, FALLOS_A_LA_VISTA)
        .map(({ numero, error }) => `El pedido #${numero} no se ha podido recuperar: ${error}`),
      deMas > 0 && `…y ${deMas} más que siguen en la lista.`,
    ].filter((aviso) => aviso !== false),
  };
}

/**
 * Five lines give, for example, «2× Café, 1× Té, 1× Pan y 2 más»; three or fewer are listed whole.
 */
export function resumenLineasBorradas(lineas: PedidoBorrado['lineas']): string {
  if (lineas.length === 0) return 'Sin líneas guardadas';
  const primeras = lineas
    .slice(0, LINEAS_A_LA_VISTA)
    .map(({ cantidad, producto }) => `${cantidad}× ${producto}`);
  const deMas = lineas.length - primeras.length;
  return `${primeras.join(', ')}${deMas > 0 ? ` y ${deMas} más` : ''}`;
}

/** "29/10, 11:16" */
export function fechaBorrado(texto: string): string {
  // A text that cannot be read as a date comes back unchanged instead of as a broken one.
  const fecha = fechaServidor(texto);
  return Number.isNaN(fecha.getTime()) ? texto : `${diaYMes(fecha)}, ${horaDeServidor(texto)}`;
}
