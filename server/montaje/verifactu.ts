/*
 * Prepares invoicing: it sets the way out to the tax agency, closes the sendings that were cut
 * short and starts the retry and synchronisation jobs, whose stops run together at closing. Office
 * invoices are mounted by a second starter, which needs the tunnel to be shared first.
 */
import { compartir } from '../compartidos.ts';
import { iniciarReintentosFacturas } from '../jobs/retryFacturas.ts';
import { iniciarSincronizacionVerifactu } from '../jobs/verifactuSyncWorker.ts';
import { exigirParte } from '../partes.ts';
import { crearFacturaOficina } from '../services/oficina/facturaOficina.ts';
import { certificadoDelLocal } from '../services/verifactu/certificado.ts';
import { conDirecto } from '../services/verifactu/estado.ts';
import { cerrarEnviosCortados, proveedorConfigurado } from '../services/verifactu/facturaService.ts';
import { fijarSalida } from '../services/verifactu/salida.ts';
import { firmarXml } from '../services/verifactu/XadesSigner.ts';
import { intentar } from '../utils/segundoPlano.ts';
import type { Iniciador } from './servidor.ts';

/** It goes before anything that may invoice an order. */
export const montarVerifactu: Iniciador = ({ db, io, opciones }) => {
  // The way out is set for this base before the jobs below start, since they may send through it.
  fijarSalida(db, opciones.salidaFiscal ?? {});
  cerrarEnviosCortados(db);
  // The first signature loads the packages and opens the key, which the day's first payment should not wait for.
  if (conDirecto(db) && proveedorConfigurado(db)) {
    // The signed text is thrown away: only the loading matters here.
    intentar('[verifactu]', () => firmarXml('<prueba/>', certificadoDelLocal(db)));
  }
  const paradas = [iniciarReintentosFacturas(db, io), iniciarSincronizacionVerifactu(db, io)];
  return () => {
    for (const parar of paradas) parar();
  };
};

/**
 * The link's `cliente` and `log` are taken once, at mounting. The PDF is made by `lector` when an
 * invoice asks for it, and nothing here needs stopping.
 */
export const montarFacturasDeOficina: Iniciador = ({ app, db, io, lector }) => {
  const { cliente, log } = exigirParte(app, 'tunel');
  const facturasOficina = crearFacturaOficina({
    ...{ db, io, cliente, log },
    generarPdf: (datos) => lector.cuerpo('pdfDeFacturaExterna', datos),
  });
  compartir(app, { facturasOficina });
  return undefined;
};
