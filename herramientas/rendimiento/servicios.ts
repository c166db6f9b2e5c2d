/*
 * Times the server's services by calling them directly on a database, with no HTTP between, and
 * prints each result beside its budget. The synchronous ones run on the given connection, while
 * reports and analytics go through a reader opened on the same path. All the parts share one
 * database that grows and changes along the way, so their order matters: open orders come before
 * the board, paid ones before closing the till, and reports before the delivery part rewrites
 * stored orders. Jobs that would use up their own data run between BEGIN and ROLLBACK, so each
 * repetition starts from the same state.
 */
import { ESTADOS, type NuevoPedido } from '../../comun/tipos/pedido.ts';
import { type Base, lista, transaccion } from '../../server/db/sqlite.ts';
import { crearLector } from '../../server/lector/lector.ts';
import { crearCierre } from '../../server/services/caja/cierresCaja.ts';
import { resumenCajas } from '../../server/services/caja/saldosCaja.ts';
import { exportarCarta, exportarTodasLasCartas } from '../../server/services/cartas/exportarCarta.ts';
import { planDeImportacion } from '../../server/services/cartas/planDeImportacion.ts';
import { construirCarta } from '../../server/services/cartaWeb/construirCarta.ts';
import { listarProductos } from '../../server/services/catalogo/productosService.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { INFORMES } from '../../server/services/informes/catalogo.ts';
import { createPedido } from '../../server/services/pedidos/alta/crearPedido.ts';
import { marcarPagado } from '../../server/services/pedidos/cambios/estadosPedido.ts';
import {
  listarHistorial,
  listarPedidosCompletos,
  listarTablero,
} from '../../server/services/pedidos/lectura/listasPedidos.ts';
import { getPedidoCompleto } from '../../server/services/pedidos/lectura/pedidoCompleto.ts';
import { usoParaHeartbeat } from '../../server/services/red/revocarTerminales.ts';
import {
  crearRepartidor,
  listarRepartidores,
  ponerEnTurno,
} from '../../server/services/reparto/repartidoresService.ts';
import { asignar, sacarPedidoAReparto, salirARepartir } from '../../server/services/reparto/salidas.ts';
import { cartaParaVoz } from '../../server/services/telefono/cartaAgente.ts';
import { crearTelefonosDeLlamada } from '../../server/services/telefono/telefonosDeLlamada.ts';
import { decidirLlamada } from '../../server/services/telefono/vozInterna.ts';
import { contar } from '../../server/services/tunel/protocolo/colaEventos.ts';
import { estadoConfig } from '../../server/services/tunel/protocolo/configRemota.ts';
import { puestaEnMarcha, ultimoPedido } from '../../server/services/tunel/protocolo/puestaEnMarcha.ts';
import { hoyYMD } from '../../server/utils/fechas.ts';
import { relojDelSistema } from '../../server/utils/reloj.ts';
import { hace, PEDIDOS, PRODUCTOS } from './base.ts';
import { decirTrabajo, type Medida, mediana, medir, medirLectura } from './medir.ts';

const ABIERTOS = 300;
const PAGADOS = 500;
const CLIENTES = 20_000;
const REPARTIDORES = 15;
const PEDIDOS_POR_TURNO = 20;
/**
 * Budgets are in milliseconds. The longer the period, the fewer the repetitions: nine readings
 * give the fifth as median, while the year's single reading is its own median and prints no worst
 * value.
 */
const PERIODOS = [
  { nombre: 'un día', dias: 1, presupuesto: 50, veces: 9 },
  { nombre: 'un mes', dias: 31, presupuesto: 300, veces: 5 },
  { nombre: 'un año', dias: 365, presupuesto: 3000, veces: 1 },
];

