// A PC whose screen customers touch.
import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { Base } from '../server/db/sqlite.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { hashToken } from '../server/services/equipos/terminalesService.ts';
import { amueblarCarta } from '../test/elenco/carta.ts';
import { abrirEnCadaPrueba, local } from '../test/elenco/escena.ts';
import { tenderCable } from '../test/elenco/pcs.ts';
import { activarUsuarios, PASSWORD, PIN } from '../test/elenco/personal.ts';
import { crearPersona } from '../test/elenco/restaurante.ts';
import { emparejar } from '../test/elenco/terminales.ts';
import { abrirCentral } from '../test/terceros/central.ts';
import { boton } from './manos.ts';
import { encenderPcConVentana } from './pc.ts';

abrirEnCadaPrueba();

test('customers get the sale alone; the owner opens the mode of the PC, and leaves no session behind', async () => {
  // The PC starts once with its usual settings. The channel is then changed in its settings file,
  // keeping the rest, and the restart makes it take effect.
  const { pc, mirar, reiniciar } = await encenderPcConVentana({ central: await abrirCentral(local) });
  await mirar();
  writeFileSync(pc.fichero, JSON.stringify({ ...pc.ajustes(), canal: 'kiosco' }));
  const pagina = await reiniciar();
  // The database of the server inside this PC, not that of `local`. The menu is written directly
  // into it, so the page has to be reloaded.
  const db = pc.servidor?.db as Base;
  amueblarCarta(db);
  setConfig(db, 'asistente_pendiente', 'no');
  await pagina.reload();
  const tocar = (name: string | RegExp) => boton(pagina, name).click();
  // Without users the history is still within reach. It has to vanish, with no reload, once users
  // are activated below.
  await boton(pagina, 'Historial').waitFor();

  const url = `http://127.0.0.1:${pc.ajustes().puerto}`;
  // Users are activated over HTTP on this PC's own server, which is why a substitute with just
  // `persona` is passed instead of `local`.
  const eva = await activarUsuarios({ persona: (nombre) => crearPersona(url, nombre, {}) });
  await eva.lograr('POST', '/api/usuarios', { nombre: 'Ana', rol: 'caja', pin: '1234' });
  await eva.lograr('POST', '/api/camareros', { nombre: 'Luis' });
  // An open event order, which must not be offered as a destination below. It also comes first, so
  // the customer's order is number 2.
  await eva.crearPedido({ evento: 'cumpleanos', evento_nombre: 'Rocío', items: [] });
  await boton(pagina, 'Historial').waitFor({ state: 'detached' });
  expect(await pagina.getByRole('navigation', { name: 'Pantallas' }).count()).toBe(0);
  await tocar('Familia Bebidas');
  await tocar(/^Agua/);
  // Nobody treats himself, takes his own money, or gets to what another customer has open.
  const papel = pagina.getByRole('complementary', { name: 'Pedido en curso' });
  // Buttons without text are dropped and the last three kept, so an extra action at the end of the
  // panel would break the comparison.
  const botones = async () => (await papel.getByRole('button').allInnerTexts()).filter(Boolean).slice(-3);
  await expect.poll(botones).toEqual(['Editar', 'Cancelar', 'Aceptar pedido']);
  await pagina.getByLabel('Destino del pedido').click();
  expect(await pagina.getByRole('option').allInnerTexts()).toEqual([
    'Pedido normal',
    'Pedido para recoger en el local',
  ]);
  await pagina.keyboard.press('Escape');

  const entrar = async () => {
    await tocar('Modo de este equipo');
    await boton(pagina, /^Eva/).waitFor();
    // Checked only after Eva shows, when the list is drawn: Ana is a cashier and must not be
    // offered.
    expect(await boton(pagina, /^Ana/).count()).toBe(0);
    await tocar(/^Eva/);
    for (const cifra of PIN) await tocar(cifra);
    await pagina.getByLabel('Contraseña de dueño').waitFor();
  };
  await entrar();
  // Backing out at the password returns to the sale, and the second `entrar` proves that the PIN
  // already given does not count any more.
  await tocar('Cancelar');
  await boton(pagina, 'Modo de este equipo').waitFor();
  await entrar();
  await pagina.getByLabel('Contraseña de dueño').fill(PASSWORD);
  await tocar('Confirmar');
  await pagina.getByRole('radio', { name: 'Kiosco (clientes)', checked: true }).waitFor();
  // The right password leaves exactly one session on the server while the settings are open.
  await expect.poll(() => db.sql.all`SELECT 1 FROM sesiones_usuario`).toHaveLength(1);
  await tocar('Volver a la venta');
  await pagina.getByText('Agua').first().waitFor();
  // The water chosen before the visit to the settings is still in the order, as nothing is added
  // again.
  await tocar('Aceptar pedido');
  await pagina.getByText('Tu pedido es el número 2. Págalo en el mostrador.').waitFor();
  await tocar('Modo de este equipo');
  // Being asked who it is again shows that the owner's session did not stay open on the customers'
  // screen.
  await boton(pagina, /^Eva/).waitFor();
});

test('customers whose terminal cannot work are sent to the staff, who can do something about it', async () => {
  const central = await abrirCentral(local);
  setConfig(local.db, 'asistente_pendiente', 'no');
  const { token } = await emparejar(local, central, 'Kiosco');
  const cable = await tenderCable(local.url);
  const { pc, mirar, reiniciar } = await encenderPcConVentana({ central });
  await mirar();
  // These settings replace the whole file: the PC becomes a client that reaches `local` through
  // the cable, with the token from the pairing.
  const deTerminal = { modo: 'cliente', ip_servidor: cable.ip, puerto: cable.puerto, terminal_token: token };
  writeFileSync(pc.fichero, JSON.stringify({ ...deTerminal, canal: 'kiosco' }));
  const pagina = await reiniciar();
  await boton(pagina, 'Familia Bebidas').waitFor();

  const alta = pagina.getByText('no reconoce a este equipo');
  // Overwrites the stored hash of the terminal. With 'otro' no token matches and the server stops
  // recognising the PC; the hash of the real token brings it back.
  const conocer = (hash: string) => local.db.sql.run`UPDATE terminales SET token_hash = ${hash}`;
  conocer('otro');
  await pagina.getByText('Avisa al personal').waitFor();
  // Customers see only the call for staff; the actual cause appears after 'Opciones del personal'.
  expect(await alta.count()).toBe(0);
  await boton(pagina, 'Opciones del personal').click();
  await alta.waitFor();
  conocer(hashToken(token));
  // The notice goes by itself once the token is known again, with no restart.
  await alta.waitFor({ state: 'detached' });
  // A second failure must start from the customers' message again, not from the staff options
  // opened earlier.
  conocer('otro');
  await pagina.getByText('Avisa al personal').waitFor();
});
