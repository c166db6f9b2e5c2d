/*
 * Runs orders, payments, invoices, till movements and clock-ins through the local server or
 * straight into its database, then checks what the web feeds hand to an outside reader. A reader
 * asks for one kind of record after a cursor and gets each record with a seq; a record that
 * changes or is voided comes again under a later one. Amounts are whole cents in the database and
 * in the calls made by `ana`, and euros in the feeds. The last test plays a whole reader against
 * the database, across a restart and a restore.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { PRODUCTO_TELEFONO } from '../../comun/filasDeSistema.ts';
import { opcion } from '../elenco/carta.ts';
import { abrirEnCadaPrueba, ana, carta, contarColas, local, reabrir, servirMesa } from '../elenco/escena.ts';
import { EMPRESA, hacer, numero, venta } from '../elenco/facturacion.ts';
import { crearWeb, permitirGestion } from '../terceros/gestion.ts';

// The order matters: the hook registered here has to open the place before the next one permits
// the link on `local`.
abrirEnCadaPrueba();
beforeEach(() => permitirGestion(local));

/**
 * Passed as a function, so `local` is looked up when it is called and not while the module loads,
 * before a test has opened anything.
 */
const web = crearWeb(() => local);
const INSTANTE = expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/);
const SEQ = expect.any(Number);

/**
 * The recursion starts from a row of its own, so `fichar(3)` inserts three rows but `fichar(0)`
 * would still insert one. Every row draws its own random id, which lets a test call this more than
 * once.
 */
const fichar = (cuantos: number) =>
  local.db.sql.run`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${cuantos})
    INSERT INTO fichajes (id, usuario_id, usuario_nombre, tipo, fecha_hora)
    SELECT 'FCH-' || hex(randomblob(6)), 1, 'Eva', 'entrada', '2026-11-24T08:00:00Z' FROM n`;

test('a sale travels with its payments and what was chosen, and without its customer', async () => {
  const { hamburguesa, menu, cola } = carta;
  // The order note holds a name and a phone number that must stay behind. The full `toEqual` below
  // proves it, since a field nobody listed would make it fail; `toMatchObject` would let it
  // through.
  const { id } = await ana.crearPedido({
    mesa_numero: 't3',
    notas: 'Para Marisa, 600111222',
    items: [
      { producto_id: hamburguesa.id, cantidad: 2, notas: 'sin cebolla, bien tostada' },
      {
        producto_id: menu.id,
        selecciones: [opcion(menu, 'Plato', 'Ensalada'), opcion(menu, 'Bebida', 'Cola')],
      },
    ],
  });
  // 1000 cents are part of the 29.5 euros owed, so the sale stays out of the feed until `cobrar`
  // settles the rest. That leaves payments of 10 by card and 19.5 in cash, and the sale as a whole
  // is told as cash.
  await ana.cobrarParte(id, 'tarjeta', { importe: 1000 });
  expect(await web.items('ventas')).toEqual([]);
  await ana.cobrar(id);

  const donde = { fecha_hora: INSTANTE, equipo: 'PC principal', caja: 'PC principal' };
  const ids = { grupo_id: expect.stringMatching(/^g\d+$/), opcion_id: expect.stringMatching(/^o\d+$/) };
  const [vendida] = await web.items('ventas');
  // The total is 2 × 8.5 + 12.5 = 29.5, so the 0.5 supplement of the drink is already inside the
  // menu's price and must not be added again. The note «sin cebolla, bien tostada» is split: the
  // ingredient left out becomes an id under `sin`, and only the remainder stays as `nota`.
  expect(vendida).toEqual({
    id: `T-${id}`,
    ...donde,
    canal: 'sala',
    total: 29.5,
    forma_pago: 'efectivo',
    ticket_numero: '1',
    factura_numero: numero(1),
    origen: 'tpv',
    servicio: 'sala',
    mesa: expect.stringMatching(/^t3$/i),
    zona: 'terraza',
    cobros: [
      { metodo: 'tarjeta', importe: 10, ...donde },
      { metodo: 'efectivo', importe: 19.5, ...donde },
    ],
    estado: 'cobrada',
    lineas: [
      {
        producto_id: `p${hamburguesa.id}`,
        producto: 'Hamburguesa',
        familia: 'Hamburguesas',
        cantidad: 2,
        precio_unitario: 8.5,
        importe: 17,
        sin: [expect.stringMatching(/^i\d+$/)],
        nota: 'bien tostada',
      },
      {
        producto_id: `p${menu.id}`,
        producto: 'Menú del día',
        familia: 'Menús',
        cantidad: 1,
        precio_unitario: 12.5,
        importe: 12.5,
        opciones: [
          { ...ids, texto: 'Ensalada', suplemento: 0 },
          { ...ids, texto: 'Cola', suplemento: 0.5, producto_id: `p${cola.id}` },
        ],
      },
    ],
    seq: SEQ,
  });

  // Writing the same value back must not give the sale a new seq, or readers would fetch it again
  // for nothing. A real change must: 150 cents come out after the old cursor as 1.5.
  local.db.sql.run`UPDATE pedidos SET propina = propina`;
  expect(await web.items('ventas', vendida.seq)).toEqual([]);
  local.db.sql.run`UPDATE pedidos SET propina = 150`;
  expect(await web.items('ventas', vendida.seq)).toMatchObject([{ propina: 1.5 }]);

  // A deleted sale stays in its feed as `anulada` with its lines intact, so a reader that already
  // holds it can correct its copy. The deletion also appears in the feed of voids, tied to the
  // sale by `venta_id`.
  await ana.borrarPedido(id);
  expect(await web.items('ventas')).toMatchObject([{ estado: 'anulada', lineas: vendida.lineas }]);
  expect(await web.items('anulaciones')).toMatchObject([
    { id: 'A-1', venta_id: `T-${id}`, importe: 29.5, cobrada: true },
  ]);
});

