// A terminal's greeting. It carries the token, so that whoever stands at the principal's address has to prove himself
// first.
import type { DireccionEnRed } from '../../comun/tipos/puente.ts';
import {
  type Contestacion,
  pedirInfo,
  postJson,
  urlDeTerminal,
} from '../../server/services/red/peticiones.ts';
import {
  nuevoReto,
  probarPrincipal,
  sellarSaludo,
  TOPE_DEL_SALUDO_MS,
} from '../../server/services/red/pruebas.ts';
import { SIN_PRUEBA } from '../../server/services/red/relevo/relevoTerminal.ts';
import { textoDe } from '../../server/utils/json.ts';
import { intentar } from '../../server/utils/segundoPlano.ts';
import type { Contexto } from '../partes.ts';

const SIGUE_AHI: Contestacion = { ok: true, status: 200, json: null };
const NADIE: Contestacion = { ok: false, status: 0, json: null };

export async function saludar(
  { equipo }: Pick<Contexto, 'equipo'>,
  fetchFn: typeof fetch,
  { guardada, slaveId }: { guardada: DireccionEnRed; slaveId: string | null },
): Promise<Contestacion> {
  const secreto = equipo.leerSecretoTerminal();
  // Paired with an older version, it can only take the secret from whoever is there.
  const donde = secreto ? await probarPrincipal(fetchFn, guardada, secreto) : guardada;
  if (!donde) return juzgarSinPrueba(await pedirInfo(fetchFn, guardada, TOPE_DEL_SALUDO_MS), slaveId);

  const reto = nuevoReto();
  const dice = { secreto: secreto ? 'guardado' : 'falta', reto };
  const cabeceras = { 'X-Terminal-Token': equipo.leerTokenTerminal() };
  const url = urlDeTerminal(donde, 'contacto');
  const respuesta = await postJson(fetchFn, url, dice, { timeoutMs: TOPE_DEL_SALUDO_MS, cabeceras });
  // It has just proved itself: that its answer is late does not make it absent.
  if (secreto && !respuesta.status) return SIGUE_AHI;
  const { ok, json } = respuesta;
  const recibido = ok && !secreto && textoDe(json?.secreto);
  if (recibido)
    intentar('[terminal] no se pudo guardar el secreto:', () => equipo.guardarSecretoTerminal(recibido));
  if (!json || (secreto && json.prueba === sellarSaludo(secreto, reto, json))) return respuesta;
  const { slave_id, relevo, ...sinSello } = json;
  return { ...respuesta, json: sinSello };
}

/**
 * The terminal's own principal cannot prove itself once it has gone back to a copy that is older than their secret. It
 * sells all the same: whoever says that he is it gets nothing, but nobody takes its place, and the search for one that
 * does prove itself goes on.
 */
function juzgarSinPrueba({ status, json }: Contestacion, slaveId: string | null): Contestacion {
  if (!status || status >= 500) return NADIE;
  const esDeOtros = !!json?.id && !!slaveId && json.id !== slaveId;
  return json?.principal === true && !esDeOtros
    ? { ...SIGUE_AHI, json: { busca_otro: true } }
    : { ...NADIE, json: { codigo: SIN_PRUEBA } };
}
