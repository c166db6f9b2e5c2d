// The owner makes the menu from an empty base. Each journey goes on from the one before.
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PedidoCompleto } from '../comun/tipos/pedido.ts';
import { arrastrar } from './manos.ts';
import { abrirLocal, type Local } from './navegador.ts';

/**
 * Shared by the whole file and opened once, so the tests cannot be reordered or run singly:
 * dishes, families and stock left by one are counted by later ones.
 */
let local: Local;
let editor: Page;

beforeAll(async () => {
  local = await abrirLocal();
  editor = await local.abrirVentana();
  await editor.getByRole('navigation').getByText('Productos').click();
});
afterAll(() => local.cerrar());

/**
 * A plain string has to be the whole name, while a pattern finds names that carry more text, such
 * as a price after the dish.
 */
const tocar = (donde: Page | Locator, name: string | RegExp) =>
  donde.getByRole('button', { name, exact: typeof name === 'string' }).click();
/**
 * `last()` aims at the newest field when several share a label: after a second option is added to
 * a step, "Opción" and its supplement mean that one.
 */
const escribir = (donde: Page | Locator, etiqueta: string, texto: string) =>
  donde.getByLabel(etiqueta, { exact: true }).last().fill(texto);
const dialogo = () => editor.getByRole('dialog');
const asa = (nombre: string) => editor.getByRole('button', { name: `Mover ${nombre}` });
const leer = (ruta: string) => local.persona('Ana').lograr('GET', ruta);

/**
 * The button is sought inside `donde`, but the options on the whole page, because the open list
 * need not hang from the block it belongs to.
 */
async function elegir(donde: Locator, selector: string, opcion: string) {
  await donde.getByRole('button', { name: selector, exact: true }).last().click();
  await editor.getByRole('option', { name: opcion, exact: true }).click();
}

/**
 * Waiting for the dialog to go is what proves the save: if it is refused the dialog stays and the
 * test fails here.
 */
async function guardar() {
  await tocar(dialogo(), 'Guardar');
  await dialogo().waitFor({ state: 'detached' });
}

/**
 * Leaves the dialog open, so that the caller can add steps or flip switches before it calls
 * `guardar`.
 */
async function nuevoProducto(nombre: string, precio: string) {
  await tocar(editor, '+ Nuevo producto');
  await escribir(dialogo(), 'Nombre', nombre);
  await escribir(dialogo(), 'Precio (€)', precio);
}

test('a set menu with a conditional step is made, and sold at once on another screen', async () => {
  await tocar(editor, 'Nueva categoría');
  await escribir(dialogo(), 'Nombre', 'Cocina');
  await guardar();
  for (const nombre of ['Filete', 'Sopa']) {
    await nuevoProducto(nombre, '9');
    await guardar();
  }
  // The second window is opened before the set menu exists, so the menu has to reach it without a
  // reload.
  const caja = await local.abrirVentana();
  await tocar(caja, 'Familia Cocina');

  await nuevoProducto('Menú', '12,5');
  // Locators are looked up when used, so both can be named before the steps are added to the
  // dialog.
  const [plato, punto] = [1, 2].map((n) => dialogo().getByRole('region', { name: `Opción ${n}` })) as [
    Locator,
    Locator,
  ];
  await tocar(dialogo(), 'Añadir opción (grupo de opciones)');
  await escribir(plato, 'Nombre del paso', 'Plato');
  await escribir(plato, 'Opción', 'Ensalada');
  await tocar(plato, 'Añadir opción');
  // Enter in the search picks its first result, and does not save the product.
  await escribir(plato, 'Buscar artículo o producto', 'file');
  await editor.getByRole('option', { name: /Filete/ }).waitFor();
  await editor.keyboard.press('Enter');
  await escribir(plato, 'Suplemento en euros', '1,5');

  await tocar(dialogo(), 'Añadir opción (grupo de opciones)');
  await escribir(punto, 'Opción', 'Muy hecho');
  // "Punto" depends on an answer given in "Plato", so it is to be asked for when Filete is chosen
  // and left out with Ensalada.
  await elegir(punto, '¿Cuándo sale este paso?', 'Solo si en otro paso se elige…');
  await elegir(punto, 'Opción elegida', 'Filete');
  // The step at fault is unfolded, and its name takes what is typed next.
  await tocar(dialogo(), 'Plegar todo');
  await tocar(dialogo(), 'Guardar');
  await punto.getByText('Cada paso con opciones necesita un nombre').waitFor();
  // Typing into whatever input has the focus, not into a field looked up by its label, checks that
  // the refused save put the cursor there.
  await punto.locator('input:focus').pressSequentially('Punto');
  await guardar();

  await tocar(caja, /^Menú/);
  // Filete brings up the conditional step, which has to be answered before adding. The total below
  // is 12,50 € for the menu plus the 1,50 € supplement, 1400 cents, and the notes carry both
  // choices.
  for (const toque of [/^Filete/, 'Muy hecho', 'Añadir al pedido'])
    await tocar(caja.getByRole('dialog'), toque);
  await tocar(caja, 'Aceptar pedido');
  await expect
    .poll(() => leer('/api/pedidos') as Promise<PedidoCompleto[]>)
    .toMatchObject([{ total: 1400, items: [{ notas: expect.stringMatching(/Filete.*Muy hecho/) }] }]);
  await caja.close();
});

