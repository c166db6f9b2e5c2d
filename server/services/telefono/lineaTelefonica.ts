// The phone line as the screens see it: the filter's state, and whether calls can reach this PC at all.
import type { EstadoTelefono, SaturacionReanudada } from '../../../comun/tipos/telefono.ts';
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import type { Reloj } from '../../utils/reloj.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { evaluar, reanudarSaturacion } from './telefonoService.ts';

/** A short cut alarms nobody. */
const MARGEN_SIN_CONEXION_MS = 30_000;

interface Dependencias {
  db: Base;
  io: Pick<ServidorIo, 'emit'>;
  reloj: Pick<Reloj, 'ahora'>;
  /** This PC is enrolled with the central server, and its link is down at this moment. */
  enlaceCaido(): boolean;
}

export type LineaTelefonica = ReturnType<typeof crearLineaTelefonica>;

export function crearLineaTelefonica({ db, io, reloj, enlaceCaido }: Dependencias) {
  let caidoDesde: number | undefined;
  let ultimaEmitida = '';

  function avisoDeConexion(): Pick<EstadoTelefono, 'sin_conexion'> {
    const caido = intentar('[telefono] no se pudo comprobar la conexión:', enlaceCaido);
    caidoDesde = caido ? (caidoDesde ?? reloj.ahora()) : undefined;
    const perdido = caidoDesde !== undefined && reloj.ahora() - caidoDesde >= MARGEN_SIN_CONEXION_MS;
    return perdido ? { sin_conexion: true } : {};
  }

  const estado = (): EstadoTelefono => ({ ...evaluar(db), ...avisoDeConexion() });

  function emitirSiCambia(): EstadoTelefono {
    const actual = estado();
    const clave = [
      actual.estado,
      actual.pendientes,
      actual.umbral,
      actual.reabrir,
      actual.sin_conexion,
    ].join();
    if (clave !== ultimaEmitida) io.emit('telefono:estado', actual);
    ultimaEmitida = clave;
    return actual;
  }

  function reanudar(): SaturacionReanudada {
    const resultado = { ...reanudarSaturacion(db), ...avisoDeConexion() };
    emitirSiCambia();
    return resultado;
  }

  return { estado, emitirSiCambia, reanudar };
}
