// A terminal has no data of its own. What stands between it and its principal is told over the screens, which
// stay mounted; only the most pressing dialog shows.
import { Lock } from 'lucide-react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { PUERTO_POR_DEFECTO } from '../../../../comun/direccionDeRed.ts';
import { pluralizar } from '../../../../comun/textos.ts';
import type { AjustesEquipo, PosConfig } from '../../../../comun/tipos/puente.ts';
import { canalActual } from '../../../utils/servidor/baseApi.ts';
import { colaEnvios, MENSAJE_SIN_SABER } from '../../../utils/servidor/envioSeguro.ts';
import { Banda } from '../../Banda.tsx';
import { Boton } from '../../Boton.tsx';
import { alFinal, Modal } from '../../Modal.tsx';
import { Esperando } from '../TarjetaDeArranque.tsx';
import { AltaDeTerminal } from './AltaDeTerminal.tsx';
import { ElegirPrincipal } from './ElegirPrincipal.tsx';
import { AvisoSinPrincipal, CuentaRelevo, RelevoTerminal } from './RelevoTerminal.tsx';
import estilos from './Terminal.module.css';
import { usarEnviosPerdidos } from './usarEnviosPerdidos.ts';
import { usarMonitor } from './usarMonitor.ts';
import { type Relevo, usarRelevo } from './usarRelevo.ts';

export function GuardaTerminal({ posConfig }: { posConfig: PosConfig }) {
  const { estado, comprobarAhora } = usarMonitor();
  const relevo = usarRelevo();
  const pendientes = useSyncExternalStore(colaEnvios.suscribir, colaEnvios.cuantos);
  const { perdidos, olvidar } = usarEnviosPerdidos();
  const [guardado, ponerGuardado] = useState<AjustesEquipo>();
  // If the settings cannot be read, `guardado` stays undefined: the dialogs then speak of the
  // principal without naming it, and the way back to being a principal is not offered.
  useEffect(() => void posConfig.getDeviceSettings().then(ponerGuardado, () => {}), [posConfig]);
  const comunes = { posConfig, guardado, comprobarAhora };
  // An offer to take over counts as stopped whatever the monitor says, so a kiosk does not show
  // that offer to a customer.
  const parado = estado !== 'conectado' || relevo.vista === 'oferta';
  // True where staff use the screen. On the 'kiosco' channel it starts false and becomes true only
  // through the button in FueraDeServicio.
  const [delPersonal, ponerDelPersonal] = useState(canalActual() !== 'kiosco');
  // Once the terminal works again, the kiosk is locked again for the next outage. Nothing resets
  // it while stopped, so staff who opened the dialogs keep them when, say, 'sin_conexion' turns
  // into an offer.
  useEffect(() => {
    if (!parado) ponerDelPersonal(canalActual() !== 'kiosco');
  }, [parado]);

  // The order of these returns is the order of urgency, and the first match hides the rest. With
  // 'no_autorizado' and an offer at once, the offer is shown; with 'revocado', neither the offer
  // nor the pairing form is. Moving a line changes which dialog wins.
  if (parado && !delPersonal) return <FueraDeServicio alAbrir={() => ponerDelPersonal(true)} />;
  if (estado === 'revocado') return <Revocado posConfig={posConfig} />;
  if (relevo.vista === 'oferta' || relevo.vista === 'tomando') return <RelevoTerminal {...relevo} />;
  if (estado === 'no_autorizado') return <NoAutorizado {...comunes} />;
  // The pending count goes along because this return keeps EnvioPendiente from showing. With 2
  // changes waiting and no connection, they appear as a band inside this dialog, not as a second
  // one.
  if (estado === 'sin_conexion') return <SinConexion {...comunes} relevo={relevo} pendientes={pendientes} />;
  // A count of zero falls through. With changes both lost and pending, the lost ones are told
  // first, and EnvioPendiente has to wait until they are acknowledged.
  if (perdidos) return <EnviosPerdidos perdidos={perdidos} olvidar={olvidar} />;
  // Only here can two things show together, because one is a strip and the other a dialog.
  // 'oferta' and 'tomando' have returned above, so the strip is left with the remaining views.
  return (
    <>
      {relevo.vista && <AvisoSinPrincipal {...relevo} />}
      {pendientes > 0 && <EnvioPendiente pendientes={pendientes} />}
    </>
  );
}

