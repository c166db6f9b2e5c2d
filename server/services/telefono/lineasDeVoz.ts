// The own voice sends its lines in words. When each one names exactly one product, the menu can price them.
import type { Base } from '../../db/sqlite.ts';
import { esRegistro } from '../../utils/json.ts';
import { separarOpcionesDeNotas } from '../catalogo/notaDeVoz.ts';
import type { LineaPedida } from '../pedidos/lineaNueva.ts';
import { camposDeLinea } from '../pedidos/textoDeVoz.ts';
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
    // A closing bracket belongs to the note: «Pizza (Grande)».
    const [, nombre = campos.producto, extra = ''] = /^(.*?)\(([^)]*)\)$/s.exec(campos.producto) ?? [];
    const producto = productoDeLinea(catalogo, sinAcentos(nombre));
    if (!producto) return null;
    const nota = [extra.trim(), campos.modificacion].filter(Boolean).join(', ');
    const { opciones, resto } = separarOpcionesDeNotas(db, producto.id, nota);
    items.push({
      producto_id: producto.id,
      cantidad: campos.cantidad > 0 ? campos.cantidad : 1,
      selecciones: opciones,
      notas: resto.join(', '),
    });
  }
  return items;
}

/** Whole words of a name do when only one product has them: a product is never guessed. */
function productoDeLinea(catalogo: ProductoNombrable[], dicho: string): ProductoNombrable | undefined {
  const formas = [dicho, dicho.replace(/e?s$/, '')].filter(Boolean);
  const exacto = catalogo.find(({ norm }) => formas.includes(norm));
  if (exacto) return exacto;
  const parecidos = catalogo.filter(({ norm }) => formas.some((forma) => ` ${norm} `.includes(` ${forma} `)));
  return parecidos.length === 1 ? parecidos[0] : undefined;
}