export async function medirServicios(db: Base, pedido: NuevoPedido): Promise<void> {
  // Prepared outside any timing. The ids are kept because the reading of a single order needs one
  // that exists.
  const abiertos = Array.from({ length: ABIERTOS }, () => createPedido(db, pedido).id);

  // Nothing is rolled back here: the 31 runs leave 31 more orders, so 331 have been created by the
  // time the board is read.
  medir('Crear un pedido de diez líneas', 20, () => createPedido(db, pedido));
  medir('Leer un pedido', 3, () => getPedidoCompleto(db, abiertos[7] as number));
  medir(`El tablero con ${ABIERTOS} pedidos abiertos`, 100, () => listarTablero(db));
  // Spreading the result into an array forces each row to be produced inside the timed call. If
  // the list were produced lazily, returning it unread would measure almost nothing.
  medir('La lista de los pedidos de hoy', 100, () => [
    ...listarPedidosCompletos(db, { estados: [...ESTADOS], desde: hoyYMD() }),
  ]);
  medir('El historial de un día', 100, () => [...listarHistorial(db, { desde: hace(30) })]);
  medir(`La carta (${PRODUCTOS} productos, ${PRODUCTOS * 7.5} opciones)`, 100, () => listarProductos(db));
  // With each product marked visible, the web menu is built at its full size. The change stays for
  // everything measured afterwards.
  db.exec('UPDATE productos SET visible_web = 1');
  // Turning the menu into text is part of the measured cost.
  medir('La carta web', 60, () => JSON.stringify(construirCarta(db).carta));
  medir('Exportar las cuatro cartas', 50, () => exportarTodasLasCartas(db));
  // Exported once, outside the timing, so that the next figure covers the plan and not the export.
  // The plan is drawn up against the same menu that the file came from.
  const archivo = exportarCarta(db);
  medir('Previsualizar el archivo de la carta', 100, () => planDeImportacion(db, archivo, 'sustituir'));
  // The five reads share one budget: 5 ms for all of them together, not for each.
  medir('Las consultas de un latido al master', 5, () =>
    [estadoConfig, ultimoPedido, puestaEnMarcha, usoParaHeartbeat, contar].map((leer) => leer(db)),
  );

  // Gives the till a night's takings to add up and close. These orders are committed, so the
  // reports that follow can see them as well.
  for (let n = 0; n < PAGADOS; n++) marcarPagado(db, createPedido(db, pedido).id);
  medir('Los saldos de las cajas', 50, () => resumenCajas(db));
  medir(`Cerrar la caja de una noche de ${PAGADOS} pedidos`, 300, () => {
    // Without the rollback, the first run would close the till and the other 30 would find nothing
    // left to close. The figure includes beginning and undoing the transaction.
    db.exec('BEGIN');
    crearCierre(db, { efectivoContado: 0 });
    db.exec('ROLLBACK');
  });

  // Awaited before the delivery part, which changes the type and the courier of stored orders and
  // would otherwise alter what the reports read.
  await medirInformes(db);
  medirReparto(db, pedido);
  medirTelefono(db);
}

/** Through the reader thread, as the routes ask for them. */
async function medirInformes(db: Base): Promise<void> {
  const lector = crearLector(db.ruta);
  // An unmeasured warm-up: `medirLectura` keeps its first reading, so without this the starting of
  // the reader would fall on the first report of the shortest period.
  await lector.cuerpo('informePdf', 'cierre', {});
  for (const { nombre, dias, presupuesto, veces } of PERIODOS) {
    // Both ends are given as days back, and for `un día` they are the same one, `hace(1)`. No
    // period reaches up to `hace(0)`.
    const rango = { desde: hace(dias), hasta: hace(1) };
    const leer = (lectura: () => Promise<unknown>) => medirLectura(veces, lectura);
    const informes: { id: string; medidas: Medida[]; ms: number }[] = [];
    for (const { id } of INFORMES) {
      const medidas = await leer(() => lector.cuerpo('informe', id, rango));
      informes.push({ id, medidas, ms: mediana(medidas.map(({ ms }) => ms)) });
    }
    // Slowest first by median elapsed time. All the reports are run, but just the first three are
    // printed, so a different set may appear from one run or period to the next.
    informes.sort((a, b) => b.ms - a.ms);
    for (const { id, medidas } of informes.slice(0, 3)) {
      decirTrabajo(`De los informes más lentos de ${nombre}, «${id}»`, presupuesto, medidas);
    }
    const comparada = { periodo: 'personalizado', ...rango, comparar: 'anterior' };
    decirTrabajo(
      `La analítica de ${nombre}, comparada`,
      presupuesto,
      await leer(() => lector.cuerpo('analitica', comparada)),
    );
    for (const id of ['cierre', 'libro-facturas']) {
      decirTrabajo(
        `El PDF de «${id}» de ${nombre}`,
        presupuesto,
        await leer(() => lector.cuerpo('informePdf', id, rango)),
      );
    }
  }
  lector.cerrar();
}

