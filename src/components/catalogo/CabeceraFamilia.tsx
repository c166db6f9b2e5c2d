import { ArrowLeft } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { usarIconosFamilias } from '../../utils/catalogo/iconosFamilia.ts';
import { Boton } from '../Boton.tsx';
import estilos from './CabeceraFamilia.module.css';
import { IconoFamilia } from './IconoFamilia.tsx';
import type { FamiliaDeRejilla } from './RejillaFamilias.tsx';

interface PropsDeCabecera {
  familias: readonly FamiliaDeRejilla[];
  /** Id of the open family. */
  abierta: number;
  onVolver(): void;
  onCambiar(id: number): void;
}

/** The open family, the way back, and the other families one touch away. */
export function CabeceraFamilia({ familias, abierta, onVolver, onCambiar }: PropsDeCabecera) {
  const iconos = usarIconosFamilias(familias);
  const chips = useRef<HTMLDivElement>(null);
  const cual = familias.findIndex(({ id }) => id === abierta);
  const familia = familias[cual];

  // biome-ignore lint/correctness/useExhaustiveDependencies: the selected chip is another one.
  useEffect(() => {
    chips.current
      ?.querySelector('[aria-selected=true]')
      ?.scrollIntoView({ block: 'nearest', inline: 'center' });
  }, [abierta]);

  return (
    <div className={estilos.cabeza}>
      <Boton icono={ArrowLeft} onClick={onVolver}>
        Familias
      </Boton>
      {familia && (
        <h2 className={estilos.titulo}>
          <IconoFamilia nombre={familia.nombre} icono={iconos[cual]} tamano={34} />
          {familia.nombre}
        </h2>
      )}
      <div ref={chips} className={estilos.chips} role="tablist" aria-label="Familias">
        {familias.map(({ id, nombre }, i) => (
          <Boton
            key={id}
            className={estilos.chip}
            role="tab"
            aria-selected={id === abierta}
            onClick={() => onCambiar(id)}
          >
            <IconoFamilia nombre={nombre} icono={iconos[i]} tamano={26} />
            {nombre}
          </Boton>
        ))}
      </div>
    </div>
  );
}
