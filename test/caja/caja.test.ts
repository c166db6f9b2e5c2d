import { beforeEach, expect, test } from 'vitest';
import type { CierreCaja } from '../../comun/tipos/caja.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { hoyYMD } from '../../server/utils/fechas.ts';
import { abrirEnCadaPrueba, ana, carta, imprenta, local } from '../elenco/escena.ts';
import type { Persona } from '../elenco/restaurante.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

abrirEnCadaPrueba();
beforeEach(() => setConfig(local.db, 'impresora_nombre', 'Tickets'));

/** `cuantas` colas at 2,50 €. */
const colas = async (quien: Persona, cuantas: number): Promise<number> =>
  (await quien.crearPedido({ items: [{ producto_id: carta.cola.id, cantidad: cuantas }] })).id;

const filas = (tabla: string): unknown => local.db.prepare(`SELECT count(*) AS n FROM ${tabla}`).get()?.n;

test('every cent taken is in exactly one close-out, whoever took it and when', async () => {
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  await ana.cobrar(await colas(ana, 4));
  await barra.cobrar(await colas(barra, 1));
  const aMedias = await colas(ana, 8);
  await ana.cobrarParte(aMedias, 'efectivo', { importe: 700 });
  await barra.cobrarParte(aMedias, 'tarjeta', { importe: 300 });

  // The last customers pay while the tills are being closed, most likely in that very second.
  const ultimo = await colas(ana, 2);
  const cierres: CierreCaja[] = await Promise.all([
    ana.cerrarCaja(),
    barra.cerrarCaja(),
    ana.cobrar(ultimo),
    barra.cobrarParte(aMedias, 'efectivo', { importe: 1000 }),
  ]).then(([deAna, deBarra]) => [deAna, deBarra]);
  await ana.cobrar(await colas(ana, 1));
  cierres.push(...(await Promise.all([ana.cerrarCaja(), barra.cerrarCaja()])));

  const cobrado = (caja: string) =>
    cierres
      .filter((cierre) => cierre.caja === caja)
      .reduce((suma, { ventas_total }) => suma + ventas_total, 0);
  expect(cobrado('principal')).toBe(1000 + 700 + 500 + 250);
  expect(cobrado('t1')).toBe(250 + 300 + 1000);
  for (const [primero, segundo] of [
    [0, 2],
    [1, 3],
  ] as const) {
    expect(cierres[segundo]?.desde).toBe(cierres[primero]?.hasta);
  }
});

test.each(['pedidos SET created_at', 'fact_facturas SET emitida_at', 'cierres_caja SET hasta'])(
  'a clock that stands more than an hour before the newest of %s is told with both dates',
  async (columna) => {
    await ana.cobrar(await colas(ana, 1));
    await ana.cerrarCaja();
    await local.todoHecho();
    const adelantar = async (cuanto: string) => {
      local.db.exec(`UPDATE ${columna} = datetime('now', '${cuanto}')`);
      return (await ana.lograr('GET', '/api/caja/reloj')).atrasado;
    };
    expect(await adelantar('+59 minutes')).toBeNull();
    const { reloj, ultimo } = await adelantar('+2 days');
    expect(Date.parse(ultimo) - Date.parse(reloj)).toBeCloseTo(2 * 86_400_000, -4);
  },
);

test('what is taken while the clock stands before the last close-out is in the next one, and dated today', async () => {
  // The date was a day ahead when the till was closed, and has been put right since.
  await ana.cerrarCaja();
  local.db.exec("UPDATE cierres_caja SET hasta = datetime(hasta, '+1 day')");
  const [deUnaVez, porPartes] = [await colas(ana, 4), await colas(ana, 8)];
  await ana.cobrar(deUnaVez);
  const { cobro } = await ana.cobrarParte(porPartes, 'efectivo', { importe: 300 });
  await ana.deshacer(porPartes, cobro?.id);
  await ana.cobrarParte(porPartes, 'efectivo', { importe: 500 });
  await ana.cobrarParte(porPartes, 'tarjeta', { importe: 1500 });
  await ana.meter(200);
  await local.todoHecho();
  expect((await ana.lograr('GET', `/api/facturas/pedido/${deUnaVez}`)).vigente.fecha).toBe(hoyYMD());

  const { arqueo } = await ana.lograr('GET', '/api/caja/informes?secciones=arqueo');
  const { pedidos, pedidos_dia, pedidos_noche } = arqueo.totales;
  expect([pedidos, pedidos_dia + pedidos_noche]).toEqual([2, 2]);
  const hoy = { ventas_efectivo: 1500, ventas_tarjeta: 1500, total_entradas: 200, pedidos_contados: 2 };
  expect(await ana.cerrarCaja()).toMatchObject(hoy);
  const nada = { ventas_total: 0, total_entradas: 0, pedidos_contados: 0 };
  expect(await ana.cerrarCaja()).toMatchObject(nada);
});

