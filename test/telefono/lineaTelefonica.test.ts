/*
 * Checks when the phone line takes calls, what delivery time is quoted, and what the link to the
 * central server changes on the screens. The first two groups set up orders and settings in the
 * local database, then read the result through the API, so the count of waiting orders is what
 * drives most answers. Saturation is remembered between reads, which makes the order of steps
 * within a test matter. The linked group moves a controlled clock and a fake tunnel instead of
 * waiting for real time.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { parteDe } from '../../server/partes.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { textoDeMinutos } from '../../server/services/telefono/tiempoEntregaService.ts';
import { hoyYMD, limiteDiaUtc, textoUtc } from '../../server/utils/fechas.ts';
import { abrirEnCadaPrueba, ana, local, reabrir } from '../elenco/escena.ts';
import * as enlazada from '../elenco/escenaEnlazada.ts';
import type { TunelFingido } from '../terceros/tunelFingido.ts';

const TIEMPO = '/api/telefono/tiempo-entrega';
const estado = () => ana.lograr('GET', '/api/telefono/estado');
/**
 * Takes unknown so that a test can send something that is not a boolean.
 */
const pausar = (activa: unknown) => ana.lograr('PUT', '/api/telefono/pausa', { activa });
const reanudar = () => ana.lograr('POST', '/api/telefono/reanudar');

/**
 * Replaces the whole queue instead of adding to it, so the argument is the exact number waiting.
 * The other columns keep their defaults.
 */
function esperan(cuantos: number): void {
  local.db.exec('DELETE FROM pedidos');
  for (let i = 0; i < cuantos; i++) local.db.exec("INSERT INTO pedidos (tipo) VALUES ('delivery')");
}

// Without this a stubbed variable or the fixed date of one test would carry over into the next.
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

