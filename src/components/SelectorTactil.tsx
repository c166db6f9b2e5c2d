import { Check, ChevronDown, type LucideIcon } from 'lucide-react';
import { type CSSProperties, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { usarCapa } from '../utils/capas.ts';
import { clases } from '../utils/clases.ts';
import { colocarLista } from './colocarLista.ts';
import estilos from './SelectorTactil.module.css';

export interface OpcionDeSelector<V> {
  value: V;
  label: string;
  /** Small print under the label, in the list only. */
  detalle?: string;
  disabled?: boolean;
  clase?: string;
  /** For a label drawn as what it names, such as a font. */
  estilo?: CSSProperties;
}

interface CabeceraDeSelector {
  cabecera: string;
}

interface PropsDeSelector<V> {
  /** Compared as text: 3 and "3" are the same choice. */
  value: unknown;
  onChange(valor: V): void;
  opciones: readonly (OpcionDeSelector<V> | CabeceraDeSelector)[];
  /** The whole of a long list, made only while it is open; `opciones` then needs just the chosen one. */
  todas?(): PropsDeSelector<V>['opciones'];
  ariaLabel?: string;
  className?: string;
  rejilla?: boolean;
  disabled?: boolean;
  claseLista?: string;
  /** Pixels of a 1024×768 till; 0 is the usual width. */
  anchoMinimo?: number;
  autoAbrir?: boolean;
  /** What the button reads when the value is none of the choices. */
  textoVacio?: string;
  icono?: LucideIcon;
}

const esCabecera = (opcion: object): opcion is CabeceraDeSelector => 'cabecera' in opcion;

/** One value of a short list: a button that opens it beside itself, above everything. */
export function SelectorTactil<V>(props: PropsDeSelector<V>) {
  const { value, onChange, ariaLabel = 'Elegir', rejilla = false, autoAbrir, textoVacio } = props;
  const [sitio, ponerSitio] = useState<CSSProperties | null>(null);
  const opciones = sitio && props.todas ? props.todas() : props.opciones;
  const boton = useRef<HTMLButtonElement>(null);
  const elegible = opciones.filter((opcion): opcion is OpcionDeSelector<V> => !esCabecera(opcion));
  const elegida = elegible.find((opcion) => String(opcion.value) === String(value));
  const Icono = props.icono;
  const idValor = useId();

  function abrir() {
    if (boton.current) ponerSitio(sitioJuntoA(boton.current, rejilla, props.anchoMinimo));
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
        aria-describedby={idValor}
        disabled={props.disabled}
        onClick={sitio ? cerrar : abrir}
      >
        {Icono && <Icono aria-hidden />}
        <span id={idValor} style={elegida?.estilo}>
          {elegida?.label ?? textoVacio ?? elegible[0]?.label}
        </span>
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

/** The rem of a 1024×768 till, in whose pixels lists are measured: they are as large on any other screen. */
const REM_DE_REFERENCIA = 15;

function sitioJuntoA(boton: HTMLElement, rejilla: boolean, anchoMinimo?: number): CSSProperties {
  const escala = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / REM_DE_REFERENCIA;
  const { x, y, width, height } = boton.getBoundingClientRect();
  const sitio = colocarLista(
    new DOMRect(x / escala, y / escala, width / escala, height / escala),
    { ancho: window.innerWidth / escala, alto: window.innerHeight / escala },
    rejilla,
    anchoMinimo,
  );
  return Object.fromEntries(Object.entries(sitio).map(([lado, medida]) => [lado, medida * escala]));
}

const claveDe = (opcion: OpcionDeSelector<unknown> | CabeceraDeSelector): string =>
  esCabecera(opcion) ? `cabecera ${opcion.cabecera}` : `valor ${opcion.value}`;

/**
 * Nothing moves in an open list: a choice that is gone stays in its place, disabled. New ones wait for the next
 * opening, unless they come last in a list that grows downwards.
 */
function usarQuietas<V>(opciones: PropsDeSelector<V>['opciones'], creceAbajo: boolean) {
  const [vistas, ponerVistas] = useState(opciones);
  const conocidas = new Set(vistas.map(claveDe));
  const alFinal = opciones.slice(opciones.findLastIndex((opcion) => conocidas.has(claveDe(opcion))) + 1);
  if (creceAbajo && alFinal.length) ponerVistas([...vistas, ...alFinal]);
  const ahora = new Map(opciones.map((opcion) => [claveDe(opcion), opcion]));
  return vistas.map((opcion) => ahora.get(claveDe(opcion)) ?? { ...opcion, disabled: true });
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
  const quietas = usarQuietas(opciones, sitio.top !== undefined);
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
        {quietas.map((opcion) =>
          esCabecera(opcion) ? (
            <div key={claveDe(opcion)} className={estilos.cabecera} role="presentation">
              {opcion.cabecera}
            </div>
          ) : (
            <button
              key={claveDe(opcion)}
              type="button"
              role="option"
              className={clases(estilos.opcion, opcion.clase)}
              aria-selected={opcion === elegida}
              aria-disabled={opcion.disabled || undefined}
              disabled={opcion.disabled}
              onClick={() => elegir(opcion)}
            >
              <span style={opcion.estilo}>
                {opcion.label}
                {opcion.detalle && <small> {opcion.detalle}</small>}
              </span>
              {opcion === elegida && <Check aria-hidden />}
            </button>
          ),
        )}
      </div>
    </div>,
    document.body,
  );
}