test('a phone order travels with its driver, its waiter and its extras; a logged action unless it is told already', async () => {
  const { db } = local;
  const { id } = await ana.crearPedido({
    items: [{ producto_id: carta.hamburguesa.id }, { producto_id: carta.cola.id }],
  });
  // These updates have no WHERE because the order made above is the only one here. Both lines get
  // the same note, and with `detalle_json` empty the extras can only come from its text: a double
  // extra at 2.40 goes out as 2 units of 1.2.
  db.exec(`INSERT INTO repartidores (id, nombre) VALUES (7, 'Rafa');
    INSERT INTO camareros (id, nombre) VALUES (7, 'Carla');
    UPDATE pedidos SET origen = 'retell', tipo = 'delivery', repartidor_id = 7, camarero_id = 7,
      hora_salida = '2026-11-24 20:00:00', estado_pago = 'pagado';
    UPDATE items_pedido SET notas = 'doble extra bacón +2,40 €, muy hecha', detalle_json = NULL;
    INSERT INTO registro_acciones (accion, pedido_id)
      VALUES ('DELETE /api/pedidos/${id}/items/9', ${id}), ('POST /api/pedidos/${id}/deshacer', ${id})`);
  // Under this product name the note is kept whole instead of being split into extras, as the
  // second line expected below shows.
  db.sql.run`UPDATE productos SET nombre = ${PRODUCTO_TELEFONO} WHERE id = ${carta.cola.id}`;

  const [vendida] = await web.items('ventas');
  expect(vendida).toMatchObject({
    ...{ canal: 'telefono', origen: 'telefono', servicio: 'domicilio', camarero: 'Carla' },
    repartidor: { nombre: 'Rafa', salida: '2026-11-24T20:00:00Z' },
    lineas: [
      { extras: [{ precio: 1.2, cantidad: 2 }], nota: 'muy hecha' },
      { producto: 'Pedido telefónico', nota: 'doble extra bacón +2,40 €, muy hecha' },
    ],
  });
  // Two actions were logged but one comes out: the removal of a line is skipped, and the undo,
  // second in the log, gives X-2. The array match also checks the length, so a stray X-1 would
  // fail here.
  expect(await web.items('anulaciones')).toMatchObject([{ id: 'X-2', venta_id: `T-${id}`, cobrada: true }]);
});

test('a rescued void goes again as nothing, unless it had never been read', async () => {
  const { id } = await servirMesa();
  // Reads the order afresh on each call, because the first line may be another one after a void
  // and a rescue.
  const quitar = async () =>
    ana.lograr('DELETE', `/api/pedidos/${id}/items/${(await ana.pedido(id)).items[0]?.id}`);
  const rescatar = () => {
    const anulado = local.db.sql.get`SELECT anulado_id FROM anulaciones_registro WHERE rescatada_at IS NULL`;
    return ana.lograr('POST', `/api/pedidos/${id}/items-anulados/${anulado?.anulado_id}/rescatar`);
  };
  // The first void is read before its rescue, so V-1 has to come again with amount 0 and
  // `eliminada` for the reader to take it back. The second is voided and rescued between two
  // reads, so no reader ever knew of it and it must not appear.
  await quitar();
  expect(await web.items('anulaciones')).toMatchObject([
    { id: 'V-1', tipo: 'linea', producto: 'Cola', cantidad: 2, importe: 5, cobrada: false, eliminada: false },
  ]);
  await rescatar();
  await quitar();
  await rescatar();
  expect(await web.items('anulaciones')).toMatchObject([{ id: 'V-1', importe: 0, eliminada: true }]);
});

