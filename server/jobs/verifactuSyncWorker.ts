// Sends the records to the tax agency in the order of their chain: none leaves while an older one is pending.
import type { EnvioDeRegistro, RegistroVerifactu } from '../../comun/tipos/verifactu.ts';
import { type Base, transaccion } from '../db/sqlite.ts';
import { getPedidoCompleto } from '../services/pedidos/pedidoCompleto.ts';
import { enviarRegistro, FalloSoap } from '../services/verifactu/AeatSoapClient.ts';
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

/** One more Fault, and the record may be the only one that the agency does not take. */
const MAX_FALLOS_SOAP = 4;

async function pasada(db: Base, io: ServidorIo): Promise<void> {
  // Those that met a Fault in this pass, which has gone on to the records behind them.
  const atascados: RegistroVerifactu[] = [];
  while (verifactuActivo(db)) {
    const registro = db.sql.get<RegistroVerifactu>`SELECT * FROM verifactu_registros
      WHERE estado = 'PENDING' AND id > ${atascados.at(-1)?.id ?? 0} ORDER BY id LIMIT 1`;
    if (!registro || (!atascados.length && descansa(registro))) return;
    const { id, pedido_id, factura_sustituida } = registro;
    const anunciar = (envio: EnvioDeRegistro) => io.emit('verifactu:actualizado', envio);
    // It stands before the send, which a stop may cut short.
    db.sql.run`UPDATE verifactu_registros SET pudo_llegar = 1 WHERE id = ${id}`;
    const veredicto = await enviarRegistro(db, registro).catch((fallo: unknown) => ({ fallo }));
    if (!db.isOpen) return;

    if ('fallo' in veredicto) {
      const { fallo } = veredicto;
      const error = mensajeDe(fallo);
      const pudoLlegar = fallo instanceof SinRespuesta ? 1 : registro.pudo_llegar;
      const suyo = fallo instanceof FalloSoap && !atascados.length;
      db.sql.run`UPDATE verifactu_registros SET intentos = intentos + 1, ultimo_error = ${error},
        fallos_soap = fallos_soap + ${Number(suyo)}, pudo_llegar = ${pudoLlegar}, updated_at = datetime('now')
        WHERE id = ${id}`;
      anunciar({ id, pedido_id, estado: 'ERROR', error });
      if (!(fallo instanceof FalloSoap) || (suyo && registro.fallos_soap < MAX_FALLOS_SOAP)) return;
      atascados.push({ ...registro, ultimo_error: error });
      continue;
    }
    // Sent again, a refused record would fare no better, and it would hold back every later invoice for good. Once a
    // later one gets through, so would those that are stuck: the Fault was about them.
    const rechazados = veredicto.ok ? atascados.splice(0) : [{ ...registro, ultimo_error: veredicto.motivo }];
    transaccion(db, () => {
      if (veredicto.ok) {
        db.sql.run`UPDATE verifactu_registros SET estado = 'SYNCHRONIZED', csv_rvs = ${veredicto.csvRvs},
          updated_at = datetime('now') WHERE id = ${id}`;
      }
      for (const rechazado of rechazados) {
        db.sql.run`UPDATE verifactu_registros SET estado = 'ERROR', ultimo_error = ${rechazado.ultimo_error},
          updated_at = datetime('now') WHERE id = ${rechazado.id}`;
      }
    });
    if (veredicto.ok) anunciar({ id, pedido_id, estado: 'SYNCHRONIZED' });
    for (const { id, pedido_id, ultimo_error } of rechazados) {
      anunciar({ id, pedido_id, estado: 'ERROR', error: `${ultimo_error}` });
    }
    // Their orders no longer show as invoiced, or no longer as refused.
    const cambiados = [...rechazados, ...(factura_sustituida ? [registro] : [])];
    for (const cambiado of new Set(cambiados.map(({ pedido_id }) => pedido_id))) {
      const pedido = getPedidoCompleto(db, cambiado);
      if (pedido) io.emit('pedido:actualizado', pedido);
    }
  }
}
