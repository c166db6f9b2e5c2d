// The scene of most tests, set anew for each: a restaurant with a menu and printers, and Ana at its till.
//   abrirEnCadaPrueba();
//   test('…', async () => {
//     const { id } = await ana.crearPedido({ items: [{ producto_id: carta.agua.id }] });
import { afterEach, beforeEach } from 'vitest';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import type { OpcionesServidor } from '../../server/montaje/servidor.ts';
import { desactivarSinGestion } from '../../server/services/stock/sinInventarioService.ts';
import { amueblarCarta, type Carta } from './carta.ts';
import { abrirImprenta, type Imprenta } from './papel.ts';
import { abrirRestaurante, type Persona, type Restaurante } from './restaurante.ts';

export let local: Restaurante;
export let carta: Carta;
export let ana: Persona;
/** Nothing prints until the test names a printer in the settings. */
export let imprenta: Imprenta;

export function abrirEnCadaPrueba(opciones: Partial<OpcionesServidor> = {}): void {
  beforeEach(async () => {
    imprenta = abrirImprenta();
    local = await abrirRestaurante(opciones);
    carta = amueblarCarta(local.db);
    ana = local.persona('Ana');
  });
  afterEach(async () => {
    await local.cerrar();
    imprenta.cerrar();
  });
}

/** The program ends, and starts again on the same base. */
export async function reabrir(): Promise<void> {
  local = await local.reabrir();
  ana = local.persona('Ana');
}

/** 2 colas at 2,50 € and 2 hamburgers at 8,50 €: 22,00 €. */
export const servirMesa = (): Promise<PedidoCompleto> =>
  ana.crearPedido({
    mesa_numero: '4',
    items: [
      { producto_id: carta.cola.id, cantidad: 2 },
      { producto_id: carta.hamburguesa.id, cantidad: 2 },
    ],
  });

/** From here on each cola that is sold is taken off these. */
export function contarColas(unidades: number): void {
  desactivarSinGestion(local.db);
  local.db.sql
    .run`UPDATE productos SET stock_gestionado = 1, stock_actual = ${unidades} WHERE id = ${carta.cola.id}`;
}

export const quedanColas = (): unknown =>
  local.db.sql.get<{ n: number }>`SELECT stock_actual AS n FROM productos WHERE id = ${carta.cola.id}`?.n;
