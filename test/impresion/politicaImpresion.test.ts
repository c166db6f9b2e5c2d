/*
 * Exercises the printing rules that each order type has, first through the settings API and then
 * by calling `getPolitica` on the stored configuration. The API half reads the rules, changes one
 * type, and sends requests with one bad field to see that they are refused whole. The other half
 * writes configuration keys directly, which lets in values that the API would reject, and checks
 * what they are read as. The last block covers the list of printers and the test print.
 */
import { expect, test } from 'vitest';
import type { ImpresionPedidos, ReglaImpresion } from '../../comun/tipos/impresion.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { getPolitica } from '../../server/services/impresion/politicaImpresion.ts';
import { abrirEnCadaPrueba, ana, imprenta, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();

const leer = (): Promise<ImpresionPedidos> => ana.lograr('GET', '/api/impresion-pedidos');
/**
 * The cast hides an undefined: a type that is not in the list shows up only when the matcher gets
 * no object.
 */
const regla = async (tipo: string) => (await leer()).tipos.find(({ id }) => id === tipo) as ReglaImpresion;

test('each order type keeps its own rule, and the defaults bring it back', async () => {
  const { tipos, cocinas, defectos, copias_max } = await leer();
  expect(tipos.map(({ id, nombre }) => [id, nombre])).toEqual([
    ['mesa', 'Local'],
    ['delivery', 'Domicilio'],
    ['recogida', 'Recogida'],
  ]);
  expect(cocinas[0]).toEqual({ id: 1, nombre: 'Cocina 1', impresora: '' });
  expect(copias_max).toBe(5);
  // A new restaurant prints only tickets, until it switches its kitchens on.
  const deFabrica = { ...defectos, cocina1_cuando: 'no', cocina2_cuando: 'no' };
  expect(tipos[0]).toEqual({ id: 'mesa', nombre: 'Local', ...deFabrica });

  // Input is normalised on the way in: the text '2' comes back as the number 2 and ' Moto ' loses
  // its spaces. Fields that are not sent keep their values.
  const cambios = { ticket_cuando: 'reparto', ticket_copias: '2', impresora: ' Moto ' };
  expect(await ana.lograr('PUT', '/api/impresion-pedidos/delivery', cambios)).toEqual({
    id: 'delivery',
    ...deFabrica,
    ticket_cuando: 'reparto',
    ticket_copias: 2,
    impresora: 'Moto',
  });
  expect(await regla('mesa')).toMatchObject(deFabrica);
  // The defaults are sent back as an ordinary body. The answer must equal `defectos`, not
  // `deFabrica`, so the 'no' of both kitchens is overwritten too.
  expect(await ana.lograr('PUT', '/api/impresion-pedidos/delivery', defectos)).toEqual({
    id: 'delivery',
    ...defectos,
  });
});

test('one wrong field stores nothing of the request', async () => {
  const MOMENTO =
    '«Cuándo imprimir» debe ser: al entrar, al preparar, al sacarlo a repartir (solo domicilio), solo a mano';
  const COPIAS = 'Las copias deben ser un número entre 1 y 5';
  // 'no' is a valid moment for a kitchen but not for the ticket, hence the two messages.
  // `cocinas_cuales` is still read from old settings, yet cannot be written here. `constructor`
  // exists on any plain object, so a careless lookup of known fields would accept it.
  const casos: [campo: string, valor: unknown, error: string][] = [
    ['ticket_cuando', 'no', MOMENTO],
    ['cocina1_cuando', 'luego', `${MOMENTO} o no imprimir`],
    ['cocina2_cuando', 'reparto', '«Al pasar a En reparto» solo existe en los pedidos a domicilio'],
    ['ticket_pagados', true, 'La opción ticket_pagados debe ser sí o no'],
    ['ticket_copias', 6, COPIAS],
    ['cocinas_copias', 'dos', COPIAS],
    ['qr', 'azul', '«QR de pago» debe ser: como en Ajustes personales, con QR o sin QR'],
    ['impresora', 'x'.repeat(201), 'El nombre de la impresora no es válido'],
    ['cocinas_cuales', '1', 'Opción desconocida: cocinas_cuales'],
    ['constructor', 'si', 'Opción desconocida: constructor'],
  ];
  for (const [campo, valor, error] of casos) {
    // A valid `ticket: 'no'` travels first with each bad field. If fields were stored as they were
    // checked, the rule read after the loop would say 'no'.
    const respuesta = await ana.put('/api/impresion-pedidos/mesa', { ticket: 'no', [campo]: valor });
    expect(respuesta, campo).toMatchObject({ status: 400, cuerpo: { error } });
  }
  expect(await regla('mesa')).toMatchObject({ ticket: 'si' });
  expect((await ana.put('/api/impresion-pedidos/kiosko', {})).status).toBe(400);
});

test('odd values count as the default, and older settings still hold until newer ones come', () => {
  const poner = (valores: Record<string, string>) => {
    for (const [campo, valor] of Object.entries(valores)) setConfig(local.db, `impresion_${campo}`, valor);
  };
  poner({ mesa_ticket_cuando: 'cuandoquieras', mesa_ticket_copias: '99', mesa_cocina1_cuando: 'reparto' });
  // An unknown order type is read as 'mesa'. The 99 copies come down to 5, and 'reparto', which
  // exists only for deliveries, becomes 'entrar'.
  expect(getPolitica(local.db, 'otra cosa')).toMatchObject({
    tipo: 'mesa',
    ticketCuando: 'entrar',
    ticketCopias: 5,
    cocinasCuando: { 1: 'entrar', 2: 'no' },
  });
  // The empty strings clear the kitchens' own moments, so the older keys apply: `recogida_cuando`
  // sets the moment, and '1; 7' picks kitchen 1, leaving kitchen 2 on 'no'.
  poner({
    recogida_cuando: 'preparar',
    recogida_cocinas_cuales: '1; 7',
    recogida_cocina1_cuando: '',
    recogida_cocina2_cuando: '',
  });
  const politica = () => getPolitica(local.db, 'recogida');
  expect(politica()).toMatchObject({ ticketCuando: 'preparar', cocinasCuando: { 1: 'preparar', 2: 'no' } });
  // The older switch turns off kitchen 1, which has no moment of its own; kitchen 2 now has one,
  // and it wins.
  poner({ recogida_cocinas: 'no', recogida_cocina2_cuando: 'entrar' });
  expect(politica().cocinasCuando).toEqual({ 1: 'no', 2: 'entrar' });
});

test('the settings list this PC’s printers and test one of them', async () => {
  imprenta.impresoras(['Tickets', { nombre: 'Horno', conectada: false, estado: 'Sin papel' }]);
  expect(await ana.lograr('GET', '/api/impresora/listar')).toEqual([
    { nombre: 'Tickets', porDefecto: false, conectada: true, estado: 'Normal' },
    { nombre: 'Horno', porDefecto: false, conectada: false, estado: 'Sin papel' },
  ]);
  // A missing name is a bad request, a name in other case is not found, and a known printer that
  // is disconnected is a conflict.
  const casos: [nombre: string | undefined, status: number][] = [
    ['Tickets', 200],
    [undefined, 400],
    ['tickets', 404],
    ['Horno', 409],
  ];
  for (const [nombre, status] of casos) {
    expect((await ana.post('/api/impresora/probar', { nombre })).status, nombre).toBe(status);
  }
  // Of the four attempts just the first left paper; the array match also checks the length.
  expect(imprenta.salidas().map(({ renglones }) => renglones[0])).toMatchObject([
    { texto: 'PRUEBA DE CONEXION', centrado: true, negrita: true },
  ]);
  expect((await ana.lograr('GET', '/api/impresora/plantilla-ruta')).ruta).toMatch(/ticket-plantilla\.txt$/);
});
