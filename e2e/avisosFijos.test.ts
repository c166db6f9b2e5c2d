// The bands above the screens: one at a time, the most pressing first.
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { getConfig, setConfig } from '../server/services/config/configService.ts';
import { abrirEnCadaPrueba, local } from './escena.ts';

abrirEnCadaPrueba();

/** What a person sees of them. */
const aLaVista = (pagina: Page) => pagina.getByRole('alert').filter({ visible: true });
/**
 * With `exact`, a name that is part of a longer one does not match, so a tap on "Cerrar" cannot
 * land on "Cerrar caja".
 */
const boton = (pagina: Page, name: string) => pagina.getByRole('button', { name, exact: true });

// Every reason for a band is put in place before the window opens, so the one on show proves which
// goes first. The order is the clock, the copies that fail, the restored copy, and last the
// invoice details. Taking away one reason has to bring up the next.
test('each makes room for the next, down to the name and the tax id that invoices lack', async () => {
  const ajustar = (ajustes: Record<string, string>) => {
    for (const [clave, valor] of Object.entries(ajustes)) setConfig(local.db, clave, valor);
  };
  // The same path goes into the setting, the failed copies and the text the band is expected to
  // show, so the three have to stay equal.
  const carpeta = join(local.carpeta, 'pos.db', 'copias');
  ajustar({ backup_carpeta: carpeta, avisos_tras_restaurar: 'Faltan facturas.' });
  ajustar({ fact_emisor_nombre: '', fact_emisor_nif: '', app_teclado_pantalla: 'no' });
  for (const horas of [40, 20, 10])
    local.db.sql.run`INSERT INTO copias_seguridad (estado, ruta, detalle, created_at)
      VALUES ('error', ${carpeta}, 'no está', datetime('now', ${`-${horas} hours`}))`;
  // A till period that ends a day from now is what makes the computer's clock look wrong.
  local.db.sql.run`INSERT INTO cierres_caja (desde, hasta)
    VALUES (datetime('now'), datetime('now', '+1 day'))`;

  const pagina = await local.abrirVentana({ viewport: { width: 1024, height: 768 }, hasTouch: true });
  // Waiting for the text is not enough: the count shows that no second band is in sight beside it.
  const hay = async (texto: string) => {
    await aLaVista(pagina).filter({ hasText: texto }).waitFor();
    expect(await aLaVista(pagina).count()).toBe(1);
  };
  await hay('El reloj del PC principal');
  await boton(pagina, 'Productos').click();
  await aLaVista(pagina).getByRole('button').tap();

  await hay(`no se guardan copias de seguridad en «${carpeta}»`);
  // The folder is emptied through the server while the window stays open, so the band has to give
  // way without a reload.
  await local.persona('Ana').lograr('PUT', '/api/config/backup_carpeta', { valor: '' });

  await hay('Se ha recuperado una copia');
  await boton(pagina, 'Ver qué falta').tap();
  await boton(pagina, 'Ya está revisado').tap();

  await hay('sin el nombre ni el NIF del restaurante');
  await boton(pagina, 'Ponerlo ahora').tap();
  await pagina.getByLabel('Nombre del local').fill('Casa Pepa');
  await boton(pagina, 'Guardar cambios').tap();
  await hay('sin el NIF del restaurante');
  // Going to another tab first makes the band's button bring the tax id field back by itself.
  await pagina.getByRole('tab', { name: 'Impresoras' }).tap();
  await boton(pagina, 'Ponerlo ahora').tap();
  await pagina.getByLabel('NIF / CIF de la empresa').fill('B12345674');
  await boton(pagina, 'Guardar cambios').tap();
  await aLaVista(pagina).waitFor({ state: 'detached' });
  // The number is read back under `local_nif`, a different key from the `fact_emisor_nif` blanked
  // at the start.
  expect(getConfig(local.db, 'local_nif')).toBe('B12345674');
});

// The ordinary window has to show a band first; otherwise finding none on the kiosk would prove
// nothing. The init script takes effect at the next load, hence the reload, and the wait for the
// navigation keeps the count from being taken on an empty page.
test('customers who order for themselves see none', async () => {
  setConfig(local.db, 'fact_emisor_nif', '');
  const pagina = await local.abrirVentana();
  await aLaVista(pagina).waitFor();
  await pagina.addInitScript('window.posConfig = { canal: "kiosco" }');
  await pagina.reload();
  await pagina.getByRole('navigation', { name: 'Pantallas' }).waitFor();
  expect(await pagina.getByRole('alert').count()).toBe(0);
});
