/*
 * Keeps the text of a small form and turns it into a concept and an amount in cents for
 * onAddExtra, emptying the fields only once both have passed.
 */
import { CircleAlert, Plus } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { centimosDeTexto } from '../../../comun/dinero.ts';
import { Boton } from '../../components/Boton.tsx';
import { Entrada } from '../../components/Campo.tsx';
import estilos from './PanelPedido.module.css';

/**
 * Limits the typing in the field and is applied again in anadir.
 */
const MAX_CONCEPTO = 80;

/** Adds to the order something that is not on the menu. */
export function FormularioExtra({ onAddExtra }: { onAddExtra(concepto: string, importe: number): void }) {
  const [concepto, ponerConcepto] = useState('');
  const [euros, ponerEuros] = useState('');
  const [error, ponerError] = useState('');

  function anadir(evento: FormEvent) {
    // Without this the browser would send the form itself and load the page anew.
    evento.preventDefault();
    // With min 1 the least amount is one cent; text that gives no valid amount comes back as null.
    const importe = centimosDeTexto(euros, { min: 1 });
    // On an error the fields keep what was typed, so it can be mended.
    if (!concepto.trim() || importe === null) {
      ponerError('Escribe el concepto y un importe mayor que cero');
      return;
    }
    ponerError('');
    // Trimmed before it is cut, so spaces at the start take none of the 80 characters.
    onAddExtra(concepto.trim().slice(0, MAX_CONCEPTO), importe);
    ponerConcepto('');
    ponerEuros('');
  }

  return (
    <form className={estilos.extra} onSubmit={anadir}>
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
      {error && (
        <span className={estilos.fallo} role="alert">
          <CircleAlert aria-hidden />
          {error}
        </span>
      )}
    </form>
  );
}
