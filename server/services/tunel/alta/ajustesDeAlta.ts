// The settings that an enrolment writes, and puts back when it is undone.
import type { AltaAceptada, AltaRechazada, Identidad } from '../../../../comun/tipos/tunel.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { getConfig, setConfig } from '../../config/configService.ts';
import {
  CLAVES_DEL_PAQUETE,
  cambiaIdentidad,
  type Entrada,
  interpretarPaquete,
  type Rechazo,
  rechazo,
} from './enrolamiento.ts';

export type Alta = AltaAceptada | (Rechazo & AltaRechazada & { status: number });

const CLAVES = [...CLAVES_DEL_PAQUETE, 'tunel_ssh_user', 'tunel_webhook_port'];

/** Two enrolments at once would mix their values, and undoing the first would wipe out the second. */
export const ALTA_EN_CURSO: Alta = {
  ...rechazo('Ya hay un enrolamiento en curso: espera a que termine.'),
  status: 409,
  codigo: 'ENROLAMIENTO_EN_CURSO',
};

/** A package brings no key and has no steps to follow: its values are stored, all or none. */
export function aplicarPaquete(db: Base, entrada: unknown, reemplazar: boolean): Alta {
  const paquete = interpretarPaquete(entrada);
  if (!paquete.ok) return { ...paquete, status: 400 };
  const conflicto = conflictoDeIdentidad(db, paquete.resumen);
  if (conflicto && !reemplazar) return conflicto;
  return transaccion(db, () => {
    guardarAjustes(db, paquete.valores);
    anotarAlta(db, Date.now());
    return { ok: true, resumen: paquete.resumen, reemplazado: !!conflicto };
  });
}

/** The refusal that asks the owner before this PC becomes another's. */
export function conflictoDeIdentidad(db: Base, { host, slaveId }: Identidad): Alta | undefined {
  const actual = { host: getConfig(db, 'tunel_master_host') ?? '', slaveId: getConfig(db, 'slave_id') ?? '' };
  const nuevo = { host, slaveId };
  if (!cambiaIdentidad(actual, nuevo)) return;
  return {
    ...rechazo(
      'Este equipo ya está dado de alta en otro master o con otro ID. Confirma que quieres sustituirlo.',
    ),
    status: 409,
    codigo: 'ENROLAMIENTO_DISTINTO',
    actual,
    nuevo,
  };
}

/** A token that this machine cannot read counts as empty. */
export const leerAjustesDeAlta = (db: Base): Entrada[] =>
  CLAVES.map((clave) => ({ clave, valor: getConfig(db, clave) ?? '' }));

export const guardarAjustes = (db: Base, valores: Entrada[]): void =>
  transaccion(db, () => {
    for (const { clave, valor } of valores) setConfig(db, clave, valor, { secret: clave === 'slave_token' });
  });

/** It writes only what differs, so a base that took none of the new values does not hold the undoing up. */
export const restaurarAjustes = (db: Base, valores: Entrada[]): void =>
  guardarAjustes(
    db,
    valores.filter(({ clave, valor }) => valor !== (getConfig(db, clave) ?? '')),
  );

export const anotarAlta = (db: Base, ahora: number): void =>
  setConfig(db, 'tunel_alta_en', new Date(ahora).toISOString());
