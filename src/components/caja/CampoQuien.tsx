/*
 * Takes a name by a touch on one of the listed people or by typing. Both ways end in the same
 * `onChange`, and the caller keeps the only copy of the value.
 */
import { useId } from 'react';
import { Boton } from '../Boton.tsx';
import { Entrada } from '../Campo.tsx';
import estilos from './CampoQuien.module.css';

interface PropsDeCampoQuien {
  etiqueta: string;
  /** Names that are chosen with a touch. */
  personas: readonly string[];
  /**
   * Compared exactly with the names: typing «Ana» marks the button «Ana», «ana» does not.
   */
  valor: string;
  onChange(nombre: string): void;
}

/** Who does it: a name of the staff or any other. */
export function CampoQuien({ etiqueta, personas, valor, onChange }: PropsDeCampoQuien) {
  // Ties the label to the input and to the group of buttons, without clashing when two such fields
  // are on show.
  const id = useId();
  return (
    <div className={estilos.campo}>
      <label id={`${id}-rotulo`} htmlFor={id}>
        {etiqueta}
      </label>
      {personas.length > 0 && (
        <div className={estilos.rapidos} role="radiogroup" aria-labelledby={`${id}-rotulo`}>
          {personas.map((nombre) => (
            <Boton key={nombre} role="radio" aria-checked={nombre === valor} onClick={() => onChange(nombre)}>
              {nombre}
            </Boton>
          ))}
        </div>
      )}
      <Entrada
        id={id}
        maxLength={60}
        placeholder={personas.length ? 'O escribe el nombre' : 'Nombre'}
        value={valor}
        onChange={(evento) => onChange(evento.target.value)}
      />
    </div>
  );
}
