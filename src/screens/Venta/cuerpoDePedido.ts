// What is sent of the order in progress. The fields always come in the same order: the request key is a hash of it.
import type { CosteExtra, LineaNueva, NuevoPedido } from '../../../comun/tipos/pedido.ts';
import type { LineaEnCurso, PedidoEnCurso } from '../../utils/pedido/pedidoEnCurso.ts';
import { alergiasDePedido } from './alergiasDePedido.ts';

export const esParaRecoger = ({ destino }: PedidoEnCurso): boolean => destino === 'recogida';
export const esCumpleanos = ({ destino }: PedidoEnCurso): boolean => destino === 'cumpleanos';

/** Id of the open account that the order is added to; null when it is an order of its own. */
export const cuentaDeDestino = ({ destino }: PedidoEnCurso): number | null =>
  destino.startsWith('cuenta:') ? Number(destino.slice('cuenta:'.length)) : null;

export const esPedidoNormal = (pedido: PedidoEnCurso): boolean =>
  !esParaRecoger(pedido) && !esCumpleanos(pedido) && cuentaDeDestino(pedido) === null;

const lineaNueva = ({
  producto,
  cantidad,
  nota,
  menu,
  precioLibre,
  invitacion,
}: LineaEnCurso): LineaNueva => ({
  producto_id: producto.id,
  cantidad,
  ...(nota && { notas: nota }),
  ...(menu && { selecciones: menu.ids }),
  ...(precioLibre !== undefined && { precio_libre: precioLibre }),
  ...(invitacion && { invitacion }),
  ...(menu?.extras.length && { extras: menu.extras.map(({ texto, veces }) => ({ texto, cantidad: veces })) }),
});

export const lineasDePedido = ({ items }: PedidoEnCurso): LineaNueva[] => items.map(lineaNueva);

export const extrasDePedido = ({ extras }: PedidoEnCurso): CosteExtra[] =>
  extras.map(({ concepto, importe }) => ({ concepto, importe }));

interface DatosDeEnvio {
  avisador: number | null;
  camareroId: number | null;
  /** It is charged before anything of it prints. */
  cobrarAntes: boolean;
}

export function cuerpoDePedido(
  pedido: PedidoEnCurso,
  { avisador, camareroId, cobrarAntes }: DatosDeEnvio,
): NuevoPedido {
  const cumpleanos = esCumpleanos(pedido);
  const alergias = alergiasDePedido(pedido);
  return {
    ...(esParaRecoger(pedido)
      ? { tipo: 'recogida' }
      : { tipo: 'mesa', mesa_numero: pedido.mesaNumero.trim() }),
    ...(avisador && { avisador }),
    ...(camareroId && { camarero_id: camareroId }),
    items: lineasDePedido(pedido),
    extras: extrasDePedido(pedido),
    ...(alergias.length && { alergias }),
    ...(pedido.descuentoPersonal && { descuento_personal: true }),
    ...(cumpleanos && { evento: 'cumpleanos', evento_nombre: pedido.cumpleanosNombre.trim() }),
    ...(cobrarAntes && { cobrar_antes_de_imprimir: true }),
  };
}
