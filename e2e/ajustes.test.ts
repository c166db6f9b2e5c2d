/*
 * Drives the settings screen in a real browser against a running restaurant, and checks each
 * change both on the page and in the database behind it. Every test gets its own restaurant and
 * its own fake printers, opens its window itself, and then works through small helpers that share
 * `local`, `imprenta` and `pagina`. A second person, acting through the API, plays the other
 * screen whose changes must be neither missed nor undone. Much of what is checked is honesty: what
 * was refused, left half typed or cut off must be called unsaved and stay in its field.
 */
import type { Locator, Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { getConfig, setConfig } from '../server/services/config/configService.ts';
import { amueblarCarta } from '../test/elenco/carta.ts';
import { abrirImprenta, type Imprenta } from '../test/elenco/papel.ts';
import { activarUsuarios, PASSWORD, PIN } from '../test/elenco/personal.ts';
import { boton } from './manos.ts';
import { abrirLocal, type Local } from './navegador.ts';

/**
 * `local` and `imprenta` are renewed before each test. `pagina` is not: until the test opens a
 * window, the helpers below would act on the closed page of the previous one.
 */
let local: Local;
let imprenta: Imprenta;
let pagina: Page;

beforeEach(async () => {
  imprenta = abrirImprenta();
  // The printers and the keyboard setting are in place before any window opens, so the page finds
  // them on its first load.
  imprenta.impresoras(['Tickets', 'Horno']);
  local = await abrirLocal();
  setConfig(local.db, 'app_teclado_pantalla', 'no');
});
afterEach(async () => {
  await local.cerrar();
  imprenta.cerrar();
});

/**
 * Reads the database and not the page, so it tells what was really stored. A key that was never
 * saved gives null.
 */
const guardado = (clave: string) => getConfig(local.db, clave);
const bloque = (name: string) => pagina.getByRole('region', { name, exact: true });
const tocar = (name: string, en: Page | Locator = pagina) => boton(en, name).click();
const pestana = (name: string) => pagina.getByRole('tab', { name, exact: true }).click();
/**
 * A string matches any part of a text, whatever its case, so callers can pass just the beginning
 * of a message. `first()` is needed because Playwright refuses to wait on a locator that matches
 * several elements.
 */
const leer = (texto: string, en: Page | Locator = pagina) => en.getByText(texto).first().waitFor();

/**
 * `en` narrows the search for the selector alone. The option is looked for in the whole page, so
 * it is found even if the list is drawn outside its block.
 */
async function elegir(selector: string, name: string, en: Page | Locator = pagina) {
  await tocar(selector, en);
  await pagina.getByRole('option', { name, exact: true }).click();
}

/**
 * Sets `pagina` as well, so the helpers that default to it can be used right after.
 */
async function abrirAjustes(en: string) {
  pagina = await local.abrirVentana();
  await tocar('Ajustes');
  await pestana(en);
}

test('a new owner goes through the first steps, switches the users on, and finds and changes a setting', async () => {
  // Has to be stored before the window opens: it is what brings up the first steps. Finishing them
  // turns it to 'no', which is checked below.
  setConfig(local.db, 'asistente_pendiente', 'si');
  pagina = await local.abrirVentana();
  // The spaces around the name are there to be trimmed: 'Casa Remedios' is what gets stored.
  await pagina.getByLabel('Nombre del local').fill(' Casa Remedios ');
  await pagina.getByLabel('NIF / CIF').fill('12€');
  await tocar('Guardar y seguir');
  // The refusal names its field and the step does not advance, so the same field can be filled
  // again.
  await leer('NIF / CIF: ');
  await pagina.getByLabel('NIF / CIF').fill('12345678Z');
  await tocar('Guardar y seguir');

  await elegir('Impresora de Windows', 'Tickets');
  await tocar('Probar impresora');
  await leer('Ticket de prueba enviado');
  expect(imprenta.salidas('Tickets')).toHaveLength(1);
  await tocar('Guardar y seguir');

  // The letter is dropped and the rest cut to four digits: '1a1119' gives 11119, and then 1111.
  // That is why 1112 does not match and 1111 does, and why 1111 is the PIN typed at the end of
  // this test.
  await pagina.getByLabel('PIN nuevo').fill('1a1119');
  await pagina.getByLabel('Repítelo').fill('1112');
  await tocar('Guardar y seguir');
  await leer('Los dos PIN no coinciden.');
  await pagina.getByLabel('Repítelo').fill('1111');
  await tocar('Guardar y seguir');
  await tocar('Terminar');

  await tocar('Ajustes');
  expect(['local_nombre', 'local_nif', 'impresora_nombre', 'asistente_pendiente'].map(guardado)).toEqual([
    'Casa Remedios',
    '12345678Z',
    'Tickets',
    'no',
  ]);
  await tocar('Crear el dueño y activar usuarios');
  // A locator is resolved again at each use, so this one serves for the owner's dialog, the
  // waiter's and the PIN request, as long as one dialog is open at a time.
  const dialogo = pagina.getByRole('dialog');
  await dialogo.getByLabel('Nombre').fill('Eva');
  await dialogo.getByLabel('PIN').fill(PIN);
  await dialogo.getByLabel('Contraseña').fill(PASSWORD);
  await tocar('Guardar', dialogo);
  await leer('Dueño · Activo');

  // The label is «Días que se conservan»: the search has to cope with a missing accent, capitals
  // and words in another order. Enter goes to the result.
  await pagina.getByLabel('Buscar un ajuste').fill('conservan DIAS');
  await pagina.keyboard.press('Enter');
  await pagina.getByLabel('Días que se conservan').fill('45');
  await tocar('Guardar cambios');
  await leer('Configuración guardada.');
  expect(guardado('backup_retener_dias')).toBe('45');

  // The supervisor PIN of the first steps is the one that a waiter's code asks for.
  await pestana('Personal');
  await tocar('Añadir camarero');
  await dialogo.getByLabel('Nombre').fill('Lucía');
  await tocar('Añadir', dialogo);
  await tocar('Código de fichaje de Lucía');
  await pagina.getByPlaceholder('4 a 8 números').fill('2468');
  await tocar('Guardar', bloque('Camareros'));
  // The PIN goes in through the bare keyboard, with no field to wait for. Keys pressed before the
  // dialog is there would be lost.
  await dialogo.waitFor();
  await pagina.keyboard.type('1111');
  await tocar('Aceptar');
  await leer('Código puesto');
});

test('a refused field is shown and stays typed, and a stored secret is neither shown nor lost', async () => {
  setConfig(local.db, 'twilio_auth_token', 'muy-secreto', { secret: true });
  await abrirAjustes('Datos');
  await pagina.getByLabel('Nombre del local').fill('Bar Sol');
  await pagina.getByLabel('IVA (%)').fill('500');
  await pestana('Teléfono y avisos');
  // Blanks typed over a secret that was not revealed count as no change. The check after the
  // second save shows the stored one intact.
  await pagina.getByLabel('Auth Token').fill('  ');
  await pagina.getByLabel('Número de origen').fill('+34600111222');
  await tocar('Guardar cambios');

  await leer('El IVA tiene que estar entre', bloque('Datos del local'));
  expect(await pagina.getByLabel('IVA (%)').inputValue()).toBe('500');
  // One save with a wrong IVA: the name beside it is stored, while the number from the other tab
  // is not yet. The page also goes back to the tab of the refused field, where the reason is read.
  expect(['local_nombre', 'twilio_from_number'].map(guardado)).toEqual(['Bar Sol', null]);

  await pagina.getByLabel('IVA (%)').fill('21');
  await tocar('Guardar cambios');
  await leer('Configuración guardada.');
  // The number typed before the refusal is still waiting in its tab, and this save stores it
  // without being typed again.
  expect(['iva_porcentaje', 'twilio_from_number', 'twilio_auth_token'].map(guardado)).toEqual([
    '21',
    '+34600111222',
    'muy-secreto',
  ]);

  await pestana('Teléfono y avisos');
  const token = pagina.getByLabel('Auth Token');
  // The field starts empty although a secret is stored; its value appears only when asked for.
  expect(await token.inputValue()).toBe('');
  await tocar('Ver clave guardada');
  await pagina.getByRole('button', { name: 'Ocultar clave' }).waitFor();
  expect([await token.inputValue(), await token.getAttribute('type')]).toEqual(['muy-secreto', 'text']);

  // Seen and emptied, it goes; until it is saved it can be had back.
  await token.fill('');
  await tocar('Ver clave guardada');
  await expect.poll(() => token.inputValue()).toBe('muy-secreto');
  await token.fill('');
  await tocar('Guardar cambios');
  // `and` asks that one element match both locators, so the placeholder has to be that of the
  // token field itself. Emptying a secret after seeing it does delete it, unlike the blanks above.
  await pagina.getByPlaceholder('Sin configurar').and(token).waitFor();
  expect(guardado('twilio_auth_token')).toBe('');
});

test('what another screen saves meanwhile is shown, and not undone by a field that was left as it was', async () => {
  setConfig(local.db, 'local_nombre', 'Bar Sol');
  await abrirAjustes('Datos');
  const nombre = pagina.getByLabel('Nombre del local');
  await expect.poll(() => nombre.inputValue()).toBe('Bar Sol');
  // Typed over and put back: the field has been touched but holds its first value. If touching
  // were enough to send it, the save below would write 'Bar Sol' over the other screen's 'Bar
  // Luna'.
  await nombre.fill('Bar');
  await nombre.fill('Bar Sol');
  const otra = local.persona('Otra pantalla');
  await otra.lograr('PUT', '/api/config/local_nombre', { valor: 'Bar Luna' });
  await otra.lograr('PUT', '/api/cargos', { bolsa: 30 });
  // The API takes cents, so 30 is shown as 0,30. Waiting for it makes sure that the other screen's
  // changes are reaching this page before it saves.
  await expect.poll(() => pagina.getByLabel('Importe de Bolsa').inputValue()).toBe('0,30');

  await pagina.getByLabel('IVA (%)').fill('21');
  await tocar('Guardar cambios');
  await leer('Configuración guardada.');
  expect(['local_nombre', 'iva_porcentaje'].map(guardado)).toEqual(['Bar Luna', '21']);
  await expect.poll(() => nombre.inputValue()).toBe('Bar Luna');

  await pestana('Conexiones');
  const cartaWeb = bloque('Carta web (pedidos online)');
  await cartaWeb.getByLabel('URL de zoved-uvi').fill('https://carta.example');
  // The switch is turned on elsewhere while this block holds an unsaved address. Saving the block
  // must send the address without putting the switch back to off.
  await otra.lograr('PUT', '/api/config/cartaweb_activa', { valor: 'si' });
  await tocar('Guardar', cartaWeb);
  await leer('Guardado.', cartaWeb);
  expect(['cartaweb_url', 'cartaweb_activa'].map(guardado)).toEqual(['https://carta.example', 'si']);
  expect(await cartaWeb.getByRole('switch').isChecked()).toBe(true);
});

test('every tab shows its blocks, and the search finds each of their titles in that tab', async () => {
  // The factory reset is not among them: it needs the desktop program.
  const titulosPorPestana = {
    Datos: [
      'Cargos automáticos (para llevar y a domicilio)',
      'Ajustes personales de la app',
      'Usuarios y PIN',
    ],
    Personal: ['Repartidores', 'Camareros'],
    Supervisores: ['PIN de facturas', 'Acceso a la web de repartidores'],
    Impresoras: [
      'Impresora de tickets',
      'PC principal (este equipo)',
      'Qué sale en cada comanda (por familia)',
      'Comandas de cocina',
    ],
    Conexiones: [
      'Conexión con el panel central',
      'Agente de voz',
      'Token de dispositivos (opcional)',
      'Modo de este equipo',
      'Terminales',
      'Carta web (pedidos online)',
      'Tavol Gestión',
    ],
    Pantalla: ['Logo y promociones'],
    'Teléfono y avisos': ['Teléfono (filtro de saturación)', 'Tiempo de entrega', 'Mensaje de prueba'],
    'Pagos y facturación': ['Facturación'],
    'Actualizaciones y copias': ['Copia de seguridad en la nube'],
  };
  await abrirAjustes('Datos');
  // Titles that fail are gathered instead of stopping at the first, so one run names them all.
  const perdidos: string[] = [];
  for (const [nombre, titulos] of Object.entries(titulosPorPestana)) {
    await pestana(nombre);
    // Reading the headings below does not wait for anything. Waiting for the listed blocks first
    // keeps those that load late from being skipped.
    for (const titulo of titulos) await bloque(titulo).waitFor();
    for (const titulo of await pagina.getByRole('region').getByRole('heading').allTextContents()) {
      await pagina.getByLabel('Buscar un ajuste').fill(titulo);
      const lugares = await pagina.getByRole('option').locator('span').allTextContents();
      // Being found is not enough: one of the places offered has to begin with the name of the tab
      // that was open.
      if (!lugares.some((lugar) => lugar.startsWith(nombre))) perdidos.push(titulo);
    }
    await pagina.keyboard.press('Escape');
  }
  expect(perdidos).toEqual([]);
});

test('delivery times are saved by their own button, and «Guardar cambios» does not call them saved', async () => {
  await abrirAjustes('Teléfono y avisos');
  const tiempo = bloque('Tiempo de entrega');
  await tiempo.getByLabel('Minutos del tramo 1').fill('75');
  await pagina.getByLabel('Número de origen').fill('+34600111222');
  await tocar('Guardar cambios');
  // The general button does store the phone number, but it does not send this block: it names it
  // as still missing.
  await leer('Falta guardar «Tiempo de entrega»');
  expect(guardado('twilio_from_number')).toBe('+34600111222');

  await tocar('Guardar', tiempo);
  await tiempo.getByRole('alert').waitFor();
  // The refused 75 stays typed, to be corrected.
  expect(await tiempo.getByLabel('Minutos del tramo 1').inputValue()).toBe('75');
  // Another screen changes a different stretch in the meantime. Saving stretch 1 afterwards must
  // leave that 120 as it is.
  await local.persona('Otra pantalla').lograr('PUT', '/api/telefono/tiempo-entrega', { min3: 120 });
  await tiempo.getByLabel('Minutos del tramo 1').fill('20');
  await tocar('Guardar', tiempo);
  await leer('20 min', pagina.getByRole('status', { name: 'Tiempo estimado actual' }));
  expect(guardado('tiempo_entrega_min3')).toBe('120');
  expect(await pagina.getByText('Falta guardar').count()).toBe(0);
  await tocar('Guardar cambios');
  await leer('Configuración guardada.');
});

test('what a section has not saved is not called saved, wherever it was left', async () => {
  await abrirAjustes('Datos');
  const bolsa = pagina.getByLabel('Importe de Bolsa');
  await bolsa.fill('diez');
  await tocar('Guardar cambios');
  await leer('Falta guardar «Cargos automáticos');
  await leer('«diez» no es un importe', bloque('Cargos automáticos (para llevar y a domicilio)'));
  // The euro sign is accepted and then tidied away: '0,20 €' comes back as 0,20.
  await bolsa.fill('0,20 €');
  await tocar('Guardar cambios');
  await leer('Configuración guardada.');
  await expect.poll(() => bolsa.inputValue()).toBe('0,20');

  await pestana('Teléfono y avisos');
  const minutos = bloque('Tiempo de entrega').getByLabel('Minutos del tramo 1');
  await minutos.fill('20');
  // The minutes are left unsaved in a tab that is no longer on view. The general save has to find
  // them all the same and bring that tab back, because the block's own button is pressed next.
  await pestana('Datos');
  await tocar('Guardar cambios');
  await leer('Falta guardar «Tiempo de entrega»');
  expect(await minutos.inputValue()).toBe('20');
  await tocar('Guardar', bloque('Tiempo de entrega'));
  await leer('Guardado. Vale para el siguiente pedido.');
  await tocar('Guardar cambios');
  await leer('Configuración guardada.');

  await pestana('Datos');
  const nombre = pagina.getByLabel('Nombre del local');
  // Kept so that the name can be put back by hand: a field that holds its first value again no
  // longer stops anybody from leaving.
  const antes = await nombre.inputValue();
  await nombre.fill('Bar Nuevo');
  await tocar('Mesas');
  await tocar('Seguir en Ajustes');
  expect(await nombre.inputValue()).toBe('Bar Nuevo');
  await nombre.fill(antes);
  await tocar('Mesas');
  // Leaving without a question is proved by the field going away.
  await nombre.waitFor({ state: 'detached' });
});

test('a slider is moved on purpose, and what it says is stored or called unsaved', async () => {
  // `tap()` fails in a context without touch, so this test opens its own window instead of using
  // `abrirAjustes`.
  pagina = await local.abrirVentana({ viewport: { width: 1024, height: 768 }, hasTouch: true });
  await tocar('Ajustes');
  await pestana('Pantalla');
  const general = pagina.getByRole('slider', { name: 'Todas las letras' });
  // Asks the server, so a value that is merely shown on the slider does not pass for a stored one.
  const escala = async () =>
    (await local.persona('Ana').lograr('GET', '/api/pantalla-cliente/ajustes')).ajustes.escalas.general;

  // A finger that scrolls the page begins on it.
  await general.scrollIntoViewIfNeeded();
  const { x = 0, y = 0, width = 0, height = 0 } = (await general.boundingBox()) ?? {};
  // Playwright's own touch can tap but not drag, so the finger is sent through a DevTools session,
  // which exists only in Chromium.
  const mano = await pagina.context().newCDPSession(pagina);
  // `subido` is how many pixels the finger has risen from the middle of the slider, at 90% of its
  // width. Called without it, the list of points is empty, as the protocol wants for a finger that
  // is lifted.
  const dedo = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...subido: number[]) => {
    const touchPoints = subido.map((alto) => ({ x: x + width * 0.9, y: y + height / 2 - alto }));
    return mano.send('Input.dispatchTouchEvent', { type, touchPoints });
  };
  await dedo('touchStart', 0);
  for (const alto of [20, 40, 60, 80]) await dedo('touchMove', alto);
  await dedo('touchEnd');
  // The slider has to have moved on the screen: that shows the gesture did scroll the page, and
  // gives meaning to the value still being 100.
  await expect.poll(() => general.boundingBox()).not.toMatchObject({ y });
  expect(await general.inputValue()).toBe('100');

  // Whoever leaves at once has moved it all the same.
  await general.tap({ position: { x: width * 0.9, y: height / 2 } });
  const elegido = Number(await general.inputValue());
  expect(elegido).toBeGreaterThan(150);
  // Nobody presses save here. Going to another screen right after the tap must not lose the new
  // value.
  await tocar('Clientes');
  await expect.poll(escala).toBe(elegido);

  await tocar('Ajustes');
  // Only the writes are cut. Reads still go through, so the page works and just the saving fails.
  await pagina.route('**/api/pantalla-cliente/ajustes', (ruta) =>
    ruta.request().method() === 'PUT' ? ruta.abort() : ruta.continue(),
  );
  await general.press('ArrowLeft');
  await tocar('Guardar cambios');
  await leer('Falta guardar «Pantalla»');
  await pagina.unroute('**/api/pantalla-cliente/ajustes');
  await tocar('Guardar cambios');
  await leer('Configuración guardada.');
  // One press of the arrow is a step of 5. The second save sends again what the first could not.
  expect(await escala()).toBe(elegido - 5);

  // The touch that leaves a field which saves itself opens what it was aimed at.
  await pagina.getByLabel('Segundos de cada imagen').fill('9');
  // Listened for before the tap, because the file chooser could open before a later wait began.
  // The tap does two things at once: it leaves the field, which saves itself, and must still reach
  // the button.
  const elegirArchivo = pagina.waitForEvent('filechooser');
  await boton(pagina, 'Añadir imagen').tap();
  await elegirArchivo;
});

