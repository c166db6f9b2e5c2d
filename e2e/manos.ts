// Hands and eyes for any screen.
import type { Locator, Page } from 'playwright-core';

export const boton = (donde: Page | Locator, name: string | RegExp): Locator =>
  donde.getByRole('button', { name, exact: true });

/** A named part of a screen: a column of the board, a section of the settings. */
export const bloque = (pagina: Page, name: string): Locator =>
  pagina.getByRole('region', { name, exact: true });

/** What it reads on one row, with plain blanks. */
export const leido = async (sitio: Locator): Promise<string> =>
  (await sitio.innerText()).replace(/\s+/g, ' ');