test('cards change places by dragging, and one made off sale starts so', async () => {
  await nuevoProducto('Flan', '3');
  await dialogo().getByRole('switch', { name: 'Disponible' }).click();
  await guardar();
  // Let go outside the grid, it stays where it was.
  await arrastrar(asa('Sopa'), editor.getByRole('navigation'));
  // Before this the order was Filete, Sopa, Menú, Flan. Dropping Flan on Filete puts it first and
  // pushes the others down. The list below would also give away a Sopa that had moved when it was
  // let go outside.
  await arrastrar(asa('Flan'), asa('Filete'));
  await expect
    .poll(() => leer('/api/productos'))
    .toMatchObject([
      { nombre: 'Flan', disponible: 0 },
      { nombre: 'Filete' },
      { nombre: 'Sopa' },
      { nombre: 'Menú' },
    ]);
});

test('a new family whose flags fail is not made twice', async () => {
  await editor.getByRole('tab', { name: /^Kiosko/ }).click();
  // The pattern needs something after `categorias/`, so the request that creates the family passes
  // and the one that follows for its flags fails. With `times: 1` the second save goes through.
  await editor.route(
    '**/api/categorias/*',
    (ruta) => ruta.fulfill({ status: 409, json: { error: 'Ahora no' } }),
    { times: 1 },
  );
  await tocar(editor, 'Nueva categoría');
  await escribir(dialogo(), 'Nombre', 'Bebidas');
  await tocar(dialogo(), 'Guardar');
  await dialogo().getByText('Ahora no').waitFor();
  await guardar();
  const familias: { nombre: string }[] = await leer('/api/categorias');
  // The filtered list has to hold exactly one family. Having been made from the Kiosko tab, it is
  // on sale there and not at the bar.
  expect(familias.filter(({ nombre }) => nombre === 'Bebidas')).toMatchObject([
    { canal_kiosco: 1, canal_barra: 0 },
  ]);
});

test('a file is mended, previewed, confirmed and imported; its products then lack a VAT rate', async () => {
  // Builds a menu file in memory with one product. By default it starts with a byte order mark,
  // which the import has to step over before it reads the JSON.
  const subir = (agua: object, antes = '\uFEFF', codificacion: BufferEncoding = 'utf8') => {
    const carta = {
      formato: 'tavol-carta',
      version: 1,
      categorias: [{ nombre: 'Bebidas', productos: [agua] }],
    };
    const buffer = Buffer.from(antes + JSON.stringify(carta), codificacion);
    return dialogo()
      .locator('input[type=file]')
      .setInputFiles({ name: 'carta.json', mimeType: 'application/json', buffer });
  };
  await tocar(editor, 'Importar carta');
  // A text editor saved this one as «ANSI».
  await subir({ nombre: 'Limón', precio: 2 }, '', 'latin1');
  // In latin1 the "ó" is a single byte that is not valid UTF-8, so reading the name properly shows
  // that the encoding was recognised.
  await dialogo().getByText('Bebidas › Limón').waitFor({ state: 'attached' });
  await subir({ nombre: 'Agua' });
  await dialogo().getByText('categorias[0].productos[0].precio es obligatorio').waitFor();
  await dialogo()
    .getByRole('radio', { name: /^Sustituir/ })
    .click();
  // Replacing would take away Flan, Filete, Sopa and Menú, the four products made so far. The
  // button stays disabled until the switch confirms that loss.
  await subir({ nombre: 'Agua', precio: 1.5 });
  await dialogo().getByText('4 productos se quitarían de esta carta').waitFor();
  expect(await dialogo().getByRole('button', { name: 'Aplicar' }).isDisabled()).toBe(true);
  await dialogo().getByRole('switch').click();
  await tocar(dialogo(), 'Aplicar');
  await dialogo().getByText('1 nuevos, 0 actualizados, 4 quitados de esta carta').waitFor();
  await tocar(dialogo(), 'Cerrar');

  await tocar(editor, 'IVA de los productos (1 sin IVA)');
  await tocar(dialogo().getByRole('region', { name: 'Bebidas' }), 'Poner el sugerido en esta familia');
  // This point lies outside the dialog. With a rate chosen and not saved, a click there has to ask
  // first, and the choice must survive for the save button to count 1.
  await editor.mouse.click(5, 700);
  await tocar(editor.getByRole('alertdialog'), 'Seguir editando');
  await tocar(dialogo(), 'Guardar cambios (1)');
  // The exact name, without the count in brackets, means that no product lacks a rate any more.
  await editor.getByRole('button', { name: 'IVA de los productos', exact: true }).waitFor();
});

