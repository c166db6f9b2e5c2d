/*
 * Brings together everything that can be done to a sent order: its fields, lines, charges,
 * invoices, next steps and closing. Changes run through one `cambios`, shared by the blocks, so a
 * running call disables the buttons of all. Actions come as lists built from `pedido` and
 * `medios`, and some open a sub-dialog on top. Whatever charges the order, sends it on or closes
 * it first saves what is still being typed, and goes no further if that fails.
 */
import { useRef, useState } from 'react';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { BandaDeError } from '../../../components/BandaDeError.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Modal } from '../../../components/Modal.tsx';
import { ElegirAvisador } from '../../../components/pedido/ElegirAvisador.tsx';
import { avisar } from '../../../utils/avisos.ts';
import { abrirMesa } from '../../../utils/pedido/abrirMesa.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import type { Ejecutar } from '../../../utils/usarAccion.ts';
import { usarUltima } from '../../../utils/usarUltima.ts';
import {
  type AccionDePedido,
  avisarACocina,
  cierreDe,
  cobrosDe,
  facturasDe,
  gestionesDe,
  type Medios,
  type Resultado,
  respuestasWebDe,
  type Subdialogo,
} from '../accionesDePedido.ts';
import { BotonesDeAcciones } from '../BotonesDeAcciones.tsx';
import { ModalDividirCuenta } from '../cuenta/ModalDividirCuenta.tsx';
import { reintentosEnDialogo } from '../reintentosDePedido.ts';
import { CamposDePedido, type PropsDeReparto } from './CamposDePedido.tsx';
import { cobrarPedido } from './cobrarPedido.ts';
import { DatosDePedido, SenasDeCabeza } from './DatosDePedido.tsx';
import { FacturaDelPedido } from './FacturaDelPedido.tsx';
import { FilaDeAnadir } from './FilaDeAnadir.tsx';
import { LineasDePedido } from './LineasDePedido.tsx';
import { ModalMoverADelivery } from './ModalMoverADelivery.tsx';
import estilos from './ModalPedido.module.css';
import { ModalRespuestaWeb } from './ModalRespuestaWeb.tsx';
import { TotalesDePedido } from './TotalesDePedido.tsx';
import { usarAvisadorDePedido } from './usarAvisadorDePedido.ts';
import { usarCambios } from './usarCambios.ts';
import { usarRecados } from './usarRecados.ts';

interface PropsDeModal extends PropsDeReparto, Pick<Medios, 'onCambiado' | 'onClose' | 'todoListo'> {
  pedido: PedidoListado;
  /** The other states that the opener lets the order be tapped to. */
  pasos?: readonly AccionDePedido[];
}

/**
 * An order that was sent, to correct it, add to it and charge it. It edits no copy: every change is a call, whose
 * answer goes to the opener and comes back as `pedido`. Give it the order's id as `key`.
 */
