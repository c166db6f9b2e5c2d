/*
 * Draws a small label from an optional icon and its content, both of which may be given alone.
 */
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { clases } from '../utils/clases.ts';
import estilos from './Insignia.module.css';

/**
 * Each name is looked up as a class of the style sheet, so a new tone needs its class there.
 */
type TonoDeInsignia =
  | 'bien'
  | 'mal'
  | 'ojo'
  | 'acento'
  | 'retenido'
  | 'enReparto'
  | 'pagado'
  | 'previsto'
  | 'parcial'
  | 'abierta'
  | 'cerrada'
  | 'lugar';

interface PropsDeInsignia {
  tono?: TonoDeInsignia;
  icono?: LucideIcon;
  title?: string;
  className?: string;
  children?: ReactNode;
}

/** The state of a thing, in a word. */
export function Insignia({ tono, icono: Icono, title, className, children }: PropsDeInsignia) {
  // Beside children the icon is hidden from screen readers; alone it is read out as an image named
  // by `title`, so an icon without words needs one.
  return (
    <span className={clases(estilos.insignia, tono && estilos[tono], className)} title={title}>
      {Icono && <Icono {...(children ? { 'aria-hidden': true } : { role: 'img', 'aria-label': title })} />}
      {children}
    </span>
  );
}
