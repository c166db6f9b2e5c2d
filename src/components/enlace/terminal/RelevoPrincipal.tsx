/*
 * Shows how the takeover is going on the PC that is becoming the principal. It draws nothing until
 * the first 'relevo:principal' event; from then on the latest event decides between a waiting
 * dialog and a failure. Neither has a button. The waiting dialog is exported because
 * RelevoTerminal shows the same one on a terminal.
 */
import { useState } from 'react';
import type { ProgresoDeRelevo } from '../../../../comun/tipos/terminal.ts';
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';
import { Banda } from '../../Banda.tsx';
import { Modal } from '../../Modal.tsx';
import { Esperando } from '../TarjetaDeArranque.tsx';
import estilos from './Terminal.module.css';

/** On a PC that has just become the principal, it covers everything until the restart: this base will be replaced. */
export function RelevoPrincipal() {
  const [progreso, ponerProgreso] = useState<ProgresoDeRelevo>();
  // Each event replaces the one before, so a new phase after an 'error' brings the waiting dialog
  // back.
  usarEvento('relevo:principal', ponerProgreso);
  if (!progreso) return null;
  if (progreso.fase !== 'error')
    return (
      <TomandoElRelevo
        mensaje={progreso.mensaje}
        ayuda="No cierres Tavol: se reiniciará solo cuando termine."
      />
    );
  return (
    <Modal rol="alertdialog" titulo="No se ha podido tomar el relevo">
      <div className={estilos.pila}>
        <Banda tipo="mal">{progreso.mensaje}</Banda>
        <p>Reinicia Tavol para volver a intentarlo, o pide un código de activación nuevo al administrador.</p>
      </div>
    </Modal>
  );
}

export function TomandoElRelevo({ mensaje, ayuda }: { mensaje: string; ayuda: string }) {
  return (
    <Modal rol="alertdialog" titulo="Tomando el relevo">
      <div className={estilos.pila}>
        <Esperando>{mensaje}</Esperando>
        <p className={estilos.nota}>{ayuda}</p>
      </div>
    </Modal>
  );
}
