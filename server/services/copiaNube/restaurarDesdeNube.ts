// Brings a copy back from the central server and stages it. The restart that applies it is the caller's.
import { join } from 'node:path';
import type { CualCopia, RestauracionDeLaNube } from '../../../comun/tipos/copiaNube.ts';
import type { Base } from '../../db/sqlite.ts';
import { type Fallo, fallo } from '../../utils/fallo.ts';
import { sha256Archivo } from '../../utils/huella.ts';
import { esCopiaDeLaNube, prepararRestauracion } from '../copias/prepararRestauracion.ts';
import type { Log } from '../tunel/logger.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import type { DescargaMaster } from '../tunel/protocolo/peticionMaster.ts';
import { carpetaTemporal } from './carpetaTemporal.ts';

export interface MediosDeRestauracion {
  db: Base;
  dataDir: string;
  directorioTemporal: string;
  cliente: Pick<ClienteMaster, 'descargarCopiaNube'>;
  log: Log;
}

/**
 * Nothing is staged until the file has passed three checks in turn: a well-formed signature, a
 * matching hash and a recognised content. A failure at any step is thrown, and the downloaded file
 * is removed on every way out.
 */
export async function traerCopia(
  medios: MediosDeRestauracion,
  cual: CualCopia,
): Promise<RestauracionDeLaNube> {
  const { carpeta, limpiar } = await carpetaTemporal(medios.directorioTemporal, 'tavol-copia-descargada-');
  try {
    const ruta = join(carpeta, 'copia-nube.sqlite');
    const descarga = await medios.cliente.descargarCopiaNube(cual, ruta);
    if (!descarga.ok) throw falloDeDescarga(descarga, cual);
    const { bytes, tomadaEn, origen, recibidaEn } = descarga;
    // The pattern below admits lowercase only and the comparison with the file's hash is exact, so
    // case and stray spaces are evened out first. A missing signature fails the pattern and ends
    // as SIN_FIRMA.
    const sha256 = descarga.sha256?.trim().toLowerCase() ?? '';
    if (!/^[0-9a-f]{64}$/.test(sha256))
      throw fallo(
        'El master no ha enviado la firma (SHA-256) de la copia: no se restaura nada.',
        502,
        'SIN_FIRMA',
      );
    // The hash is taken from the file on disk, so it covers the writing as well as the transfer.
    if ((await sha256Archivo(ruta)) !== sha256) {
      const mensaje =
        'La copia llegó dañada del master (la firma no coincide): no se restaura nada. Inténtalo de nuevo.';
      throw fallo(mensaje, 502, 'FIRMA_DISTINTA');
    }
    // A matching hash only proves that the file arrived as it was sent, not that it is a copy that
    // can be restored.
    if (!(await esCopiaDeLaNube(ruta)))
      throw fallo('Lo que ha enviado el master no es una copia de seguridad de Tavol.', 502, 'NO_ES_SQLITE');
    const preparada = await prepararRestauracion(medios, ruta);
    const nombre = cual === 'previous' ? 'anterior' : 'última';
    medios.log.info(
      `copia-nube: descargada la ${nombre} copia del master (bytes=${bytes} sha256=${sha256}) y preparada su restauración`,
    );
    return { ...preparada, descargada: { cual, bytes, sha256, tomadaEn, origen, recibidaEn } };
  } finally {
    // The download goes even after a success, so the staged restore cannot depend on `ruta` once
    // this function has returned.
    await limpiar();
  }
}

/**
 * The order of the tests decides the answer. The DISCO test stands before the one for a missing
 * status, so a failure to write here is not reported as a lost connection even if it brings no
 * status.
 */
function falloDeDescarga({ status, clase, error }: DescargaMaster & { ok: false }, cual: CualCopia): Fallo {
  if (status === 404) {
    const falta = cual === 'previous' ? 'no tiene una copia anterior' : 'todavía no tiene ninguna copia';
    return fallo(`El master ${falta} de este local.`, 404, 'SIN_COPIA');
  }
  if (clase === 'auth')
    return fallo('El master no acepta las credenciales de este equipo. Avisa a soporte.', 409, 'AUTH');
  if (status === 413)
    return fallo('La copia que tiene el master es más grande de lo esperado.', 502, 'DEMASIADO_GRANDE');
  if (error?.code === 'DISCO')
    return fallo(`No se ha podido guardar la copia en este equipo: ${error.message}`, 500, 'DISCO');
  if (!status)
    return fallo('No hay conexión con el master. Inténtalo de nuevo en un momento.', 503, error?.code);
  // A server error passes on as 503 and the other statuses left as 502: a 500 from the master
  // gives 503, a 429 gives 502.
  return fallo(
    `El master no ha podido darnos la copia (${status}).`,
    status >= 500 ? 503 : 502,
    error?.code || 'MASTER',
  );
}
