// Small charges that orders leaving the premises carry by themselves.
import type { TipoPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { getConfig } from '../../config/configService.ts';
import { obtenerProductoCosteExtra } from '../lineas/productosInternos.ts';
import { recalcularTotal } from './consumoPersonal.ts';
import { insertarCosteExtra } from './costesExtra.ts';

/**
 * Defines the charges that an order gets from its type, works out their amounts from the settings
 * and adds them as extra cost lines. The switch and the stored amount meet in one function, so the
 * sum for an order type and the lines put on an order follow the same figures. A charge is
 * recognised on an order by its `concepto`, so rewording one makes orders with the old text look
 * as if they lacked it.
 */
export interface CargoAutomatico {
  id: 'bolsa' | 'domicilio';
  concepto: string;
  /** Settings keys of the amount in cents and of the switch. */
  clave: string;
  claveActivo: string;
  porDefecto: number;
  tipos: readonly TipoPedido[];
  aplicaA: string;
}

export const CARGOS_AUTOMATICOS: readonly CargoAutomatico[] = [
  {
    id: 'bolsa',
    concepto: 'Bolsa de plástico',
    clave: 'cargo_bolsa_centimos',
    claveActivo: 'cargo_bolsa_activo',
    porDefecto: 15,
    tipos: ['recogida', 'delivery'],
    aplicaA: 'recogida y domicilio',
  },
  {
    id: 'domicilio',
    concepto: 'Servicio a domicilio',
    clave: 'cargo_domicilio_centimos',
    claveActivo: 'cargo_domicilio_activo',
    porDefecto: 150,
    tipos: ['delivery'],
    aplicaA: 'domicilio',
  },
];

export const CONCEPTOS_AUTOMATICOS = CARGOS_AUTOMATICOS.map(({ concepto }) => concepto);
export const IMPORTE_MAXIMO = 100_000;

/** A base from before the switches existed keeps charging. */
export const cargoActivo = (db: Base, cargo: CargoAutomatico): boolean =>
  getConfig(db, cargo.claveActivo) !== 'no';

export function importeGuardadoCargo(db: Base, cargo: CargoAutomatico): number {
  const importe = Number.parseInt(getConfig(db, cargo.clave) ?? '', 10);
  // Only a missing or unreadable setting falls back to the default: a stored "0" stays 0, "-5"
  // becomes 0 and "250000" becomes 100000.
  return Number.isNaN(importe) ? cargo.porDefecto : Math.min(Math.max(importe, 0), IMPORTE_MAXIMO);
}

export const importeCargo = (db: Base, cargo: CargoAutomatico): number =>
  cargoActivo(db, cargo) ? importeGuardadoCargo(db, cargo) : 0;

const cargosDe = (tipo: TipoPedido): CargoAutomatico[] =>
  CARGOS_AUTOMATICOS.filter((cargo) => cargo.tipos.includes(tipo));

/**
 * With both charges on and nothing stored, a delivery gives 15 + 150 = 165 cents and a pickup 15.
 */
export const importeCargosAutomaticos = (db: Base, tipo: TipoPedido): number =>
  cargosDe(tipo).reduce((suma, cargo) => suma + importeCargo(db, cargo), 0);

/** Adds what the order does not carry yet, and tells how many; runs inside the caller's transaction. */
export function aplicarCargosAutomaticos(db: Base, pedidoId: number, tipo: TipoPedido): number {
  // Charges that are off or cost 0 get no line. Those already on the order are neither removed nor
  // repriced.
  const pendientes = cargosDe(tipo)
    .map((cargo) => ({ concepto: cargo.concepto, importe: importeCargo(db, cargo) }))
    .filter(({ importe }) => importe > 0);
  // Leaving here also avoids looking up the extra cost product, which is created when it does not
  // exist.
  if (!pendientes.length) return 0;
  const puestos = db.sql.all<{ notas: string | null }>`SELECT notas FROM items_pedido
    WHERE pedido_id = ${pedidoId} AND producto_id = ${obtenerProductoCosteExtra(db)}`;
  // Calling this again for the same order adds no second bag, as the line's notes must equal the
  // concept exactly.
  const nuevos = pendientes.filter(({ concepto }) => !puestos.some(({ notas }) => notas === concepto));
  for (const cargo of nuevos) insertarCosteExtra(db, pedidoId, cargo);
  if (nuevos.length) recalcularTotal(db, pedidoId);
  return nuevos.length;
}
