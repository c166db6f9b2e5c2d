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
  pulsado,
  className,
  children,
  ...resto
}: PropsDeBoton) {
  const [enMarcha, ponerEnMarcha] = useState(false);

  async function pulsar(evento: MouseEvent<HTMLButtonElement>) {
    if (enMarcha) {
      evento.preventDefault();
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
      aria-disabled={enMarcha || undefined}
      aria-busy={(enMarcha && Boolean(ocupado)) || undefined}
      aria-pressed={pulsado}
      onClick={pulsar}
    >
      {enMarcha && ocupado ? (
        <>
          <LoaderCircle className="gira" aria-hidden />
          {ocupado}
        </>
      ) : (
        <>
          {Icono && <Icono aria-hidden />}
          {children}
        </>
      )}
    </button>
  );
}
