/*
 * Draws the «Agotado» and «Gestionar stock» buttons of one article, next to its stock. The outer
 * component turns a named article into its stock record through the context, and the inner one
 * draws it. They are split so that a change in the context reaches all the controls but redraws
 * those whose record has new content. A tap goes out through `enlaces.cambiarArticulo`, and the
 * buttons change when a new record comes back.
 */
import { useContext } from 'react';
import type { ArticuloStock } from '../../../../comun/tipos/stock.ts';
import { Boton } from '../../../components/Boton.tsx';
import { type NombreDeArticulo, textoStock } from '../../../utils/catalogo/articulos.ts';
import { memoPorValor } from '../memoPorValor.ts';
import estilos from './producto.module.css';
import { type Enlaces, ExistenciasDeArticulos } from './usarEnlaces.ts';

interface PropsDeControles<A> {
  articulo: A | undefined;
  /** Why there is no article. */
  motivo?: string;
  /**
   * Compared by identity in the inner component, so a new object at each render would undo the
   * saving.
   */
  enlaces: Enlaces;
}

/**
 * Without an article, or when the map has no record for its `ref`, the inner part gets `undefined`
 * and both buttons are disabled.
 */
export function ControlesStock({ articulo, ...props }: PropsDeControles<NombreDeArticulo>) {
  const existencias = useContext(ExistenciasDeArticulos);
  return <Controles {...props} articulo={articulo && existencias.get(articulo.ref)} />;
}

const Controles = memoPorValor<PropsDeControles<ArticuloStock>>(
  'articulo',
  ({ articulo, motivo, enlaces }) => {
    const { sinGestion, cambiarArticulo } = enlaces;
    // False when there is an article, so the `||` in each title falls through to the text about
    // its state.
    const sinArticulo = !articulo && (motivo ?? 'Elige de qué artículo descuenta');
    // The empty `ref` is a filler for the disabled buttons and is not sent.
    const { ref = '', agotado = false, gestionar_stock = false } = articulo ?? {};
    return (
      <>
        <Boton
          pulsado={agotado}
          disabled={!articulo}
          title={
            sinArticulo ||
            (agotado ? 'Está agotado: toca para quitarlo' : 'Marcar como agotado (no se podrá pedir)')
          }
          onClick={() => cambiarArticulo(ref, { agotado: !agotado })}
        >
          Agotado
        </Boton>
        <Boton
          pulsado={gestionar_stock}
          disabled={!articulo || sinGestion}
          title={
            sinArticulo ||
            (sinGestion
              ? 'Está activado «Sin gestión de inventario» (Productos de inventario)'
              : 'Si lo activas, Tavol controla su stock y se agota solo al llegar a 0')
          }
          onClick={() => cambiarArticulo(ref, { gestionar_stock: !gestionar_stock })}
        >
          Gestionar stock
        </Boton>
        <span className={estilos.cantidad}>
          {articulo ? textoStock(articulo) : '—'}
          {agotado && articulo?.agotado_auto && <em> auto</em>}
        </span>
      </>
    );
  },
);
