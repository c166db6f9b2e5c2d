// Menu files, over the scene's menu: Bebidas (Agua, Cola), Hamburguesas and Menús, in every menu but the web's.
import { readdirSync } from 'node:fs';
import { describe, expect, it, vi } from 'vitest';
import type { ProductoCompleto } from '../../comun/tipos/producto.ts';
import { aplicarCarta } from '../../server/services/cartas/aplicarCarta.ts';
import { aplicarCartaUno, hashCarta } from '../../server/services/cartas/cartaUno.ts';
import { exportarCarta, exportarTodasLasCartas } from '../../server/services/cartas/exportarCarta.ts';
import { averiar } from '../elenco/averia.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';

// Called at module level, so it serves both the suites and the lone test between them. The
// `it.each` tables are evaluated while tests are being collected, before any scene exists, so they
// may use the plain builders but not `local`, `ana` or `carta`.
abrirEnCadaPrueba();

const RUTA = '/api/carta-archivo';
const archivo = (...categorias: object[]) => ({ formato: 'tavol-carta', version: 1, categorias });
const familia = (nombre: string, ...productos: object[]) => ({ nombre, productos });
/**
 * `resto` travels beside the content in the request body; that is how a test passes `modo` or
 * `canal`.
 */
const previsualizar = (carta: unknown, resto = {}) =>
  ana.lograr('POST', `${RUTA}/previsualizar`, { carta, ...resto });
const importar = (carta: unknown, resto = {}) => ana.lograr('POST', `${RUTA}/importar`, { carta, ...resto });
const cuentas = async () => (await ana.lograr('GET', `${RUTA}/cartas`)).cartas;
/**
 * An empty list here is how tests show that a refused request stopped before copying the base.
 */
const copias = () => readdirSync(local.carpeta).filter((nombre) => nombre.endsWith('.bak'));
/**
 * Reads the raw row, so it also finds products marked `eliminado`, and gives undefined when no row
 * has the name.
 */
const fila = (nombre: string) => local.db.sql.get`SELECT * FROM productos WHERE nombre = ${nombre}`;
const completo = async (nombre: string): Promise<ProductoCompleto> =>
  (await ana.lograr('GET', '/api/productos')).find((p: ProductoCompleto) => p.nombre === nombre);
/**
 * Whole rows are taken, so comparing two snapshots also catches a changed id, flag or link, not
 * just a changed name or price.
 */
const catalogo = () =>
  ['categorias', 'productos', 'producto_grupo_opciones', 'producto_ingredientes'].map((tabla) =>
    local.db.prepare(`SELECT * FROM ${tabla}`).all(),
  );
/**
 * Makes the insert of one named product fail inside the database, which breaks an import partway
 * through. The text «avería» comes back in the error message that a later test expects.
 */
const impedirAlta = (nombre: string) =>
  averiar(local.db, `INSERT ON productos WHEN NEW.nombre = '${nombre}'`, 'avería');
/**
 * A fixed clock lets two exports be compared as equal strings. Its 400 ms are there to be dropped:
 * the export says 10:20:30Z.
 */
const aLas = { ahora: () => new Date('2026-03-01T10:20:30.400Z') };

/**
 * The family name is also a property that plain objects inherit, so a lookup by name must not
 * mistake it for an existing entry. Combo comes before Margarita, so its first link points forward
 * in the file and differs in case; the others point to another family, to nothing and to Combo
 * itself.
 */
const PIZZAS = {
  nombre: 'constructor',
  cocina: 2,
  extras: { precio_defecto: 1.2, precios: [{ ingrediente: 'Anchoas', precio: 1.6, precio_grande: 1.9 }] },
  productos: [
    {
      nombre: 'Combo',
      precio: 9.5,
      cocina: 'ninguna',
      pasos: { extras: 'Añade', orden: ['ingredientes', '#'] },
      grupos: [
        {
          nombre: 'Elige',
          opciones: [
            { texto: 'Pizza', suplemento: 1, producto: { nombre: 'margarita' } },
            { texto: 'Agua', producto: { nombre: 'Agua', categoria: 'Bebidas' } },
            { texto: 'Vino', producto: { nombre: 'Vino' } },
            { texto: 'Otro', producto: { nombre: 'Combo' } },
          ],
        },
        { nombre: 'Borde', minimo: 0, opciones: ['Relleno'], solo_si: { grupo: 'Elige', opcion: 'Pizza' } },
      ],
    },
    {
      nombre: 'Margarita',
      precio: 7,
      iva: 10,
      ingredientes: ['Tomate'],
      alergenos: ['leche'],
      opciones: ['Fina'],
    },
  ],
};

