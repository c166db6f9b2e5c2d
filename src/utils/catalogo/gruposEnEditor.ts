// A product's step groups on their way into the editor and back out of it.
import { centimosDeTexto } from '../../../comun/dinero.ts';
import { esGrupoExtras as esTituloExtras } from '../../../comun/extras.ts';
import { clave, nombreDeCopia, sinMarcaDeCopia } from '../../../comun/nombres.ts';
import type { ExtraOfrecido } from '../../../comun/tipos/extras.ts';
import type { GrupoAGuardar, GrupoDeProducto, PasoFijo } from '../../../comun/tipos/producto.ts';
import { NINGUNO } from '../../../comun/tipos/stock.ts';
import { type GrupoEnEditor, grupoConOpciones, idLocal, maximoDeTexto } from './editorCarta.ts';
import type { Secuencia } from './ordenPasos.ts';

export const eurosConPunto = (centimos: number): string => (centimos / 100).toFixed(2);

/** A condition that names nothing stays one, broken, until the user mends it. */
export function gruposAEditor(guardados: readonly GrupoDeProducto[]): GrupoEnEditor[] {
  const grupos: GrupoEnEditor[] = [];
  for (const { uid, nombre, obligatorio, max_selecciones, solo_si, opciones } of guardados) {
    // Of two earlier steps with one name, the sale follows the nearer.
    const anterior = grupos.findLast((grupo) => clave(grupo.nombre) === clave(solo_si?.grupo));
    const elegida = anterior?.opciones.find(({ texto }) => clave(texto) === clave(solo_si?.opcion));
    grupos.push({
      _id: idLocal(),
      uid,
      nombre,
      obligatorio,
      max_selecciones: String(max_selecciones),
      soloSi: solo_si && { grupoId: anterior?._id ?? '', opcionId: elegida?._id ?? null },
      opciones: opciones.map(({ uid, texto, suplemento, producto_id, articulo, articulo_sugerido }) => ({
        _id: idLocal(),
        uid,
        texto,
        suplemento: suplemento ? eurosConPunto(suplemento) : '',
        producto_id,
        articulo,
        // The server looks for no article for an option that consumes nothing.
        sugerido: articulo === NINGUNO ? undefined : { texto, ref: articulo_sugerido },
      })),
    });
  }
  return grupos;
}

type Veredicto = { ok: true; grupos: GrupoAGuardar[] } | { ok: false; idGrupo: string; error: string };

/** Stops at the first group that cannot be saved. */
export function validarGrupos(enEditor: readonly GrupoEnEditor[]): Veredicto {
  const grupos: GrupoAGuardar[] = [];
  for (const [i, grupo] of enEditor.entries()) {
    const leido = leerGrupo(grupo, enEditor.slice(0, i));
    if (typeof leido === 'string') return { ok: false, idGrupo: grupo._id, error: leido };
    grupos.push(leido);
  }
  return { ok: true, grupos };
}

/** The group to save, or why it cannot be. An option without text is dropped, even when it names a product. */
function leerGrupo(grupo: GrupoEnEditor, anteriores: GrupoEnEditor[]): GrupoAGuardar | string {
  const { uid, obligatorio, soloSi } = grupo;
  const nombre = grupo.nombre.trim();
  const opciones: GrupoAGuardar['opciones'] = [];
  for (const { uid, producto_id, articulo, ...escrito } of grupo.opciones) {
    const texto = escrito.texto.trim();
    if (!texto) continue;
    const suplemento = centimosDeTexto(escrito.suplemento.trim() || '0');
    if (suplemento === null) return `El suplemento de "${texto}" debe ser un número en euros (p.ej. 1.50)`;
    opciones.push({ uid, texto, suplemento, producto_id, articulo });
  }
  if (!opciones.length) {
    return nombre
      ? `El paso «${nombre}» no tiene ninguna opción con nombre: escribe al menos una (o elige un producto de la carta) o quita el paso con la X`
      : 'Hay un paso sin nombre y sin opciones: complétalo (nombre del paso y al menos una opción) o quítalo con la X';
  }
  if (!nombre) return 'Cada paso con opciones necesita un nombre (p.ej. "Bebida")';
  const max_selecciones = maximoDeTexto(grupo.max_selecciones);
  if (max_selecciones === null)
    return `En el paso «${nombre}», «Elegir hasta» debe ser un número entero de 1 en adelante`;
  const aGuardar = { uid, nombre, obligatorio, max_selecciones, opciones };
  if (!soloSi) return aGuardar;
  const anterior = anteriores.find(({ _id }) => _id === soloSi.grupoId);
  const opcion = anterior?.opciones.find(({ _id }) => _id === soloSi.opcionId)?.texto.trim();
  return anterior && opcion
    ? { ...aGuardar, solo_si: { grupo: anterior.nombre.trim(), opcion } }
    : `El paso «${nombre}» solo sale si en otro paso se elige algo, pero ese paso tiene que existir, ir antes que este y tener esa opción`;
}

/** The copy is a new group with new options, under a name that no other has. */
export function clonarGrupo(grupos: readonly GrupoEnEditor[], grupo: GrupoEnEditor): GrupoEnEditor {
  const usados = new Set(grupos.map(({ nombre }) => clave(nombre)));
  return {
    ...grupo,
    _id: idLocal(),
    uid: undefined,
    nombre: nombreDeCopia(sinMarcaDeCopia(grupo.nombre).trim(), (nombre) => usados.has(clave(nombre))),
    opciones: grupo.opciones.map((opcion) => ({ ...opcion, _id: idLocal(), uid: undefined })),
  };
}

interface Contenido {
  grupos: readonly GrupoEnEditor[];
  ingredientes: readonly string[];
  opciones: readonly string[];
  extras: readonly ExtraOfrecido[];
}

/** For each step of the sequence, «Paso 2» or the reason why the carousel will not ask it. */
export function numerarPasos(
  secuencia: Secuencia,
  { grupos, ingredientes, opciones, extras }: Contenido,
): string[] {
  const propios = new Set(ingredientes.map(clave));
  const sale: Record<PasoFijo, boolean> = {
    ingredientes: ingredientes.some(clave),
    extras: extras.some(({ texto, ingrediente }) => !ingrediente || !propios.has(clave(texto))),
    opciones: opciones.some(clave),
  };
  let numero = 0;
  return secuencia.map((paso) => {
    if (typeof paso !== 'number') return sale[paso] ? `Paso ${++numero}` : 'sin contenido: no sale';
    const grupo = grupos[paso];
    if (!grupo || !grupoConOpciones(grupo)) return 'sin opciones: no se guarda ni sale';
    return esTituloExtras(grupo.nombre) && !grupo.obligatorio && extras.length
      ? 'no es un paso: sus opciones salen en «Añadir extra»'
      : `Paso ${++numero}`;
  });
}
