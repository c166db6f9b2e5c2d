// A kitchen's printer is off for a long time on a full evening, and nobody looks.
import { expect, test } from 'vitest';
import type { SinPapel } from '../../comun/tipos/cocina.ts';
import type { TrabajoImpresion } from '../../comun/tipos/puente.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { guardar } from '../../server/services/impresion/politicaImpresion.ts';
import { carta, listo, montarCocinasEnCadaPrueba, pasan, reintentar, salio } from '../elenco/cocinas.ts';
import { abrirEnCadaPrueba, ana, imprenta, local, reabrir } from '../elenco/escena.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

abrirEnCadaPrueba();
montarCocinasEnCadaPrueba();

const pedir = async (notas: string) => {
  const { id } = await ana.crearPedido({
    mesa_numero: '4',
    items: [{ producto_id: carta.burger.id, notas }],
  });
  await local.todoHecho();
  return id;
};

/** How many tickets the printer fails with in one pass. */
async function fallosDeUnaPasada(): Promise<number | undefined> {
  local.db.exec('UPDATE impresiones_cocina SET ultimo_error = NULL');
  await reintentar();
  return local.db.sql.get<{ n: number }>`SELECT count(ultimo_error) AS n FROM impresiones_cocina`?.n;
}

test('every ticket comes out when it is on again, and until then it is asked once in each pass', async () => {
  imprenta.impresoras(['Horno']);
  const ids = [await pedir('uno'), await pedir('dos'), await pedir('tres'), await pedir('cuatro')];
  await ana.lograr('PATCH', `/api/pedidos/${ids[0]}/estado`, { estado: 'entregado' });
  await ana.lograr('PATCH', `/api/pedidos/${ids[2]}/estado`, { estado: 'cancelado' });
  for (let i = 0; i < 6; i++) expect(await fallosDeUnaPasada()).toBe(1);
  await reabrir();
  for (let i = 0; i < 4; i++) expect(await fallosDeUnaPasada()).toBe(1);

  imprenta.impresoras(['Horno', 'Plancha']);
  await reintentar();
  expect(await salio()).toEqual([
    'PLANCHA 1 Hamburguesa (cuatro)',
    'PLANCHA 1 Hamburguesa (dos)',
    'PLANCHA 1 Hamburguesa (uno)',
  ]);
  await reintentar();
  expect(await salio()).toEqual([]);
});

test('what a printer that is off at closing did not bring stays in that night, and so does a copy by hand', async () => {
  imprenta.impresoras(['Horno']);
  await pedir('uno');
  imprenta.impresoras(['Horno', 'Plancha']);
  const conTicket = await pedir('dos');
  await salio();
  imprenta.impresoras(['Horno']);
  await ana.lograr('POST', `/api/pedidos/${conTicket}/reimprimir`, { solo_cocinas: true });
  await reintentar(5);
  imprenta.impresoras(['Horno', 'Plancha']);
  await reintentar();
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa (uno)']);

  imprenta.impresoras(['Horno']);
  for (const notas of ['tres', 'cuatro']) await ana.cobrar(await pedir(notas));
  for (const notas of ['cinco', 'seis']) {
    await ana.anadir(conTicket, { producto_id: carta.burger.id, notas });
    await listo(conTicket);
  }
  await reintentar(5);
  pasan(24 * 60);
  imprenta.impresoras(['Horno', 'Plancha']);
  await reintentar();
  expect(await salio()).toEqual([]);
});

test('a dish that was added comes out, although a copy by hand was given up meanwhile', async () => {
  const id = await pedir('uno');
  await salio();
  imprenta.impresoras(['Horno']);
  await ana.anadir(id, { producto_id: carta.burger.id, notas: 'dos' });
  await listo(id);
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_cocinas: true });
  await reintentar(6);
  imprenta.impresoras(['Horno', 'Plancha']);
  await reintentar();
  expect(await salio()).toEqual(['PLANCHA AÑADIDO 1 Hamburguesa (dos)']);
  await ana.anadir(id, { producto_id: carta.burger.id, notas: 'tres' });
  await listo(id);
  expect(await salio()).toEqual(['PLANCHA AÑADIDO 1 Hamburguesa (tres)']);
});

