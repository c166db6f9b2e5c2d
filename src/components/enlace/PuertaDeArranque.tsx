import { type ReactNode, useLayoutEffect, useState } from 'react';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { Banda } from '../Banda.tsx';
import { decidirArranque, tituloDeArranque } from './decidirArranque.ts';
import { PasoDeConexion } from './PasoDeConexion.tsx';
import { PasosDeArranque, TarjetaDeArranque } from './TarjetaDeArranque.tsx';
import { usarArranque } from './usarArranque.ts';

/** Shows its children once this PC's start-up work is done. It opens once, and never closes again. */
export function PuertaDeArranque({ children }: { children: ReactNode }) {
  const [abierta, ponerAbierta] = useState(esModoTerminal);
  return abierta ? children : <ArranquePrincipal alAbrir={ponerAbierta} />;
}

function ArranquePrincipal({ alAbrir }: { alAbrir(abierta: true): void }) {
  const arranque = usarArranque();
  const veredicto = decidirArranque(arranque.master);
  useLayoutEffect(() => {
    if (veredicto.abrir) alAbrir(true);
  }, [veredicto.abrir, alAbrir]);
  return (
    <TarjetaDeArranque titulo={tituloDeArranque(arranque.master, veredicto)}>
      <PasosDeArranque {...veredicto} />
      <PasoDeConexion {...arranque} />
      {arranque.error && <Banda tipo="mal">{arranque.error}</Banda>}
    </TarjetaDeArranque>
  );
}
