import { beforeEach, expect, test } from 'vitest';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { abrirEnCadaPrueba, ana, carta, imprenta, local } from '../elenco/escena.ts';
import { ponerEnTurno, REPARTIDORES, sacar } from '../elenco/reparto.ts';

abrirEnCadaPrueba();
beforeEach(() => setConfig(local.db, 'impresora_nombre', 'Tickets'));

test('a ticket shows the VAT of the invoice that it names, and names none that says something else', async () => {
  // Takes the last output that was cut, which skips those that merely open the drawer, and
  // squeezes the column padding so that the lines can be compared as text.
  const ultimoTicket = async () => {
    await local.todoHecho();
    const lineas =
      imprenta
        .salidas()
        .findLast(({ cortes }) => cortes)
        ?.texto.split('\n') ?? [];
    return lineas
      .map((linea) => linea.replace(/ +/g, ' ').trim())
      .filter((linea) => /^(Fac|Base|IVA)/.test(linea));
  };
  // The prices are chosen so that rounding matters. Line by line the bases are 864 + 182 + 182 +
  // 14 = 1242 and the VAT 123, whereas the total of 1365 taken at once would give 1241 and 124.
  // The ticket must repeat the invoice's figures.
  const items = [950, 200, 200, 15].map((precio) => ({
    producto_id: crearProducto(local.db, { categoria_id: carta.bebidas.id, nombre: `De ${precio}`, precio })
      .id,
  }));
  const { id, total } = await ana.crearPedido({ items });
  await ana.cobrarParte(id, 'efectivo', { importe: total });
  const factura = local.db.sql.get`SELECT numero_texto, base, iva FROM fact_facturas`;
  expect(factura).toMatchObject({ base: 1242, iva: 123 });
  expect(await ultimoTicket()).toEqual([
    `Factura simplificada ${factura?.numero_texto}`,
    'Base imponible 12,42 €',
    'IVA 10 % 1,23 €',
  ]);

  // With the payment undone and a water of 150 added, the order is worth 1515 and the invoice no
  // longer describes it. The ticket leaves out its number and rounds the whole: 1377 + 138.
  await ana.deshacer(id);
  await ana.anadir(id, { producto_id: carta.agua.id });
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_principal: true });
  expect(await ultimoTicket()).toEqual(['Base imponible 13,77 €', 'IVA 10 % 1,38 €']);
});

test('a payment at a PC opens the drawer and prints one ticket, which carries its invoice', async () => {
  let vistos = 0;
  /** Since the last look: how many times the drawer opened, and the invoice on each ticket. */
  const papeles = async (): Promise<[cajon: number, facturas: string[]]> => {
    await local.todoHecho();
    const salidas = imprenta.salidas().slice(vistos);
    vistos += salidas.length;
    const tickets = salidas.filter(({ cortes }) => cortes);
    // Pulses are added over all the new outputs, because the drawer may open in one without a cut;
    // invoices are read from the cut ones.
    return [
      salidas.reduce((suma, { cajon }) => suma + cajon, 0),
      tickets.map(({ texto }) => /Factura simplificada [A-Z]-\d+-(\d+)/.exec(texto)?.[1] ?? 'sin factura'),
    ];
  };
  const items = [{ producto_id: carta.cola.id }];
  const { id } = await ana.crearPedido({ items });
  expect(await papeles()).toEqual([0, ['sin factura']]);
  await ana.cobrar(id);
  expect(await papeles()).toEqual([1, ['00001']]);
  // Charging an order that is already paid must neither open the drawer nor print again.
  await ana.cobrar(id);
  expect(await papeles()).toEqual([0, []]);

  // Saved to be charged at once: it waits, and its release prints the ticket.
  const retenido = await ana.crearPedido({ items, cobrar_antes_de_imprimir: true });
  // 100 of 250 leaves the bill open, so nothing is released; the 150 that follow complete it. Card
  // payments leave the drawer shut.
  await ana.cobrarParte(retenido.id, 'tarjeta', { importe: 100 });
  expect(await papeles()).toEqual([0, []]);
  await ana.cobrarParte(retenido.id, 'tarjeta', { importe: 150 });
  expect(await papeles()).toEqual([0, ['00002']]);

  const enReparto = await ana.crearPedido({
    tipo: 'delivery',
    direccion: 'Calle Mayor 5',
    cobrar_antes_de_imprimir: true,
    items,
  });
  const repartidor = await ponerEnTurno('Eva');
  await sacar(enReparto.id, repartidor);
  // Discards whatever going out has printed, so that the next look sees just the driver's return.
  await papeles();
  await ana.lograr('POST', `${REPARTIDORES}/${repartidor}/vuelta`);
  expect(await papeles()).toEqual([0, ['00003']]);

  // A phone, or anyone from outside, prints nothing here.
  const deMovil = await ana.crearPedido({ items });
  await papeles();
  // The forwarding header marks the request as coming from outside. The bill is paid in full, so a
  // payment at the PC would have printed.
  await ana.lograr(
    'POST',
    `/api/pedidos/${deMovil.id}/cobros`,
    { metodo: 'tarjeta', importe: 250 },
    {
      'X-Forwarded-For': '10.0.0.9',
    },
  );
  expect(await papeles()).toEqual([0, []]);
});
