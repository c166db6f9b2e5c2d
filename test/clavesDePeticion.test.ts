/*
 * Checks that a request repeated under the same Idempotency-Key does its work once and gets the
 * first answer back. Small handlers mounted behind the real chain count their runs in veces, so a
 * test reads the counter before its calls and compares afterwards. Two tests also write to the
 * idempotencia table directly, to set up an interrupted request and old rows.
 */
import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import { crearRouter } from '../server/compartidos.ts';
import { transaccion } from '../server/db/sqlite.ts';
import { limpiarIdempotencia, VIGENCIA_MS } from '../server/middleware/idempotencia.ts';
import { fallo } from '../server/utils/fallo.ts';
import { abrirEnCadaPrueba, ana, local } from './elenco/escena.ts';

/**
 * Shared by the tests and not set back between them, so expectations are relative to antes.
 */
let veces = 0;
/**
 * Has no value until /lenta is running; calling it earlier would throw.
 */
let soltar: () => void;

abrirEnCadaPrueba();
/** Routes of our own behind the real chain, moved to just before its error step. */
beforeEach(() => {
  const { app, db } = local.servidor;
  const router = crearRouter();
  router.post('/cobro', (_req, res) => {
    const n = transaccion(db, () => ++veces);
    res.status(201).json({ n });
  });
  router.post('/lenta', async (_req, res) => {
    await new Promise<void>((listo) => {
      soltar = listo;
    });
    res.json({ n: ++veces });
  });
  router.delete('/cobro', (_req, res) => {
    veces++;
    res.status(204).end();
  });
  router.post('/rechazo', (req, res) => {
    veces++;
    // Commits before the PIN check, so the refusal follows finished work and still must not be
    // kept as the answer.
    transaccion(db, () => veces);
    if (!req.get('X-Pin-Supervisor')) throw fallo('Falta el PIN', 403, 'PIN_REQUERIDO');
    res.json({ n: veces });
  });
  router.post('/tropiezo', (_req, res) => {
    res.status(201);
    transaccion(db, () => ({ n: ++veces }));
    throw new Error('after the commit');
  });
  app.use('/api/prueba', router);
  // The router just mounted is the last layer, behind the error step. Moving it one place forward
  // lets that step catch what these handlers throw.
  const ultima = app.router.stack.pop();
  if (ultima) app.router.stack.splice(-1, 0, ultima);
});

const conClave = (clave = randomUUID() as string) => ({ 'Idempotency-Key': clave });

test('a save sent twice with its key is done once; a refusal is not remembered', async () => {
  const clave = conClave();
  const antes = veces;
  const primera = await ana.post('/api/prueba/cobro', {}, clave);
  const segunda = await ana.post('/api/prueba/cobro', {}, clave);
  expect([primera.status, segunda.status, segunda.cuerpo]).toEqual([201, 201, primera.cuerpo]);
  expect(segunda.cabeceras.get('Idempotent-Replay')).toBe('true');
  // The same key with another method is separate work: one run for the POST and one for the
  // repeated DELETE make antes + 2.
  expect((await ana.delete('/api/prueba/cobro', undefined, clave)).status).toBe(204);
  expect((await ana.delete('/api/prueba/cobro', undefined, clave)).status).toBe(204);
  expect(veces).toBe(antes + 2);

  expect((await ana.post('/api/prueba/rechazo', {}, clave)).status).toBe(403);
  expect((await ana.post('/api/prueba/rechazo', {}, { ...clave, 'X-Pin-Supervisor': '1234' })).status).toBe(
    200,
  );
  expect((await ana.post('/api/prueba/cobro', {}, conClave('x'.repeat(121)))).cuerpo.codigo).toBe(
    'CLAVE_INVALIDA',
  );
});

test('a repetition during the work is told to wait, and the work runs once', async () => {
  const clave = conClave();
  const antes = veces;
  const primera = ana.post('/api/prueba/lenta', {}, clave);
  await expect
    .poll(async () => (await ana.post('/api/prueba/lenta', {}, clave)).cuerpo.codigo)
    .toBe('EN_CURSO');
  soltar();
  expect((await primera).cuerpo).toEqual({ n: antes + 1 });
  expect((await ana.post('/api/prueba/lenta', {}, clave)).cuerpo).toEqual({ n: antes + 1 });
});

test('work committed before a crash is answered again from its result', async () => {
  const clave = conClave();
  await ana.post('/api/prueba/cobro', {}, clave);
  // What a crash between the commit and the answer leaves behind.
  local.db.sql
    .run`UPDATE idempotencia SET estado = 0, cuerpo = '7' WHERE clave = ${clave['Idempotency-Key']}`;
  const antes = veces;
  // The handler answers { n }, never a bare 7, so this body can only come from the stored row.
  expect((await ana.post('/api/prueba/cobro', {}, clave)).cuerpo).toBe(7);
  expect(veces).toBe(antes);
});

test('a failure after the commit does not make the retry do the work again', async () => {
  const clave = conClave();
  const antes = veces;
  expect((await ana.post('/api/prueba/tropiezo', {}, clave)).status).toBe(500);
  const { status, cuerpo } = await ana.post('/api/prueba/tropiezo', {}, clave);
  // No body was sent the first time: this one is what transaccion returned, under the status set
  // before the throw.
  expect([status, cuerpo]).toEqual([201, { n: antes + 1 }]);
});

test('old answers go after a day', () => {
  const ahora = Date.now();
  local.db.exec('DELETE FROM idempotencia');
  // A row exactly VIGENCIA_MS old stays and one a millisecond older goes, hence 1.
  for (const edad of [VIGENCIA_MS, VIGENCIA_MS + 1]) {
    local.db.sql.run`INSERT INTO idempotencia VALUES (${`c${edad}`}, '/x', 200, '{}', ${ahora - edad})`;
  }
  expect(limpiarIdempotencia(local.db, ahora)).toBe(1);
});
