/*
 * Manages the full copy kept in one file: it shows the last one, makes another on demand, switches
 * the copy at closing on or off, and opens the restore panel. The server state is the reference,
 * so most actions end by reading it again instead of working out the new state here. One action
 * object is shared by these operations and by the restore panel, so their messages come out in the
 * same place, and it is cleared before a restore is opened or cancelled.
 */
import { Archive, ArchiveRestore } from 'lucide-react';
import { useState } from 'react';
import type { EstadoCopiaCompleta } from '../../../../comun/tipos/copias.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { puente } from '../../../utils/puente.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Linea } from '../piezas/Bloque.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import estilos from './copias.module.css';
import { PanelRestaurar } from './PanelRestaurar.tsx';
import { resumenDeCopia, tamanoDeCopia } from './textos.ts';

const AYUDA = (
  <>
    Guarda en un único archivo <code>.tavol</code> todo lo importante: productos, pedidos, facturas, clientes,
    caja, ajustes, fotos y la plantilla del ticket. Se hace sola <b>al cerrar la aplicación</b> y sobreescribe
    la anterior. Los datos secretos (claves de API) solo se podrán leer en este mismo usuario de Windows; el
    certificado digital de Veri*Factu no se incluye (guarda tu archivo original).
  </>
);

export function PanelCopiaCompleta() {
  const { datos: estado, error, poner, recargar } = usarDatos((api) => api.getCopiaCompleta());
  const accion = usarGuardado();
  const [restaurando, ponerRestaurando] = useState(false);
  // This return has to stay below the hooks above, as React needs the same hooks in the same order
  // at each render. Once a state has loaded, a later read error no longer replaces the panel.
  if (!estado) return error ? <Banda tipo="mal">{error}</Banda> : null;

  async function cambiarAlCerrar(alCerrar: boolean) {
    // The switch moves at once, before the server answers. The guard keeps an absent state absent
    // instead of building one that holds a single field.
    poner((antes) => antes && { ...antes, alCerrar });
    // If the setting could not be saved, reading the state again puts the switch back to what the
    // server has.
    if (!(await accion.guardar(() => clienteApi.setCopiaAlCerrar(alCerrar)))) await recargar();
  }

  async function copiarAhora() {
    await accion.guardar(clienteApi.hacerCopiaCompletaAhora, (resultado) => {
      // The call can resolve and still report a failure, so the error is thrown to make guardar
      // treat it as one. A skipped copy is not a failure: its reason is shown in place of the
      // success text.
      if (!resultado.ok) throw new Error(resultado.error);
      return 'omitida' in resultado ? resultado.motivo : 'Copia completa hecha.';
    });
    // Runs after a failure as well, since the line about the last copy can also hold an error
    // text.
    await recargar();
  }

  async function cancelarRestauracion() {
    accion.ponerError('');
    // A rejection is dropped here because the read that follows settles the matter: if the restore
    // is still pending, its banner and buttons stay on screen.
    await clienteApi.cancelarRestauracion().catch(() => {});
    await recargar();
  }

  // The message area is shared, so an error from an earlier copy is removed before it could be
  // taken for one of the restore.
  function abrirRestaurar() {
    accion.ponerError('');
    ponerRestaurando(true);
  }

  return (
    <Apartado titulo="Copia completa (un solo archivo)" ayuda={AYUDA}>
      <p className={estilos.texto}>
        Archivo: <code>{estado.ruta}</code>
      </p>
      <p className={estilos.texto}>
        <UltimaCopia {...estado} />
      </p>
      <Interruptor activo={estado.alCerrar} alCambiar={cambiarAlCerrar}>
        Hacer la copia automáticamente al cerrar la aplicación
      </Interruptor>
      {estado.restauracionPendiente && (
        <>
          <Banda tipo="ojo">Hay una restauración preparada: se aplicará al reiniciar la aplicación.</Banda>
          <Linea>
            <Boton delicado onClick={() => puente.posConfig?.restartApp()}>
              Reiniciar ahora
            </Boton>
            <Boton onClick={cancelarRestauracion}>Cancelar</Boton>
          </Linea>
        </>
      )}
      <Linea>
        <Boton icono={Archive} ocupado="Haciendo copia…" onClick={copiarAhora}>
          Hacer copia completa ahora
        </Boton>
        <Boton icono={ArchiveRestore} disabled={restaurando} onClick={abrirRestaurar}>
          Restaurar desde una copia…
        </Boton>
      </Linea>
      {restaurando && (
        <PanelRestaurar
          habitual={estado.ruta}
          accion={accion}
          alIntentar={recargar}
          alCerrar={() => ponerRestaurando(false)}
        />
      )}
      <Mensajes de={accion} />
    </Apartado>
  );
}

/**
 * Three cases: no copy yet, an error in place of the data, or a finished copy with date, size and
 * summary.
 */
function UltimaCopia({ info, anterior }: EstadoCopiaCompleta) {
  if (!info) return 'Todavía no hay ninguna copia completa.';
  // The null check must come first, since the in operator throws on null. This test also narrows
  // the type, so the fields used below are known to exist.
  if ('error' in info) return info.error;
  return (
    <>
      Última copia: <b>{fechaHoraServidor(info.creada)}</b> · {tamanoDeCopia(info.tamano)} ·{' '}
      {resumenDeCopia(info)}
      {anterior && ' · (se conserva también la copia anterior)'}
    </>
  );
}
