/*
 * Shows the sale to customers, with a lock button that swaps it for the owner's way into this PC's
 * mode. That way runs from signing in, through a second confirmation, to the settings section, and
 * the session is closed before anyone goes back to the sale. The section's code is loaded only
 * when it is first drawn.
 */
import { Lock } from 'lucide-react';
import { lazy, Suspense, useCallback, useEffect, useState } from 'react';
import type { Usuario } from '../comun/tipos/usuario.ts';
import estilos from './AppKiosco.module.css';
import { Boton } from './components/Boton.tsx';
import { RedDeFallos } from './components/marco/RedDeFallos.tsx';
import { PantallaEntrada } from './components/sesion/PantallaEntrada.tsx';
import { NuevoPedidoScreen } from './screens/Venta/NuevoPedidoScreen.tsx';
import { almacenSesion, usarSesion } from './utils/sesion/almacenSesion.ts';
import { salir } from './utils/sesion/salir.ts';

/**
 * `lazy` wants a default export, so the named one is handed over as `default`.
 */
const SeccionModoEquipo = lazy(async () => ({
  default: (await import('./screens/Configuracion/equipos/SeccionModoEquipo.tsx')).SeccionModoEquipo,
}));

const SIN_MESA = { mesaInicial: null, onMesaTomada: () => {} };

/** What customers touch: the sale alone. Only the owner gets to the mode of this PC. */
export function AppKiosco({ usuarios }: { usuarios: readonly Usuario[] }) {
  const [enModo, ponerEnModo] = useState(false);
  // Its identity must stay the same: the effect in `ModoParaElDueno` depends on it, and a new
  // function would ask for the confirmation again.
  const volver = useCallback(() => ponerEnModo(false), []);
  useEffect(() => {
    // This PC may have been the staff's until a moment ago.
    if (almacenSesion.tokenUsuario()) void salir();
  }, []);

  if (enModo) return <ModoParaElDueno usuarios={usuarios} alVolver={volver} />;
  return (
    <div className={estilos.kiosco}>
      <Boton
        tono="llano"
        icono={Lock}
        className={estilos.candado}
        aria-label="Modo de este equipo"
        onClick={() => ponerEnModo(true)}
      />
      <main className={estilos.venta}>
        <RedDeFallos>
          <NuevoPedidoScreen {...SIN_MESA} deClientes />
        </RedDeFallos>
      </main>
    </div>
  );
}

/** PIN and password open it, and the session ends there and then: none is left behind on a customers' screen. */
function ModoParaElDueno({ usuarios, alVolver }: { usuarios: readonly Usuario[]; alVolver: () => void }) {
  // The token appears once the sign-in on `PantallaEntrada` succeeds, and that is what sets the
  // effect below going.
  const { token } = usarSesion().sesion;
  // Kept apart from the token, so that the section stays open after the session that opened it has
  // ended.
  const [abierto, abrir] = useState(false);
  useEffect(() => {
    if (!token) return;
    // Opening comes before `salir`, so the sign-in screen does not return while the session
    // closes. A refused confirmation also ends the session, and only then goes back to the sale.
    const seguir = async (confirmada: boolean) => {
      if (confirmada) abrir(true);
      await salir();
      if (!confirmada) alVolver();
    };
    almacenSesion.pedirElevacion().then(
      () => seguir(true),
      () => seguir(false),
    );
  }, [token, alVolver]);

  if (!abierto) {
    return <PantallaEntrada usuarios={usuarios.filter(({ rol }) => rol === 'dueno')} alVolver={alVolver} />;
  }
  return (
    <main className={estilos.modo}>
      <Suspense>
        <SeccionModoEquipo />
      </Suspense>
      <Boton onClick={alVolver}>Volver a la venta</Boton>
    </main>
  );
}