describe('the file of one menu', () => {
  it('is previewed, imported after a copy and announced; importing it again changes nothing', async () => {
    // The screen has to be connected before the import, or it would miss the announcement awaited
    // below.
    const pantalla = await local.pantalla();
    const antes = catalogo();
    const vista = await previsualizar(archivo(PIZZAS));
    expect(vista.resumen.productos).toEqual({ nuevos: 2, cambian: 0, ocultar: 0, sin_cambios: 0 });
    // Only «Vino» earns a warning. The option that links Combo to itself also ends up without a
    // product, but silently.
    expect(vista.advertencias).toEqual([
      {
        ruta: 'categorias[«constructor»].productos[«Combo»].grupos[0].opciones[2].producto',
        mensaje: 'el producto vinculado «Vino» no existe: la opción se guarda como texto',
      },
    ]);
    expect(catalogo()).toEqual(antes);

    // The repeated request must get the first answer back, copy name included. A separate import
    // of the same file, further down, instead answers that there is nothing to apply and has no
    // copy.
    const { primera, repetida } = await local.pedirDosVeces(ana, 'POST', `${RUTA}/importar`, {
      carta: archivo(PIZZAS),
    });
    expect(repetida).toEqual(primera);
    expect(primera.copia).toMatch(/^pos\.db\.antes-de-importar-carta-\d{8}-\d{6}\.bak$/);
    // The announced summary equals the one from the preview, so preview and import must reach the
    // same plan.
    expect(await pantalla.espera('carta:actualizada')).toEqual({
      origen: 'importacion',
      resumen: vista.resumen,
    });
    const [combo, margarita] = [await completo('Combo'), await completo('Margarita')];
    expect(combo).toMatchObject({
      precio: 950,
      sin_cocina: 1,
      visible_web: 0,
      titulos_pasos: { extras: 'Añade' },
    });
    // In option order: Margarita, found although written in lower case and created by the same
    // file; the scene's Agua; then null for the missing Vino and for Combo's link to itself.
    expect(combo.grupos[0]?.opciones.map((o) => o.producto_id)).toEqual([
      margarita.id,
      carta.agua.id,
      null,
      null,
    ]);
    // Positions count from 0, so the second product gets 1. Tomate has no price of its own in the
    // family's extras, so it takes the default: 1.2 is stored as 120 cents. The allergen «leche»
    // is stored under the name «lacteos».
    expect(margarita).toMatchObject({
      orden: 1,
      alergenos: ['lacteos'],
      extras_disponibles: expect.arrayContaining([
        expect.objectContaining({ texto: 'Tomate', suplemento: 120 }),
      ]),
    });

    expect(await importar(archivo(PIZZAS))).toMatchObject({
      aplicada: false,
      hayCambios: false,
      copia: null,
    });
    expect(copias()).toEqual([primera.copia]);
  });

  // A field left out of the file stays as it was, such as the photo and the description, while an
  // explicit null clears, as with `iva`. Options are the exception: the file does not mention
  // them, yet naming Pan as an ingredient removes the old «Sin pan».
  it('matches by name, lists the changed fields in order and leaves what it does not say', async () => {
    await ana.lograr('PUT', `/api/productos/${carta.hamburguesa.id}`, {
      foto_path: '/f.png',
      opciones: ['Sin pan'],
    });
    // The family «Costes extras (no tocar)» and the product «Coste extra» are skipped, so no
    // product is new. The skipped product still takes position 0, which is why the hamburger lands
    // at 1. Case and outer spaces don't prevent a match, and the file's trimmed spelling replaces
    // the stored one.
    const { detalle } = await importar(
      archivo(
        familia('Costes extras (no tocar)', { nombre: 'Intruso', precio: 1 }),
        familia(
          ' HAMBURGUESAS',
          { nombre: 'Coste extra', precio: 1 },
          { nombre: 'hamburguesa', precio: 9, iva: null, ingredientes: ['Pan'] },
        ),
      ),
    );
    expect(detalle).toMatchObject({
      categorias_cambian: [{ nombre: 'HAMBURGUESAS', campos: ['nombre', 'orden'] }],
      productos_cambian: [{ campos: ['nombre', 'precio', 'iva', 'orden', 'opciones', 'ingredientes'] }],
      productos_nuevos: [],
    });
    expect(await completo('hamburguesa')).toMatchObject({
      id: carta.hamburguesa.id,
      orden: 1,
      iva_porcentaje: null,
      opciones: [],
      foto_path: '/f.png',
      descripcion: 'De ternera, con patatas',
      alergenos: ['gluten', 'lacteos'],
    });
  });

  it('replacing hides what it lacks, and a later file brings the same rows back', async () => {
    // Cola starts on the web so that the check after replacing shows the flag really being
    // cleared.
    await ana.lograr('PUT', `/api/productos/${carta.cola.id}`, { visible_web: true });
    const { resumen } = await importar(archivo(familia('Bebidas', { nombre: 'Agua', precio: 1.5 })), {
      modo: 'sustituir',
    });
    // Three products go (Cola, the hamburger and the set menu) along with the two families the
    // file lacks.
    expect([resumen.productos.ocultar, resumen.categorias.ocultar]).toEqual([3, 2]);
    expect(fila('Cola')).toMatchObject({ eliminado: 1, disponible: 0, visible_web: 0 });
    await importar(archivo(familia('Bebidas', { nombre: 'Cola', precio: 2.5 })));
    // The same row returns, so its id survives, but its web flag is not restored: coming back does
    // not put a product on the web again.
    expect(fila('Cola')).toMatchObject({ id: carta.cola.id, eliminado: 0, disponible: 1, visible_web: 0 });
  });

  it('into one menu touches the flag of that menu alone, and prefers the twin that is in it', async () => {
    // The scene's Agua is not on the web, so this twin is the only Agua in that menu. The price
    // 300 must then appear on the twin's row and on no other.
    const gemela = await ana.lograr('POST', '/api/productos', {
      categoria_id: carta.bebidas.id,
      nombre: 'Agua',
      precio: 150,
      orden: 9,
      visible_web: true,
    });
    // The channel fields inside the file disagree with the menu asked for, and the request wins:
    // Cola keeps its bar flag and goes on the web, and Zumo goes on the web despite `carta_web:
    // false`.
    const bebidas = familia(
      'Bebidas',
      { nombre: 'Agua', precio: 3 },
      { nombre: 'Cola', precio: 2.5, canales: { barra: false } },
      { nombre: 'Zumo', precio: 2, carta_web: false },
    );
    await importar(archivo(bebidas), { canal: 'Carta web' });
    expect(local.db.sql.all`SELECT id FROM productos WHERE precio = 300`).toEqual([{ id: gemela.id }]);
    expect(fila('Cola')).toMatchObject({ visible_web: 1, canal_barra: 1 });
    expect(fila('Zumo')).toMatchObject({
      visible_web: 1,
      canal_barra: 0,
      canal_kiosco: 0,
      canal_telefono: 0,
    });

    const soloCola = archivo(familia('Bebidas', { nombre: 'Cola', precio: 2.5 }));
    const { resumen } = await importar(soloCola, { canal: 'local', modo: 'sustituir' });
    // The bar held five products: both Aguas, Cola, the hamburger and the set menu. Zumo was
    // created for the web alone. Keeping only Cola takes out four, and the kiosk still counts its
    // five.
    expect(resumen.productos).toMatchObject({ quitar: 4, ocultar: 0 });
    expect(fila('Hamburguesa')).toMatchObject({ canal_barra: 0, canal_telefono: 1, eliminado: 0 });
    expect(await cuentas()).toMatchObject({ local: { familias: 1, productos: 1 }, kiosko: { productos: 5 } });
  });

  it('into one menu brings back there alone what was deleted, or had left it with its family', async () => {
    // An order names Cola before it is deleted, and the import must revive that same row rather
    // than create another, so the order and the menu keep sharing one id.
    await ana.crearPedido({ items: [{ producto_id: carta.cola.id }] });
    await ana.lograr('DELETE', `/api/productos/${carta.cola.id}`);
    await ana.lograr('PUT', `/api/categorias/${carta.bebidas.id}`, { canal_domicilio: false });
    const bebidas = archivo(familia('Bebidas', { nombre: 'Cola', precio: 3 }));
    await importar(bebidas, { canal: 'domicilio' });
    expect(fila('Cola')).toMatchObject({
      ...{ id: carta.cola.id, eliminado: 0, disponible: 1, precio: 300 },
      ...{ canal_domicilio: 1, canal_barra: 0, canal_kiosco: 0, canal_telefono: 0, visible_web: 0 },
    });
    // Bringing the family back to delivery must not bring Agua with it: Agua had left that menu
    // only because its family did, and the file does not name it.
    const enReparto = await ana.lograr(
      'GET',
      `/api/productos?canal=domicilio&categoria_id=${carta.bebidas.id}`,
    );
    expect(enReparto.map(({ nombre }: ProductoCompleto) => nombre)).toEqual(['Cola']);
    expect(await importar(bebidas, { canal: 'domicilio' })).toMatchObject({ aplicada: false });
  });

  it('into one menu prefers, of two families of one name, the one that is in it', async () => {
    const { id } = await ana.lograr('POST', '/api/categorias', { nombre: 'Bebidas', orden: 9 });
    await ana.lograr('POST', '/api/productos', { categoria_id: id, nombre: 'Agua', precio: 200 });
    // With the scene's Bebidas off delivery, the export holds the second family, whose Agua costs
    // 200. Matching it to the first one would show changes in a file that has just been exported.
    await ana.lograr('PUT', `/api/categorias/${carta.bebidas.id}`, { canal_domicilio: false });
    const exportada = exportarCarta(local.db, { canal: 'domicilio' });
    expect((await previsualizar(exportada, { canal: 'domicilio' })).hayCambios).toBe(false);
  });

  const agua = { nombre: 'Agua', precio: 1 };
  const conEnlaceA = (nombre: string) =>
    familia('Combos', {
      nombre: 'Combo',
      precio: 5,
      grupos: [{ nombre: 'Bebida', opciones: [{ texto: 'La del día', producto: { nombre } }] }],
    });

  // Replacing hides the old Agua in Bebidas, so the link must be resolved against what the file
  // leaves on sale. With two namesakes the first in the file wins, even though it carries `orden:
  // 7`. With none, the option stays as plain text.
  it.each([
    ['moves to another family', [conEnlaceA('Agua'), familia('Refrescos', agua)], 'Refrescos'],
    ['is left out', [conEnlaceA('Agua')], undefined],
    [
      'has a namesake',
      [conEnlaceA('Agua'), familia('Fríos', { ...agua, orden: 7 }), familia('Del tiempo', agua)],
      'Fríos',
    ],
  ])('replacing leaves an option on sale and settled when its product %s', async (_, familias, suya) => {
    await importar(archivo(...familias), { modo: 'sustituir' });
    const opcion = (await completo('Combo')).grupos[0]?.opciones[0];
    // When the option has no product the id is null, no row matches and the result is undefined,
    // which is what the «is left out» case expects.
    const enlazada = local.db.sql.get`SELECT c.nombre FROM productos p
      JOIN categorias c ON c.id = p.categoria_id WHERE p.id = ${opcion?.producto_id ?? null}`;
    expect([enlazada?.nombre, opcion?.agotada]).toEqual([suya, false]);
    // A second plan must find nothing to do; a link that was resolved differently each time would
    // keep reporting changes.
    expect((await previsualizar(archivo(...familias), { modo: 'sustituir' })).hayCambios).toBe(false);
  });

  it('keeps five copies, the new one among them also after the clock was put back', async () => {
    let copia: string | null = null;
    // The last year is earlier than the rest, as if the clock had been put back. Using the year as
    // the price makes each import a real change, since one without changes makes no copy.
    for (const anio of [2031, 2032, 2033, 2034, 2035, 2026]) {
      const contenido = archivo(familia('Bebidas', { nombre: 'Agua', precio: anio }));
      ({ copia } = await aplicarCarta(local.db, contenido, { ahora: () => new Date(anio, 0) }));
    }
    // Six copies were made and 2031 is dropped. The 2026 one has the oldest date in its name, yet
    // it must stay because it protects the import just done; for the same reason it sorts first.
    expect(copias().sort()).toEqual([
      copia,
      ...[2032, 2033, 2034, 2035].map((a) => expect.stringContaining(`-${a}`)),
    ]);
  });

  it('with its ids renames rows, and a block copied with its id is a new product', async () => {
    const exportada = exportarCarta(local.db, { conIds: true });
    const bebidas = exportada.categorias[0]?.productos ?? [];
    const [agua, cola] = bebidas as [(typeof bebidas)[0], (typeof bebidas)[0]];
    // Cola's old name passes to Agua's row, so matching by name would pick the wrong row. Only the
    // ids can tell that both were renamed.
    [agua.nombre, cola.nombre] = ['Cola', 'Cola cero'];
    // This block repeats Cola's id. The first block with an id keeps the row, and the second
    // becomes a new product.
    bebidas.push({ ...cola, nombre: 'Naranjada' });
    // Under another installation's mark the ids don't count and names decide: «Cola» exists, while
    // «Cola cero» and «Naranjada» are new, hence two.
    const ajena = await previsualizar({ ...exportada, instalacion: 'tavol-000000000000' });
    expect(ajena.resumen.productos.nuevos).toBe(2);
    const { resumen } = await importar(exportada, { modo: 'sustituir' });
    expect(resumen.productos).toMatchObject({ nuevos: 1, ocultar: 0 });
    expect([fila('Cola')?.id, fila('Cola cero')?.id]).toEqual([carta.agua.id, carta.cola.id]);
  });

  // The import is deliberately not awaited, so the insert lands while the copy is still being
  // made. A plan from before the copy would create a second Zumo; planning again finds «zumo»,
  // ignoring case, and changes it.
  it('is planned again after the copy', async () => {
    const enCurso = aplicarCarta(local.db, archivo(familia('Bebidas', { nombre: 'Zumo', precio: 2 })));
    local.db.sql
      .run`INSERT INTO productos (categoria_id, nombre, precio) VALUES (${carta.bebidas.id}, 'zumo', 100)`;
    expect((await enCurso).resumen.productos).toMatchObject({ nuevos: 0, cambian: 1 });
  });

  it('lands whole or not at all', async () => {
    const registro = vi.spyOn(console, 'error').mockImplementation(() => {});
    const antes = catalogo();
    // Margarita is the second product of the file, so the failure must also undo the family and
    // whatever was written for Combo.
    impedirAlta('Margarita');
    expect((await ana.post(`${RUTA}/importar`, { carta: archivo(PIZZAS) })).status).toBe(500);
    expect(catalogo()).toEqual(antes);
    registro.mockRestore();
  });

  // The cases also fix the order of the checks: a wrong `modo` is reported before a wrong `canal`,
  // and a missing confirmation before either the menu or anything else. Only the boolean true
  // confirms, not «si». An unknown field is a warning listed next to the errors, not an error
  // itself.
  it.each([
    [
      'importar',
      { modo: 'borrar', canal: 'terraza' },
      { error: 'modo no válido: debe ser "anadir" o "sustituir"' },
    ],
    [
      'importar',
      { canal: 'todas' },
      { error: 'carta no válida: debe ser "local", "kiosko", "web" o "domicilio"' },
    ],
    [
      'importar',
      { carta: archivo(familia('F', { nombre: 'P', otro: 1 })) },
      {
        error: 'El archivo no es válido (1 error)',
        codigo: 'CARTA_NO_VALIDA',
        errores: [{ ruta: 'categorias[0].productos[0].precio', mensaje: 'es obligatorio' }],
        advertencias: [{ ruta: 'categorias[0].productos[0].otro', mensaje: 'campo desconocido (se ignora)' }],
      },
    ],
    [
      'borrar',
      { confirmar: 'si', canal: 'terraza' },
      { error: 'Falta confirmar el borrado de la carta.', codigo: 'CONFIRMACION_REQUERIDA' },
    ],
  ])('%s refuses %j without a copy', async (ruta, cuerpo, esperado) => {
    const respuesta = await ana.post(`${RUTA}/${ruta}`, cuerpo);
    expect([respuesta.status, respuesta.cuerpo, copias()]).toEqual([400, esperado, []]);
  });
});

