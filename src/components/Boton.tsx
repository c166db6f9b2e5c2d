import { LoaderCircle, type LucideIcon } from 'lucide-react';
import { type ButtonHTMLAttributes, type MouseEvent, type ReactNode, useState } from 'react';
import { avisar } from '../utils/avisos.ts';
import { clases } from '../utils/clases.ts';
import { mensajeDeError } from '../utils/errores.ts';
import estilos from './Boton.module.css';

interface PropsDeBoton extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'onClick'> {
  /** While the promise it gives is pending, the button is locked. */
  onClick?: (evento: MouseEvent<HTMLButtonElement>) => unknown;
  /** `lleno`: the way forward, one per view. `llano`: no edge. `quita`: takes something away. */
  tono?: 'lleno' | 'llano' | 'quita';
  /** The size of a key: what is hit without looking. */
  tecla?: boolean;
  icono?: LucideIcon;
  /** What it reads while its action runs: «Cobrando…». */
  ocupado?: string;
  /** Busy with work that its own `onClick` did not start, such as the sending of its form. */
  trabajando?: boolean;
  /** Why it cannot be used: it is disabled, and says so under its words. */
  impedido?: string;
  /** It books money or removes something: come under a finger that has just tapped, it stays deaf longer. */
  delicado?: boolean;
  /** Chosen or not, for a button that is switched. */
  pulsado?: boolean;
  children?: ReactNode;
}

export function Boton({
  onClick,
  tono,
  tecla,
  icono: Icono,
  ocupado,
  trabajando = false,
  impedido,
  delicado,
  pulsado,
  className,
  children,
  ...resto
}: PropsDeBoton) {
  const [enMarcha, ponerEnMarcha] = useState(false);
  const sordo = enMarcha || trabajando;
  const gira = trabajando || (enMarcha && Boolean(ocupado));

  async function pulsar(evento: MouseEvent<HTMLButtonElement>) {
    if (sordo) {
      evento.preventDefault();
      // What lies around it, such as the card that it stands on, is not tapped either.
      evento.stopPropagation();
      return;
    }
    const resultado = onClick?.(evento);
    if (!(resultado instanceof Promise)) return;
    ponerEnMarcha(true);
    try {
      await resultado;
    } catch (error) {
      const mensaje = mensajeDeError(error);
      if (mensaje) avisar('error', mensaje);
    } finally {
      ponerEnMarcha(false);
    }
  }

  return (
    <button
      type="button"
      {...resto}
      className={clases(
        estilos.boton,
        tono && estilos[tono],
        tecla && estilos.tecla,
        Boolean(Icono) && !children && estilos.soloIcono,
        className,
      )}
      disabled={resto.disabled || Boolean(impedido)}
      data-delicado={delicado || undefined}
      aria-disabled={sordo || undefined}
      aria-busy={gira || undefined}
      aria-pressed={pulsado}
      onClick={pulsar}
    >
      {gira ? (
        <>
          <LoaderCircle className="gira" aria-hidden />
          {ocupado ?? children}
        </>
      ) : (
        <>
          {Icono && <Icono aria-hidden />}
          {impedido ? (
            <span>
              {children} <small className={estilos.porque}>{impedido}</small>
            </span>
          ) : (
            children
          )}
        </>
      )}
    </button>
  );
}