test('an owner who does not give his password sees no users, and no reload asks for it again', async () => {
  const eva = await activarUsuarios(local);
  pagina = await local.abrirVentana();
  await pagina.getByRole('button', { name: /^Eva/ }).click();
  for (const cifra of PIN) await tocar(cifra);
  await tocar('Ajustes');
  // Turns down the request for the owner's password, so the list of users stays refused.
  await tocar('Cancelar');

  // The wait is set before Eva adds a user, whose arrival makes the page ask for the list again.
  // Without it the counts below could run before the reload and pass without proving anything.
  const recarga = pagina.waitForResponse((respuesta) => respuesta.url().endsWith('/api/usuarios'));
  await eva.lograr('POST', '/api/usuarios', { nombre: 'Ana', rol: 'caja', pin: PIN });
  await recarga;
  await bloque('Usuarios y PIN').getByRole('alert').waitFor();
  expect(await pagina.getByRole('dialog').count()).toBe(0);
  // A refused list must not be taken for an empty one, which would offer to create an owner who
  // already exists.
  expect(await pagina.getByText('Crear el dueño').count()).toBe(0);

  // An amount that was never saved does not stay in its field as if it had been.
  const bolsa = pagina.getByLabel('Importe de Bolsa');
  await bolsa.fill('9');
  await pagina.keyboard.press('Enter');
  await tocar('Cancelar');
  // The 9 was never accepted, so the field goes back to the stored 0,15.
  await expect.poll(() => bolsa.inputValue()).toBe('0,15');

  await tocar('Ver los usuarios');
  await pagina.getByLabel('Contraseña de dueño').fill(PASSWORD);
  await tocar('Confirmar');
  await leer('Caja · Activo');

  // A new PIN does not bring back somebody whom another screen has dismissed meanwhile.
  await boton(bloque('Usuarios y PIN'), 'Editar').first().click();
  // The name in the title confirms that the first «Editar» is Ana's, the user 2 who is dismissed
  // below.
  const dialogo = pagina.getByRole('dialog', { name: 'Editar Ana' });
  await dialogo.getByLabel('PIN nuevo').fill('1357');
  // Dismissed while her dialog is open with older data. Saving must send the PIN without her
  // former active state.
  await eva.lograr('DELETE', '/api/usuarios/2');
  await tocar('Guardar', dialogo);
  await leer('Caja · De baja');
});

