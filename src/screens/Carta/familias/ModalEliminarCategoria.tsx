/*
 * Asks for confirmation before a category is deleted and sends the deletion to the server. It
 * loads the category's products, and the counts derived from them decide which choice is offered.
 * When no other menu has products of the category, a single button in the footer deletes it
 * everywhere. When some do, the body offers two buttons instead: this menu alone, or all of them.
 * Both paths share one set of button props, and the result comes back to the parent as a sentence
 * ready to show.
 */
import type { CartaDeCanal } from '../../../../comun/cartas.ts';
import type { Familia } from '../../../../comun/tipos/familia.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import { CARTA_POR_ID } from '../../../utils/catalogo/cartasDeCanal.ts';
import { textoProductos } from '../../../utils/catalogo/editorCarta.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import estilos from '../formulario.module.css';
import { contarProductosCategoria, textoEliminada, textoSoloAqui } from './fichaDeFamilia.ts';

interface PropsDeEliminar {
  familia: Familia;
  carta: CartaDeCanal;
  /**
   * Receives the finished sentence, and is called after the server has answered.
   */
  alTerminar(hecho: string): unknown;
  alCerrar(): void;
}

export function ModalEliminarCategoria({ familia, carta, alTerminar, alCerrar }: PropsDeEliminar) {
  // While datos is missing, during loading or after a failure, neither the footer button nor the
  // choice of menus is drawn, so nothing can be deleted before its products are known.
  const productos = usarDatos((api) => api.getProductos(familia.id));
  const { ocupado, error, ejecutar } = usarAccion();
  // The empty list used until the products arrive makes every count 0, which also hides the
  // paragraphs that depend on total.
  const { total, soloAqui, compartidos, otras } = contarProductosCategoria(
    familia,
    productos.datos ?? [],
    carta,
  );
  const susProductos = total === 1 ? 'su producto' : `sus ${total} productos`;
  // Doubles as the switch between the two layouts: an empty string means no other menu holds
  // products of this category, so there is nothing to choose.
  const lista = otras.map(({ titulo, cuantos }) => `${titulo} (${textoProductos(cuantos)})`).join(', ');

  /** Without a menu it goes from all of them. */
  const eliminar = (soloDe?: CartaDeCanal) =>
    ({
      tecla: true,
      delicado: true,
      tono: 'quita',
      ocupado: 'Eliminando…',
      // Passing the work through ejecutar ties it to ocupado, which the dialog also receives, and
      // to the error shown in the band.
      onClick: () =>
        ejecutar(async () => {
          // With soloDe undefined the request names no menu, which is the deletion from all of
          // them.
          const eliminada = await clienteApi.deleteCategoria(familia.id, { carta: soloDe });
          // Reached once the deletion has resolved; a rejected call skips it, so the parent is not
          // told of a deletion that failed.
          alTerminar(textoEliminada(familia.nombre, eliminada, soloDe));
        }),
    }) as const;

  return (
    <Modal
      {...{ ocupado, alCerrar }}
      titulo={`Eliminar «${familia.nombre}»`}
      conCerrar
      conCancelar
      pie={
        productos.datos &&
        !lista && (
          <Boton {...eliminar()} className={alFinal}>
            Eliminar categoría{total > 0 && ` y ${textoProductos(total)}`}
          </Boton>
        )
      }
    >
      <div className={estilos.columna}>
        {productos.cargando && <p>Mirando sus productos…</p>}
        {productos.datos?.length === 0 && <p>La categoría no tiene productos.</p>}
        {total > 0 && (
          <>
            <p>
              {lista
                ? `Esta categoría también está en ${lista}. ¿Dónde quieres eliminarla?`
                : `Se van a eliminar la categoría y ${susProductos}.`}
            </p>
            <p className={estilos.nota}>
              Los pedidos ya hechos no cambian. Antes se guarda una copia de seguridad.
            </p>
          </>
        )}
        {lista && (
          <>
            <Boton {...eliminar(carta)}>
              <span>
                Solo de la carta {CARTA_POR_ID[carta].titulo}
                <p className={estilos.nota}>{textoSoloAqui(soloAqui, compartidos)}</p>
              </span>
            </Boton>
            <Boton {...eliminar()}>
              <span>
                De todas las cartas
                <p
                  className={estilos.nota}
                >{`${total === 1 ? 'Se elimina' : 'Se eliminan'} ${susProductos}`}</p>
              </span>
            </Boton>
          </>
        )}
        {(error || productos.error) && <Banda tipo="mal">{error || productos.error}</Banda>}
      </div>
    </Modal>
  );
}
