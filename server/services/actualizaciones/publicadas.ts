// The list of releases, in GitHub's format wherever it is served.
import type { CredencialesDeActualizacion } from '../../../comun/tipos/actualizaciones.ts';
import paquete from '../../../package.json' with { type: 'json' };
import { esRegistro, leerJson, textoDe } from '../../utils/json.ts';
import { conTope, type Reloj } from '../../utils/reloj.ts';
import { direccionInsegura, type Origen, pedir, trozosDe } from './peticion.ts';

/**
 * A release keeps the `origen` its list was read from, token included, so code that holds one
 * needs no second look at the configuration.
 */
export interface Publicada {
  version: string;
  fecha: string;
  notas: string;
  tamano: number;
  /** SHA-256, in lower-case hexadecimal. */
  huella: string;
  /**
   * The asset's `url` field, which on GitHub is the API address and not the browser's download
   * link.
   */
  url: string;
  origen: Origen;
}

const TOPE_LISTA_MS = 45_000;
const MAX_BYTES_LISTA = 16 * 2 ** 20;

/** The releases that can be installed, newest first. */
export const leerPublicadas = (origen: Origen, reloj: Reloj, corte: AbortSignal): Promise<Publicada[]> =>
  conTope(reloj, TOPE_LISTA_MS, async (tope) => {
    const texto = await leerLista(origen, AbortSignal.any([corte, tope])).catch((error) => {
      // Both signals end the read in the same way, so `tope.aborted` tells a timeout, which gets
      // its own message, from a cancellation or a network error, which pass through unchanged.
      throw tope.aborted ? new Error('El servidor de actualizaciones no contesta.') : error;
    });
    const lista = leerJson(texto);
    if (!Array.isArray(lista)) throw listaIlegible();
    return lista
      .flatMap((entrada) => publicadaDe(entrada, origen) ?? [])
      .sort((a, b) => compararVersiones(b.version, a.version));
  });

/**
 * A configured `url` wins over the repository, and the token is then left out: it only goes with
 * the GitHub address. Trailing slashes are cut first, so a base ending in `/app//` gives
 * `/app/versiones.json`.
 */
export function origenDe(
  { url, token }: CredencialesDeActualizacion,
  repositorio: string = paquete.repositorio,
): Origen {
  if (url) {
    const lista = URL.parse(`${url.replace(/\/+$/, '')}/versiones.json`);
    if (!lista) throw direccionInsegura();
    return { lista, token: null };
  }
  if (!repositorio) throw new Error('No hay ningún servidor de actualizaciones configurado.');
  return { lista: new URL(`https://api.github.com/repos/${repositorio}/releases?per_page=100`), token };
}

/**
 * Exactly three numeric parts: `1.2.3` passes, while `1.2`, `v1.2.3` and `1.2.3-beta` do not.
 */
export const esVersion = (texto: unknown): texto is string =>
  typeof texto === 'string' && /^\d+\.\d+\.\d+$/.test(texto);

/**
 * Negative when `a` is the older one. Digits compare as numbers, so `1.9.0` comes before `1.10.0`,
 * which plain text order would reverse.
 */
export const compararVersiones = (a: string, b: string): number =>
  a.localeCompare(b, 'en', { numeric: true });

export const nombreDeInstalador = (version: string): string => `Tavol-instalador-${version}.exe`;

const listaIlegible = () => new Error('La lista de versiones no se puede leer.');

async function leerLista(origen: Origen, signal: AbortSignal): Promise<string> {
  const trozos: Buffer[] = [];
  let bytes = 0;
  for await (const trozo of trozosDe(await pedir(origen, origen.lista, 'application/json', signal))) {
    bytes += trozo.length;
    // Counted while the chunks arrive, so an oversized answer is dropped before it is held whole
    // in memory.
    if (bytes > MAX_BYTES_LISTA) throw listaIlegible();
    trozos.push(trozo);
  }
  return Buffer.concat(trozos).toString();
}

function publicadaDe(entrada: unknown, origen: Origen): Publicada | null {
  if (!esRegistro(entrada) || entrada.draft || entrada.prerelease) return null;
  const version = textoDe(entrada.tag_name).replace(/^v/, '');
  if (!esVersion(version) || !Array.isArray(entrada.assets)) return null;
  // The asset must bear the exact installer name for this version. Entries that are not records go
  // first, because destructuring `name` from null would throw.
  const archivo = entrada.assets.filter(esRegistro).find(({ name }) => name === nombreDeInstalador(version));
  const huella = /^sha256:([0-9a-f]{64})$/.exec(textoDe(archivo?.digest).toLowerCase())?.[1];
  const [tamano, url] = [Number(archivo?.size), textoDe(archivo?.url)];
  // `!(tamano > 0)` also catches NaN, which is what `Number` gives when there is no matching asset
  // or no size.
  if (!huella || !url || !(tamano > 0)) return null;
  const [fecha, notas] = [textoDe(entrada.published_at), textoDe(entrada.body)];
  return { version, fecha, notas, tamano, huella, url, origen };
}