test('printers are followed live, and kitchens, print rules and tills are saved at a touch', async () => {
  amueblarCarta(local.db);
  // Written straight into the table: this test needs a till to switch, not a pairing.
  local.db.sql.run`INSERT INTO terminales (id, nombre, token_hash) VALUES (1, 'Terraza', 'x')`;
  await abrirAjustes('Impresoras');
  await pagina.getByRole('radio', { name: /^Tickets/ }).click();
  // The printer goes offline with the page open, and the warning has to come without a reload.
  imprenta.impresoras([{ nombre: 'Tickets', conectada: false }, 'Horno']);
  await leer('La impresora seleccionada no está lista (Sin conexión)');
  await pagina.getByLabel('Avisadores del local').fill('250');
  await pagina.keyboard.press('Enter');
  // 250 is brought down to the limit of 200 instead of being refused.
  await expect.poll(() => guardado('avisadores_cantidad')).toBe('200');

  await elegir('Impresora de esta cocina', 'Horno', bloque('Cocina 2'));
  await tocar('Probar conexión', bloque('Cocina 2'));
  await leer('Ticket de prueba enviado');
  expect(imprenta.salidas('Horno')).toHaveLength(1);
  await elegir('Cocina de Bebidas', 'Cocina 2');
  await pagina
    .getByRole('button', { name: 'Bebidas en la comanda de Cocina 2' })
    .waitFor({ state: 'detached' });

  await pestana('Domicilio');
  await elegir('Cuándo imprimir', 'Al pasar a «En reparto» (al salir con el repartidor)');
  await elegir('Copias', '2 copias');
  await leer('Ticket: al pasar a «En reparto» (2 copias)');
  await tocar('Copiar a los otros tipos');
  await tocar('Copiar');
  await pestana('Recogida');
  // Pickup has no «En reparto», so the copied rule turns into «al entrar el pedido», while the 2
  // copies are kept.
  await leer('Recogida: Ticket: al entrar el pedido (2 copias) · Cocina 1: no imprime');
  const apagada = bloque('Cocina 2').getByText('Esta cocina está en «No imprimir»');
  await apagada.waitFor();
  await elegir('Cocina 2 · Horno', 'Al entrar el pedido');
  await apagada.waitFor({ state: 'detached' });
  // Set for the tab on show alone: the kitchen's settings and the choice itself say what is missing.
  const aMedias = pagina.getByText(
    'En Cocina 2 no se imprimen los pedidos de «Local» ni los de «Domicilio».',
  );
  // Two, because the warning shows in both places. It is polled because `count()` does not wait.
  await expect.poll(() => aMedias.count()).toBe(2);
  await tocar('Igual que en Recogida', bloque('Comandas de cocina'));
  await expect.poll(() => aMedias.count()).toBe(0);
  // «Local» is stored under `mesa` and «Domicilio» under `delivery`. Both take 'entrar' from the
  // pickup rule.
  expect(['mesa', 'delivery'].map((tipo) => guardado(`impresion_${tipo}_cocina2_cuando`))).toEqual([
    'entrar',
    'entrar',
  ]);

  await bloque('PC principal (este equipo)').getByRole('radio', { name: 'Sin caja' }).click();
  await leer('Su dinero va a');
  await pestana('Conexiones');
  await pagina.getByRole('switch', { name: 'Terraza lleva su caja' }).click();
  await leer('el principal vuelve a llevar su caja.');
});

