// The allergies of the order in progress: those declared for it, and those that its table or its account brings.
import type { CuentaAbierta } from '../../../comun/tipos/pedido.ts';
import type { PedidoEnCurso } from '../../utils/pedido/pedidoEnCurso.ts';

/** What its table's guests had declared before; nothing once the order is for somebody else. */
export const alergiasDeMesa = ({ deMesa, mesaNumero, destino }: PedidoEnCurso): readonly string[] =>
  deMesa?.mesa === mesaNumero && ['normal', 'cumpleanos'].includes(destino) ? deMesa.alergias : [];

export const alergiasDePedido = (pedido: PedidoEnCurso): string[] => [
  ...new Set([...alergiasDeMesa(pedido), ...pedido.alergias]),
];

/** What its dishes are held against. */
export const alergiasPorVigilar = (pedido: PedidoEnCurso, cuentas: readonly CuentaAbierta[]): string[] => [
  ...alergiasDePedido(pedido),
  ...(cuentas.find(({ id }) => pedido.destino === `cuenta:${id}`)?.alergias ?? []),
];

/** The whole list as the user leaves it. */
export const declararAlergias =
  (alergias: readonly string[]) =>
  (pedido: PedidoEnCurso): PedidoEnCurso => {
    const deMesa = alergiasDeMesa(pedido);
    const quedan = deMesa.filter((alergia) => alergias.includes(alergia));
    return {
      ...pedido,
      alergias: alergias.filter((alergia) => !quedan.includes(alergia)),
      ...(pedido.deMesa && deMesa.length && { deMesa: { ...pedido.deMesa, alergias: quedan } }),
    };
  };

export const quitarAlergiasDeMesa = ({ deMesa: _, ...pedido }: PedidoEnCurso): PedidoEnCurso => pedido;
