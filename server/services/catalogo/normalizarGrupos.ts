// What the steps of a product must look like before anything of them is written.
import { MAX_SUPLEMENTO_CENTIMOS } from '../../../comun/extras.ts';
import { clave } from '../../../comun/nombres.ts';
import { numeroDe } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { textoSuelto } from '../../utils/json.ts';

interface OpcionNormalizada {
  uid: number | null;
  texto: string;
  suplemento: number;
  producto_id: number | null;
  /** Absent: the option keeps the stock article that it had. */
  articulo?: string | null;
}

/**
 * The condition points to its step and option by name, not by uid, so renaming either one means
 * that the condition must follow.
 */
export interface GrupoNormalizado {
  uid: number | null;
  nombre: string;
  obligatorio: 0 | 1;
  max_selecciones: number;
  solo_si: { grupo: string; opcion: string } | null;
  opciones: OpcionNormalizada[];
}

type Campos = Record<string, unknown>;

/** Drops options without text and steps without options; refuses a step without name or a broken condition. */
export function normalizarGrupos(valor: unknown): GrupoNormalizado[] {
  if (!Array.isArray(valor)) throw fallo('grupos: debe ser una lista', 400);
  const grupos: GrupoNormalizado[] = [];
  for (const dado of valor as unknown[]) {
    const { uid, nombre, obligatorio, max_selecciones, solo_si, opciones } = camposDe(dado);
    // Options come before the name check, so { nombre: 'Nada' } is dropped quietly, and so is a
    // nameless step without options; a nameless step with a valid option is refused.
    const validas = (Array.isArray(opciones) ? opciones : []).map(normalizarOpcion).filter((o) => o.texto);
    if (!validas.length) continue;
    const titulo = textoDe(nombre);
    if (!titulo) throw fallo('Cada grupo de opciones necesita un nombre (p.ej. "Bebida")', 400);
    // Text that is no number, and 0, both become 1. The result is then held between 1 and the
    // number of options kept: 9 with a single valid option gives 1.
    const maximo = Number.parseInt(String(max_selecciones), 10) || 1;
    // Anything but false or 0 makes the step mandatory, a missing value included. The condition is
    // resolved before push adds the step, so `grupos` holds only earlier steps and a step can't
    // depend on itself.
    grupos.push({
      uid: enteroPositivo(uid),
      nombre: titulo,
      obligatorio: obligatorio === false || obligatorio === 0 ? 0 : 1,
      max_selecciones: Math.min(Math.max(maximo, 1), validas.length),
      solo_si: resolverCondicion(titulo, solo_si, grupos),
      opciones: validas,
    });
  }
  return grupos;
}

function normalizarOpcion(dada: unknown): OpcionNormalizada {
  const { uid, suplemento, producto_id, articulo, ...campos } = camposDe(dada);
  const texto = textoDe(campos.texto);
  // Only numbers and strings are converted; otherwise `true` would turn into a supplement of 1.
  // '25.5' rounds to 26, and what is not finite counts as 0.
  const dado = typeof suplemento === 'number' || typeof suplemento === 'string' ? Number(suplemento) : 0;
  const centimos = Number.isFinite(dado) ? Math.round(dado) : 0;
  // The limit holds in both directions, so a discount is possible. An option without text is not
  // checked, since the caller drops it.
  if (texto && Math.abs(centimos) > MAX_SUPLEMENTO_CENTIMOS)
    throw fallo(`El suplemento de «${texto}» no es válido`, 400);
  // `articulo` is left out, not set to null, when it was not given: absence keeps the old link,
  // while null or an unreadable reference clears it.
  return {
    uid: enteroPositivo(uid),
    texto,
    suplemento: centimos,
    producto_id: enteroPositivo(producto_id),
    ...(articulo === undefined ? {} : { articulo: referenciaDe(articulo) }),
  };
}

/** Stored with the names as the earlier step writes them; that step must come before and have the option. */
function resolverCondicion(
  nombre: string,
  solo_si: unknown,
  anteriores: GrupoNormalizado[],
): GrupoNormalizado['solo_si'] {
  // A condition with only one of its two names counts as no condition.
  const { grupo, opcion } = camposDe(solo_si);
  const [pedido, elegida] = [textoDe(grupo), textoDe(opcion)];
  if (!pedido || !elegida) return null;
  // If several earlier steps share the name, the nearest one decides, and only its options are
  // searched. With «Sabor» before it, { grupo: 'sabor', opcion: 'LIMON ' } is stored as 'Sabor'
  // and 'Limón'.
  const anterior = anteriores.findLast((candidato) => clave(candidato.nombre) === clave(pedido));
  const suya = anterior?.opciones.find((candidata) => clave(candidata.texto) === clave(elegida));
  if (anterior && suya) return { grupo: anterior.nombre, opcion: suya.texto };
  throw fallo(
    `El paso «${nombre}» solo sale si en «${pedido}» se elige «${elegida}», pero «${pedido}» tiene que ir antes y tener esa opción`,
    400,
  );
}

/**
 * Lets callers destructure whatever arrives: null, a number or a string yields undefined fields
 * instead of an exception.
 */
const camposDe = (valor: unknown): Campos =>
  typeof valor === 'object' && valor !== null ? (valor as Campos) : {};

const textoDe = (valor: unknown): string => textoSuelto(valor).trim();

/**
 * Zero, negatives, fractions and numbers too big to be exact all give null.
 */
function enteroPositivo(valor: unknown): number | null {
  const numero = numeroDe(valor);
  return Number.isSafeInteger(numero) && numero > 0 ? numero : null;
}

/**
 * Accepts `ninguno`, or one of the letters i, s, p followed by 1 to 12 digits, such as 's12'.
 * Other text becomes null and is not refused.
 */
const referenciaDe = (valor: unknown): string | null => {
  const referencia = textoDe(valor);
  return /^(?:[isp]\d{1,12}|ninguno)$/.test(referencia) ? referencia : null;
};