test('the inventory counts and refills, and renaming a supply does not undo what was used meanwhile', async () => {
  await editor.getByRole('radio', { name: 'Productos de inventario' }).click();
  await editor.getByRole('switch', { name: /Sin gestión/ }).click();
  await tocar(editor, 'Continuar');
  await tocar(editor, '+ Nuevo producto de inventario');
  await escribir(dialogo(), 'Nombre', 'Masa');
  await dialogo().getByPlaceholder('kg').fill('ud');
  await guardar();

  const fila = editor.getByRole('listitem', { name: 'Masa' });
  // The two boxes work differently: the one on the figure sets the stock to 12,5, while "+
  // Entrada" adds to it, and a negative entry takes away, which leaves 10,5.
  for (const [boton, texto] of [
    ['0 ud', '12,5'],
    ['+ Entrada', '-2'],
  ] as const) {
    await tocar(fila, boton);
    await fila.getByRole('textbox').fill(texto);
    await editor.keyboard.press('Enter');
  }
  await fila.getByText('10,5 ud').waitFor();

  await tocar(fila, 'Editar');
  await escribir(dialogo(), 'Nombre', 'Masa fina');
  const [{ id }] = await leer('/api/insumos');
  // The form was opened with 10,5 in stock, and 3 are used before it is saved. The 7.5 below shows
  // that the rename did not send the old figure back.
  await local.persona('Ana').lograr('PATCH', `/api/insumos/${id}/stock`, { ajuste: -3 });
  await guardar();
  expect(await leer('/api/insumos')).toMatchObject([{ nombre: 'Masa fina', stock_actual: 7.5 }]);
});

test('an option is tied to a supply, and its line follows what a sale takes from it', async () => {
  await editor.getByRole('radio', { name: 'Carta', exact: true }).click();
  await editor.getByRole('tab', { name: /^Local/ }).click();
  const paso = dialogo().getByRole('region', { name: 'Opción 1' });
  async function abrirMenu() {
    // What comes into a list that is open already shows at its next opening.
    const articulos = editor.waitForResponse(/articulos\?productos=todos/);
    await tocar(editor.getByRole('article', { name: 'Menú' }), 'Editar');
    // The listener was set up before the click, as a quick answer would otherwise be missed.
    // `finished` waits for the whole body, so the step is unfolded with its list of supplies in
    // place.
    await (await articulos).finished();
    await tocar(paso, /^Desplegar/);
  }
  await abrirMenu();
  await elegir(paso, 'Descuenta de', 'Masa fina');
  await guardar();
  // Opening it again reads the link from what was stored, not from what the form still remembered.
  await abrirMenu();
  await paso.getByRole('button', { name: 'Descuenta de' }).getByText('Masa fina').waitFor();
  await paso.getByText('7,5 uds.').waitFor();

  const caja = await local.abrirVentana();
  await tocar(caja, 'Familia Cocina');
  await tocar(caja, /^Menú/);
  // Ensalada is the option tied to the supply, and it leaves the conditional step out, so one
  // choice is enough.
  for (const toque of [/^Ensalada/, 'Añadir al pedido']) await tocar(caja.getByRole('dialog'), toque);
  await tocar(caja, 'Aceptar pedido');
  // The editor's dialog has stayed open during the sale, so the step from 7,5 to 6,5 has to arrive
  // there by itself.
  await paso.getByText('6,5 uds.').waitFor();
  await caja.close();
  await tocar(dialogo(), 'Cancelar');
});

