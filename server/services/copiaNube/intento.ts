// One attempt at an upload: a fresh copy, sent unless the central server has it already, and removed again.
import { openAsBlob } from 'node:fs';
import type { OrigenDeCopia } from '../../../comun/tipos/copiaNube.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { type Fallo, mensajeDe } from '../../utils/fallo.ts';
import type { Reloj } from '../../utils/reloj.ts';
import { BASE_VACIA } from '../copias/baseSuelta.ts';
import { porQueFalla } from '../copias/entorno.ts';
import type { Log } from '../tunel/logger.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import { type Fracaso, fracaso, interpretarRespuesta, llegoEstropeada } from './interpretarRespuesta.ts';
import type { CopiaPreparada } from './prepararCopia.ts';
import { anotar, anotarExito, copiaDescrita, leer } from './registro.ts';

export interface MediosDeSubida {
  db: Base;
  cliente: Pick<ClienteMaster, 'copiaNubeActual' | 'subirCopiaNube'>;
  log: Log;
  reloj: Reloj;
  versionApp: string;
  preparar(origen: OrigenDeCopia): Promise<CopiaPreparada>;
}

export interface Encargo {
  origen: OrigenDeCopia;
  /** Sent even when nothing has changed. */
  forzada: boolean;
}

/**
 * An unchanged copy counts as a success with `omitida`; only a copy that was really sent carries
 * recibidaEn and noIncluido.
 */
export type Resultado =
  | {
      ok: true;
      bytes: number;
      sha256: string;
      omitida?: true;
      recibidaEn?: string | null;
      noIncluido?: string[];
    }
  | Fracaso;

const SIN_PEDIDOS = 'Este equipo aún no tiene ningún pedido: se conserva la copia que ya había en la nube.';

export const ahoraIso = (reloj: Reloj): string => new Date(reloj.ahora()).toISOString();

/** Never rejects. */
export async function intentarSubida(
  medios: MediosDeSubida,
  encargo: Encargo,
  alSubir: (bytes: number) => void,
): Promise<Resultado> {
  let copia: CopiaPreparada;
  try {
    copia = await medios.preparar(encargo.origen);
  } catch (error) {
    // An error with a codigo keeps its own code and message; anything else becomes COPIA with a
    // described cause. There is no copy to clean up yet, so this returns before the block with the
    // finally.
    const { codigo, message } = error as Fallo;
    const fallida = codigo
      ? fracaso(codigo, message)
      : fracaso('COPIA', `No se pudo preparar la copia: ${porQueFalla(error)}`);
    medios.log.warn(`copia-nube: origen=${encargo.origen} resultado=error codigo=${fallida.codigo}`);
    return fallida;
  }
  try {
    const sinEnviar = await motivoParaNoEnviar(medios, encargo, copia);
    if (sinEnviar) return sinEnviar;
    // Called only when a copy is about to be sent, not for one that is omitted or refused.
    alSubir(copia.bytes);
    // The await matters: without it the catch would miss a failed upload, and the finally would
    // remove the file while it is still being sent.
    return await enviar(medios, encargo, copia);
  } catch (error) {
    medios.log.error(`copia-nube: origen=${encargo.origen} resultado=error ${mensajeDe(error)}`);
    return fracaso('ERROR', `No se pudo subir la copia: ${mensajeDe(error)}`);
  } finally {
    await copia.limpiar();
  }
}

/**
 * Gives the result that ends the attempt, or undefined when the copy has to be sent. The central
 * server is asked only if the data are unchanged or the base looks new, so an ordinary changed
 * base goes straight to the upload.
 */
