// With CAPTURAS=<folder> it leaves there a picture of every screen and tab, to look at them side by side.
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { INFORMES } from '../server/services/informes/catalogo.ts';
import { abrirCasaPepa, IMPRESORAS } from '../test/elenco/casaPepa/casaPepa.ts';
import { abrirImprenta, type Imprenta } from '../test/elenco/papel.ts';
import { abrirLocal, type Local } from './navegador.ts';
import { vigilar } from './revision.ts';

/**
 * One restaurant serves both tests. The first walks through its screens at two widths, and the
 * second needs no more than a page that has loaded.
 */
let local: Local;
let imprenta: Imprenta;

beforeAll(async () => {
  imprenta = abrirImprenta();
  imprenta.impresoras(IMPRESORAS);
  local = await abrirLocal();
  await abrirCasaPepa(local, 2);
  setConfig(local.db, 'app_mostrar_avisador', 'si');
});
afterAll(async () => {
  await local.cerrar();
  imprenta.cerrar();
});

// Faults are gathered along the whole walk and asserted at the end, so one run tells of the faults
// on all the screens it reached and not just the first.
test.each([1024, 1366])('every screen and tab is sound at %ix768', { timeout: 240_000 }, async (width) => {
  const pagina = await local.abrirVentana({ viewport: { width, height: 768 }, hasTouch: true });
  // The watch begins before the first request.
  await pagina.goto('about:blank');
  const revisar = await vigilar(pagina);
  await pagina.goto(local.url);
  const faltas: string[] = [];
  async function mirar(donde: string): Promise<void> {
    // The Set drops what is repeated within one look. The same fault in two places stays twice,
    // because the place is part of the text.
    faltas.push(...new Set((await revisar()).map((falta) => `${donde}: ${falta}`)));
    const { CAPTURAS } = process.env;
    // A slash in a tab's name would be taken for a folder, so it becomes a hyphen.
    if (CAPTURAS)
      await pagina.screenshot({ path: join(CAPTURAS, `${width} ${donde.replaceAll('/', '-')}.png`) });
  }

  const menu = pagina.getByRole('navigation', { name: 'Pantallas' }).getByRole('button');
  // `all()` does not wait, so the count is polled until the menu is complete. Adding or removing a
  // screen means changing this 13.
  await expect.poll(() => menu.count()).toBe(13);
  for (const boton of await menu.all()) {
    const pantalla = await boton.innerText();
    await boton.click();
    await mirar(pantalla);
    await recorrerPestanas(pagina, pantalla, mirar);
    // The key is the text of the menu button. A screen that has no entry here is skipped by `?.`.
    await OTRAS_VISTAS[pantalla]?.(pagina, (vista) => mirar(`${pantalla} › ${vista}`));
  }
  expect(faltas).toEqual([]);
});

type Mirar = (donde: string) => Promise<void>;

/** What a screen shows in place of itself, without a tab. */
const OTRAS_VISTAS: Record<string, (pagina: Page, mirar: Mirar) => Promise<void>> = {
  async Pedidos(pagina, mirar) {
    // The walk through the tabs ended on some other one, so the tab is chosen again.
    await pagina.getByRole('tab', { name: 'Domicilio' }).click();
    await pagina.getByRole('radio').last().click();
    await mirar('En líneas');
  },
  async Mesas(pagina, mirar) {
    await pagina.getByRole('radio', { name: 'Avisadores' }).click();
    await mirar('Avisadores');
  },
  async Informes(pagina, mirar) {
    await pagina.getByRole('button', { name: 'Este año' }).click();
    for (const { titulo } of INFORMES) {
      await pagina.getByRole('button').getByText(titulo, { exact: true }).click();
      await mirar(titulo);
      // Goes back to the list, where the next title is. `main` keeps out the button of the menu,
      // which is called Informes too.
      await pagina.getByRole('main').getByRole('button', { name: 'Informes', exact: true }).click();
    }
  },
  async Productos(pagina, mirar) {
    await pagina.getByRole('radio', { name: 'Productos de inventario' }).click();
    await mirar('Inventario');
    await recorrerPestanas(pagina, 'Inventario', mirar);
  },
};

/** Opens each tab of each row that is not among those `deArriba`, and then the rows that the tab brings. */
async function recorrerPestanas(
  pagina: Page,
  donde: string,
  mirar: Mirar,
  deArriba: string[] = [],
): Promise<void> {
  const filas = await pagina
    .getByRole('tablist')
    .evaluateAll((filas) => filas.map((fila) => fila.ariaLabel ?? ''));
  // The inner rows first: a tab of an outer one may take them away.
  for (const name of filas.filter((fila) => !deArriba.includes(fila)).reverse()) {
    const fila = pagina.getByRole('tablist', { name, exact: true });
    for (const pestana of await fila.getByRole('tab').all()) {
      // Just the first line of the tab names the place: «Cocina» and a «3» below it would give
      // «Cocina».
      const aqui = `${donde} › ${(await pestana.innerText()).split('\n')[0]}`;
      await pestana.click();
      await mirar(aqui);
      // With rows A and B on view, a tab of B that brings row C calls this with [A, B], so only C
      // is walked. It ends when a tab brings no new row.
      await recorrerPestanas(pagina, aqui, mirar, [...deArriba, ...filas]);
    }
  }
}

test('the watch sees each kind of fault', async () => {
  const pagina = await local.abrirVentana();
  await pagina.getByRole('navigation').waitFor();
  const revisar = await vigilar(pagina);
  await pagina.evaluate(async () => {
    // An input without a label, a button with nothing but a drawing, and a text wider than its
    // box.
    document.body.innerHTML =
      '<input><button><svg></svg></button><p style="width: 2em; overflow: hidden">Larguísimo</p>';
    console.error('roto');
    // The answer is read to its end, so that the 404 has arrived before the faults are asked for.
    await (await fetch('/api/pedidos/999999')).text();
  });
  // Further faults are allowed and the order does not matter, as long as these five are there.
  expect(await revisar()).toEqual(
    expect.arrayContaining([
      'desborda: Larguísimo',
      'sin nombre: <input>',
      'sin nombre: <button><svg></svg></button>',
      'consola: roto',
      'falla GET /api/pedidos/999999: 404',
    ]),
  );
});
