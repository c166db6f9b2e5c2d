// What a sale line holds besides its product, in stable ids, for programs that must not parse its note.
import { claveBase, leerParteExtra } from '../../../comun/extras.ts';
import { clave } from '../../../comun/nombres.ts';
import { esParteSin, partesDeNota } from '../../../comun/notas.ts';
import type {
  DetalleGuardado,
  DetalleLinea,
  ExtraDeDetalle,
  OpcionDeDetalle,
} from '../../../comun/tipos/detalle.ts';
import type { ParteExtra } from '../../../comun/tipos/extras.ts';
import type { Base } from '../../db/sqlite.ts';
import { leerDetalleGuardado } from './detalleGuardado.ts';
import { idGrupo, idIngrediente, idOpcion, idProducto, ingredienteIds } from './idsEstables.ts';
import { listarIngredientes } from './ingredientesService.ts';

/** One unit chosen in a step; cents. */
export interface OpcionElegida {
  grupo_uid: number;
  opcion_uid: number;
  texto: string;
  suplemento: number;
  producto_id: number | null;
}

const MAX_ENTRADAS = 60;

const euros = (centimos: number): number => Math.round(Number(centimos) || 0) / 100;

/** Name key of each ingredient of the product → its id; ingredients never seen before get theirs here. */
const ingredientesDelProducto = (db: Base, productoId: number): Map<string, number> =>
  ingredienteIds(db, listarIngredientes(db, productoId));

/** The detail to store with a line just priced, or null when it holds nothing but its product. */
export function construirDetalle(
  db: Base,
  producto: { id: number },
  { elegidas, partesExtras }: { elegidas: readonly OpcionElegida[]; partesExtras: readonly ParteExtra[] },
): DetalleGuardado | null {
  const reconocidas = partesExtras.filter((parte) => parte.reconocido && !parte.modificacion);
  const ingredientes = reconocidas.length ? ingredientesDelProducto(db, producto.id) : new Map();
  return detalleCon(
    elegidas.map(opcionDeDetalle),
    reconocidas.map(({ texto, suplemento, veces }) => extraDeDetalle(ingredientes, texto, suplemento, veces)),
  );
}

function detalleCon(opciones: OpcionDeDetalle[], extras: ExtraDeDetalle[]): DetalleGuardado | null {
  if (!opciones.length && !extras.length) return null;
  return {
    ...(opciones.length ? { opciones: opciones.slice(0, MAX_ENTRADAS) } : {}),
    ...(extras.length ? { extras: extras.slice(0, MAX_ENTRADAS) } : {}),
  };
}

const opcionDeDetalle = (opcion: OpcionElegida): OpcionDeDetalle => ({
  grupo_id: idGrupo(opcion.grupo_uid),
  opcion_id: idOpcion(opcion.opcion_uid),
  texto: opcion.texto,
  suplemento: euros(opcion.suplemento),
  ...(opcion.producto_id ? { producto_id: idProducto(opcion.producto_id) } : {}),
});

function extraDeDetalle(
  ingredientes: Map<string, number>,
  texto: string,
  centimos: number,
  cantidad: number,
): ExtraDeDetalle {
  const ingrediente = ingredientes.get(clave(texto)) ?? ingredientes.get(claveBase(texto));
  return {
    texto,
    precio: euros(centimos),
    cantidad,
    ...(ingrediente ? { ingrediente_id: idIngrediente(ingrediente) } : {}),
  };
}

/** Everything a stored line holds. Lines without a detail are read from their note as well as it allows. */
export function detalleDeLinea(
  db: Base,
  linea: { detalle_json?: unknown; producto_id: number; notas: string | null },
): DetalleLinea {
  const guardado =
    leerDetalleGuardado(linea.detalle_json) ?? reconstruirDetalle(db, linea.producto_id, linea.notas) ?? {};
  const sin = sinDeNota(db, linea.producto_id, linea.notas);
  const llena = (valor: unknown): boolean => Array.isArray(valor) && valor.length > 0;
  return {
    ...(llena(guardado.opciones) ? { opciones: guardado.opciones } : {}),
    ...(sin.length ? { sin } : {}),
    ...(llena(guardado.extras) ? { extras: guardado.extras } : {}),
  };
}

/** Ids of the product's ingredients that the note removes. */
function sinDeNota(db: Base, productoId: number, notas: string | null): string[] {
  const sines = partesDeNota(notas).filter(esParteSin);
  if (!sines.length) return [];
  const ingredientes = ingredientesDelProducto(db, productoId);
  const ids = sines.map((parte) => ingredientes.get(clave(parte).replace(/^sin /, '')));
  return [...new Set(ids)].filter((id) => id !== undefined).map(idIngrediente);
}

/** Approximate: today's steps, and one entry per part of the note instead of one per unit. */
function reconstruirDetalle(db: Base, productoId: number, notas: string | null): DetalleGuardado | null {
  const partes = partesDeNota(notas).filter((parte) => !esParteSin(parte));
  if (!partes.length) return null;
  const opciones = db.sql.all<OpcionElegida>`
    SELECT g.uid AS grupo_uid, o.uid AS opcion_uid, o.texto, o.suplemento, o.producto_id
    FROM producto_grupo_opciones o JOIN producto_grupos g ON g.id = o.grupo_id
    WHERE g.producto_id = ${productoId} ORDER BY g.orden, g.id, o.orden, o.id`;
  const ingredientes = ingredientesDelProducto(db, productoId);
  const elegidas: OpcionDeDetalle[] = [];
  const extras: ExtraDeDetalle[] = [];
  for (const parte of partes) {
    const extra = leerParteExtra(parte);
    const opcion = extra ? undefined : opciones.find(({ texto }) => clave(texto) === clave(parte));
    if (extra) extras.push(extraDeDetalle(ingredientes, extra.nombre, extra.unidad, extra.veces));
    else if (opcion) elegidas.push(opcionDeDetalle(opcion));
  }
  return detalleCon(elegidas, extras);
}
