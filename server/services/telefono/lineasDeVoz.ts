// The own voice sends its lines in words. When each one names exactly one product, the menu can price them.
import type { Base } from '../../db/sqlite.ts';
import { esRegistro } from '../../utils/json.ts';
import { separarOpcionesDeNotas } from '../catalogo/notaDeVoz.ts';
import { camposDeLinea, juntarNotas } from '../pedidos/alta/textoDeVoz.ts';
import type { LineaPedida } from '../pedidos/lineas/lineaNueva.ts';
import { type ProductoNombrable, sinAcentos } from './catalogoDeVoz.ts';

/** All or nothing: null leaves the whole order a free text. */
export function convertirPedidoEnItems(
  db: Base,
  pedido: unknown,
  catalogo: ProductoNombrable[],
): LineaPedida[] | null {
  if (!Array.isArray(pedido) || !pedido.length) return null;
  const items: LineaPedida[] = [];
  for (const linea of pedido) {
    const campos = esRegistro(linea) && camposDeLinea(linea);
    if (!campos) return null;
    const elegido = productoConNota(catalogo, campos.producto);
    if (!elegido) return null;
    const { producto, nota } = elegido;
    const notas = juntarNotas([nota, campos.modificacion]);
    const { selecciones, resto } = separarOpcionesDeNotas(db, producto.id, notas);
    items.push({
      producto_id: producto.id,
      cantidad: campos.cantidad > 0 ? campos.cantidad : 1,
      selecciones,
      notas: resto.join(', '),
    });
  }
  return items;
}

/**
 * «Margarita (grande)» may be a product. If it is none, its closing bracket is a note on «Margarita». Whole words
 * of a name do when only one product has them: a product is never guessed.
 */
function productoConNota(
  catalogo: ProductoNombrable[],
  dicho: string,
): { producto: ProductoNombrable; nota: string } | undefined {
  const lecturas = [{ nombre: dicho, nota: '' }];
  const abre = dicho.endsWith(')') ? dicho.indexOf('(', dicho.lastIndexOf(')', dicho.length - 2) + 1) : -1;
  if (abre >= 0) lecturas.push({ nombre: dicho.slice(0, abre), nota: dicho.slice(abre + 1, -1).trim() });
  for (const buscar of [productoLlamado, unicoConLasPalabras]) {
    for (const { nombre, nota } of lecturas) {
      const norm = sinAcentos(nombre);
      const producto = buscar(catalogo, [norm, norm.replace(/e?s$/, '')].filter(Boolean));
      if (producto) return { producto, nota };
    }
  }
  return undefined;
}

const productoLlamado = (catalogo: ProductoNombrable[], formas: string[]): ProductoNombrable | undefined =>
  catalogo.find(({ norm }) => formas.includes(norm));

function unicoConLasPalabras(catalogo: ProductoNombrable[], formas: string[]): ProductoNombrable | undefined {
  const parecidos = catalogo.filter(({ norm }) => formas.some((forma) => ` ${norm} `.includes(` ${forma} `)));
  return parecidos.length === 1 ? parecidos[0] : undefined;
}
