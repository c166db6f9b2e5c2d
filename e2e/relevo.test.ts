// What a restaurant's first terminal changes for its handsets, and what it offers when the principal is off.
import { expect, test } from 'vitest';
import { tenderCable, URL_DE_RELEVO } from '../test/elenco/pcs.ts';
import { activarUsuarios, PASSWORD, PIN } from '../test/elenco/personal.ts';
import { abrirCentral } from '../test/terceros/central.ts';
import { abrirEnCadaPrueba, local } from './escena.ts';
import { bloque, boton } from './manos.ts';
import { encenderPcConVentana } from './pc.ts';

abrirEnCadaPrueba();

test('the principal says that handsets need a token now; a terminal asks before it takes its place', async () => {
  const SOLICITUD = 'POST /api/reparto/relevo/solicitar';
  const central = await abrirCentral(local);
  central.codigos.set('K7M2QX9A', 'm-barra');
  const permiso = { id: 'm-barra', token: 'tok-de-relevo' };
  central.estado.terminales = {
    relevo: { activo: true, minutos: 5, url: URL_DE_RELEVO, terminales: [permiso] },
  };
  await central.latido();
  // 400 seconds of absence are more than the 5 minutes (300 seconds) granted above, so taking over
  // is allowed when the terminal asks.
  central.atender('POST /api/reparto/relevo/estado', () => ({ permitido: true, principal_ausente_s: 400 }));

  await activarUsuarios(local, 'Eva');
  const principal = await local.abrirVentana();
  await boton(principal, /^Eva/).waitFor();

  // The terminal reaches the principal through this cable and not by its own address. Removing it
  // later cuts the terminal off while the principal goes on running.
  const cable = await tenderCable(local.url);
  const { pc, mirar, reiniciar } = await encenderPcConVentana({ central, nuevo: true });
  let pagina = await mirar();
  await boton(pagina, /^Terminal/).click();
  await pagina.getByLabel('IP del PC principal').fill(cable.ip);
  await pagina.getByLabel('Puerto').fill(String(cable.puerto));
  await boton(pagina, 'Continuar').click();
  await pagina.getByLabel('Nombre de este terminal').fill('Barra');
  await pagina.getByLabel('Código del master').fill('K7M2QX9A');
  await boton(pagina, 'Dar de alta').click();
  // Joining ends the program with a request to restart. The terminal's window is therefore opened
  // anew by `reiniciar`, and `pagina` has to be assigned again.
  expect(await pc.cascaron.fin).toBe('reinicio');

  // Nobody was logged in at the principal meanwhile.
  await boton(principal, /^Eva/).click();
  for (const cifra of PIN) await boton(principal, cifra).click();
  await principal.getByText('«Barra» ya es un terminal').waitFor();
  await boton(principal, 'Cerrar aviso').click();
  await boton(principal, 'Ajustes').click();
  await principal.getByLabel('Contraseña de dueño').fill(PASSWORD);
  await principal.keyboard.press('Enter');
  await principal.getByRole('tab', { name: 'Conexiones' }).click();
  const red = bloque(principal, 'Red local (Tavol Móvil)');
  const sinToken = red.getByText('los móviles y tablets no entran sin token');
  await sinToken.waitFor();
  await boton(red, 'Activar token').click();
  await sinToken.waitFor({ state: 'detached' });

  pagina = await reiniciar();
  await boton(pagina, /^Eva/).waitFor();
  // The clock runs first with the cable in place and then for a minute without it, so the offer
  // comes from losing the principal, not from starting up.
  await pc.reloj.avanzar(20_000);
  cable.quitar();
  await pc.reloj.avanzar(60_000);
  const convertir = boton(pagina, 'Convertir este equipo en el PC principal');
  const pregunta = pagina.getByRole('alertdialog', { name: '¿Has probado a encender el PC principal?' });
  await convertir.waitFor();
  // `and` matches only if the focused element is «Ahora no», so a stray Enter declines the offer.
  await boton(pagina, 'Ahora no').and(pagina.locator(':focus')).waitFor();
  await convertir.click();
  await pregunta.getByText('Conviértelo solo si no arranca.').waitFor();
  // A finger that goes on tapping where the offer was taken must not answer the question too.
  const [tocado, respuesta] = await Promise.all(
    [convertir, boton(pregunta, 'Convertir este equipo')].map((uno) => uno.boundingBox()),
  );
  // The lower edge of the confirming button (`y` + `height`) has to lie above the upper edge of
  // the button that was tapped, so the two cannot overlap.
  expect((respuesta?.y ?? 0) + (respuesta?.height ?? 0)).toBeLessThan(tocado?.y ?? 0);
  await boton(pregunta, 'Cancelar').click();
  // Neither opening the question nor cancelling it may have asked the central for anything.
  expect(central.llamadas(SOLICITUD)).toEqual([]);
  await convertir.click();
  // The wait is set up before the click, so that a request sent immediately is not missed.
  const llega = central.espera(SOLICITUD);
  await boton(pregunta, 'Convertir este equipo').click();
  await llega;
}, 180_000);
