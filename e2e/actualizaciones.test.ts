// Updates as people meet them: the start-up card, the notice and the screen.
import { expect, onTestFinished, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { crearRelojDePrueba } from '../test/elenco/reloj.ts';
import { abrirRestaurante } from '../test/elenco/restaurante.ts';
import { abrirPublicador, contenidoDe, programaDePrueba } from '../test/terceros/publicador.ts';
import { abrirLocal } from './navegador.ts';

/**
 * Two starts share one data folder: the first restaurant stores the update address and closes, and
 * the program then opens over the same folder, so it knows the address from its first moment. The
 * spread hands out the same `lanzados` array that the program holds, not a copy.
 */
async function abrirInstalado(url: string) {
  const ayer = await abrirRestaurante();
  setConfig(ayer.db, 'actualizaciones_url', url);
  ayer.servidor.close();
  const programa = programaDePrueba();
  const actualizaciones = { programa, reloj: crearRelojDePrueba() };
  const local = await abrirLocal({ versionDelCascaron: '1.2.0', actualizaciones }, ayer.carpeta);
  onTestFinished(local.cerrar);
  return { ...programa, pagina: await local.abrirVentana() };
}

test('the card holds the sale during a download, opens when it fails, and the notice installs it later', async () => {
  const fabricante = await abrirPublicador('1.3.0');
  // Held before the program starts, so the card stays at 50% long enough to be looked at.
  fabricante.retener('1.3.0');
  const { pagina, lanzados } = await abrirInstalado(fabricante.url);
  await pagina.getByText('Descargando la versión 1.3.0… 50%').waitFor();
  // `count()` does not wait, so it proves something only after the 50% text has been seen.
  expect(await pagina.getByRole('navigation').count()).toBe(0);
  fabricante.cortar();
  await pagina.getByRole('button', { name: 'Actualizaciones' }).click();

  // This second hold gives back the function that lets the rest of the file through.
  const resto = fabricante.retener('1.3.0');
  await pagina.getByRole('button', { name: 'Comprobar actualizaciones' }).click();
  const aviso = pagina.getByRole('dialog');
  await aviso.getByRole('button', { name: 'Descargar actualización e instalar' }).click();
  await aviso.getByText('Descargando… 50%').waitFor();
  resto();
  await aviso.getByText('Instalando… Tavol se reiniciará en unos segundos.').waitFor();
  await expect.poll(() => lanzados).toEqual([contenidoDe('1.3.0')]);
});

test('the owner puts a new version off and goes back to an older one', async () => {
  // The shell says it is 1.2.0, so the newest one published is already installed and 1.1.0 is
  // there to go back to.
  const fabricante = await abrirPublicador('1.1.0', '1.2.0');
  const { pagina, lanzados } = await abrirInstalado(fabricante.url);
  await pagina.getByRole('button', { name: 'Actualizaciones' }).click();
  await pagina.getByText('Tienes la última versión instalada.').waitFor();

  fabricante.publicar('1.3.0');
  await pagina.getByRole('button', { name: 'Comprobar actualizaciones' }).click();
  await pagina.getByRole('button', { name: 'Más tarde' }).click();
  // Putting it off delays the installation, not the download, which still finishes.
  await pagina.getByRole('button', { name: 'Reiniciar e instalar ahora' }).waitFor();
  await pagina.getByText('Actualización descargada').waitFor();

  await pagina.getByRole('button', { name: 'Ver versiones disponibles' }).click();
  await pagina.getByRole('button', { name: 'Volver a esta versión' }).waitFor();
  await pagina.getByRole('button', { name: 'Volver a esta versión' }).click();
  await pagina.getByRole('button', { name: 'Instalar la 1.1.0' }).click();
  await pagina.getByText('Instalando la versión 1.1.0. La aplicación se cerrará').waitFor();
  expect(await pagina.getByRole('button', { name: 'Instalar esta versión' }).isDisabled()).toBe(true);
  // The whole list is compared: 1.3.0 was downloaded too, and must not have been launched.
  await expect.poll(() => lanzados).toEqual([contenidoDe('1.1.0')]);
});
