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
    const hecho = await ponerNota(intento.hecho, tardia);
    if (hecho) conNotas = true;
    else perdidos.add(`«${linea.nombre}»`);
    const items = intento.items.with(lugar, { ...linea, nota });
    almacenPedido.poner((ahora) => ({ ...ahora, intento: { ...intento, ...(hecho && { hecho }), items } }));
  }
}

type Hecho = NonNullable<IntentoDeEnvio['hecho']>;

/** The order with the note; null when it cannot have it. */
async function ponerNota(hecho: Hecho, { lugar, linea, nota }: NotaTardia): Promise<Hecho | null> {
  const guardada = hecho.lineas[lugar];
  if (!guardada) return null;
  const notas = notaAlDia(guardada.notas, linea.nota, nota);
  try {
    await clienteApi.actualizarNotasItem(hecho.pedido, guardada.id, notas);
    return { ...hecho, lineas: hecho.lineas.with(lugar, { ...guardada, notas }) };
  } catch {
    return null;
  }
}
