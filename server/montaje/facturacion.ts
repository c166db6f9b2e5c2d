/*
 * Shares the service for invoice documents, which gets its PDFs through `lector` and its folder
 * from the same helper as the copies.
 */
import { compartir } from '../compartidos.ts';
import { crearDocumentos } from '../services/facturacion/documentos/documentos.ts';
import { papelDeRegistro } from '../services/oficina/papelDeRegistro.ts';
import { abridorReal } from '../utils/abridor.ts';
import { documentosDe } from './copias.ts';
import type { Iniciador } from './servidor.ts';

export const montarFacturacion: Iniciador = ({ app, db, io, lector, opciones }) => {
  const documentosDeFacturas = crearDocumentos({
    db,
    io,
    // The reader is handed only a name and an id.
    pdfDe: (id) => lector.cuerpo('pdfDeFactura', id),
    papelDeRegistro: (id) => papelDeRegistro(db, lector, id),
    documentos: documentosDe(opciones),
    abrir: opciones.abrirArchivo ?? abridorReal,
  });
  compartir(app, { documentosDeFacturas });
  // Nothing is left running here, so there is no stop function to return.
  return undefined;
};
