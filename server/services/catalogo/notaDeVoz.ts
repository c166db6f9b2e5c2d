// Options that a voice agent names by their text, in a list or inside a note.
import { claveOpcion } from '../../../comun/nombres.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import { pasosActivos } from '../../../comun/pasos.ts';
import type { GrupoDeProducto, OpcionDeGrupo } from '../../../comun/tipos/producto.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { listarGrupos } from './gruposService.ts';

interface Candidata {
  grupo: GrupoDeProducto;
  opcion: OpcionDeGrupo;
}

/**
 * Gives each named option its place among the steps. A text that several steps have goes to one that is
 * asked and still has room, so «Pollo» said twice fills both halves of a pizza.
 */
export function idsDeSelecciones(grupos: GrupoDeProducto[], selecciones: readonly unknown[]): number[] {
  const todas: Candidata[] = grupos.flatMap((grupo) => grupo.opciones.map((opcion) => ({ grupo, opcion })));
  const decididas = new Set<number>();
  const puestas = new Map<GrupoDeProducto, number>();
  const ids: number[] = [];
  const enEspera = new Map<number, Candidata[]>();

  for (const [i, valor] of selecciones.entries()) {
    if (typeof valor === 'number' || /^\s*\d+\s*$/.test(String(valor))) {
      ids[i] = Number(valor);
      decididas.add(Number(valor));
      continue;
    }
    const buscada = claveOpcion(valor);
    const candidatas = buscada ? todas.filter(({ opcion }) => claveOpcion(opcion.texto) === buscada) : [];
    if (!candidatas.length)
      throw fallo(
        `No encuentro la opción «${String(valor).trim()}» entre las de este producto. Díselo al cliente y vuelve a preguntarle qué quiere elegir.`,
        400,
      );
    enEspera.set(i, candidatas);
  }

  const colocar = (i: number, candidatas: Candidata[]): void => {
    const conSitio = candidatas.filter(({ grupo }) => (puestas.get(grupo) ?? 0) < grupo.max_selecciones);
    const elegida = conSitio.find(({ opcion }) => !decididas.has(opcion.id)) ?? conSitio[0] ?? candidatas[0];
    if (!elegida) return;
    puestas.set(elegida.grupo, (puestas.get(elegida.grupo) ?? 0) + 1);
    decididas.add(elegida.opcion.id);
    ids[i] = elegida.opcion.id;
    enEspera.delete(i);
  };
  const pasada = (sirve: (grupo: GrupoDeProducto) => boolean): boolean => {
    const antes = enEspera.size;
    for (const [i, candidatas] of [...enEspera]) {
      const validas = candidatas.filter(({ grupo }) => sirve(grupo));
      if (validas.length) colocar(i, validas);
    }
    return enEspera.size < antes;
  };
  const elegidosEn = ({ opciones }: GrupoDeProducto): string[] =>
    opciones.filter(({ id }) => decididas.has(id)).map(({ texto }) => texto);
  const sePregunta = (grupo: GrupoDeProducto): boolean =>
    pasosActivos(grupos, elegidosEn, true)[grupos.indexOf(grupo)] === true;

  pasada((grupo) => !grupo.solo_si);
  while (pasada(sePregunta));
  // Whatever is left lands in a step that is not asked, and is refused there by name.
  for (const [i, candidatas] of [...enEspera]) colocar(i, candidatas);
  return ids;
}

/** Splits the note that a voice agent wrote into options of the product and everything else. */
export function separarOpcionesDeNotas(
  db: Base,
  productoId: number,
  notas: unknown,
): { opciones: string[]; resto: string[] } {
  const claves = new Set(
    listarGrupos(db, productoId).flatMap((grupo) => grupo.opciones.map(({ texto }) => claveOpcion(texto))),
  );
  claves.delete('');
  const opciones: string[] = [];
  const resto: string[] = [];
  for (const parte of partesDeNota(notas)) {
    const { cabeza, cola } = partirPorSin(parte);
    const opcion = cabeza.replace(/^\(+|\)+$/g, '').trim();
    if (claves.has(claveOpcion(opcion))) {
      opciones.push(opcion);
      if (cola) resto.push(cola);
    } else resto.push(parte);
  }
  return { opciones, resto };
}

/** «mitad Pollo (sin cebolla)» → «mitad Pollo» and «sin cebolla». */
function partirPorSin(parte: string): { cabeza: string; cola: string } {
  const lugar = parte.search(/(?<![\p{L}\p{N}_])sin\s/iu);
  const cabeza =
    lugar < 0
      ? ''
      : parte
          .slice(0, lugar)
          .replace(/\s*\(?\s*$/, '')
          .trim();
  if (!cabeza) return { cabeza: parte, cola: '' };
  return {
    cabeza,
    cola: parte
      .slice(lugar)
      .replace(/\)\s*$/, '')
      .trim(),
  };
}
