// The PDF that goes with an invoice's record.
import { type Base, motivoDeFallo } from '../../db/sqlite.ts';
import type { Lector } from '../../lector/lector.ts';
import type { Fallo } from '../../utils/fallo.ts';
import { ymdLocalDeUtc } from '../../utils/fechas.ts';
import { direccionLocal, ivaLocal, leerDato } from '../config/datosLocal.ts';
import { leerAjustes } from '../facturacion/ajustes.ts';
import { verifactuActivo } from '../verifactu/estado.ts';
import type { DatosDePdfFactura } from '../verifactu/facturaPdf.ts';
import { descripcionDeLinea } from '../verifactu/lineas.ts';
import { type LineaFacturada, leerDelProveedor, leerRegistroFiscal } from './registros/factura.ts';
import { fechaAeat } from './valores.ts';

/**
 * `ref` is the invoice's mark. An own invoice is drawn anew each time, and has none when it cannot be drawn. Any
 * other is drawn once and kept for good, and a failure to draw it is thrown, as a passing one always is.
 */
export async function pdfDeRegistro(
  db: Base,
  lector: Pick<Lector, 'cuerpo'>,
  ref: string,
): Promise<Buffer | null> {
  const id = Number(ref.slice(1));
  if (ref[0] === 'f') {
    return lector.cuerpo('pdfDeFactura', id).catch((error: unknown) => {
      if (esPasajero(error)) throw error;
      return null;
    });
  }
  const datos = ref[0] === 'v' ? datosDePdfDeLaAgencia(db, id) : delProveedor(db, id);
  if (!datos) return null;
  if (!guardado(db, ref)) {
    const pdf = await lector.cuerpo('pdfDeFacturaExterna', datos);
    // One that was stored meanwhile may have been handed out already.
    db.sql.run`INSERT INTO facturas_pdf (ref, pdf) VALUES (${ref}, ${pdf}) ON CONFLICT DO NOTHING`;
  }
  return guardado(db, ref);
}

/** The reader thread ended or the disk failed: nothing is wrong with the invoice, and a later try may work. */
export const esPasajero = (error: unknown): boolean =>
  (error as Fallo).status === 503 || motivoDeFallo(error) !== undefined;

function guardado(db: Base, ref: string): Buffer | null {
  const fila = db.sql.get<{ pdf: Uint8Array }>`SELECT pdf FROM facturas_pdf WHERE ref = ${ref}`;
  return fila ? Buffer.from(fila.pdf) : null;
}

export function datosDePdfDeLaAgencia(db: Base, id: number): DatosDePdfFactura | null {
  const fila = leerRegistroFiscal(db, id);
  if (!fila) return null;
  const { destinatario_nif: nif } = fila;
  return {
    ...emisorYLineas(db, fila.lineas),
    factura: {
      numeroSerie: fila.num_serie_factura,
      fecha: fechaAeat(fila.fecha_expedicion) ?? fila.fecha_expedicion,
      sustituye: fila.factura_sustituida,
      tipo: fila.tipo,
    },
    destinatario: nif
      ? {
          nif,
          razonSocial: fila.destinatario_nombre ?? '',
          direccion: fila.destinatario_direccion ?? fila.direccion ?? '',
        }
      : null,
    desglose: fila.grupos,
    totalCents: fila.importe_total,
    qrUrl: verifactuActivo(db) ? fila.qr_url : null,
  };
}

function delProveedor(db: Base, id: number): DatosDePdfFactura | null {
  const fila = leerDelProveedor(db, id);
  if (!fila) return null;
  return {
    ...emisorYLineas(db, fila.lineas),
    factura: {
      numeroSerie: fila.numero,
      fecha: ymdLocalDeUtc(fila.updated_at),
      tipo: 'simplificada',
    },
    desglose: fila.grupos,
    totalCents: fila.total,
  };
}

function emisorYLineas(db: Base, lineas: LineaFacturada[]): Pick<DatosDePdfFactura, 'emisor' | 'lineas'> {
  const general = ivaLocal(db);
  return {
    emisor: {
      nombre: leerAjustes(db).nombre,
      nif: leerDato(db, 'verifactu_nif_emisor', 'local_nif'),
      direccion: direccionLocal(db),
    },
    lineas: lineas.map((linea) => ({
      descripcion: descripcionDeLinea(linea.producto_nombre, linea.notas),
      cantidad: linea.cantidad,
      precio_unitario_cents: Math.round(linea.importe / linea.cantidad),
      total_cents: linea.importe,
      iva_porcentaje: linea.iva_porcentaje ?? general,
    })),
  };
}
