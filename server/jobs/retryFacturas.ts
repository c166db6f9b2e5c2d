// Tries again the orders that their outside provider has not taken, in the order in which they were paid.
import { setImmediate as otroTurno } from 'node:timers/promises';
import type { Base } from '../db/sqlite.ts';
import { enviosDebidos } from '../services/verifactu/enviosDebidos.ts';
import { getFactura, intentarFacturar, modoPropio } from '../services/verifactu/facturaService.ts';
import type { ServidorIo } from '../utils/io.ts';
import { cadaCierto } from '../utils/segundoPlano.ts';
import { descansa } from './descanso.ts';

export const iniciarReintentosFacturas = (db: Base, io: ServidorIo): (() => void) =>
  cadaCierto('factura', 60_000, () => ejecutarCicloReintentoFacturas(db, io));

/** A newer order is never sent while an older one is still owed. */
export async function ejecutarCicloReintentoFacturas(db: Base, io: ServidorIo | null): Promise<void> {
  if (modoPropio(db)) return;
  for (const { pedido_id: id, metodo, ...envio } of enviosDebidos(db)) {
    if (descansa(envio)) return;
    await intentarFacturar(db, io, id, metodo);
    // Signing never waits, so a long backlog would keep every screen waiting.
    await otroTurno();
    if (!db.isOpen || getFactura(db, id)?.estado !== 'enviado') return;
  }
}
