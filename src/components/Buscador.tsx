/*
 * Draws a search field whose text lives in the caller, which gets each change as a plain string.
 * `onChange` comes after the spread props, so one passed in is ignored: use `alCambiar`.
 */
import { Search } from 'lucide-react';
import type { ComponentProps } from 'react';
import estilos from './Buscador.module.css';
import { Entrada } from './Campo.tsx';

interface PropsDeBuscador extends ComponentProps<typeof Entrada> {
  value: string;
  alCambiar(texto: string): void;
}

export function Buscador({ value, alCambiar, placeholder = 'Buscar…', ...resto }: PropsDeBuscador) {
  return (
    <div className={estilos.buscador}>
      <Search aria-hidden />
      <Entrada
        type="search"
        value={value}
        placeholder={placeholder}
        aria-label={placeholder.replace('…', '')}
        {...resto}
        onChange={(evento) => alCambiar(evento.target.value)}
      />
    </div>
  );
}
