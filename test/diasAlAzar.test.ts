// Random days at two tills beside a ledger of what changed hands. After each close-out the tills, the invoices and
// the drivers have to say what the ledger says. A failure prints its seed; SEMILLA=7 plays that one again.
import { expect, test } from 'vitest';
import { porDevolver } from '../comun/devolucion.ts';
import { PRINCIPAL } from '../comun/tipos/equipo.ts';
import type { FilaLinea, MetodoPago, PedidoCompleto } from '../comun/tipos/pedido.ts';
import { crearCierre } from '../server/services/caja/cierresCaja.ts';
import { estadoDeCaja } from '../server/services/caja/periodosCaja.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { crearPedidoVoz } from '../server/services/telefono/pedidosVoz.ts';
import { azarDe, semillas, uno } from './elenco/azar.ts';
import { viajarAlPasado } from './elenco/casaPepa/pasado.ts';
import { ana, carta, local } from './elenco/escena.ts';
import { abrirConTienda, pasada, tienda } from './elenco/escenaWeb.ts';
import { EMPRESA, hacer, leer, linea } from './elenco/facturacion.ts';
import { informe } from './elenco/informes.ts';
import { debe, Libro, type Venta } from './elenco/libroDeCaja.ts';
import { asignar, ponerEnTurno, REPARTIDORES, sacar } from './elenco/reparto.ts';
import { emparejar } from './elenco/terminales.ts';
import { abrirCentral } from './terceros/central.ts';
import {
  abrirConHacienda,
  facturarConQuaderno,
  facturarDirecto,
  hacienda,
  registros,
} from './terceros/hacienda.ts';
import { pedidoWeb } from './terceros/tiendaWeb.ts';

abrirConTienda(abrirConHacienda);

const SEMILLAS = semillas(1, 2, 3);
/** Who makes the invoices: a seed plays with one of them. */
const FACTURAN = ['la casa', 'el proveedor', 'la casa, en Hacienda'] as const;
/**
 * In seconds, as `avanzar` takes them.
 */
const DIA = 24 * 3600;
const CIERRES = 4;
/**
 * 25 plays of at most 300 seconds and the minute before the close-out make 7560 seconds a round.
 * Four rounds from noon end the same evening, so only a date put ahead leaves the day, and `DIAS`
 * covers that too.
 */
const JUGADAS = 25;
const BOLSA = 15;
/** For the reports over all that a seed plays. */
const DIAS = { desde: '2026-05-01', hasta: '2026-05-31' };
const NETO = 'Efectivo neto (cobrado + entradas − salidas)';

