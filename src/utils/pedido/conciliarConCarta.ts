/*
 * Brings the lines of an order in progress up to date with a menu that has just been read. Each
 * line is matched to its product by id; a line with choices also has its options, extras and price
 * worked out again from the new product. A line that cannot be rebuilt leaves the order and adds a
 * message, while the others keep their place.
 */
import type { OpcionDeGrupo, ProductoCompleto } from '../../../comun/tipos/producto.ts';
import type { EleccionDeMenu, LineaEnCurso, PedidoEnCurso } from './pedidoEnCurso.ts';

const opcionesDeProducto = (producto: ProductoCompleto): OpcionDeGrupo[] =>
  (producto.grupos ?? []).flatMap((grupo) => grupo.opciones);

/**
 * The order with the products as the menu holds them now, and what had to leave it. The very same object
 * comes back when nothing changed, so that reading the menu again does not count as a change.
 */
export function conciliarConCarta(
  pedido: PedidoEnCurso,
  productos: readonly ProductoCompleto[],
): { pedido: PedidoEnCurso; avisos: string[] } {
  const avisos: string[] = [];
  // An empty menu proves nothing about the products: going on would drop every line as gone.
  if (!productos.length || !pedido.items.length) return { pedido, avisos };
  const porId = new Map(productos.map((producto) => [producto.id, producto]));
  let cambiado = false;

  const items = pedido.items.flatMap((linea) => {
    const producto = porId.get(linea.producto.id);
    const nueva = producto && ponerAlDia(linea, producto);
    if (!nueva) {
      cambiado = true;
      avisos.push(
        producto
          ? `«${producto.nombre}» ha cambiado en la carta: vuelve a añadirlo.`
          : `«${linea.producto.nombre}» ya no está en la carta: se ha quitado del pedido.`,
      );
      return [];
    }
    // Compared by content, as a menu read again brings new objects. The old line is kept when
    // equal, and `cambiado` stays as it was.
    if (JSON.stringify(nueva) === JSON.stringify(linea)) return [linea];
    cambiado = true;
    return [nueva];
  });
  return { pedido: cambiado ? { ...pedido, items } : pedido, avisos };
}

/** Undefined when what was chosen can no longer be had. */
function ponerAlDia(linea: LineaEnCurso, producto: ProductoCompleto): LineaEnCurso | undefined {
  if (!linea.menu) return { ...linea, producto };
  const menu = eleccionAlDia(linea.menu, linea.producto, producto);
  return menu && { ...linea, producto, menu };
}

function eleccionAlDia(
  menu: EleccionDeMenu,
  antes: ProductoCompleto,
  ahora: ProductoCompleto,
): EleccionDeMenu | undefined {
  const [viejas, nuevas] = [opcionesDeProducto(antes), opcionesDeProducto(ahora)];
  const opciones = menu.ids.map((id) => {
    // The id is looked up in the old product because saving may renumber options. The uid found
    // there leads to the new id; without a uid, the id itself must still exist.
    const uid = viejas.find((opcion) => opcion.id === id)?.uid;
    return nuevas.find((opcion) => (uid ? opcion.uid === uid : opcion.id === id));
  });
  const extras = menu.extras.map((extra) => {
    const ofrecido = ahora.extras_disponibles.find(({ texto }) => texto === extra.texto);
    return ofrecido && { ...extra, suplemento: ofrecido.suplemento };
  });
  // One missing option or extra rejects the whole choice, so nothing is dropped from it silently.
  if (!opciones.every((opcion) => opcion !== undefined) || !extras.every((extra) => extra !== undefined)) {
    return undefined;
  }
  // Base 900 and an option of 150 give 1050; an extra of 50 taken twice would add 100.
  const precio =
    ahora.precio +
    opciones.reduce((suma, opcion) => suma + (opcion.suplemento ?? 0), 0) +
    extras.reduce((suma, { suplemento, veces }) => suma + suplemento * veces, 0);
  return { ...menu, ids: opciones.map(({ id }) => id), extras, precio };
}
