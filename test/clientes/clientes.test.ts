/*
 * Exercises customer records through the HTTP API and, for phone calls and the usual address,
 * through the services directly. Customers are created and corrected as staff would do it, then
 * the tests look at what a later call, order, search or deletion makes of them. The recurring rule
 * is who may overwrite what: a value corrected by a person outranks one taken from a call or from
 * earlier orders, and a field left out of an edit keeps its value.
 */
import { describe, expect, test } from 'vitest';
import type { Cliente } from '../../comun/tipos/cliente.ts';
import { direccionHabitual, variablesDeLlamada } from '../../server/services/clientes/llamadaEntrante.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { clienteDeLlamada } from '../../server/services/pedidos/alta/clientesDePedido.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();

const crear = (datos: object): Promise<Cliente> => ana.lograr('POST', '/api/clientes', datos);
const corregir = (id: number, datos: object): Promise<Cliente> =>
  ana.lograr('PUT', `/api/clientes/${id}`, datos);
const rechazo = async (metodo: string, ruta: string, datos?: object) => {
  const { status, cuerpo } = await ana.pedir(metodo, `/api/clientes${ruta}`, datos);
  return [status, cuerpo.error];
};

test('what a person corrected stays; what they emptied is free again', async () => {
  const llamada = { nombre: 'Luiz', telefono: '600111222', direccion: 'Calle del Olm' };
  const { id } = await crear({ telefono: '600111222' });
  // Plays one incoming call and reads the row back. The SELECT has no WHERE because this test has
  // a single customer.
  const llamar = () => {
    clienteDeLlamada(local.db, 'delivery', llamada);
    const { nombre, direccion, nombre_manual, direccion_manual } = local.db.sql
      .get`SELECT * FROM clientes` as unknown as Cliente;
    return [nombre, nombre_manual, direccion, direccion_manual];
  };
  expect(llamar()).toEqual(['Luiz', 0, 'Calle del Olm', 0]);

  // Saving the name and address exactly as the call left them is no correction, so both marks stay
  // at 0 although the phone changes.
  expect(await corregir(id, { ...llamada, telefono: '600111333' })).toMatchObject({
    telefono: '600111333',
    nombre_manual: 0,
    direccion_manual: 0,
    veces_llamado: 1,
  });
  // Also puts the phone back to 600111222, which the next call needs to find this customer.
  await corregir(id, { ...llamada, nombre: ' Luis ', direccion: 'Calle del Olmo' });
  // A second save with nothing new must not take the marks away again.
  await corregir(id, { ...llamada, nombre: 'Luis', direccion: 'Calle del Olmo' });
  expect(llamar()).toEqual(['Luis', 1, 'Calle del Olmo', 1]);
  // Emptying the address drops its mark, so the next call fills in 'Calle del Olm' again while the
  // corrected name stays.
  await corregir(id, { ...llamada, nombre: 'Luis', direccion: '' });
  expect(llamar()).toEqual(['Luis', 1, 'Calle del Olm', 0]);
});

test('tax data are checked, and an edit that does not mention them keeps them', async () => {
  const COMPLETA =
    'Para «siempre factura completa» hacen falta el NIF/CIF, la razón social y la dirección fiscal';
  const bar = await crear({
    nombre: 'Bar Sol',
    direccion: 'Calle Sol 4',
    nif: ' b-1234567x ',
    email: 'sol@bar.es',
    siempre_factura_completa: true,
  });
  // The tax id is stored without spaces or dash and in capitals. No razon_social was sent, and the
  // full-invoice setting is accepted all the same.
  expect(bar).toMatchObject({ nif: 'B1234567X', siempre_factura_completa: 1, veces_llamado: 0 });
  const { id } = bar;
  const datos = { nombre: 'Bar Sol', direccion: 'Calle Sol 4' };
  // Compared with the whole earlier record, so nif, email and the invoice setting must survive an
  // edit that omits them. Runs of inner spaces shrink to one.
  expect(await corregir(id, { ...datos, razon_social: ' Sol   SL ' })).toEqual({
    ...bar,
    razon_social: 'Sol SL',
  });
  // The first two cases fail because the full-invoice setting saved on the customer still applies,
  // though the request does not repeat it. A blank name fails because this customer has no phone
  // either.
  for (const [cambio, error] of [
    [{ nif: '' }, COMPLETA],
    [{ direccion: '' }, COMPLETA],
    [{ nif: 'B 12!' }, 'El NIF/CIF solo puede llevar letras y números (entre 3 y 20 caracteres)'],
    [{ email: 'sol.es' }, 'El email no es válido'],
    [{ nombre: ' ' }, 'Indica al menos el nombre o el teléfono'],
  ] as const) {
    expect(await rechazo('PUT', `/${id}`, { ...datos, ...cambio })).toEqual([400, error]);
  }
  // The tax id can go once the same request also turns the setting off.
  expect(await corregir(id, { ...datos, nif: '', siempre_factura_completa: false })).toMatchObject({
    nif: null,
    siempre_factura_completa: 0,
  });
  // Two screens correct the same customer, each only what it was for.
  await corregir(id, { telefono: '600111222' });
  expect(await corregir(id, { email: 'bar@sol.es' })).toMatchObject({
    ...datos,
    telefono: '600111222',
    email: 'bar@sol.es',
  });
});

