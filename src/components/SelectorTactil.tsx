import { Check, ChevronDown, type LucideIcon } from 'lucide-react';
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { usarCapa } from '../utils/capas.ts';
import { clases } from '../utils/clases.ts';
import { colocarLista } from './colocarLista.ts';
import estilos from './SelectorTactil.module.css';

export interface OpcionDeSelector<V> {
  value: V;
  label: string;
  disabled?: boolean;
  clase?: string;
}

interface CabeceraDeSelector {
  cabecera: string;
}

interface PropsDeSelector<V> {
  /** Compared as text: 3 and "3" are the same choice. */
  value: unknown;
  onChange(valor: V): void;
  opciones: readonly (OpcionDeSelector<V> | CabeceraDeSelector)[];
  ariaLabel?: string;
  className?: string;
  rejilla?: boolean;
  disabled?: boolean;
  claseLista?: string;
  /** Pixels; 0 is the usual width. */
  anchoMinimo?: number;
  autoAbrir?: boolean;
  /** What the button reads when the value is none of the choices. */
  textoVacio?: string;
  icono?: LucideIcon;
}

const esCabecera = (opcion: object): opcion is CabeceraDeSelector => 'cabecera' in opcion;

/** One value of a short list: a button that opens it beside itself, above everything. */
export function SelectorTactil<V>(props: PropsDeSelector<V>) {
  const { value, onChange, opciones, ariaLabel = 'Elegir', rejilla = false, autoAbrir, textoVacio } = props;
  const [sitio, ponerSitio] = useState<CSSProperties | null>(null);
  const boton = useRef<HTMLButtonElement>(null);
  const elegible = opciones.filter((opcion): opcion is OpcionDeSelector<V> => !esCabecera(opcion));
  const elegida = elegible.find((opcion) => String(opcion.value) === String(value));
  const Icono = props.icono;

  function abrir() {
    if (!boton.current) return;
    const { innerWidth: ancho, innerHeight: alto } = window;
    ponerSitio(
      colocarLista(boton.current.getBoundingClientRect(), { ancho, alto }, rejilla, props.anchoMinimo),
    );
  }
  const cerrar = () => ponerSitio(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it opens once, when it is first shown.
  useEffect(() => {
    if (!autoAbrir) return;
    const reloj = setTimeout(() => {
      boton.current?.scrollIntoView({ block: 'nearest' });
      abrir();
    });
    return () => clearTimeout(reloj);
  }, []);

  function elegir(opcion: OpcionDeSelector<V>) {
    cerrar();
    if (String(opcion.value) !== String(value)) onChange(opcion.value);
    boton.current?.focus();
  }

  return (
    <>
      <button
        ref={boton}
        type="button"
        className={clases(estilos.selector, !elegida && textoVacio && estilos.vacio, props.className)}
        aria-haspopup="listbox"
        aria-expanded={sitio !== null}
        aria-label={ariaLabel}
        disabled={props.disabled}
        onClick={sitio ? cerrar : abrir}
      >
        {Icono && <Icono aria-hidden />}
        <span>{elegida?.label ?? textoVacio ?? elegible[0]?.label}</span>
        <ChevronDown aria-hidden />
      </button>
      {sitio && (
        <Lista
          {...{ sitio, opciones, elegida, ariaLabel, rejilla, cerrar, elegir }}
          clase={props.claseLista}
        />
      )}
    </>
  );
}

interface PropsDeLista<V> {
  sitio: CSSProperties;
  opciones: PropsDeSelector<V>['opciones'];
  elegida: OpcionDeSelector<V> | undefined;
  ariaLabel: string;
  rejilla: boolean;
  clase: string | undefined;
  cerrar(): void;
  elegir(opcion: OpcionDeSelector<V>): void;
}

function Lista<V>({ sitio, opciones, elegida, ariaLabel, rejilla, clase, cerrar, elegir }: PropsDeLista<V>) {
  usarCapa({ alEscapar: cerrar });
  const lista = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    lista.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' });
  }, []);
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: taps in the list must not reach what holds the selector.
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape closes it, through the layers.
    <div onClick={(evento) => evento.stopPropagation()}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: as above. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above. */}
      <div className={estilos.fondo} onClick={cerrar} />
      <div
        ref={lista}
        className={clases(estilos.lista, rejilla && estilos.rejilla, clase)}
        style={sitio}
        role="listbox"
        aria-label={ariaLabel}
      >
        {opciones.map((opcion) =>
          esCabecera(opcion) ? (
            <div key={`cabecera ${opcion.cabecera}`} className={estilos.cabecera} role="presentation">
              {opcion.cabecera}
            </div>
          ) : (
            <button
              key={String(opcion.value)}
              type="button"
              role="option"
              className={clases(estilos.opcion, opcion.clase)}
              aria-selected={opcion === elegida}
              aria-disabled={opcion.disabled || undefined}
              disabled={opcion.disabled}
              onClick={() => elegir(opcion)}
            >
              <span>{opcion.label}</span>
              {opcion === elegida && <Check aria-hidden />}
            </button>
          ),
        )}
      </div>
    </div>,
    document.body,
  );
}
