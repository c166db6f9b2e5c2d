/*
 * Drives the manager of the customer's window through a false shell, a stubbed `fetch` and false
 * timers. Each test changes `activa` and `monitores`, lets time pass, then asks the shell whether
 * the window is open. The stubs read both variables at every call, so an assignment is enough to
 * change the principal's answer or unplug a monitor. The set-up before each test starts with the
 * principal out of reach.
 */
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { abrirAjustes } from './ajustes.ts';
import { type CascaronFalso, crearCascaronFalso } from './cascaron/cascaronFalso.ts';
import type { Monitor, Ventana } from './cascaron/tipos.ts';
import { crearGestorPantallaCliente } from './pantallaCliente.ts';

const monitor = (id: string, ancho: number): Monitor => ({
  id,
  x: 0,
  y: 0,
  ancho,
  alto: 768,
  principal: id === 'tpv',
});
const [TPV, GRANDE, CHICO] = [monitor('tpv', 800), monitor('grande', 1920), monitor('chico', 1024)] as const;

let cascaron: CascaronFalso;
let tpv: Ventana;
let monitores: Monitor[];
/** What the principal answers; null while it cannot be reached. */
let activa: boolean | null;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout'] });
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers: Record<string, string> }) => {
    if (activa === null) throw new Error('sin red');
    return { ok: headers['X-Terminal-Token'] === 'trm_uno', json: async () => ({ activa }) };
  });
  monitores = [TPV, GRANDE, CHICO];
  activa = null;
  cascaron = crearCascaronFalso({ monitores: async () => monitores });
  // The till has to be opened first: it takes place 0 in `cascaron.ventanas`, and the tests look
  // for the customer's window from place 1 on.
  tpv = await cascaron.abrirVentana({ url: '', argumentos: [], conFoco: true });
  const ajustes = abrirAjustes(join(cascaron.carpetaDatos, 'ajustes.json'));
  crearGestorPantallaCliente({
    cascaron,
    ajustes,
    urlBase: () => 'http://principal',
    ventanaTpv: () => tpv,
  }).iniciar({ leerTokenTerminal: () => 'trm_uno' });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  cascaron.borrar();
});

async function abiertaTras(segundos: number) {
  // The async form also lets promises settle between timers, which the stubbed `fetch` and the
  // window calls need.
  await vi.advanceTimersByTimeAsync(segundos * 1000);
  return ((await cascaron.llamar('posConfig.getPantallaCliente')) as { abierta: boolean }).abierta;
}

test("the window follows the principal's word, the monitors and this PC's choice", async () => {
  expect(await abiertaTras(2)).toBe(false);
  activa = true;
  expect(await abiertaTras(60)).toBe(true);
  const ventana = cascaron.ventanas[1];
  expect(ventana?.opciones).toMatchObject({
    url: 'http://principal/pantalla-cliente',
    monitor: CHICO,
    conFoco: false,
  });
  activa = null;
  expect(await abiertaTras(60)).toBe(true);

  const ponerEn = vi.spyOn(ventana as Ventana, 'ponerEn');
  // Three choices but two moves: the till's own monitor falls back to CHICO, and the unknown id
  // leaves the window there.
  for (const id of ['grande', 'tpv', 'perdido'])
    await cascaron.llamar('posConfig.setPantallaCliente', { monitor: id });
  expect(ponerEn.mock.calls).toEqual([[GRANDE], [CHICO]]);

  const cerrarTpv = vi.spyOn(tpv, 'cerrar');
  monitores = [TPV];
  expect(await abiertaTras(2)).toBe(false);
  // The principal is still out of reach here, so its last yes is what opens the window again.
  monitores = [TPV, GRANDE];
  expect(await abiertaTras(2)).toBe(true);
  expect(await cascaron.llamar('posConfig.setPantallaCliente', { ventana: 'no' })).toMatchObject({
    abierta: false,
  });
  activa = false;
  expect(await cascaron.llamar('posConfig.setPantallaCliente', { ventana: 'auto' })).toMatchObject({
    abierta: false,
  });
  expect(cerrarTpv).not.toHaveBeenCalled();
});

test('a failed load waits for the next answer, a fall comes back, and a person closes the till too', async () => {
  const abrir = vi.spyOn(cascaron, 'abrirVentana').mockRejectedValueOnce(new Error('no carga'));
  await vi.advanceTimersByTimeAsync(0);
  activa = true;
  await cascaron.llamar('posConfig.revisarPantallaCliente');
  // The load that failed is not tried again at 30 seconds; by 60 it has been. The rejected call
  // made no window, so the next one is still number 1.
  expect([await abiertaTras(30), abrir.mock.calls.length]).toEqual([false, 1]);
  expect(await abiertaTras(30)).toBe(true);

  const cerrarTpv = vi.spyOn(tpv, 'cerrar');
  cascaron.ventanas[1]?.cerrarse('caida');
  expect([await abiertaTras(2), cerrarTpv.mock.calls.length]).toEqual([true, 0]);
  // Closed by the program, it stays closed after 2 seconds and is back within the next 60, whereas
  // a fall was mended within 2.
  cascaron.ventanas[2]?.cerrarse('programa');
  expect([await abiertaTras(2), await abiertaTras(60)]).toEqual([false, true]);
  cascaron.ventanas[3]?.cerrarse('persona');
  expect(cerrarTpv).toHaveBeenCalledOnce();
});
