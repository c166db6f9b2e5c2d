/*
 * Checks that figures reached by different routes agree: close-outs, reports, analytics and
 * invoices. The first test plays a whole day on two tills, derives the expected totals by hand and
 * compares them with each report, then cancels an invoice to see which figures move. The second
 * closes a sale and then lowers, deletes or refunds it in several orders, checking that its cash
 * is taken off a single time. Both pair a second till, Barra 1, with the same premises, and
 * amounts are in cents with tax included.
 */
import { expect, test } from 'vitest';
import type { Analitica } from '../../comun/tipos/analitica.ts';
import type { LineaNueva, NuevoPedido } from '../../comun/tipos/pedido.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { hacer, leer } from '../elenco/facturacion.ts';
import { informe } from '../elenco/informes.ts';
import type { Persona } from '../elenco/restaurante.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

abrirEnCadaPrueba();

test('a mixed day in two tills reads the same in close-outs, reports, analytics and invoices', async () => {
  const barra = await emparejar(local, await abrirCentral(local), 'Barra 1');
  // Colas at 21 % beside hamburgers at 10 % make the tax depend on each line's own rate.
  local.db.sql.run`UPDATE productos SET iva_porcentaje = 21 WHERE id = ${carta.cola.id}`;
  // Builds an order line; the extra fields carry the gift mark where one is wanted.
  const de = (plato: 'agua' | 'cola' | 'hamburguesa', cantidad = 1, mas: Partial<LineaNueva> = {}) => ({
    producto_id: carta[plato].id,
    cantidad,
    ...mas,
  });
  const pedir = async (items: LineaNueva[], pedido: Partial<NuevoPedido> = {}) =>
    (await ana.crearPedido({ items, ...pedido })).id;

  // 22,00 €: 15,00 € in cash at the bar and the rest by card at the principal.
  const partida = await pedir([de('cola', 2), de('hamburguesa', 2)], { mesa_numero: '4' });
  // One bill is paid at two tills with two methods: it is a single sale but two collections, and
  // each till answers for its own part.
  await barra.cobrarParte(partida, 'efectivo', { importe: 1500 });
  await ana.cobrarParte(partida, 'tarjeta', { importe: 700 });
  // 8,50 €, with two waters on the house.
  await ana.cobrar(await pedir([de('hamburguesa'), de('agua', 2, { invitacion: 'invitacion' })]));
  // 5,10 € of a staff meal with its discount, and a cola at no cost.
  await ana.cobrar(
    await pedir([de('hamburguesa'), de('cola', 1, { invitacion: 'consumo_personal' })], {
      descuento_personal: true,
    }),
  );
  // 2,50 € at the bar.
  await barra.cobrar(await pedir([de('cola')], { tipo: 'recogida' }));
  // Deleted and cancelled orders must both be listed as annulled: 450 of water and 850 of
  // hamburger make 1300, with four units.
  await ana.borrarPedido(await pedir([de('agua', 3)]));
  await ana.ponerEstado(await pedir([de('hamburguesa')]), 'cancelado');
  // Table 9 stays unpaid, so its 150 may appear as pending but not among the sales.
  await pedir([de('agua')], { mesa_numero: '9' });
  await ana.meter(5000);
  await barra.sacar(400);
  await local.todoHecho();
  // The total is 2200 + 850 + 510 + 250 = 3810, of which 700 went by card. The tax is about 130
  // inside the 750 of colas plus 278 inside the 3060 of hamburgers, which makes 408.
  const [total, efectivo, tarjeta, iva] = [3810, 3110, 700, 408];

  // The principal should hold 1360 + 5000 = 6360 and counts 6350, so it is 10 short. The bar
  // should hold 1750 - 400 = 1350 and matches.
  const cierres = [
    await ana.cerrarCaja({ efectivo_contado: 6350 }),
    await barra.cerrarCaja({ efectivo_contado: 1350 }),
  ];
  expect(cierres).toMatchObject([
    { ventas_efectivo: 1360, ventas_tarjeta: 700, descuadre: -10 },
    { ventas_efectivo: 1750, ventas_tarjeta: 0, descuadre: 0 },
  ]);
  const cierre = await informe('cierre');
  // The value given away adds two waters, 300, a cola, 250, and the 40 % off a hamburger, 340. The
  // entry and the exit change the net cash but not the sales.
  expect(cierre.dice).toMatchObject({
    'Ventas cobradas': total,
    'Pedidos cobrados': 4,
    'Cobrado en efectivo': efectivo,
    'Cobrado con tarjeta': tarjeta,
    'Base imponible': total - iva,
    IVA: iva,
    'Efectivo neto (cobrado + entradas − salidas)': efectivo + 5000 - 400,
    'Pedidos anulados': 2,
    'Valor invitado / consumo personal': 300 + 250 + 340,
  });
  // Both tills together: 6360 + 1350 = 7710 expected and 6350 + 1350 = 7700 counted.
  expect(cierre.tabla('Datos de caja').filas).toMatchObject([
    { esperado: 7710, contado: 7700, descuadre: -10, cierres: 2 },
  ]);
  expect(cierre.tabla('Datos de cobros').filas).toMatchObject([{ sinCobrar: 150, nSinCobrar: 1 }]);
  expect(cierre.tabla('Datos de facturación').filas).toMatchObject([{ emitidas: 4, sinEmitir: 0 }]);
  // Filtered by till, the report has to give back the very figures its close-out returned.
  for (const { caja, ventas_efectivo, ventas_tarjeta, descuadre } of cierres) {
    const suyo = await informe('cierre', { caja });
    expect(suyo.dice, caja).toMatchObject({
      'Cobrado en efectivo': ventas_efectivo,
      'Cobrado con tarjeta': ventas_tarjeta,
    });
    expect(suyo.tabla('Datos de caja').filas, caja).toMatchObject([{ descuadre, cierres: 1 }]);
  }

  const impuestos = { base: total - iva, cuota: iva, total };
  // One row per report, table and expected totals. There are five collections for four sales
  // because the mixed bill was paid in two parts, and ten units because gifts count as units
  // served. Staff consumption is 340 of discount + 250 of cola = 590.
  for (const [id, titulo, totales] of [
    ['cierre', 'IVA desglosado', impuestos],
    ['cierre', 'Cierres de caja', { efectivo, tarjeta }],
    ['cierre', 'Ventas por tipo', { total }],
    ['cierre', 'Cobros por forma', { total, cobros: 5 }],
    ['cajas', 'Cada caja', { efectivo, neto: 7710, descuadre: -10 }],
    ['cajas', 'Cobros por equipo', { efectivo, tarjeta, cobros: 5 }],
    ['caja-movimientos', 'Efectivo por cierre', { efectivo, otras: 5000, salidas: 400 }],
    ['cobros', 'Cobros por día', { efectivo, tarjeta }],
    ['tramos-horarios', 'Ventas', { total, unidades: 10 }],
    ['ventas-articulos', 'Ventas', { total, unidades: 10 }],
    ['ventas-familias', 'Ventas', { total, unidades: 10 }],
    ['ventas-clientes', 'Ventas', { total }],
    ['ventas-personal', 'Ventas por canal', { total }],
    ['ventas-mesas', 'Facturación', { total }],
    ['analisis-ventas', 'Por día', { total }],
    ['estadistica-facturacion', 'Facturación', { total, iva }],
    ['facturacion', 'Facturación', { total, iva }],
    ['libro-facturas', 'Resumen por tipo', impuestos],
    ['resumen-iva', 'IVA', { total, repercutido: iva }],
    ['cierre-diario-facturas', 'Cierre', { facturado: total, mixto: 2200, sinFactura: 0 }],
    ['invitaciones', 'Detalle', { valor: 300 }],
    ['consumo-personal', 'Detalle', { valor: 590 }],
    ['anulados', 'Pedidos anulados', { total: 1300 }],
    ['anulados-lineas', 'Líneas de los pedidos', { importe: 1300, cantidad: 4 }],
  ] as const) {
    // The message names the report and its table, since the same line checks them all.
    expect((await informe(id)).tabla(titulo).totales, `${id}: ${titulo}`).toMatchObject(totales);
  }
  expect((await informe('cajas')).celdas('Cada caja', 'caja', 'neto')).toEqual([
    ['Barra 1', 1350],
    ['PC principal', 6360],
  ]);
  expect((await informe('consumo-personal')).celdas('Detalle', 'notas', 'unitario')).toEqual([
    ['(descuento 40 %)', 340],
    ['', 250],
  ]);
  // The analytics also counts the table that has not paid yet.
  const { resumen }: Analitica = await ana.lograr('GET', '/api/analitica');
  // Hence 3960 and five orders here, against 3810 and four in the reports.
  expect(resumen).toMatchObject({ ventas: total + 150, numPedidos: 5 });

  // A cancelled invoice leaves the book; its order is still a sale.
  await hacer('anular', (await leer(`pedido/${partida}`)).vigente, {
    motivo: 'Fría',
    devolucion: 'registrada',
  });
  // Leaves 3810 - 2200 = 1610 in the book.
  expect((await informe('libro-facturas')).dice).toMatchObject({
    'Total facturado (IVA incluido)': total - 2200,
    'Importe anulado': 2200,
  });
  // The refund is only recorded as made, so the collected sales stay at the full total and the
  // cancelled amount is told apart.
  expect((await informe('cierre')).dice).toMatchObject({
    'Ventas cobradas': total,
    'Importe de las facturas anuladas': 2200,
  });
  expect((await informe('anulados')).tabla('Facturas anuladas').filas).toMatchObject([
    { donde: 'Mesa 4', metodo: 'Mixto', cobrado: 'Sí', motivo: 'Fría', devolucion: 'Devolución registrada' },
  ]);
  // Counts the lines of the cancelled invoice alone; the 1300 of annulled orders is not added.
  expect((await informe('anulados-lineas')).dice['Importe de esas líneas']).toBe(2200);
  expect((await informe('anulados', { tipo: 'recogida' })).avisos).toEqual([]);
});

