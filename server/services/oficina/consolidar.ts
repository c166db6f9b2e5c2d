// Turns marks into changes. A mark is read, built and deleted without a wait in between; only an invoice's PDF is
// waited for, beforehand.
import { setImmediate as otroTurno } from 'node:timers/promises';
import { type Base, motivoDeFallo, transaccion } from '../../db/sqlite.ts';
import type { Lector } from '../../lector/lector.ts';
import { enFila } from '../../utils/enFila.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { Reloj } from '../../utils/reloj.ts';
import type { Log } from '../tunel/logger.ts';
import { guardarCambio, pasadoDe } from './cambios.ts';
import { marcarAtrasos, oficinaActiva } from './marcas.ts';
import { construirRegistro, type RegistroDeOficina } from './oficinaPayloads.ts';
import { esPasajero, pdfDeRegistro } from './pdfDeRegistro.ts';
import { leerPropia } from './registros/factura.ts';

/** One commit and one turn of the loop for this many. */
const MARCAS_POR_TANDA = 25;

export interface Taller {
  db: Base;
  lector: Pick<Lector, 'cuerpo'>;
  log: Log;
  reloj: Reloj;
}

interface Marca {
  fila: number;
  tipo: string;
  ref: string;
}

/** The PDF of an invoice with the state in which it was drawn, or why there is none. */
type Dibujo = { pdf: Buffer | null; estado: string } | { error: unknown };

/** One at a time: two at once could store an older state under the greater `seq`. */
export const consolidar = (taller: Taller): Promise<void> =>
  enFila(taller.db, 'oficina', async () => {
    const { db, reloj } = taller;
    if (oficinaActiva(db)) await marcarAtrasos(db, reloj.ahora());
    for (let tras = 0; oficinaActiva(db); await otroTurno()) {
      const marcas = db.sql.all<Marca>`SELECT rowid AS fila, tipo, ref FROM oficina_marcas
        WHERE rowid > ${tras} ORDER BY rowid LIMIT ${MARCAS_POR_TANDA}`;
      if (marcas.length) await consolidarTanda(taller, marcas);
      if (marcas.length < MARCAS_POR_TANDA) return;
      tras = Math.max(...marcas.map(({ fila }) => fila));
    }
  });

async function consolidarTanda(taller: Taller, marcas: Marca[]): Promise<void> {
  const { db, log, reloj } = taller;
  const dibujos = new Map<Marca, Dibujo>();
  for (const marca of marcas.filter(({ tipo }) => tipo === 'factura')) {
    dibujos.set(marca, await dibujar(taller, marca.ref).catch((error: unknown) => ({ error })));
    if (!oficinaActiva(db)) return;
  }
  transaccion(db, () => {
    for (const marca of marcas) {
      const { tipo, ref } = marca;
      let registro: RegistroDeOficina | null | 'cambiada' = null;
      try {
        registro = construir(db, marca, dibujos.get(marca));
      } catch (error) {
        // A failing disk undoes the whole batch, and spends none of its marks.
        if (motivoDeFallo(error)) throw error;
        log.error(`oficina: no se pudo preparar ${tipo} ${ref}: ${mensajeDe(error)}`);
        if (esPasajero(error)) continue;
      }
      // The write found its mark already there and added none, so this one stays for another pass.
      if (registro === 'cambiada') continue;
      db.sql.run`DELETE FROM oficina_marcas WHERE tipo = ${tipo} AND ref = ${ref}`;
      if (registro) guardarCambio(db, registro, reloj.ahora());
    }
  });
}

async function dibujar({ db, lector }: Taller, ref: string): Promise<Dibujo> {
  const estado = estadoDeFactura(db, ref);
  return { estado, pdf: await pdfDeRegistro(db, lector, ref) };
}

/** An own invoice's row counts too: an edit may change its paper and nothing else of its record. */
const estadoDeFactura = (db: Base, ref: string): string =>
  JSON.stringify([
    construirRegistro(db, 'factura', ref),
    ref[0] === 'f' && leerPropia(db, Number(ref.slice(1))),
  ]);

function construir(db: Base, { tipo, ref }: Marca, dibujo: Dibujo | undefined) {
  if (!dibujo) return construirRegistro(db, tipo, ref, pasadoDe(db, tipo, ref));
  if ('error' in dibujo) throw dibujo.error;
  if (dibujo.estado !== estadoDeFactura(db, ref)) return 'cambiada';
  const registro = construirRegistro(db, tipo, ref);
  if (registro && dibujo.pdf?.length) registro.item.pdf_base64 = dibujo.pdf.toString('base64');
  return registro;
}
