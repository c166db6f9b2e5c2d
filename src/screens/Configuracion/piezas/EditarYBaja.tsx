import { Pencil, Trash2 } from 'lucide-react';
import { Boton } from '../../../components/Boton.tsx';
import { preguntar } from '../../../utils/preguntar.ts';

interface PropsDeEditarYBaja {
  nombre: string;
  /** What leaving means for this person, told in the question. */
  consecuencia: string;
  alEditar(): void;
  alDarDeBaja(): Promise<unknown>;
}

/** The two buttons of a person's row. */
export function EditarYBaja({ nombre, consecuencia, alEditar, alDarDeBaja }: PropsDeEditarYBaja) {
  async function darDeBaja() {
    const pregunta = { titulo: `¿Dar de baja a ${nombre}?`, texto: consecuencia, seguir: 'Dar de baja' };
    if (await preguntar(pregunta)) await alDarDeBaja();
  }

  return (
    <>
      <Boton icono={Pencil} aria-label={`Editar ${nombre}`} onClick={alEditar} />
      <Boton tono="quita" icono={Trash2} aria-label={`Dar de baja a ${nombre}`} onClick={darDeBaja} />
    </>
  );
}
