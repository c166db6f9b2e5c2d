import type { ComponentProps, ReactNode } from 'react';
import type { RangoDeDias } from '../utils/rangoDeDias.ts';
import { Entrada } from './Campo.tsx';
import estilos from './CamposDeDias.module.css';

/** Without a last day the field would take, and make room for, a year of six digits. */
const ULTIMO_DIA = '9999-12-31';

type Extremo = keyof RangoDeDias;
type AjustesDeCampo = Pick<ComponentProps<'input'>, 'min' | 'max' | 'aria-label'>;

interface PropsDeDias extends Partial<Record<Extremo, AjustesDeCampo>> {
  valor: RangoDeDias;
  onChange(dias: RangoDeDias, cambiado: Extremo): void;
  children?: ReactNode;
}

/** The two ends of a range of days, as every screen shows them. Neither follows the other by itself. */
export function CamposDeDias({ valor, onChange, children, ...ajustes }: PropsDeDias) {
  const campo = (extremo: Extremo, nombre: string) => (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is inside.
    <label>
      {nombre}
      <Entrada
        type="date"
        aria-label={nombre}
        {...ajustes[extremo]}
        max={ajustes[extremo]?.max || ULTIMO_DIA}
        value={valor[extremo]}
        onChange={({ target }) => onChange({ ...valor, [extremo]: target.value }, extremo)}
      />
    </label>
  );
  return (
    <fieldset className={estilos.filtro} aria-label="Filtrar por días">
      {campo('desde', 'Desde')}
      {campo('hasta', 'Hasta')}
      {children}
    </fieldset>
  );
}