describe('the phone line', () => {
  abrirEnCadaPrueba();

  test('is paused at every start, and only the boolean true pauses it by hand', async () => {
    expect((await estado()).estado).toBe('pausado');
    // The screen has to be connected before the change, or it would miss the event awaited below.
    const pantalla = await local.pantalla();
    const abierto = {
      estado: 'abierto',
      pausa: false,
      saturado: false,
      pendientes: 0,
      umbral: 8,
      reabrir: 5,
    };
    // The text 'true' is not the boolean, so this opens the line.
    expect(await pausar('true')).toEqual(abierto);
    expect(await pantalla.espera('telefono:estado')).toEqual(abierto);

    // The variable is seen to work after a restart, so the server is reopened both after setting
    // it and after removing it.
    vi.stubEnv('TAVOL_TELEFONO_SIN_PAUSA', '1');
    await reabrir();
    expect((await estado()).estado).toBe('abierto');
    vi.unstubAllEnvs();
    await reabrir();
    expect((await estado()).estado).toBe('pausado');
  });

  test('saturates at the threshold and opens again only at the reopen level, also behind a pause', async () => {
    await pausar(false);
    const vistos = [];
    // The limits are 8 and 5. Eight saturates, six lies between the two and stays saturated, five
    // opens, and seven on the way up is still open. The gap keeps the line from flapping around
    // one number.
    for (const cuantos of [7, 8, 6, 5, 7]) {
      esperan(cuantos);
      vistos.push((await estado()).estado);
    }
    expect(vistos).toEqual(['abierto', 'saturado', 'saturado', 'abierto', 'abierto']);

    esperan(8);
    expect(await pausar(true)).toMatchObject({ estado: 'pausado', saturado: true });
    // Six would be open had the line never filled up. It comes out of the pause saturated, so the
    // eight counted behind the pause were remembered.
    esperan(6);
    expect((await pausar(false)).estado).toBe('saturado');
    // A threshold of 0 turns saturation off and also forgets it: back at 8, with six still
    // waiting, the line stays open.
    setConfig(local.db, 'telefono_umbral', '0');
    expect((await estado()).estado).toBe('abierto');
    setConfig(local.db, 'telefono_umbral', '8');
    expect((await estado()).estado).toBe('abierto');
  });

  test('reads its limits leniently, the reopen level always below the threshold', async () => {
    // Leading digits are enough ('12 pedidos' is 12, '7.9' is 7), text without a number falls back
    // to 8 and 5, and values are held between 0 and 999. A reopen level of 9 over a threshold of 3
    // is lowered to 2, but with the threshold at 0 it stays 9.
    for (const [umbral, reabre, vigentes] of [
      ['3', '9', [3, 2]],
      ['12 pedidos', '7.9', [12, 7]],
      ['muchos', ' ', [8, 5]],
      ['5000', '-1', [999, 0]],
      ['0', '9', [0, 9]],
    ] as const) {
      setConfig(local.db, 'telefono_umbral', umbral);
      setConfig(local.db, 'telefono_reabrir', reabre);
      expect(await estado()).toMatchObject({ umbral: vigentes[0], reabrir: vigentes[1] });
    }
  });

  test('takes a raised threshold at once when told to resume, and leaves the pause alone', async () => {
    esperan(8);
    await pausar(false);
    expect(await reanudar()).toMatchObject({ estado: 'saturado', reanudado: false });
    setConfig(local.db, 'telefono_umbral', '10');
    // Raising the threshold does not open a saturated line by itself, since eight is still above
    // the reopen level of 5. Resuming measures the queue against the new threshold instead, and 8
    // is under 10.
    expect((await estado()).estado).toBe('saturado');
    expect(await reanudar()).toMatchObject({ estado: 'abierto', estabaSaturado: true, reanudado: true });
    await pausar(true);
    expect(await reanudar()).toMatchObject({ estado: 'pausado', estabaSaturado: false, reanudado: false });
  });

  test('counts what waits to leave today; the delivery time counts all that is under way', async () => {
    const medianoche = limiteDiaUtc(hoyYMD(), false);
    // All rows but the last fall exactly on local midnight, which belongs to today; the last is
    // one second too early. The line counts the first two. The delivery time adds the table and
    // the three stages from the kitchen to the road, which makes six.
    for (const [tipo, fase, desfase] of [
      ['delivery', 'pendiente', '+0 seconds'],
      ['recogida', 'aceptado', '+0 seconds'],
      ['mesa', 'pendiente', '+0 seconds'],
      ['delivery', 'en_preparacion', '+0 seconds'],
      ['delivery', 'listo', '+0 seconds'],
      ['delivery', 'en_reparto', '+0 seconds'],
      ['delivery', 'entregado', '+0 seconds'],
      ['delivery', 'cancelado', '+0 seconds'],
      ['delivery', 'pendiente', '-1 seconds'],
    ] as const) {
      local.db.sql.run`INSERT INTO pedidos (tipo, estado, created_at)
        VALUES (${tipo}, ${fase}, datetime(${medianoche}, ${desfase}))`;
    }
    expect((await estado()).pendientes).toBe(2);
    expect((await ana.lograr('GET', TIEMPO)).pendientes).toBe(6);
  });

  test('a paid table or pick-up is no work any more an hour after it came in', async () => {
    // Only Date is faked, so the timers that the server and its requests rely on keep running.
    // Month 10 is November, and the clock stands at 22:00.
    vi.useFakeTimers({ now: new Date(2026, 10, 14, 22), toFake: ['Date'] });
    const entro = (hora: string) => textoUtc(new Date(`2026-11-14T${hora}`));
    // At 20:59 a paid till order is 61 minutes old and drops out; at 21:01 it is 59 and still
    // counts. The unpaid pick-up and both deliveries stay however old they are. That gives four
    // for the line, which ignores tables, and five for the delivery time.
    for (const [tipo, origen, pago, hora] of [
      ['recogida', 'tpv', 'pagado', '20:59'],
      ['mesa', 'tpv', 'pagado', '20:59'],
      ['recogida', 'tpv', 'pagado', '21:01'],
      ['mesa', 'tpv', 'pagado', '21:01'],
      ['recogida', 'retell', 'pendiente', '13:00'],
      ['delivery', 'tpv', 'pagado', '13:00'],
      ['delivery', 'web', 'pagado', '13:00'],
    ] as const) {
      local.db.sql.run`INSERT INTO pedidos (tipo, origen, estado_pago, created_at)
        VALUES (${tipo}, ${origen}, ${pago}, ${entro(hora)})`;
    }
    expect((await estado()).pendientes).toBe(4);
    expect((await ana.lograr('GET', TIEMPO)).pendientes).toBe(5);
  });
});

