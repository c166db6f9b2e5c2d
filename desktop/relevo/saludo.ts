// A terminal's greeting. It carries the token, so that whoever stands at the principal's address has to prove himself
// first.
import type { DireccionEnRed } from '../../comun/tipos/puente.ts';
import { hashToken } from '../../server/services/equipos/terminalesService.ts';
import { type Contestacion, postJson, urlDeTerminal } from '../../server/services/red/peticiones.ts';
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

export async function saludar(
  { equipo }: Pick<Contexto, 'equipo'>,
  fetchFn: typeof fetch,
  guardada: DireccionEnRed,
): Promise<Contestacion> {
  const secreto = equipo.leerSecretoTerminal();
  const token = equipo.leerTokenTerminal();
  // Paired with an older version, it can only take the secret from whoever is there.
  const { donde, contestaOtro } = secreto
    ? await probarPrincipal(fetchFn, guardada, secreto)
    : { donde: guardada, contestaOtro: false };
  if (!donde) {
    // Restored from a copy that is older than the secret, it knows this terminal by its token only. So may whoever
    // has listened to the network: he is told nothing, and the search for one that proves more goes on.
    const restaurado = await probarPrincipal(fetchFn, guardada, hashToken(token));
    if (restaurado.donde) return { ...SIGUE_AHI, json: { busca_otro: true } };
    return { ok: false, status: 0, json: contestaOtro ? { codigo: SIN_PRUEBA } : null };
  }

  const reto = nuevoReto();
  const dice = { secreto: secreto ? 'guardado' : 'falta', reto };
  const cabeceras = { 'X-Terminal-Token': token };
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
