/*
 * Draws the settings block for who may enter the delivery web, and asks the server again every 15
 * seconds. Adding, changing, unlocking, removing and sending share one `guardado`, whose `guardar`
 * is wrapped so that the summary is reloaded before the job counts as done. That sharing gives the
 * list, the buttons and the dialogs one busy flag and one message. `abierto` decides which dialog
 * is up, and with it where an error is drawn.
 */
import { KeyRound, Lock, Plus, Send, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { AccesoWeb, BloqueadoWeb, ResumenWebReparto } from '../../../../comun/tipos/webReparto.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Ayuda, Bloque, Fila, Filas, Linea } from '../piezas/Bloque.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { type Guardado, usarGuardado } from '../piezas/usarGuardado.ts';
import { ModalAccesoNuevo, ModalPinDeAcceso } from './ModalesDeAcceso.tsx';
import { detalleDeAcceso, textoDeEnvio, textoDeEstado } from './textosAccesoWeb.ts';

/** Locks run out and feeds move on by themselves. */
const CADA_MS = 15_000;

export function SeccionAccesoWebReparto() {
  const resumen = usarDatos((api) => api.getAccesoWebReparto(), { cadaMs: CADA_MS });
  // Read separately from the summary and only to choose the text about the supervisor PIN; until
  // it arrives that text is left out and the rest works.
  const supervisores = usarDatos((api) => api.getSupervisores(), { cadaMs: CADA_MS });
  // Three states in one: undefined is no dialog, `'nuevo'` the form for a new access, and an
  // object the PIN form for that access. The object is the one from the click; a later poll does
  // not replace it.
  const [abierto, abrir] = useState<AccesoWeb | 'nuevo'>();
  const base = usarGuardado();
  // Everything but `guardar` is passed through from `base`, so the busy flag and the error are
  // still those of the one hook. Use this object below and not `base`, or the list would wait for
  // the next poll to show a change.
  const guardado: Guardado = {
    ...base,
    guardar: (trabajo, hecho) =>
      base.guardar(async () => {
        const respuesta = await trabajo();
        // Runs inside the job, so the buttons stay busy until the reload has ended. If `trabajo`
        // throws, this line is skipped and the failure goes straight to `base.guardar`.
        await resumen.recargar();
        // The reply has to come back out, because `hecho` may be a function that builds its
        // message from it, as `textoDeEnvio` does.
        return respuesta;
      }, hecho),
  };
  const { datos } = resumen;
  const deModal = { guardado, alCerrar: () => abrir(undefined) };

  function abrirEnLimpio(que: AccesoWeb | 'nuevo') {
    // The dialogs draw the same `guardado.error` as the section. Without this, a failed unlock
    // from the list would show up inside a form that has just been opened.
    guardado.ponerError('');
    abrir(que);
  }

  // The section shows its messages only while no dialog is open, as an open dialog draws the error
  // itself and it would appear twice. The new-access form gets the drivers whose id is in no
  // access: with drivers 1, 2 and 3 and one access with `repartidor_id` 2, it offers 1 and 3.
  return (
    <Bloque titulo="Acceso a la web de repartidores" ayuda={<ComoSeEntra {...datos} />}>
      {supervisores.datos && <Proteccion conPin={supervisores.datos.supervisor.configurado} />}
      <Carga de={resumen} />
      {datos && (
        <>
          {!datos.master && (
            <Banda tipo="ojo">
              Este equipo todavía no está dado de alta en el master (Ajustes &gt; Conexiones): no hay a dónde
              enviar.
            </Banda>
          )}
          {datos.accesos.length === 0 && (
            <Vacio>
              Todavía no hay nadie con acceso: la web no deja entrar a nadie hasta que añadas a alguien.
            </Vacio>
          )}
          <Personas {...datos} guardado={guardado} onCambiarPin={abrirEnLimpio} />
          <Linea>
            <Boton icono={Plus} onClick={() => abrirEnLimpio('nuevo')}>
              Añadir acceso
            </Boton>
            <Boton
              icono={Send}
              ocupado="Enviando…"
              disabled={guardado.ocupado || !datos.master}
              onClick={() => guardado.guardar(clienteApi.enviarAccesoWebReparto, textoDeEnvio)}
            >
              Enviar ahora al master
            </Boton>
          </Linea>
          {!abierto && <Mensajes de={guardado} />}
          <Ayuda>{textoDeEstado(datos)}</Ayuda>
          {abierto === 'nuevo' && (
            <ModalAccesoNuevo
              libres={datos.repartidores.filter(
                ({ id }) => !datos.accesos.some(({ repartidor_id }) => repartidor_id === id),
              )}
              {...deModal}
            />
          )}
          {typeof abierto === 'object' && <ModalPinDeAcceso acceso={abierto} {...deModal} />}
        </>
      )}
    </Bloque>
  );
}

/**
 * The props are `Partial` because the block's help is drawn before the summary has loaded, when
 * spreading `datos` gives nothing. Without an address it falls back to a general wording, and
 * without a name it drops the brackets.
 */
const ComoSeEntra = ({ web_url, local_nombre }: Partial<ResumenWebReparto>) => (
  <>
    Quien esté aquí entra en {web_url ? <b>{web_url}</b> : 'la web de repartidores'} escribiendo el{' '}
    <b>nombre del local</b>
    {local_nombre && (
      <>
        {' '}
        («<b>{local_nombre}</b>»)
      </>
    )}
    , su <b>usuario</b> y su <b>PIN</b>. Los repartidores ven solo sus pedidos; encargado y dueño ven todos.
  </>
);

const Proteccion = ({ conPin }: { conPin: boolean }) =>
  conPin ? (
    <Ayuda>
      🔒 Poner, cambiar el PIN o quitar un acceso pide el <b>PIN de supervisor</b>.
    </Ayuda>
  ) : (
    <Ayuda>
      Para proteger estos PIN, pon un <b>PIN de supervisor</b> (en esta pestaña): así nadie puede cambiarlos
      ni quitarlos sin él.
    </Ayuda>
  );

interface PropsDePersonas extends Pick<ResumenWebReparto, 'accesos' | 'bloqueados'> {
  guardado: Guardado;
  /**
   * Only asks for the dialog; the section opens it and clears the old error first.
   */
  onCambiarPin(acceso: AccesoWeb): void;
}

/** First the locked users of the program, who have no access here; then the accesses. */
function Personas({ accesos, bloqueados, guardado: { guardar, ocupado }, onCambiarPin }: PropsDePersonas) {
  // The message depends on the reply: a false `desbloqueado` is told as a lock that was already
  // gone, not as an error. That can happen because the list may be up to one poll old.
  const desbloquear = ({ id, nombre }: BloqueadoWeb) =>
    guardar(
      () => clienteApi.desbloquearReparto(id),
      ({ desbloqueado }) =>
        `${nombre} ${desbloqueado ? 'ya puede volver a entrar' : 'ya no estaba bloqueado'}.`,
    );
  // Sends the opposite of the state that was drawn, not a "toggle" order, so sending it twice
  // gives the same result. The message follows from the old value: `activo` true means it has just
  // been switched off.
  const alternar = ({ uuid, activo }: AccesoWeb) =>
    guardar(
      () => clienteApi.actualizarAccesoWebReparto(uuid, { activo: !activo }),
      activo ? 'Acceso desactivado.' : 'Acceso activado.',
    );
  async function quitar({ uuid, nombre }: AccesoWeb) {
    const seguro = await preguntar({
      titulo: `¿Quitar el acceso de ${nombre} a la web de repartidores?`,
      seguir: 'Quitar',
    });
    // A refused question ends here with no request and no message. `guardar` is given the job as a
    // function, so nothing is sent before the answer.
    if (seguro) await guardar(() => clienteApi.eliminarAccesoWebReparto(uuid), 'Acceso quitado.');
  }
  // Gives undefined for someone who is not locked, so the row draws nothing there. It serves both
  // as the actions of a locked user's own row and as the content under an access.
  const bloqueo = (bloqueado: BloqueadoWeb | undefined) =>
    bloqueado && (
      <Linea>
        <Insignia tono="ojo" icono={Lock}>
          bloqueado ({bloqueado.minutos} min)
        </Insignia>
        <Boton disabled={ocupado} onClick={() => desbloquear(bloqueado)}>
          Desbloquear
        </Boton>
      </Linea>
    );

  // A lock belongs to an access when its `id` equals the access's `uuid`. With locks for A and B
  // and a single access B, A gets a row of its own with just the unlock button, while B's lock is
  // drawn inside B's row, so nobody is listed twice.
  return (
    <Filas>
      {bloqueados
        .filter(({ id }) => !accesos.some(({ uuid }) => uuid === id))
        .map((bloqueado) => (
          <Fila key={bloqueado.id} titulo={bloqueado.nombre} acciones={bloqueo(bloqueado)} />
        ))}
      {accesos.map((acceso) => (
        <Fila
          key={acceso.uuid}
          titulo={acceso.nombre}
          detalle={detalleDeAcceso(acceso)}
          apagada={!acceso.activo}
          acciones={
            <>
              <Boton
                icono={KeyRound}
                aria-label={`Cambiar el PIN de ${acceso.nombre}`}
                title="Cambiar PIN"
                onClick={() => onCambiarPin(acceso)}
              />
              <Boton disabled={ocupado} onClick={() => alternar(acceso)}>
                {acceso.activo ? 'Desactivar' : 'Activar'}
              </Boton>
              <Boton
                tono="quita"
                icono={Trash2}
                aria-label={`Quitar el acceso de ${acceso.nombre}`}
                disabled={ocupado}
                onClick={() => quitar(acceso)}
              />
            </>
          }
        >
          {bloqueo(bloqueados.find(({ id }) => id === acceso.uuid))}
        </Fila>
      ))}
    </Filas>
  );
}
