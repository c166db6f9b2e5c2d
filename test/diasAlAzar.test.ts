// Random days at the till beside a ledger of what changed hands. After each close-out the till, the invoices and the
// drivers have to say what the ledger says. A failure prints its seed; SEMILLA=7 plays that one again.
import { expect, test } from 'vitest';
import type { MetodoPago, PedidoCompleto } from '../comun/tipos/pedido.ts';
import { crearCierre } from '../server/services/caja/cajaService.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { crearPedidoVoz } from '../server/services/telefono/pedidosVoz.ts';
import { azarDe, uno } from './azar.ts';
import { viajarAlPasado } from './casaPepa/pasado.ts';
import { ana, carta, local } from './escena.ts';
import { abrirConTienda, pasada, tienda } from './escenaWeb.ts';
import { EMPRESA, hacer, leer } from './facturacion.ts';
import { debe, Libro, type Venta } from './libroDeCaja.ts';
import { ponerEnTurno, REPARTIDORES, sacar } from './reparto.ts';
import { pedidoWeb } from './tiendaWeb.ts';

abrirConTienda();

const SEMILLAS = (process.env.SEMILLA ?? '1,2').split(',').map(Number);
const DIA = 24 * 3600;
const CIERRES = 4;
const JUGADAS = 25;

