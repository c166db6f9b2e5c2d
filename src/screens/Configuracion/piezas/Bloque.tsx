// What a section is laid out with.
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { clases } from '../../../utils/clases.ts';
import estilos from './Bloque.module.css';

interface PropsDeBloque {
  titulo: string;
  icono?: LucideIcon;
  /** A state, beside the title. */
  insignia?: ReactNode;
  ayuda?: ReactNode;
  id?: string;
  className?: string;
  children?: ReactNode;
}

/** The card of a section: what it holds stands in one column. */
export const Bloque = (props: PropsDeBloque) => <Titulado {...props} Titulo="h2" clase={estilos.bloque} />;

/** A part of a card, under a line and a title of its own. */
export const Apartado = (props: PropsDeBloque) => (
  <Titulado {...props} Titulo="h3" clase={estilos.apartado} />
);

function Titulado({
  Titulo,
  icono: Icono,
  ...props
}: PropsDeBloque & { Titulo: 'h2' | 'h3'; clase?: string }) {
  return (
    <section id={props.id} aria-label={props.titulo} className={clases(props.clase, props.className)}>
      <header className={estilos.cabeza}>
        <Titulo>
          {Icono && <Icono aria-hidden />}
          {props.titulo}
        </Titulo>
        {props.insignia}
        {props.ayuda && <Ayuda>{props.ayuda}</Ayuda>}
      </header>
      {props.children}
    </section>
  );
}

export const Ayuda = ({ children }: { children: ReactNode }) => (
  <span className={estilos.ayuda}>{children}</span>
);

/** Buttons, or a field and its buttons, side by side; fields take the room left, and what does not fit wraps. */
export const Linea = ({ children }: { children: ReactNode }) => (
  <span className={estilos.linea}>{children}</span>
);

interface PropsDeFila {
  titulo: ReactNode;
  /** A second line. */
  detalle?: ReactNode;
  /** Buttons or badges at its end. */
  acciones?: ReactNode;
  /** It stands for something deregistered or revoked. */
  apagada?: boolean;
  /** What opens under it. */
  children?: ReactNode;
}

/** A list of `Fila`. */
export const Filas = ({ children }: { children: ReactNode }) => <ul className={estilos.filas}>{children}</ul>;

export function Fila({ titulo, detalle, acciones, apagada, children }: PropsDeFila) {
  return (
    <li className={clases(estilos.fila, apagada && estilos.apagada)}>
      <div className={estilos.texto}>
        <b>{titulo}</b>
        {detalle && <span className={estilos.ayuda}>{detalle}</span>}
      </div>
      {acciones && <Linea>{acciones}</Linea>}
      {children && <div className={estilos.debajo}>{children}</div>}
    </li>
  );
}
