/*
 * Decides what this PC shows from `puente.posConfig`: the choice of its role while that is
 * pending, a notice when it has no port, or else the whole application. The order matters, as the
 * first condition met wins.
 */
import { lazy, Suspense } from 'react';
import { AppShell } from './AppShell.tsx';
import { AvisoSinAplicar } from './components/enlace/AvisoSinAplicar.tsx';
import { PuertaDeArranque } from './components/enlace/PuertaDeArranque.tsx';
import { SinPuerto } from './components/enlace/SinPuerto.tsx';
import { AvisoDeRedCerrada } from './components/enlace/terminal/AvisoDeRedCerrada.tsx';
import { GuardaTerminal } from './components/enlace/terminal/GuardaTerminal.tsx';
import { RelevoPrincipal } from './components/enlace/terminal/RelevoPrincipal.tsx';
import { puente } from './utils/puente.ts';

const AsistenteModo = lazy(async () => ({
  default: (await import('./components/enlace/modo/AsistenteModo.tsx')).AsistenteModo,
}));

export function AppRaiz() {
  // No server runs until this PC has its role.
  if (puente.posConfig?.modoPendiente) {
    return (
      <Suspense>
        <AsistenteModo posConfig={puente.posConfig} />
      </Suspense>
    );
  }
  if (puente.posConfig?.sinPuerto) return <SinPuerto posConfig={puente.posConfig} />;
  // With no `posConfig` at all, the checks above fall through to here, and the shell comes with
  // `AvisoDeRedCerrada`. `RelevoPrincipal` stands outside both wrappers, so what they choose to
  // draw does not affect it.
  return (
    <>
      <AvisoSinAplicar>
        <PuertaDeArranque>
          <AppShell />
          {puente.posConfig?.modo === 'cliente' ? (
            <GuardaTerminal posConfig={puente.posConfig} />
          ) : (
            <AvisoDeRedCerrada />
          )}
        </PuertaDeArranque>
      </AvisoSinAplicar>
      {puente.posConfig?.modo === 'servidor' && <RelevoPrincipal />}
    </>
  );
}
