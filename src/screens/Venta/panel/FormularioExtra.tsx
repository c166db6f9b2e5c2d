/*
 * Holds a small form for a charge typed by hand, and hands it to the parent as a trimmed concept
 * and an amount in cents. Submitting the form and calling the parent's handle lead to the same
 * check, which either passes the charge on and empties the fields or shows a message. The handle
 * lets the parent add what was typed but never submitted.
 */
import { CircleAlert, Plus } from 'lucide-react';
import { type Ref, useImperativeHandle, useState } from 'react';
import { centimosDeTexto } from '../../../../comun/dinero.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { traerALaVista } from '../../../utils/traerALaVista.ts';
import estilos from './PanelPedido.module.css';

const MAX_CONCEPTO = 80;

export interface ExtraEscrito {
  /** Adds what is typed, if anything is; false when it cannot be, which the form then says. */
  anadir(): boolean;
}

interface PropsDeExtra {
  ref: Ref<ExtraEscrito>;
  onAddExtra(concepto: string, importe: number): void;
}

/** Adds to the order something that is not on the menu. */
export function FormularioExtra({ ref, onAddExtra }: PropsDeExtra) {
  const [concepto, ponerConcepto] = useState('');
  const [euros, ponerEuros] = useState('');
  // Doubles as the key of the message: each further failure mounts it anew, so its ref runs again
  // and brings it into view.
  const [fallos, ponerFallos] = useState(0);

  function anadir(): boolean {
    // With a minimum of one cent, zero is refused like text that is no amount.
    const importe = centimosDeTexto(euros, { min: 1 });
    if (!concepto.trim() || importe === null) {
      ponerFallos(fallos + 1);
      return false;
    }
    ponerFallos(0);
    onAddExtra(concepto.trim().slice(0, MAX_CONCEPTO), importe);
    ponerConcepto('');
    ponerEuros('');
    return true;
  }
  // Two blank fields count as success, while one filled field goes through the check and fails.
  // Without a dependency list the handle is renewed on every render, so it reads the current text.
  useImperativeHandle(ref, () => ({ anadir: () => !(concepto.trim() || euros.trim()) || anadir() }));

  return (
    <form
      className={estilos.extra}
      onSubmit={(evento) => {
        // Otherwise the browser would submit the form itself and load the page again.
        evento.preventDefault();
        anadir();
      }}
    >
      <Entrada
        value={concepto}
        maxLength={MAX_CONCEPTO}
        placeholder="Coste extra (p.ej. tasa cumpleaños)"
        aria-label="Concepto del coste extra"
        onChange={(evento) => ponerConcepto(evento.target.value)}
      />
      <Entrada
        value={euros}
        inputMode="decimal"
        placeholder="€"
        aria-label="Importe del coste extra en euros"
        onChange={(evento) => ponerEuros(evento.target.value)}
      />
      <Boton type="submit" icono={Plus} title="Suma al precio final algo que no está en la carta">
        Extra
      </Boton>
      {fallos > 0 && (
        <span key={fallos} ref={traerALaVista} className={estilos.fallo} role="alert">
          <CircleAlert aria-hidden />
          Escribe el concepto y un importe mayor que cero
        </span>
      )}
    </form>
  );
}
