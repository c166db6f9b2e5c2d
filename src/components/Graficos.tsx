// The pieces of our charts. A touch reads a figure as well as a mouse does.
import { type PointerEvent, type ReactNode, useState } from 'react';
import { clases } from '../utils/clases.ts';
import estilos from './Graficos.module.css';

interface ColumnaDeGrafico {
  valor: number;
  /** The part of the value that is drawn darker. */
  parte?: number;
  rotulo: ReactNode;
  /** Its figures in words. */
  pista: string;
  destacada?: boolean;
}

interface PropsDeColumnas {
  etiqueta: string;
  columnas: readonly ColumnaDeGrafico[];
  /** How many labels fit under it. */
  rotulos: number;
}

/** Upright bars. Above them stand the figures of the one that is touched, at first those of the highest. */
export function Columnas({ etiqueta, columnas, rotulos }: PropsDeColumnas) {
  const cuantas = columnas.length;
  const { marca, punteros } = usarMarca((parte) => Math.min(Math.floor(parte * cuantas), cuantas - 1));
  const mayor = Math.max(...columnas.map(({ valor }) => valor));
  const escala = Math.max(mayor, 1);
  const leida = marca ?? columnas.findIndex(({ valor }) => valor === mayor);
  // Of its place; few columns do not grow into slabs.
  const ancho = Math.min(0.8, cuantas / 8);
  const barra = (n: number, alto: number, clase: string | undefined) => (
    <rect
      className={clase}
      x={n + (1 - ancho) / 2}
      width={ancho}
      y={1 - alto / escala}
      height={alto / escala}
    />
  );
  return (
    <figure className={estilos.grafico}>
      <figcaption>{columnas[leida]?.pista}</figcaption>
      <svg
        viewBox={`0 0 ${cuantas} 1`}
        preserveAspectRatio="none"
        role="img"
        aria-label={etiqueta}
        {...punteros}
      >
        {columnas.map(({ valor, parte, pista, destacada }, n) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place.
          <g key={n}>
            <title>{pista}</title>
            {n === leida && barra(n, escala, estilos.leida)}
            {barra(n, Math.max(valor, 0), destacada ? estilos.fuerte : estilos.suave)}
            {parte !== undefined && barra(n, Math.max(Math.min(parte, valor), 0), estilos.fuerte)}
          </g>
        ))}
      </svg>
      <Eje
        marcas={columnas.map(({ rotulo }, n) => ({ rotulo, x: (n + 0.5) / cuantas }))}
        caben={rotulos}
        marcada={leida}
      />
    </figure>
  );
}

interface PropsDeEje {
  /** `x` goes from 0 to 1. */
  marcas: readonly { rotulo: ReactNode; x: number }[];
  caben: number;
  marcada: number | null;
}

/** The labels under a chart: every one, or every so many when they would not fit. */
export function Eje({ marcas, caben, marcada }: PropsDeEje) {
  const cada = Math.ceil(marcas.length / caben);
  return (
    <div className={estilos.eje}>
      {marcas.map(
        ({ rotulo, x }, n) =>
          n % cada === 0 && (
            <span
              key={x}
              className={clases(n === marcada && estilos.marcada)}
              style={{ left: `${x * 100}%` }}
            >
              {rotulo}
            </span>
          ),
      )}
    </div>
  );
}

/** A bar lying down, `pct` percent of its place long. */
export function Barra({ pct, color }: { pct: number; color?: string }) {
  return (
    <svg className={estilos.barra} aria-hidden="true">
      <rect width={`${pct}%`} height="100%" fill={color ?? 'var(--acento-medio)'} />
    </svg>
  );
}

/** The position that the pointer is on, given how far across the drawing it is. A finger's stays when it lifts. */
export function usarMarca(posicionEn: (parte: number) => number) {
  const [marca, ponerMarca] = useState<number | null>(null);
  const marcar = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    ponerMarca(posicionEn(Math.max((clientX - left) / width, 0)));
  };
  const soltar = ({ pointerType }: PointerEvent) => pointerType === 'mouse' && ponerMarca(null);
  return { marca, punteros: { onPointerDown: marcar, onPointerMove: marcar, onPointerLeave: soltar } };
}
