// What the cards of all steps are made of.
import { ArrowDown, ArrowUp, ChevronDown, ChevronRight, X } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { Boton } from '../../../components/Boton.tsx';
import { clases } from '../../../utils/clases.ts';
import estilos from './producto.module.css';

/** Where a card stands in the carousel, which is the same for a group and for a fixed step. */
export interface SitioDePaso {
  /** «Paso 2», or why it is not asked. */
  estado: string;
  plegada: boolean;
  alternar(): void;
  posicion: number;
  total: number;
  mover(desplazamiento: number): void;
}

interface PropsDeTarjeta {
  sitio: SitioDePaso;
  etiqueta: string;
  titulo?: string;
  /** Completes «Subir …». */
  nombre: string;
  enError?: boolean;
  insignias: ReactNode;
  antes?: ReactNode;
  quitar: ReactNode;
  children: ReactNode;
}

/**
 * Fold state belongs to the caller: the header button only calls sitio.alternar, and the card
 * draws whatever sitio.plegada says next. A folded card does not render its children at all, so
 * any state kept inside them is lost on folding and has to live higher up if it must survive.
 */
export function TarjetaPlegable({ sitio, etiqueta, titulo, nombre, ...props }: PropsDeTarjeta) {
  const { plegada } = sitio;
  const Flecha = plegada ? ChevronRight : ChevronDown;
  // Only an empty string counts as unnamed. An undefined titulo passes through, so a card without
  // a title shows and announces its etiqueta alone, with no colon after it.
  const suTitulo = titulo === '' ? '(sin nombre)' : titulo;
  return (
    <section className={clases(estilos.tarjeta, props.enError && estilos.enError)} aria-label={etiqueta}>
      <header className={estilos.cabeza}>
        <button
          type="button"
          className={estilos.plegar}
          aria-expanded={!plegada}
          aria-label={`${plegada ? 'Desplegar' : 'Plegar'} ${etiqueta}${suTitulo ? `: ${suTitulo}` : ''}`}
          onClick={sitio.alternar}
        >
          <Flecha aria-hidden />
          <span>
            <b>{etiqueta}</b>
            {suTitulo}
            {props.insignias}
            <small>{sitio.estado}</small>
          </span>
        </button>
        {props.antes}
        <BotonesMover {...sitio} nombre={nombre} />
        {props.quitar}
      </header>
      {!plegada && <div className={estilos.cuerpo}>{props.children}</div>}
    </section>
  );
}

type PropsDeMover = Pick<SitioDePaso, 'posicion' | 'total' | 'mover'> & { nombre: string };

/**
 * posicion counts from zero: with total 3, the card at 2 cannot go down, and a lone card (0 of 1)
 * has both buttons disabled. mover receives a relative step, -1 or 1, not a target place.
 */
export function BotonesMover({ posicion, total, mover, nombre }: PropsDeMover) {
  return (
    <>
      <Boton
        icono={ArrowUp}
        title="Subir"
        aria-label={`Subir ${nombre}`}
        disabled={posicion === 0}
        onClick={() => mover(-1)}
      />
      <Boton
        icono={ArrowDown}
        title="Bajar"
        aria-label={`Bajar ${nombre}`}
        disabled={posicion === total - 1}
        onClick={() => mover(1)}
      />
    </>
  );
}

const MS_PARA_CONFIRMAR = 3000;

interface PropsDeQuitar {
  etiqueta: string;
  /** It takes a second tap, soon after the first. */
  confirmar?: boolean;
  disabled?: boolean;
  alQuitar(): void;
}

export function BotonQuitar({ etiqueta, confirmar, disabled, alQuitar }: PropsDeQuitar) {
  const [pregunta, ponerPregunta] = useState(false);
  // The question withdraws itself after 3000 ms. The cleanup cancels the timer when the second tap
  // comes first or the button unmounts, so an old timer cannot cut a later question short.
  useEffect(() => {
    if (!pregunta) return;
    const reloj = setTimeout(() => ponerPregunta(false), MS_PARA_CONFIRMAR);
    return () => clearTimeout(reloj);
  }, [pregunta]);
  return (
    <Boton
      tono="quita"
      icono={pregunta ? undefined : X}
      title={etiqueta}
      aria-label={pregunta ? `Confirmar: ${etiqueta}` : etiqueta}
      disabled={disabled}
      onClick={() => {
        // With confirmar, the first tap turns the question on and the second turns it off; without
        // it the state stays false.
        ponerPregunta(Boolean(confirmar) && !pregunta);
        // pregunta is still the value of this render, whatever the setter above was given, so the
        // first tap of a confirmed removal stops here and the second calls alQuitar.
        if (!confirmar || pregunta) alQuitar();
      }}
    >
      {pregunta ? '¿Quitar?' : undefined}
    </Boton>
  );
}
