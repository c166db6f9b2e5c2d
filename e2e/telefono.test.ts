/*
 * Follows the phone through one working day: paused, resumed, saturated, and reopened with a
 * higher limit. Calls and orders come in through the voice API while the owner works in one page,
 * so most steps check that what the API did shows on the screen. The sequence matters, since later
 * rows and counts come from earlier calls.
 */
import { beforeEach, expect, test } from 'vitest';
import { getConfig, setConfig } from '../server/services/config/configService.ts';
import { guardarVoz } from '../server/services/telefono/vozLocal.ts';
import { abrirEnCadaPrueba, local } from './escena.ts';
import { boton } from './manos.ts';

abrirEnCadaPrueba();
beforeEach(() => {
  setConfig(local.db, 'app_teclado_pantalla', 'no');
});

test('the day begins by resuming the phone; it saturates, and the owner raises its limit and sets the times', async () => {
  setConfig(local.db, 'voz_token', 'token', { secret: true });
  // A limit of 1 means that a single pending order is enough to saturate the phone.
  setConfig(local.db, 'telefono_umbral', '1');
  // The second slot is null and the agent's version is 0, two edge cases the «Conexiones» tab has
  // to show at the end.
  guardarVoz(local.db, {
    numeros: [
      {
        numero: '+34955000111',
        nombre: 'Pedidos',
        agente: { id: 'agente_7f3a9c', nombre: 'Lucía', version: 0 },
        plan_b: { tipo: 'telefono', telefono: '600111222' },
      },
      null,
    ],
  });
  // The header has to carry the same value as `voz_token` above.
  const voz = local.persona('Voz', { 'X-Voz-Token': 'token' });
  const pagina = await local.abrirVentana();
  const tocar = (name: string) => boton(pagina, name).click();
  const leer = (texto: string) => pagina.getByText(texto).first().waitFor();

  await tocar('Pedidos');
  await leer('Teléfono: Pausado');
  // Made while the phone is paused, so it is turned away and later listed as «Pausa manual».
  await voz.lograr('POST', '/api/voz/llamada', { telefono: '+34611222333' });
  await tocar('Reanudar teléfono');
  await leer('Teléfono: Abierto');
  const encargo = { tipo: 'recogida', pedido: 'un agua', notas: 'Para las 21:30' };
  await voz.lograr('POST', '/api/voz/pedido', { llamada_id: 'c1', ...encargo });
  await pagina.getByRole('tab', { name: 'Recogida' }).click();
  await pagina.getByText('Para las 21:30', { exact: true }).waitFor();
  // Without a number the caller is listed as «desconocido», turned away because one order is
  // already pending.
  await voz.lograr('POST', '/api/voz/llamada', {});
  await local.persona('Ana').lograr('POST', '/api/telefono/reanudar');
  await leer('Teléfono: Saturado · 1');
  await tocar('Rechazos');
  await pagina.getByRole('row', { name: /desconocido Saturado \(1 pendientes\)/ }).waitFor();
  await pagina.getByRole('row', { name: /\d\d\/\d\d, \d\d:\d\d:\d\d \+34611222333 Pausa manual/ }).waitFor();
  await tocar('Cerrar');

  await tocar('Ajustes');
  await pagina.getByRole('tab', { name: 'Teléfono y avisos' }).click();
  await leer('Ahora el teléfono está saturado: hay 1 pedidos pendientes (límite 1)');
  await pagina.getByLabel('Rechazar llamadas al llegar a').fill('4');
  const reabrir = pagina.getByLabel('Volver a atender llamadas');
  await reabrir.fill('10');
  await tocar('Reanudar saturación');
  await leer('Teléfono reanudado: atiende llamadas hasta llegar a 4 pedidos pendientes (ahora hay 1).');
  // 10 is stored as typed, but the field shows 3, one below the limit of 4.
  expect([getConfig(local.db, 'telefono_reabrir'), await reabrir.inputValue()]).toEqual(['10', '3']);
  const tiempo = pagina.getByRole('region', { name: 'Tiempo de entrega' });
  await tiempo.getByLabel('Minutos del tramo 1').fill('45');
  await tiempo.getByRole('button', { name: 'Guardar' }).click();
  await leer('«45 minutos»');
  expect(await pagina.locator('body').innerText()).not.toMatch(/retell/i);

  await pagina.getByRole('tab', { name: 'Conexiones' }).click();
  await leer('El número — no tiene agente asignado.');
  // Zero is a real version and must not be treated as missing.
  await leer('versión 0');
});
