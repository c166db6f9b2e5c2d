import type { ComponentProps } from 'react';
import { Entrada } from './Campo.tsx';

interface PropsDeNumero extends Omit<ComponentProps<typeof Entrada>, 'value' | 'onChange' | 'type'> {
  /** The text as typed: it is read as a number only when it is used. */
  value: string;
  onChange(texto: string): void;
}

interface PropsDeCantidad extends PropsDeNumero {
  entero?: boolean;
  /** It may be negative: the on-screen keyboard offers a minus. */
  conSigno?: boolean;
  /** A touch selects all that it holds: what is typed next takes its place. */
  seReemplaza?: boolean;
}

const seleccionar = ({ currentTarget }: { currentTarget: HTMLInputElement }) => currentTarget.select();

/** An amount or quantity, with the numeric keyboard. A browser's number field would swallow the comma. */
export function EntradaNumero({ onChange, entero, conSigno, seReemplaza, ...resto }: PropsDeCantidad) {
  return (
    <Entrada
      inputMode={entero ? 'numeric' : 'decimal'}
      data-con-signo={conSigno || undefined}
      // The keypad's «Aceptar» leaves the focus in the field: the touch that comes back to it does not focus it.
      {...(seReemplaza && { onFocus: seleccionar, onClick: seleccionar })}
      {...resto}
      onChange={(evento) => onChange(evento.target.value)}
    />
  );
}

/** A PIN or code: whatever is no digit stays out. */
export function EntradaDigitos({ onChange, oculta, ...resto }: PropsDeNumero & { oculta?: boolean }) {
  return (
    <Entrada
      type={oculta ? 'password' : 'text'}
      inputMode="numeric"
      {...resto}
      onChange={(evento) => onChange(evento.target.value.replace(/\D/g, ''))}
    />
  );
}
