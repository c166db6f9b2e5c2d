// Whether the invoices reach the tax agency and, where they do not, why: for the owner, before he asks.
import { fechaES } from '../../../comun/dias.ts';
import type { RegistroVerifactu, SituacionVerifactu } from '../../../comun/tipos/verifactu.ts';
import type { Base } from '../../db/sqlite.ts';
import type { Fallo } from '../../utils/fallo.ts';
import { ymdLocal } from '../../utils/fechas.ts';
import { entornoDeLaAgencia } from './AeatSoapClient.ts';
import { certificadoDelLocal, describirCertificado } from './certificado.ts';
import { emisorYSistema } from './contenidoRegistro.ts';
import { enviosDebidos } from './enviosDebidos.ts';
import { conDirecto, verifactuActivo } from './estado.ts';
import { modoPropio } from './facturaService.ts';

export function situacionVerifactu(db: Base): SituacionVerifactu {
  const activo = verifactuActivo(db);
  const directo = conDirecto(db);
  const { registros } = db.sql.get<{ registros: number }>`
    SELECT count(*) AS registros FROM verifactu_registros WHERE estado = 'PENDING'` as { registros: number };
  const sinRegistro = directo ? enviosDebidos(db) : [];
  // Those that have no record yet come after all that have one.
  const primero =
    db.sql
      .get<RegistroVerifactu>`SELECT * FROM verifactu_registros WHERE estado = 'PENDING' ORDER BY id LIMIT 1` ??
    sinRegistro[0];
  const ultimo = db.sql.get<RegistroVerifactu>`SELECT estado, max(id) AS id FROM verifactu_registros
    WHERE estado IN ('SYNCHRONIZED', 'ERROR') GROUP BY estado ORDER BY id DESC LIMIT 1`;
  return {
    activo,
    factura: directo ? 'aeat' : modoPropio(db) ? 'local' : 'proveedor',
    entorno: entornoDeLaAgencia(db),
    impedimento: activo && directo ? impedimento(db) : null,
    esperan: registros + sinRegistro.length,
    desde: primero?.created_at ?? null,
    ultimo_error: primero?.ultimo_error ?? sinRegistro[0]?.ultimo_error ?? null,
    ultima: ultimo ? (ultimo.estado === 'SYNCHRONIZED' ? 'aceptada' : 'rechazada') : null,
  };
}

/** What the settings lack for a record to be made and to leave. */
function impedimento(db: Base): string | null {
  try {
    emisorYSistema(db);
    const { caducado, validoHasta } = describirCertificado(certificadoDelLocal(db));
    return caducado ? `El certificado caducó el ${fechaES(ymdLocal(new Date(validoHasta)))}.` : null;
  } catch (error) {
    const { status, message } = error as Fallo;
    if (status !== 400) throw error;
    return message;
  }
}
