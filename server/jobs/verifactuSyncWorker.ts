// Sends the records to the tax agency in the order of their chain: none leaves while an older one is pending.
import type { EnvioDeRegistro, RegistroVerifactu } from '../../comun/tipos/verifactu.ts';
import type { Base } from '../db/sqlite.ts';
import { getPedidoCompleto } from '../services/pedidos/pedidoCompleto.ts';
import { enviarRegistro } from '../services/verifactu/AeatSoapClient.ts';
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

async function pasada(db: Base, io: ServidorIo): Promise<void> {
  while (verifactuActivo(db)) {
    const registro = db.sql.get<RegistroVerifactu>`
      SELECT * FROM verifactu_registros WHERE estado = 'PENDING' ORDER BY id LIMIT 1`;
    if (!registro || descansa(registro)) return;
    const { id, pedido_id, factura_sustituida } = registro;
    const anunciar = (envio: EnvioDeRegistro) => io.emit('verifactu:actualizado', envio);
    // It stands before the send, which a stop may cut short.
    db.sql.run`UPDATE verifactu_registros SET pudo_llegar = 1 WHERE id = ${id}`;
    const veredicto = await enviarRegistro(db, registro).catch((fallo: unknown) => ({ fallo }));
    if (!db.isOpen) return;

    if ('fallo' in veredicto) {
      const error = mensajeDe(veredicto.fallo);
      const pudoLlegar = veredicto.fallo instanceof SinRespuesta ? 1 : registro.pudo_llegar;
      db.sql.run`UPDATE verifactu_registros SET intentos = intentos + 1, ultimo_error = ${error},
        pudo_llegar = ${pudoLlegar}, updated_at = datetime('now') WHERE id = ${id}`;
      return void anunciar({ id, pedido_id, estado: 'ERROR', error });
    }
    if (veredicto.ok) {
      db.sql.run`UPDATE verifactu_registros SET estado = 'SYNCHRONIZED', csv_rvs = ${veredicto.csvRvs},
        updated_at = datetime('now') WHERE id = ${id}`;
      anunciar({ id, pedido_id, estado: 'SYNCHRONIZED' });
    } else {
      // Sent again it would fare no better, and it would hold back every later invoice for good.
      db.sql.run`UPDATE verifactu_registros SET estado = 'ERROR', ultimo_error = ${veredicto.motivo},
        updated_at = datetime('now') WHERE id = ${id}`;
      anunciar({ id, pedido_id, estado: 'ERROR', error: veredicto.motivo });
    }
    // Its order no longer shows as invoiced, or no longer as refused.
    const pedido = veredicto.ok && !factura_sustituida ? null : getPedidoCompleto(db, pedido_id);
    if (pedido) io.emit('pedido:actualizado', pedido);
  }
}
