// Which stock article a step option consumes: the one chosen by hand, else the one that its name gives.
import { claveDeOpcion } from '../../../comun/extras.ts';
import { NINGUNO } from '../../../comun/tipos/stock.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { type LetraDeArticulo, partirRef } from './articulos.ts';

export interface OpcionConEnlace {
  texto: string;
  /** As stored: a reference, `ninguno` or null. */
  articulo: string | null;
}

export interface ArticuloDeOpcion {
  /** Reference chosen by the owner, `ninguno` or null. */
  explicito: string | null;
  /** Reference that the name alone gives. */
  sugerido: string | null;
  /** What the option consumes. */
  efectivo: string | null;
  /** Whether what it consumes is sold out. */
  agotado: boolean;
}

/** One answer per option, in their order, with the same three queries whatever their number. */
export function articulosDeOpciones(db: Base, opciones: readonly OpcionConEnlace[]): ArticuloDeOpcion[] {
  const conArticulo = opciones.filter(({ articulo }) => articulo !== NINGUNO);
  const sugeridos = sugeridosPorNombre(
    db,
    conArticulo.map(({ texto }) => texto),
  );
  const elegidos = new Map(conArticulo.map(({ articulo }) => [articulo, refCanonica(articulo)]));
  const agotados = agotadosPorRef(db, [...elegidos.values(), ...sugeridos.values()]);
  return opciones.map(({ texto, articulo }) => {
    if (articulo === NINGUNO) return { explicito: NINGUNO, sugerido: null, efectivo: null, agotado: false };
    const elegido = elegidos.get(articulo) ?? '';
    const explicito = agotados.has(elegido) ? elegido : null;
    const sugerido = sugeridos.get(texto) ?? null;
    const efectivo = explicito ?? sugerido;
    return { explicito, sugerido, efectivo, agotado: agotados.get(efectivo ?? '') ?? false };
  });
}

function refCanonica(ref: string | null): string | null {
  const partes = partirRef(ref);
  return partes && `${partes.tipo}${partes.id}`;
}

/** Existing articles → whether they are sold out. */
function agotadosPorRef(db: Base, refs: readonly (string | null)[]): Map<string, boolean> {
  const ids = (letra: LetraDeArticulo): string =>
    lista(refs.filter((ref) => ref?.startsWith(letra)).map((ref) => Number(ref?.slice(1))));
  const filas = db.sql.all<{ ref: string; agotado: number }>`
    SELECT 'i' || id AS ref, agotado FROM ingredientes WHERE id IN (SELECT value FROM json_each(${ids('i')}))
    UNION ALL
    SELECT 's' || id, agotado FROM insumos WHERE id IN (SELECT value FROM json_each(${ids('s')}))
    UNION ALL
    SELECT 'p' || id, disponible = 0 FROM productos
    WHERE eliminado = 0 AND id IN (SELECT value FROM json_each(${ids('p')}))`;
  return new Map(filas.map(({ ref, agotado }) => [ref, agotado === 1]));
}

/** A product sold as it comes shares its stock with the option of the same name; else an ingredient does. */
function sugeridosPorNombre(db: Base, textos: readonly string[]): Map<string, string> {
  const claves = new Map([...new Set(textos)].map((texto) => [texto, claveDeOpcion(texto)]));
  for (const [texto, nombre] of claves) if (!nombre) claves.delete(texto);
  const productos = db.sql.all<{ texto: string; id: number | null }>`SELECT t.value AS texto,
      (SELECT p.id FROM productos p WHERE lower(trim(p.nombre)) = lower(trim(t.value))
        AND p.eliminado = 0 AND p.precio_libre = 0 AND p.descuenta_de IS NULL
        AND NOT EXISTS (SELECT 1 FROM producto_ingredientes i WHERE i.producto_id = p.id)
        AND NOT EXISTS (SELECT 1 FROM producto_grupos g JOIN producto_grupo_opciones o ON o.grupo_id = g.id
          WHERE g.producto_id = p.id AND o.articulo IS NOT ${NINGUNO})
        ORDER BY p.id LIMIT 1) AS id
    FROM json_each(${lista([...claves.keys()])}) t`;
  const ingredientes = new Map(
    db.sql.all<{ clave: string; id: number }>`SELECT clave, id FROM ingredientes
      WHERE clave IN (SELECT value FROM json_each(${lista([...claves.values()])}))`.map((fila) => [
      fila.clave,
      fila.id,
    ]),
  );
  const sugeridos = new Map<string, string>();
  for (const { texto, id } of productos) {
    const ingrediente = ingredientes.get(claves.get(texto) ?? '');
    if (id !== null) sugeridos.set(texto, `p${id}`);
    else if (ingrediente !== undefined) sugeridos.set(texto, `i${ingrediente}`);
  }
  return sugeridos;
}
