/*
 * Holds the label that surrounds a form control and the two text controls that usually go in it.
 * They share styles but no state: `Campo` shows the message, while `Entrada` and `TextoLargo` only
 * mark themselves as invalid, so the caller passes `error` to both.
 */
import { CircleAlert } from 'lucide-react';
import type { InputHTMLAttributes, ReactNode, Ref, TextareaHTMLAttributes } from 'react';
import { clases } from '../utils/clases.ts';
import estilos from './Campo.module.css';

interface PropsDeCampo {
  rotulo: ReactNode;
  ayuda?: ReactNode;
  /** Why what was typed cannot be; it stays typed. */
  error?: string | null;
  className?: string;
  /**
   * Expects one control: a label that wraps several is tied only to the first.
   */
  children: ReactNode;
}

/** A field with its name above, and what is wrong with it below. */
export function Campo({ rotulo, ayuda, error, className, children }: PropsDeCampo) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child.
    <label className={clases(estilos.campo, className)}>
      <span className={estilos.rotulo}>{rotulo}</span>
      {children}
      {error && (
        <span className={estilos.error} role="alert">
          <CircleAlert aria-hidden />
          {error}
        </span>
      )}
      {ayuda && <span className={estilos.ayuda}>{ayuda}</span>}
    </label>
  );
}

interface PropsDeEntrada extends InputHTMLAttributes<HTMLInputElement> {
  /**
   * Only whether it is truthy counts here: an empty string, like null, leaves `aria-invalid` off,
   * and the text itself is not shown.
   */
  error?: boolean | string | null;
  ref?: Ref<HTMLInputElement>;
}

export function Entrada({ error, className, ...resto }: PropsDeEntrada) {
  // What stands before the spread is a default that the caller may replace, such as
  // `autoComplete`; what follows it always holds.
  return (
    <input
      autoComplete="off"
      {...resto}
      className={clases(estilos.entrada, className)}
      aria-invalid={Boolean(error) || undefined}
    />
  );
}

interface PropsDeTextoLargo extends TextareaHTMLAttributes<HTMLTextAreaElement> {
  error?: boolean | string | null;
}

export function TextoLargo({ error, className, ...resto }: PropsDeTextoLargo) {
  return (
    <textarea
      rows={3}
      {...resto}
      className={clases(estilos.entrada, estilos.largo, className)}
      aria-invalid={Boolean(error) || undefined}
    />
  );
}
