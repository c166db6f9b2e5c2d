// A whole furnished restaurant, with its past and its open orders: what `npm run demo` opens.
import { guardarCocina } from '../../../server/services/cocinas/cocinasService.ts';
import { setConfig } from '../../../server/services/config/configService.ts';
import { guardar } from '../../../server/services/impresion/politicaImpresion.ts';
import { crearCamarero } from '../../../server/services/personal/camarerosService.ts';
import { ponerCodigo } from '../../../server/services/personal/fichajesCamarerosService.ts';
import { crearRepartidor } from '../../../server/services/reparto/repartidoresService.ts';
import { opcion } from '../carta.ts';
import type { Restaurante } from '../restaurante.ts';
import { servirCarta } from './carta.ts';
import { type Casa, trabajar } from './jornada.ts';
import { viajarAlPasado } from './pasado.ts';

/**
 * Written one by one through `setConfig`. The printer named here is the first of `IMPRESORAS`, so
 * the two change together.
 */
const AJUSTES = {
  asistente_pendiente: 'no',
  local_nombre: 'Casa Pepa',
  impresora_nombre: 'Barra',
  fact_emisor_nombre: 'Casa Pepa, S. L.',
  local_nif: 'B00000000',
  local_direccion: 'Plaza Mayor 7, 42002 Soria',
  fact_emisor_telefono: '600000000',
};
/**
 * Cocina and Horno are also written out in `amueblar`, where each kitchen gets its printer. A name
 * changed in one place alone would leave a kitchen pointing at a printer that is not in this list.
 */
export const IMPRESORAS = ['Barra', 'Cocina', 'Horno'];
/**
 * Name and clock-in code. The order counts: `dejarPedidosAbiertos` gives its table orders to the
 * first and the second.
 */
const CAMAREROS = { Ana: '2468', Luis: '1357', Marta: '9051' };
const REPARTIDORES = ['Dani', 'Sara'];
const PROVEEDORES = [
  { nombre: 'Panadería El Horno', categoria: 'Pan', telefono: '600000011', forma_pago: 'efectivo' },
  { nombre: 'Frutas del Duero', categoria: 'Fruta y verdura', telefono: '600000012', forma_pago: 'efectivo' },
];

/** `dias`: how many days it has been open before today. */
export async function abrirCasaPepa(local: Restaurante, dias: number): Promise<void> {
  // Read before the clock is moved, so it holds the real present. `hace` gives midnight, local
  // time, n calendar days back; Date carries a day below 1 into the month before, so five days
  // before 3 March falls in February.
  const ahora = new Date();
  const hace = (n: number) => new Date(ahora.getFullYear(), ahora.getMonth(), ahora.getDate() - n);
  const pasado = viajarAlPasado(local.db);
  try {
    // The clock moves before the furnishing, so that waiters, menu and suppliers date from the
    // first day and not from after their own sales.
    pasado.irA(hace(dias));
    const casa = { ...(await amueblar(local)), pasado };
    // From the oldest day to yesterday, so each close-out finds the earlier ones done. `n` is also
    // the seed: the day that lies n days back draws the same row of numbers on each run.
    for (let n = dias; n > 0; n--) await trabajar(casa, hace(n), n);
    // Today's last sale must have had time to be served and paid.
    await trabajar(casa, hace(0), 0, Math.max(0, ahora.getHours() - 1));
    // At 15:05 the simulated work starts nothing after 14:00, and a delivery takes 44 minutes at
    // most, so all is over by 14:44. The first open order is then dated 14:47.
    await dejarPedidosAbiertos(casa, ahora);
  } finally {
    // Runs after a failure too; otherwise the process would be left with its clock standing in the
    // past.
    pasado.volver();
  }
}

/**
 * Sets up everything that `Casa` needs except the clock, which the caller adds. The kitchens are
 * named before `servirCarta` assigns families to them.
 */
