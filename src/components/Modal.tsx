import { X } from 'lucide-react';
import {
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { alPulsarTecla, usarCapa } from '../utils/capas.ts';
import { clases } from '../utils/clases.ts';
import { preguntar } from '../utils/preguntar.ts';
import { CLASE_TECLADO } from '../utils/teclado.ts';
import { Boton } from './Boton.tsx';
import estilos from './Modal.module.css';

interface PropsDeModal {
  titulo: ReactNode;
  /** Escape, a tap outside and, with `conCerrar`, the × of the head. Without it the dialog cannot be closed. */
  alCerrar?: () => void;
  /** Something was changed in it, which neither Escape nor a tap outside may throw away unasked. */
  editado?: boolean;
  /** Enter, where no button, form or text area takes it. */
  alAceptar?: () => void;
  /** Deaf to all of them: something is on its way that must not be left alone. */
  ocupado?: boolean;
  /** All of it, veil included, stays deaf longer to a finger that was already tapping there. */
  delicado?: boolean;
  conCerrar?: boolean;
  /** «Cancelar» at the left of the foot. */
  conCancelar?: boolean;
  ancho?: 'mayor';
  /** As high as it can be, whatever it holds: its buttons stay where they are while rows come and go. */
  alto?: boolean;
  /** At the top of the screen, for dialogs that ask for an amount: the numeric keyboard fits below. */
  arriba?: boolean;
  /** The body goes from edge to edge. */
  sinRelleno?: boolean;
  /** Buttons of the head. */
  acciones?: ReactNode;
  /** The rest of the foot: way back at the left; way forward at the right, with `alFinal` on it. */
  pie?: ReactNode;
  /** Names the dialog where the title alone would not. */
  etiqueta?: string;
  rol?: 'dialog' | 'alertdialog';
  className?: string;
  children?: ReactNode;
}

/** Put this class on the first of the foot's buttons that stand at the right. */
export const alFinal = estilos.alFinal;

const ENFOCABLES =
  'button:not(:disabled), input:not(:disabled), textarea:not(:disabled), a[href], [tabindex]:not([tabindex="-1"])';

export function Modal(props: PropsDeModal) {
  const { titulo, alCerrar, alAceptar, ocupado, conCerrar, conCancelar, etiqueta, pie } = props;
  const dialogo = useRef<HTMLDivElement>(null);
  const idTitulo = useId();
  const pulsadoFuera = useRef(false);
  const alSalir = props.editado && alCerrar ? () => salirSinGuardar(alCerrar) : alCerrar;
  const esPrimera = usarCapa({
    alEscapar: ocupado ? undefined : alSalir,
    alAceptar: ocupado ? undefined : alAceptar,
  });
  usarFocoDentro(dialogo, esPrimera);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the veil only adds a tap to what Escape does.
    <div
      className={clases(estilos.velo, props.arriba && estilos.arriba)}
      data-delicado={props.delicado || undefined}
      onPointerDown={(evento) => {
        // A finger that misses a key, or taps outside to be rid of the keyboard, must not lose what was typed.
        const tecleando = document.querySelector(`.${CLASE_TECLADO}`);
        pulsadoFuera.current = evento.target === evento.currentTarget && !tecleando;
        noSubir(evento);
      }}
      onClick={(evento) => {
        // Press and release both on the veil: dragging out of a field closes nothing.
        if (pulsadoFuera.current && evento.target === evento.currentTarget && !ocupado) alSalir?.();
        noSubir(evento);
      }}
      onKeyDown={(evento) => {
        if (evento.key === 'Tab' && dialogo.current) darLaVuelta(evento, dialogo.current);
        alPulsarTecla(evento.nativeEvent);
        noSubir(evento);
      }}
    >
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles are dialogs. */}
      <div
        ref={dialogo}
        className={clases(
          estilos.dialogo,
          props.ancho && estilos[props.ancho],
          props.alto && estilos.alto,
          props.className,
        )}
        role={props.rol ?? 'dialog'}
        aria-modal
        aria-label={etiqueta}
        aria-labelledby={etiqueta ? undefined : idTitulo}
        aria-busy={ocupado || undefined}
        tabIndex={-1}
      >
        <header className={estilos.cabeza}>
          <h1 id={idTitulo}>{titulo}</h1>
          {props.acciones}
          {conCerrar && alCerrar && (
            <Boton tono="llano" icono={X} aria-label="Cerrar" disabled={ocupado} onClick={alCerrar} />
          )}
        </header>
        <div className={clases(estilos.cuerpo, props.sinRelleno && estilos.sinRelleno)}>{props.children}</div>
        {(conCancelar || pie) && (
          <footer className={estilos.pie}>
            {conCancelar && (
              <Boton tecla disabled={ocupado} onClick={alCerrar}>
                Cancelar
              </Boton>
            )}
            {pie}
          </footer>
        )}
      </div>
    </div>,
    document.body,
  );
}

async function salirSinGuardar(cerrar: () => void): Promise<void> {
  const sigue = await preguntar({
    titulo: '¿Cerrar sin guardar?',
    texto: 'Se pierde lo que has cambiado aquí.',
    seguir: 'Cerrar sin guardar',
    volver: 'Seguir editando',
  });
  if (sigue) cerrar();
}

/** React sends events up through portals: what happens in a dialog is no tap on the card that opened it. */
const noSubir = (evento: SyntheticEvent): void => evento.stopPropagation();

/** Tab goes from the last control of the dialog to the first. */
function darLaVuelta(evento: KeyboardEvent, marco: HTMLElement): void {
  const enfocables = [...marco.querySelectorAll<HTMLElement>(ENFOCABLES)];
  const [primero, ultimo] = [enfocables[0] ?? marco, enfocables.at(-1) ?? marco];
  const actual = document.activeElement;
  const salta = evento.shiftKey ? actual === primero || actual === marco : actual === ultimo;
  if (!salta) return;
  evento.preventDefault();
  (evento.shiftKey ? ultimo : primero).focus();
}

/** Takes the focus on opening, keeps it, and gives it back on closing. */
function usarFocoDentro(dialogo: { current: HTMLDivElement | null }, esPrimera: () => boolean): void {
  // Read before the dialog's own fields take the focus.
  const [antes] = useState(() => document.activeElement);
  useEffect(() => {
    const marco = dialogo.current;
    if (!marco) return;
    if (!marco.contains(document.activeElement)) {
      (marco.querySelector<HTMLElement>('[data-foco]') ?? marco).focus();
    }
    // The on-screen keyboard serves the fields of a dialog without being part of it.
    const alEnfocar = ({ target }: FocusEvent) => {
      const dentro =
        target instanceof Element && (marco.contains(target) || target.closest(`.${CLASE_TECLADO}`));
      if (!dentro && esPrimera()) marco.focus();
    };
    document.addEventListener('focusin', alEnfocar);
    return () => {
      document.removeEventListener('focusin', alEnfocar);
      if (antes instanceof HTMLElement && antes.isConnected) antes.focus();
    };
  }, [dialogo, esPrimera, antes]);
}
