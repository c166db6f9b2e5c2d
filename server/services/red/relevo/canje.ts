// A PC that is taking over turns its one-time code into an enrolment. This is the only module that knows how the
// code is redeemed. Neither the code nor the link is ever logged.
import type { FinDeAlta } from '../../../../comun/tipos/tunel.ts';
import type { Base } from '../../../db/sqlite.ts';
import { leerJson, textoDe } from '../../../utils/json.ts';
import { pausa, type Reloj } from '../../../utils/reloj.ts';
import { getConfig } from '../../config/configService.ts';
import { masterConfigurado, RELEVO_EN_CURSO } from '../../equipos/enlaceMaster.ts';
import type { Tunel } from '../../tunel/iniciarTunel.ts';
import { postJson } from '../peticiones.ts';
import type { RelevoPendiente } from './solicitud.ts';

export type Canje =
  { estado: 'activado' | 'rechazado' | 'sin_red' | 'sin_codigo' } | { estado: 'error'; mensaje: string };

interface Dependencias {
  db: Base;
  tunel: Pick<Tunel, 'enrolador' | 'sincronizador'>;
  fetchFn: typeof fetch;
  reloj: Reloj;
}

const ESPERA_DEL_LATIDO_MS = 60_000;
const SONDEO_MS = 500;

export async function canjearPendiente(dependencias: Dependencias): Promise<Canje> {
  const { db, tunel, fetchFn } = dependencias;
  const pendiente = leerJson<RelevoPendiente>(getConfig(db, RELEVO_EN_CURSO));
  if (!pendiente) return { estado: 'sin_codigo' };
  const { url, slave_id, terminal_id, codigo } = pendiente;
  const cuerpo = { slave_id, terminal_id, codigo };
  const { ok, status, json } = await postJson(fetchFn, `${url}/canjear`, cuerpo, { timeoutMs: 15_000 });
  if (!status || status === 429 || status >= 500) return { estado: 'sin_red' };
  if (status >= 400) return { estado: (await yaAceptado(dependencias, slave_id)) ? 'activado' : 'rechazado' };
  const enlace = ok && textoDe(json?.enlace);
  if (!enlace) return { estado: 'error', mensaje: 'El servidor no ha dado el enlace de este equipo.' };
  return aplicar(tunel, enlace);
}

async function aplicar({ enrolador }: Dependencias['tunel'], enlace: string): Promise<Canje> {
  const { promise, resolve: alFinal } = Promise.withResolvers<FinDeAlta>();
  const alta = await enrolador.aplicar(enlace, { reemplazar: true, alFinal });
  if (!alta.ok) return { estado: 'error', mensaje: alta.errores.join(' ') };
  const { ok, sinConfirmar } = await promise;
  if (ok || sinConfirmar) return { estado: 'activado' };
  const progreso = enrolador.progreso();
  const motivo = 'error' in progreso ? progreso.error?.mensaje : undefined;
  return { estado: 'error', mensaje: motivo ?? 'No se ha podido activar este equipo.' };
}

/**
 * The program may have ended in the middle of the enrolment that spent the code. Stored credentials do not tell,
 * since a former principal may hold dead ones; a heartbeat that is accepted with them does.
 */
async function yaAceptado({ db, tunel, reloj }: Dependencias, slaveId: string): Promise<boolean> {
  if (!masterConfigurado(db) || getConfig(db, 'slave_id') !== slaveId) return false;
  for (let esperado = 0; esperado < ESPERA_DEL_LATIDO_MS; esperado += SONDEO_MS) {
    const latido = tunel.sincronizador.ultimoHeartbeat;
    if (latido) return latido.ok;
    await pausa(reloj, SONDEO_MS);
  }
  return false;
}
