// How much money was collected in some days, by method and origin. It is for looking up: it closes nothing.
import type { PedidoCobrado, ResumenDeDias, TotalesResumen } from '../../../comun/tipos/caja.ts';
import { TODAS } from '../../../comun/tipos/equipo.ts';
import type { TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { limitesDeDias } from '../config/jornadaService.ts';
import { lectorDeNombres } from '../equipos/equiposService.ts';
import { pagosDePedidos, sumarPagos } from './importesCobrados.ts';
import { invitacionesDelPeriodo } from './invitacionesCaja.ts';

/** Empty filters filter nothing, and so does an unknown method or origin. */
export interface FiltrosDeResumen {
  desde?: unknown;
  hasta?: unknown;
  metodo?: unknown;
  origen?: unknown;
  repartidorId?: number | null;
  caja?: unknown;
}

/**
 * An order as the query gives it. The three omitted fields come from its payments and are added by
 * `conImportes`.
 */
type FilaCobrada = Omit<PedidoCobrado, 'importe_efectivo' | 'importe_tarjeta' | 'cobrado_en'>;

const textoONulo = (valor: unknown): string | null => (valor ? String(valor) : null);

/** A split bill counts whole on the day it was settled; the parts of an open one count nowhere here. */
export function resumenDia(db: Base, filtros: FiltrosDeResumen = {}): ResumenDeDias {
  // `inicio` and `fin` bound the query, while `desde` and `hasta` go back in the answer as the
  // days really used, also when the filters came blank.
  const { inicio, fin, desde, hasta } = limitesDeDias(filtros.desde, filtros.hasta);
  const { metodo, origen, repartidorId = null } = filtros;
  // From here on null means every till; the answer turns it back into `TODAS`.
  const caja = filtros.caja && filtros.caja !== TODAS ? String(filtros.caja) : null;
  // The amounts must be attached first, because the till and method filters look at them and not
  // at the order's total. With a till chosen, an order left with neither cash nor card is dropped.
  // The method filter goes last, since it sets the other amount to 0.
  const pedidos = conImportes(db, leerCobrados(db, inicio, fin), caja)
    .filter(({ tipo }) => (origen !== 'reparto' && origen !== 'local') || origenDe(tipo) === origen)
    .filter(({ repartidor_id }) => repartidorId === null || repartidor_id === repartidorId)
    .filter(({ importe_efectivo, importe_tarjeta }) => !caja || importe_efectivo || importe_tarjeta)
    .flatMap((pedido) => soloMetodo(pedido, metodo));
  return {
    filtros: {
      desde,
      hasta,
      metodo: textoONulo(metodo),
      origen: textoONulo(origen),
      repartidorId,
      caja: caja ?? TODAS,
    },
    resumen: calcularResumen(pedidos),
    invitaciones: invitacionesDelPeriodo(db, inicio, fin, caja),
    pedidos,
  };
}

/**
 * The two amounts are optional: a row without them counts its whole `total` under its payment
 * method.
 */
interface FilaSumable {
  tipo: TipoPedido;
  total: number;
  metodo_pago: string | null;
  importe_efectivo?: number;
  importe_tarjeta?: number;
  repartidor_id?: number | null;
  repartidor_nombre?: string | null;
}

function calcularResumen(filas: readonly FilaSumable[]): TotalesResumen {
  const suma = { efectivoLocal: 0, efectivoReparto: 0, tarjetaLocal: 0, tarjetaReparto: 0 };
  const grupos = new Map<number | null, TotalesResumen['efectivoPorRepartidor'][number]>();
  for (const fila of filas) {
    const conTarjeta = fila.metodo_pago === 'tarjeta';
    // `??` and not `||`: a 0 left by `soloMetodo` has to stay 0. For a card order of 2000 filtered
    // by cash, with 500 in cash, `||` would bring the 2000 back as card.
    const tarjeta = fila.importe_tarjeta ?? (conTarjeta ? fila.total : 0);
    const efectivo = fila.importe_efectivo ?? (conTarjeta ? 0 : fila.total);
    const reparto = origenDe(fila.tipo) === 'reparto';
    suma[reparto ? 'tarjetaReparto' : 'tarjetaLocal'] += tarjeta;
    suma[reparto ? 'efectivoReparto' : 'efectivoLocal'] += efectivo;
    // Couriers are grouped by the cash they carry, so a delivery paid wholly by card adds neither
    // money nor an order to its courier.
    if (!reparto || !efectivo) continue;
    // Deliveries without a courier share the null key, so they form one group of their own.
    const repartidor_id = fila.repartidor_id ?? null;
    const nombre = repartidor_id === null ? 'Sin repartidor' : (fila.repartidor_nombre ?? '');
    // Returns the object stored in the map, new or not, so the additions below change the group
    // itself.
    const grupo = grupos.getOrInsert(repartidor_id, { repartidor_id, nombre, total: 0, pedidos: 0 });
    grupo.total += efectivo;
    grupo.pedidos += 1;
  }
  const { efectivoLocal, efectivoReparto, tarjetaLocal, tarjetaReparto } = suma;
  return {
    efectivoLocal,
    efectivoReparto,
    efectivoPorRepartidor: [...grupos.values()].sort((a, b) => a.nombre.localeCompare(b.nombre, 'es')),
    tarjetaLocal,
    tarjetaReparto,
    total: efectivoLocal + efectivoReparto + tarjetaLocal + tarjetaReparto,
    pedidos: filas.length,
  };
}

/**
 * Only `delivery` counts as `reparto`; every other type is `local`.
 */
const origenDe = (tipo: TipoPedido): 'reparto' | 'local' => (tipo === 'delivery' ? 'reparto' : 'local');

/**
 * Orders with no payment time fall back on their last update, in the filter, the order and the
 * result alike, so the three agree. The range includes `inicio` and excludes `fin`, so an order on
 * the boundary belongs to one period only. The left join keeps orders without a courier.
 */
const leerCobrados = (db: Base, inicio: string, fin: string): FilaCobrada[] =>
  db.sql.all<FilaCobrada>`SELECT p.id, p.numero_dia, p.tipo, p.mesa_numero, p.direccion, p.total, p.estado,
      coalesce(p.metodo_pago, 'efectivo') AS metodo_pago, coalesce(p.pagado_at, p.updated_at) AS pagado_at,
      p.repartidor_id, r.nombre AS repartidor_nombre, p.cobrado_caja, p.cobrado_equipo
    FROM pedidos p LEFT JOIN repartidores r ON r.id = p.repartidor_id
    WHERE p.estado_pago = 'pagado' AND p.estado <> 'cancelado'
      AND coalesce(p.pagado_at, p.updated_at) >= ${inicio} AND coalesce(p.pagado_at, p.updated_at) < ${fin}
    ORDER BY coalesce(p.pagado_at, p.updated_at) DESC, p.id DESC`;

function conImportes(db: Base, pedidos: FilaCobrada[], caja: string | null): PedidoCobrado[] {
  // Read in one call for the whole list, then looked up by order id.
  const pagos = pagosDePedidos(db, pedidos);
  const nombrar = lectorDeNombres(db);
  return pedidos.map((pedido) => {
    const suyos = pagos.get(pedido.id) ?? [];
    // `caja` narrows the amounts only: `cobrado_en` still names the terminals of all the order's
    // payments, each name once.
    const { efectivo, tarjeta } = sumarPagos(suyos, caja);
    return {
      ...pedido,
      importe_efectivo: efectivo,
      importe_tarjeta: tarjeta,
      cobrado_en: [...new Set(suyos.map(({ equipo }) => nombrar(equipo)))].join(', '),
    };
  });
}

/**
 * Gives a list of one or none, for `flatMap`. An order paid with 1200 in cash and 800 by card,
 * filtered by `efectivo`, stays with 1200 and 0, so the summary adds 1200. Its own `total` is not
 * touched.
 */
function soloMetodo(pedido: PedidoCobrado, metodo: unknown): PedidoCobrado[] {
  if (metodo === 'efectivo') return pedido.importe_efectivo ? [{ ...pedido, importe_tarjeta: 0 }] : [];
  if (metodo === 'tarjeta') return pedido.importe_tarjeta ? [{ ...pedido, importe_efectivo: 0 }] : [];
  return [pedido];
}
