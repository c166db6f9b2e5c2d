// What the screens feel: a real server over HTTP, and a real browser.
import { fork } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as esperar } from 'node:timers/promises';
import { io as conectar } from 'socket.io-client';
import { build } from 'vite';
import type { NuevoPedido } from '../../comun/tipos/pedido.ts';
import { ORIGEN_PANTALLAS } from '../../desktop/cascaron/pantallas.ts';
import { crearVentanasConMirilla } from '../../e2e/ventanaConMirilla.ts';
import { hace } from './base.ts';
import { decir, mediana } from './medir.ts';

const PANTALLAS = 20;
const PEDIDOS = 300;
const ANIO = `desde=${hace(365)}&hasta=${hace(1)}`;
const TRABAJOS_LARGOS = [
  ['el informe de cierre de un año', 'GET', `/api/informes/cierre?${ANIO}`],
  ['el libro de facturas de un año', 'GET', `/api/informes/libro-facturas?${ANIO}`],
  ['el PDF de ese libro', 'GET', `/api/informes/libro-facturas/pdf?${ANIO}`],
  ['la analítica de un año', 'GET', `/api/analitica?periodo=personalizado&comparar=anterior&${ANIO}`],
  ['la hoja de cálculo de todas las facturas', 'GET', '/api/facturas/exportar'],
  ['una copia completa', 'POST', '/api/backup/completa/ahora'],
] as const;

/** What a screen asks for when it shows a year. */
const LISTAS_LARGAS = [
  ['del historial', `/api/historial?limite=300&${ANIO}`],
  ['de las aperturas del cajón', `/api/caja/movimientos?tipo=apertura&caja=todas&limite=300&${ANIO}`],
  ['del resumen de caja', `/api/caja/resumen?limite=300&${ANIO}`],
] as const;

