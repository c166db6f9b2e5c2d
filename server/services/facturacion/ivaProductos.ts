// The review of the products' VAT rates: it suggests one for each, and saves only what it is sent.
import { clave } from '../../../comun/nombres.ts';
import { pluralizar } from '../../../comun/textos.ts';
import type { AjustesFactura } from '../../../comun/tipos/factura.ts';
import type { CambioDeIva, IvasGuardados, RevisionDeIva } from '../../../comun/tipos/ivaProductos.ts';
import type { Producto } from '../../../comun/tipos/producto.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { numeroDe } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerAjustes } from './ajustes.ts';
import { registrar } from './auditoria.ts';

const IVAS_VALIDOS = [0, 4, 5, 10, 21];
const MAX_EN_AUDITORIA = 200;

type ConIva = Pick<Producto, 'id' | 'nombre' | 'iva_porcentaje'>;

/** Deleted products are listed too: their past orders may still be invoiced. */
export function listarIvaProductos(db: Base): RevisionDeIva {
  const ajustes = leerAjustes(db);
  const filas = db.sql.all<ConIva & { familiaId: number | null; familia: string | null }>`
    SELECT p.id, p.nombre, p.iva_porcentaje, c.id AS familiaId, c.nombre AS familia
    FROM productos p LEFT JOIN categorias c ON c.id = p.categoria_id
    ORDER BY coalesce(c.orden, 0), c.nombre COLLATE NOCASE, p.orden, p.nombre COLLATE NOCASE`;
  return {
    categorias: [...Map.groupBy(filas, (fila) => fila.familiaId)].map(([familiaId, suyos]) => {
      const familia = suyos[0]?.familia ?? '';
      const categoria = familia || 'Sin categoría';
      return {
        id: familiaId,
        nombre: categoria,
        productos: suyos.map(({ id, nombre, iva_porcentaje }) => ({
          id,
          nombre,
          categoria,
          iva_porcentaje,
          sugerido: sugerirIva(nombre, familia, ajustes),
        })),
      };
    }),
    contadores: { total: filas.length, sin_iva: filas.filter((fila) => fila.iva_porcentaje === null).length },
    ivas_validos: IVAS_VALIDOS,
  };
}

export function guardarIvas(db: Base, cambios: unknown): IvasGuardados {
  if (!Array.isArray(cambios) || !cambios.length) throw fallo('No hay cambios que guardar', 400);
  const pedidos = cambios.map(leerCambio);
  return transaccion(db, () => {
    const productos = pedidos.flatMap(({ producto_id: id, iva }) => {
      const actual = db.sql.get<ConIva>`SELECT id, nombre, iva_porcentaje FROM productos WHERE id = ${id}`;
      if (!actual) throw fallo(`No existe el producto ${id}`, 404);
      if (actual.iva_porcentaje === iva) return [];
      db.sql.run`UPDATE productos SET iva_porcentaje = ${iva} WHERE id = ${id}`;
      return [{ id, nombre: actual.nombre, antes: actual.iva_porcentaje, despues: iva }];
    });
    const cambiados = productos.length;
    if (cambiados) {
      registrar(db, 'iva', null, {
        motivo: `IVA de ${pluralizar(cambiados, 'producto', 'productos')}`,
        despues: { cambiados, productos: productos.slice(0, MAX_EN_AUDITORIA) },
      });
    }
    return { cambiados, ...listarIvaProductos(db) };
  });
}

function leerCambio(dado: Record<string, unknown> | null): CambioDeIva {
  const producto_id = numeroDe(dado?.producto_id);
  if (!Number.isSafeInteger(producto_id)) throw fallo('Un producto no es válido', 400);
  const iva = dado?.iva === null || dado?.iva === '' ? 0 : numeroDe(dado?.iva);
  if (!IVAS_VALIDOS.includes(iva)) throw fallo(`El IVA tiene que ser ${IVAS_VALIDOS.join(', ')} %`, 400);
  return { producto_id, iva };
}

const palabras = (lista: string): RegExp => new RegExp(`\\b(?:${lista})\\b`);

const ALCOHOL = palabras(
  'cervezas?|canas?|tercios?|vinos?|tinto|ron|whiske?y|ginebra|gin|vodka|licor|licores|sangria|cava|champan|' +
    'brandy|conac|anis|mojito|cubata|combinado|vermut|sidra|tequila|pacharan|orujo|aguardiente|cuba libre|' +
    'jagermeister|baileys|martini|campari|aperol|cocktail|coctel',
);
const SIN_ALCOHOL = palabras('sin alcohol|0[,.]0');
const FAMILIA_DE_ALCOHOL = palabras('licor|licores|vinos?|cervezas?|copas?|combinados?|alcohol');
const REFRESCO = palabras('refresco|agua|zumo|cafe');
const CARGO = palabras('bolsa|domicilio|envio|servicio');

export function sugerirIva(
  nombreProducto: string,
  nombreFamilia: string,
  { ivaBolsa, ivaEnvio }: Pick<AjustesFactura, 'ivaBolsa' | 'ivaEnvio'>,
): number {
  const [producto, familia] = [clave(nombreProducto), clave(nombreFamilia)];
  if (familia.includes('coste') || CARGO.test(producto))
    return producto.includes('bolsa') ? ivaBolsa : ivaEnvio;
  return esAlcoholica(producto, familia) ? 21 : 10;
}

/** Both names come as name keys. */
const esAlcoholica = (producto: string, familia: string): boolean =>
  !SIN_ALCOHOL.test(producto) &&
  (ALCOHOL.test(producto) || (FAMILIA_DE_ALCOHOL.test(familia) && !REFRESCO.test(producto)));
