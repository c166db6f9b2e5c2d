import type { RangoDeDias } from '../utils/rangoDeDias.ts';
import { Campo, Entrada } from './Campo.tsx';

interface PropsDeDias {
  valor: RangoDeDias;
  onChange(dias: RangoDeDias): void;
}

/** Two days, each on its own: unlike in `FiltroDias`, neither follows the other. */
export function CamposDeDias({ valor, onChange }: PropsDeDias) {
  const campo = (extremo: keyof RangoDeDias, rotulo: string) => (
    <Campo rotulo={rotulo}>
      <Entrada
        type="date"
        value={valor[extremo]}
        onChange={(evento) => onChange({ ...valor, [extremo]: evento.target.value })}
      />
    </Campo>
  );
  return (
    <>
      {campo('desde', 'Desde')}
      {campo('hasta', 'Hasta')}
    </>
  );
}
