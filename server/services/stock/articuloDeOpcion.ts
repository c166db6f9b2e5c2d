// Which stock article a step option consumes: the one chosen by hand, else the one that its name gives.
import { claveBase } from '../../../comun/extras.ts';
import { clave } from '../../../comun/nombres.ts';
import type { Base } from '../../db/sqlite.ts';
import { partirRef } from './articulos.ts';

/** Link of an option that consumes nothing: a size, how the meat is done. */
export const NINGUNO = 'ninguno';

export interface ArticuloDeOpcion {
  /** Reference chosen by the owner, `ninguno` or null. */
  explicito: string | null;
  /** Reference that the name alone gives. */
  sugerido: string | null;
  /** What the option consumes. */
  efectivo: string | null;
}

export interface BuscadorDeArticulos {
  deOpcion(texto: string, articulo: string | null): ArticuloDeOpcion;
  agotado(ref: string | null): boolean;
}

/** «+ queso», «Doble queso» and «Extra de queso» all consume cheese. */
export const claveDeOpcion = (texto: unknown): string =>
  claveBase(
    clave(texto)
      .replace(/^\+ ?/, '')
      .replace(/^(?:doble|triple) /, ''),
  );

export const articuloDeOpcion = (db: Base, texto: string, articulo: string | null): ArticuloDeOpcion =>
  crearBuscadorDeArticulos(db).deOpcion(texto, articulo);

/** For many options: remembers what it has looked up, so keep it only while nothing is written. */
export function crearBuscadorDeArticulos(db: Base): BuscadorDeArticulos {
  const estado = recordar((ref: string) => estadoDe(db, ref));
  const sugerencia = recordar((texto: string) => sugeridoPorNombre(db, texto));
  return {
    deOpcion(texto, articulo) {
      if (articulo === NINGUNO) return { explicito: NINGUNO, sugerido: null, efectivo: null };
      const partes = articulo ? partirRef(articulo) : null;
      const ref = partes && `${partes.tipo}${partes.id}`;
      const explicito = ref && estado(ref) !== undefined ? ref : null;
      const sugerido = sugerencia(texto);
      return { explicito, sugerido, efectivo: explicito ?? sugerido };
    },
    agotado: (ref) => Boolean(ref && estado(ref)),
  };
}

function recordar<V>(buscar: (texto: string) => V): (texto: string) => V {
  const vistos = new Map<string, V>();
  return (texto) => {
    if (!vistos.has(texto)) vistos.set(texto, buscar(texto));
    return vistos.get(texto) as V;
  };
}

/** Whether the article is sold out; undefined when there is none. */
function estadoDe(db: Base, ref: string): boolean | undefined {
  const { tipo, id } = partirRef(ref) ?? { tipo: 'p', id: 0 };
  const fila =
    tipo === 'i'
      ? db.sql.get<{ agotado: number }>`SELECT agotado FROM ingredientes WHERE id = ${id}`
      : tipo === 's'
        ? db.sql.get<{ agotado: number }>`SELECT agotado FROM insumos WHERE id = ${id}`
        : db.sql.get<{ agotado: number }>`
          SELECT disponible = 0 AS agotado FROM productos WHERE id = ${id} AND eliminado = 0`;
  return fila && fila.agotado === 1;
}

/** A product sold as it comes shares its stock with the option of the same name; else an ingredient does. */
function sugeridoPorNombre(db: Base, texto: string): string | null {
  const buscada = claveDeOpcion(texto);
  if (!buscada) return null;
  const producto = db.sql.get<{ id: number }>`SELECT p.id FROM productos p
    WHERE lower(trim(p.nombre)) = lower(trim(${texto}))
      AND p.eliminado = 0 AND p.precio_libre = 0 AND p.descuenta_de IS NULL
      AND NOT EXISTS (SELECT 1 FROM producto_ingredientes i WHERE i.producto_id = p.id)
      AND NOT EXISTS (SELECT 1 FROM producto_grupos g JOIN producto_grupo_opciones o ON o.grupo_id = g.id
        WHERE g.producto_id = p.id AND o.articulo IS NOT ${NINGUNO})
    ORDER BY p.id LIMIT 1`;
  if (producto) return `p${producto.id}`;
  const ingrediente = db.sql.get<{ id: number }>`SELECT id FROM ingredientes WHERE clave = ${buscada}`;
  return ingrediente ? `i${ingrediente.id}` : null;
}
