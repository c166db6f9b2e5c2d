/*
 * Shows the products of the chosen family as a grid that can be reordered, and carries out the
 * quick actions of their cards. The list and the choice come from the shared catalogue.
 * Availability, kitchen and deletion each send a request and then reload the products through
 * cambiar, while longer edits are passed to the parent with abrir.
 */
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { Boton } from '../../components/Boton.tsx';
import { Reordenable } from '../../components/Reordenable.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import { usarOpcionApp } from '../../utils/ajustes/opcionesApp.ts';
import { CARTAS_CANAL, familiaEnCarta, productoEnCarta } from '../../utils/catalogo/cartasDeCanal.ts';
import { clases } from '../../utils/clases.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarFijas } from '../../utils/usarFijas.ts';
import type { CocinaElegida } from './cocinaElegida.ts';
import type { Dialogo } from './DialogoDeCarta.tsx';
import estilos from './PanelProductos.module.css';
import { TarjetaProducto } from './TarjetaProducto.tsx';
import type { Avisos } from './usarAvisos.ts';
import type { Catalogo } from './usarCatalogo.ts';

interface PropsDePanel {
  catalogo: Catalogo;
  avisos: Avisos;
  conStock: boolean;
  abrir(dialogo: Dialogo): void;
}

/** The products that the chosen family has in the open menu. */
export function PanelProductos({ catalogo, avisos, conStock, abrir }: PropsDePanel) {
  const { carta, familias, familia, productos, cocinas } = catalogo;
  const pequenas = usarOpcionApp('app_productos_pequenos');
  // Receives a request that has already been started, so calling it is what comes after any
  // confirmation. The products reload only if the request succeeds; a failure skips the reload and
  // is left to avisos.intentar.
  const cambiar = (trabajo: Promise<unknown>) =>
    avisos.intentar(() => trabajo.then(catalogo.recargarProductos));
  const acciones = usarFijas({
    abrir,
    // Sends the opposite of the value on the card, so the result depends on the card being up to
    // date.
    alternarDisponible: ({ id, disponible }: ProductoCompleto) =>
      cambiar(clienteApi.toggleDisponible(id, !disponible)),
    cambiarCocina: ({ id }: ProductoCompleto, cocina: CocinaElegida) =>
      cambiar(clienteApi.updateProducto(id, { cocina })),
    async borrar(producto: ProductoCompleto) {
      const { id, nombre } = producto;
      // Deleting removes the product itself, not just its place in this menu, so the question
      // names the other menus that lose it. A menu counts only if it has both the family and the
      // product: a product marked for a menu without its family is not listed there.
      const otras = CARTAS_CANAL.filter(
        (otra) =>
          otra.id !== carta &&
          familia &&
          familiaEnCarta(otra.id, familia) &&
          productoEnCarta(otra.id, producto),
      );
      // With no other menu affected the question is asked without extra text.
      const texto = otras.length
        ? `Se elimina también de las otras cartas en las que está: ${otras.map(({ titulo }) => titulo).join(', ')}.`
        : undefined;
      if (await preguntar({ titulo: `¿Eliminar "${nombre}"?`, texto, seguir: 'Eliminar' })) {
        // The request is created only here, after the user agrees.
        await cambiar(clienteApi.deleteProducto(id));
      }
    },
  });

  // The key on the scrolling area makes React rebuild it when the family changes, so a new family
  // starts from the top. Both empty messages wait for data: with familias or productos still
  // undefined neither shows, so loading is not mistaken for an empty menu. A new product needs a
  // family id, hence the disabled button without one.
  return (
    <section className={estilos.panel}>
      <header className={estilos.cabeza}>
        <h2>{familia?.nombre ?? 'Productos'}</h2>
        <Boton
          tono="lleno"
          disabled={!familia}
          onClick={() => familia && abrir({ tipo: 'producto', familiaId: familia.id })}
        >
          + Nuevo producto
        </Boton>
      </header>
      <div key={familia?.id} className={estilos.desliza}>
        {familias && !familia && <Vacio>Crea o selecciona una categoría para empezar.</Vacio>}
        {familia && productos?.length === 0 && <Vacio>Esta categoría no tiene productos todavía.</Vacio>}
        <Reordenable
          rejilla
          className={clases(estilos.rejilla, pequenas && estilos.pequenas)}
          elementos={productos ?? []}
          idDe={({ id }) => id}
          nombreDe={({ nombre }) => nombre}
          alReordenar={catalogo.reordenarProductos}
        >
          {(producto, asa) => <TarjetaProducto {...{ producto, asa, cocinas, conStock, acciones }} />}
        </Reordenable>
      </div>
    </section>
  );
}
