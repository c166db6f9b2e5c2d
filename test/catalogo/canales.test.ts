/*
 * Checks what each sales channel may offer, from the spelling of its name to the menu its
 * customers see. `abrirEnCadaPrueba` prepares the restaurant for each test, so switches changed in
 * one do not carry over. Most checks go through Ana's HTTP requests, while name matching and the
 * availability guard are called directly.
 */
import { expect, test } from 'vitest';
import type { FamiliaDeMatriz } from '../../comun/tipos/canales.ts';
import { exigirDisponiblesEnCanal, normalizarCanal } from '../../server/services/catalogo/canalesService.ts';
import { crearFamilia } from '../../server/services/catalogo/familiasService.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();

const nombres = (productos: { nombre: string }[]) => productos.map(({ nombre }) => nombre);

// Case, accents, outer spaces and underscores do not matter. `constructor` is there because a
// plain object inherits that key, so a careless table lookup would return a function instead of
// null.
test.each([
  ['Carta web', 'web'],
  ['carta_web', 'web'],
  [' TPV ', 'barra'],
  ['a domicilio', 'domicilio'],
  ['Teléfono', 'telefono'],
  ['constructor', null],
  [undefined, null],
])('%j names the channel %j', (texto, canal) => expect(normalizarCanal(texto)).toBe(canal));

test('a channel sells what both the family and the product allow', async () => {
  const { agua, cola, bebidas, hamburguesas } = carta;
  const lista = async (consulta = '', cabeceras = {}) =>
    nombres((await ana.get(`/api/productos${consulta}`, cabeceras)).cuerpo);
  // The burger allows the web but its family does not, so it must stay off the web list.
  await ana.lograr('PUT', '/api/canales', {
    categorias: [{ id: hamburguesas.id, canales: { kiosco: false, web: false } }],
    productos: [
      { id: cola.id, canales: { kiosco: false, web: true } },
      { id: carta.hamburguesa.id, canales: { web: true } },
    ],
  });
  // The `X-Canal` header beats the query: asked for barra, the answer is the kiosk's, without Cola
  // and without the burgers.
  expect(await lista('?canal=barra', { 'X-Canal': 'kiosco' })).toEqual(['Agua', 'Menú del día']);
  expect(await lista('?canal=carta-web')).toEqual(['Cola']);
  // An unknown channel in the query filters nothing, so the four products come back.
  expect(await lista('?canal=nada')).toHaveLength(4);

  const libre = crearProducto(local.db, {
    categoria_id: bebidas.id,
    nombre: 'Varios',
    precio: 0,
    precio_libre: 1,
  });
  // Returns a function rather than calling the guard, since `toThrow` has to make the call itself.
  const pedir =
    (canal: string, ...ids: number[]) =>
    () =>
      exigirDisponiblesEnCanal(local.db, canal, ids);
  expect(pedir('kiosco', cola.id, agua.id, cola.id)).toThrow(
    expect.objectContaining({
      status: 409,
      codigo: 'NO_DISPONIBLE_EN_CANAL',
      message: '"Cola" no está disponible en los kioscos',
    }),
  );
  // An open-price product is refused by phone but accepted at the bar.
  expect(pedir('telefono', libre.id)).toThrow('"Varios" no está disponible en el teléfono');
  expect(pedir('barra', libre.id, cola.id)).not.toThrow();
});

test('the matrix leaves system rows out, and a malformed save changes nothing', async () => {
  const { bebidas, agua } = carta;
  crearProducto(local.db, { categoria_id: bebidas.id, nombre: 'Coste extra', precio: 0 });
  const sistema = crearFamilia(local.db, { nombre: 'Costes extras (no tocar)' });
  crearProducto(local.db, { categoria_id: sistema.id, nombre: 'Intruso', precio: 0 });
  const matriz = await ana.lograr('GET', '/api/canales');
  expect(nombres(matriz.categorias)).toEqual(['Bebidas', 'Hamburguesas', 'Menús']);
  expect(nombres(matriz.categorias[0].productos)).toEqual(['Agua', 'Cola']);
  // The product half is valid and the family half lacks `canales`. Agua must still be sold at the
  // bar afterwards, so neither half may be written alone.
  const malo = { productos: [{ id: agua.id, canales: { barra: false } }], categorias: [{ id: bebidas.id }] };
  expect((await ana.put('/api/canales', malo)).status).toBe(400);
  expect(await ana.lograr('GET', '/api/canales')).toEqual(matriz);
});

test('the birthday family is made once, for the bar alone', async () => {
  const primera = await ana.post('/api/canales/cumpleanos');
  // Turning the web on first shows that the second request also puts the family back to bar only,
  // besides reusing its id.
  await ana.lograr('PUT', '/api/canales', {
    categorias: [{ id: primera.cuerpo.id, canales: { web: true } }],
  });
  const segunda = await ana.post('/api/canales/cumpleanos');
  expect([primera.status, segunda.status, segunda.cuerpo.id]).toEqual([201, 200, primera.cuerpo.id]);
  const familia = segunda.cuerpo.categorias.find((f: FamiliaDeMatriz) => f.nombre === 'Cumpleaños');
  expect(familia.canales).toEqual({
    barra: true,
    kiosco: false,
    web: false,
    telefono: false,
    domicilio: false,
  });
});

test('the menu of a channel carries what its customers need to choose', async () => {
  const { cuerpo } = await ana.get('/api/canales/tpv/carta');
  expect(cuerpo.canal).toBe('barra');
  expect(cuerpo.categorias[1]).toMatchObject({
    nombre: 'Hamburguesas',
    productos: [
      {
        precio: 850,
        disponible: true,
        ingredientes: ['Queso', 'Bacón', 'Cebolla'],
        extras_disponibles: expect.arrayContaining([{ texto: 'Huevo', suplemento: 100 }]),
        titulos_pasos: {},
        alergenos_nombres: ['Gluten', 'Lácteos'],
      },
    ],
  });
  // Here an unknown channel is an error, unlike in the product list, where it is ignored.
  expect(await ana.get('/api/canales/marte/carta')).toMatchObject({
    status: 409,
    cuerpo: { error: 'Canal desconocido' },
  });
});