// Each case gives the steps, in order, and the net cash expected for Barra 1 and PC principal. The
// sale is a cola and a hamburger, 250 + 850 = 1100, collected at the principal. Lowering it
// removes the cola and leaves 850. A refund at the bar puts -1100 there while the principal keeps
// its 1100, so the two cancel out.
test.each<
  [
    caso: string,
    pasos: ('rebajar' | 'con la versión anterior' | 'devolver' | 'devolver en la barra' | 'borrar')[],
    netos: number[],
  ]
>([
  ['lowered', ['rebajar'], [0, 850]],
  ['lowered by an older version, which this one follows', ['rebajar', 'con la versión anterior'], [0, 850]],
  ['deleted and refunded', ['borrar', 'devolver'], [0, 0]],
  ['refunded whole and then lowered', ['devolver', 'rebajar'], [0, 0]],
  ['refunded by the other till', ['devolver en la barra'], [-1100, 1100]],
  ['refunded by the other till and deleted', ['devolver en la barra', 'borrar'], [0, 0]],
])('the cash of a closed sale leaves the reports once: %s', async (_caso, pasos, netos) => {
  const barra = await emparejar(local, await abrirCentral(local), 'Barra 1');
  const items = [{ producto_id: carta.cola.id }, { producto_id: carta.hamburguesa.id }];
  const pedido = await ana.crearPedido({ items });
  await ana.cobrar(pedido.id);
  // The invoice id is read before any step, because a later step may delete the order.
  const { vigente } = await leer(`pedido/${pedido.id}`);
  // The till closes before the steps run, so each of them touches a sale that is already inside a
  // close-out.
  await ana.cerrarCaja();
  // The cash leaves the till of whoever asks for the refund, which is why the person is a
  // parameter.
  const devolver = (quien: Persona) =>
    quien.lograr('POST', `/api/facturas/${vigente.id}/anular`, { motivo: 'Fría', devolucion: 'salida_caja' });
  // The step of the older version works on the exit left by the lowering, so it must come after
  // it. It copies the concept, amount and till into a new row and deletes row 1, leaving one exit
  // without its other details.
  const jugadas = {
    rebajar: () => ana.lograr('DELETE', `/api/pedidos/${pedido.id}/items/${pedido.items[0]?.id}`),
    // It noted the same exit, and no more than this.
    'con la versión anterior': () =>
      local.db.exec(`INSERT INTO salidas_caja (concepto, importe, caja) SELECT concepto, importe, caja FROM salidas_caja;
        DELETE FROM salidas_caja WHERE id = 1`),
    devolver: () => devolver(ana),
    'devolver en la barra': () => devolver(barra),
    borrar: () => ana.borrarPedido(pedido.id),
  };
  // Run strictly one after another: refunding and then lowering must still end at 0, not at -250.
  for (const paso of pasos) await jugadas[paso]();
  const cajas = await informe('cajas');
  // A till without a row in the report had no movement and is read as 0.
  expect(
    ['Barra 1', 'PC principal'].map(
      (caja) => cajas.tabla('Cada caja').filas.find((fila) => fila.caja === caja)?.neto ?? 0,
    ),
  ).toEqual(netos);
  const cierre = await informe('cierre');
  // The tills are added up because the general report joins them: -1100 + 1100 must give 0 both as
  // net cash and as the amount expected in the drawers.
  const neto = netos.reduce((suma, importe) => suma + importe);
  expect(cierre.dice['Efectivo neto (cobrado + entradas − salidas)']).toBe(neto);
  expect(cierre.tabla('Datos de caja').filas).toMatchObject([{ esperado: neto }]);
});
