// Prints the tickets of the till and of the drivers at once: a failure goes back to whoever asked.
import type { MovimientoDetallado, ResumenDeDias } from '../../../comun/tipos/caja.ts';
import type { LineaTicket } from '../../../comun/tipos/impresion.ts';
import type { InformeCierre, IvaPorSeccion } from '../../../comun/tipos/informeCierre.ts';
import type { FilaPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { nowUtc } from '../../utils/fechas.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { lineasInformeCierre } from '../caja/ticketCierre.ts';
import { direccionLocal, nombreLocal } from '../config/datosLocal.ts';
import { nombreDeEquipo } from '../equipos/equiposService.ts';
import { leerAjustes } from '../facturacion/ajustes.ts';
import { completarPedidos } from '../pedidos/lectura/pedidoCompleto.ts';
import { destinoDeTickets, impresoraPrincipalDeTickets, imprimirEn } from './destinoImpresion.ts';
import { comprobarImpresoraConectada, imprimirBuffer } from './impresoraDirecta.ts';
import { aBuffer } from './lineasTicket.ts';
import {
  type Liquidacion,
  lineasHojaRuta,
  lineasLiquidacion,
  lineasMovimientoCaja,
  lineasResumenCaja,
} from './ticketsReparto.ts';

/** The device that asks gets its paper on its own ticket printer. */
interface QuienPide {
  equipo?: string | null;
  io?: ServidorIo;
}

export async function imprimirHojaRuta(db: Base, repartidorId: number): Promise<void> {
  const repartidor = exigirRepartidor(db, repartidorId);
  const enReparto = db.sql.all<FilaPedido>`SELECT * FROM pedidos
    WHERE repartidor_id = ${repartidorId} AND estado = 'en_reparto' ORDER BY hora_salida, id`;
  const pedidos = completarPedidos(db, enReparto);
  const salida = enReparto.find(({ hora_salida }) => hora_salida)?.hora_salida ?? null;
  await enElPrincipal(db, lineasHojaRuta({ local: nombreLocal(db), repartidor, salida, pedidos }));
}

/** `liquidacion`: the figures of the open shift, or those stored with a closed one. */
export async function imprimirLiquidacion(
  db: Base,
  liquidacion: Omit<Liquidacion, 'local' | 'repartidor' | 'hasta'> & {
    repartidor_id: number;
    hasta?: string;
  },
): Promise<void> {
  const repartidor = exigirRepartidor(db, liquidacion.repartidor_id);
  await enElPrincipal(
    db,
    lineasLiquidacion({ hasta: nowUtc(), ...liquidacion, local: nombreLocal(db), repartidor }),
  );
}

function exigirRepartidor(db: Base, id: number): string {
  const fila = db.sql.get<{ nombre: string }>`SELECT nombre FROM repartidores WHERE id = ${id}`;
  if (!fila) throw fallo('repartidor no encontrado', 404);
  return fila.nombre;
}

export const imprimirResumenCaja = (
  db: Base,
  resumen: Pick<ResumenDeDias, 'filtros' | 'resumen'>,
): Promise<void> => enElPrincipal(db, lineasResumenCaja(nombreLocal(db), resumen));

export async function imprimirMovimientoCaja(
  db: Base,
  movimiento: MovimientoDetallado,
  quien: QuienPide = {},
): Promise<void> {
  await dondePide(db, quien, () =>
    lineasMovimientoCaja({
      local: { nombre: nombreLocal(db), nif: leerAjustes(db).nif, direccion: direccionLocal(db) },
      movimiento,
      cajaNombre: nombreDeEquipo(db, movimiento.caja),
      equipoNombre: nombreDeEquipo(db, movimiento.equipo ?? movimiento.caja),
    }),
  );
}

export const imprimirInformeCierre = (
  db: Base,
  informe: InformeCierre,
  { iva, ...quien }: QuienPide & { iva?: IvaPorSeccion } = {},
): Promise<void> => dondePide(db, quien, () => lineasInformeCierre({ local: nombreLocal(db), informe, iva }));

async function enElPrincipal(db: Base, lineas: LineaTicket[]): Promise<void> {
  const impresora = impresoraPrincipalDeTickets(db);
  await comprobarImpresoraConectada(impresora);
  await imprimirBuffer(impresora, aBuffer(lineas));
}

async function dondePide(db: Base, { equipo, io }: QuienPide, construir: () => LineaTicket[]): Promise<void> {
  const { destino, nombre } = destinoDeTickets(db, io, equipo);
  if (!nombre) throw fallo('No hay impresora de tickets configurada (Ajustes > Impresoras)', 409);
  await imprimirEn(destino, nombre, aBuffer(construir()));
}
