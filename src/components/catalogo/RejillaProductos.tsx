/*
 * Turns a flat list of products into a wall of loose tiles and folders, and shows either that wall
 * or the inside of one folder. The state is just the key of the open folder; its contents are
 * looked up on each render among the pieces of the current products. Touching a product calls
 * `onAdd` in both views, while touching a folder or "Volver" changes the key.
 */
import { ArrowLeft, Folder } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import {
  agruparEnCarpetas,
  esCarpeta,
  type ProductoDeRejilla,
} from '../../utils/catalogo/carpetasProductos.ts';
import { Boton } from '../Boton.tsx';
import { Vacio } from '../Vacio.tsx';
import { BotonCarpeta, BotonProducto } from './BotonProducto.tsx';
import estilos from './RejillaProductos.module.css';

interface PropsDeRejilla<P> {
  productos: readonly P[];
  onAdd(producto: P): void;
  inventarioHabilitado: boolean;
  /** What it reads without products. */
  vacio?: string;
}

/** The wall that product tiles stand on. */
export const Muro = ({ children }: { children: ReactNode }) => (
  <div className={estilos.productos}>{children}</div>
);

/** The products of a family, its variants folded into folders. Give it the family as `key`. */
export function RejillaProductos<P extends ProductoDeRejilla>({
  productos,
  onAdd,
  inventarioHabilitado,
  vacio = 'No hay productos en esta familia.',
}: PropsDeRejilla<P>) {
  // Survives a change of `productos`. Mounting again under another `key` is what closes the folder
  // when the family changes.
  const [claveAbierta, abrir] = useState<string | null>(null);
  const piezas = useMemo(() => agruparEnCarpetas(productos), [productos]);
  // If the open folder is no longer among the pieces, this is undefined and the whole wall comes
  // back.
  const abierta = piezas.filter(esCarpeta).find(({ clave }) => clave === claveAbierta);
  if (!piezas.length) return <Vacio>{vacio}</Vacio>;

  // Adding from inside a folder leaves it open, as nothing here touches `claveAbierta`.
  const tesela = (producto: P) => (
    <BotonProducto key={producto.id} {...{ producto, onAdd, inventarioHabilitado }} />
  );
  if (abierta) {
    return (
      <>
        <div className={estilos.cabeza}>
          <Boton icono={ArrowLeft} onClick={() => abrir(null)}>
            Volver
          </Boton>
          <h2>
            <Folder aria-hidden />
            {abierta.nombre}
          </h2>
        </div>
        <Muro>{abierta.productos.map(tesela)}</Muro>
      </>
    );
  }
  // Loose products and folders are siblings and React compares keys as strings. The prefix keeps a
  // folder whose key is "12" apart from the product with id 12.
  return (
    <Muro>
      {piezas.map((pieza) =>
        esCarpeta(pieza) ? (
          <BotonCarpeta
            key={`carpeta ${pieza.clave}`}
            carpeta={pieza}
            onAbrir={() => abrir(pieza.clave)}
            inventarioHabilitado={inventarioHabilitado}
          />
        ) : (
          tesela(pieza)
        ),
      )}
    </Muro>
  );
}
