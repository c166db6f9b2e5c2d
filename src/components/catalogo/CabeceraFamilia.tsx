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
  /** The caller shows `TituloFamilia` elsewhere, and the chips get its room. */
  sinTitulo?: boolean;
  onVolver(): void;
  onCambiar(id: number): void;
}

/** The open family, the way back, and the other families one touch away. */
export function CabeceraFamilia({ familias, abierta, sinTitulo, onVolver, onCambiar }: PropsDeCabecera) {
  const iconos = usarIconosFamilias(familias);
  const chips = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the selected chip is another one.
  useEffect(() => {
    chips.current
      ?.querySelector('[aria-selected=true]')
      ?.scrollIntoView({ block: 'nearest', inline: 'center' });
  }, [abierta]);

  return (
    <div className={estilos.cabeza}>
      <Boton icono={ArrowLeft} className={estilos.volver} onClick={onVolver}>
        Familias
      </Boton>
      {!sinTitulo && <TituloFamilia familias={familias} abierta={abierta} />}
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

/** The drawing and the name of the open family; nothing without one. */
export function TituloFamilia({
  familias,
  abierta,
}: {
  familias: readonly FamiliaDeRejilla[];
  abierta: number | null;
}) {
  const iconos = usarIconosFamilias(familias);
  const cual = familias.findIndex(({ id }) => id === abierta);
  const familia = familias[cual];
  return (
    familia && (
      <h2 className={estilos.titulo}>
        <IconoFamilia nombre={familia.nombre} icono={iconos[cual]} tamano={34} />
        {familia.nombre}
      </h2>
    )
  );
}