it('an export finds nothing to change here, and rebuilds the same catalogue on an empty one', async () => {
  await importar(archivo(PIZZAS));
  const exportada = exportarCarta(local.db, aLas);
  expect(exportada.exportado_en).toBe('2026-03-01T10:20:30Z');
  // Previewing with `sustituir` makes this strict: anything an export had left out would count as
  // something to hide. The loop's `carta` hides the scene's one.
  for (const carta of [
    exportada,
    exportarCarta(local.db, { conIds: true }),
    exportarTodasLasCartas(local.db),
  ]) {
    expect((await previsualizar(carta, { modo: 'sustituir' })).hayCambios).toBe(false);
  }
  await ana.lograr('POST', `${RUTA}/borrar`, { confirmar: true });
  expect(exportarCarta(local.db).categorias).toEqual([]);
  await importar(exportada);
  // Comparing text rather than objects also checks the order of keys, families and products. It
  // works because the export carries names instead of ids, which the rebuilt rows need not share.
  expect(JSON.stringify(exportarCarta(local.db, aLas))).toBe(JSON.stringify(exportada));
});

describe('emptying and deleting', () => {
  it('emptying counts rows by their own flag and changes no other', async () => {
    // With its family off the bar, the set menu is no longer sold there but keeps its own flag.
    // The count of what is on sale says 3 products, while the count of what emptying would touch
    // says 4.
    await ana.lograr('PUT', `/api/categorias/${carta.menus.id}`, { canal_barra: false });
    expect((await cuentas()).local).toEqual({ familias: 2, productos: 3 });
    expect(await ana.lograr('GET', `${RUTA}/borrar?canal=barra`)).toEqual({ familias: 2, productos: 4 });
    const vaciar = () => ana.lograr('POST', `${RUTA}/borrar`, { confirmar: true, canal: 'barra' });
    expect(await vaciar()).toMatchObject({
      canal: 'local',
      total: 4,
      quitados: 4,
      borrados: 0,
      categorias: 2,
    });
    expect(fila('Agua')).toMatchObject({ canal_barra: 0, canal_telefono: 1, canal_kiosco: 1, eliminado: 0 });
    // Nothing is left to take out, so no second copy is made and the list below holds just one.
    expect(await vaciar()).toMatchObject({ total: 0, categorias: 0, copia: null });
    expect(copias()).toEqual([expect.stringContaining('antes-de-borrar-carta-')]);
  });

  it('deleting keeps what orders name, and the orders as they were', async () => {
    const pantalla = await local.pantalla();
    // An order names Agua, so its row can only be marked as deleted; the other three products are
    // really removed. The order read before and after must be identical.
    const { id } = await ana.crearPedido({ items: [{ producto_id: carta.agua.id }] });
    const pedido = await ana.lograr('GET', `/api/pedidos/${id}`);
    const borrada = await ana.lograr('POST', `${RUTA}/borrar`, { confirmar: true });
    expect(borrada).toMatchObject({ total: 4, borrados: 3, marcados: 1, categorias: 3 });
    expect(await ana.lograr('GET', `/api/pedidos/${id}`)).toEqual(pedido);
    expect(await pantalla.espera('carta:actualizada')).toEqual({
      origen: 'borrado',
      resumen: { productos: { borrados: 3, marcados: 1 }, categorias: 3 },
    });
  });
});

