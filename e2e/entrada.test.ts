import { afterAll, beforeAll, expect, test } from 'vitest';
import { abrirLocal, type Local } from './navegador.ts';

let local: Local;

beforeAll(async () => {
  local = await abrirLocal();
  await local.persona('Remedios').lograr('POST', '/api/usuarios/primer-dueno', {
    nombre: 'Remedios',
    pin: '1234',
    password: 'la-del-bar',
  });
});
afterAll(() => local.cerrar());

test('whoever works the till logs in with a PIN, and out again', async () => {
  const pagina = await local.abrirVentana();
  await pagina.getByRole('button', { name: 'Remedios' }).click();
  const teclear = async (pin: string) => {
    for (const cifra of pin) await pagina.getByRole('button', { name: cifra, exact: true }).click();
  };
  await teclear('9999');
  await pagina.getByText('PIN incorrecto (te quedan 4)').waitFor();
  await teclear('1234');
  const usuario = pagina.getByTitle('Cambiar de usuario');
  expect(await usuario.innerText()).toContain('Remedios');
  await pagina.reload();
  await usuario.click();
  await pagina.getByText('¿Quién eres?').waitFor();
});