test('a PC without a role is paired as a terminal, and restarts only once its code is accepted', async () => {
  pagina = await local.abrirVentana();
  // Stands in for the bridge of the desktop program. It runs before the page's own scripts at each
  // load, hence the reload below. Pairings and restarts go into one list, so their order can be
  // checked.
  await pagina.addInitScript(`
    window.llamadas = [];
    window.posConfig = {
      modoPendiente: true,
      buscarPrincipal: async () => [],
      altaTerminal: async (datos) => {
        llamadas.push(datos);
        return datos.codigo === 'BUENO' ? { ok: true } : { ok: false, error: 'Ese código ya se ha usado.' };
      },
      restartApp: async () => llamadas.push('reinicio'),
    };`);
  await pagina.reload();
  await pagina.getByRole('button', { name: /^Terminal/ }).click();
  await pagina.getByLabel('IP del PC principal').fill(' 192.168.1.10 ');
  // An emptied port falls back to 4000, and the spaces around the address and the name are
  // trimmed.
  await pagina.getByLabel('Puerto').fill('');
  await tocar('Continuar');
  await pagina.getByLabel('Nombre de este terminal').fill('Barra ');
  await pagina.getByLabel('Código del master').fill('GASTADO');
  await pagina.keyboard.press('Enter');
  await leer('Ese código ya se ha usado.');
  await pagina.getByLabel('Código del master').fill('BUENO');
  await pagina.keyboard.press('Enter');

  const alta = { ip: '192.168.1.10', puerto: 4000, nombre: 'Barra' };
  // The exact list shows that the refused code caused no restart, and that the accepted one caused
  // a single one, after the pairing.
  await expect
    .poll(() => pagina.evaluate('llamadas'))
    .toEqual([{ ...alta, codigo: 'GASTADO' }, { ...alta, codigo: 'BUENO' }, 'reinicio']);
});