test('what a cancelled order was worth counts once, deleted or not', async () => {
  const { id } = await servirMesa();
  const importes = async () =>
    (await web.items('anulaciones')).map((uno: { id: string; importe: number }) => [uno.id, uno.importe]);
  // Cancelling voids the lines one by one, 5 + 17 = 22. Deleting the order afterwards adds A-1 at
  // 0; with the order's worth on it, a reader adding up the voids would get 44.
  await ana.ponerEstado(id, 'cancelado');
  const lineas = [
    ['V-1', 5],
    ['V-2', 17],
  ];
  expect(await importes()).toEqual(lineas);
  await ana.borrarPedido(id);
  expect(await importes()).toEqual([...lineas, ['A-1', 0]]);
});

test('invoices older than the link travel once it is on, each with its PDF by id', async () => {
  // The link is switched off while both invoices are made, so they can only travel if switching it
  // on picks up what was already there.
  await ana.lograr('PUT', '/api/gestion-ajustes', { activo: false });
  await hacer('completa', await venta(), { cliente: EMPRESA });
  await permitirGestion(local);

  const [antigua, completa] = await web.items('facturas');
  // The full invoice replaces the simplified one from the sale, and each names the other's number.
  // The sale must then point to the replacement, as checked further down.
  expect(antigua).toMatchObject({ id: 'P-1', anulada: true, sustituida_por: completa.numero });
  expect(antigua).not.toHaveProperty('cliente');
  expect(completa).toMatchObject({ tipo: 'completa', total: 8.5, rectifica_numero: antigua.numero });
  expect(completa.cliente).toEqual({
    nif: 'B12345674',
    nombre: EMPRESA.razon_social,
    direccion: 'Calle Mayor 1',
    cp: '42001',
    municipio: 'Soria',
    pais: 'ES',
  });
  expect(await web.items('ventas')).toMatchObject([{ factura_numero: completa.numero }]);

  expect((await web.pedir('GET', 'facturas/P-2/pdf')).cuerpo).toMatch(/^%PDF/);
  // A number nobody has, the wrong letter case, a letter whose table has no such row and plain
  // nonsense all get the same error code.
  for (const id of ['P-3', 'p-2', 'F-1', 'Q-1', 'loquesea'])
    expect((await web.pedir('GET', `facturas/${id}/pdf`)).cuerpo.error.code).toBe('FACTURA_NO_ENCONTRADA');
});

test("the tax agency's and the provider's invoices travel under their own letters", async () => {
  const { id } = await servirMesa();
  local.db.sql
    .run`INSERT INTO verifactu_registros (pedido_id, serie, numero, num_serie_factura, fecha_expedicion,
      tipo_factura, cuota_total, importe_total, huella_actual, fecha_hora_huso_gen_registro, xml_firmado, qr_url,
      destinatario_nif, destinatario_nombre, factura_sustituida)
    VALUES (${id}, 'C', 1, 'C1', '24-11-2026', 'F3', 200, 2200, 'h', '', '', '', 'B12345674', 'Peña', 'T7')`;
  // This row carries no amounts, so the 20 + 2 expected for Q-1 has to come from the order, which
  // is worth 22. F-1 takes its total from its own row, where 2200 cents are 22.
  local.db.sql
    .run`INSERT INTO facturas (pedido_id, estado, referencia_externa) VALUES (${id}, 'enviado', 'E-9')`;
  expect(await web.items('facturas')).toMatchObject([
    { id: 'F-1', tipo: 'completa', total: 22, cliente: { nif: 'B12345674' }, rectifica_numero: 'T7' },
    { id: 'Q-1', numero: 'E-9', base: 20, iva: 2 },
  ]);
  for (const factura of ['F-1', 'Q-1'])
    expect((await web.pedir('GET', `facturas/${factura}/pdf`)).cuerpo).toMatch(/^%PDF/);
});

