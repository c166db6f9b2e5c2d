import { useEffect, useRef } from 'react';
import { usarEvento } from '../servidor/usarEvento.ts';
import { usarUltima } from '../usarUltima.ts';

const PLIEGUE_MS = 250;

/** Runs once after each burst of invoice events, and never by the clock: a long list keeps its pages. */
export function usarRefrescoFacturas(refrescar: () => void): void {
  const ultima = usarUltima(refrescar);
  const reloj = useRef<ReturnType<typeof setTimeout>>(undefined);
  const aplazar = () => {
    clearTimeout(reloj.current);
    reloj.current = setTimeout(() => ultima.current(), PLIEGUE_MS);
  };
  usarEvento('factura:cambiada', aplazar);
  usarEvento('factura:lote', aplazar);
  usarEvento('factura:actualizada', aplazar);
  usarEvento('factura:oficina', aplazar);
  useEffect(() => () => clearTimeout(reloj.current), []);
}