test.each(SEMILLAS)('random days add up to the cent: SEMILLA=%i', async (semilla) => {
  const azar = azarDe(semilla);
  const entre = (min: number, max: number) => min + Math.floor(azar() * (max - min + 1));
  const libro = new Libro();
  const diario: string[] = [];
  const apuntar = (que: string, { id }: { id: number }) => diario.push(`${que}: ${id}`);

  const pasado = viajarAlPasado(local.db);
  const avanzar = (segundos: number) => pasado.irA(new Date(Date.now() + segundos * 1000));
  pasado.irA(new Date(2026, 4, 5, 12));
  // A charge that every order to take away has, and no paid one gets.
  setConfig(local.db, 'cargo_bolsa_activo', 'si');
  const repartidores = [await ponerEnTurno('Luis'), await ponerEnTurno('Eva')];
  /** Who last took it out, while his shift lasts. */
  const repartidorDe = new Map<Venta, number>();
  const [deLaWeb, deVoz] = [new Set<Venta>(), new Set<Venta>()];
  const conPartes = new Set<Venta>();
  const facturaDe = new Map<Venta, number>();

  const estadoDe = ({ id }: Venta) => local.db.sql.get`SELECT estado FROM pedidos WHERE id = ${id}`?.estado;
  const enLaCalle = (venta: Venta) => estadoDe(venta) === 'en_reparto';
  const enPie = ({ fuera }: Venta) => !fuera;
  const sinPagar = (venta: Venta) => !venta.pagada && !venta.fuera;
  const pagada = (venta: Venta) => venta.pagada && !venta.fuera;
  const facturada = ({ pagada: cobrada, facturado }: Venta) => cobrada && facturado !== null;
  /** With one of the sales that it fits, if there is any. */
  async function con(
    vale: (venta: Venta) => boolean,
    que: string,
    jugada: (venta: Venta) => Promise<unknown>,
  ) {
    const posibles = libro.ventas.filter(vale);
    if (!posibles.length) return;
    const venta = uno(posibles, azar);
    apuntar(que, venta);
    await jugada(venta);
  }

  const lineas = () =>
    [carta.agua, carta.cola, carta.hamburguesa]
      .filter((_, n) => n === 2 || azar() < 0.5)
      .map(({ id }) => ({ producto_id: id, cantidad: entre(1, 3) }));

  async function pedir(tipo: string): Promise<PedidoCompleto> {
    if (tipo === 'voz') {
      const pedidoTexto = [{ nombre: 'Paella', cantidad: entre(1, 3), precio: 9.5 }, 'Flan'];
      return crearPedidoVoz(local.db, { tipo: 'recogida', pedidoTexto, precioTotal: entre(900, 4000) / 100 });
    }
    if (tipo !== 'web') {
      const regalo = azar() < 0.2 ? [{ producto_id: carta.agua.id, invitacion: 'invitacion' as const }] : [];
      const direccion = tipo === 'delivery' ? 'Calle Mayor 5' : null;
      return ana.crearPedido({ tipo: tipo as 'mesa', direccion, items: [...lineas(), ...regalo] });
    }
    tienda.pedidos.push(pedidoWeb(libro.ventas.length + 1, carta.cola.id));
    await pasada();
    const { id } = local.db.sql.get`SELECT max(id) AS id FROM pedidos` as { id: number };
    return ana.pedido(id);
  }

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
        libro.cobrar(venta, 'tarjeta', total);
      },
    ],
    [
      6,
      () =>
        con(sinPagar, 'cobrar', async (venta) => {
          await ana.cobrar(venta.id);
          libro.cobrar(venta, 'efectivo', debe(venta), repartidorDe.get(venta));
        }),
    ],
    [
      5,
      () =>
        con(sinPagar, 'cobrar una parte', async (venta) => {
          const metodo = uno<MetodoPago>(['efectivo', 'tarjeta'], azar);
          const importe = uno([debe(venta), entre(1, debe(venta))], azar);
          await ana.cobrarParte(venta.id, metodo, { importe });
          libro.cobrar(venta, metodo, importe, repartidorDe.get(venta));
          conPartes.add(venta);
        }),
    ],
    [
      2,
      () =>
        con(
          (venta) => enPie(venta) && conPartes.has(venta) && venta.partes.every(({ contada }) => !contada),
          'deshacer',
          async (venta) => {
            await ana.deshacer(venta.id);
            libro.deshacer(venta);
            conPartes.delete(venta);
          },
        ),
    ],
    [
      3,
      () =>
        con(pagada, 'añadir a lo cobrado', async ({ id }) => {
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
            const cantidad = entre(0, linea.cantidad - 1);
            const ruta = `/api/pedidos/${venta.id}/items/${linea.id}`;
            const { total, items } = await ana.lograr('PATCH', ruta, { cantidad });
            libro.rebajar(venta, total);
            if (!items.length) venta.facturado = null;
          },
        ),
    ],
    [
      2,
      () =>
        con(sinPagar, 'añadir', async (venta) => {
          venta.total = (await ana.anadir(venta.id, { producto_id: carta.cola.id })).total;
        }),
    ],
    [
      2,
      () =>
        con(sinPagar, 'quitar y rescatar', async (venta) => {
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
          if (venta.pagada) expect(total).toBe(venta.total);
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
            const { id } = local.db.sql.get`SELECT id FROM pedidos_anulados
              WHERE pedido_id = ${venta.id} AND restaurado_en IS NULL` as { id: number };
            const { pedido } = await ana.lograr('POST', `/api/pedidos/borrados/${id}/recuperar`);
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
          await hacer('anular', { id: await vigenteDe(venta) }, { motivo: 'Error', devolucion });
          libro.anularFactura(venta, devolucion === 'salida_caja');
        }),
    ],
    [
      2,
      () =>
        con(facturada, 'factura completa', async (venta) => {
          const id = await vigenteDe(venta);
          if ((await leer(id)).cliente_nif) return;
          facturaDe.set(venta, (await hacer('completa', { id }, { cliente: EMPRESA })).id);
        }),
    ],
    [
      3,
      () =>
        con(
          (venta) => !venta.fuera && !enLaCalle(venta) && venta.partes.every(({ repartidor }) => !repartidor),
          'salir',
          async (venta) => {
            if ((await ana.pedido(venta.id)).tipo !== 'delivery') return;
            const repartidor = uno(repartidores, azar);
            await ana.ponerEstado(venta.id, 'listo');
            await sacar(venta.id, repartidor);
            repartidorDe.set(venta, repartidor);
          },
        ),
    ],
    [
      2,
      async () => {
        const repartidor = uno(repartidores, azar);
        const suyas = libro.ventas.filter(
          (venta) => repartidorDe.get(venta) === repartidor && enLaCalle(venta),
        );
        if (!suyas.length) return;
        diario.push(`vuelve el repartidor ${repartidor}`);
        await ana.lograr('POST', `${REPARTIDORES}/${repartidor}/vuelta`);
        for (const venta of suyas.filter(sinPagar)) libro.cobrar(venta, 'efectivo', debe(venta), repartidor);
      },
    ],
    [
      1,
      async () => {
        const repartidor = uno(repartidores, azar);
        if (libro.ventas.some((venta) => repartidorDe.get(venta) === repartidor && enLaCalle(venta))) return;
        diario.push(`acaba el turno de ${repartidor}`);
        const { cierre } = await ana.lograr('POST', `${REPARTIDORES}/${repartidor}/cierre-turno`);
        expect(cierre.efectivoTotal).toBe(libro.lleva(repartidor));
        libro.liquidar(repartidor);
        for (const [venta, quien] of repartidorDe) if (quien === repartidor) repartidorDe.delete(venta);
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
            venta.facturado = null;
            libro.retirar(venta, 'cancelada');
          },
        ),
    ],
    [
      2,
      async () => {
        const importe = entre(1, 5000);
        if (azar() < 0.5) {
          await ana.meter(importe);
          libro.mover(importe);
        } else {
          await ana.sacar(importe);
          libro.mover(-importe);
        }
      },
    ],
  ];
  const vigenteDe = async (venta: Venta): Promise<number> =>
    venta.fuera === 'borrada'
      ? (facturaDe.get(venta) as number)
      : (await leer(`pedido/${venta.id}`)).vigente.id;

  async function comprobar(): Promise<void> {
    const cierre = crearCierre(local.db, { efectivoContado: 0 });
    const { efectivo, tarjeta } = libro.periodo;
    expect([cierre.efectivo_esperado, cierre.ventas_tarjeta]).toEqual([efectivo, tarjeta]);
    libro.cerrar();
    for (const venta of libro.ventas.filter(({ fuera, pagada: cobrada }) => cobrada && fuera !== 'borrada')) {
      const { facturas } = await leer(`pedido/${venta.id}`);
      const vigentes = facturas.filter(({ estado }: { estado: string }) => estado === 'emitida');
      const totales = vigentes.map(({ total }: { total: number }) => total);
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
      expect([repartidor, efectivoTotal - efectivoEstimado]).toEqual([repartidor, libro.lleva(repartidor)]);
    }
  }

  const bolsa = jugadas.flatMap(([peso, jugada]) => Array.from({ length: peso }, () => jugada));
  try {
    for (let cierre = 0; cierre < CIERRES; cierre++) {
      for (let n = 0; n < JUGADAS; n++) {
        avanzar(entre(1, 300));
        await uno(bolsa, azar)();
        await local.todoHecho();
      }
      avanzar(60);
      // The date is a day ahead when the till is closed, and is put right afterwards.
      const adelantado = cierre > 0 && azar() < 0.4;
      if (adelantado) avanzar(DIA);
      diario.push(adelantado ? 'cierre adelantado' : 'cierre');
      await comprobar();
      if (adelantado) avanzar(-DIA);
    }
  } catch (error) {
    console.error(`SEMILLA=${semilla}\n${diario.join('\n')}`);
    throw error;
  } finally {
    pasado.volver();
  }
});
