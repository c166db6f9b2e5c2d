// Any screen may start an order for a table; the shell, which changes the screens, says how.
import { useEffect } from 'react';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import { usarUltima } from '../usarUltima.ts';
import type { MesaConAlergias } from './pedidoEnCurso.ts';

type Abrir = (mesa: MesaConAlergias) => void;

let abrir: Abrir | null = null;

/** The shell's part: `alAbrir` shows the sale with that table. */
export function usarAperturaDeMesas(alAbrir: Abrir): void {
  const ultimo = usarUltima(alAbrir);
  useEffect(() => {
    const suyo: Abrir = (mesa) => ultimo.current(mesa);
    abrir = suyo;
    return () => {
      if (abrir === suyo) abrir = null;
    };
  }, [ultimo]);
}

/**
 * Opens the sale on a table. An unfinished order there stays, and the sale asks whether it goes to this table.
 * `anteriores`: the orders that its guests have had; what they declared in this business day holds for the next.
 */
export function abrirMesa(
  mesa: string,
  anteriores: readonly Pick<PedidoListado, 'alergias' | 'de_esta_jornada'>[] = [],
): void {
  // An older principal does not say which day it was: better one warning too many.
  const deHoy = anteriores.filter(({ de_esta_jornada }) => de_esta_jornada !== false);
  abrir?.({ mesa, alergias: [...new Set(deHoy.flatMap(({ alergias }) => alergias))] });
}
