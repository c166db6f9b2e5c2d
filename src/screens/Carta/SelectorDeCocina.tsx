/*
 * Offers the kitchens it is given as touch options between two fixed ones: null, which leaves the
 * choice to the family, and 'ninguna'. The current value and onChange go straight through to
 * SelectorTactil.
 */
import type { Cocina } from '../../../comun/tipos/cocina.ts';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import type { CocinaElegida } from './cocinaElegida.ts';

interface PropsDeCocina {
  etiqueta: string;
  cocinas: readonly Cocina[];
  value: CocinaElegida;
  onChange(cocina: CocinaElegida): void;
}

export function SelectorDeCocina({ etiqueta, cocinas, ...eleccion }: PropsDeCocina) {
  return (
    <SelectorTactil<CocinaElegida>
      {...eleccion}
      ariaLabel={etiqueta}
      opciones={[
        { value: null, label: 'La de su familia' },
        ...cocinas.map(({ id, nombre }) => ({ value: id, label: nombre })),
        { value: 'ninguna', label: 'Ninguna' },
      ]}
    />
  );
}
