/*
 * Checks the pairing form at two levels. The table gives `resumenComprobacion` sets of answers and
 * matches the sentence it makes of them. The second test drives the whole form over a fake
 * network, including answers that arrive after the code has changed. Both build their data with
 * the same small helpers.
 */
import { expect, test } from 'vitest';
import type { ComprobacionCodigo, PrincipalEnRed } from '../../../../comun/tipos/puente.ts';
import { resumenComprobacion } from './altaTerminalEnRed.ts';
import { crearFormularioDeAlta, destinoDelAlta } from './formularioDeAlta.ts';

const pc = (ip: string, nombre = ''): PrincipalEnRed => ({
  ip,
  nombre,
  puerto: 4000,
  id: '',
  version: '',
  eq: '',
});
/**
 * The text 'técnico' shows where the wording came from: it may surface only for a code that has no
 * explanation of its own.
 */
const no = (codigo: string, local?: string): ComprobacionCodigo => ({
  ok: false,
  codigo,
  error: 'técnico',
  local,
});
/**
 * The table expects 09:05 UTC to be shown as 10:05, one hour ahead.
 */
const si = (mas = {}): ComprobacionCodigo => ({
  ok: true,
  valido: true,
  expira: '2026-11-27T09:05:00Z',
  terminales: null,
  local: 'Bar',
  ...mas,
});

test.each([
  [
    /«Bar» \(10\.0\.0\.1\) está conectado\. Caduca el 27\/11\/2026 10:05\.$/,
    [no('CODIGO_INVALIDO'), si(), null],
  ],
  [/sin gastar otro código\.$/, [si({ reintento: true })]],
  [/^Buscando/, [no('CODIGO_USADO'), null]],
  [/en ninguno de los PC/, [no('CODIGO_INVALIDO'), no('CODIGO_INVALIDO')]],
  [/ha caducado/, [no('CODIGO_INVALIDO'), no('SIN_MASTER', 'Bar'), no('CODIGO_CADUCADO')]],
  [
    /^El PC principal «Bar» \(10\.0\.0\.1\) no tiene conexión/,
    [no('CODIGO_INVALIDO'), no('SIN_MASTER', 'Bar')],
  ],
  [/^El PC principal en 10\.0\.0\.1 tiene una versión/, [no('SIN_PRINCIPAL'), no('PRINCIPAL_ANTIGUO')]],
  [/^técnico$/, [no('DEMASIADOS_INTENTOS')]],
])('the answers of several principals are summed up as %s', (mensaje, respuestas) => {
  const filas = respuestas.map((r, n) => ({ principal: pc(`10.0.0.${n}`), r }));
  expect(resumenComprobacion(filas).mensaje).toMatch(mensaje);
});

test('the principal that knows the code is chosen, and an answer about another code never counts', async () => {
  let retener: Promise<void> | undefined;
  const preguntado = Promise.withResolvers<void>();
  const formulario = crearFormularioDeAlta({
    buscarPrincipales: async () => ({
      principales: [pc('10.0.0.1', 'Vecino'), pc('10.0.0.2', 'Bar')],
      ignorados: 0,
    }),
    async comprobarCodigoTerminal({ ip, codigo }) {
      if (retener) preguntado.resolve();
      await retener;
      // Only the exact eight characters are accepted, so the form has to clean 'k7m2-qx9a y más'
      // before it asks.
      return ip !== '10.0.0.1' && codigo === 'K7M2QX9A' ? si() : no('CODIGO_INVALIDO');
    },
  });
  const destino = () => destinoDelAlta(formulario.almacen.leer())?.ip;
  await formulario.escribirCodigo('k7m2-qx9a y más');
  expect(destino()).toBe('10.0.0.2');

  formulario.poner({ aMano: true, direccion: { ip: '10.0.0.3', puerto: '99999' } });
  await formulario.comprobarEnIpManual();
  expect([destino(), formulario.almacen.leer().error]).toEqual([
    undefined,
    expect.stringContaining('puerto'),
  ]);
  formulario.poner({ direccion: { ip: ' 10.0.0.3', puerto: '4000' } });
  await formulario.comprobarEnIpManual();
  expect(destino()).toBe('10.0.0.3');

  const tarde = Promise.withResolvers<void>();
  retener = tarde.promise;
  const busqueda = formulario.buscarYComprobar();
  // Waits until a question is really under way. Only then is the code shortened and the answers
  // let go, so they arrive for a code that no longer stands and must leave no rows and no choice.
  await preguntado.promise;
  const aMano = formulario.comprobarEnIpManual();
  await formulario.escribirCodigo('K7M2QX9');
  tarde.resolve();
  await Promise.all([busqueda, aMano]);
  expect(formulario.almacen.leer()).toMatchObject({ filas: [], filaAMano: null, elegido: undefined });
});
