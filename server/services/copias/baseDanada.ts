// What to tell whoever finds the restaurant's base damaged. Nothing is moved for him: it may still be worth saving.
import { dirname } from 'node:path';
import { abrirArchivo } from '../../db/sqlite.ts';
import { BASE } from './archivos.ts';
import { estaDanada } from './baseSuelta.ts';
import { carpetaElegida, carpetaPorDefecto } from './entorno.ts';

/** Undefined for a failure of another kind. */
export function comoRecuperarLaBase(
  error: unknown,
  rutaBase: string,
  documentos: string,
): string | undefined {
  if (![error, (error as Error).cause].some(estaDanada)) return undefined;
  // While the chosen folder fails, the copies go to the usual one.
  const carpetas = new Set([carpetaConfigurada(rutaBase), carpetaPorDefecto(documentos)].filter(Boolean));
  return `la base de datos de este PC está dañada. No se ha borrado ni movido nada.

Las copias de seguridad están en:
${[...carpetas].join('\ny, de los días en que esa carpeta no estaba, en:\n')}

Para recuperar una:
1. Lleva a otra carpeta, sin borrarlos, los archivos que empiezan por «${BASE}» de:
${dirname(rutaBase)}
2. Abre Tavol. Empezará vacío.
3. En Ajustes > Actualizaciones y copias, toca «Restaurar desde una copia…» y elige la más reciente. Mejor «Tavol-copia-completa.tavol»: trae también las fotos y la conexión con el servidor.

Si no lo ves claro, avisa a soporte antes de tocar nada.`;
}

/** The damage may be elsewhere in the base. */
function carpetaConfigurada(rutaBase: string): string | undefined {
  try {
    const db = abrirArchivo(rutaBase, { soloLectura: true });
    try {
      return carpetaElegida(db);
    } finally {
      db.close();
    }
  } catch {
    return undefined;
  }
}
