import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { type CambiosRecibidos, cambiosNormalizados, difiere } from './contenido.ts';
import { editar } from './editar.ts';
import { quitarMarca } from './marcaReabierta.ts';

const MOTIVO = 'La cuenta se reabrió y se volvió a cobrar';

/**
 * A bill that was opened again and settled anew may no longer be what its invoice says: then the invoice is
 * corrected. Gives the id of the invoice in force.
 */
export function corregirReabierta(
  db: Base,
  factura: FilaFactura,
  leerContenido: () => CambiosRecibidos,
): number {
  return transaccion(db, () => {
    if (!quitarMarca(db, factura.pedido_id ?? 0)) return factura.id;
    const contenido = leerContenido();
    return difiere(db, factura, cambiosNormalizados(db, factura, contenido))
      ? editar(db, factura.id, contenido, { motivo: MOTIVO }).id
      : factura.id;
  });
}