describe('the delivery time', () => {
  abrirEnCadaPrueba();

  test('follows the bands that the owner saves', async () => {
    const minutos = [];
    // Both limits belong to the lower band: 4 is still 30 minutes and 9 still 60.
    for (const cuantos of [4, 5, 9, 10]) {
      esperan(cuantos);
      minutos.push((await ana.lograr('GET', TIEMPO)).ahora.minutos);
    }
    expect(minutos).toEqual([30, 60, 60, 90]);
    // The ten orders left by the loop now fall within the second band, since its limit has gone
    // from 9 to 12. Fields not sent keep their values.
    expect(await ana.lograr('PUT', TIEMPO, { n2: ' 12 ', min2: 45 })).toEqual({
      ...{ activo: true, n1: 4, n2: 12, min1: 30, min2: 45, min3: 90, valida: true, pendientes: 10 },
      ahora: { minutos: 45, texto: '45 minutos' },
    });
    expect(await ana.lograr('PUT', TIEMPO, { activo: false })).toMatchObject({ min2: 45, ahora: null });
    // A blank switch reads as on, but a limit that is no number makes the table invalid, and then
    // no time is quoted.
    setConfig(local.db, 'tiempo_entrega_activo', ' ');
    setConfig(local.db, 'tiempo_entrega_n1', 'x');
    expect(await ana.lograr('GET', TIEMPO)).toMatchObject({
      activo: true,
      n1: null,
      valida: false,
      ahora: null,
    });
  });

  test('saves nothing of a table that is not valid as a whole', async () => {
    const antes = await ana.lograr('GET', TIEMPO);
    // A change is judged together with the stored rest: n1 of 9 clashes with the stored n2 of 9,
    // and min1 of 60 with the stored min2 of 60, because equal values do not count as growing.
    for (const [cambio, motivo] of [
      [{ n1: -1 }, 'El primer límite'],
      [{ n1: '4.5' }, 'El primer límite'],
      [{ n2: null }, 'El segundo límite de pedidos'],
      [{ n1: 9 }, 'El segundo límite (9) tiene que ser mayor que el primero (9).'],
      [{ min1: 4 }, 'tramo 1 tienen que ser un número entero entre 5 y 720'],
      [{ min2: '' }, 'tramo 2 tienen'],
      [{ min3: 721 }, 'tramo 3 tienen'],
      [{ min1: 60 }, 'ir creciendo'],
    ] as const) {
      // The switch goes along as a valid change, so that saving a refused request in part would
      // show in the final comparison.
      const { status, cuerpo } = await ana.put(TIEMPO, { activo: false, ...cambio });
      expect([status, cuerpo.error]).toEqual([400, expect.stringContaining(motivo)]);
    }
    expect(await ana.lograr('GET', TIEMPO)).toEqual(antes);
  });
});

test.each([
  [45, '45 minutos'],
  [60, 'una hora'],
  [61, 'una hora y 1 minuto'],
  [90, 'una hora y media'],
  [160, 'dos horas y 40 minutos'],
  [720, 'doce horas'],
])('%i minutes are said «%s»', (minutos, texto) => {
  expect(textoDeMinutos(minutos)).toBe(texto);
});

describe('with the central server', () => {
  enlazada.enlazarEnCadaPrueba();

  test('a link that stays down for half a minute is told to the screens, once', async () => {
    const { local, reloj, tunel } = enlazada;
    await reloj.avanzar(0);
    const emit = vi.spyOn(local.servidor.io, 'emit');
    const mirar = () => parteDe(local.servidor.app, 'telefono')?.emitirSiCambia();
    const supervisor = tunel.supervisor as TunelFingido;

    supervisor.pasarA('RECONECTANDO');
    // The looks come at 0, 29, 30 and 31 seconds. The flag is absent on the first two and true on
    // the last two.
    for (const ms of [0, 29_000, 1000, 1000]) {
      await reloj.avanzar(ms);
      expect(mirar()?.sin_conexion).toBe(ms === 1000 || undefined);
    }
    supervisor.pasarA('CONECTADO');
    await reloj.avanzar(0);
    mirar();
    const emitidos = emit.mock.calls.filter(([evento]) => evento === 'telefono:estado');
    // Five looks give three events: the one at 31 seconds repeats what was said and is not sent.
    // While connected, the field is missing rather than false.
    expect(emitidos.map(([, datos]) => 'sin_conexion' in Object(datos))).toEqual([false, true, false]);
  });

  test('the voice card stays as last sent until the central server takes it away', async () => {
    const { local, central, reloj, tunel } = enlazada;
    await reloj.avanzar(0);
    const ficha = { agente: { id: 'a1' }, numeros: [], otra_cosa: 1 };
    // The order matters, as the middle rows must leave the first card in place. A missing card, a
    // list and an object of 66,000 bytes (each ñ takes two) are passed over; only null clears it.
    // The unknown key in the first card is kept too.
    for (const [voz, queda] of [
      [ficha, ficha],
      [undefined, ficha],
      [[], ficha],
      [{ relleno: 'ñ'.repeat(33_000) }, ficha],
      [null, null],
    ]) {
      central.estado.voz = voz;
      tunel.sincronizador.reintentarAhora();
      await reloj.avanzar(0);
      expect(await local.persona('Ana').lograr('GET', '/api/tunel/voz')).toEqual({
        voz: queda,
        recibida_en: expect.stringMatching(/Z$/),
      });
    }
  });
});
