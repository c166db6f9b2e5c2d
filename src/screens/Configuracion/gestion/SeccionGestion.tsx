/*
 * Switches the link with the management web on and off, and holds its key and its activity. One
 * query, repeated every few seconds, feeds the switch, the key field and the activity list. A
 * change made here puts the server's answer straight into that query instead of waiting for the
 * next round. The switch and the key share one action, and so one place for messages.
 */
import { useEffect, useState } from 'react';
import { type CambioDeGestion, MIN_CLAVE } from '../../../../comun/tipos/gestion.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarUltima } from '../../../utils/usarUltima.ts';
import { Ayuda, Bloque } from '../piezas/Bloque.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import { ClaveDeEnlace } from './ClaveDeEnlace.tsx';
import { RastroDeGestion } from './RastroDeGestion.tsx';

const REFRESCO_GESTION_MS = 5000;
/**
 * How long a success message stays before the help text takes its place again. Errors are not
 * timed.
 */
const HECHO_MS = 4000;

const AYUDA =
  'Permite que la web de Tavol Gestión lea de este local la carta, los empleados, las ventas (sin datos de clientes), los cierres de caja, las anulaciones, los descuentos, los fichajes y el stock. Los costes de los productos, los productos agotados que se marquen allí, los niveles de stock que calcula y las entradas de albarán vuelven a Tavol. El stock usa este mismo interruptor y esta misma clave: no hay nada más que activar aquí. Solo conecta quien tenga la clave de enlace, o la persona a la que el administrador dé acceso desde su panel (sin copiar ninguna clave).';

export function SeccionGestion() {
  const enlace = usarDatos((api) => api.getGestionAjustes(), { cadaMs: REFRESCO_GESTION_MS });
  const accion = usarGuardado({ conCancelado: true });
  /** The switch shows what was asked for until the server has answered. */
  const [pedido, ponerPedido] = useState<boolean>();
  // Uses ?? because false is a real request: with the link on, pressing the switch gives false and
  // it shows off at once.
  const activo = pedido ?? enlace.datos?.activo;

  // The timer reaches the current action through this reference. Having the action itself among
  // the effect's dependencies could restart the countdown on a render that changes nothing in the
  // message.
  const callar = usarUltima(() => accion.ponerError(''));
  useEffect(() => {
    if (!accion.hecho) return;
    const reloj = setTimeout(() => callar.current(), HECHO_MS);
    // Cancels the countdown when the message changes or the section closes, so an old timer does
    // not cut short a newer message.
    return () => clearTimeout(reloj);
  }, [accion.hecho, callar]);

  // Errors are not caught here: they have to reach the shared action, which shows them, and
  // ClaveDeEnlace, which must not remember a key that was not saved.
  async function cambiar(cambio: CambioDeGestion) {
    const estado = await clienteApi.setGestionAjustes(cambio);
    enlace.poner(() => estado);
  }

  async function permitir(valor: boolean) {
    ponerPedido(valor);
    // When the change does not go through, the real state is asked for again, without waiting for
    // it.
    if (!(await accion.guardar(() => cambiar({ activo: valor })))) void enlace.recargar();
    // From here on the switch follows the loaded data again. Left set, the request would hide
    // later changes made elsewhere.
    ponerPedido(undefined);
  }

  const etiqueta = activo ? 'Activado' : 'Apagado';
  return (
    <Bloque
      titulo="Tavol Gestión"
      ayuda={AYUDA}
      insignia={<Insignia tono={activo ? 'bien' : undefined}>{enlace.datos ? etiqueta : '…'}</Insignia>}
    >
      <Interruptor activo={Boolean(activo)} disabled={!enlace.datos} alCambiar={permitir}>
        Permitir Tavol Gestión
      </Interruptor>
      <ClaveDeEnlace
        guardada={enlace.datos?.tiene_clave}
        accion={accion}
        guardarClave={(clave) => cambiar({ clave })}
        alGenerar={enlace.recargar}
      />
      <Mensajes de={accion} />
      {!accion.error && !accion.hecho && (
        <Ayuda>La clave se guarda cifrada en este equipo. Mínimo {MIN_CLAVE} caracteres.</Ayuda>
      )}
      {enlace.error && <Banda tipo="mal">{enlace.error}</Banda>}
      <RastroDeGestion estado={enlace.datos} />
    </Bloque>
  );
}