test('a phone belongs to one customer, and a deleted customer leaves their orders', async () => {
  const { id } = await crear({ nombre: 'Luis', telefono: '600111222' });
  const otro = await crear({ nombre: 'Eva', telefono: '600111333' });
  const luis = { nombre: 'Otra', telefono: '600111222' };
  expect(await rechazo('POST', '', luis)).toEqual([409, 'Ya existe un cliente con ese teléfono']);
  expect(await rechazo('PUT', `/${otro.id}`, luis)).toEqual([409, 'Ya existe otro cliente con ese teléfono']);

  // The order carries the name 'Otra' but Luis's phone: the phone decides, and the saved name is
  // not replaced.
  const pedido = await ana.crearPedido({ cliente: luis, items: [{ producto_id: carta.agua.id }] });
  expect(pedido.cliente).toMatchObject({ id, nombre: 'Luis' });
  expect((await ana.delete(`/api/clientes/${id}`)).status).toBe(204);
  expect(await rechazo('DELETE', `/${id}`)).toEqual([404, 'Cliente no encontrado']);
  expect((await ana.pedido(pedido.id)).cliente_id).toBeNull();
  expect(await ana.lograr('GET', '/api/clientes')).toMatchObject([{ nombre: 'Eva' }]);
  const nuevo = await ana.lograr('POST', '/api/clientes', {
    nombre: 'Íñigo "el del 3.º"',
    telefono: '611222333',
  });
  // Order matters in this comparison: the customer created last is listed before Eva.
  expect(await ana.lograr('GET', '/api/clientes')).toEqual([
    nuevo,
    expect.objectContaining({ nombre: 'Eva' }),
  ]);
});

test('the customer of an invoice is found by name, phone or tax id, signs taken as they stand', async () => {
  // Nine matches, one more than the eight a search returns.
  for (let n = 0; n < 9; n++) await crear({ nombre: `Cliente ${n}`, telefono: `61000000${n}` });
  await crear({ nombre: 'Pepa', razon_social: 'CASA PEPA SL', nif: 'B12345674', direccion: '100% centro' });
  const buscar = async (q: string) =>
    (await ana.lograr('GET', `/api/clientes/fiscal?${new URLSearchParams({ q })}`)).map(
      ({ nombre }: Cliente) => nombre,
    );
  expect(await buscar('cliente')).toHaveLength(8);
  // These match the company name in any case, the tax id B12345674 despite the dash, and the name
  // with spaces around it.
  for (const q of ['casa pepa', 'b-123', ' pepa ']) expect(await buscar(q), q).toEqual(['Pepa']);
  expect(await buscar('61000000')).toHaveLength(8);
  // Taken as a wildcard or reduced to nothing, any of these signs could match everybody. Pepa's
  // address does contain a %, but that does not make her a result.
  for (const q of ['', '%', '_', '-', '.']) expect(await buscar(q), q).toEqual([]);
});

describe('who calls', () => {
  test('is known by the number in any layout, with the address they use', async () => {
    const { id } = await crear({ nombre: 'Luis', telefono: '655 44 33 22' });
    const pedir = (tipo: string, direccion: string | null) =>
      local.db.sql
        .run`INSERT INTO pedidos (cliente_id, tipo, direccion) VALUES (${id}, ${tipo}, ${direccion})`;
    pedir('delivery', 'Calle Vieja 1');
    pedir('delivery', ' Calle Mayor 12, 3B ');
    pedir('recogida', null);
    // The last two orders offer no usable address, so the answer falls back to the latest delivery
    // that has one, trimmed.
    pedir('delivery', ' \n');
    for (const numero of ['+34655443322', '0034655443322', '655-44-33-22']) {
      expect(variablesDeLlamada(local.db, numero), numero).toEqual({
        nombre_guardado: 'Luis',
        direccion_guardada: 'Calle Mayor 12, 3B',
      });
    }
    // An address saved on the customer now wins over the one found in the orders.
    await corregir(id, { nombre: 'Luis', telefono: '655 44 33 22', direccion: 'Calle Nueva 2' });
    expect(direccionHabitual(local.db, id)).toBe('Calle Nueva 2');

    const consultar = async (consulta: string, clave?: string) => {
      const { status, cuerpo } = await ana.get(
        `/api/cliente${consulta}`,
        clave ? { 'X-Api-Key': clave } : {},
      );
      return [status, cuerpo.error ?? cuerpo];
    };
    // The checks run in order: a key configured on the server, the caller's key, then the
    // parameter. Hence 500 here even with a key sent, and 401 below before anything else.
    expect(await consultar('?telefono=1', 'k')).toEqual([500, 'clave de llamadas no configurada']);
    setConfig(local.db, 'retell_api_key', 'k', { secret: true });
    expect(await consultar('?telefono=1')).toEqual([401, 'API key inválida']);
    expect(await consultar('', 'k')).toEqual([400, 'falta el parámetro "telefono"']);
    expect(await consultar('?telefono=600000000', 'k')).toEqual([200, { encontrado: false }]);
    // All four orders count as earlier ones, including the pickup and the one with a blank
    // address.
    expect(await consultar('?telefono=+34655443322', 'k')).toEqual([
      200,
      { encontrado: true, nombre: 'Luis', direccion: 'Calle Nueva 2', pedidos_previos: 4 },
    ]);
  });
});