async function amueblar(local: Restaurante): Promise<Omit<Casa, 'pasado'>> {
  const { db } = local;
  const barra = local.persona('barra');
  for (const [clave, valor] of Object.entries(AJUSTES)) setConfig(db, clave, valor);
  guardarCocina(db, 1, { nombre: 'Cocina', impresora: 'Cocina' });
  guardarCocina(db, 2, { nombre: 'Horno', impresora: 'Horno' });
  // Promise.all keeps the order of `PROVEEDORES`, whichever answer arrives first.
  const proveedores = await Promise.all(
    PROVEEDORES.map((ficha) => barra.lograr('POST', '/api/proveedores', ficha)),
  );
  return {
    local,
    barra,
    plato: servirCarta(db),
    camareros: Object.entries(CAMAREROS).map(([nombre, codigo]) => {
      // The code is kept beside the id because clocking in sends the code, while orders carry the
      // id.
      const { id } = crearCamarero(db, nombre);
      ponerCodigo(db, id, codigo);
      return { id, codigo };
    }),
    repartidores: REPARTIDORES.map((nombre) => crearRepartidor(db, { nombre }).id),
    proveedores: proveedores.map(({ id }) => id),
  };
}

/**
 * Leaves five orders at different stages, created from the oldest to the newest so that ids and
 * times run the same way.
 */
async function dejarPedidosAbiertos(casa: Casa, ahora: Date): Promise<void> {
  const { local, barra, plato, pasado, camareros, repartidores } = casa;
  // Set after the history is written, so the simulated days don't run under this printing policy;
  // the orders below do.
  for (const tipo of ['mesa', 'recogida', 'delivery'])
    guardar(local.db, tipo, { cocina1_cuando: 'entrar', cocina2_cuando: 'entrar' });
  // Moves the clock and leaves it there, so whatever follows a call happens at that order's moment
  // until the next call.
  const pedir = (haceMinutos: number, pedido: Parameters<typeof barra.crearPedido>[0]) => {
    pasado.irA(new Date(ahora.getTime() - haceMinutos * 60_000));
    return barra.crearPedido(pedido);
  };
  // Turns pairs of step and text into option ids. A misspelt dish, step or option throws here,
  // before any request is sent.
  const de = (nombre: string, cantidad: number, ...elegido: [paso: string, texto: string][]) => ({
    producto_id: plato(nombre).id,
    cantidad,
    selecciones: elegido.map(([paso, texto]) => opcion(plato(nombre), paso, texto)),
  });

  const enLaCalle = await pedir(18, {
    tipo: 'delivery',
    direccion: 'Plaza del Olivo 1',
    cliente: { nombre: 'Íñigo Mata', telefono: '600000004' },
    items: [de('Margarita', 2, ['Tamaño', 'Mediana']), de('Cola', 2)],
  });
  await pedir(14, {
    mesa_numero: 'T2',
    camarero_id: camareros[0]?.id ?? null,
    items: [de('Caña', 3), { ...de('Patatas bravas', 1), sin: ['Alioli'] }],
  });
  const recogida = await pedir(9, {
    tipo: 'recogida',
    cliente: { nombre: 'Carmen Ruiz', telefono: '600000001' },
    items: [de('Barbacoa', 1, ['Tamaño', 'Familiar'])],
  });
  await barra.ponerEstado(recogida.id, 'en_preparacion');
  await pedir(5, {
    mesa_numero: 'S5',
    camarero_id: camareros[1]?.id ?? null,
    alergias: ['lacteos'],
    items: [de('Menú del día', 2, ['Plato', 'Hamburguesa'], ['Punto', 'Poco hecha'], ['Bebida', 'Cola'])],
  });
  // The clock still stands at the table order of 5 minutes ago, so this delivery, taken 18 minutes
  // ago, leaves after 13.
  await barra.lograr('POST', `/api/repartidores/pedidos/${enLaCalle.id}/salir`, {
    repartidor_id: repartidores[0],
  });
  await pedir(2, {
    tipo: 'delivery',
    direccion: 'Calle Mayor 3, 2.º B',
    cliente: { nombre: 'Jorge Sanz', telefono: '600000002' },
    items: [de('Hamburguesa', 2)],
  });
  // Awaited while the clock is still in the past, before `abrirCasaPepa` gives the real one back.
  await local.todoHecho();
}
