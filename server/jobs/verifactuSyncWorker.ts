// Sends the records to the tax agency in the order of their chain: none leaves while an older one is pending.
import type { EnvioDeRegistro, RegistroVerifactu } from '../../comun/tipos/verifactu.ts';
import { type Base, transaccion } from '../db/sqlite.ts';
import { getPedidoCompleto } from '../services/pedidos/pedidoCompleto.ts';
import { enviarRegistro, FalloSoap } from '../services/verifactu/AeatSoapClient.ts';
import { intentosTras } from '../services/verifactu/contrato.ts';
import { verifactuActivo } from '../services/verifactu/estado.ts';
import { SinRespuesta } from '../services/verifactu/salida.ts';
import { mensajeDe } from '../utils/fallo.ts';
import type { ServidorIo } from '../utils/io.ts';
import { cadaCierto, fueraDePeticion } from '../utils/segundoPlano.ts';
import { descansa } from './descanso.ts';

export const iniciarSincronizacionVerifactu = (db: Base, io: ServidorIo): (() => void) =>
  cadaCierto('verifactu-sync', 60_000, () => ejecutarCicloSincronizacion(db, io));

const enCurso = new WeakMap<Base, Promise<void>>();

/** Whoever asks while a pass runs joins it. */
export const ejecutarCicloSincronizacion = (db: Base, io: ServidorIo): Promise<void> =>
  enCurso.getOrInsertComputed(db, () => fueraDePeticion(pasada, db, io).finally(() => enCurso.delete(db)));

/** After this many Faults the next one may be about the record itself, and the others are tried too. */
const MAX_FALLOS_SOAP = 4;

async function pasada(db: Base, io: ServidorIo): Promise<void> {
  // Those that met a Fault in this pass, which has gone on to the records behind them.
  const atascados: RegistroVerifactu[] = [];
  while (verifactuActivo(db)) {
    const registro = db.sql.get<RegistroVerifactu>`SELECT * FROM verifactu_registros
      WHERE estado = 'PENDING' AND id > ${atascados.at(-1)?.id ?? 0} ORDER BY id LIMIT 1`;
    if (!registro || (!atascados.length && descansa(registro))) return;
    // It stands before the send, which a stop may cut short.
    db.sql.run`UPDATE verifactu_registros SET pudo_llegar = 1 WHERE id = ${registro.id}`;
    const veredicto = await enviarRegistro(db, registro).catch((fallo: unknown) => ({ fallo }));
    if (!db.isOpen) return;

    if ('fallo' in veredicto) {
      const { fallo } = veredicto;
      const esElPrimero = !atascados.length;
      const fallido = anotarFallo(db, io, registro, fallo, esElPrimero);
      if (!(fallo instanceof FalloSoap)) return;
      if (esElPrimero && registro.fallos_soap < MAX_FALLOS_SOAP) return;
      atascados.push(fallido);
    } else if (veredicto.ok) {
      // The agency works, so the Faults were about those records: sent again, they would meet another.
      resolver(db, io, atascados.splice(0), { registro, csvRvs: veredicto.csvRvs });
    } else {
      // Sent again it would fare no better, and it would hold back every later invoice for good.
      resolver(db, io, [{ ...registro, ultimo_error: veredicto.motivo }]);
    }
  }
}

/** Only the first in line counts its Faults: while nothing gets through, those of the others say nothing of them. */
function anotarFallo(
  db: Base,
  io: ServidorIo,
  registro: RegistroVerifactu,
  fallo: unknown,
  esElPrimero: boolean,
): RegistroVerifactu {
  const { id, pedido_id, intentos, fallos_soap, pudo_llegar } = registro;
  const error = mensajeDe(fallo);
  db.sql
    .run`UPDATE verifactu_registros SET intentos = ${intentosTras(fallo, intentos)}, ultimo_error = ${error},
      fallos_soap = ${fallos_soap + Number(esElPrimero && fallo instanceof FalloSoap)},
      pudo_llegar = ${fallo instanceof SinRespuesta ? 1 : pudo_llegar}, updated_at = datetime('now')
    WHERE id = ${id}`;
  io.emit('verifactu:actualizado', { id, pedido_id, estado: 'ERROR', error });
  return { ...registro, ultimo_error: error };
}

function resolver(
  db: Base,
  io: ServidorIo,
  rechazados: RegistroVerifactu[],
  aceptado?: { registro: RegistroVerifactu; csvRvs: string | null },
): void {
  transaccion(db, () => {
    if (aceptado) {
      db.sql.run`UPDATE verifactu_registros SET estado = 'SYNCHRONIZED', csv_rvs = ${aceptado.csvRvs},
        updated_at = datetime('now') WHERE id = ${aceptado.registro.id}`;
    }
    for (const { id, ultimo_error } of rechazados) {
      db.sql.run`UPDATE verifactu_registros SET estado = 'ERROR', ultimo_error = ${ultimo_error},
        updated_at = datetime('now') WHERE id = ${id}`;
    }
  });
  const anunciar = (envio: EnvioDeRegistro) => io.emit('verifactu:actualizado', envio);
  if (aceptado) {
    const { id, pedido_id } = aceptado.registro;
    anunciar({ id, pedido_id, estado: 'SYNCHRONIZED' });
  }
  for (const { id, pedido_id, ultimo_error } of rechazados) {
    anunciar({ id, pedido_id, estado: 'ERROR', error: `${ultimo_error}` });
  }
  // Their orders no longer show as invoiced, or no longer as refused.
  const cambiados = aceptado?.registro.factura_sustituida ? [...rechazados, aceptado.registro] : rechazados;
  for (const id of new Set(cambiados.map(({ pedido_id }) => pedido_id))) {
    const pedido = getPedidoCompleto(db, id);
    if (pedido) io.emit('pedido:actualizado', pedido);
  }
}
