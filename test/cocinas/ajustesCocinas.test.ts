/*
 * Covers the settings that decide which kitchen prepares a product and where that kitchen prints.
 * Changes go in through the API and are read back from its answers, from the product data used for
 * orders, from a connected screen or from the fake printers' output. The last test calls the move
 * from product kitchens to family kitchens directly, on rows prepared by hand.
 */
import { expect, test } from 'vitest';
import type { FamiliaCocina } from '../../comun/tipos/cocina.ts';
import { asegurarFamiliasPorCocina } from '../../server/services/cocinas/familiasCocina.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { datosDeProductos } from '../../server/services/pedidos/lectura/datosDeProductos.ts';
import { abrirEnCadaPrueba, ana, carta, imprenta, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();

test('a kitchen has a name, a printer and the device that holds it', async () => {
  const pantalla = await local.pantalla();
  const { lastInsertRowid } = local.db.sql
    .run`INSERT INTO terminales (nombre, token_hash) VALUES ('Barra', 'x')`;
  // A device is named by the letter t and its row id in terminales; an id with no row is refused,
  // as 't999' is further down.
  const equipo = `t${lastInsertRowid}`;
  expect(
    await ana.lograr('PUT', '/api/cocinas/1', { nombre: '  Pizzas ', impresora: 'Horno', equipo }),
  ).toEqual({
    id: 1,
    nombre: 'Pizzas',
    impresora: 'Horno',
    equipo,
  });
  // An empty name falls back to 'Cocina 1', and the printer, not mentioned here, stays 'Horno'.
  await ana.lograr('PUT', '/api/cocinas/1', { nombre: '', equipo: 'principal' });
  const cocinas = await ana.lograr('GET', '/api/cocinas');
  expect(cocinas).toEqual([
    { id: 1, nombre: 'Cocina 1', impresora: 'Horno', equipo: 'principal' },
    { id: 2, nombre: 'Cocina 2', impresora: '', equipo: 'principal' },
  ]);
  expect(await pantalla.espera('cocinas:actualizadas')).toHaveLength(2);
});

test('a family rules the kitchen of its products, and keeps a role for each ticket', async () => {
  const { id } = carta.hamburguesas;
  const guardar = (cambios: unknown): Promise<FamiliaCocina> =>
    ana.lograr('PUT', `/api/cocinas/familias/${id}`, cambios);
  // Gives the product its own kitchen, which counts while the family has none: 2 at first, then 1
  // once the family says so.
  local.db.sql.run`UPDATE productos SET cocina = 2 WHERE id = ${carta.hamburguesa.id}`;
  const cocinaDelProducto = () =>
    datosDeProductos(local.db, [carta.hamburguesa.id]).get(carta.hamburguesa.id)?.producto_cocina;
  expect(cocinaDelProducto()).toBe(2);
  // en_sigue is the stored choice and null means none was made; en_sigue_efectivo is what applies,
  // true until somebody turns it off.
  expect(await guardar({ cocina: 1 })).toMatchObject({ cocina: 1, en_sigue: null, en_sigue_efectivo: true });
  expect(cocinaDelProducto()).toBe(1);
  expect(await guardar({ en_sigue: false })).toMatchObject({ en_sigue: 0, en_sigue_efectivo: false });

  // Roles are merged by kitchen: the next save changes kitchen 1 and leaves 2 alone, and a null
  // then removes the entry for 2.
  await guardar({ sigue: { 2: 'detalle_llevar', 1: 'nada' } });
  expect((await guardar({ sigue: { 1: 'detalle_sin_otras' } })).sigue).toEqual({
    1: 'detalle_sin_otras',
    2: 'detalle_llevar',
  });
  expect((await guardar({ sigue: { 2: null } })).sigue).toEqual({ 1: 'detalle_sin_otras' });
  expect(await guardar({ cocina: '' })).toMatchObject({ cocina: null });
  // Taking the family's kitchen away does not bring back the 2 the product had before.
  expect(cocinaDelProducto()).toBeNull();
});

test.each([
  ['PUT', '/api/cocinas/3', {}, 400, 'La cocina debe ser 1 o 2'],
  ['PUT', '/api/cocinas/1', { nombre: 'Otra', equipo: 't999' }, 400, 'Ese equipo no existe'],
  ['POST', '/api/cocinas/2/probar', {}, 400, 'Cocina 2 no tiene ninguna impresora seleccionada'],
  ['PUT', '/api/cocinas/familias/1', { en_sigue: true, cocina: 7 }, 400, 'La cocina debe ser 1 o 2'],
  [
    'PUT',
    '/api/cocinas/familias/1',
    { sigue: { 1: 'algo' } },
    400,
    'Valor no válido para «sigue, sigue»: algo',
  ],
  ['PUT', '/api/cocinas/familias/999', { cocina: 1 }, 404, 'Familia no encontrada'],
  ['POST', '/api/cocinas/familias/reglas-pizzeria', { pizzas: 5 }, 400, 'La cocina debe ser 1 o 2'],
])('%s %s with %j is refused and changes nothing', async (metodo, ruta, cuerpo, status, error) => {
  const leer = async () =>
    [await ana.get('/api/cocinas'), await ana.get('/api/cocinas/familias')].map((r) => r.cuerpo);
  // Some rows mix a good value with a bad one, such as en_sigue with kitchen 7, so equal readings
  // before and after show that the good half was not saved either.
  const antes = await leer();
  expect(await ana.pedir(metodo, ruta, cuerpo)).toMatchObject({ status, cuerpo: { error } });
  expect(await leer()).toEqual(antes);
});

test("a test print comes out of the kitchen's own printer", async () => {
  await ana.lograr('PUT', '/api/cocinas/1', { impresora: 'Horno' });
  await ana.lograr('POST', '/api/cocinas/1/probar');
  expect(imprenta.salidas('Horno')[0]?.texto).toContain('PRUEBA DE CONEXION');
});

test('an older base moves once from kitchens of products to kitchens of families', () => {
  const { db } = local;
  db.sql.run`UPDATE categorias SET cocina = NULL`;
  // Drinks alternate between kitchens 1 and 2 by the parity of their id, so their family has no
  // single answer; the other products all say 2.
  db.sql
    .run`UPDATE productos SET cocina = CASE WHEN categoria_id = ${carta.bebidas.id} THEN id % 2 + 1 ELSE 2 END`;
  const cocinas = () => ({
    familias: db.sql
      .all`SELECT cocina FROM categorias WHERE nombre IN ('Bebidas', 'Hamburguesas') ORDER BY id`.map(
      (f) => f.cocina,
    ),
    sueltos: db.sql.get`SELECT count(cocina) AS n FROM productos`?.n,
  });
  asegurarFamiliasPorCocina(db);
  // The move is already marked as done in this base, so the first call leaves all four product
  // kitchens in place.
  expect(cocinas()).toEqual({ familias: [null, null], sueltos: 4 });
  setConfig(db, 'familias_cocina_migrado', '');
  asegurarFamiliasPorCocina(db);
  // Hamburguesas agreed on 2, so the family takes it over and its products give up their own.
  // Bebidas was split, so it stays null and two products keep theirs.
  expect(cocinas()).toEqual({ familias: [null, 2], sueltos: 2 });
});
