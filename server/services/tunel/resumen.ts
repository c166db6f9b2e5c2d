/*
 * Joins the settings stored in the base with what the running parts of the tunnel report at the
 * moment of the call. Nothing is kept between calls, so each one reads afresh. The id and the
 * token leave here only as one yes or no, true when both are set.
 */
import type { ResumenTunel } from '../../../comun/tipos/tunel.ts';
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from '../config/configService.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import { leerAjustes } from './ajustes.ts';
import type { Tunel } from './iniciarTunel.ts';

/** The whole link at a glance, for the settings screen. It holds no secret. */
export function resumenDelTunel(db: Base, tunel: Tunel): ResumenTunel {
  const { ajustes, faltan } = leerAjustes(db);
  return {
    servidor: ajustes.host,
    tunel: tunel.supervisor.obtenerEstado(),
    sincronizacion: tunel.sincronizador.resumen(),
    faltan,
    impresora: tunel.monitor.actual(),
    listener: tunel.listener.estado(),
    urlsBloqueadas: { dominios: tunel.bloqueo.dominios(), ignoradas: tunel.bloqueo.ignoradas() },
    identificado: !!getConfig(db, 'slave_id') && !!getConfig(db, 'slave_token'),
    dadoDeAlta: masterConfigurado(db),
  };
}