test('the expected cash counts what went in and out, but not what drivers hand over', async () => {
  local.db.exec("INSERT INTO repartidores (id, nombre) VALUES (1, 'Moto 1')");
  await ana.cobrar(await colas(ana, 20));
  await ana.meter(700);
  const { id } = await ana.sacar(300);
  await ana.lograr('DELETE', `/api/caja/movimientos/${(await ana.sacar(111)).id}`);
  const entrega = await ana.lograr('POST', '/api/caja/movimientos', {
    tipo: 'entrada',
    importe: 20000,
    repartidor_id: 1,
  });
  expect(entrega).toMatchObject({
    concepto: 'Entrega de efectivo de repartidor',
    repartidor_nombre: 'Moto 1',
  });

  const recuento = { 10000: 1, 2000: 3, 1000: '', 50: 3, 5: 0 };
  const cierre = await ana.cerrarCaja({ efectivo_inicial: 1000, recuento, cambio_billetes: 4000 } as never);
  expect(cierre).toMatchObject({
    ventas_efectivo: 5000,
    total_entradas: 700,
    total_salidas: 300,
    total_entregas: 20000,
    efectivo_esperado: 6400,
    efectivo_contado: 16150,
    descuadre: 9750,
    cambio_apertura: 4150,
    retirado: 12000,
    recuento: { totalBilletes: 16000, totalMonedas: 150 },
  });
  expect(cierre).not.toHaveProperty('informe_json');
  expect((await ana.delete(`/api/caja/movimientos/${id}`)).status).toBe(409);
  const hoy = (await ana.get('/api/caja/cajas')).cuerpo.resumen;
  expect(hoy).toMatchObject([{ fondo: 4150, efectivoEsperado: 4150, entregas: 0, pedidos: 0 }]);

  const [dia] = local.db.sql.all<{ dia: string }>`SELECT date('now', 'localtime') AS dia`;
  const vista = await ana.lograr('GET', `/api/caja/dia?fecha=${dia?.dia}`);
  expect(vista).toMatchObject({
    estado: 'cerrado',
    cierres: [{ id: cierre.id, salidas: [{ importe: 300 }], entregas: [{ importe: 20000 }] }],
    posterior: null,
  });
});

test.each([
  [{ importe: 0 }, 'El importe de la salida debe ser mayor que cero'],
  [{ importe: 1.5 }, 'El importe de la salida debe ser mayor que cero'],
  [{ importe: 'mucho' }, 'El importe de la salida debe ser mayor que cero'],
  [{ importe: 9e15 }, 'El importe de la salida no puede pasar de un millón de euros'],
  [{ importe: 5, tipo: 'regalo' }, 'El tipo de movimiento debe ser «entrada» o «salida»'],
  [{ importe: 5, caja: 't9' }, 'Esa caja no existe'],
  [{ importe: 5, caja: 'todas' }, 'Elige una caja concreta'],
  [{ importe: 5, concepto: ' ' }, 'Indica el concepto de la salida'],
  [{ importe: 5, repartidor_id: 9 }, 'El repartidor elegido no existe'],
  [
    { importe: 5, proveedor_nombre: 'Hielos Sol', nota: 'x'.repeat(301) },
    'La nota admite hasta 300 caracteres',
  ],
  [{ importe: 5, proveedor_id: 9 }, 'Ese proveedor no existe'],
])('the refused movement %j leaves nothing behind', async (datos, error) => {
  expect((await ana.post('/api/caja/movimientos', { concepto: 'Hielo', ...datos })).cuerpo).toEqual({
    error,
  });
  const tablas = ['salidas_caja', 'proveedores', 'caja_motivos', 'cajon_aperturas'];
  expect(tablas.map(filas)).toEqual([0, 0, 0, 0]);
  expect(imprenta.salidas()).toEqual([]);
});

