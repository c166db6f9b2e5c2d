// Options that a voice agent names by their text, in a list or inside a note.
import { clavesDeOpcion } from '../../../comun/nombres.ts';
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
 * asked and still has room, so «Pollo» said twice fills both halves of a pizza. Digits are an option's id, but
 * for the parts of a note, which are only words.
 */
export function idsDeSelecciones(
  grupos: GrupoDeProducto[],
  selecciones: readonly unknown[],
  { deNota = false }: { deNota?: boolean } = {},
): number[] {
  const decididas = new Set<number>();
  const puestas = new Map<GrupoDeProducto, number>();
  const ids: number[] = [];
  const enEspera = new Map<number, Candidata[]>();
  const candidatasPara = buscadorDeOpciones(grupos);

  for (const [i, valor] of selecciones.entries()) {
    if (!deNota && (typeof valor === 'number' || /^\s*\d+\s*$/.test(String(valor)))) {
      ids[i] = Number(valor);
      decididas.add(Number(valor));
      continue;
    }
    const candidatas = candidatasPara(valor);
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

/**
 * Gives the options that a text may mean, the nearest wording first. Each step offers only its nearest: «Ración»
 * is no «1/2 ración» where both are.
 */
function buscadorDeOpciones(grupos: GrupoDeProducto[]): (dicho: unknown) => Candidata[] {
  const pasos = grupos.map((grupo) =>
    grupo.opciones.map((opcion) => ({ grupo, opcion, claves: clavesDeOpcion(opcion.texto) })),
  );
  return (dicho) => {
    const dichas = clavesDeOpcion(dicho);
    const lejaniaDe = ({ claves }: { claves: string[] }) =>
      claves.findIndex((clave, i) => clave && clave === dichas[i]);
    const porLejania = pasos.map((paso) => Map.groupBy(paso, lejaniaDe));
    return dichas.flatMap((_, lejania) =>
      porLejania.flatMap((paso) => {
        const opciones = paso.get(lejania) ?? [];
        if (opciones.length) paso.clear();
        return opciones;
      }),
    );
  };
}

/** Splits the note that a voice agent wrote into options of the product, by id, and everything else. */
export function separarOpcionesDeNotas(
  db: Base,
  productoId: number,
  notas: unknown,
): { selecciones: number[]; resto: string[] } {
  const grupos = listarGrupos(db, productoId);
  const candidatasPara = buscadorDeOpciones(grupos);
  const opciones: string[] = [];
  const resto: string[] = [];
  for (const parte of partesDeNota(notas)) {
    const { cabeza, cola } = partirPorSin(parte);
    // Looking back keeps a long run of brackets from being read once for each of them.
    const opcion = cabeza.replace(/^\(+|(?<!\))\)+$/g, '').trim();
    if (candidatasPara(opcion).length) {
      opciones.push(opcion);
      if (cola) resto.push(cola);
    } else resto.push(parte);
  }
  return { selecciones: idsDeSelecciones(grupos, opciones, { deNota: true }), resto };
}

/** «mitad Pollo (sin cebolla)» → «mitad Pollo» and «sin cebolla». */
function partirPorSin(parte: string): { cabeza: string; cola: string } {
  const lugar = parte.search(/(?<![\p{L}\p{N}_])sin\s/iu);
  const cabeza = lugar < 0 ? '' : parte.slice(0, lugar).trimEnd().replace(/\($/, '').trim();
  if (!cabeza) return { cabeza: parte, cola: '' };
  return {
    cabeza,
    cola: parte.slice(lugar).trimEnd().replace(/\)$/, '').trim(),
  };
}
