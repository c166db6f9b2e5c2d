// A terminal updates from where its principal says, and remembers it for when the principal is off. What comes from
// there will run, so that only a principal that proves itself is believed.
import type { CredencialesDeActualizacion } from '../../comun/tipos/actualizaciones.ts';
import { urlDeTerminal } from '../../server/services/red/peticiones.ts';
import { nuevoReto, probarPrincipal, sellarActualizacion } from '../../server/services/red/pruebas.ts';
import { esRegistro, leerJson } from '../../server/utils/json.ts';
import { conTope, type Reloj } from '../../server/utils/reloj.ts';
import { intentar } from '../../server/utils/segundoPlano.ts';
import type { Contexto } from '../partes.ts';

/**
 * One limit for the whole exchange, proof and download of the answer together, not one for each
 * call.
 */
const TOPE_PRINCIPAL_MS = 6000;

/**
 * Asks the principal first and falls back on the stored copy, throwing when neither gives
 * credentials. A good answer replaces the stored copy.
 */
export async function credencialesDelPrincipal(
  { cascaron: { cifrado }, ajustes, equipo }: Contexto,
  reloj: Reloj,
): Promise<CredencialesDeActualizacion> {
  const secreto = equipo.leerSecretoTerminal();
  // The catch below turns a refused connection, a timeout or a redirect into null, which leads to
  // the stored copy.
  const recibidas = await conTope(reloj, TOPE_PRINCIPAL_MS, async (signal) => {
    const guardada = { ip: ajustes.leer().ip_servidor ?? '', puerto: equipo.puerto() };
    // The token travels only to the address that this proof returns; without a secret no request
    // is made.
    const donde = secreto && (await probarPrincipal(fetch, guardada, secreto));
    if (!donde) return null;
    const reto = nuevoReto();
    const respuesta = await fetch(urlDeTerminal(donde, `actualizacion?reto=${reto}`), {
      headers: { 'X-Terminal-Token': equipo.leerTokenTerminal() },
      redirect: 'error',
      signal,
    });
    // A body can be read once, and this text is parsed twice: for the credentials and for the
    // proof.
    const texto = await respuesta.text();
    const credenciales = respuesta.ok ? credencialesEn(texto) : null;
    if (!credenciales) return null;
    // The seal covers the challenge and the credentials as parsed, so an altered url or an answer
    // to another challenge does not match.
    const esperada = sellarActualizacion(secreto, reto, credenciales);
    return leerJson<{ prueba?: string }>(texto)?.prueba === esperada ? credenciales : null;
  }).catch(() => null);

  if (recibidas) {
    // Encrypted because they can carry a token, and in base64 because the settings file is JSON.
    intentar('[actualizaciones] no se pudieron guardar las credenciales:', () =>
      ajustes.guardar({
        actualizacion_credenciales: cifrado.cifrar(JSON.stringify(recibidas)).toString('base64'),
      }),
    );
    return recibidas;
  }
  const cifradas = ajustes.leer().actualizacion_credenciales;
  const guardadas =
    cifradas &&
    intentar('[actualizaciones] no se pudieron leer las credenciales:', () =>
      credencialesEn(cifrado.descifrar(Buffer.from(cifradas, 'base64'))),
    );
  if (!guardadas) throw new Error('El PC principal no ha dicho dónde buscar las actualizaciones.');
  return guardadas;
}

/**
 * Reads the answer and the stored copy alike: a field that is not text becomes null, and anything
 * but an object gives null.
 */
function credencialesEn(texto: string): CredencialesDeActualizacion | null {
  const datos = leerJson(texto);
  const campo = (valor: unknown) => (typeof valor === 'string' ? valor : null);
  return esRegistro(datos) ? { url: campo(datos.url), token: campo(datos.token) } : null;
}