describe('the file of all menus', () => {
  const todas = (cartas: unknown, version = 1) => ({ formato: 'tavol-cartas', version, cartas });
  const con = (nombre: string, precio: unknown) => archivo(familia('Nueva', { id: 'p99', nombre, precio }));

  it('applies its parts in the order of the menus, with one copy; the last one decides', async () => {
    // The keys are written out of order on purpose: local is applied before delivery whatever the
    // file says, and a null part is skipped. Flan is created at 300 and then changed to 400, which
    // gives one new, one changed and a single copy for both.
    const contenido = todas({ domicilio: con('Flan', 4), kiosko: null, local: con('Flan', 3) });
    expect((await previsualizar(contenido, { canal: 'todas' })).advertencias).toEqual([
      {
        ruta: 'Nueva › Flan',
        mensaje:
          '«Flan» sale en varias cartas (local y domicilio) con datos distintos: se aplica el de la última (domicilio).',
      },
    ]);
    const { cartas, resumen, copia } = await importar(contenido, { canal: 'todas' });
    expect(Object.keys(cartas)).toEqual(['local', 'domicilio']);
    expect(resumen.productos).toMatchObject({ nuevos: 1, cambian: 1 });
    expect(fila('Flan')).toMatchObject({ precio: 400, canal_barra: 1, canal_domicilio: 1, canal_kiosco: 0 });
    expect(copias()).toEqual([copia]);
  });

  // The two parts disagree on the order of families and products. If each part numbered its rows
  // from its own list, they would overwrite each other on every import. Merging puts Nachos and
  // Ensaladilla between Bravas and Tortilla, so each menu still reads in its own order.
  it('without positions keeps one order for all menus, and changes nothing the second time', async () => {
    const con = (...nombres: string[]) => nombres.map((nombre) => ({ nombre, precio: 1 }));
    const contenido = todas({
      local: archivo(
        familia('Tapas', ...con('Bravas', 'Ensaladilla', 'Tortilla')),
        familia('Vinos', ...con('Rioja')),
      ),
      kiosko: archivo(
        familia('Vinos', ...con('Rioja')),
        familia('Tapas', ...con('Bravas', 'Nachos', 'Tortilla')),
      ),
    });
    await importar(contenido);
    expect(await importar(contenido)).toMatchObject({ aplicada: false, hayCambios: false, copia: null });
    const { categorias } = exportarCarta(local.db);
    expect(
      categorias.find(({ nombre }) => nombre === 'Tapas')?.productos.map(({ nombre }) => nombre),
    ).toEqual([...['Bravas', 'Nachos', 'Ensaladilla', 'Tortilla']]);
  });

  // The kiosk part gives no positions, so it must not renumber what the local one fixed: the
  // family stays at 5 and Tortilla (10) stays ahead of Bravas (20). Nachos, known only to the
  // kiosk, has to fit between them.
  it('with positions in some parts keeps them in the others', async () => {
    const tapa = (nombre: string, resto = {}) => ({ nombre, precio: 1, ...resto });
    const contenido = todas({
      local: archivo({
        ...familia('Tapas', tapa('Bravas', { orden: 20 }), tapa('Tortilla', { orden: 10 })),
        orden: 5,
      }),
      kiosko: archivo(familia('Tapas', tapa('Tortilla'), tapa('Nachos'), tapa('Bravas'))),
    });
    await importar(contenido);
    expect(await importar(contenido)).toMatchObject({ aplicada: false, hayCambios: false, copia: null });
    const { categorias } = exportarCarta(local.db);
    expect(categorias.find(({ nombre }) => nombre === 'Tapas')).toMatchObject({
      orden: 5,
      productos: [{ nombre: 'Tortilla' }, { nombre: 'Nachos' }, { nombre: 'Bravas' }],
    });
  });

  // All problems are reported together, across parts, and one bad part stops the valid ones too:
  // Flan in the local part is never written. Asking for a menu the file doesn't hold is an error
  // as well.
  it.each([
    [todas({ barra: {} }, 2), undefined, ['version', 'cartas.barra']],
    [todas({}), undefined, ['cartas']],
    [todas({ local: con('Flan', 3) }), 'web', ['cartas.web']],
    [
      todas({ local: con('Flan', 3), web: 'x', domicilio: con('Flan', 'mucho') }),
      'todas',
      ['cartas.web', 'cartas.domicilio.categorias[0].productos[0].precio'],
    ],
  ])('is refused whole: %#', async (contenido, canal, rutas) => {
    const { cuerpo } = await ana.post(`${RUTA}/importar`, { carta: contenido, canal });
    // Matching an array also checks its length, so an extra error would fail the test.
    expect(cuerpo.errores).toMatchObject(rutas.map((ruta) => ({ ruta })));
    expect([fila('Flan'), copias()]).toEqual([undefined, []]);
  });

  // Unlike a single menu, a file of several is not undone as a whole when writing fails: local
  // comes before web and stays applied. Screens must hear of it, and the error names both the
  // failed part and the ones already in.
  it('announces the parts applied when a later one fails', async () => {
    const registro = vi.spyOn(console, 'error').mockImplementation(() => {});
    const pantalla = await local.pantalla();
    impedirAlta('Tarta');
    const contenido = todas({ local: con('Flan', 3), web: con('Tarta', 4) });
    expect((await ana.post(`${RUTA}/importar`, { carta: contenido })).cuerpo).toEqual({
      error: 'No se pudo importar la carta «web»: avería (ya se habían importado: local)',
    });
    expect((await pantalla.espera('carta:actualizada')).resumen.productos.nuevos).toBe(1);
    registro.mockRestore();
  });
});

