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
}

/** An amount or quantity, with the numeric keyboard. A browser's number field would swallow the comma. */
export function EntradaNumero({ onChange, entero, conSigno, ...resto }: PropsDeCantidad) {
  return (
    <Entrada
      inputMode={entero ? 'numeric' : 'decimal'}
      data-con-signo={conSigno || undefined}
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
