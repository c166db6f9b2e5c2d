// Hands and eyes for any screen.
import type { Locator, Page } from 'playwright-core';

export const boton = (donde: Page | Locator, name: string | RegExp): Locator =>
  donde.getByRole('button', { name, exact: true });

/** A named part of a screen: a column of the board, a section of the settings. */
export const bloque = (pagina: Page, name: string): Locator =>
  pagina.getByRole('region', { name, exact: true });

/** The next such request gets through, but its answer does not. */
export const perderRespuesta = (pagina: Page, direccion: Parameters<Page['route']>[0]) =>
  pagina.route(
    direccion,
    async (ruta) => {
      await ruta.fetch();
      await ruta.abort();
    },
    { times: 1 },
  );

/** What it reads on one row, with plain blanks. */
export const leido = async (sitio: Locator): Promise<string> =>
  (await sitio.innerText()).replace(/\s+/g, ' ');

/**
 * Two taps on one spot, half a second apart by the page's own clock, which has to be installed; the second when `visto`
 * is there.
 */
export async function tocarDosVeces(donde: Locator, visto: Locator): Promise<void> {
  const pagina = donde.page();
  await donde.tap({ trial: true });
  const { x = 0, y = 0, width = 0, height = 0 } = (await donde.boundingBox()) ?? {};
  const tocar = () => pagina.touchscreen.tap(x + width / 2, y + height / 2);
  await pagina.clock.pauseAt((await pagina.evaluate(() => Date.now())) + 60_000);
  await tocar();
  await visto.waitFor();
  await pagina.clock.runFor(500);
  await tocar();
  await pagina.clock.resume();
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
  // For a moment after a drop no click gets through, lest it be the drag's own.
  await que.page().evaluate(
    () =>
      new Promise<void>((listo) => {
        let oido = false;
        document.body.addEventListener(
          'click',
          () => {
            oido = true;
            listo();
          },
          { once: true },
        );
        const probar = () => {
          if (oido) return;
          document.body.click();
          requestAnimationFrame(probar);
        };
        probar();
      }),
  );
}
