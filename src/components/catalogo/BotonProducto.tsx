/*
 * Draws the tiles of the product grid. `Tesela` is the plain button with name, price, photo and
 * stock; `BotonProducto` and `BotonCarpeta` work out its props from a product or from a folder of
 * variants. Whether a tile can be touched comes from `sePuedeVender` or `resumenCarpeta`, while
 * the stock label of a product is worked out apart, in `existenciasDe`. All of them depend on
 * `inventarioHabilitado`, so the same value has to reach every tile of a grid.
 */
import { Folder } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { textoCantidad } from '../../utils/catalogo/articulos.ts';
import {
  type Carpeta,
  cuentaExistencias,
  type ProductoDeRejilla,
  resumenCarpeta,
  sePuedeVender,
} from '../../utils/catalogo/carpetasProductos.ts';
import { clases } from '../../utils/clases.ts';
import { urlApi } from '../../utils/servidor/baseApi.ts';
import estilos from './BotonProducto.module.css';

interface PropsDeTesela {
  nombre: string;
  precio: ReactNode;
  precioEnTexto?: boolean;
  /**
   * Joined to `urlApi()` with nothing in between, so the path has to bring its own separator if
   * one is needed.
   */
  foto: string | null;
  existencias: ReactNode;
  /**
   * Also the name of a class in the CSS module, so a new tone needs its class there.
   */
  tono?: 'bien' | 'mal';
  disabled: boolean;
  ayuda: string;
  /**
   * Replaces the tile's contents as its accessible name; when absent, the contents are read.
   */
  etiqueta?: string;
  onClick(): void;
}

/** Such a name does not fit beside the photo: it takes the width of the tile. */
const esLargo = (nombre: string): boolean => nombre.length > 26 || /\S{12}/.test(nombre);

function Tesela(props: PropsDeTesela) {
  // A name typed with no-break spaces would not wrap.
  const nombre = props.nombre.replace(/[\u00a0\u2007\u202f]/g, ' ');
  // The name gets the full width when it is long or there is no photo. "Hamburguesas" has 12
  // letters in a row and is long, "Hamburguesa" with 11 is not. "Sin foto" is shown just for short
  // names, since a long one needs that room.
  return (
    <button
      type="button"
      className={clases(estilos.producto, (!props.foto || esLargo(nombre)) && estilos.nombreAncho)}
      title={props.ayuda}
      aria-label={props.etiqueta}
      disabled={props.disabled}
      onClick={props.onClick}
    >
      <span className={estilos.nombre}>{nombre}</span>
      <span className={clases(estilos.precio, props.precioEnTexto && estilos.conTexto)}>{props.precio}</span>
      <span className={estilos.lado}>
        {props.foto ? (
          <img className={estilos.foto} src={urlApi() + props.foto} alt={nombre} draggable={false} />
        ) : (
          !esLargo(nombre) && <span className={estilos.sinFoto}>Sin foto</span>
        )}
        <span className={clases(estilos.existencias, props.tono && estilos[props.tono])}>
          {props.existencias}
        </span>
      </span>
    </button>
  );
}

interface PropsDeBotonProducto<P> {
  producto: P;
  onAdd(producto: P): void;
  inventarioHabilitado: boolean;
}

/** One tile of the menu: a touch adds the product. */
export function BotonProducto<P extends ProductoDeRejilla>({
  producto,
  onAdd,
  inventarioHabilitado,
}: PropsDeBotonProducto<P>) {
  const seVende = sePuedeVender(producto, inventarioHabilitado);
  return (
    <Tesela
      nombre={producto.nombre}
      precio={producto.precio_libre ? 'Precio libre' : formatoEuros(producto.precio)}
      precioEnTexto={Boolean(producto.precio_libre)}
      foto={producto.foto_path}
      {...existenciasDe(producto, inventarioHabilitado)}
      disabled={!seVende}
      ayuda={seVende ? 'Añadir al pedido' : 'No disponible'}
      onClick={() => onAdd(producto)}
    />
  );
}

function existenciasDe(
  producto: ProductoDeRejilla,
  inventarioHabilitado: boolean,
): Pick<PropsDeTesela, 'existencias' | 'tono'> {
  // Decides which field rules: a counted product goes by `stock_actual` and `disponible` is not
  // looked at for the label; for the rest it is the other way round.
  const contado = cuentaExistencias(producto, inventarioHabilitado);
  // A counted product without a figure is taken as 0 and reads "Agotado", as does one with a
  // negative figure such as -2.
  const quedan = producto.stock_actual ?? 0;
  if (contado ? quedan <= 0 : !producto.disponible) return { existencias: 'Agotado', tono: 'mal' };
  return contado
    ? { existencias: `${textoCantidad(quedan)} uds.` }
    : { existencias: 'En stock', tono: 'bien' };
}

interface PropsDeBotonCarpeta<P> {
  carpeta: Carpeta<P>;
  onAbrir(): void;
  inventarioHabilitado: boolean;
}

/** Variants of one product behind one tile. */
export function BotonCarpeta<P extends ProductoDeRejilla>({
  carpeta: { nombre, productos },
  onAbrir,
  inventarioHabilitado,
}: PropsDeBotonCarpeta<P>) {
  // The folder's tile opens it and adds nothing. When `disponibles` is falsy the tile is disabled,
  // so a folder with nothing to sell cannot be opened.
  const { precio, desde, disponibles, variantes, foto } = resumenCarpeta(productos, inventarioHabilitado);
  return (
    <Tesela
      nombre={nombre}
      precio={
        <>
          {desde && <small>Desde </small>}
          {formatoEuros(precio)}
        </>
      }
      foto={foto}
      existencias={
        <>
          <Folder aria-hidden /> {variantes}
        </>
      }
      disabled={!disponibles}
      ayuda={disponibles ? 'Ver las opciones' : 'No disponible'}
      etiqueta={`Carpeta ${nombre}, ${variantes} opciones`}
      onClick={onAbrir}
    />
  );
}
