/*
 * Drives the settings screens for copies and for the factory reset in a real browser, then checks
 * what they leave in the restaurant's folder and configuration. Each test starts with a new
 * restaurant and a window already open on it. The page's helpers read `pagina` and `local` when
 * they are called, so they work only once the hooks have run. Most steps wait for a text to
 * appear, and that wait also keeps the next click or look at the disk from coming too early.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { exigirParte } from '../server/partes.ts';
import { getConfig, setConfig } from '../server/services/config/configService.ts';
import { guardarCopias } from '../test/elenco/copias.ts';
import { abrirCentral, negar } from '../test/terceros/central.ts';
import { abrirEnCadaPrueba, local } from './escena.ts';

let pagina: Page;

// Has to come before the hook below, which already needs the new `local` to write a setting and
// open the window.
abrirEnCadaPrueba();
beforeEach(async () => {
  // Written before the window opens, so that the page starts with this value.
  setConfig(local.db, 'app_teclado_pantalla', 'no');
  pagina = await local.abrirVentana();
});

const boton = (name: string) => pagina.getByRole('button', { name, exact: true });
/**
 * Several elements may hold the same text and a wait on more than one match throws, hence
 * `first()`.
 */
const leer = (texto: string | RegExp) => pagina.getByText(texto).first().waitFor();
const hay = (...tramos: string[]) => existsSync(join(local.carpeta, ...tramos));

async function abrirAjustes(name: string) {
  await boton('Ajustes').click();
  await pagina.getByRole('tab', { name, exact: true }).click();
}

test('the owner makes copies, looks into one, stages its restore and thinks better of it', async () => {
  await abrirAjustes('Actualizaciones y copias');
  await leer('no hay dónde guardar la copia en la nube');
  await boton('Hacer copia ahora').click();
  await leer(/^pos-.*\.db$/);
  await boton('Hacer copia completa ahora').click();
  await leer(/Última copia: .* KB · 0 pedidos/);

  await boton('Restaurar desde una copia…').click();
  const archivo = pagina.getByLabel('Archivo de la copia');
  // The path the field comes with is kept, because two other files are typed over it before it is
  // used again.
  const habitual = await archivo.inputValue();
  await archivo.fill('/no/existe.tavol');
  await boton('Ver contenido').click();
  await leer('No se encuentra el archivo');
  // The route answers with the path of a fresh copy of the database, which the dialog describes by
  // its products and not by its version.
  await archivo.fill((await local.persona('Ana').lograr('POST', '/api/backup/ahora')).ruta);
  await boton('Ver contenido').click();
  await leer(/^Copia de la base de datos .* 4 productos/);
  await archivo.fill(habitual);
  await boton('Ver contenido').click();
  await leer(/Copia del .*versión/);
  await boton('Restaurar y reiniciar').click();
  await boton('Restaurar').click();
  await leer('Hay una restauración preparada');
  expect(hay('restauracion-pendiente', 'LISTO')).toBe(true);
  await boton('Cancelar').first().click();
  // `existsSync` looks once and does not retry, so the page must first show that the cancelling is
  // over.
  await boton('Reiniciar ahora').waitFor({ state: 'detached' });
  expect(hay('restauracion-pendiente')).toBe(false);
});

test('the cloud copy is uploaded and brought back, and a banner stays while it keeps failing', async () => {
  const central = await abrirCentral(local);
  guardarCopias(central);
  const copiaNube = exigirParte(local.servidor.app, 'copiaNube');
  const periodica = () => copiaNube.subir('periodica').promesa;
  // `atender` gives back the function that withdraws this answer; until it is called, uploads get
  // a 503.
  const arreglar = central.atender('PUT /api/slave/backup', () => negar(503, 'BUSY'));
  // One after another, so that they count as three failures in a row; a single good upload then
  // takes the banner away.
  for (let n = 0; n < 3; n++) await periodica();
  const aviso = pagina.getByText('No se están pudiendo enviar las copias');
  await aviso.waitFor();
  arreglar();
  await periodica();
  await aviso.waitFor({ state: 'detached' });

  // A copy that is too large gets its notice at the first refusal, unlike the 503 above, which is
  // tried three times.
  const admitir = central.atender('PUT /api/slave/backup', () => negar(413, 'PAYLOAD_TOO_LARGE'));
  const forzar = () => copiaNube.subir('diaria', { forzada: true }).promesa;
  await forzar();
  const noCabe = pagina.getByText('ya no cabe en el servidor');
  await noCabe.waitFor();
  admitir();
  await forzar();
  await noCabe.waitFor({ state: 'detached' });

  await abrirAjustes('Actualizaciones y copias');
  await leer(/Copia subida \(\d+,\d MB, /);
  await pagina.getByRole('switch', { name: 'al cerrar la caja' }).click();
  await expect.poll(() => getConfig(local.db, 'copia_nube_tras_cierre')).toBe('no');
  await boton('Traer la copia de la nube y restaurarla').click();
  await boton('Continuar').click();
  await leer('Copia traída y comprobada.');

  // This answer is not withdrawn: the upload has to go on failing for the page to announce its
  // next attempt.
  central.atender('PUT /api/slave/backup', () => negar(503, 'BUSY'));
  await boton('Subir copia de seguridad').click();
  await leer(/Nuevo intento en .* s \(intento 1 de 6\)/);
});

test('the factory reset wants the word, makes its copy and has the desktop program restart', async () => {
  await abrirAjustes('Impresoras');
  // Takes the place of the desktop bridge. With `reinicia: false` the page can't count on a
  // restart and has to ask the person to open the program again.
  await pagina.evaluate('window.posConfig = { resetReiniciar: async () => ({ reinicia: false }) }');
  await pagina.getByRole('tab', { name: 'Datos', exact: true }).click();
  // Series A stands at 7 and F at 1, so both have issued invoices and the warning must name the
  // two.
  local.db.sql.run`INSERT INTO fact_contadores (serie, anio, ultimo) VALUES ('A', 2026, 7), ('F', 2026, 1)`;
  await boton('Reset de fábrica…').click();
  await leer(/Ya se han emitido facturas \(series A, F\).* pon series nuevas/);
  await pagina.getByLabel('Escribe BORRAR').fill('BORRA');
  expect(await boton('Borrar todo y reiniciar').isDisabled()).toBe(true);
  // Lower case and spaces around the word are accepted, while «BORRA», one letter short, kept the
  // button disabled.
  await pagina.getByLabel('Escribe BORRAR').fill(' borrar ');
  await boton('Borrar todo y reiniciar').click();
  await leer('Copia guardada. Tavol se cierra: vuelve a abrirlo para terminar.');
  expect(hay('reset-pendiente.json')).toBe(true);
});
