import { BotonBorrarColumna } from './BotonBorrarColumna.tsx';

interface PropsDeCabeza {
  titulo: string;
  /** How many orders it shows. */
  cuantos: number;
  /** Its counter, where that also counts the orders which the search hides. */
  total?: number;
  onBorrar(): void;
}

export const CabezaDeColumna = ({ titulo, cuantos, total = cuantos, onBorrar }: PropsDeCabeza) => (
  <header>
    <h2>
      {titulo} <span>{total}</span>
    </h2>
    <BotonBorrarColumna cuantos={cuantos} columna={titulo} onBorrar={onBorrar} />
  </header>
);
