import { Search } from 'lucide-react';
import estilos from './Buscador.module.css';
import { Entrada } from './Campo.tsx';

interface PropsDeBuscador {
  value: string;
  alCambiar(texto: string): void;
  placeholder?: string;
}

export function Buscador({ value, alCambiar, placeholder = 'Buscar…' }: PropsDeBuscador) {
  return (
    <div className={estilos.buscador}>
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
