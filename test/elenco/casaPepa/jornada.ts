// One day of work at Casa Pepa, done through the server's own routes.
import { BILLETES, MONEDAS, type PeriodoPendiente, type Recuento } from '../../../comun/tipos/caja.ts';
import type { LineaNueva, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { crearCierre } from '../../../server/services/caja/cierresCaja.ts';
import { type Azar, azarDe, uno } from '../azar.ts';
import type { Persona, Restaurante } from '../restaurante.ts';
import type { Platos } from './carta.ts';
import type { Pasado } from './pasado.ts';

/**
 * What each task of the day receives. `barra` makes the requests, `plato` finds dishes by name,
 * and `pasado` moves the clock that dates them. The waiters' codes serve to clock in and their ids
 * to sign orders.
 */
export interface Casa {
  local: Restaurante;
  barra: Persona;
  plato: Platos;
  pasado: Pasado;
  camareros: { id: number; codigo: string }[];
  repartidores: number[];
  proveedores: number[];
}

/** What stays in the drawer overnight. */
const CAMBIO = 14_000;
/** By day of the week, from Sunday. */
const VENTAS = [42, 22, 25, 27, 31, 46, 52];
/**
 * Name, telephone and address, in the order in which `venderParaCasa` takes them apart. The
 * address goes out with deliveries and not with pick-ups.
 */
const CLIENTES = [
  ['Carmen Ruiz', '600000001', 'Calle del Collado 12, 3.º A'],
  ['Jorge Sanz', '600000002', 'Calle Mayor 3, 2.º B'],
  ['Lucía Pardo', '600000003', 'Avenida de Valladolid 40'],
  ['Íñigo Mata', '600000004', 'Plaza del Olivo 1'],
  ['Nuria Gil', '600000005', 'Calle Real 27, bajo'],
] as const;
/**
 * The customer of the full invoices that some table sales ask for.
 */
const EMPRESA = {
  nif: 'B12345674',
  razon_social: 'Talleres del Duero, S. L.',
  direccion: 'Calle de la Estación 9',
  cp: '42004',
  localidad: 'Soria',
};

/**
 * A repeated name weighs more: Café con leche is two of six, so a draw gives it one time in three.
 * `lineas` drops repeats within one order. Each name here and in the lists below must be on the
 * menu, or `plato` throws.
 */
const DESAYUNO = [
  'Café con leche',
  'Café con leche',
  'Cortado',
  'Café solo',
  'Tostada con tomate',
  'Infusión',
];
const COMIDA = [
  'Menú del día',
  'Menú del día',
  'Caña',
  'Agua',
  'Mixta',
  'Calamares',
  'Flan casero',
  'Café solo',
];
const CENA = ['Caña', 'Caña', 'Doble', 'Copa de tinto', 'Patatas bravas', 'Croquetas de jamón', 'Tortilla'];
const PARA_CASA = ['Margarita', 'Barbacoa', 'Cuatro quesos', 'Hamburguesa', 'Cola', 'Tarta de queso'];
/**
 * `desde` and `horas` are in hours, `paraCasa` is the chance that a sale is taken away, and the
 * `parte` values add up to 1. The last shift starts its sales before 22:30, which leaves the
 * longest delivery time to finish before the close-out at 23:30.
 */
const TURNOS = [
  { desde: 9, horas: 2.5, parte: 0.2, platos: DESAYUNO, paraCasa: 0 },
  { desde: 13, horas: 2.5, parte: 0.35, platos: COMIDA, paraCasa: 0.15 },
  { desde: 20, horas: 2.5, parte: 0.45, platos: [...CENA, 'Jamón ibérico', 'Hamburguesa'], paraCasa: 0.4 },
];

/** Works that day up to that hour; a whole day ends with its close-out. */
export async function trabajar(casa: Casa, dia: Date, semilla: number, hastaLas = 24): Promise<void> {
  // One generator feeds the whole day, so one draw more, or in another place, changes everything
  // drawn after it.
  const azar = azarDe(semilla);
  // The weekday's figure varies by 15 % either way: a Saturday's 52 becomes something between 44.2
  // and 59.8.
  const ventas = (VENTAS[dia.getDay()] ?? 0) * (0.85 + azar() * 0.3);
  // Hours are decimal, so 23.5 is half past eleven at night. The tasks are functions because their
  // requests must wait until the clock has been set to their hour.
  const agenda: [hora: number, tarea: () => Promise<unknown>][] = [
    [0, () => ponerRepartidores(casa)],
    [8.5 + azar() * 0.3, () => fichar(casa)],
    [12, () => pagarAlProveedor(casa, azar)],
    [17, () => apuntarMerma(casa, azar)],
    [23.2, () => fichar(casa)],
    [23.5, () => cerrar(casa, azar)],
  ];
  for (const { desde, horas, parte, platos, paraCasa } of TURNOS) {
    // Counts up past the fraction: with 42 sales the shifts take 8.4, 14.7 and 18.9, which gives
    // 9, 15 and 19 turns.
    for (let n = 0; n < ventas * parte; n++) {
      const venta = () => (azar() < paraCasa ? venderParaCasa(casa, azar) : venderEnMesa(casa, platos, azar));
      agenda.push([desde + azar() * horas, venta]);
    }
  }
  // Sales were added shift by shift at random hours, and the fixed tasks before them, so they must
  // be sorted to happen in the day's order.
  for (const [hora, tarea] of agenda.sort(([a], [b]) => a - b)) {
    // Being sorted, all that remains is later still. A day cut short therefore ends without its
    // close-out and leaves the till period open.
    if (hora > hastaLas) return;
    // The hour goes in as seconds: 13.5 becomes 48600, that is 13:30. It is set from midnight and
    // not added to the clock, so the waits within one sale don't push back the next.
    casa.pasado.irA(new Date(dia.getFullYear(), dia.getMonth(), dia.getDate(), 0, 0, hora * 3600));
    await tarea();
    await casa.local.todoHecho();
  }
}

/**
 * One draw, `suerte`, decides the rare cases, so they never meet in one sale: below 0.05 a free
 * coffee is added, above 0.98 the order is deleted unpaid, and from there down to 0.95 a company
 * asks for a full invoice.
 */
async function venderEnMesa(casa: Casa, platos: string[], azar: Azar): Promise<void> {
  const { barra } = casa;
  const items = lineas(casa, platos, azar);
  const suerte = azar();
  if (suerte < 0.05) items.push({ producto_id: casa.plato('Café solo').id, invitacion: 'invitacion' });
  // Seven in ten sales get one of twelve tables, S1 to T6; the rest have none.
  const pedido = await barra.crearPedido({
    mesa_numero: azar() < 0.7 ? `${uno(['S', 'T'], azar)}${uno([1, 2, 3, 4, 5, 6], azar)}` : null,
    camarero_id: uno(casa.camareros, azar).id,
    items,
  });
  if (suerte > 0.98) return barra.borrarPedido(pedido.id);
  await servirYCobrar(casa, pedido, azar);
  if (suerte > 0.95) {
    await barra.lograr('POST', '/api/facturas/completa-de-pedido', {
      pedido_id: pedido.id,
      cliente: EMPRESA,
    });
  }
}

/**
 * Four in ten are picked up and paid like a table's. The others go out with a driver after 12 to
 * 22 minutes, and he is back 10 to 22 minutes later; that branch ends with his return and makes no
 * payment request of its own.
 */
async function venderParaCasa(casa: Casa, azar: Azar): Promise<void> {
  const { barra } = casa;
  const [nombre, telefono, direccion] = uno(CLIENTES, azar);
  const comun = { cliente: { nombre, telefono }, items: lineas(casa, PARA_CASA, azar) };
  if (azar() < 0.4) return servirYCobrar(casa, await barra.crearPedido({ ...comun, tipo: 'recogida' }), azar);
  const { id } = await barra.crearPedido({ ...comun, tipo: 'delivery', direccion });
  const repartidor_id = uno(casa.repartidores, azar);
  await esperar(casa, 12 + azar() * 10);
  await barra.lograr('POST', `/api/repartidores/pedidos/${id}/salir`, { repartidor_id });
  await esperar(casa, 10 + azar() * 12);
  await barra.lograr('POST', `/api/repartidores/${repartidor_id}/vuelta`);
}

/**
 * Waits 8 to 28 minutes, takes the money and then marks the order as delivered.
 */
async function servirYCobrar(casa: Casa, { id, total }: PedidoCompleto, azar: Azar): Promise<void> {
  await esperar(casa, 8 + azar() * 20);
  // By card in 55 of 100 cases, as one part worth the whole total; otherwise in cash.
  if (azar() < 0.55) await casa.barra.cobrarParte(id, 'tarjeta', { importe: total });
  else await casa.barra.cobrar(id);
  await casa.barra.ponerEstado(id, 'entregado');
  await casa.local.todoHecho();
}

/** The first option of each required step; a step that hangs on another is then asked too. */
const lineas = ({ plato }: Casa, platos: string[], azar: Azar): LineaNueva[] =>
  [...new Set(Array.from({ length: 1 + azar() * 4 }, () => uno(platos, azar)))]
    .map(plato)
    .map(({ id, grupos }) => ({
      producto_id: id,
      cantidad: uno([1, 1, 1, 2, 2, 3], azar),
      selecciones: grupos.flatMap(({ obligatorio, opciones: [primera] }) =>
        obligatorio && primera ? primera.id : [],
      ),
    }));

/**
 * Date.now() is the simulated clock here, so waits add up within a sale and take no real time.
 * Pending work is awaited first, so that it ends under the earlier hour.
 */
async function esperar({ local, pasado }: Casa, minutos: number): Promise<void> {
  await local.todoHecho();
  pasado.irA(new Date(Date.now() + Math.round(minutos * 60_000)));
}

async function ponerRepartidores({ barra, repartidores }: Casa): Promise<void> {
  for (const id of repartidores)
    await barra.lograr('POST', `/api/repartidores/${id}/turno`, { en_turno: true });
}

/**
 * The agenda calls this in the morning and at night with the same request.
 */
async function fichar({ barra, camareros }: Casa): Promise<void> {
  for (const { codigo } of camareros)
    await barra.lograr('POST', '/api/fichajes/camareros/fichar', { codigo });
}

/**
 * Between 800 and 3800 cents in steps of 10: a draw of 0.5 gives 800 + 150 * 10 = 2300, or 23,00
 * €.
 */
const pagarAlProveedor = ({ barra, proveedores }: Casa, azar: Azar) =>
  barra.lograr('POST', '/api/caja/movimientos', {
    tipo: 'salida',
    concepto: 'Compra del día',
    proveedor_id: uno(proveedores, azar),
    importe: 800 + Math.round(azar() * 300) * 10,
  });

async function apuntarMerma({ barra, plato }: Casa, azar: Azar): Promise<void> {
  // Seven days in ten nothing is thrown away.
  if (azar() > 0.3) return;
  const { id } = plato(uno(['Tortilla', 'Ensaladilla', 'Flan casero'], azar));
  await barra.lograr('POST', '/api/informes/mermas', { producto_id: id, cantidad: 2, motivo: 'Caducado' });
}

/** The route would wait for a second to end, and this clock stands still. */
async function cerrar({ local, barra, repartidores }: Casa, azar: Azar): Promise<void> {
  // The drivers' shifts are closed before the pending period is read, so the figures below are
  // those that stand afterwards.
  for (const id of repartidores) await barra.lograr('POST', `/api/repartidores/${id}/cierre-turno`);
  const periodo: PeriodoPendiente = await barra.lograr('GET', '/api/caja/pendiente');
  // `||` and not `??`, so a suggested 0 also falls back to the 140,00 € of `CAMBIO`.
  const efectivoInicial = periodo.efectivoInicialSugerido || CAMBIO;
  // Five closings in eight match to the cent; the others are 0,50 € or 2,00 € short, or 0,20 €
  // over.
  const descuadre = uno([0, 0, 0, 0, 0, -50, 20, -200], azar);
  // What the drawer should hold, plus the mismatch: 14000 + 52350 - 2300 - 50 leaves 64000 to be
  // counted.
  let cajon = efectivoInicial + periodo.resumen.ventasEfectivo - periodo.totalSalidas + descuadre;
  const recuento: Recuento = {};
  // Each value takes as many pieces as fit and passes on the remainder: 2370 with a value of 2000
  // gives 1 and leaves 370. The first two notes of the list are left out of the count.
  for (const valor of [...BILLETES.slice(2), ...MONEDAS]) {
    recuento[valor] = Math.floor(cajon / valor);
    cajon %= valor;
  }
  crearCierre(local.db, { efectivoInicial, recuento, cambioBilletes: CAMBIO });
}