test('a reason typed for the first time needs the supervisor, and then nobody', async () => {
  await ana.lograr('POST', '/api/supervisores/supervisor', { pin: '4321' });
  const pedir = (datos: object, pin?: string) =>
    ana.post(
      '/api/caja/salidas',
      { importe: 100, concepto: 'Hielo', ...datos },
      pin ? { 'X-Pin-Supervisor': pin } : {},
    );
  expect((await pedir({})).cuerpo).toMatchObject({ codigo: 'PIN_REQUERIDO', pin: 'supervisor' });
  expect((await pedir({}, '0000')).cuerpo).toMatchObject({ codigo: 'PIN_INCORRECTO' });
  expect([filas('salidas_caja'), filas('cajon_aperturas'), filas('caja_motivos')]).toEqual([0, 0, 0]);
  expect((await pedir({}, '4321')).status).toBe(201);
  expect((await pedir({ concepto: '  HIELO ' })).status).toBe(201);
  expect((await pedir({ tipo: 'entrada' })).cuerpo).toMatchObject({ codigo: 'PIN_REQUERIDO' });
  expect((await pedir({ concepto: '', proveedor_nombre: 'Hielos Sol' })).cuerpo).toMatchObject({
    concepto: 'Pago a proveedor: Hielos Sol',
  });
  expect((await ana.get('/api/caja/motivos')).cuerpo.motivos).toMatchObject([
    { tipo: 'salida', texto: 'Hielo' },
  ]);
});

test('the drawer opens with a pulse alone, and an opening that fails is on record too', async () => {
  const pulso = Buffer.from('1b700019fa', 'hex');
  const abrir = (datos: object) =>
    ana.post('/api/caja/cajon/abrir', {
      tipo: 'salida',
      motivo: 'Gasolina',
      importe: 850,
      quien: 'Ana',
      ...datos,
    });
  expect((await abrir({ motivo: ' ' })).cuerpo.error).toContain('motivo');
  expect((await abrir({ quien: '' })).cuerpo.error).toContain('quién');
  expect(imprenta.salidas()).toEqual([]);

  expect((await abrir({})).cuerpo).toMatchObject({
    abierto: true,
    movimiento: { origen: 'cajon', concepto: 'Gasolina', importe: 850 },
  });
  expect(imprenta.salidas('Tickets').map(({ bytes }) => bytes)).toEqual([pulso]);
  const { movimiento } = (await abrir({})).cuerpo;
  expect((await ana.delete(`/api/caja/movimientos/${movimiento.id}`)).status).toBe(409);

  imprenta.impresoras([{ nombre: 'Tickets', conectada: false }]);
  expect(await ana.sacar(100)).toMatchObject({ importe: 100, cajon: { abierto: false } });
  const sinCambio = (await abrir({ tipo: 'sin_movimiento', motivo: 'Dar cambio' })).cuerpo;
  expect(sinCambio).toMatchObject({ abierto: false, movimiento: null, apertura: { importe: 0, abierto: 0 } });
  const { aperturas } = await ana.lograr('GET', '/api/caja/movimientos');
  expect(aperturas.map(({ origen, abierto }: Record<string, unknown>) => [origen, abierto])).toEqual([
    ['manual', 1],
    ['manual', 1],
    ['movimiento', 0],
    ['manual', 0],
  ]);
  await ana.cobrar(await colas(ana, 1));
  for (const dias of ['', '&desde=2020-01-01&hasta=2099-12-31']) {
    expect(await ana.lograr('GET', `/api/caja/movimientos?tipo=apertura&limite=1${dias}`)).toMatchObject({
      aperturas: [aperturas[0]],
      faltan: 4,
    });
  }
});

test('a day without a close-out shows its own money: each part of a bill on the day it was paid', async () => {
  const id = await colas(ana, 10);
  await ana.cobrarParte(id, 'efectivo', { importe: 1000 });
  local.db.exec("UPDATE cobros_pedido SET created_at = '2020-01-10 20:00:00'");
  await ana.cobrarParte(id, 'tarjeta', { importe: 1500 });
  const dia = (fecha: string) => ana.lograr('GET', `/api/caja/dia?fecha=${fecha}`);
  const { estado, esHoy, resumen } = await dia('2020-01-10');
  expect([estado, esHoy, resumen]).toEqual([
    'sin_cierre',
    false,
    { pedidosContados: 0, ventasEfectivo: 1000, ventasTarjeta: 0, ventasTotal: 1000 },
  ]);
  expect((await ana.get('/api/caja/pendiente')).cuerpo.resumen).toEqual({
    pedidosContados: 1,
    ventasEfectivo: 0,
    ventasTarjeta: 1500,
    ventasTotal: 1500,
  });
  const sinPagar = await colas(ana, 2);
  await ana.cobrarParte(sinPagar, 'tarjeta', { importe: 100 });
  expect((await ana.get('/api/caja/pagos-pendientes')).cuerpo).toMatchObject({
    total: 400,
    pedidos: [{ id: sinPagar, pendiente: 400 }],
  });
  for (const fecha of ['', 'hoy', '2026-02-30']) {
    expect((await ana.get(`/api/caja/dia?fecha=${fecha}`)).status).toBe(400);
  }
});