test('a till is read while it is open, and its close-out with count and reports, in euros', async () => {
  await venta();
  await ana.sacar(150);
  // Expected cash is 8.5 taken minus 1.5 paid out, which is 7.
  expect(await web.leer('caja/estado')).toMatchObject({
    ok: true,
    hora: INSTANTE,
    jornada_fin: '06:00',
    cajas: [{ caja: 'principal', pedidos: 1, efectivo: 8.5, salidas: 1.5, esperado: 7 }],
  });
  // The count maps each value in cents to its units: 500 + 200 = 700, exactly the 7 expected, so
  // `descuadre` is 0. With no notes left as change the 5 note is withdrawn and the 2 coin stays.
  await ana.cerrarCaja({ recuento: { 500: 1, 200: 1 }, cambio_billetes: 0 });
  // A report that cannot be parsed and a missing one must not keep a close-out from travelling.
  // The dates test the business day, which ends at 06:00 local time while the base holds UTC:
  // 04:59 in November is 05:59 in Spain and belongs to the day before, but 04:30 in July is
  // already 06:30 and belongs to its own date.
  local.db.sql.run`INSERT INTO cierres_caja (desde, hasta, informe_json) VALUES
    ('2026-11-23', '2026-11-24 04:59:00', 'roto'), ('2026-07-23', '2026-07-24 04:30:00', NULL)`;

  const [cierre, ...antiguos] = await web.items('cierres');
  expect(cierre).toMatchObject({
    id: 'C-1',
    contado: 7,
    descuadre: 0,
    retirado: 5,
    terminal: 'PC principal',
    recuento: { total_billetes: 5, monedas: expect.arrayContaining([{ valor: 2, unidades: 1, importe: 2 }]) },
    informes: {
      articulos: { filas: [{ articulo: 'Hamburguesa', unidades: 1, importe: 8.5, base: 7.73 }] },
      vendido: 8.5,
    },
  });
  expect(antiguos).toMatchObject([{ jornada: '2026-11-23' }, { jornada: '2026-07-24' }]);
});

test('pages say when there is more, also at their largest; a bad query is refused', async () => {
  // One row more than the largest page, so `hay_mas` has to be true even at 500.
  fichar(501);
  const pagina = await web.leer('sync?tipo=fichajes&limite=500');
  expect(pagina).toMatchObject({ items: { length: 500 }, hay_mas: true, siguiente: pagina.items[499].seq });
  expect(await web.leer(`sync?tipo=fichajes&desde=${pagina.cursor_max}`)).toMatchObject({
    items: [],
    hay_mas: false,
    siguiente: pagina.cursor_max,
  });
  // `constructor` is a name every plain object inherits, so a careless lookup of the kind would
  // find something. A repeated `desde` and an empty `limite` are refused rather than guessed at or
  // replaced by a default.
  for (const [consulta, codigo] of [
    ['tipo=constructor', 'TIPO_DESCONOCIDO'],
    ['tipo=caja&desde=-1', 'DESDE_INVALIDO'],
    ['tipo=caja&desde=1&desde=2', 'DESDE_INVALIDO'],
    ['tipo=caja&limite=501', 'LIMITE_INVALIDO'],
    ['tipo=caja&limite=', 'LIMITE_INVALIDO'],
  ])
    expect(await web.pedir('GET', `sync?${consulta}`)).toMatchObject({
      status: 400,
      cuerpo: { error: { code: codigo } },
    });
});

test('a record that cannot be built holds up no other', async () => {
  // Silences the expected complaint and keeps it for the check below, which wants one message for
  // the broken invoice. P-2 still has to arrive although the record before it fails.
  const consola = vi.spyOn(console, 'error').mockImplementation(() => {});
  await venta();
  await venta();
  local.db.sql.run`UPDATE fact_facturas SET desglose_json = '{roto' WHERE id = 1`;
  expect(await web.items('facturas')).toMatchObject([{ id: 'P-2' }]);
  expect(consola).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('no se pudo preparar factura f1'));
  consola.mockRestore();
});

/** The ids that each feed owes its reader, told from the base itself; a «!» follows what is void. */
const EN_LA_BASE = {
  ventas: `SELECT 'T-' || id FROM pedidos WHERE estado_pago = 'pagado' UNION SELECT 'T-' || pedido_id || '!' FROM pedidos_anulados`,
  cierres: `SELECT 'C-' || id FROM cierres_caja`,
  anulaciones: `SELECT 'A-' || id FROM pedidos_anulados`,
  descuentos: `SELECT 'D-' || id FROM items_pedido WHERE invitacion_tipo IS NOT NULL`,
  fichajes: 'SELECT id FROM fichajes',
  stock: 'SELECT id FROM stock_movimientos',
  facturas: `SELECT 'P-' || id || iif(estado = 'emitida', '', '!') FROM fact_facturas`,
  mermas: `SELECT 'M-' || id FROM mermas UNION SELECT 'M-' || id || '!' FROM mermas_eliminadas`,
  caja: `SELECT '' || id FROM salidas_caja UNION SELECT id || '!' FROM salidas_caja_eliminadas`,
};

