// Hands and eyes for the orders board.
import type { Locator, Page } from 'playwright-core';
import { bloque, boton } from './manos.ts';
import type { Local } from './navegador.ts';

export async function abrirTablero(local: Local, pestana = 'Local'): Promise<Page> {
  const pagina = await local.abrirVentana();
  await boton(pagina, 'Pedidos').click();
  await pagina.getByRole('tab', { name: pestana }).click();
  await bloque(pagina, 'Finalizado').waitFor();
  return pagina;
}

export async function arrastrar(que: Locator, hasta: Locator): Promise<void> {
  const { mouse } = que.page();
  await que.hover({ position: { x: 30, y: 20 } });
  await mouse.down();
  const { x = 0, y = 0, width = 0, height = 0 } = (await hasta.boundingBox()) ?? {};
  await mouse.move(x + width / 2, y + height / 2, { steps: 12 });
  // Where it would fall is worked out when the move has been drawn.
  await que.page().evaluate('new Promise((listo) => requestAnimationFrame(() => setTimeout(listo)))');
  await mouse.up();
}
