// The steps that a product asks when it is added to an order, with their options.
import { clave } from '../../../comun/nombres.ts';
import type { GrupoDeProducto, OpcionDeGrupo } from '../../../comun/tipos/producto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { type ArticuloDeOpcion, articulosDeOpciones } from '../stock/stockService.ts';
import { type GrupoNormalizado, normalizarGrupos } from './normalizarGrupos.ts';

export const listarGrupos = (db: Base, productoId: number): GrupoDeProducto[] =>
  gruposDeProductos(db, [productoId]).get(productoId) ?? [];

interface FilaGrupo {
  id: number;
  producto_id: number;
  nombre: string;
  obligatorio: number;
  max_selecciones: number;
  solo_si_grupo: string | null;
  solo_si_opcion: string | null;
  uid: number;
}

interface FilaOpcion {
  id: number;
  grupo_id: number;
  uid: number;
  texto: string;
  suplemento: number;
  producto_id: number | null;
  articulo: string | null;
  disponible: number | null;
}

/** The same few queries for any list; a product without steps is not in the map. */
export function gruposDeProductos(db: Base, ids: readonly number[]): Map<number, GrupoDeProducto[]> {
  const filas = db.sql.all<FilaGrupo>`SELECT id, producto_id, nombre, obligatorio, max_selecciones,
      solo_si_grupo, solo_si_opcion, uid
    FROM producto_grupos WHERE producto_id IN (SELECT value FROM json_each(${lista(ids)}))
    ORDER BY producto_id, orden, id`;
  if (!filas.length) return new Map();
  const opciones = db.sql
    .all<FilaOpcion>`SELECT o.id, o.grupo_id, o.uid, o.texto, o.suplemento, o.producto_id,
      o.articulo, p.disponible
    FROM producto_grupo_opciones o LEFT JOIN productos p ON p.id = o.producto_id
    WHERE o.grupo_id IN (SELECT value FROM json_each(${lista(filas.map((fila) => fila.id))}))
    ORDER BY o.grupo_id, o.orden, o.id`;
  const articulos = articulosDeOpciones(db, opciones);
  const leidas = opciones.map((fila, i) => ({
    grupo: fila.grupo_id,
    opcion: leerOpcion(fila, articulos[i] as ArticuloDeOpcion),
  }));
  const porGrupo = Map.groupBy(leidas, ({ grupo }) => grupo);
  const porProducto = Map.groupBy(filas, (fila) => fila.producto_id);
  return new Map(
    [...porProducto].map(([id, suyos]) => [
      id,
      suyos.map((fila) => ({
        id: fila.id,
        uid: fila.uid,
        nombre: fila.nombre,
        obligatorio: fila.obligatorio === 1,
        max_selecciones: fila.max_selecciones,
        solo_si:
          fila.solo_si_grupo && fila.solo_si_opcion
            ? { grupo: fila.solo_si_grupo, opcion: fila.solo_si_opcion }
            : null,
        opciones: (porGrupo.get(fila.id) ?? []).map(({ opcion }) => opcion),
      })),
    ]),
  );
}

function leerOpcion(fila: FilaOpcion, articulo: ArticuloDeOpcion): OpcionDeGrupo {
  return {
    id: fila.id,
    uid: fila.uid,
    texto: fila.texto,
    suplemento: fila.suplemento,
    producto_id: fila.producto_id,
    agotada: fila.disponible === 0 || articulo.agotado,
    articulo: articulo.explicito,
    articulo_sugerido: articulo.sugerido,
  };
}

interface OpcionAnterior {
  uid: number;
  texto: string;
  articulo: string | null;
}

interface GrupoAnterior {
  uid: number;
  texto: string;
  opciones: OpcionAnterior[];
}

/**
 * Replaces all the steps of a product. Row ids change; a step or option that comes with its uid, or keeps
 * its name, keeps its uid, and an option that says nothing about its stock article keeps that too. What goes
 * in without uid gets the next one from the base.
 */
export function guardarGrupos(db: Base, productoId: number, grupos: unknown): void {
  const nuevos = normalizarGrupos(grupos);
  transaccion(db, () => {
    const anteriores = leerAnteriores(db, productoId);
    const enlazables = productosEnlazables(db, productoId, nuevos);
    db.sql.run`DELETE FROM producto_grupos WHERE producto_id = ${productoId}`;
    nuevos.forEach((grupo, orden) => {
      const anterior = tomarAnterior(anteriores, grupo.uid, grupo.nombre);
      const { lastInsertRowid } = db.sql.run`INSERT INTO producto_grupos
        (producto_id, uid, nombre, obligatorio, max_selecciones, orden, solo_si_grupo, solo_si_opcion)
        VALUES (${productoId}, ${anterior?.uid ?? null}, ${grupo.nombre}, ${grupo.obligatorio}, ${grupo.max_selecciones},
          ${orden}, ${grupo.solo_si?.grupo ?? null}, ${grupo.solo_si?.opcion ?? null})`;
      const opcionesAnteriores = anterior?.opciones ?? [];
      grupo.opciones.forEach((opcion, posicion) => {
        const previa = tomarAnterior(opcionesAnteriores, opcion.uid, opcion.texto);
        const enlazado = enlazables.has(opcion.producto_id ?? 0) ? opcion.producto_id : null;
        const articulo = opcion.articulo === undefined ? (previa?.articulo ?? null) : opcion.articulo;
        db.sql.run`INSERT INTO producto_grupo_opciones
          (grupo_id, uid, texto, suplemento, orden, producto_id, articulo)
          VALUES (${lastInsertRowid}, ${previa?.uid ?? null}, ${opcion.texto},
            ${opcion.suplemento}, ${posicion}, ${enlazado}, ${articulo})`;
      });
    });
  });
}

function leerAnteriores(db: Base, productoId: number): GrupoAnterior[] {
  const grupos = db.sql.all<{ id: number; uid: number; texto: string }>`SELECT id, uid, nombre AS texto
    FROM producto_grupos WHERE producto_id = ${productoId} ORDER BY orden, id`;
  const opciones = db.sql.all<
    OpcionAnterior & { grupo_id: number }
  >`SELECT o.grupo_id, o.uid, o.texto, o.articulo
    FROM producto_grupo_opciones o JOIN producto_grupos g ON g.id = o.grupo_id
    WHERE g.producto_id = ${productoId} ORDER BY o.orden, o.id`;
  const porGrupo = Map.groupBy(opciones, (opcion) => opcion.grupo_id);
  return grupos.map(({ id, uid, texto }) => ({ uid, texto, opciones: porGrupo.get(id) ?? [] }));
}

/** By uid, else by name; what is taken leaves the list, so that no two new ones share a uid. */
function tomarAnterior<A extends { uid: number; texto: string }>(
  anteriores: A[],
  uid: number | null,
  texto: string,
): A | undefined {
  const porUid = uid === null ? -1 : anteriores.findIndex((anterior) => anterior.uid === uid);
  const i = porUid >= 0 ? porUid : anteriores.findIndex((anterior) => clave(anterior.texto) === clave(texto));
  return i >= 0 ? anteriores.splice(i, 1)[0] : undefined;
}

function productosEnlazables(db: Base, productoId: number, grupos: GrupoNormalizado[]): Set<number> {
  const pedidos = grupos.flatMap(({ opciones }) => opciones.map((opcion) => opcion.producto_id));
  const filas = db.sql.all<{ id: number }>`SELECT id FROM productos WHERE id <> ${productoId}
    AND id IN (SELECT value FROM json_each(${lista(pedidos.filter((id) => id !== null))}))`;
  return new Set(filas.map((fila) => fila.id));
}
