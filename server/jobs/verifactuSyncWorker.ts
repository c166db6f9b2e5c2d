// Sends the records to the tax agency in the order of their chain: none leaves while an older one is pending, unless
// that one meets Fault after Fault.
import type { EnvioDeRegistro, RegistroVerifactu } from '../../comun/tipos/verifactu.ts';
import type { Base } from '../db/sqlite.ts';
import { getPedidoCompleto } from '../services/pedidos/lectura/pedidoCompleto.ts';
import { enviarRegistro, FalloSoap, type Veredicto } from '../services/verifactu/AeatSoapClient.ts';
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
  // Those that met a Fault in this pass, and the last of them that it has gone past.
  const atascados = new Set<number>();
  let pasado = 0;
  while (verifactuActivo(db)) {
    const registro = db.sql.get<RegistroVerifactu>`SELECT * FROM verifactu_registros
      WHERE estado = 'PENDING' AND id > ${pasado} ORDER BY id LIMIT 1`;
    if (!registro || (!atascados.size && descansa(registro))) return;
    const { id, fallos_soap } = registro;
    // It stands before the send, which a stop may cut short.
    db.sql.run`UPDATE verifactu_registros SET pudo_llegar = 1 WHERE id = ${id}`;
    const veredicto = await enviarRegistro(db, registro).catch((fallo: unknown) => ({ fallo }));
    if (!db.isOpen) return;

    if (!('fallo' in veredicto)) {
      resolver(db, io, registro, veredicto);
      // The agency works. Those that met a Fault go once more, in case it did not work then.
      if (veredicto.ok) pasado = 0;
      continue;
    }
    const { fallo } = veredicto;
    const esElPrimero = !pasado;
    anotarFallo(db, io, registro, fallo, esElPrimero);
    if (!(fallo instanceof FalloSoap)) return;
    // Until then the agency may be at fault, even if it has let another through.
    if (esElPrimero && fallos_soap < MAX_FALLOS_SOAP) return;
    if (atascados.has(id)) {
      // Others get through and it does not.
      resolver(db, io, registro, { ok: false, motivo: fallo.message });
    } else {
      atascados.add(id);
      pasado = id;
    }
  }
}

/** Only the first in line counts its Faults: while nothing gets through, those of the others say nothing of them. */
function anotarFallo(
  db: Base,
  io: ServidorIo,
  { id, pedido_id, intentos, fallos_soap, pudo_llegar }: RegistroVerifactu,
  fallo: unknown,
  esElPrimero: boolean,
): void {
  const error = mensajeDe(fallo);
  db.sql
    .run`UPDATE verifactu_registros SET intentos = ${intentosTras(fallo, intentos)}, ultimo_error = ${error},
      fallos_soap = ${fallos_soap + Number(esElPrimero && fallo instanceof FalloSoap)},
      pudo_llegar = ${fallo instanceof SinRespuesta ? 1 : pudo_llegar}, updated_at = datetime('now')
    WHERE id = ${id}`;
  io.emit('verifactu:actualizado', { id, pedido_id, estado: 'ERROR', error });
}

/** A refused record is not sent again: it would fare no better, and it would hold back every later invoice for good. */
function resolver(
  db: Base,
  io: ServidorIo,
  { id, pedido_id, factura_sustituida }: RegistroVerifactu,
  veredicto: Veredicto,
): void {
  const anunciar = (envio: EnvioDeRegistro) => io.emit('verifactu:actualizado', envio);
  if (veredicto.ok) {
    db.sql.run`UPDATE verifactu_registros SET estado = 'SYNCHRONIZED', csv_rvs = ${veredicto.csvRvs},
      updated_at = datetime('now') WHERE id = ${id}`;
    anunciar({ id, pedido_id, estado: 'SYNCHRONIZED' });
  } else {
    db.sql.run`UPDATE verifactu_registros SET estado = 'ERROR', ultimo_error = ${veredicto.motivo},
      updated_at = datetime('now') WHERE id = ${id}`;
    anunciar({ id, pedido_id, estado: 'ERROR', error: veredicto.motivo });
  }
  // Its order no longer shows as invoiced, or no longer as refused.
  const pedido = veredicto.ok && !factura_sustituida ? null : getPedidoCompleto(db, pedido_id);
  if (pedido) io.emit('pedido:actualizado', pedido);
}
