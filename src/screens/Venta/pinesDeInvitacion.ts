// PINs typed for the treats of the order in progress, so that sending it does not ask for them again.
import type { LineaNueva, TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import type { Pines } from '../../utils/servidor/cachePines.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';

const tecleados = new Map<string, string>();

const pinDe = (tipo: TipoInvitacion): string => (tipo === 'consumo_personal' ? 'supervisor' : 'invitaciones');

/** Has the person in charge allow a treat; fails when refused, marked `cancelado` when given up. */
export async function pedirPinInvitacion(tipo: TipoInvitacion): Promise<void> {
  const pin = await clienteApi.comprobarPin(pinDe(tipo));
  if (pin) tecleados.set(pinDe(tipo), pin);
}

export function pinesDelPedido(lineas: readonly LineaNueva[]): Pines {
  const pines: Pines = {};
  for (const { invitacion } of lineas) {
    const pin = invitacion && tecleados.get(pinDe(invitacion));
    if (pin) pines[pinDe(invitacion)] = pin;
  }
  return pines;
}

export const olvidarPines = (): void => tecleados.clear();
