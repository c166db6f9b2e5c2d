import { type ReactNode, Suspense, useEffect, useState } from 'react';
import type { IdPantalla } from '../comun/tipos/sesion.ts';
import estilos from './AppShell.module.css';
import { AvisosEnVivo } from './components/marco/AvisosEnVivo.tsx';
import { BarraLateral } from './components/marco/BarraLateral.tsx';
import { ImpresionDeEquipo } from './components/marco/ImpresionDeEquipo.tsx';
import { RedDeFallos } from './components/marco/RedDeFallos.tsx';
import { PuertaSesion } from './components/sesion/PuertaSesion.tsx';
import { PANTALLAS } from './screens/pantallas.ts';
import { usarSesion } from './utils/sesion/almacenSesion.ts';

/** One screen at a time beside the sidebar, and what must go on whatever screen is shown. */
export function AppShell() {
  const [activeScreen, setActiveScreen] = useState<IdPantalla | undefined>('nuevo-pedido');
  const [mesaInicial, ponerMesaInicial] = useState('');
  const Pantalla = activeScreen && PANTALLAS[activeScreen];

  function irA(id: IdPantalla, mesa = '') {
    ponerMesaInicial(mesa);
    setActiveScreen(id);
  }

  return (
    <>
      <ImpresionDeEquipo />
      <PuertaSesion>
        <GuardaPantallas activeScreen={activeScreen} setActiveScreen={setActiveScreen}>
          <div className={estilos.marco}>
            <AvisosEnVivo />
            <BarraLateral montadas={PANTALLAS} activeScreen={activeScreen} onNavigate={irA} />
            <main className={estilos.pantalla}>
              {Pantalla && (
                <RedDeFallos key={activeScreen}>
                  <Suspense>
                    <Pantalla
                      mesaInicial={mesaInicial}
                      onIrANuevoPedido={(mesa) => irA('nuevo-pedido', String(mesa))}
                    />
                  </Suspense>
                </RedDeFallos>
              )}
            </main>
          </div>
        </GuardaPantallas>
      </PuertaSesion>
    </>
  );
}

interface PropsDeGuarda {
  activeScreen: IdPantalla | undefined;
  setActiveScreen(id: IdPantalla | undefined): void;
  children: ReactNode;
}

/** Moves a user whose role may not see the screen on display to the first one that it may. */
function GuardaPantallas({ activeScreen, setActiveScreen, children }: PropsDeGuarda) {
  const { pantallas } = usarSesion().sesion;
  useEffect(() => {
    if (pantallas && !pantallas.some((id) => id === activeScreen)) setActiveScreen(pantallas[0]);
  }, [pantallas, activeScreen, setActiveScreen]);
  return children;
}