/** Customers are not asked to choose a principal, let alone to become one. */
function FueraDeServicio({ alAbrir }: { alAbrir(): void }) {
  // The padlock is the staff's way in. It only flips `delPersonal` in GuardaTerminal, which then
  // picks the dialog that fits the state.
  return (
    <Modal
      rol="alertdialog"
      titulo="Ahora no se puede pedir aquí"
      delicado
      acciones={<Boton tono="llano" icono={Lock} aria-label="Opciones del personal" onClick={alAbrir} />}
    >
      <div className={estilos.pila}>
        <p>Avisa al personal, por favor.</p>
        <Esperando>Reconectando automáticamente…</Esperando>
      </div>
    </Modal>
  );
}

interface PropsDeAviso {
  /**
   * What the dialogs about an unreachable or unwilling principal have in common. `guardado` is
   * undefined until the settings have been read.
   */
  posConfig: PosConfig;
  guardado: AjustesEquipo | undefined;
  comprobarAhora(): Promise<void>;
}

function principalDe(guardado: AjustesEquipo | undefined): string {
  if (!guardado?.ip_servidor) return '';
  const direccion = `${guardado.ip_servidor}:${guardado.puerto || PUERTO_POR_DEFECTO}`;
  return guardado.principal_nombre ? `«${guardado.principal_nombre}» (${direccion})` : direccion;
}

const textoPendientes = (cuantos: number): string =>
  pluralizar(cuantos, 'cambio pendiente', 'cambios pendientes');

/**
 * For changes still waiting when none of the more urgent dialogs applies. It has no close button:
 * it goes when the count reaches zero, either because the queue has emptied or because the user
 * gave up on all of it.
 */
function EnvioPendiente({ pendientes }: { pendientes: number }) {
  return (
    <Modal
      rol="alertdialog"
      etiqueta="Guardando: esperando conexión"
      titulo="Guardando… esperando conexión"
      delicado
      pie={
        <Boton tecla tono="quita" onClick={colaEnvios.abandonarTodo}>
          Dejar de intentarlo
        </Boton>
      }
    >
      <div className={estilos.pila}>
        <p>
          No hay conexión con el PC principal. Se enviará solo en cuanto vuelva: no hace falta repetirlo ni
          cerrar Tavol.
        </p>
        <Esperando>{textoPendientes(pendientes)}</Esperando>
      </div>
    </Modal>
  );
}

/**
 * It stays until `olvidar` has brought the count to zero. These changes belong to an earlier run
 * of the app, so the user is asked to check them and is offered no resend.
 */
function EnviosPerdidos({ perdidos, olvidar }: { perdidos: number; olvidar(): void }) {
  return (
    <Modal
      rol="alertdialog"
      titulo="Comprueba lo último que hiciste"
      delicado
      pie={
        <Boton tecla tono="lleno" className={alFinal} onClick={olvidar}>
          Entendido
        </Boton>
      }
    >
      <div className={estilos.pila}>
        <p>Tavol se ha reiniciado en este terminal con {textoPendientes(perdidos)} de enviar.</p>
        <Banda tipo="ojo">{MENSAJE_SIN_SABER}</Banda>
      </div>
    </Modal>
  );
}

