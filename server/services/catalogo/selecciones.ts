// The options chosen in a product's steps: which they are, whether they may go together and what they add.
import { pasosActivos } from '../../../comun/pasos.ts';
import type { GrupoDeProducto, OpcionDeGrupo } from '../../../comun/tipos/producto.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import type { OpcionElegida } from './detalleLinea.ts';
import { listarGrupos } from './gruposService.ts';
import { idsDeSelecciones } from './notaDeVoz.ts';

interface Eleccion {
  /** Menu order, each option once, with its count from two on. */
  textos: string[];
  /** Cents, over every unit chosen. */
  suplemento: number;
  /** One entry per unit chosen. */
  elegidas: OpcionElegida[];
}

/**
 * Both tails open with the full stop that the refusals leave off, and are added only with
 * `avisoVoz`.
 */
const PREGUNTA =
  '. Pregúntaselo al cliente y vuelve a mandar el pedido con esas opciones elegidas (selecciones).';
const OFRECE_OTRA =
  '. Díselo al cliente en una frase y pregunta si prefiere otra opción (no repitas lo mismo).';

/**
 * Loads the product's steps, turns the raw choices into ids, counts them, checks the counts
 * against the steps and only then builds the result. Any refusal throws, so a caller never gets a
 * partial choice.
 */
export function resolverSelecciones(
  db: Base,
  productoId: number,
  selecciones: unknown,
  { exigirObligatorios = true, avisoVoz = false }: { exigirObligatorios?: boolean; avisoVoz?: boolean } = {},
): Eleccion {
  const grupos = listarGrupos(db, productoId);
  // Anything but an array counts as nothing chosen, which obligatory steps still refuse later.
  const lista: unknown[] = Array.isArray(selecciones) ? selecciones : [];
  // `Number` lets "12" match option 12; text that is no number becomes NaN, which `contar` refuses
  // as an unknown option.
  const ids = avisoVoz ? idsDeSelecciones(grupos, lista) : lista.map(Number);
  if (!grupos.length && ids.length) throw fallo('Este producto no tiene opciones para elegir', 400);
  const cuentas = contar(grupos, ids, avisoVoz);
  comprobarPasos(grupos, cuentas, exigirObligatorios, avisoVoz);
  return componer(grupos, cuentas);
}

/** Units of each option. A repeat counts only in a step that allows several choices. */
function contar(grupos: GrupoDeProducto[], ids: number[], avisoVoz: boolean): Map<OpcionDeGrupo, number> {
  // The counts are keyed by these very option objects, so the later steps must walk the same
  // `grupos`: a fresh load would match none.
  const porId = new Map(
    grupos.flatMap((grupo) => grupo.opciones.map((opcion) => [opcion.id, { grupo, opcion }] as const)),
  );
  const cuentas = new Map<OpcionDeGrupo, number>();
  for (const id of ids) {
    const elegida = porId.get(id);
    if (!elegida) throw fallo('Una de las opciones elegidas no es válida para este producto', 400);
    const { grupo, opcion } = elegida;
    if (opcion.agotada) throw fallo(`"${opcion.texto}" está agotado${avisoVoz ? OFRECE_OTRA : ''}`, 409);
    const veces = cuentas.get(opcion) ?? 0;
    // With ids 4, 4 a step of maximum 1 keeps one unit, while a step of maximum 3 counts two.
    if (veces === 0 || grupo.max_selecciones > 1) cuentas.set(opcion, veces + 1);
  }
  return cuentas;
}

function comprobarPasos(
  grupos: GrupoDeProducto[],
  cuentas: Map<OpcionDeGrupo, number>,
  exigirObligatorios: boolean,
  avisoVoz: boolean,
): void {
  const elegidasEn = (grupo: GrupoDeProducto) => grupo.opciones.filter((opcion) => cuentas.has(opcion));
  // The texts chosen in each step decide which steps apply; the answer is read by the step's
  // position in `grupos`.
  const activos = pasosActivos(grupos, (grupo) => elegidasEn(grupo).map(({ texto }) => texto), true);
  const faltan: string[] = [];
  for (const [i, grupo] of grupos.entries()) {
    const { nombre, solo_si, max_selecciones: maximo } = grupo;
    const unidades = elegidasEn(grupo).reduce((suma, opcion) => suma + (cuentas.get(opcion) ?? 0), 0);
    if (unidades && !activos[i])
      throw fallo(`«${nombre}» solo sale si en «${solo_si?.grupo}» se elige «${solo_si?.opcion}»`, 400);
    // Units count, not distinct options: with a maximum of 3, two options taken twice each make 4
    // and are refused.
    if (unidades > maximo) {
      const limite = maximo === 1 ? 'puede elegir una opción' : `pueden elegir ${maximo} opciones`;
      throw fallo(`En "${nombre}" solo se ${limite}`, 400);
    }
    // Names are gathered so that one refusal lists every missing step; a step that does not apply
    // is never missing.
    if (exigirObligatorios && grupo.obligatorio && activos[i] && !unidades) faltan.push(nombre);
  }
  if (faltan.length) throw fallo(`Falta elegir: ${faltan.join(', ')}${avisoVoz ? PREGUNTA : ''}`, 400);
}

/**
 * Walks the menu, so the order of the ids sent does not matter. An option of 150 cents taken twice
 * gives one text ending in "x2", 300 cents and two entries in `elegidas`.
 */
function componer(grupos: GrupoDeProducto[], cuentas: Map<OpcionDeGrupo, number>): Eleccion {
  const eleccion: Eleccion = { textos: [], suplemento: 0, elegidas: [] };
  for (const grupo of grupos) {
    for (const opcion of grupo.opciones) {
      const veces = cuentas.get(opcion);
      if (!veces) continue;
      const { uid, texto, suplemento, producto_id } = opcion;
      eleccion.textos.push(veces > 1 ? `${texto} x${veces}` : texto);
      eleccion.suplemento += suplemento * veces;
      const unidad = { grupo_uid: grupo.uid, opcion_uid: uid, texto, suplemento, producto_id };
      // The entries of a repeated option are one shared object: changing one would change them
      // all.
      for (let n = 0; n < veces; n++) eleccion.elegidas.push(unidad);
    }
  }
  return eleccion;
}