test('a dish that a late correction showed as voided is told again when it comes back', async () => {
  const id = await pedir('uno');
  const [linea] = (await ana.pedido(id)).items;
  imprenta.impresoras(['Horno']);
  await ana.lograr('PUT', `/api/pedidos/${id}/alergias`, { alergias: ['gluten'] });
  await listo(id);
  await ana.lograr('DELETE', `/api/pedidos/${id}/items/${linea?.id}`);
  imprenta.impresoras(['Horno', 'Plancha']);
  await reintentar();
  await salio();
  const [anulada] = (await ana.pedido(id)).items_anulados;
  await ana.lograr('POST', `/api/pedidos/${id}/items-anulados/${anulada?.id}/rescatar`);
  await listo(id);
  expect(await salio()).toEqual(['PLANCHA AÑADIDO 1 Hamburguesa (uno)']);
});

test('service that goes on as the business day ends loses no ticket', async () => {
  imprenta.impresoras(['Horno']);
  for (const notas of ['uno', 'dos']) await pedir(notas);
  await reintentar(5);
  pasan(10);
  setConfig(local.db, 'jornada_fin', new Date().toTimeString().slice(0, 5));
  const { pedidos }: SinPapel = await ana.lograr('GET', '/api/pedidos/sin-papel');
  expect(pedidos).toHaveLength(2);
  imprenta.impresoras(['Horno', 'Plancha']);
  await reintentar();
  expect(await salio()).toEqual(['PLANCHA 1 Hamburguesa (dos)', 'PLANCHA 1 Hamburguesa (uno)']);
});

test('a paper that may have come out is not printed for ever', async () => {
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  setConfig(local.db, 'cocina2_equipo', barra.equipo);
  guardar(local.db, 'mesa', { cocinas_copias: 2 });
  const terminal = await local.pantalla({}, barra.cabeceras);
  let copias = 0;
  terminal.socket.on('impresion:trabajo', ({ tipo }: TrabajoImpresion, acuse: (a: unknown) => void) => {
    // Of each pair only the first one comes out.
    const sale = tipo !== 'imprimir' || ++copias % 2 === 1;
    acuse(sale ? { ok: true } : { error: 'sin papel' });
  });
  const id = await pedir('uno');
  await reintentar(8);
  expect(copias).toBe(10);
  await listo(id);
  expect((await ana.pedido(id)).comanda_sin_imprimir).toBe(true);
});

test('what is added today to an account of yesterday comes out, with what that day left unprinted', async () => {
  const conTicket = await pedir('uno');
  await salio();
  imprenta.impresoras([]);
  const sinTicket = await pedir('dos');
  const anadir = async (notas: string) => {
    for (const id of [conTicket, sinTicket]) {
      await ana.anadir(id, { producto_id: carta.burger.id, notas });
      await listo(id);
    }
  };
  await anadir('ayer');
  await reintentar(5);
  pasan(24 * 60);
  await reintentar(10);
  await anadir('hoy');
  await reintentar(10);
  imprenta.impresoras(['Plancha']);
  await reintentar();
  expect(await salio()).toEqual([
    'PLANCHA 1 Hamburguesa (dos) 1 Hamburguesa (ayer) 1 Hamburguesa (hoy)',
    'PLANCHA AÑADIDO 1 Hamburguesa (ayer) 1 Hamburguesa (hoy)',
  ]);
});

