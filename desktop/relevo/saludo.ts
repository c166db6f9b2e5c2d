// A terminal's greeting. It carries the token, so that whoever stands at the principal's address has to prove himself
// first.
import type { DireccionEnRed } from '../../comun/tipos/puente.ts';
import { type Contestacion, postJson, urlDeTerminal } from '../../server/services/red/peticiones.ts';
import { nuevoReto, probarPrincipal, sellarSaludo } from '../../server/services/red/pruebas.ts';
import { SIN_PRUEBA } from '../../server/services/red/relevo/relevoTerminal.ts';
import { textoDe } from '../../server/utils/json.ts';
import { intentar } from '../../server/utils/segundoPlano.ts';
import type { Contexto } from '../partes.ts';

const TOPE_MS = 5000;

export async function saludar(
  { equipo }: Pick<Contexto, 'equipo'>,
  fetchFn: typeof fetch,
  guardada: DireccionEnRed,
): Promise<Contestacion> {
  const secreto = equipo.leerSecretoTerminal();
  // Paired with an older version, it can only take the secret from whoever is there.
  const { donde, contestaOtro } = secreto
    ? await probarPrincipal(fetchFn, guardada, secreto)
    : { donde: guardada, contestaOtro: false };
  if (!donde) return { ok: false, status: 0, json: contestaOtro ? { codigo: SIN_PRUEBA } : null };

  const reto = nuevoReto();
  const dice = { secreto: secreto ? 'guardado' : 'falta', reto };
  const cabeceras = { 'X-Terminal-Token': equipo.leerTokenTerminal() };
  const url = urlDeTerminal(donde, 'contacto');
  const respuesta = await postJson(fetchFn, url, dice, { timeoutMs: TOPE_MS, cabeceras });
  const { ok, json } = respuesta;
  const recibido = ok && !secreto && textoDe(json?.secreto);
  if (recibido)
    intentar('[terminal] no se pudo guardar el secreto:', () => equipo.guardarSecretoTerminal(recibido));
  if (!json || (secreto && json.prueba === sellarSaludo(secreto, reto, json))) return respuesta;
  const { slave_id, relevo, ...sinSello } = json;
  return { ...respuesta, json: sinSello };
}
