/*
 * Draws one product of the menu as a card with its photo, price, details, stock, kitchen and
 * availability, and the buttons to edit, clone or delete it. The card holds no state of its own:
 * each control hands the product to a callback in acciones, and the new values come back through
 * the props. The stock and kitchen rows are left out when they don't apply.
 */
import type { ReactNode } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Cocina } from '../../../comun/tipos/cocina.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { Boton } from '../../components/Boton.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { Interruptor } from '../../components/Interruptor.tsx';
import { textoCantidad } from '../../utils/catalogo/articulos.ts';
import { clases } from '../../utils/clases.ts';
import { urlApi } from '../../utils/servidor/baseApi.ts';
import { type CocinaElegida, cocinaDe } from './cocinaElegida.ts';
import type { Dialogo } from './DialogoDeCarta.tsx';
import { memoPorValor } from './memoPorValor.ts';
import { SelectorDeCocina } from './SelectorDeCocina.tsx';
import estilos from './TarjetaProducto.module.css';

interface PropsDeTarjeta {
  producto: ProductoCompleto;
  /**
   * Placed as it comes at the end of the header; the card neither builds it nor listens to it.
   */
  asa: ReactNode;
  cocinas: readonly Cocina[];
  /**
   * Half of the condition for the stock row: the product must also have stock_gestionado equal to
   * 1.
   */
  conStock: boolean;
  /**
   * The card ignores what these return, so waiting for the work and showing its errors fall to
   * whoever supplies them.
   */
  acciones: {
    abrir(dialogo: Dialogo): void;
    alternarDisponible(producto: ProductoCompleto): unknown;
    cambiarCocina(producto: ProductoCompleto, cocina: CocinaElegida): unknown;
    borrar(producto: ProductoCompleto): unknown;
  };
}

export const TarjetaProducto = memoPorValor<PropsDeTarjeta>('producto', (props) => {
  const { producto, asa, cocinas, conStock, acciones } = props;
  const { nombre, foto_path, disponible, ingredientes, descripcion, grupos } = producto;
  // A missing stock counts as 0, so a managed product without a figure gets the same 'ojo' badge
  // as one that has run out.
  const unidades = producto.stock_actual ?? 0;
  // The array has three entries even when some are empty, so an index stands for the same line on
  // every render. No ingredients or no groups join to '', which the truth test below skips,
  // leaving no blank paragraph.
  const detalles = [ingredientes.join(', '), descripcion, grupos.map((grupo) => grupo.nombre).join(', ')];
  return (
    <article className={clases(estilos.tarjeta, !disponible && estilos.agotada)} aria-label={nombre}>
      <header className={estilos.cabeza}>
        {foto_path ? (
          <img
            className={estilos.foto}
            src={urlApi() + foto_path}
            alt={nombre}
            loading="lazy"
            draggable={false}
          />
        ) : (
          <span className={estilos.foto}>Sin foto</span>
        )}
        <div>
          <h3>{nombre}</h3>
          <b>{formatoEuros(producto.precio)}</b> {!disponible && <Insignia tono="mal">Agotado</Insignia>}
        </div>
        {asa}
      </header>
      <div className={estilos.detalles}>
        {/* biome-ignore lint/suspicious/noArrayIndexKey: the three lines never change places. */}
        {detalles.map((texto, linea) => texto && <p key={linea}>{texto}</p>)}
      </div>
      {conStock && producto.stock_gestionado === 1 && (
        <div className={estilos.fila}>
          <Insignia tono={unidades > 0 ? undefined : 'ojo'}>{textoCantidad(unidades)} uds.</Insignia>
          <Boton onClick={() => acciones.abrir({ tipo: 'reponer', producto })}>+ Reponer</Boton>
        </div>
      )}
      {cocinas.length > 0 && (
        <div className={estilos.fila}>
          Cocina
          <SelectorDeCocina
            etiqueta="Cocina"
            cocinas={cocinas}
            value={cocinaDe(producto)}
            onChange={(cocina) => acciones.cambiarCocina(producto, cocina)}
          />
        </div>
      )}
      <Interruptor
        activo={Boolean(disponible)}
        palabras={['Disponible', 'Agotado']}
        alCambiar={() => acciones.alternarDisponible(producto)}
      />
      <footer className={estilos.pie}>
        <Boton
          onClick={() => acciones.abrir({ tipo: 'producto', familiaId: producto.categoria_id, producto })}
        >
          Editar
        </Boton>
        <Boton
          title="Crea otro producto igual (con ingredientes, alérgenos y opciones) para cambiarle lo que quieras"
          onClick={() => acciones.abrir({ tipo: 'clonar', producto })}
        >
          Clonar
        </Boton>
        <Boton tono="quita" onClick={() => acciones.borrar(producto)}>
          Eliminar
        </Boton>
      </footer>
    </article>
  );
});
