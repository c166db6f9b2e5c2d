// The start-up card of an enrolled principal.
import { expect, onTestFinished, test } from 'vitest';
import { abrirCentral, tunelDe } from '../test/central.ts';
import { crearRelojDePrueba } from '../test/reloj.ts';
import { abrirRestaurante } from '../test/restaurante.ts';
import { abrirLocal } from './navegador.ts';

test('the sale waits behind the card until the person opens it without the central server', async () => {
  const ayer = await abrirRestaurante();
  await abrirCentral(ayer);
  ayer.servidor.close();

  const reloj = crearRelojDePrueba();
  const enlace = { reloj, fetchFn: async () => new Response() };
  const local = await abrirLocal({ versionDelCascaron: '1.0.0', enlace }, ayer.carpeta);
  onTestFinished(local.cerrar);
  await local.todoHecho();
  tunelDe(local).supervisor.pasarA('CONECTANDO');
  const pagina = await local.abrirVentana();
  await reloj.avanzar(12_000);
  await pagina.getByText('Conectando con el servidor… 12 s').waitFor();

  tunelDe(local).supervisor.pasarA('RECONECTANDO', 'clave_rechazada');
  await reloj.avanzar(300);
  await pagina.getByText('El servidor ha rechazado la clave de este equipo').waitFor();
  expect(await pagina.getByRole('navigation').count()).toBe(0);

  await pagina.getByRole('button', { name: 'Abrir sin conexión' }).click();
  await pagina.getByRole('navigation').waitFor();
});