function SinConexion(props: PropsDeAviso & { relevo: Relevo; pendientes: number }) {
  const { posConfig, guardado, comprobarAhora, relevo, pendientes } = props;
  // Closing the chooser unmounts it, which drops the address typed there. Opening it again starts
  // a new search.
  const [eligiendo, ponerEligiendo] = useState(false);
  return (
    <Modal
      rol="alertdialog"
      titulo="Sin conexión con el PC principal"
      delicado
      pie={
        <>
          <Boton tecla pulsado={eligiendo} onClick={() => ponerEligiendo(!eligiendo)}>
            Elegir otro principal
          </Boton>
          <Boton tecla tono="lleno" className={alFinal} ocupado="Reintentando…" onClick={comprobarAhora}>
            Reintentar
          </Boton>
        </>
      }
    >
      <div className={estilos.pila}>
        <p>
          No se llega a {principalDe(guardado) || 'el PC principal'}. Comprueba que está encendido, con Tavol
          abierto y en la misma red. No se puede pedir ni cobrar hasta que vuelva la conexión. Lo que tenías a
          medias se conserva.
        </p>
        <Esperando>Reconectando automáticamente…</Esperando>
        <p className={estilos.nota}>
          {relevo.estado?.sinPermiso ? (
            'Este equipo no tiene permiso de relevo.'
          ) : (
            <CuentaRelevo estado={relevo.estado} />
          )}
        </p>
        {pendientes > 0 && (
          <Banda tipo="ojo" acciones={<Boton onClick={colaEnvios.abandonarTodo}>Dejar de intentarlo</Boton>}>
            Guardando… esperando conexión: {textoPendientes(pendientes)}
          </Banda>
        )}
        <VolverAPrincipal posConfig={posConfig} guardado={guardado} />
        {eligiendo && <ElegirPrincipal posConfig={posConfig} guardado={guardado} />}
      </div>
    </Modal>
  );
}

/** For a principal that was made a terminal by mistake: it was never paired, and its base is still here. */
function VolverAPrincipal({ posConfig, guardado }: Pick<PropsDeAviso, 'posConfig' | 'guardado'>) {
  // Nothing is offered while the settings are unread. A base alone is not enough: a terminal that
  // has been paired gets no way back here, even if it still holds one.
  if (!guardado?.tiene_base || guardado.terminal_dado_de_alta) return null;
  // The role is changed first and the restart comes after. If the change fails, the app is not
  // restarted.
  async function volver() {
    await posConfig.elegirPrincipal();
    await posConfig.restartApp();
  }
  return (
    <Banda tipo="ojo" acciones={<Boton onClick={volver}>Volver a ser el PC principal</Boton>}>
      Este equipo guarda los datos de cuando era el PC principal.
    </Banda>
  );
}

/**
 * Besides checking again, it gives two ways out: back to being the principal, where
 * VolverAPrincipal finds that possible, or pairing with a code. The opening sentence names the
 * principal only if an address is stored.
 */
function NoAutorizado({ posConfig, guardado, comprobarAhora }: PropsDeAviso) {
  const principal = principalDe(guardado);
  return (
    <Modal
      rol="alertdialog"
      ancho="mayor"
      arriba
      titulo="Este equipo no está dado de alta como terminal"
      acciones={
        <Boton ocupado="Comprobando…" onClick={comprobarAhora}>
          Volver a comprobar
        </Boton>
      }
    >
      <div className={estilos.pila}>
        <p>
          {principal
            ? `El PC principal ${principal} no reconoce a este equipo`
            : 'Este equipo no tiene el alta de terminal del PC principal'}
          . Solo se puede usar con un código de terminal que genera el master («Equipos y usuarios › Generar
          código de terminal»).
        </p>
        <VolverAPrincipal posConfig={posConfig} guardado={guardado} />
        <AltaDeTerminal posConfig={posConfig} />
      </div>
    </Modal>
  );
}

function Revocado({ posConfig }: { posConfig: PosConfig }) {
  // The old pairing is forgotten before the restart, and a failure there stops the restart. Unlike
  // the other dialogs, this one has no retry: a new code is the only way on.
  async function configurar() {
    await posConfig.olvidarTerminal();
    await posConfig.restartApp();
  }
  return (
    <Modal
      rol="alertdialog"
      etiqueta="Terminal desconectado"
      titulo="Este terminal ha sido desconectado"
      delicado
      pie={
        <Boton tecla tono="lleno" className={alFinal} onClick={configurar}>
          Configurar de nuevo
        </Boton>
      }
    >
      <p>
        El master ha revocado el acceso de este terminal. Para volver a usarlo hay que darlo de alta de nuevo
        con un código nuevo.
      </p>
    </Modal>
  );
}