test('a product is copied to another menu, and stays there when its family leaves this one', async () => {
  await tocar(editor.getByRole('article', { name: 'Sopa' }), 'Clonar');
  await dialogo().getByRole('radio', { name: 'Web' }).click();
  await tocar(dialogo(), 'Clonar');
  await editor.getByText('Copiado a la carta Web › Cocina como «Sopa (copia)».').waitFor();

  await editor.getByRole('tab', { name: /^Domicilio/ }).click();
  await tocar(editor, 'Vaciar carta');
  // The blanks around the word are deliberate: the confirmation has to accept it with them.
  await dialogo().getByRole('textbox').fill(' vaciar ');
  await editor.keyboard.press('Enter');
  // Bebidas was made for the kiosk and the copy of Sopa went to Web, so neither is counted here.
  await dialogo().getByText('Se han quitado de esta carta 4 productos y 1 familia.').waitFor();
  await tocar(dialogo(), 'Cerrar');

  await editor.getByRole('tab', { name: /^Local/ }).click();
  await editor.getByTitle('Eliminar categoría').click();
  await dialogo().getByText('también está en Web (1 producto)').waitFor();
  // The import took the four products off the kiosk and the emptying off delivery, so leaving
  // Local deletes them. The family itself lives on in Web with its copy.
  await tocar(dialogo(), 'Solo de la carta Local 4 productos se eliminan');
  await editor.getByText('Aún no hay categorías.').waitFor();
  expect(await leer('/api/productos?canal=web')).toMatchObject([{ nombre: 'Sopa (copia)' }]);
});

test('the family on show stays on show when it is dragged down', async () => {
  for (const nombre of ['Tapas', 'Vinos'])
    await local.persona('Ana').lograr('POST', '/api/categorias', { nombre });
  await arrastrar(asa('Tapas'), asa('Vinos'));
  // The selector without a value takes in the families whether their `aria-current` is true or
  // false, which gives the whole order. The next check asks for the one marked true, so the
  // selection has to follow the family and not its position.
  await expect.poll(() => editor.locator('li [aria-current]').allTextContents()).toEqual(['Vinos', 'Tapas']);
  expect(await editor.locator('li [aria-current=true]').textContent()).toBe('Tapas');
});

test('the keyboard goes on to the price that is missing and never saves, and a tap outside loses nothing', async () => {
  const teclado = editor.getByRole('group', { name: 'Teclado numérico' });
  await tocar(editor, '+ Nuevo producto');
  await dialogo().getByLabel('Nombre', { exact: true }).click();
  await editor.keyboard.type('Olivas');
  // "Intro" moves from the name to the empty price and brings the numeric keyboard; the second one
  // finds nothing left to fill and just puts the keyboard away. `guardar` below needs the dialog
  // still open, so an early save would make it fail.
  await tocar(editor, 'Intro');
  await tocar(teclado, '3');
  await tocar(editor, 'Intro');
  await teclado.waitFor({ state: 'detached' });
  await editor.mouse.click(5, 700);
  await tocar(editor.getByRole('alertdialog'), 'Seguir editando');
  await guardar();
  expect(await leer('/api/productos')).toContainEqual(
    expect.objectContaining({ nombre: 'Olivas', precio: 300 }),
  );
});

test('a product keeps what another screen changed while it was edited here', async () => {
  const [{ id }] = (await leer('/api/productos')).filter(
    ({ nombre }: { nombre: string }) => nombre === 'Olivas',
  );
  const tarjeta = editor.getByRole('article', { name: 'Olivas' });
  await tocar(tarjeta, 'Editar');
  // Price and allergens change on the server after the form has loaded the old ones. Just the cost
  // is typed here, so the other two must come out as the server last had them.
  await local.persona('Ana').lograr('PUT', `/api/productos/${id}`, { precio: 350, alergenos: ['sulfitos'] });
  await dialogo().getByPlaceholder('3.20').fill('1,20 €');
  await guardar();
  expect(await leer('/api/productos')).toContainEqual(
    expect.objectContaining({ id, precio: 350, coste: 120, alergenos: ['sulfitos'] }),
  );

  // The product stays: the point is that the warning about the other menus comes before the
  // deletion, which is then cancelled.
  await tocar(tarjeta, 'Eliminar');
  await editor.getByText('Se elimina también de las otras cartas').waitFor();
  await tocar(editor, 'Cancelar');
});

test('an extra of a family costs what is typed, or is not saved', async () => {
  await editor.getByRole('button', { name: 'Editar', exact: true }).first().click();
  await tocar(dialogo(), 'Añadir extra');
  await escribir(dialogo(), 'Extra 1', 'Bacón');
  await escribir(dialogo(), 'Suplemento del extra 1 en euros', 'ochenta');
  await tocar(dialogo(), 'Guardar');
  await dialogo().getByText('El precio de «Bacón» debe ser un importe').waitFor();
  // The same extra is put right after the refusal. The euro sign is accepted, and 0,80 € is stored
  // as 80 cents.
  await escribir(dialogo(), 'Suplemento del extra 1 en euros', '0,80 €');
  await guardar();
  // Searching the serialised answer finds the extra wherever it is nested in the family.
  expect(JSON.stringify(await leer('/api/categorias'))).toContain('"texto":"Bacón","suplemento":80');
});