export function ModalPedido({
  pedido,
  pasos = [],
  onCambiado,
  onClose,
  todoListo,
  ...reparto
}: PropsDeModal) {
  // One value for all sub-dialogs, so two of them are never open together.
  const [subdialogo, abrir] = useState<Subdialogo | null>(null);
  const [resultado, ponerResultado] = useState<Resultado | null>(null);
  const { recados, apuntar, olvidarComandas } = usarRecados(pedido);
  // Changes made through `cambios` are noted for `recados` before the opener gets them. The
  // sub-dialogs and the menu call `onCambiado` directly and leave no note.
  const cambios = usarCambios((cambiado) => {
    apuntar(cambiado);
    onCambiado(cambiado);
  });
  const { ocupado, ejecutar, guardarEscritos } = cambios;
  const deAvisador = usarAvisadorDePedido(pedido);
  const { avisadores, conAvisador, pregunta } = deAvisador;
  /** What was on show at the touch, with what was typed beside it: no other amount is charged. */
  const visto = useRef(0);
  // What the action lists are given to work with: closing, opening sub-dialogs, asking for a
  // pager, charging and reporting a result.
  const medios: Medios = {
    ...{ onCambiado, onClose, todoListo, abrir, conAvisador },
    // The amount is read from the ref when the charge runs. A value held in state would be that of
    // the render in which this function was made, before `trasGuardar` set it.
    cobrar: (metodo) => cobrarPedido(pedido.id, visto.current, metodo, onCambiado),
    avisar(nuevo) {
      // Only a success clears these notes; after a failure they stay, and a null merely takes the
      // banner away.
      if (nuevo?.ok) olvidarComandas();
      ponerResultado(nuevo);
    },
  };
  const bloque = { pedido, cambios };
  const botones = { ejecutar, disabled: ocupado };
  /** For what charges the order or sends it on: what is typed in it goes along. */
  const trasGuardar =
    (para?: 'cobrar'): Ejecutar =>
    async (trabajo) => {
      // Taken before the first await, because saving an extra moves its amount into `pendiente`
      // and empties the field. With 1200 pending and an extra of 300 typed, 1500 is what may be
      // charged.
      visto.current = pedido.pendiente + cambios.importeEscrito();
      // If what was typed cannot be saved, the action itself does not run.
      return (await guardarEscritos(para)) && ejecutar(trabajo);
    };
  // A reason here disables all the lines through their fieldset, and is shown in place of the row
  // for adding.
  const impedimento = usarImpedimento('POST', `/api/pedidos/${pedido.id}/items`);
  // A ref, since a second tap can come before the next render. That tap gets false, so the button
  // for another order does not open the table twice.
  const cerrando = useRef(false);
  // `cerrar` goes on after several awaits, when the `pedido` it started with may be out of date;
  // this holds the latest one.
  const ultimo = usarUltima(pedido);

  /** The kitchens print what has changed, a note still being typed included; if that fails to save, it stays open. */
  async function cerrar(): Promise<boolean> {
    if (cerrando.current) return false;
    cerrando.current = true;
    // Leaving the field is what sets off the saving of a note, so it has to come before the wait
    // for running changes.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    // What is written but not yet sent goes only after the changes under way have ended well.
    const guardado = (await cambios.terminar()) && (await guardarEscritos());
    if (guardado) {
      await ejecutar(() => avisarACocina(ultimo.current));
      onClose(false);
    }
    // Released after a failed save too, or the dialog could not be closed at a second try.
    cerrando.current = false;
    return guardado;
  }

  usarEvento('pedido:eliminado', ({ pedido_id }) => {
    // Skips the deletion of other orders, and any that is announced while a call from this dialog
    // is running.
    if (pedido_id !== pedido.id || ocupado) return;
    avisar('error', `El pedido #${numeroDePedido(pedido)} se ha borrado desde otra pantalla.`);
    // Passes true because the order is gone; the ordinary close and a rejection pass false.
    onClose(true);
  });

  // Shared by the sub-dialogs: their `onClose` takes away only the sub-dialog and leaves the order
  // open.
  const deSubdialogo = { pedido, onCambiado, onClose: () => abrir(null) };
  return (
    <Modal
      titulo={`Pedido #${numeroDePedido(pedido)}`}
      className={estilos.dialogo}
      sinRelleno
      acciones={<SenasDeCabeza pedido={pedido} />}
      alCerrar={cerrar}
      pie={
        <div className={estilos.pie}>
          <BotonesDeAcciones tecla acciones={gestionesDe(pedido, medios)} {...botones} />
          <BotonesDeAcciones
            tecla
            acciones={cierreDe(pedido, medios)}
            {...botones}
            ejecutar={trasGuardar()}
          />
          {/* A field keeps the focus until the click: without it the keyboard would go, and the button move away. */}
          <Boton
            tecla
            tono="lleno"
            ocupado="Guardando…"
            onMouseDown={(evento) => evento.preventDefault()}
            onClick={cerrar}
          >
            Listo
          </Boton>
        </div>
      }
    >
      <div className={estilos.cuerpo}>
        <div className={estilos.papel}>
          <BandaDeError {...cambios} />
          {resultado && (
            <Banda tipo={resultado.ok ? 'bien' : 'mal'} alCerrar={() => ponerResultado(null)}>
              {resultado.texto}
            </Banda>
          )}
          <CamposDePedido {...bloque} {...reparto} avisadores={deAvisador.conCampo ? avisadores : null} />
          <div className={estilos.desliza}>
            <DatosDePedido {...bloque} />
            <fieldset disabled={Boolean(impedimento)}>
              <LineasDePedido {...bloque} />
            </fieldset>
          </div>
          {/* Above the lines it would push the one that the next touch is meant for. */}
          {recados.map((recado) => (
            <Banda key={recado} tipo="ojo">
              {recado}
            </Banda>
          ))}
          {impedimento ? (
            <p>{impedimento} para cambiar el pedido.</p>
          ) : (
            <FilaDeAnadir
              {...bloque}
              onCambiado={onCambiado}
              onOtroPedido={async () =>
                (await cerrar()) && abrirMesa(pedido.mesa_numero ?? '', [ultimo.current])
              }
            />
          )}
        </div>
        <div className={estilos.lado} data-sin-tapar>
          <TotalesDePedido {...bloque} />
          {/* With another amount they are other buttons: the second tap of a double one does not charge it. */}
          <BotonesDeAcciones
            key={pedido.pendiente}
            tecla
            acciones={cobrosDe(pedido, medios)}
            {...botones}
            ejecutar={trasGuardar('cobrar')}
          />
          <BotonesDeAcciones
            acciones={[
              ...respuestasWebDe(pedido, abrir),
              ...facturasDe(pedido, medios),
              ...reintentosEnDialogo(pedido),
            ]}
            {...botones}
          />
          {pasos.length > 0 && (
            <div className={estilos.pasos}>
              <h3>Pasar a</h3>
              <BotonesDeAcciones acciones={pasos} {...botones} ejecutar={trasGuardar()} />
            </div>
          )}
        </div>
      </div>
      {pregunta && (
        <ElegirAvisador
          avisadores={avisadores}
          pedidoId={pedido.id}
          onCancelar={deAvisador.cerrarPregunta}
          onElegir={(numero) => {
            // The question goes away first; `pregunta` is still the one of this render, so the
            // action that was waiting can be resumed below.
            deAvisador.cerrarPregunta();
            void ejecutar(async () => {
              // Going on without a number skips this call. If it fails, the waiting action is not
              // resumed.
              if (numero) onCambiado(await clienteApi.cambiarAvisadorPedido(pedido.id, numero));
              await pregunta.seguir();
            });
          }}
        />
      )}
      {subdialogo === 'dividir' && <ModalDividirCuenta {...deSubdialogo} />}
      {(subdialogo === 'factura' || subdialogo === 'facturaCompleta') && (
        <FacturaDelPedido {...deSubdialogo} conDatos={subdialogo === 'facturaCompleta'} />
      )}
      {subdialogo === 'delivery' && <ModalMoverADelivery {...deSubdialogo} />}
      {(subdialogo === 'aceptar' || subdialogo === 'rechazar') && (
        <ModalRespuestaWeb
          {...deSubdialogo}
          modo={subdialogo}
          onCambiado={(respondido) => {
            onCambiado(respondido);
            // A rejected order closes the whole dialog, while an accepted one stays open to be
            // worked on.
            if (subdialogo === 'rechazar') onClose(false);
          }}
        />
      )}
    </Modal>
  );
}
