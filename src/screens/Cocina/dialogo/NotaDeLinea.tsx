import { useState } from 'react';
import type { LineaPedido } from '../../../../comun/tipos/pedido.ts';
import { Entrada } from '../../../components/Campo.tsx';
import { clases } from '../../../utils/clases.ts';
import { trasElClic } from '../../../utils/toques.ts';
import { esDictada, notasEntreParentesis } from '../textosPedido.ts';
import estilos from './LineasDePedido.module.css';

interface PropsDeNota {
  linea: LineaPedido;
  /** What it reads without a note. */
  vacia?: string | undefined;
  /** Called only with a note that differs from the line's. */
  onGuardar(nota: string): unknown;
}

/** A note that a tap turns into its field; leaving the field or Enter saves. */
export function NotaDeLinea({ linea, vacia = '+ añadir nota', onGuardar }: PropsDeNota) {
  const [editando, editar] = useState(false);
  const nota = linea.notas ?? '';
  const dictada = esDictada(linea);
  if (!editando) {
    return (
      <button
        type="button"
        className={clases(estilos.nota, !nota && estilos.sinNota)}
        onClick={() => editar(true)}
      >
        {(dictada ? nota : notasEntreParentesis(nota)) || vacia}
      </button>
    );
  }
  return (
    <Entrada
      autoFocus
      defaultValue={nota}
      aria-label="Nota de la línea"
      placeholder={dictada ? 'Descripción del plato' : 'p.ej. sin cebolla'}
      onKeyDown={(evento) => evento.key === 'Enter' && evento.currentTarget.blur()}
      onBlur={({ target }) => {
        void trasElClic().then(() => editar(false));
        if (target.value.trim() !== nota) onGuardar(target.value.trim());
      }}
    />
  );
}