/** `carpeta` holds the base, `pos.db`. */
export async function medirPorLaRed(carpeta: string, pedido: NuevoPedido): Promise<void> {
  // The screens are built into `carpeta` before anything starts, because both the server and the
  // browser window are pointed at that `pantallas` folder.
  await build({ logLevel: 'warn', build: { outDir: join(carpeta, 'pantallas') } });
  const impresoras = join(carpeta, 'impresoras');
  mkdirSync(impresoras);
  // The `ipc` channel is what makes `send` and the `message` event work between the two processes.
  // The server's normal output is dropped, while its errors still reach this console.
  const servidor = fork(join(import.meta.dirname, 'servidor.ts'), [carpeta], {
    env: { ...process.env, TAVOL_IMPRESORAS_CARPETA: impresoras, TAVOL_MDNS_PUERTO: '25353' },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  // Resolves with the next message, whatever it is. Messages carry no label: the first is the port
  // and the later ones are waits, so requests must go one at a time and the port must be read
  // first.
  const oir = async (): Promise<number> => (await once(servidor, 'message'))[0];
  // Returns the longest loop wait in milliseconds since the previous call, and the server resets
  // its count as it answers. The listener is added in the same turn as the send, so the reply
  // can't arrive before it.
  const mayorEspera = () => {
    servidor.send('espera');
    return oir();
  };
  try {
    const url = `http://127.0.0.1:${await oir()}`;
    await medirApertura(carpeta, url);
    await medirPedidos(url, pedido);
    for (const [que, method, ruta] of TRABAJOS_LARGOS) {
      // This result is thrown away on purpose: asking resets the count, so the next reading covers
      // this request and not what came before it.
      await mayorEspera();
      const { ms } = await pedir(url + ruta, { method });
      // The judged figure is the loop's wait, with a budget of 50 ms. The length of the request
      // goes in the label for information: 12,300 ms shows as 12.3 s.
      decir(`La mayor espera del bucle durante ${que} (${(ms / 1000).toFixed(1)} s)`, 50, [
        await mayorEspera(),
      ]);
    }
    for (const [que, ruta] of LISTAS_LARGAS) {
      await mayorEspera();
      const { ms, bytes } = await pedir(url + ruta);
      // Read straight after the answer, before anything is printed, so that it belongs to this
      // list alone.
      const espera = await mayorEspera();
      decir(`Un año ${que}`, 1000, [ms]);
      // Millions of bytes of the body as `fetch` hands it over, after any content decoding:
      // 1,500,000 prints as 1.5 MB.
      decir('  lo que se envía', 2, [bytes / 1e6], 'MB');
      decir('  la mayor espera del bucle', 50, [espera]);
    }
  } finally {
    servidor.kill();
    // `kill` just sends the signal. Waiting for the exit means that the server has let go of the
    // files in `carpeta` when this function returns.
    await once(servidor, 'exit');
  }
}

/** In the program's own window, from the moment the server listens: the start of the browser counts. */
async function medirApertura(carpeta: string, url: string): Promise<void> {
  const inicio = performance.now();
  const ventanas = crearVentanasConMirilla(join(carpeta, 'navegador'), join(carpeta, 'pantallas'));
  try {
    await ventanas.abrir({
      url: `${ORIGEN_PANTALLAS}/`,
      argumentos: [`--api-base-url=${url}`],
      conFoco: true,
    });
    const pagina = await ventanas.mirar();
    // The text runs inside the page and is tried again until the element exists, so the time
    // covers loading, drawing and the first data that the button needs.
    await pagina.waitForFunction(`document.querySelector('[aria-label="Familia Familia 0"]')`);
    decir('La pantalla de venta, lista para tocar', 2000, [performance.now() - inicio]);
    const traidos: string[] = await pagina.evaluate(
      `performance.getEntriesByType('resource').map((r) => r.name)`,
    );
    // Looks through the names of what the page has fetched so far for scripts such as
    // `HistorialScreen-a1b2.js`. A match means that another screen's code was loaded before it was
    // needed.
    const ajenos = traidos.filter((archivo) => /Screen-.*\.js$/.test(archivo));
    console.log(`Código de otras pantallas hasta entonces: ${ajenos.length ? `${ajenos} FUERA` : 'ninguno'}`);
  } finally {
    await ventanas.cerrar();
  }
}

/** Each order counts until it is answered and every screen has it. Its ticket is printed as usual. */
async function medirPedidos(url: string, pedido: NuevoPedido): Promise<void> {
  // `forceNew` gives each screen its own connection, so the server really has 20 receivers to
  // write to, and `websocket` skips the start by polling.
  const pantallas = Array.from({ length: PANTALLAS }, () =>
    conectar(url, { transports: ['websocket'], forceNew: true }),
  );
  // Adds one listener per screen at once, before returning, and resolves when the slowest screen
  // has heard the event.
  const todasOyen = (evento: string) =>
    Promise.all(pantallas.map((pantalla) => new Promise((oido) => pantalla.once(evento, oido))));
  await todasOyen('connect');
  const tiempos: number[] = [];
  while (tiempos.length < PEDIDOS) {
    // A new key for each order, so that a repeat is not taken for a retry of the one before.
    const headers = { 'Content-Type': 'application/json', 'Idempotency-Key': randomUUID() };
    const inicio = performance.now();
    // The listeners are set before the request goes out, since the array is evaluated from left to
    // right. The event may reach a screen before the HTTP answer does, and would be missed if they
    // were added later. The time is that of the slower half.
    await Promise.all([
      todasOyen('pedido:nuevo'),
      pedir(`${url}/api/pedidos`, { method: 'POST', headers, body: JSON.stringify(pedido) }),
    ]);
    tiempos.push(performance.now() - inicio);
    // The pause falls outside the measured time and keeps the orders from running straight into
    // one another. Over 300 orders it adds about 6 seconds.
    await esperar(20);
  }
  for (const pantalla of pantallas) pantalla.disconnect();
  // Nearest rank: 300 × 0.99 is 297, so index 296, the 297th fastest order. Three slower ones may
  // exceed the budget without changing the verdict.
  const p99 = tiempos.toSorted((a, b) => a - b)[Math.ceil(PEDIDOS * 0.99) - 1] as number;
  const que = `Un pedido de diez líneas con ${PANTALLAS} pantallas escuchando`;
  decir(`${que} (mediana ${mediana(tiempos).toFixed(1)} ms), p99`, 50, [p99]);
}

/** Until the whole answer is here. */
async function pedir(url: string, opciones?: RequestInit): Promise<{ ms: number; bytes: number }> {
  const inicio = performance.now();
  const respuesta = await fetch(url, opciones);
  // An error answer stops the measurement, since a quick failure would otherwise pass for a fast
  // result.
  if (!respuesta.ok) throw new Error(`${url}: ${respuesta.status} ${await respuesta.text()}`);
  // `fetch` resolves when the headers arrive. Reading the whole body before stopping the clock is
  // what counts the rest of the transfer.
  const { byteLength: bytes } = await respuesta.arrayBuffer();
  return { ms: performance.now() - inicio, bytes };
}
