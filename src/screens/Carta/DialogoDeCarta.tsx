/*
 * Turns the dialog description held by the screen into the matching modal and wires its callbacks
 * to the catalogue. The tipo field selects the modal and tells which other data comes with it.
 * Modals that finish an edit go through alTerminar, which closes, resets the notices and reloads;
 * import, emptying and VAT are only given the reload and close by themselves.
 */
import type { FamiliaCompleta } from '../../../comun/tipos/familia.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { ModalIvaProductos } from '../../components/catalogo/ModalIvaProductos.tsx';
import { ModalBorrarCarta } from './archivo/ModalBorrarCarta.tsx';
import { ModalImportarCarta } from './archivo/ModalImportarCarta.tsx';
import { ModalCategoria } from './familias/ModalCategoria.tsx';
import { ModalEliminarCategoria } from './familias/ModalEliminarCategoria.tsx';
import { ModalClonarProducto } from './ModalClonarProducto.tsx';
import { ModalReponer } from './ModalReponer.tsx';
import { ModalProducto } from './producto/ModalProducto.tsx';
import type { Avisos } from './usarAvisos.ts';
import type { Catalogo } from './usarCatalogo.ts';

/**
 * A familia or producto left out of its editing variant means a new one is being created. A
 * product always needs familiaId, even when it is new.
 */
export type Dialogo =
  | { tipo: 'importar' | 'vaciar' | 'iva' }
  | { tipo: 'familia'; familia?: FamiliaCompleta }
  | { tipo: 'eliminarFamilia'; familia: FamiliaCompleta }
  | { tipo: 'producto'; familiaId: number; producto?: ProductoCompleto }
  | { tipo: 'clonar' | 'reponer'; producto: ProductoCompleto };

interface PropsDeDialogo {
  dialogo: Dialogo;
  catalogo: Catalogo;
  avisos: Avisos;
  conStock: boolean;
  sinGestion: boolean;
  alCerrar(): void;
}

/** The dialog that is open over the editor, and what the editor does when it has done its work. */
export function DialogoDeCarta({
  dialogo,
  catalogo,
  avisos,
  conStock,
  sinGestion,
  alCerrar,
}: PropsDeDialogo) {
  const { carta, cocinas, recargar } = catalogo;

  // Closes first, so the user does not wait for the reload. The old error is cleared and hecho
  // replaces the last success message; the default empty text leaves no success band. The reload's
  // promise is returned for callers that must act after it.
  function alTerminar(hecho = '') {
    alCerrar();
    avisos.ponerError('');
    avisos.ponerHecho(hecho);
    return recargar();
  }

  switch (dialogo.tipo) {
    case 'importar':
      return <ModalImportarCarta {...{ carta, alCerrar }} alImportar={recargar} />;
    case 'vaciar':
      return <ModalBorrarCarta {...{ carta, alCerrar }} alVaciar={recargar} />;
    case 'iva':
      return <ModalIvaProductos alCerrar={alCerrar} alGuardar={recargar} />;
    case 'familia':
      return (
        <ModalCategoria
          {...{ carta, alCerrar }}
          familia={dialogo.familia}
          alGuardar={async (id) => {
            // The reload has to finish before a new family is chosen, so that the list can already
            // contain it. An edited family leaves the choice as it was.
            await alTerminar();
            if (!dialogo.familia) catalogo.elegirFamilia(id);
          }}
        />
      );
    case 'eliminarFamilia':
      return <ModalEliminarCategoria {...{ carta, alCerrar, alTerminar }} familia={dialogo.familia} />;
    case 'clonar':
      return <ModalClonarProducto {...{ carta, alCerrar, alTerminar }} producto={dialogo.producto} />;
    case 'reponer':
      return <ModalReponer {...{ alCerrar, alTerminar }} producto={dialogo.producto} />;
    case 'producto':
      return (
        <ModalProducto
          {...{ carta, cocinas, conStock, sinGestion, alCerrar }}
          familiaId={dialogo.familiaId}
          producto={dialogo.producto}
          alGuardar={(guardado) => {
            // The saved product is handed to the catalogue before the dialog closes, so the editor
            // need not wait for the reload to have it.
            catalogo.ponerProducto(guardado);
            return alTerminar();
          }}
        />
      );
  }
}
