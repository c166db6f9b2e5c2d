// Imports a downloaded menu. Its content says which of the two contracts it follows, never its announcement.
import type { CartaDeCanal } from '../../../comun/cartas.ts';
import type { Base } from '../../db/sqlite.ts';
import { type Fallo, fallo } from '../../utils/fallo.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import { hashConfig } from '../tunel/protocolo/protocolo.ts';
import { aplicarCarta, type OpcionesDeImportacion } from './aplicarCarta.ts';
import type { Resultado } from './cartaMasterResultados.ts';
import { aplicarCartaUno, contadoresDe, FORMATO, motivoDe } from './cartaUno.ts';

/** Without `canal` the channel flags that the menu carries apply. */
type Opciones = Pick<OpcionesDeImportacion, 'dataDir' | 'alAplicar'> & { canal?: CartaDeCanal };

/** With what the log says of it. */
type Importada = Resultado & { texto: string };

/** Never throws: a failure is a result, and has changed nothing. */
export function importarDelMaster(db: Base, descarga: Registro, opciones: Opciones): Promise<Importada> {
  // The menu itself must carry the format; anything else, even a menu that is no object, goes on
  // to the older file paths.
  if (esRegistro(descarga.carta) && descarga.carta.formato === FORMATO)
    return cartaUno(db, descarga, opciones);
  // The channel is taken out of the options, so for the local menu aplicarCarta gets none and the
  // flags in the file apply.
  const { canal = 'local', ...sinCanal } = opciones;
  return canal === 'local' ? archivoLocal(db, descarga, sinCanal) : archivoDeCanal(db, descarga, opciones);
}

/**
 * It needs no try: aplicarCartaUno checks the hash and gives failures back as results.
 */
async function cartaUno(db: Base, descarga: Registro, opciones: Opciones): Promise<Importada> {
  const resultado = await aplicarCartaUno(db, descarga, opciones);
  if (!resultado.ok) return fallida(resultado.error);
  // This is the same test by which aplicarCartaUno decides to replace, so a missing or unknown
  // mode is logged as 'fusionar'.
  const modo = descarga.modo === 'reemplazar' ? descarga.modo : 'fusionar';
  return hecha(resultado.resumen, resultado.aplicada, ` (${modo})`);
}

async function archivoDeCanal(db: Base, descarga: Registro, opciones: Opciones): Promise<Importada> {
  if (hashAjeno(descarga)) return fallida('hash no coincide');
  // Either word replaces here, while archivoLocal takes only 'sustituir'; any other value adds.
  const modo = descarga.modo === 'sustituir' || descarga.modo === 'reemplazar' ? 'sustituir' : 'anadir';
  try {
    const { aplicada, resumen } = await aplicarCarta(db, descarga.carta, { ...opciones, modo });
    return hecha(contadoresDe(resumen), aplicada);
  } catch (error) {
    // motivoDe folds the first three errors into one text, since fallida keeps a single message
    // with no path.
    return fallida(motivoDe(error as Fallo));
  }
}

async function archivoLocal(db: Base, descarga: Registro, opciones: Opciones): Promise<Importada> {
  const modo = descarga.modo === 'sustituir' ? 'sustituir' : 'anadir';
  try {
    if (hashAjeno(descarga)) {
      const mensaje = 'el hash recibido no coincide con el de la carta (integridad)';
      // Thrown inside the try, so that the catch below reports it with its path like any failure
      // of aplicarCarta.
      throw fallo(mensaje, 400, undefined, { errores: [{ ruta: 'hash', mensaje }] });
    }
    const { aplicada, resumen, advertencias } = await aplicarCarta(db, descarga.carta, { ...opciones, modo });
    const entero = { modo, aplicada, ...resumen, advertencias: advertencias.length };
    // With legado set, guardarResultado stores the result as not sent, and resultadoDebido offers
    // it until anotarEntregado.
    return { ...hecha(entero, aplicada, ` (${modo})`), legado: true };
  } catch (error) {
    const { message, errores } = error as Fallo;
    // Detailed errors replace the single one that fallida made; an empty or absent list leaves
    // that one.
    return { ...fallida(message), ...(errores?.length && { errores }), legado: true };
  }
}

/** A menu file need not come with a hash. */
const hashAjeno = ({ hash, carta }: Registro): boolean =>
  typeof hash === 'string' && hash !== hashConfig(carta ?? null);

/**
 * The summary is never null here, also when nothing changed, because guardarResultado reads null
 * as an error.
 */
const hecha = (resumen: object, aplicada: boolean, modo = ''): Importada => ({
  resumen,
  errores: [],
  legado: false,
  texto: `${aplicada ? 'aplicada' : 'sin cambios'}${modo}`,
});

const fallida = (mensaje: string): Importada => ({
  resumen: null,
  errores: [{ ruta: '', mensaje }],
  legado: false,
  texto: mensaje,
});
