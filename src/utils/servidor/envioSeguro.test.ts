/*
 * Checks which requests count as saves, by method and path, and how a save behaves while the
 * principal cannot be reached. The queue tests use a queue of their own rather than the shared
 * one, and end their waiting writes through `abandonarTodo`.
 */
import { expect, test } from 'vitest';
import { ErrorApi } from '../errores.ts';
import { crearColaDeEspera, enviarHastaQueLlegue, esUnGuardado, MENSAJE_SIN_SABER } from './envioSeguro.ts';

test.each([
  ['POST', '/api/pedidos', true],
  ['POST', '/api/pedidos/3/cobros', true],
  ['POST', '/api/pedidos/3/anadir', true],
  ['PATCH', '/api/pedidos/3/estado', true],
  ['DELETE', '/api/pedidos/3', true],
  ['POST', '/api/caja/movimientos', true],
  ['POST', '/api/caja/cerrar', true],
  ['POST', '/api/caja/cajon/abrir', true],
  ['PUT', '/api/clientes/2', true],
  ['POST', '/api/fichajes/fichar', true],
  ['POST', '/api/repartidores/1/vuelta', true],
  ['GET', '/api/pedidos', false],
  ['POST', '/api/pedidos/3/edicion', false],
  ['POST', '/api/pedidos/comprobar-pin-invitaciones', false],
  ['POST', '/api/pedidos/avisos-alergenos', false],
  ['POST', '/api/usuarios/login', false],
  ['POST', '/api/cocinas/1/probar', false],
  ['POST', '/api/pantalla-cliente/venta', false],
  ['POST', '/api/actualizaciones/comprobar', false],
  ['POST', '/api/facturas/4/imprimir-ticket', false],
  ['POST', '/api/pedidos/3/reimprimir', false],
  ['POST', '/api/caja/movimientos/2/imprimir', false],
])('%s %s waits for the principal: %s', (metodo, ruta, guarda) => {
  expect(esUnGuardado(ruta, metodo)).toBe(guarda);
});

test('giving up ends every waiting write without pretending to know', async () => {
  const cola = crearColaDeEspera();
  // This pause never ends, so each write makes one attempt and then stays waiting until it is
  // given up.
  const sinFin = { cola, esperar: () => new Promise<void>(() => {}) };
  const corte = async () => {
    throw new ErrorApi('Sin conexión', { sinConexion: true });
  };
  // Subscribed before the writes start, so the moment when both are waiting cannot be missed.
  const dosEsperando = new Promise<void>((seguir) => {
    cola.suscribir(() => cola.cuantos() === 2 && seguir());
  });
  const envios = [enviarHastaQueLlegue(corte, sinFin), enviarHastaQueLlegue(corte, sinFin)];
  // The rejections get their handler before they happen; otherwise they could be reported as
  // unhandled.
  const finales = Promise.allSettled(envios);
  await dosEsperando;
  cola.abandonarTodo();
  expect((await finales).map((f) => f.status === 'rejected' && f.reason.message)).toEqual([
    MENSAJE_SIN_SABER,
    MENSAJE_SIN_SABER,
  ]);
  expect(cola.cuantos()).toBe(0);
});

test('a write whose attempt hangs is shown as soon as the cut is known, and is not sent again for it', async () => {
  const cola = crearColaDeEspera();
  const respuestas = [Promise.withResolvers<string>(), Promise.withResolvers<string>()];
  let intentos = 0;
  // Each attempt takes the next open promise, so `intentos` tells how many were really made.
  const enviar = () => enviarHastaQueLlegue(async () => respuestas[intentos++]?.promise, { cola });
  const primero = enviar();
  // A slow attempt alone does not count as waiting; only a known cut or a failed attempt puts it
  // in the queue.
  expect(cola.cuantos()).toBe(0);
  cola.marcarCorte(true);
  // A write begun during a known cut enters the queue at once, which makes two.
  const segundo = enviar();
  expect(cola.cuantos()).toBe(2);

  respuestas[0]?.resolve('guardado');
  // Still two attempts, one for each write: the cut only showed the first as waiting, and its
  // original attempt brought the answer. The first has left the queue by then, so one remains.
  expect([await primero, cola.cuantos(), intentos]).toEqual(['guardado', 1, 2]);
  cola.abandonarTodo();
  await expect(segundo).rejects.toThrow(MENSAJE_SIN_SABER);
});
