/*
 * Checks which till takes the money of a device, what happens to a drawer its device no longer
 * uses, and how a device tries its own printer and drawer. Before a test runs, a central is opened
 * on the fresh local server and a terminal named Barra is paired, which gets the id t1 that some
 * requests spell out. Settings are then changed through guardar, and the effect is read back from
 * where the next money lands and from the list of tills. Amounts are in cents.
 */
import { beforeEach, expect, test } from 'vitest';
import { abrirEnCadaPrueba, ana, imprenta, local } from '../elenco/escena.ts';
import { emparejar, type Terminal } from '../elenco/terminales.ts';
import { abrirCentral, type Central } from '../terceros/central.ts';

let master: Central;
let barra: Terminal;

abrirEnCadaPrueba();
// Must stay below abrirEnCadaPrueba(): hooks run in the order they are registered, and this one
// needs local to be open already.
beforeEach(async () => {
  master = await abrirCentral(local);
  barra = await emparejar(local, master, 'Barra');
});

/**
 * Hands back the whole response without checking it, so the same helper serves accepted changes
 * and refused ones.
 */
const guardar = (equipo: string, cambios: object) => ana.put(`/api/equipos/${equipo}`, cambios);
const cajas = async () => (await ana.get('/api/caja/cajas')).cuerpo;
const idsDe = (lista: { id: string }[]) => lista.map(({ id }) => id);

test('a PC without a drawer sends its money to a terminal, and gets its till back when that one cannot', async () => {
  const terraza = await emparejar(local, master, 'Terraza');
  const movil = await emparejar(local, master, 'Ala');
  await guardar(movil.equipo, { caja_propia: false });
  await ana.meter(24000);
  // No destination is named, so the server picks one. Ala gave up its till just before and cannot
  // be chosen; of the two that keep one, Barra is taken.
  expect((await guardar('principal', { caja_propia: false })).cuerpo).toMatchObject({
    cajaPropia: false,
    cajaDestino: barra.equipo,
  });
  expect((await ana.meter(1000)).caja).toBe(barra.equipo);
  // Ala follows the principal's destination because it has no till either, while Terraza still
  // keeps its own.
  expect((await movil.meter(500)).caja).toBe(barra.equipo);
  expect((await terraza.meter(700)).caja).toBe(terraza.equipo);

  // What was in its drawer stays in sight until somebody closes it.
  const antes = await cajas();
  expect(idsDe(antes.cajas)).toEqual([barra.equipo, terraza.equipo]);
  expect(antes.fueraDeLista).toEqual([
    { caja: 'principal', nombre: 'PC principal', motivo: 'sin_caja', efectivoEsperado: 24000 },
  ]);
  expect((await ana.cerrarCaja({ caja: 'principal', efectivo_contado: 24000 })).descuadre).toBe(0);
  expect((await cajas()).fueraDeLista).toEqual([]);

  // The route wants the number alone, so slice(1) turns t1 into 1.
  await ana.lograr('POST', `/api/terminal/${barra.equipo.slice(1)}/revocar`);
  // No setting was saved in between: revoking the destination is enough for the PC to use its own
  // till again. Barra's till, which took 1000 + 500, stays listed until it is closed.
  expect((await ana.meter(1000)).caja).toBe('principal');
  expect((await cajas()).fueraDeLista).toMatchObject([{ caja: barra.equipo, motivo: 'baja' }]);
});

test('a terminal that gives up its till gives the principal its own back', async () => {
  await guardar('principal', { caja_destino: barra.equipo });
  expect((await cajas()).miCaja).toBe(barra.equipo);
  expect((await guardar(barra.equipo, { caja_propia: 0 })).cuerpo).toMatchObject({ principalRecupera: true });
  // Getting the till back does not restore the old arrangement: the principal keeps its own, so
  // both tills are listed.
  expect((await guardar(barra.equipo, { caja_propia: 1 })).cuerpo).not.toHaveProperty('principalRecupera');
  expect(idsDe((await cajas()).cajas)).toEqual(['principal', barra.equipo]);
});

test('the drawer of a device is tried on a printer of its own, and no till records it', async () => {
  imprenta.impresoras(['Barra 80']);
  expect((await ana.get('/api/equipos/yo/impresoras')).cuerpo).toMatchObject([{ nombre: 'Barra 80' }]);
  // The spaces around the name are deliberate: the job still reaches the printer called Barra 80.
  await ana.lograr('POST', '/api/equipos/principal/probar-cajon', { impresora: ' Barra 80 ' });
  expect(imprenta.salidas('Barra 80').map(({ bytes }) => bytes.toString('hex'))).toEqual(['1b700019fa']);
  expect((await ana.get('/api/caja/movimientos?tipo=apertura')).cuerpo.aperturas).toEqual([]);
  expect(await ana.post('/api/equipos/t1/probar-cajon', { impresora: 'Otra' })).toMatchObject({
    status: 503,
    cuerpo: { error: 'El equipo «Barra» no está conectado: no se ha podido imprimir allí' },
  });
});

// The second row mixes a change that would be accepted alone with one that is not. Nothing of it
// may be saved, which the list read afterwards proves by still showing cajaPropia as true.
test.each([
  ['principal', {}, 400, 'El PC principal usa sus ajustes de siempre (Ajustes > Impresoras)'],
  [
    'principal',
    { caja_propia: 0, impresora_nombre: 'X' },
    400,
    'El PC principal usa sus ajustes de siempre (Ajustes > Impresoras)',
  ],
  ['principal', { caja_destino: 't9' }, 400, 'Elige la caja de un terminal activo que lleve su caja'],
  ['t1', { imprime_tickets: true }, 400, 'Elige la impresora de este equipo para que imprima sus tickets'],
  ['t9', { caja_propia: 1 }, 404, 'Ese terminal no existe'],
  ['master', { caja_propia: 1 }, 400, 'Equipo no válido'],
])('saving %s with %j is refused', async (equipo, cambios, status, error) => {
  expect(await guardar(equipo, cambios)).toMatchObject({ status, cuerpo: { error } });
  const { equipos } = (await barra.get('/api/equipos')).cuerpo;
  expect(equipos).toMatchObject([
    { id: 'principal', cajaPropia: true, conectado: true },
    { id: 't1', nombre: 'Barra', cajaPropia: true, imprimeTickets: false, conectado: false },
  ]);
});