async function motivoParaNoEnviar(
  { db, cliente, log, reloj }: MediosDeSubida,
  { origen, forzada }: Encargo,
  { huella, bytes, vacia, sinPedidos }: CopiaPreparada,
): Promise<Resultado | undefined> {
  const anterior = leer(db, 'ultima_subida');
  // The fingerprint of the data is compared, not the sha256 of the file. A forced upload never
  // counts as unchanged.
  const igual = !forzada && anterior?.huella === huella;
  // The first heartbeat brings a new PC the menu, so having products does not make its base the restaurant's.
  const nueva = vacia || (sinPedidos && !forzada);
  // Forcing gets a base without orders past this point, but not an empty one.
  if (!igual && !nueva) return undefined;

  const respuesta = await cliente.copiaNubeActual();
  const nube = respuesta.ok ? copiaDescrita(respuesta.json?.latest) : null;
  // Without a noted upload from this PC, whatever the central server holds counts as foreign.
  const esLaNuestra = !!anterior && nube?.sha256 === anterior.sha256;
  // A PC that replaces a lost one starts empty: its base would become the newest copy, the one that it restores.
  if (nueva && respuesta.clase === 'reintentable') return interpretarRespuesta(respuesta);
  // A new base may go up when the server describes no copy or its newest is the one last sent from
  // here; it must not cover a foreign one.
  if (nueva && nube && !esLaNuestra)
    return fracaso('BASE_VACIA', vacia ? `${BASE_VACIA} en la nube.` : SIN_PEDIDOS);
  // Unchanged data are still sent when the server's newest copy is missing, unknown or not ours,
  // so a copy lost there is replaced.
  if (!igual || !nube || !esLaNuestra) return undefined;

  const { sha256 } = anterior;
  // An omitted run is noted as a success with the present time, together with what the server said
  // it holds.
  transaccion(db, () => {
    anotar(db, 'nube', nube);
    anotarExito(db, ahoraIso(reloj));
  });
  log.info(
    `copia-nube: origen=${origen} omitida (la base no ha cambiado desde la última subida) sha256=${sha256}`,
  );
  return { ok: true, omitida: true, bytes, sha256 };
}

async function enviar(
  { db, cliente, log, reloj, versionApp }: MediosDeSubida,
  { origen }: Encargo,
  { ruta, bytes, sha256, tomadaEn, huella, noIncluido }: CopiaPreparada,
): Promise<Resultado> {
  // The blob reads from the file as it is sent, so the file must stay until the last try is over.
  const subida = { bytes: await openAsBlob(ruta), sha256, tomadaEn, origen, version: versionApp };
  // Sent at most twice: the second time only when the first arrived damaged, and its answer is
  // then final.
  let respuesta = await cliente.subirCopiaNube(subida);
  if (llegoEstropeada(respuesta)) respuesta = await cliente.subirCopiaNube(subida);

  const inicio = `copia-nube: origen=${origen} bytes=${bytes}`;
  if (!respuesta.ok) {
    const fallida = interpretarRespuesta(respuesta);
    log.warn(
      `${inicio} sha256=${sha256} resultado=error codigo=${fallida.codigo} estado=${respuesta.status}`,
    );
    return fallida;
  }
  const recibida = copiaDescrita(respuesta.json);
  // An accepted request is not enough: an answer that cannot be described, or one without
  // integrity, fails here as well.
  if (recibida?.integrity !== 'ok') {
    log.warn(`${inicio} sha256=${sha256} resultado=error codigo=INTEGRITY integrity=${recibida?.integrity}`);
    const mensaje =
      'El master ha recibido la copia pero no ha pasado su comprobación de integridad. Avisa a soporte.';
    return fracaso('INTEGRITY', mensaje);
  }
  // An answer without sha256 passes, and the one computed here is noted.
  if (recibida.sha256 && recibida.sha256 !== sha256) {
    log.warn(`${inicio} resultado=error codigo=SHA_DISTINTO`);
    return fracaso(
      'SHA_DISTINTO',
      'El master dice haber guardado una copia distinta de la enviada. Avisa a soporte.',
    );
  }

  const en = ahoraIso(reloj);
  // Both notes change together, because the next attempt compares the fingerprint and the sha256
  // in ultima_subida with the server's newest copy.
  transaccion(db, () => {
    anotar(db, 'ultima_subida', { huella, sha256, en });
    // The fields after the spread win over the server's answer; only bytes prefers the server's
    // figure and falls back to the local one.
    anotar(db, 'nube', {
      ...recibida,
      taken_at: tomadaEn,
      origin: origen,
      bytes: recibida.bytes ?? bytes,
      sha256,
    });
    anotarExito(db, en);
  });
  log.info(`${inicio} sha256=${sha256} resultado=ok`);
  return { ok: true, bytes, sha256, recibidaEn: recibida.received_at, noIncluido };
}
