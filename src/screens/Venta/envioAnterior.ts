// An order in progress may have been sent already: its answer was lost, or it was made to be paid and is not yet.
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { ErrorApi } from '../../utils/errores.ts';
import { almacenPedido, clavePedido } from '../../utils/pedido/almacenPedido.ts';
import type { IntentoDeEnvio, PedidoEnCurso } from '../../utils/pedido/pedidoEnCurso.ts';
import { clienteApi, clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { cuentaDeDestino } from './cuerpoDePedido.ts';
import { huellaDePedido, loEnviado } from './loEnviado.ts';

/** Sends `cuerpo`, and keeps what is needed to find out what became of it until that is known. */
export async function intentar(
  pedido: PedidoEnCurso,
  cuerpo: object,
  enviar: (clave: string) => Promise<PedidoCompleto>,
): Promise<PedidoCompleto> {
  const intento: IntentoDeEnvio = {
    clave: clavePedido.para(cuerpo),
    cuenta: cuentaDeDestino(pedido),
    huella: huellaDePedido(pedido),
    ...loEnviado(pedido),
  };
  almacenPedido.poner((ahora) => ({ ...ahora, intento }));
  try {
    return anotarHecho(intento, await enviar(intento.clave));
  } catch (error) {
    if (rechazado(error)) almacenPedido.poner(({ intento: _, ...ahora }) => ahora);
    throw error;
  }
}

function anotarHecho(intento: IntentoDeEnvio, pedido: PedidoCompleto): PedidoCompleto {
  const lineas = intento.cuenta === null ? pedido.items.map(({ id, notas }) => ({ id, notas })) : [];
  const hecho = intento.hecho ?? { pedido: pedido.id, numero: numeroDePedido(pedido), lineas };
  almacenPedido.poner((ahora) => ({ ...ahora, intento: { ...intento, hecho } }));
  return pedido;
}

/** The order that the latest request made, as it is now; null when it made none or it is gone. */
export async function buscarAnterior(): Promise<PedidoCompleto | null> {
  const { intento } = almacenPedido.leer();
  const hecho = intento && (await repetirSinContenido(intento));
  if (!hecho) return null;
  anotarHecho(intento, hecho);
  const actual = await siExiste(clienteApi.getPedido(hecho.id));
  // Only the answer to its creation says which kitchens do not print it.
  const { cocinas_sin_comanda = [] } = hecho;
  if (actual && actual.estado !== 'cancelado') return { ...actual, cocinas_sin_comanda };
  clavePedido.olvidar();
  return null;
}

/** The server refuses a request without lines, unless its key has been served: then the first answer comes back. */
const repetirSinContenido = ({ clave, cuenta }: IntentoDeEnvio): Promise<PedidoCompleto | null> =>
  siExiste(
    cuenta
      ? clienteApi.anadirALaCuenta(cuenta, { items: [] }, clave)
      : clienteApi.createPedido({ tipo: 'mesa', items: [] }, clave),
  );

async function siExiste(pedido: Promise<PedidoCompleto>): Promise<PedidoCompleto | null> {
  try {
    return await pedido;
  } catch (error) {
    if (rechazado(error)) return null;
    throw error;
  }
}

/** The server has answered that it did nothing; any other failure leaves that open. */
const rechazado = (error: unknown): boolean =>
  error instanceof ErrorApi && [400, 404, 409].includes(error.status ?? 0) && error.codigo !== 'EN_CURSO';

/** Nothing of it has been printed or paid. */
export const esperaElCobro = ({ cocina_retenida, estado_pago, cobrado }: PedidoCompleto): boolean =>
  cocina_retenida === 1 && estado_pago !== 'pagado' && !cobrado;

/** Frees what it holds for the order that takes its place. Only the owner deletes orders, which gives the stock back. */
export async function retirar({ id }: PedidoCompleto): Promise<void> {
  await clienteApiDeFondo
    .eliminarPedido(id)
    .catch(() => clienteApiDeFondo.actualizarEstadoPedido(id, 'cancelado'));
  clavePedido.olvidar();
}