test.each(SEMILLAS)('random days add up to the cent: SEMILLA=%i', async (semilla) => {
  const azar = azarDe(semilla);
  // The remainder picks who invoices: seed 3 gives 'la casa', 1 the provider and 2 Hacienda, so
  // the three usual seeds cover them all. Seed 7 plays with the provider, like 1.
  const factura = FACTURAN[semilla % FACTURAN.length];
  const propias = factura === 'la casa';
  // Both ends are included: `entre(1, 3)` is 1 plus 0, 1 or 2.
  const entre = (min: number, max: number) => min + Math.floor(azar() * (max - min + 1));
  const libro = new Libro();
  // Every play leaves a line here, which is printed only when something fails.
  const diario = [`factura ${factura}`];
  const apuntar = (que: string, { id }: { id: number }) => diario.push(`${que}: ${id}`);

  const central = await abrirCentral(local);
  const barra = await emparejar(local, central, 'Barra');
  const cajas = [PRINCIPAL, barra.equipo];
  // Whoever acts comes together with the till he acts at, so the request and the ledger entry
  // always name the same one.
  const enCaja = () =>
    uno(
      [
        { quien: ana, caja: PRINCIPAL },
        { quien: barra, caja: barra.equipo },
      ],
      azar,
    );
  if (factura === 'el proveedor') facturarConQuaderno();
  if (factura === 'la casa, en Hacienda') facturarDirecto();

  // In the order of `cajas`; the check on what is given back compares them by position.
  const esperados = () => cajas.map((caja) => estadoDeCaja(local.db, caja).efectivoEsperado);

  const pasado = viajarAlPasado(local.db);
  // Counts from the moved clock, so steps add up, and a negative number goes back.
  const avanzar = (segundos: number) => pasado.irA(new Date(Date.now() + segundos * 1000));
  // Months count from 0, so this is noon on 5 May 2026, inside `DIAS`. The shifts below start
  // after it, on the moved clock.
  pasado.irA(new Date(2026, 4, 5, 12));
  // A charge that every order to take away has, and no paid one gets.
  setConfig(local.db, 'cargo_bolsa_activo', 'si');
  const repartidores = [await ponerEnTurno('Luis'), await ponerEnTurno('Eva')];
  /** Who last took it out, while his shift lasts. */
  const repartidorDe = new Map<Venta, number>();
  const [deLaWeb, deVoz] = [new Set<Venta>(), new Set<Venta>()];
  const conPartes = new Set<Venta>();
  /** Some till has been closed since they paid something. */
  const conCierre = new Set<Venta>();
  const facturaDe = new Map<Venta, number>();

  // Asks the database and not the ledger. An order with no row there gives undefined, so it is
  // neither out on the street nor pending.
  const estadoDe = ({ id }: Venta) => local.db.sql.get`SELECT estado FROM pedidos WHERE id = ${id}`?.estado;
  const enLaCalle = (venta: Venta) => estadoDe(venta) === 'en_reparto';
  const enPie = ({ fuera }: Venta) => !fuera;
  const sinPagar = (venta: Venta) => !venta.pagada && !venta.fuera;
  const pagada = (venta: Venta) => venta.pagada && !venta.fuera;
  // A sale that is cancelled or deleted still counts here: its invoice may outlive it, and the
  // plays on invoices have to cover that.
  const facturada = ({ pagada: cobrada, facturado }: Venta) => propias && cobrada && facturado !== null;
  const precios = new Map([carta.agua, carta.cola, carta.hamburguesa].map(({ id, precio }) => [id, precio]));
  // What one unit adds to the total: nothing for a gift, the menu price for a known product, and
  // the bag charge for any other line. The lines of a phone order do not follow this, so the
  // checks leave them out.
  const valorDe = ({ producto_id, invitacion_tipo }: FilaLinea) =>
    invitacion_tipo ? 0 : (precios.get(producto_id) ?? BOLSA);
  /** Undone, such a payment by card would leave open what the cash was for. */
  const tarjetaEnEfectivo = ({ partes }: Venta) =>
    partes.some(({ metodo, reembolsado }) => metodo === 'tarjeta' && reembolsado > 0);
  /** With one of the sales that it fits, if there is any. */
  async function con(
    vale: (venta: Venta) => boolean,
    que: string,
    jugada: (venta: Venta) => Promise<unknown>,
  ) {
    // When no sale fits, the play ends without a trace in the diary, though it still uses up one
    // of the 25.
    const posibles = libro.ventas.filter(vale);
    if (!posibles.length) return;
    const venta = uno(posibles, azar);
    apuntar(que, venta);
    await jugada(venta);
  }

  // The driver is looked up when the money is taken: cash for an order that he took out this shift
  // is booked with him, also if it was delivered before it was paid.
  function cobrar(venta: Venta, pago: { metodo: MetodoPago; importe: number; caja: string }): void {
    libro.cobrar(venta, { ...pago, repartidor: repartidorDe.get(venta) });
  }

  // The hamburger, at position 2, is always in, so no order is empty; each of the other two joins
  // about half the time.
  const lineas = () =>
    [carta.agua, carta.cola, carta.hamburguesa]
      .filter((_, n) => n === 2 || azar() < 0.5)
      .map(({ id }) => ({ producto_id: id, cantidad: entre(1, 3) }));

  async function pedir(tipo: string): Promise<PedidoCompleto> {
    if (tipo === 'voz') {
      const pedidoTexto = [{ nombre: 'Paella', cantidad: entre(1, 3), precio: 9.5 }, 'Flan'];
      // The price agreed, from 9.00 to 40.00, is drawn apart from the lines. That is why later
      // checks on totals skip the sales in `deVoz`.
      return crearPedidoVoz(local.db, { tipo: 'recogida', pedidoTexto, precioTotal: entre(900, 4000) / 100 });
    }
    if (tipo !== 'web') {
      const regalo = azar() < 0.2 ? [{ producto_id: carta.agua.id, invitacion: 'invitacion' as const }] : [];
      const direccion = tipo === 'delivery' ? 'Calle Mayor 5' : null;
      const pedidas = lineas();
      const items = [...pedidas, ...regalo];
      const pedido = await enCaja().quien.crearPedido({ tipo: tipo as 'mesa', direccion, items });
      // Gifts are left out of the sum, since they must cost nothing, and the bag is the starting
      // value unless it is a table. Two units at 300 to take away have to give 615.
      const valor = pedidas.map(({ producto_id, cantidad }) => cantidad * (precios.get(producto_id) ?? 0));
      expect(pedido.total).toBe(valor.reduce((a, b) => a + b, tipo === 'mesa' ? 0 : BOLSA));
      return pedido;
    }
    tienda.pedidos.push(pedidoWeb(libro.ventas.length + 1, carta.cola.id));
    await pasada();
    // The highest id is the new order only because nothing else makes orders between the pass and
    // this query.
    const { id } = local.db.sql.get`SELECT max(id) AS id FROM pedidos` as { id: number };
    return ana.pedido(id);
  }

  // The weight says how many times a play goes into the draw. They add up to 63, so opening a
  // sale, with 8, comes up about once in eight.
  const jugadas: [peso: number, jugada: () => Promise<unknown>][] = [
    [
      8,
      async () => {
        const tipo = uno(['mesa', 'mesa', 'recogida', 'delivery', 'delivery', 'voz', 'web'], azar);
        const { id, total } = await pedir(tipo);
        const venta = libro.abrir(id, total);
        if (tipo === 'voz') deVoz.add(venta);
        apuntar(`${tipo} de ${total}`, venta);
        if (tipo !== 'web') return;
        deLaWeb.add(venta);
        // A web order arrives paid by card, so it enters the ledger as settled and the plays for
        // unpaid sales pass it by.
        libro.cobrar(venta, { metodo: 'tarjeta', importe: total, caja: PRINCIPAL });
      },
    ],
    [
      6,
      () =>
        con(sinPagar, 'cobrar', async (venta) => {
          const { quien, caja } = enCaja();
          // Read before the request, because the ledger entry below lowers it. After part payments
          // this is only the rest.
          const importe = debe(venta);
          await quien.cobrar(venta.id, importe);
          cobrar(venta, { metodo: 'efectivo', importe, caja });
        }),
    ],
    [
      5,
      () =>
        con(sinPagar, 'cobrar una parte', async (venta) => {
          const metodo = uno<MetodoPago>(['efectivo', 'tarjeta'], azar);
          // Half of the time it is the whole debt, so that a part payment also settles the sale;
          // otherwise anything from one cent up.
          const importe = uno([debe(venta), entre(1, debe(venta))], azar);
          const { quien, caja } = enCaja();
          await quien.cobrarParte(venta.id, metodo, { importe });
          cobrar(venta, { metodo, importe, caja });
          conPartes.add(venta);
        }),
    ],
    [
      2,
      () =>
        con(
          (venta) =>
            enPie(venta) && conPartes.has(venta) && !conCierre.has(venta) && !tarjetaEnEfectivo(venta),
          'deshacer',
          async (venta) => {
            // Once a sale is paid and its invoice was made outside, its payments cannot be undone:
            // the request must be refused and the ledger stays as it was. One that is only partly
            // paid goes on below.
            if (!propias && venta.pagada) {
              expect((await ana.delete(`/api/pedidos/${venta.id}/cobros`)).status).toBe(409);
              return;
            }
            const { cobros } = await ana.pedido(venta.id);
            const devuelta = venta.partes.some(({ reembolsado }) => reembolsado);
            // Without an index all payments are undone, which is forced when some of one was
            // already given back. The index serves both `cobros` and the ledger's parts, so the
            // two lists must keep the same order.
            const cual = devuelta || azar() < 0.5 ? undefined : entre(0, cobros.length - 1);
            await ana.deshacer(venta.id, cual === undefined ? cual : cobros[cual]?.id);
            libro.deshacer(venta, cual);
            if (!venta.partes.length) conPartes.delete(venta);
          },
        ),
    ],
    [
      3,
      () =>
        con(pagada, 'añadir a lo cobrado', async ({ id }) => {
          // Neither a new line nor a higher quantity may get into a paid sale. Both must answer
          // 409, and the ledger is not touched.
          const { items } = await ana.pedido(id);
          const [linea] = items;
          const mas = { producto_id: carta.agua.id };
          expect((await ana.post(`/api/pedidos/${id}/items`, mas)).status).toBe(409);
          if (!linea) return;
          const subir = { cantidad: linea.cantidad + 1 };
          expect((await ana.patch(`/api/pedidos/${id}/items/${linea.id}`, subir)).status).toBe(409);
        }),
    ],
    [
      3,
      () =>
        con(
          (venta) => pagada(venta) && !conPartes.has(venta),
          'quitar de lo cobrado',
          async (venta) => {
            const linea = uno((await ana.pedido(venta.id)).items, azar);
            if (!linea) return;
            // Always below what there was; 0 takes the whole line away.
            const cantidad = entre(0, linea.cantidad - 1);
            const { quien, caja } = enCaja();
            const ruta = `/api/pedidos/${venta.id}/items/${linea.id}`;
            if (!propias) return expect((await ana.patch(ruta, { cantidad })).status).toBe(409);
            // Order and tills are read before the change, since both are compared with what comes
            // after it.
            const [antes, habia] = [await ana.pedido(venta.id), esperados()];
            const { total, items, items_anulados } = await quien.lograr('PATCH', ruta, { cantidad });
            // What the screen tells to give back is what leaves the till beside it, and no other one.
            const devuelve = antes.metodo_pago === 'tarjeta' ? 0 : porDevolver(antes, total);
            // With 5000 and 2000 expected, giving back 300 at the second till must leave 5000 and
            // 1700. For a sale paid by card both stay the same.
            expect(esperados()).toEqual(habia.map((n, i) => (cajas[i] === caja ? n - devuelve : n)));
            const quitado = (linea.cantidad - cantidad) * valorDe(linea);
            if (!deVoz.has(venta) && !deLaWeb.has(venta)) expect(total).toBe(venta.total - quitado);
            libro.rebajar(venta, total, caja);
            // With no lines left there is nothing to invoice, so the close-out must find no live
            // invoice for this sale.
            if (!items.length) venta.facturado = null;
            if (cantidad) return;
            // The line just taken away is the last of the cancelled ones. Bringing it back would
            // raise a paid sale, so that is refused too.
            const rescatar = `/api/pedidos/${venta.id}/items-anulados/${items_anulados.at(-1).id}/rescatar`;
            expect((await ana.post(rescatar)).status).toBe(409);
          },
        ),
    ],
    [
      2,
      () =>
        con(sinPagar, 'añadir', async (venta) => {
          const { total } = await ana.anadir(venta.id, { producto_id: carta.cola.id });
          if (!deVoz.has(venta)) expect(total).toBe(venta.total + carta.cola.precio);
          // The ledger takes the new total from the answer, which for a phone order is not checked
          // first.
          venta.total = total;
        }),
    ],
    [
      2,
      () =>
        con(sinPagar, 'quitar y rescatar', async (venta) => {
          // Part payments are kept out of this play. For the rest, a line that goes and comes back
          // must leave the total as it was.
          if (venta.partes.length) return;
          const linea = uno((await ana.pedido(venta.id)).items, azar);
          const ruta = `/api/pedidos/${venta.id}`;
          const { items_anulados } = await ana.lograr('DELETE', `${ruta}/items/${linea.id}`);
          const { id } = items_anulados.at(-1);
          const { total } = await ana.lograr('POST', `${ruta}/items-anulados/${id}/rescatar`);
          // What was agreed by phone gives way to what the lines are worth.
          if (deVoz.has(venta)) venta.total = total;
          expect(total).toBe(venta.total);
        }),
    ],
    [
      2,
      () =>
        con(enPie, 'pasar a domicilio', async (venta) => {
          const { tipo, estado } = await ana.pedido(venta.id);
          if (tipo === 'delivery' || estado === 'entregado' || conPartes.has(venta)) return;
          const entrega = { direccion: 'Calle Mayor 5', nombre: 'Carmen' };
          const { total } = await ana.lograr('POST', `/api/pedidos/${venta.id}/mover-a-delivery`, entrega);
          // Only an unpaid order from a table gains the bag: 900 becomes 915. One to be collected
          // already has it in its total.
          const bolsa = venta.pagada || tipo === 'recogida' ? 0 : BOLSA;
          if (!deVoz.has(venta)) expect(total).toBe(venta.total + bolsa);
          venta.total = total;
        }),
    ],
    [
      2,
      () =>
        con(enPie, 'cancelar', async (venta) => {
          await ana.ponerEstado(venta.id, 'cancelado');
          libro.retirar(venta, 'cancelada');
        }),
    ],
    [
      1,
      () =>
        con(
          ({ fuera }) => fuera === 'cancelada',
          'reactivar',
          async (venta) => {
            await ana.ponerEstado(venta.id, 'entregado');
            libro.reponer(venta);
          },
        ),
    ],
    [
      2,
      () =>
        con(
          (venta) => venta.fuera !== 'borrada' && !enLaCalle(venta),
          'borrar',
          async (venta) => {
            const { vigente } = await leer(`pedido/${venta.id}`);
            // The invoice is noted before the order goes, because `vigenteDe` cannot ask for it by
            // order afterwards.
            if (vigente) facturaDe.set(venta, vigente.id);
            await ana.borrarPedido(venta.id);
            libro.retirar(venta, 'borrada');
          },
        ),
    ],
    [
      2,
      () =>
        con(
          ({ fuera }) => fuera === 'borrada',
          'recuperar',
          async (venta) => {
            // A sale can be deleted and recovered several times; the row not yet restored is the
            // one of the last deletion.
            const { id } = local.db.sql.get`SELECT id FROM pedidos_anulados
              WHERE pedido_id = ${venta.id} AND restaurado_en IS NULL` as { id: number };
            const { pedido } = await ana.lograr('POST', `/api/pedidos/borrados/${id}/recuperar`);
            // An order that was cancelled before it was deleted comes back cancelled, so its money
            // is not put back in the ledger.
            if (pedido.estado === 'cancelado') venta.fuera = 'cancelada';
            else libro.reponer(venta);
          },
        ),
    ],
    [
      3,
      () =>
        con(facturada, 'anular la factura', async (venta) => {
          const devolucion = uno(['salida_caja', 'registrada', null], azar);
          const { quien, caja } = enCaja();
          const ruta = `/api/facturas/${await vigenteDe(venta)}/anular`;
          await quien.lograr('POST', ruta, { motivo: 'Error', devolucion });
          // Cash leaves the till only with 'salida_caja'. In the other two cases the invoice goes
          // and the drawers stay as they are.
          libro.anularFactura(venta, devolucion === 'salida_caja' ? caja : null);
        }),
    ],
    [
      2,
      () =>
        con(
          (venta) => facturada(venta) && !venta.fuera && !conPartes.has(venta) && Number(venta.facturado) > 1,
          'corregir la factura a menos',
          async (venta) => {
            // At least 1 and below the present amount, which is why the filter asks for more than
            // 1: an invoice of 500 ends between 1 and 499. Only the invoiced amount changes, not
            // the sale or its cash.
            const total = entre(1, Number(venta.facturado) - 1);
            const id = await vigenteDe(venta);
            const { forma_pago } = await leer(id);
            await hacer('editar', { id }, { lineas: [linea(total)], forma_pago, motivo: 'Error' });
            venta.facturado = total;
          },
        ),
    ],
    [
      2,
      () =>
        con(facturada, 'factura completa', async (venta) => {
          const id = await vigenteDe(venta);
          if ((await leer(id)).cliente_nif) return;
          // The full invoice takes over as the live one, so its id replaces the one noted, for the
          // case that the sale is deleted later. The amount stays the same.
          facturaDe.set(venta, (await hacer('completa', { id }, { cliente: EMPRESA })).id);
        }),
    ],
    [
      3,
      () =>
        con(
          (venta) => !venta.fuera && !enLaCalle(venta),
          'salir',
          async (venta) => {
            if ((await ana.pedido(venta.id)).tipo !== 'delivery') return;
            const repartidor = uno(repartidores, azar);
            await ana.ponerEstado(venta.id, 'listo');
            await sacar(venta.id, repartidor);
            // Overwrites whoever had it before, so later cash goes to the last driver.
            repartidorDe.set(venta, repartidor);
          },
        ),
    ],
    [
      2,
      () =>
        con(enLaCalle, 'volver sin entregar', async (venta) => {
          await ana.ponerEstado(venta.id, 'pendiente');
          repartidorDe.delete(venta);
        }),
    ],
    [
      2,
      () =>
        con(
          (venta) => estadoDe(venta) === 'pendiente',
          'entregar en el local',
          ({ id }) => ana.ponerEstado(id, 'entregado'),
        ),
    ],
    [
      1,
      () =>
        con(
          (venta) => enLaCalle(venta) && sinPagar(venta),
          'entregar sin cobrar',
          ({ id }) => ana.ponerEstado(id, 'entregado'),
        ),
    ],
    [
      2,
      () =>
        con(
          (venta) => enLaCalle(venta) && sinPagar(venta),
          'cobrar en la puerta',
          async (venta) => {
            const importe = debe(venta);
            // The diary has just grown by one line for this play, so its length is a number that
            // no other charge has used. The amount goes out in euros: 1250 cents are sent as 12.5.
            const cobro = { cobro_id: diario.length, pedido_id: venta.id, importe: importe / 100 };
            expect((await central.avisar('/api/cobros/efectivo/notify', cobro)).status).toBe(200);
            cobrar(venta, { metodo: 'efectivo', importe, caja: PRINCIPAL });
          },
        ),
    ],
    [
      2,
      async () => {
        const repartidor = uno(repartidores, azar);
        // Chosen before the request, because coming back changes the state that `enLaCalle` reads.
        const suyas = libro.ventas.filter(
          (venta) => repartidorDe.get(venta) === repartidor && enLaCalle(venta),
        );
        if (!suyas.length) return;
        diario.push(`vuelve el repartidor ${repartidor}`);
        await ana.lograr('POST', `${REPARTIDORES}/${repartidor}/vuelta`);
        // Coming back settles what was still open: the orders not yet paid count as cash taken by
        // this driver.
        for (const venta of suyas.filter(sinPagar)) {
          cobrar(venta, { metodo: 'efectivo', importe: debe(venta), caja: PRINCIPAL });
        }
      },
    ],
    [
      1,
      async () => {
        const repartidor = uno(repartidores, azar);
        if (libro.ventas.some((venta) => repartidorDe.get(venta) === repartidor && enLaCalle(venta))) return;
        diario.push(`acaba el turno de ${repartidor}`);
        // Pending orders that are still his are taken off him first, so the shift ends with
        // nothing assigned.
        for (const { id } of libro.ventas.filter((venta) => estadoDe(venta) === 'pendiente')) {
          if ((await ana.pedido(id)).repartidor_id === repartidor) await asignar(id, null);
        }
        const { cierre } = await ana.lograr('POST', `${REPARTIDORES}/${repartidor}/cierre-turno`);
        // Compared before `liquidar`, which settles in the ledger what he carries.
        expect(cierre.efectivoTotal).toBe(libro.lleva(repartidor));
        libro.liquidar(repartidor);
        for (const [venta, quien] of repartidorDe) if (quien === repartidor) repartidorDe.delete(venta);
        // The new shift starts a second after the old one ended, so the two cannot share a moment.
        avanzar(1);
        await ana.lograr('POST', `${REPARTIDORES}/${repartidor}/turno`, { en_turno: true });
      },
    ],
    [
      1,
      () =>
        con(
          (venta) => deLaWeb.has(venta) && venta.fuera !== 'borrada',
          'rechazar',
          async (venta) => {
            await ana.lograr('POST', `/api/cartaweb/pedidos/${venta.id}/rechazar`);
            // An invoice made outside has already been sent and still shows up in
            // `facturadoFuera`, so there the ledger keeps its amount.
            if (propias) venta.facturado = null;
            libro.retirar(venta, 'cancelada');
          },
        ),
    ],
    [
      2,
      async () => {
        const importe = entre(1, 5000);
        const { quien, caja } = enCaja();
        const entra = azar() < 0.5;
        await (entra ? quien.meter(importe) : quien.sacar(importe));
        libro.meter(caja, entra ? importe : -importe);
      },
    ],
  ];
  // For a deleted sale only the noted id is left. The callers make sure that there is an invoice.
  const vigenteDe = async (venta: Venta): Promise<number> =>
    venta.fuera === 'borrada'
      ? (facturaDe.get(venta) as number)
      : (await leer(`pedido/${venta.id}`)).vigente.id;

  /** What was invoiced outside, each sale once; a record's VAT and bases add up to it. */
  function facturadoFuera(): number[] {
    if (factura === 'el proveedor') {
      // Rounded line by line, since euros times 100 may fall just short: 0.29 gives
      // 28.999999999999996, which has to count as 29.
      return hacienda.llamadas.map(({ cuerpo }) =>
        JSON.parse(cuerpo).items.reduce(
          (suma: number, linea: { total_amount: number }) => suma + Math.round(linea.total_amount * 100),
          0,
        ),
      );
    }
    return registros().map(({ xml_firmado, importe_total }) => {
      const partes = xml_firmado.matchAll(/<sf:(?:BaseImponibleOimporteNoSujeto|CuotaRepercutida)>(.*?)</g);
      const suma = [...partes].reduce((total, [, importe]) => total + Math.round(Number(importe) * 100), 0);
      expect(suma).toBe(importe_total);
      return importe_total;
    });
  }

  async function comprobar(caja: string): Promise<void> {
    diario.push(`cierre de ${caja}`);
    const cierre = crearCierre(local.db, { caja, efectivoContado: 0 });
    // The drawer is read before `libro.cerrar` starts a new period for this till. The counted cash
    // of 0 does not matter, as only the expected figures are compared.
    const { efectivo, tarjeta } = libro.cajon(caja);
    expect([cierre.efectivo_esperado, cierre.ventas_tarjeta]).toEqual([efectivo, tarjeta]);
    libro.cerrar(caja);
    const netos = [
      (await informe('cajas', DIAS)).dice['Efectivo neto movido'],
      (await informe('cierre', DIAS)).dice[NETO],
    ];
    // The two reports count differently: one takes in all cash moved, the other only that of
    // settled sales.
    expect(netos).toEqual([libro.neto({ soloSaldadas: false }), libro.neto({ soloSaldadas: true })]);
    // From here on these sales can no longer be picked for undoing a payment, whichever till took
    // the money.
    for (const venta of libro.ventas) if (venta.partes.length) conCierre.add(venta);
    if (!propias) {
      const facturado = libro.ventas.flatMap(({ facturado: importe }) => importe ?? []);
      // Without a compare function numbers are sorted as text, which does no harm here because
      // both sides are sorted alike. Sales without an invoice drop out as empty lists.
      expect(facturadoFuera().sort()).toEqual(facturado.sort());
      expect(local.db.sql.all`SELECT id FROM fact_facturas`).toEqual([]);
    }
    for (const venta of propias
      ? libro.ventas.filter(({ fuera, pagada: cobrada }) => cobrada && fuera !== 'borrada')
      : []) {
      const { facturas } = await leer(`pedido/${venta.id}`);
      const vigentes = facturas.filter(({ estado }: { estado: string }) => estado === 'emitida');
      const totales = vigentes.map(({ total }: { total: number }) => total);
      // Exactly one live invoice with the ledger's amount, or none; a second one would fail. The
      // id is in the list only so that a failure tells which sale it was.
      expect([venta.id, ...totales]).toEqual([
        venta.id,
        ...(venta.facturado === null ? [] : [venta.facturado]),
      ]);
    }
    for (const repartidor of repartidores) {
      const { efectivoTotal, efectivoEstimado } = await ana.lograr(
        'GET',
        `${REPARTIDORES}/${repartidor}/liquidacion`,
      );
      // The estimate is taken off the total, and what remains must be the cash that the ledger
      // says he carries.
      expect([repartidor, efectivoTotal - efectivoEstimado]).toEqual([repartidor, libro.lleva(repartidor)]);
    }
  }

  const bolsa = jugadas.flatMap(([peso, jugada]) => Array.from({ length: peso }, () => jugada));
  try {
    for (let cierre = 0; cierre < CIERRES; cierre++) {
      for (let n = 0; n < JUGADAS; n++) {
        avanzar(entre(1, 300));
        await uno(bolsa, azar)();
        // Work still running in the background has to end before the next play, or the same seed
        // could give different days.
        await local.todoHecho();
      }
      avanzar(60);
      // The date is a day ahead when the till is closed, and is put right afterwards.
      const adelantado = cierre > 0 && azar() < 0.4;
      if (adelantado) avanzar(DIA);
      diario.push(adelantado ? 'con la fecha adelantada' : 'con su fecha');
      // A till that was never closed counts its business day alone.
      const abierta = cierre > 0 ? entre(0, 3) : cajas.length;
      for (const caja of cajas.filter((_, n) => n !== abierta)) await comprobar(caja);
      if (adelantado) avanzar(-DIA);
    }
  } catch (error) {
    console.error(`SEMILLA=${semilla}\n${diario.join('\n')}`);
    throw error;
  } finally {
    // The clock is put back even after a failure, so the next seed starts from the real time.
    pasado.volver();
  }
});
