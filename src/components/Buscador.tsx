import { Search } from 'lucide-react';
import { clases } from '../utils/clases.ts';
import estilos from './Buscador.module.css';
import { Entrada } from './Campo.tsx';

interface PropsDeBuscador {
  value: string;
  alCambiar(texto: string): void;
  placeholder?: string;
  className?: string;
}

export function Buscador({ value, alCambiar, placeholder = 'Buscar…', className }: PropsDeBuscador) {
  return (
    <div className={clases(estilos.buscador, className)}>
      <Search aria-hidden />
      <Entrada
        type="search"
        value={value}
        placeholder={placeholder}
        aria-label={placeholder.replace('…', '')}
        onChange={(evento) => alCambiar(evento.target.value)}
      />
    </div>
  );
}
