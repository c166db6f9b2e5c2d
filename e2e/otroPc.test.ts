// A restaurant moves to a new PC with the copy that its old one made on closing.
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Base } from '../server/db/sqlite.ts';
import { parteDe } from '../server/partes.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { abrirEnCadaPrueba, ana, carta, local, servirMesa } from '../test/elenco/escena.ts';
import { activarUsuarios, PASSWORD, PIN } from '../test/elenco/personal.ts';
import { abrirCentral } from '../test/terceros/central.ts';
import { boton } from './manos.ts';
import { encenderPcConVentana } from './pc.ts';

abrirEnCadaPrueba();

const PUNTO =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';

/**
 * Assigned anew after each restart; `tocar` and the helpers of the test act on the window that it
 * holds at the time.
 */
let pagina: Page;
const tocar = (name: string | RegExp) => boton(pagina, name).click();
const facturas = (db: Base) => db.sql.all`SELECT pedido_id, numero, total FROM fact_facturas ORDER BY id`;

/**
 * Fills the old PC with what has to travel: a stored key, a photo, a paid order with its invoice,
 * and users. The copy comes last, since it can only hold what is there when it is made.
 */
async function copiarAlCerrar(): Promise<string> {
  setConfig(local.db, 'asistente_pendiente', 'no');
  setConfig(local.db, 'twilio_auth_token', 'muy-secreto', { secret: true });
  mkdirSync(join(local.carpeta, 'uploads'), { recursive: true });
  writeFileSync(join(local.carpeta, 'uploads', 'agua.png'), PUNTO, 'base64');
  local.db.sql.run`UPDATE productos SET foto_path = '/uploads/agua.png' WHERE id = ${carta.agua.id}`;
  await ana.cobrar((await servirMesa()).id);
  await local.todoHecho();
  await activarUsuarios(local, 'Eva');
  const copias = parteDe(local.servidor.app, 'copias');
  await copias?.copiaAlCerrar();
  return copias?.rutaCopia() ?? '';
}

test('a restore that fails says so; the next one brings users and photos, and the invoices go on', async () => {
  const copia = await copiarAlCerrar();
  const { pc, mirar, reiniciar } = await encenderPcConVentana({ central: await abrirCentral(local) });
  // Starts from the open restore form and ends when the program asks for its restart. The new data
  // are in place only after the `reiniciar` that follows.
  async function restaurar() {
    await pagina.getByLabel('Archivo de la copia').fill(copia);
    await tocar('Ver contenido');
    await pagina.getByText(/1 pedidos .* 1 facturas · 1 fotos/).waitFor();
    await tocar('Restaurar y reiniciar');
    await tocar('Restaurar');
    expect(await pc.cascaron.fin).toBe('reinicio');
  }
  async function abrirCopias() {
    await tocar('Ajustes');
    await pagina.getByRole('tab', { name: 'Actualizaciones y copias' }).click();
    await tocar('Restaurar desde una copia…');
  }

  pagina = await mirar();
  // Unlike the old PC, this one has not had its first steps switched off, so they stand in the
  // way.
  await tocar('Saltar el asistente');
  await abrirCopias();
  await restaurar();
  // The restore was prepared but not yet carried out; without this file the next start cannot
  // finish it.
  rmSync(join(pc.carpetaDatos, 'restauracion-pendiente', 'pos.db'));
  pagina = await reiniciar();
  await pagina.getByRole('heading', { name: 'No se ha restaurado la copia' }).waitFor();
  await tocar('Entendido');
  await abrirCopias();
  // The notice has been dismissed, and yet the reason can still be read beside the form, from
  // which the restore is tried again.
  await pagina.getByText('No se ha restaurado la copia: falta la base de datos preparada').waitFor();
  await restaurar();

  pagina = await reiniciar();
  // Eva and her PIN were set up on the old PC only, so getting in with them shows that the users
  // have come along.
  await tocar(/^Eva/);
  for (const cifra of PIN) await tocar(cifra);
  await tocar('Ver qué falta');
  await pagina.getByText(/las facturas emitidas después no están aquí/).waitFor();
  await pagina.getByText(/claves guardadas: SMS y WhatsApp/).waitFor();
  await tocar('Ya está revisado');
  await pagina.getByLabel('Contraseña de dueño').fill(PASSWORD);
  await pagina.keyboard.press('Enter');
  await pagina.getByText('hay cosas por revisar').waitFor({ state: 'detached' });

  await tocar('Familia Bebidas');
  const foto = pagina.getByRole('img', { name: 'Agua' });
  // The width is 0 until the picture has loaded, so the 1 also tells that the file itself was
  // restored.
  await expect.poll(() => foto.evaluate((imagen: HTMLImageElement) => imagen.naturalWidth)).toBe(1);
  await tocar(/^Agua/);
  await tocar('Abrir caja / Cobrar');
  await tocar('Tarjeta');
  await tocar('Confirmar cobro con tarjeta');
  // Amounts are in cents. Invoice 1 came in the copy; one Agua at 1,50 € sold here becomes invoice
  // 2 of order 2, with no number skipped or repeated.
  await expect
    .poll(() => facturas(pc.servidor?.db as Base))
    .toEqual([
      { pedido_id: 1, numero: 1, total: 2200 },
      { pedido_id: 2, numero: 2, total: 150 },
    ]);

  await tocar('Cerrar');
  await tocar('Ajustes');
  await pagina.getByRole('tab', { name: 'Teléfono y avisos' }).click();
  // The key stored before the copy is reported as belonging to another PC.
  await pagina.getByText('La clave guardada viene de otro equipo').waitFor();
}, 180_000);
