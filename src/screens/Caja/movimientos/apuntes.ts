// How cash movements read in lists, and what a driver still has to hand in.
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { MovimientoCaja, Movimientos } from '../../../../comun/tipos/caja.ts';
import type { Repartidor } from '../../../../comun/tipos/reparto.ts';
import { entra, sale } from '../textosCaja.ts';

export const CLASES_MOVIMIENTO = { entrada: 'Entrada', salida: 'Salida', entrega: 'Entrega' } as const;

/**
 * `clase` is added here from the list a movement came in; it is what tells a driver's hand-in from
 * an ordinary entry.
 */
export type Apunte = MovimientoCaja & { clase: keyof typeof CLASES_MOVIMIENTO };

/**
 * Copies each movement, so adding the class does not alter the loaded data.
 */
const deClase = (clase: Apunte['clase'], lista: readonly MovimientoCaja[]): Apunte[] =>
  lista.map((movimiento) => ({ ...movimiento, clase }));

/**
 * The result is grouped by class, not by time; callers that need another order sort it.
 */
export const apuntesDe = ({ entradas, entregas, salidas }: Movimientos): Apunte[] => [
  ...deClase('entrada', entradas),
  ...deClase('entrega', entregas),
  ...deClase('salida', salidas),
];

/**
 * Only a cash-out takes the outgoing form; all other types read as money coming in.
 */
export const importeConSigno = ({ tipo, importe }: { tipo: string; importe: number }): string =>
  tipo === 'salida' ? sale(importe) : entra(importe);

/** What he carries, how he stands, and how he will stand after handing in `importe`. */
export function cuentaDeRepartidor(
  repartidor: Pick<Repartidor, 'a_entregar' | 'a_entregar_total' | 'efectivo_entregado'>,
  importe: number,
) {
  // The debt is signed: above zero he still owes, below zero he has handed in too much.
  const { a_entregar: debe, a_entregar_total, efectivo_entregado } = repartidor;
  const decir = (saldo: number, faltan: string, sobra: string, justo: string): string => {
    if (saldo === 0) return justo;
    return saldo > 0 ? `${faltan} ${formatoEuros(saldo)}` : `${sobra} ${formatoEuros(-saldo)} de más`;
  };
  // With a debt of 2000 cents and an `importe` of 2500, the balance becomes -500 and the text says
  // he will have handed in 5 euros too much. A driver who is already even gets no forecast.
  return {
    lleva: `Lleva ${formatoEuros(a_entregar_total)} · entregado ${formatoEuros(efectivo_entregado)} · `,
    ahora: decir(debe, 'le faltan', 'ha entregado', 'está al día'),
    despues:
      importe > 0 && debe !== 0
        ? ` → con esta entrega: ${decir(debe - importe, 'le faltarán', 'habrá entregado', 'queda al día')}`
        : '',
  };
}
