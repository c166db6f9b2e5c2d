// The scene of the order's dialog, and its hands: the dialog on top, its buttons and its lines.
import type { Locator, Page } from 'playwright-core';
import { beforeEach } from 'vitest';
import type { PedidoCompleto } from '../comun/tipos/pedido.ts';
import { guardarCocina } from '../server/services/cocinas/cocinasService.ts';
import { guardarFamilia } from '../server/services/cocinas/familiasCocina.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { guardar } from '../server/services/impresion/politicaImpresion.ts';
import { abrirEnCadaPrueba, carta, local } from './escena.ts';
import { boton } from './manos.ts';
import { abrirTablero } from './tablero.ts';

export let pagina: Page;

/** Two hamburgers and two colas on T2, 22,00 €, open on the board; the kitchen has its ticket. */
export function abrirPedidoEnCadaPrueba(): void {
  abrirEnCadaPrueba();
  beforeEach(async () => {
    setConfig(local.db, 'impresora_nombre', 'Tickets');
    guardarCocina(local.db, 1, { nombre: 'Plancha', impresora: 'Plancha' });
    guardarFamilia(local.db, carta.hamburguesas.id, { cocina: 1 });
    guardar(local.db, 'mesa', { cocina1_cuando: 'entrar' });
    await local.persona('Ana').crearPedido({ mesa_numero: 'T2', items: dosYDos() });
    pagina = await abrirTablero(local);
    await boton(pagina, 'Pedido 1').click();
  });
}

export const dosYDos = () =>
  [carta.hamburguesa, carta.cola].map(({ id }) => ({ producto_id: id, cantidad: 2 }));

/** Opens the order in a small window that is touched. */
export async function abrirConElDedo(pestana = 'Local'): Promise<void> {
  pagina = await abrirTablero(local, pestana, { viewport: { width: 1024, height: 768 }, hasTouch: true });
  await boton(pagina, 'Pedido 1').tap();
}

export const dialogo = (): Locator => pagina.getByRole('dialog').last();
export const tocar = (name: string | RegExp): Promise<void> => boton(dialogo(), name).first().click();
export const linea = (name: string): Locator => dialogo().getByRole('listitem', { name });
export const guardado = (): Promise<PedidoCompleto> => local.persona('Ana').pedido(1);
