// A cancelled invoice keeps its number and its lines, and is worth nothing. It may be issued again as a new one.
import { DEVOLUCIONES, type FacturaCompleta } from '../../../comun/tipos/factura.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { hoyYMD } from '../../utils/fechas.ts';
import { devolverEfectivo } from '../caja/devoluciones.ts';
import { descontarDevolucionWeb } from '../pedidos/borrados/devolucionWeb.ts';
import { exigirSinFacturaFuera } from '../verifactu/facturadoFuera.ts';
import { leerAjustes } from './ajustes.ts';
import { registrar } from './auditoria.ts';
import { errorDatos } from './calculo.ts';
import { type CambiosRecibidos, cambiosNormalizados, conSuFicha } from './contenido.ts';
import { exigirFactura, foto, insertar, vigenteDePedido, vigenteSinPedido } from './registroFacturas.ts';
import { limpiar } from './textos.ts';

/**
 * Everything is checked before the transaction opens; inside it, the invoice, the refund and the
 * trail are saved together or not at all. A wrong state answers 409, wrong data 400.
 */
export function anular(
  db: Base,
  facturaId: number,
  datos: { motivo?: unknown; devolucion?: unknown },
): FacturaCompleta {
  const factura = exigirFactura(db, facturaId);
  // Read before the UPDATE sets the amounts to zero: the refund and the trail below need `factura`
  // and `total` as they were.
  const { id, estado, total } = factura;
  if (estado === 'anulada') throw fallo('La factura ya está anulada', 409);
  if (estado === 'modificada') throw fallo('Esta factura ya fue sustituida por otra: anula esa', 409);
  const motivo = limpiar(datos.motivo, 300);
  if (!motivo) throw errorDatos('Indica el motivo de la anulación');
  // No refund at all is fine and is stored as null; a value outside `DEVOLUCIONES` is refused by
  // the next line instead of being taken for none.
  const devolucion = DEVOLUCIONES.find((conocida) => conocida === datos.devolucion) ?? null;
  if (datos.devolucion && !devolucion) throw errorDatos('La devolución no es válida');
  return transaccion(db, () => {
    // Has to come before the UPDATE, or the trail would show the zeros as the earlier state.
    const antes = foto(db, id);
    // SQL reads the old row for each assignment, so `total_original` gets the amount although
    // `total` becomes 0 in the same statement: 1210 ends as 1210 and 0.
    db.sql
      .run`UPDATE fact_facturas SET estado = 'anulada', total_original = total, base = 0, iva = 0, total = 0,
        desglose_json = '[]', anulada_at = datetime('now'), motivo = ${motivo}, devolucion = ${devolucion},
        updated_at = datetime('now')
      WHERE id = ${id}`;
    // Only this kind of refund takes cash out of the till; the next step runs for whichever kind
    // was chosen.
    if (devolucion === 'salida_caja') devolverEfectivo(db, factura, limpiar(motivo, 200));
    if (devolucion) descontarDevolucionWeb(db, factura);
    registrar(db, 'anular', factura, {
      motivo,
      antes,
      despues: { estado: 'anulada', devolucion, total_anulado: total },
    });
    // A refund gets a row of its own besides the cancellation, with the amount from before the
    // zeros.
    if (devolucion)
      registrar(db, 'devolucion', factura, { motivo, despues: { tipo: devolucion, importe: total } });
    return exigirFactura(db, id);
  });
}

/** «Volver a emitir»: a new invoice of today with the content of a cancelled one, corrected or not. */
export function rehacer(
  db: Base,
  facturaId: number,
  cambios: CambiosRecibidos,
  { motivo }: { motivo?: unknown } = {},
): FacturaCompleta {
  // The cancelled invoice is only read here, never changed; the new one points back to it through
  // `rehecha_de_id`.
  const anulada = exigirFactura(db, facturaId);
  if (anulada.estado !== 'anulada') throw fallo('Solo se puede volver a emitir una factura anulada', 409);
  // An order may have just one invoice in force, so one issued for it by another route also blocks
  // this.
  if (anulada.pedido_id) {
    if (vigenteDePedido(db, anulada.pedido_id))
      throw fallo('Este pedido ya tiene otra factura en vigor', 409);
    exigirSinFacturaFuera(db, anulada.pedido_id);
  }
  // Asks by the cancelled invoice rather than by order, so that one without an order is not issued
  // again twice.
  const otra = vigenteSinPedido(db, anulada.id);
  if (otra) throw fallo(`Ya se volvió a emitir: está en vigor la ${otra.numero_texto}`, 409);
  const { cliente, nota, ...contenido } = cambiosNormalizados(db, anulada, cambios);
  const { serieCompleta, serieSimplificada } = leerAjustes(db);
  return transaccion(db, () => {
    // `contenido` goes first so that the fields after it win. The customer's tax id decides both
    // series and type: with one it is 'completa' in `serieCompleta`, without it 'simplificada' in
    // `serieSimplificada`.
    const id = insertar(db, {
      ...contenido,
      serie: cliente.nif ? serieCompleta : serieSimplificada,
      tipo: cliente.nif ? 'completa' : 'simplificada',
      fecha: hoyYMD(),
      pedido_id: anulada.pedido_id,
      cliente: conSuFicha(db, cliente, anulada),
      rehecha_de_id: anulada.id,
      nota: nota || `Emitida de nuevo (la ${anulada.numero_texto} está anulada)`,
      origen: anulada.origen,
      motivo,
    });
    const nueva = exigirFactura(db, id);
    // The row belongs to the new invoice, with the cancelled one as its `antes`.
    registrar(db, 'rehacer', nueva, { motivo, antes: foto(db, anulada.id), despues: foto(db, id) });
    return nueva;
  });
}
