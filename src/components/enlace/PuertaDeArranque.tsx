/*
 * Keeps the program behind a start-up card until abrir is called, by one of two routes. A
 * principal follows the verdict that decidirArranque draws from the server and the update; a
 * terminal waits only for its updater, and not at all where the bridge has none. Both routes
 * express their decision as a pause, and usarApertura makes the call when it ends.
 */
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { TOPE_PUERTA_TERMINAL_MS } from '../../../comun/tipos/actualizaciones.ts';
import type { EstadoActualizacionTerminal, PosActualizacion } from '../../../comun/tipos/puente.ts';
import { puente } from '../../utils/puente.ts';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { Banda } from '../Banda.tsx';
import {
  decidirArranque,
  estaActualizando,
  pausaDeTerminal,
  tituloDeArranque,
  tocaActualizar,
} from './decidirArranque.ts';
import { PasoDeActualizacion } from './PasoDeActualizacion.tsx';
import { PasoDeConexion } from './PasoDeConexion.tsx';
import { Esperando, PasosDeArranque, TarjetaDeArranque } from './TarjetaDeArranque.tsx';
import { usarArranque } from './usarArranque.ts';

/** Shows its children once this PC's start-up work is done. It opens once, and never closes again. */
export function PuertaDeArranque({ children }: { children: ReactNode }) {
  const [abierta, ponerAbierta] = useState(false);
  // Has to be the same function on each render: the effects below depend on it, and a new one
  // would restart their timers and the subscription.
  const abrir = useCallback(() => ponerAbierta(true), []);
  if (abierta) return children;
  if (!esModoTerminal()) return <ArranquePrincipal abrir={abrir} />;
  const { posActualizacion } = puente;
  if (!posActualizacion) return children;
  return <PuertaActualizacionTerminal posActualizacion={posActualizacion} abrir={abrir} />;
}

function ArranquePrincipal({ abrir }: { abrir(): void }) {
  const arranque = usarArranque();
  const { master, actualizacion } = arranque;
  const veredicto = decidirArranque(master, actualizacion);
  // The pause counts only once the verdict allows opening; until then null keeps the gate shut.
  usarApertura(veredicto.abrir ? veredicto.pausa : null, abrir);
  return (
    <TarjetaDeArranque titulo={tituloDeArranque(master, veredicto)}>
      <PasosDeArranque {...veredicto} />
      <PasoDeConexion {...arranque} />
      {master && tocaActualizar(master) && actualizacion && <PasoDeActualizacion estado={actualizacion} />}
      {arranque.error && <Banda tipo="mal">{arranque.error}</Banda>}
    </TarjetaDeArranque>
  );
}

function PuertaActualizacionTerminal({
  posActualizacion,
  abrir,
}: {
  posActualizacion: PosActualizacion;
  abrir(): void;
}) {
  const [estado, ponerEstado] = useState<EstadoActualizacionTerminal | null>(null);
  useEffect(() => {
    // A change may be heard before this first reading arrives, so the reading fills in only when
    // nothing has been heard and cannot put an older state over a newer one. If the reading fails,
    // the gate opens.
    posActualizacion.estado().then((leido) => ponerEstado((oido) => oido ?? leido), abrir);
    return posActualizacion.alCambiar(ponerEstado);
  }, [posActualizacion, abrir]);
  usarApertura(pausaDeTerminal(estado), abrir);
  // A second timer with a constant pause: changes of state do not restart it, so it bounds the
  // whole wait even if the updater never reports an end.
  usarApertura(TOPE_PUERTA_TERMINAL_MS, abrir);
  return (
    <TarjetaDeArranque titulo={estaActualizando(estado) ? 'Actualizando Tavol' : 'Abriendo Tavol'}>
      {estado ? <PasoDeActualizacion estado={estado} /> : <Esperando>Iniciando la aplicación…</Esperando>}
    </TarjetaDeArranque>
  );
}

/** Opens after the pause: before the card is drawn for 0, and not at all for null. */
function usarApertura(pausa: number | null, abrir: () => void): void {
  // The timer starts afresh only when the pause or abrir changes. A render with the same pause
  // leaves it running, and the cleanup stops a timer whose pause no longer applies.
  useLayoutEffect(() => {
    if (pausa === 0) abrir();
    if (!pausa) return;
    const reloj = setTimeout(abrir, pausa);
    return () => clearTimeout(reloj);
  }, [pausa, abrir]);
}
