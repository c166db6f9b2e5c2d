// Hands and eyes for the orders board.
import type { BrowserContextOptions, Page } from 'playwright-core';
import { bloque, boton } from './manos.ts';
import type { Local } from './navegador.ts';

/**
 * Returns once the «Finalizado» column is visible, so callers start from a board already drawn.
 * `ventana` passes through unchanged, for touch or a viewport.
 */
export async function abrirTablero(
  local: Local,
  pestana = 'Local',
  ventana?: BrowserContextOptions,
): Promise<Page> {
  const pagina = await local.abrirVentana(ventana);
  await boton(pagina, 'Pedidos').click();
  await pagina.getByRole('tab', { name: pestana }).click();
  await bloque(pagina, 'Finalizado').waitFor();
  return pagina;
}
