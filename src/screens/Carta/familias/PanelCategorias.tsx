/*
 * Lists the categories in an order the user can rearrange, and is where one is picked, created,
 * edited or deleted. Picking and reordering go straight to the shared catalogue. The other actions
 * ask the parent to open a dialog through abrir, so this panel holds no state of its own and makes
 * no requests itself.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react';
import { Boton } from '../../../components/Boton.tsx';
import { Reordenable } from '../../../components/Reordenable.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import type { Dialogo } from '../DialogoDeCarta.tsx';
import type { Catalogo } from '../usarCatalogo.ts';
import estilos from './PanelCategorias.module.css';

/**
 * The dialogue type 'familia' serves two purposes: without a familia it is a new category, with
 * one it edits that category.
 */
export function PanelCategorias({ catalogo, abrir }: { catalogo: Catalogo; abrir(dialogo: Dialogo): void }) {
  // The empty notice needs a list that has arrived with length 0; while familias is missing, the
  // panel shows an empty list without claiming there are no categories. The current row is found
  // by object identity, so catalogo.familia has to be the same object as the one in familias, not
  // a copy with the same id.
  return (
    <section className={estilos.panel} aria-label="Categorías">
      <header className={estilos.cabeza}>
        <h2>Categorías</h2>
        <Boton
          icono={Plus}
          title="Nueva categoría"
          aria-label="Nueva categoría"
          onClick={() => abrir({ tipo: 'familia' })}
        />
      </header>
      {catalogo.familias?.length === 0 && <Vacio>Aún no hay categorías.</Vacio>}
      <Reordenable
        className={estilos.lista}
        elementos={catalogo.familias ?? []}
        idDe={({ id }) => id}
        nombreDe={({ nombre }) => nombre}
        alReordenar={catalogo.reordenarFamilias}
      >
        {(familia, asa) => (
          <div className={estilos.familia}>
            {asa}
            <button
              type="button"
              className={estilos.nombre}
              aria-current={familia === catalogo.familia}
              onClick={() => catalogo.elegirFamilia(familia.id)}
            >
              {familia.nombre}
            </button>
            <Boton
              tono="llano"
              icono={Pencil}
              aria-label="Editar"
              title="Editar categoría"
              onClick={() => abrir({ tipo: 'familia', familia })}
            />
            <Boton
              tono="llano"
              className={estilos.eliminar}
              icono={Trash2}
              aria-label="Eliminar"
              title="Eliminar categoría"
              onClick={() => abrir({ tipo: 'eliminarFamilia', familia })}
            />
          </div>
        )}
      </Reordenable>
    </section>
  );
}