test('a reader that follows its cursors ends equal to the base, through service, lost answers, a restart and a restore', async () => {
  // Follows the key order of `EN_LA_BASE`; `comparar` pairs copies and queries by position, so the
  // two must stay aligned.
  const copias = Object.keys(EN_LA_BASE).map((tipo) => ({
    tipo,
    cursor: 0,
    vistos: new Map<string, string>(),
  }));
  const seguir = () =>
    Promise.all(
      copias.map(async (copia) => {
        for (let hayMas = true; hayMas; ) {
          // The cursor is read at the moment of the call and moves only once a page has been
          // stored, so asking twice repeats the same request. Pages of two make every feed of more
          // than two records go through several rounds.
          const pedir = () => web.leer(`sync?tipo=${copia.tipo}&desde=${copia.cursor}&limite=2`);
          // The first answer is lost on its way.
          const pagina = await pedir().then(pedir);
          // Keyed by id, so a record that arrives again replaces its earlier state: a sale seen as
          // T-5 becomes «T-5!» once voided.
          for (const { id, estado, anulada, eliminada } of pagina.items)
            copia.vistos.set(id, estado === 'anulada' || anulada || eliminada ? `${id}!` : id);
          [copia.cursor, hayMas] = [pagina.siguiente, pagina.hay_mas];
        }
      }),
    );
  // Gives every feed something to tell. It reads halfway and only then deletes, so records already
  // delivered have to come back as void; one `merma` and one till movement are left alone, so both
  // states are present.
  async function servicio() {
    const { id, items } = await servirMesa();
    await ana.lograr('POST', `/api/pedidos/${id}/items/${items[0]?.id}/invitacion`, { tipo: 'invitacion' });
    await ana.cobrar(id);
    const { pedido_id } = await venta();
    const tirar = () =>
      ana.lograr('POST', '/api/informes/mermas', {
        producto_id: carta.cola.id,
        cantidad: 1,
        motivo: 'Rotura',
      });
    const [merma, , salida] = [await tirar(), await tirar(), await ana.sacar(100), await ana.meter(500)];
    fichar(3);
    await seguir();
    await ana.borrarPedido(Number(pedido_id));
    await ana.lograr('DELETE', `/api/informes/mermas/${merma.id}`);
    await ana.lograr('DELETE', `/api/caja/movimientos/${salida.id}`);
    local.db.sql
      .run`INSERT INTO cierres_caja (desde, hasta) VALUES ('2026-01-01 10:00:00', '2026-01-01 11:00:00')`;
  }
  async function comparar() {
    await seguir();
    const { sync } = await web.leer('estado');
    for (const [n, consulta] of Object.values(EN_LA_BASE).entries()) {
      const { tipo, cursor, vistos } = copias[n] as (typeof copias)[number];
      const debidos = local.db.prepare(consulta).all().flatMap(Object.values);
      // An empty query would match an empty copy and prove nothing, so each feed must owe at least
      // one record.
      expect(debidos, tipo).not.toEqual([]);
      expect([...vistos.values()].sort(), tipo).toEqual(debidos.sort());
      expect(cursor, tipo).toBe(sync[tipo].cursor);
    }
  }

  contarColas(100);
  const { epoca } = await web.leer('estado');
  await servicio();
  const { ruta } = await ana.lograr('POST', '/api/backup/completa/ahora');
  await reabrir();
  await servicio();
  await comparar();
  expect((await web.leer('estado')).epoca).toBe(epoca);

  // The backup was taken before the second service, so the restored base lacks records the reader
  // already holds. The new `epoca` tells it so, and it starts again from cursor 0 with an empty
  // copy. A plain restart keeps the same `epoca`.
  await ana.lograr('POST', '/api/backup/completa/restaurar', { ruta });
  await reabrir();
  expect((await web.leer('estado')).epoca).not.toBe(epoca);
  const leidos = copias.map(({ cursor }) => cursor);
  for (const copia of copias) Object.assign(copia, { cursor: 0, vistos: new Map() });
  await servicio();
  await comparar();
  // Every cursor must end beyond the one reached before the restore, although the base itself went
  // back in time.
  expect(copias.filter(({ cursor }, n) => cursor <= Number(leidos[n]))).toEqual([]);
});
