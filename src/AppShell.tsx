import { Suspense, startTransition, useEffect, useState } from 'react';
import type { IdPantalla } from '../comun/tipos/sesion.ts';
import { AppKiosco } from './AppKiosco.tsx';
import estilos from './AppShell.module.css';
import { AvisoActualizacion } from './components/actualizaciones/AvisoActualizacion.tsx';
import { PrimerosPasos } from './components/enlace/PrimerosPasos.tsx';
import { AvisoCopiaNube } from './components/marco/AvisoCopiaNube.tsx';
import { AvisoCopias } from './components/marco/AvisoCopias.tsx';
import { AvisoPrincipalRechazado } from './components/marco/AvisoPrincipalRechazado.tsx';
import { AvisoReloj } from './components/marco/AvisoReloj.tsx';
import { AvisoSinEmisor } from './components/marco/AvisoSinEmisor.tsx';
import { AvisoSinPapel } from './components/marco/AvisoSinPapel.tsx';
import { AvisosEnVivo } from './components/marco/AvisosEnVivo.tsx';
import { AvisoTrasRestaurar } from './components/marco/AvisoTrasRestaurar.tsx';
import { BarraLateral } from './components/marco/BarraLateral.tsx';
import { ImpresionDeEquipo } from './components/marco/ImpresionDeEquipo.tsx';
import { RedDeFallos } from './components/marco/RedDeFallos.tsx';
import { PuertaSesion } from './components/sesion/PuertaSesion.tsx';
import { ReservaDeTablero } from './screens/Cocina/tablero/ReservaDeTablero.ts';
import { type AjusteInicial, PANTALLAS, traerTablero } from './screens/pantallas.ts';
import { dejarParaElSiguiente } from './screens/Venta/dejarParaElSiguiente.ts';
import { usarAperturaDeMesas } from './utils/pedido/abrirMesa.ts';
import type { MesaConAlergias } from './utils/pedido/pedidoEnCurso.ts';
import { sePuedeSalir } from './utils/salidaDePantalla.ts';
import { canalActual } from './utils/servidor/baseApi.ts';
import { usarSesion } from './utils/sesion/almacenSesion.ts';

/** The board's code is fetched ahead, but only once the sale has had the machine to itself. */
const TABLERO_TRAS_MS = 2000;

/** One screen at a time beside the sidebar, and what must go on whatever screen is shown. */
export function AppShell() {
  const [elegida, elegir] = useState<IdPantalla>('nuevo-pedido');
  const activeScreen = usarPantallaPermitida(elegida);
  const [mesaInicial, ponerMesaInicial] = useState<MesaConAlergias | null>(null);
  const [ajusteInicial, ponerAjusteInicial] = useState<AjusteInicial>();
  const { usuario } = usarSesion().sesion;
  const veTablero = usarPantallaPermitida('pedidos') === 'pedidos';
  const Pantalla = activeScreen && PANTALLAS[activeScreen];

  useEffect(() => {
    const turno = setTimeout(() => traerTablero().catch(() => {}), TABLERO_TRAS_MS);
    return () => clearTimeout(turno);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user is another id.
  useEffect(() => (usuario ? dejarParaElSiguiente : undefined), [usuario?.id]);

  /** The old screen stays until the new one's code is there: React would keep a blank one up for 300 ms. */
  async function irA(
    id: IdPantalla,
    { mesa = null, ajuste }: { mesa?: MesaConAlergias | null; ajuste?: AjusteInicial } = {},
  ) {
    const permiso = id === activeScreen || sePuedeSalir();
    // Without anything to ask, the screen changes in the touch itself.
    if (permiso !== true && !(await permiso)) return;
    startTransition(() => {
      ponerMesaInicial(mesa);
      ponerAjusteInicial(ajuste);
      elegir(id);
    });
  }
  usarAperturaDeMesas((mesa) => irA('nuevo-pedido', { mesa }));

  return (
    <>
      <ImpresionDeEquipo />
      <PuertaSesion Kiosco={AppKiosco}>
        {veTablero && <ReservaDeTablero key={usuario?.id} />}
        <PrimerosPasos />
        <AvisoActualizacion />
        <div className={estilos.marco}>
          {/* The most pressing one first: it alone is shown, and none to customers. */}
          {canalActual() !== 'kiosco' && (
            <div className={estilos.avisos}>
              <AvisoPrincipalRechazado
                irALaConexion={() => irA('ajustes', { ajuste: { seccion: 'conexion' } })}
              />
              <AvisoSinPapel />
              <AvisoReloj />
              <AvisoCopias />
              <AvisoCopiaNube />
              <AvisoTrasRestaurar />
              <AvisoSinEmisor irAlCampo={(campo) => irA('ajustes', { ajuste: { campo } })} />
            </div>
          )}
          <AvisosEnVivo />
          <BarraLateral activeScreen={activeScreen} onNavigate={(id) => irA(id)} />
          <main className={estilos.pantalla}>
            <Suspense fallback={<div aria-busy />}>
              {Pantalla && (
                <RedDeFallos key={activeScreen}>
                  <Pantalla
                    mesaInicial={mesaInicial}
                    onMesaTomada={() => ponerMesaInicial(null)}
                    ajusteInicial={ajusteInicial}
                  />
                </RedDeFallos>
              )}
            </Suspense>
          </main>
        </div>
      </PuertaSesion>
    </>
  );
}

/** The screen last chosen, or the first one of a role that may not see it. The choice is left for the next user. */
function usarPantallaPermitida(elegida: IdPantalla): IdPantalla | undefined {
  const { pantallas } = usarSesion().sesion;
  return !pantallas || pantallas.includes(elegida) ? elegida : pantallas[0];
}
