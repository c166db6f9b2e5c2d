import { useRef, useState } from 'react';
import { Boton } from '../../../components/Boton.tsx';
import { Campo } from '../../../components/Campo.tsx';
import { Ayuda, Linea } from '../piezas/Bloque.tsx';
import estilos from './pantalla.module.css';

interface PropsDeDeslizador {
  rotulo: string;
  ayuda?: string;
  min: number;
  max: number;
  valor: number;
  alCambiar(valor: number): void;
}

/** A percentage, in steps of five. */
export function Deslizador({ rotulo, ayuda, valor: guardado, alCambiar, ...limites }: PropsDeDeslizador) {
  const dedo = useRef<{ x: number; y: number }>(undefined);
  /** Where a finger has put it that may still turn out to scroll the page. */
  const [tocado, ponerTocado] = useState<number>();
  const valor = tocado ?? guardado;

  function soltar(conValor: boolean) {
    dedo.current = undefined;
    ponerTocado(undefined);
    if (conValor && valor !== guardado) alCambiar(valor);
  }

  return (
    <Campo
      rotulo={
        <>
          {rotulo} <b>{valor} %</b>
        </>
      }
      ayuda={ayuda}
    >
      <input
        type="range"
        className={estilos.deslizador}
        step={5}
        {...limites}
        value={valor}
        onChange={({ target }) => (dedo.current ? ponerTocado : alCambiar)(target.valueAsNumber)}
        onPointerDown={({ pointerType, clientX: x, clientY: y }) => {
          if (pointerType === 'touch') dedo.current = { x, y };
        }}
        onPointerMove={({ clientX, clientY }) => {
          const { current: desde } = dedo;
          if (desde && Math.abs(clientX - desde.x) > Math.abs(clientY - desde.y)) soltar(true);
        }}
        onPointerUp={() => dedo.current && soltar(true)}
        onPointerCancel={() => soltar(false)}
      />
    </Campo>
  );
}

interface PropsDeColor {
  rotulo: string;
  /** Its name for those who cannot see it, where the label alone would not tell it from others. */
  etiqueta?: string;
  valor: string;
  /** What is said of the colour, in place of its value. */
  texto?: string;
  alCambiar(color: string): void;
  sinRestablecer: boolean;
  alRestablecer(): unknown;
}

export function EleccionDeColor({ rotulo, etiqueta = rotulo, valor, texto = valor, ...props }: PropsDeColor) {
  return (
    <Linea>
      <label className={estilos.color}>
        <input
          type="color"
          aria-label={etiqueta}
          value={valor}
          onChange={({ target }) => props.alCambiar(target.value)}
        />
        <span>
          {rotulo}
          <Ayuda>{texto}</Ayuda>
        </span>
      </label>
      <Boton disabled={props.sinRestablecer} onClick={props.alRestablecer}>
        Restablecer
      </Boton>
    </Linea>
  );
}
