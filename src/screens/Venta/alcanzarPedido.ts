import { almacenPedido } from '../../utils/pedido/almacenPedido.ts';
import type { IntentoDeEnvio } from '../../utils/pedido/pedidoEnCurso.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { trasElClic } from '../../utils/toques.ts';
import { cambiosTardios, type NotaTardia, notaAlDia } from './loEnviado.ts';

/**
 * What was changed in an order while it was on its way: the notes go after their lines, and the kitchens are told.
 * Whoever is changing a line finishes first. Gives, in words, what did not reach the order.
 */
export async function alcanzarPedido(): Promise<string[]> {
  const perdidos = new Set<string>();
  let conNotas = false;
  for (;;) {
    await almacenPedido.sinRetoques();
    await trasElClic();
    const pedido = almacenPedido.leer();
    const { intento } = pedido;
    if (!intento?.hecho) return [];
    const { notas, otros } = cambiosTardios(pedido, intento);
    const [tardia] = notas;
    if (!tardia) {
      // What a printer fails to say shows on the order's card.
      if (conNotas) clienteApi.imprimirPendientesPedido(intento.hecho.pedido).catch(() => {});
      return [...perdidos, ...otros];
    }
    const { lugar, linea, nota } = tardia;
    if (await ponerNota(intento.hecho, tardia)) conNotas = true;
    else perdidos.add(`«${linea.nombre}»`);
    const items = intento.items.with(lugar, { ...linea, nota });
    almacenPedido.poner((ahora) => ({ ...ahora, intento: { ...intento, items } }));
  }
}

async function ponerNota(
  { pedido, lineas }: NonNullable<IntentoDeEnvio['hecho']>,
  { lugar, linea, nota }: NotaTardia,
): Promise<boolean> {
  try {
    const guardada = (await clienteApi.getPedido(pedido)).items.find(({ id }) => id === lineas[lugar]);
    if (!guardada) return false;
    await clienteApi.actualizarNotasItem(pedido, guardada.id, notaAlDia(guardada.notas, linea.nota, nota));
    return true;
  } catch {
    return false;
  }
}
