/*
 * Returns this computer to its freshly installed state after the user types a confirmation word.
 * One of two sets of texts and steps is chosen according to whether the computer is the principal
 * or a terminal, and the same dialog runs either of them. The dialog first prepares the reset,
 * then announces it, and last asks the desktop program to carry it out. A failure in the first
 * step stops the wipe.
 */
import { RotateCcw } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import type { PosConfig } from '../../../../comun/tipos/puente.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import { ErrorApi } from '../../../utils/errores.ts';
import { puente } from '../../../utils/puente.ts';
import { esModoTerminal } from '../../../utils/servidor/baseApi.ts';
import { type ClienteApi, clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Bloque, Linea } from '../piezas/Bloque.tsx';
import estilos from './copias.module.css';

const TITULO = 'Reset de fábrica';

/**
 * The dialog reads everything that differs between the two kinds of computer from here, and has no
 * branch of its own for them.
 */
const EN_EL_PRINCIPAL = {
  ayuda:
    'Deja Tavol como recién instalado: borra la carta, las ventas, la caja, los clientes, los ajustes, los terminales y la conexión con el master. Antes se guarda una copia en Documentos > Tavol.',
  aviso: 'Se borrará todo lo de este PC.',
  guardado: 'Copia guardada. ',
  /** Whose numbers begin again. */
  series: (api: ClienteApi) => api.getSeriesUsadas(),
  // Runs before anything is wiped. If it rejects, the restart is never reached.
  preparar: (): Promise<unknown> => clienteApi.prepararReset(),
  reiniciar: (posConfig: PosConfig) => posConfig.resetReiniciar(),
};

/**
 * Typed after the principal's set, so a member added there has to be given here too.
 */
const EN_UN_TERMINAL: typeof EN_EL_PRINCIPAL = {
  ayuda:
    'Desconecta este terminal del PC principal y lo deja como recién instalado. No borra nada del principal.',
  aviso: 'Este terminal se desconectará del principal.',
  guardado: '',
  // An empty list keeps the warning about invoice numbers out of the dialog, since a terminal's
  // reset leaves the principal's data alone.
  series: async () => [],
  // A terminal whose principal is gone must still be able to start afresh.
  preparar: () =>
    clienteApi.comprobarPinReset().catch((error) => {
      // Just a lack of connection is let through. Another error, such as a refusal by a principal
      // that does answer, is thrown again and stops the reset.
      if (!(error instanceof ErrorApi && error.sinConexion)) throw error;
    }),
  reiniciar: (posConfig) => posConfig.resetTerminal(),
};

/** Outside the desktop program there is nothing to show. */
export function SeccionResetFabrica() {
  const [abierto, ponerAbierto] = useState(false);
  const { posConfig } = puente;
  if (!posConfig) return null;
  const reset = esModoTerminal() ? EN_UN_TERMINAL : EN_EL_PRINCIPAL;
  return (
    <Bloque titulo={TITULO} ayuda={reset.ayuda}>
      <Linea>
        <Boton tono="quita" icono={RotateCcw} onClick={() => ponerAbierto(true)}>
          Reset de fábrica…
        </Boton>
      </Linea>
      {abierto && <ModalReset reset={reset} posConfig={posConfig} alCerrar={() => ponerAbierto(false)} />}
    </Bloque>
  );
}

interface PropsDeReset {
  reset: typeof EN_EL_PRINCIPAL;
  posConfig: PosConfig;
  alCerrar(): void;
}

function ModalReset({ reset, posConfig, alCerrar }: PropsDeReset) {
  // The submit button sits in the foot of the dialog, outside the form, and is tied to it by this
  // id.
  const formulario = useId();
  const [escrito, ponerEscrito] = useState('');
  // Undefined while the form is on show. Once set, it replaces the form with a message, and its
  // flag picks between restarting and closing.
  const [resultado, ponerResultado] = useState<{ reinicia: boolean }>();
  const { ocupado, error, ejecutar } = usarAccion();
  // Empty until the series arrive, so the dialog can open without waiting for them.
  const { datos: series = [] } = usarDatos(reset.series);
  // Case and outer spaces do not matter: « borrar » becomes «BORRAR» and counts.
  const confirmado = escrito.trim().toUpperCase() === 'BORRAR';

  async function borrar(evento: FormEvent) {
    evento.preventDefault();
    // Checked here as well as on the button, so that no submit wipes without the word or starts a
    // second reset during the first.
    if (!confirmado || ocupado) return;
    // The on-screen keyboard goes with the focus.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    // The message is set between the two steps because the window may go away during the second.
    // Until the desktop program answers, a restart is assumed.
    const reinicio = await ejecutar(async () => {
      await reset.preparar();
      ponerResultado({ reinicia: true });
      return reset.reiniciar(posConfig);
    });
    // The real answer corrects the assumption: a false flag asks the user to reopen the program by
    // hand. With no result, the form comes back and can show the error.
    ponerResultado(reinicio);
  }

  if (resultado)
    return (
      <Modal titulo={TITULO} arriba>
        <Banda tipo="bien">
          {reset.guardado}
          {resultado.reinicia
            ? 'Tavol se está reiniciando…'
            : 'Tavol se cierra: vuelve a abrirlo para terminar.'}
        </Banda>
      </Modal>
    );

  return (
    <Modal
      titulo={TITULO}
      arriba
      conCancelar
      ocupado={ocupado}
      alCerrar={alCerrar}
      pie={
        <Boton
          tecla
          delicado
          tono="quita"
          className={alFinal}
          type="submit"
          form={formulario}
          disabled={!confirmado}
          trabajando={ocupado}
          ocupado="Guardando la copia…"
        >
          Borrar todo y reiniciar
        </Boton>
      }
    >
      <form id={formulario} className={estilos.formulario} onSubmit={borrar}>
        <p>
          {reset.aviso} <b>No se puede deshacer desde Tavol.</b>
        </p>
        {series.length > 0 && (
          <p>
            Ya se han emitido facturas ({series.length > 1 ? 'series' : 'serie'} {series.join(', ')}), y su
            numeración volverá a empezar. Para no repetir números, antes de la primera venta pon series nuevas
            en Ajustes &gt; Pagos y facturación.
          </p>
        )}
        <Campo rotulo="Escribe BORRAR para confirmar">
          <Entrada autoFocus value={escrito} onChange={(evento) => ponerEscrito(evento.target.value)} />
        </Campo>
        {error && <Banda tipo="mal">{error}</Banda>}
      </form>
    </Modal>
  );
}
