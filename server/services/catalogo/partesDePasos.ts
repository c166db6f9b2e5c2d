// Which parts of a line's note were chosen in a step. Kitchen tickets write those of an extras step with «+».
import { esPasoDeExtras } from '../../../comun/extras.ts';
import { clave } from '../../../comun/nombres.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { leerDetalleGuardado } from './detalleGuardado.ts';
import { idGrupo } from './idsEstables.ts';

interface LineaConNota {
  producto_id: number | null;
  notas: string | null;
  detalle_json?: string | null;
}

interface OpcionesDeProducto {
  /** Whether each step, by its id as the detail names it, holds extras. */
  pasos: Map<string, boolean>;
  /** By name key of the option: whether it exists only in extras steps. */
  soloExtra: Map<string, boolean>;
}

/** 0-based indices of parts of one note, rising. */
interface PartesDePasos {
  partes_extra: number[];
  partes_elegidas: number[];
}

const SIN_OPCIONES: OpcionesDeProducto = { pasos: new Map(), soloExtra: new Map() };

/** Reads the steps of all those products at once, for the function that it makes to tell the parts of each line. */
export function crearPartesDePasos(
  db: Base,
  productoIds: readonly number[],
): (linea: LineaConNota) => PartesDePasos {
  const productos = leerOpciones(db, productoIds);
  return (linea) => leerPartes(linea, productos.get(linea.producto_id ?? 0) ?? SIN_OPCIONES);
}

function leerOpciones(db: Base, productoIds: readonly number[]): Map<number, OpcionesDeProducto> {
  const grupos = db.sql.all<{ id: number; producto_id: number; uid: number; nombre: string }>`
    SELECT id, producto_id, uid, nombre FROM producto_grupos
    WHERE producto_id IN (SELECT value FROM json_each(${lista(productoIds)}))`;
  const conExtras = new Set(grupos.filter((g) => esPasoDeExtras(g.nombre)).map((g) => g.producto_id));
  const pasos = new Map(grupos.filter((g) => conExtras.has(g.producto_id)).map((g) => [g.id, g]));
  const productos = new Map<number, OpcionesDeProducto>();
  for (const { producto_id, uid, nombre } of pasos.values()) {
    const producto = productos.get(producto_id) ?? { pasos: new Map(), soloExtra: new Map() };
    productos.set(producto_id, producto);
    producto.pasos.set(idGrupo(uid), esPasoDeExtras(nombre));
  }
  const opciones = db.sql.all<{ grupo_id: number; texto: string }>`
    SELECT grupo_id, texto FROM producto_grupo_opciones
    WHERE grupo_id IN (SELECT value FROM json_each(${lista([...pasos.keys()])}))`;
  for (const { grupo_id, texto } of opciones) {
    const paso = pasos.get(grupo_id);
    const soloExtra = paso && productos.get(paso.producto_id)?.soloExtra;
    soloExtra?.set(clave(texto), esPasoDeExtras(paso?.nombre) && soloExtra.get(clave(texto)) !== false);
  }
  return productos;
}

function leerPartes(linea: LineaConNota, { pasos, soloExtra }: OpcionesDeProducto): PartesDePasos {
  const partes: PartesDePasos = { partes_extra: [], partes_elegidas: [] };
  const detalle = leerDetalleGuardado(linea.detalle_json)?.opciones;
  const elegidas = Array.isArray(detalle) ? detalle : [];
  let cursor = 0;
  for (const [i, parte] of partesDeNota(linea.notas).entries()) {
    const buscada = clave(parte.replace(/\s+x\d+$/i, ''));
    const lugar = elegidas.findIndex((opcion, j) => j >= cursor && clave(opcion?.texto) === buscada);
    const elegida = elegidas[lugar];
    if (elegida) {
      // The detail has one entry per unit, the note one part for all of them.
      cursor = lugar + 1;
      while (elegidas[cursor]?.opcion_id === elegida.opcion_id && cursor < elegidas.length) cursor++;
    }
    const esExtra = (elegida && pasos.get(elegida.grupo_id)) ?? soloExtra.get(buscada) ?? false;
    if (esExtra) partes.partes_extra.push(i);
    else if (elegida) partes.partes_elegidas.push(i);
  }
  return partes;
}
