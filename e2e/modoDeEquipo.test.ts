// The principal's own PC, when its mode or its port is changed in the settings.

import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { expect, test } from 'vitest';
import { setConfig } from '../server/services/config/configService.ts';
import { abrirEnCadaPrueba, local } from '../test/elenco/escena.ts';
import { abrirCentral } from '../test/terceros/central.ts';
import { bloque, boton } from './manos.ts';
import { encenderPcConVentana } from './pc.ts';

abrirEnCadaPrueba();

test('a principal made a terminal by mistake gets back, and so does one whose port is taken', async () => {
  const { pc, mirar, reiniciar } = await encenderPcConVentana({ central: await abrirCentral(local) });
  if (pc.servidor) setConfig(pc.servidor.db, 'asistente_pendiente', 'no');
  // `tocar` reads this variable at each call, so after a restart it acts on the new window as soon
  // as it is assigned here.
  let pagina = await mirar();
  const tocar = (name: string) => boton(pagina, name).click();

  // The window may have loaded before the setting above was written.
  await pagina.reload();
  await tocar('Ajustes');
  await pagina.getByRole('tab', { name: 'Conexiones' }).click();
  const modo = bloque(pagina, 'Modo de este equipo');
  await modo.getByLabel('Puerto').fill('6000');
  await tocar('Guardar y reiniciar');
  await modo.getByText('Los navegadores no dejan usar el puerto 6000').waitFor();
  // The port in use goes back in, so that the mode is all that changes.
  await modo.getByLabel('Puerto').fill(String(pc.ajustes().puerto));
  await modo.getByRole('radio', { name: 'Terminal remoto' }).click();
  await modo.getByLabel('IP del servidor').fill('127.0.0.9');
  await tocar('Guardar y reiniciar');
  await tocar('Cancelar');
  // Cancelling the question has written nothing: the mode is as unset as before.
  expect(pc.ajustes().modo).toBeUndefined();
  await tocar('Guardar y reiniciar');
  await tocar('Convertir en terminal');
  // The program only asks for its restart; `reiniciar` is what carries it out.
  expect(await pc.cascaron.fin).toBe('reinicio');

  pagina = await reiniciar();
  await tocar('Volver a ser el PC principal');
  expect(await pc.cascaron.fin).toBe('reinicio');
  expect(pc.ajustes().modo).toBe('servidor');

  // Port 0 lets the system choose a free one, which this server then holds while the program
  // starts.
  const otro = createServer().listen(0);
  await once(otro, 'listening');
  const { port: puerto } = otro.address() as AddressInfo;
  // Only the port is replaced; the other settings in the file stay as they were.
  writeFileSync(pc.fichero, JSON.stringify({ ...JSON.parse(readFileSync(pc.fichero, 'utf8')), puerto }));
  pagina = await reiniciar();
  await pagina.getByText(`El puerto ${puerto} lo está usando otro programa`).waitFor();
  // Released before trying again, or the same port would still be taken.
  otro.close();
  await tocar('Probar otra vez con el mismo');
  expect(await pc.cascaron.fin).toBe('reinicio');
  pagina = await reiniciar();
  await tocar('Ajustes');
});