/** It comes last, since it turns the whole history into deliveries. */
function medirReparto(db: Base, pedido: NuevoPedido): void {
  const aDomicilio = () => createPedido(db, { ...pedido, tipo: 'delivery', direccion: 'Calle Mayor 5' }).id;
  // The whole preparation is one transaction, which spares a commit for each of its more than 300
  // orders. It hands back the id of the courier who is left with orders still to take out.
  const libre = transaccion(db, () => {
    const ids = Array.from(
      { length: REPARTIDORES },
      (_, n) => crearRepartidor(db, { nombre: `Moto ${n}` }).id,
    );
    // Spreads the stored orders among the couriers. The ids travel as one JSON list and `id % 15`
    // picks a position from 0 to 14: order 31 goes to position 1, the second courier. The cast
    // matters because `->>` needs an integer to index an array.
    db.sql.run`UPDATE pedidos SET tipo = 'delivery', hora_salida = created_at,
      repartidor_id = ${lista(ids)} ->> CAST(id % ${REPARTIDORES} AS INTEGER) WHERE id <= ${PEDIDOS}`;
    for (const id of ids) {
      ponerEnTurno(db, id);
      // The 20 orders are created before the first one leaves. Each is taken out and then paid, so
      // they count in the courier's shift without staying open.
      for (const suyo of Array.from({ length: PEDIDOS_POR_TURNO }, aDomicilio)) {
        sacarPedidoAReparto(db, suyo, id);
        marcarPagado(db, suyo);
      }
    }
    // These four are assigned but have not left. They are the load that the measured departure of
    // the first courier takes out.
    for (const suyo of Array.from({ length: 4 }, aDomicilio)) asignar(db, suyo, ids[0]);
    return ids[0] as number;
  });
  medir(`${REPARTIDORES} repartidores con ${PEDIDOS_POR_TURNO} pedidos en su turno`, 10, () =>
    listarRepartidores(db),
  );
  // Undone after each run, so the four orders are waiting again for the next one.
  medir('Salir a repartir con cuatro pedidos', 20, () => {
    db.exec('BEGIN');
    salirARepartir(db, libre);
    db.exec('ROLLBACK');
  });
}

/** A caller hears silence while this runs. */
function medirTelefono(db: Base): void {
  // Fills the table in a single statement. The step of 37 gives each customer a different number,
  // from +34600000037 for the first to +34600740000 for the last.
  db.sql.run`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${CLIENTES})
    INSERT INTO clientes (nombre, telefono) SELECT 'Cliente ' || i, '+34' || (600000000 + i * 37) FROM n`;
  setConfig(db, 'telefono_umbral', 0);
  const telefonos = crearTelefonosDeLlamada(relojDelSistema);
  // The caller is the last customer inserted: 600,000,000 + 20,000 × 37 is 600740000, here without
  // the prefix that the table stores. `telefonos` is shared by the 31 calls, so whatever it keeps
  // carries over from one to the next.
  medir(`Atender una llamada con ${CLIENTES} clientes`, 20, () =>
    decidirLlamada(db, { telefono: String(600_000_000 + CLIENTES * 37) }, telefonos),
  );
  medir('La carta de la voz', 60, () => cartaParaVoz(db, 'domicilio'));
}
