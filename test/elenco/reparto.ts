// The verbs of the delivery scenes, on top of `escena.ts`.
import { beforeEach } from 'vitest';
import type { NuevoPedido, PedidoCompleto } from '../../comun/tipos/pedido.ts';
import type { Repartidor } from '../../comun/tipos/reparto.ts';
import { abrirCentral, type Central } from '../terceros/central.ts';
import { abrirEnCadaPrueba, ana, carta, local } from './escena.ts';
import { crearRelojDePrueba } from './reloj.ts';

export const REPARTIDORES = '/api/repartidores';

export async function ponerEnTurno(nombre: string, fondo?: number): Promise<number> {
  const { id } = await ana.lograr('POST', REPARTIDORES, { nombre });
  await ana.lograr('POST', `${REPARTIDORES}/${id}/turno`, { en_turno: true, fondo });
  return id;
}

export async function repartidor(id: number): Promise<Repartidor> {
  const { repartidores } = await ana.lograr('GET', `${REPARTIDORES}?bajas=1`);
  return repartidores.find((uno: Repartidor) => uno.id === id);
}

/** Hamburgers at 8,50 € each. */
export const aDomicilio = (cantidad = 1, resto: Partial<NuevoPedido> = {}): Promise<PedidoCompleto> =>
  ana.crearPedido({
    tipo: 'delivery',
    direccion: 'Calle Mayor 5',
    items: [{ producto_id: carta.hamburguesa.id, cantidad }],
    ...resto,
  });

export const asignar = (pedido_id: number, repartidor_id: number | null) =>
  ana.lograr('POST', `${REPARTIDORES}/asignar`, { pedido_id, repartidor_id });

export const sacar = (pedidoId: number, repartidor_id?: number) =>
  ana.lograr('POST', `${REPARTIDORES}/pedidos/${pedidoId}/salir`, { repartidor_id });

/** The id of a new order that is already on the street. */
export async function enLaCalle(repartidorId: number, cantidad = 1): Promise<number> {
  const { id } = await aDomicilio(cantidad);
  await sacar(id, repartidorId);
  return id;
}

export let reloj = crearRelojDePrueba();

/** The scene, with the link's waits on `reloj`. */
export function abrirConReloj(): void {
  const enlace = { reloj };
  beforeEach(() => {
    reloj = crearRelojDePrueba();
    enlace.reloj = reloj;
  });
  abrirEnCadaPrueba({ enlace });
}

/** Enrols the restaurant with a central server that takes every order and gives links p1, p2… The feed is on. */
export async function darDeAlta(): Promise<Central> {
  const central = await abrirCentral();
  let enlaces = 0;
  central.atender('* /api/slave/pedidos/*', () => ({ ok: true }));
  central.atender('POST /api/slave/pagos', () => ({
    pago_id: `p${++enlaces}`,
    url: `https://pagar.example/${enlaces}`,
  }));
  central.enlazar(local);
  await reloj.avanzar(10_000);
  return central;
}