test('every screen hears of a movement, and it prints with its supplier', async () => {
  const pantalla = await local.pantalla();
  const { id } = await ana.lograr('POST', '/api/caja/movimientos', {
    importe: 4500,
    proveedor_nombre: 'Hielos Sol',
  });
  await ana.lograr('POST', `/api/caja/movimientos/${id}/imprimir`);
  expect(imprenta.salidas('Tickets').at(-1)?.texto).toContain('Proveedor: Hielos Sol');
  await ana.lograr('DELETE', `/api/caja/movimientos/${id}`);
  await ana.lograr('PUT', '/api/equipos/principal', { caja_propia: true });
  await pantalla.espera('equipos:cambio');
  expect(
    pantalla.eventos.map(({ nombre, datos }) => [nombre, datos.accion ?? datos.ambito]).slice(0, 4),
  ).toEqual([
    ['caja:salida', 'creada'],
    ['caja:movimiento', 'creado'],
    ['datos:cambio', 'proveedores'],
    ['caja:movimiento', 'cajon'],
  ]);
});

test('two devices that close the period that both counted make one close-out', async () => {
  await ana.cobrar(await colas(ana, 2));
  const { desde } = await ana.lograr('GET', '/api/caja/pendiente');
  const respuestas = await Promise.all(
    [ana, local.persona('Luis')].map((quien) =>
      quien.post('/api/caja/cerrar', { efectivo_contado: 500, desde }),
    ),
  );
  expect(respuestas.map(({ status }) => status).sort()).toEqual([201, 409]);
  expect(await ana.lograr('GET', '/api/caja')).toMatchObject([{ ventas_total: 500, descuadre: 0 }]);
});

test('an empty or broken count closes nothing', async () => {
  for (const [datos, error] of [
    [{ efectivo_contado: '' }, 'Indica el efectivo contado (en céntimos)'],
    [{ efectivo_contado: 10.5 }, 'Indica el efectivo contado (en céntimos)'],
    [{ efectivo_contado: [] }, 'Indica el efectivo contado (en céntimos)'],
    [{ recuento: { 300: 1 } }, 'No se reconoce el billete o la moneda «300»'],
    [
      { recuento: { 500: 1 }, cambio_billetes: 501 },
      'El cambio en billetes no puede ser mayor que los billetes contados',
    ],
    [{ caja: 'todas' }, 'Elige una caja concreta para cerrar'],
  ] as const) {
    expect((await ana.post('/api/caja/cerrar', datos)).cuerpo).toEqual({ error });
  }
  expect(filas('cierres_caja')).toBe(0);
});

test('what a power cut left without an answer is answered alike when it is asked again', async () => {
  const pedirDosVeces = async (metodo: string, ruta: string, cuerpo?: object) => {
    const { primera, repetida } = await local.pedirDosVeces(ana, metodo, ruta, cuerpo);
    expect(repetida, ruta).toMatchObject({
      ...primera,
      ...('cajon' in primera ? { cajon: { abierto: false } } : {}),
    });
    return primera;
  };
  const { id } = await pedirDosVeces('POST', '/api/caja/movimientos', { importe: 100, concepto: 'Hielo' });
  await pedirDosVeces('DELETE', `/api/caja/movimientos/${id}`);
  await pedirDosVeces('DELETE', '/api/caja/motivos/1');
  await pedirDosVeces('POST', '/api/caja/cajon/abrir', {
    tipo: 'entrada',
    motivo: 'Cambio',
    importe: 500,
    quien: 'Ana',
  });
  await pedirDosVeces('POST', `/api/pedidos/${await colas(ana, 2)}/cobros`, {
    importe: 100,
    metodo: 'efectivo',
  });
  const pedido = await pedirDosVeces('POST', '/api/pedidos', {
    tipo: 'recogida',
    items: [{ producto_id: carta.agua.id }],
  });
  await pedirDosVeces('PATCH', `/api/pedidos/${pedido.id}/items/${pedido.items[0].id}`, { cantidad: 3 });
  await pedirDosVeces('POST', `/api/pedidos/${pedido.id}/anadir`, {
    items: [{ producto_id: carta.agua.id }],
  });
  await pedirDosVeces('POST', `/api/pedidos/${pedido.id}/marcar-pagado`);
  await pedirDosVeces('POST', '/api/caja/cerrar', { efectivo_contado: 600 });
  await pedirDosVeces('PUT', '/api/equipos/principal', { caja_propia: true });
  const borrado = await local.pedirDosVeces(ana, 'DELETE', `/api/pedidos/${await colas(ana, 1)}`);
  expect(borrado).toEqual({ primera: '', repetida: '' });
  expect(['salidas_caja', 'caja_motivos', 'cobros_pedido', 'cierres_caja'].map(filas)).toEqual([1, 1, 1, 1]);
});
