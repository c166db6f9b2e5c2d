// Any screen may start an order for a table; the shell, which changes the screens, says how.
import { useEffect } from 'react';
import { usarUltima } from '../usarUltima.ts';

type Abrir = (mesa: string) => void;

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

/** Opens the sale on a table. An unfinished order there stays, and the sale asks whether it goes to this table. */
export const abrirMesa: Abrir = (mesa) => abrir?.(mesa);
