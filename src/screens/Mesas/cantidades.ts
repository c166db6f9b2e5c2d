// Adding or removing the last table of a zone, or the last pager. Each change builds on what the server holds now.
import { type Zona, zonasDeConfig } from '../../../comun/mesas.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { ESTADOS_ABIERTOS, pedidosPorMesa } from '../../utils/pedido/mesas.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';

export const MAX_CANTIDAD = 200;

export type Cambio = -1 | 1;

/** The new count, or why it cannot be; `ocupado` is the reason when the one that would go is taken. */
function cambioCantidadMesas(
  actual: number,
  delta: Cambio,
  ocupado: string | null,
): { valor: number } | { motivo: string } {
  const valor = actual + delta;
  if (delta < 0 && ocupado) return { motivo: ocupado };
  if (valor < 1) return { motivo: 'Tiene que quedar al menos uno. Para quitarlos todos, usa Ajustes.' };
  return valor > MAX_CANTIDAD ? { motivo: `No se pueden poner más de ${MAX_CANTIDAD}.` } : { valor };
}

async function guardar(
  clave: string,
  actual: number,
  delta: Cambio,
  ocupado: string | null,
): Promise<number> {
  const cambio = cambioCantidadMesas(actual, delta, ocupado);
  if ('motivo' in cambio) throw new Error(cambio.motivo);
  await clienteApi.setConfig(clave, String(cambio.valor));
  return cambio.valor;
}

/** A kiosk order that waits for its payment shows no table taken, yet keeps its table from going. */
export async function cambiarMesas({ clave, prefijo }: Zona, delta: Cambio): Promise<number> {
  const [ajustes, pedidos] = await Promise.all([
    clienteApi.getConfig(),
    clienteApi.getPedidos(ESTADOS_ABIERTOS),
  ]);
  const zonas = zonasDeConfig((buscada) => ajustes.find((ajuste) => ajuste.clave === buscada)?.valor);
  const actual = zonas.find((zona) => zona.clave === clave)?.cantidad ?? 0;
  const ultima = `${prefijo}${actual}`;
  const ocupada = pedidosPorMesa(pedidos).has(ultima)
    ? `La mesa ${ultima} está ocupada: cóbrala o cámbiala de mesa antes de quitarla.`
    : null;
  return guardar(clave, actual, delta, ocupada);
}

export async function cambiarAvisadores(delta: Cambio): Promise<number> {
  const { cantidad, en_uso } = await clienteApi.getAvisadores();
  const uso = en_uso.find(({ avisador }) => avisador === cantidad);
  const cogido = uso
    ? `El avisador ${cantidad} está cogido (pedido #${numeroDePedido(uso)}): libéralo antes de quitarlo.`
    : null;
  return guardar('avisadores_cantidad', cantidad, delta, cogido);
}
