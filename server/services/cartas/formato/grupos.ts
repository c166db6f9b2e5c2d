// A product's steps and their options, as a menu file writes them.
import { clave } from '../../../../comun/nombres.ts';
import { aCentimos, type Campo, MAX_ID, MAX_NOMBRE, MAX_TEXTO_OPCION, noDado } from './campo.ts';

const MAX_GRUPOS_POR_PRODUCTO = 60;
const MAX_OPCIONES_POR_GRUPO = 100;
const MAX_SUPLEMENTO_EUROS = 10_000;
const CAMPOS_GRUPO = ['id', 'nombre', 'minimo', 'maximo', 'opciones', 'solo_si'];
const CAMPOS_OPCION = ['id', 'texto', 'suplemento', 'producto'];

/** The product of the menu that an option is; a null family means any. */
export interface Vinculo {
  nombre: string;
  /**
   * `leerVinculo` turns an empty family into null too.
   */
  categoria: string | null;
}

interface OpcionDeArchivo {
  idArchivo?: string;
  texto: string;
  /**
   * In cents, and negative for an option that lowers the price.
   */
  suplemento: number;
  vinculo: Vinculo | null;
}

export interface GrupoDeArchivo {
  idArchivo?: string;
  nombre: string;
  obligatorio: boolean;
  max_selecciones: number;
  solo_si: { grupo: string; opcion: string } | null;
  opciones: OpcionDeArchivo[];
}

export function gruposProducto(campo: Campo): GrupoDeArchivo[] | undefined {
  // Only an absent key means that the file says nothing of steps. Null goes on to `lista`, which
  // notes an error, and the result is an empty list.
  if (campo.valor === undefined) return undefined;
  const grupos: GrupoDeArchivo[] = [];
  for (const grupo of campo.lista('debe ser una lista de grupos de opciones', MAX_GRUPOS_POR_PRODUCTO) ??
    []) {
    // `leerGrupo` gets the list before its own step is added, so a condition can only point to a
    // step that comes earlier, never to itself.
    if (grupo.objeto('debe ser un objeto', CAMPOS_GRUPO)) grupos.push(leerGrupo(grupo, grupos));
  }
  return grupos;
}

/**
 * Faults are noted in the shared lists and reading goes on with a stand-by value, so one pass
 * reports as much as it can. With neither limit given, both are 1: required, one choice.
 */
function leerGrupo(grupo: Campo, anteriores: GrupoDeArchivo[]): GrupoDeArchivo {
  const nombre = grupo.en('nombre').textoObligatorio(MAX_TEXTO_OPCION) ?? '';
  const idArchivo = grupo.en('id').texto(MAX_ID);
  const minimo = grupo.en('minimo').numero({ min: 0, max: 100, entero: true }) ?? 1;
  const maximo = grupo.en('maximo').numero({ min: 1, max: 100, entero: true }) ?? 1;
  // Read before the limits are judged, because the maximum is cut to the number of options that
  // were accepted.
  const opciones = leerOpciones(grupo.en('opciones'));
  const cuantas = opciones.length;
  // The default counts here as well: a `minimo` of 2 without a `maximo` is an error, as 2 is more
  // than 1.
  if (minimo > maximo) grupo.en('minimo').error('no puede ser mayor que el máximo');
  if (minimo > 1) {
    grupo
      .en('minimo')
      .aviso(
        'Tavol solo distingue entre obligatorio y opcional: se guarda como obligatorio (elegir al menos una)',
      );
  }
  // With no options there is an error already, so the warning is skipped. A maximum of 5 over 3
  // options is stored as 3.
  if (cuantas && maximo > cuantas) {
    grupo.en('maximo').aviso(`hay solo ${cuantas} opciones: el máximo se queda en ${cuantas}`);
  }
  return {
    idArchivo,
    nombre,
    obligatorio: minimo >= 1,
    max_selecciones: Math.min(maximo, cuantas),
    solo_si: leerCondicion(grupo.en('solo_si'), nombre, anteriores) ?? null,
    opciones,
  };
}

function leerOpciones(campo: Campo): OpcionDeArchivo[] {
  const sinOpciones = 'debe tener al menos una opción';
  const opciones = campo.lista(sinOpciones, MAX_OPCIONES_POR_GRUPO, 'demasiadas');
  // `lista` reports what is not a list, but an empty list is valid to it, so that case is refused
  // here with the same message.
  if (opciones?.length === 0) campo.error(sinOpciones);
  return (opciones ?? []).flatMap((opcion) => leerOpcion(opcion) ?? []);
}

function leerOpcion(opcion: Campo): OpcionDeArchivo | undefined {
  if (typeof opcion.valor === 'string') {
    const texto = opcion.textoObligatorio(MAX_TEXTO_OPCION);
    return texto ? { texto, suplemento: 0, vinculo: null } : undefined;
  }
  if (!opcion.objeto('debe ser un texto o un objeto { "texto": "...", "suplemento": 1.5 }', CAMPOS_OPCION)) {
    return undefined;
  }
  const texto = opcion.en('texto').textoObligatorio(MAX_TEXTO_OPCION);
  // Both signs are allowed: -0.5 is stored as -50.
  const euros = opcion.en('suplemento').numero({ min: -MAX_SUPLEMENTO_EUROS, max: MAX_SUPLEMENTO_EUROS });
  const vinculo = leerVinculo(opcion.en('producto'));
  // Comes after the surcharge and the product, so their errors are noted even when the option is
  // dropped for its text.
  if (!texto) return undefined;
  return { idArchivo: opcion.en('id').texto(MAX_ID), texto, suplemento: aCentimos(euros ?? 0), vinculo };
}

function leerVinculo(producto: Campo): Vinculo | null {
  if (noDado(producto.valor)) return null;
  if (!producto.objeto('debe ser un objeto { "categoria": "...", "nombre": "..." }')) return null;
  const nombre = producto.en('nombre').textoObligatorio(MAX_NOMBRE);
  const categoria = producto.en('categoria').texto(MAX_NOMBRE) || null;
  return nombre ? { nombre, categoria } : null;
}

/** It follows the nearest earlier step of that name, and takes the names as that step writes them. */
function leerCondicion(campo: Campo, nombre: string, anteriores: GrupoDeArchivo[]) {
  if (noDado(campo.valor)) return undefined;
  if (!campo.objeto('debe ser un objeto { "grupo": "Tamaño", "opcion": "Grande" }')) return undefined;
  const grupo = campo.en('grupo').textoObligatorio(MAX_TEXTO_OPCION);
  const opcion = campo.en('opcion').textoObligatorio(MAX_TEXTO_OPCION);
  if (!grupo || !opcion) return undefined;
  // Only the nearest step of that name is searched. If an older namesake has the option and the
  // nearest one lacks it, the condition is refused.
  const anterior = anteriores.findLast((candidato) => clave(candidato.nombre) === clave(grupo));
  const suya = anterior?.opciones.find(({ texto }) => clave(texto) === clave(opcion));
  if (anterior && suya) return { grupo: anterior.nombre, opcion: suya.texto };
  // One message covers both failures, a step that does not come earlier and an option that it
  // lacks. The result is undefined, which `leerGrupo` stores as no condition.
  return campo.error(
    `el paso «${nombre}» solo sale si en «${grupo}» se elige «${opcion}», pero «${grupo}» tiene que ir antes en la lista y tener esa opción`,
  );
}
