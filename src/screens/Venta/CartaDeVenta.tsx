/*
 * Draws the wall where products are picked, in one of four views chosen by the props: search
 * results, a loading note, all the families, or the products of one. It keeps no state; touches go
 * up through callbacks, and the parent's new props choose the next view. A typed search goes
 * before everything else, so products already there can be found even while loading.
 */
import { X } from 'lucide-react';
import { memo } from 'react';
import type { FamiliaCompleta } from '../../../comun/tipos/familia.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { Boton } from '../../components/Boton.tsx';
import { BotonProducto } from '../../components/catalogo/BotonProducto.tsx';
import { CabeceraFamilia } from '../../components/catalogo/CabeceraFamilia.tsx';
import { RejillaFamilias } from '../../components/catalogo/RejillaFamilias.tsx';
import { Muro, RejillaProductos } from '../../components/catalogo/RejillaProductos.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import estilos from './CartaDeVenta.module.css';

interface PropsDeCarta {
  familias: FamiliaCompleta[];
  productos: readonly ProductoCompleto[];
  cargando: boolean;
  inventarioHabilitado: boolean;
  busqueda: string;
  familiaAbierta: number | null;
  onBuscar(texto: string): void;
  /**
   * Gets null to go back to the families.
   */
  onAbrirFamilia(id: number | null): void;
  onFamilia(id: number): void;
  onProducto(producto: ProductoCompleto): void;
}

/** The wall: search results, families, or the products of one. Drawn again only when the menu or the place changes. */
export const CartaDeVenta = memo((props: PropsDeCarta) => {
  const { familias, productos, inventarioHabilitado, onProducto } = props;
  // Spaces alone are not a search.
  const buscado = props.busqueda.trim();
  if (buscado) return <Resultados {...props} buscado={buscado} />;
  if (props.cargando) return <Vacio cargando>Cargando la carta…</Vacio>;
  // Looked up rather than used as it comes: a family that has left the menu gives undefined, and
  // the families are shown again.
  const abierta = familias.find(({ id }) => id === props.familiaAbierta)?.id;
  if (abierta === undefined) return <RejillaFamilias familias={familias} onElegir={props.onFamilia} />;
  // The key makes a new grid for each family, so nothing the last one kept carries over.
  return (
    <>
      <CabeceraFamilia
        familias={familias}
        abierta={abierta}
        sinTitulo
        onVolver={() => props.onAbrirFamilia(null)}
        onCambiar={props.onFamilia}
      />
      <RejillaProductos
        key={abierta}
        productos={productos.filter(({ categoria_id }) => categoria_id === abierta)}
        onAdd={onProducto}
        inventarioHabilitado={inventarioHabilitado}
      />
    </>
  );
});

/**
 * buscado comes trimmed. Upper and lower case do not matter but accents do: «CAF» finds «Café»,
 * «cafe» does not.
 */
function Resultados({ buscado, ...props }: PropsDeCarta & { buscado: string }) {
  const encontrados = props.productos.filter(({ nombre }) =>
    nombre.toLowerCase().includes(buscado.toLowerCase()),
  );
  return (
    <>
      <div className={estilos.cabeza}>
        <h2>Resultados de «{buscado}»</h2>
        <Boton icono={X} onClick={() => props.onBuscar('')}>
          Borrar búsqueda
        </Boton>
      </div>
      {encontrados.length ? (
        <Muro>
          {encontrados.map((producto) => (
            <BotonProducto
              key={producto.id}
              producto={producto}
              onAdd={props.onProducto}
              inventarioHabilitado={props.inventarioHabilitado}
            />
          ))}
        </Muro>
      ) : (
        <Vacio>No hay productos que coincidan.</Vacio>
      )}
    </>
  );
}
