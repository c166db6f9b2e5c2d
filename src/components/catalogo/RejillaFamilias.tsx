/*
 * Draws the families as large buttons that hand their id to `onElegir`, or a hint on where to add
 * products when there are none.
 */
import { usarIconosFamilias } from '../../utils/catalogo/iconosFamilia.ts';
import { Vacio } from '../Vacio.tsx';
import { IconoFamilia } from './IconoFamilia.tsx';
import estilos from './RejillaFamilias.module.css';

export interface FamiliaDeRejilla {
  id: number;
  nombre: string;
}

interface PropsDeRejilla {
  familias: readonly FamiliaDeRejilla[];
  onElegir(id: number): void;
}

export function RejillaFamilias({ familias, onElegir }: PropsDeRejilla) {
  // Called before the early return because React needs the hooks in the same order on each render.
  // Icons are paired with families by position, so the list below has to keep the order given
  // here.
  const iconos = usarIconosFamilias(familias);
  if (!familias.length) {
    return (
      <Vacio>
        <p>No hay productos en la carta.</p>
        <p>Se añaden en «Productos».</p>
      </Vacio>
    );
  }
  return (
    <ul className={estilos.familias}>
      {familias.map(({ id, nombre }, i) => (
        <li key={id}>
          <button
            type="button"
            className={estilos.familia}
            aria-label={`Familia ${nombre}`}
            onClick={() => onElegir(id)}
          >
            <IconoFamilia nombre={nombre} icono={iconos[i]} tamano={96} />
            {nombre}
          </button>
        </li>
      ))}
    </ul>
  );
}