describe('a menu from the central server', () => {
  // The hash is taken from the same content that is sent, so a case that needs a mismatch has to
  // overwrite it afterwards.
  const respuesta = (modo: string, ...categorias: object[]) => {
    const contenido = { formato: 'carta-1', categorias };
    return { modo, carta: contenido, hash: hashCarta(contenido) };
  };

  // A null `iva` or an empty list of options leaves the stored values alone here, whereas a menu
  // file's null clears. «leche, gluten» is the same set the hamburger already had, so the owner's
  // review stands; «soja» is not, and the review falls to 0 although the content claims it is
  // done.
  it('never clears with an empty list, and changed allergens wait for the owner again', async () => {
    await ana.lograr('PUT', `/api/productos/${carta.hamburguesa.id}`, { alergenos_revisados: true });
    const con = (alergenos: string[]) =>
      respuesta(
        'fusionar',
        familia('Hamburguesas', {
          nombre: 'Hamburguesa',
          precio: 9,
          iva: null,
          opciones: [],
          alergenos,
          alergenos_revisados: true,
        }),
      );
    await aplicarCartaUno(local.db, con(['leche', 'gluten']));
    expect(await completo('Hamburguesa')).toMatchObject({
      precio: 900,
      iva_porcentaje: 10,
      opciones: ['Poco hecha'],
      alergenos_revisados: 1,
    });
    await aplicarCartaUno(local.db, con(['soja']));
    expect(await completo('Hamburguesa')).toMatchObject({ alergenos: ['soja'], alergenos_revisados: 0 });
  });

  it('replacing spares set menus, and an order opened while the base is copied', async () => {
    // Not awaited, so that the order below appears while the copy is in progress and the plan must
    // still take it into account.
    const enCurso = aplicarCartaUno(
      local.db,
      respuesta('reemplazar', familia('Postres', { nombre: 'Flan', precio: 3 })),
    );
    const { lastInsertRowid } = local.db.sql.run`INSERT INTO pedidos (tipo) VALUES ('recogida')`;
    local.db.sql.run`INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario)
      VALUES (${lastInsertRowid}, ${carta.cola.id}, 1, 250)`;
    // Flan is created, Agua and the hamburger are switched off, and two are spared: Cola because
    // of the open order, and the set menu.
    expect(await enCurso).toMatchObject({ ok: true, resumen: { creados: 1, desactivados: 2, omitidos: 2 } });
    const quedan = exportarCarta(local.db).categorias.map((f) => [
      f.nombre,
      ...f.productos.map((p) => p.nombre),
    ]);
    expect(quedan).toEqual([
      ['Postres', 'Flan'],
      ['Bebidas', 'Cola'],
      ['Menús', 'Menú del día'],
    ]);
  });

  // The hash is checked before the format, so a matching digest is needed to reach the second
  // case. In the third, four unknown allergens give four errors and the text is cut to 300
  // characters: 37 of heading, 13 of «categorias[0]», 249 more and the ellipsis.
  it.each([
    [{ ...respuesta('fusionar', familia('F')), hash: `sha256:${'0'.repeat(64)}` }, /^hash no coincide$/],
    // The digest of «null», which is what an absent content counts as.
    [
      { hash: 'sha256:74234e98afe7498fb5daf1f36ac2d78acc339464f950703b8c019892f982b90b' },
      /^la carta no tiene el formato "carta-1": formato: /,
    ],
    [
      respuesta('fusionar', familia('F', { nombre: 'P', precio: 1, alergenos: ['a', 'b', 'c', 'd'] })),
      /^El archivo no es válido \(4 errores\): categorias\[0\].{249}…$/,
    ],
  ])('a failure is a short result and changes nothing: %#', async (recibida, motivo) => {
    // The call resolves with `ok: false` instead of throwing, so the caller must look at the
    // result.
    expect(await aplicarCartaUno(local.db, recibida)).toMatchObject({
      ok: false,
      error: expect.stringMatching(motivo),
    });
    expect(copias()).toEqual([]);
  });
});
