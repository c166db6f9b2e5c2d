import { afterAll, beforeAll, expect, test } from 'vitest';
import { getConfig, setConfig } from '../server/services/config/configService.ts';
import { amueblarCarta } from '../test/carta.ts';
import { boton, leido } from './manos.ts';
import { abrirLocal, type Local } from './navegador.ts';

let local: Local;

beforeAll(async () => {
  local = await abrirLocal();
});
afterAll(() => local.cerrar());

test('tables and pagers show what is free, keep what is taken, and a free table starts an order', async () => {
  const items = [{ producto_id: amueblarCarta(local.db).cola.id }];
  const ajustes = { mesas_terraza: '3', avisadores_cantidad: '2', app_mostrar_avisador: 'si' };
  for (const [clave, valor] of Object.entries(ajustes)) setConfig(local.db, clave, valor);
  const ana = local.persona('Ana');
  const pagina = await local.abrirVentana();
  const tocar = (name: string | RegExp) => boton(pagina, name).click();
  await tocar('Mesas');
  await boton(pagina, 'T1 Libre').waitFor();
  await ana.crearPedido({ items, mesa_numero: 't 1', avisador: 2 });
  await ana.crearPedido({ items, mesa_numero: 'T3', origen: 'kiosko', retener_cocina: true });

  // The kiosk order waits for its payment: its table shows free, and yet cannot go.
  await tocar('Quitar mesa');
  await pagina.getByText('La mesa T3 está ocupada').waitFor();
  await boton(pagina, 'T3 Libre').waitFor();
  // A count that this screen has not heard of is the one that grows.
  setConfig(local.db, 'mesas_terraza', '6');
  await tocar('Añadir mesa');
  await boton(pagina, 'T7 Libre').waitFor();

  await pagina.getByRole('radio', { name: 'Avisadores' }).click();
  await tocar('Quitar avisador');
  await pagina.getByText('El avisador 2 está cogido (pedido #1)').waitFor();
  await tocar('Liberar');
  await boton(pagina.getByRole('alertdialog'), 'Liberar').click();
  await pagina.getByText('0 cogidos · 2 libres').waitFor();
  await tocar('Quitar avisador');
  await pagina.getByText('0 cogidos · 1 libres').waitFor();
  expect(getConfig(local.db, 'avisadores_cantidad')).toBe('1');

  await pagina.getByRole('radio', { name: 'Mesas' }).click();
  await tocar(/^T1 2,50/);
  await tocar(/^Abrir caja/);
  await pagina.getByRole('option', { name: 'Sin avisador' }).click();
  await boton(pagina, 'Ver factura').waitFor();
  await tocar('Cerrar comanda');
  await tocar('T1 Libre');
  await boton(pagina, 'Familia Bebidas').waitFor();
  expect(await leido(boton(pagina, 'Mesa'))).toBe('T1');
});