test('a copy by hand brings what had failed, and the next of the same dish waits for «Listo»', async () => {
  const id = await pedir('uno');
  imprenta.impresoras([]);
  await ana.anadir(id, { producto_id: carta.burger.id });
  await listo(id);
  imprenta.impresoras(['Plancha']);
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_cocinas: true });
  await salio();
  await ana.anadir(id, { producto_id: carta.burger.id, notas: 'dos' });
  await reintentar();
  expect(await salio()).toEqual([]);
  await listo(id);
  expect(await salio()).toEqual(['PLANCHA AÑADIDO 1 Hamburguesa (dos)']);
});

test('the tills name the orders after two minutes, and what was told by word of mouth is not printed', async () => {
  const sinPapel = (): Promise<SinPapel> => ana.lograr('GET', '/api/pedidos/sin-papel');
  const enPapel = await pedir('uno');
  await salio();
  imprenta.impresoras(['Horno']);
  const entero = await pedir('dos');
  await ana.anadir(enPapel, { producto_id: carta.burger.id });
  await ana.lograr('PUT', `/api/pedidos/${enPapel}/alergias`, { alergias: ['gluten'] });
  await listo(enPapel);
  expect((await sinPapel()).pedidos).toEqual([]);
  pasan(3);
  const lista = await sinPapel();
  expect(lista.pedidos).toEqual([
    { id: enPapel, numero_dia: 1 },
    { id: entero, numero_dia: 2 },
  ]);

  const pantalla = await local.pantalla();
  const loSabe = async (ids: number[], hasta = lista.hasta) => {
    await ana.lograr('POST', '/api/pedidos/cocina-lo-sabe', { ids, hasta });
    await local.todoHecho();
  };
  await loSabe([enPapel, entero]);
  expect(await pantalla.espera('pedido:actualizado')).toMatchObject({ comanda_sin_imprimir: false });
  expect((await sinPapel()).pedidos).toEqual([]);
  imprenta.impresoras(['Horno', 'Plancha']);
  await reintentar();
  expect(await salio()).toEqual([]);

  // What comes later is told as ever.
  const { items } = await ana.anadir(enPapel, { producto_id: carta.burger.id, notas: 'tarde' });
  await listo(enPapel);
  await ana.lograr('PATCH', `/api/pedidos/${enPapel}/items/${items[0]?.id}`, { notas: 'sin queso' });
  await listo(enPapel);
  expect(await salio()).toEqual([
    'PLANCHA AÑADIDO 1 Hamburguesa (tarde)',
    expect.stringContaining('PLANCHA PEDIDO MODIFICADO'),
  ]);
});

test('word of mouth does not tell what changed since, nor what was not sent yet: the paper still brings it', async () => {
  imprenta.impresoras([]);
  const ids = [await pedir('uno'), await pedir('dos'), await pedir('tres'), await pedir('cuatro')] as const;
  const [conAlergia, sinCambios, conNota, sinEnviar] = ids;
  await ana.anadir(sinEnviar, { producto_id: carta.burger.id, notas: 'otra' });
  pasan(3);
  const { hasta }: SinPapel = await ana.lograr('GET', '/api/pedidos/sin-papel');
  await ana.lograr('PUT', `/api/pedidos/${conAlergia}/alergias`, { alergias: ['gluten'] });
  const [linea] = (await ana.pedido(conNota)).items;
  await ana.lograr('PATCH', `/api/pedidos/${conNota}/items/${linea?.id}`, { notas: 'sin queso' });
  await ana.lograr('POST', '/api/pedidos/cocina-lo-sabe', { ids, hasta });
  imprenta.impresoras(['Plancha']);
  await reintentar();
  expect(await salio()).toEqual([
    'PLANCHA 1 Hamburguesa (cuatro) 1 Hamburguesa (otra)',
    'PLANCHA 1 Hamburguesa (uno)',
    'PLANCHA 1 Hamburguesa QUESO',
  ]);
  expect(imprenta.salidas('Plancha').some(({ texto }) => texto.includes('ALERGIA: GLUTEN'))).toBe(true);
  expect((await ana.pedido(sinCambios)).comanda_sin_imprimir).toBe(false);
});
