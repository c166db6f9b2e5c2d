/*
 * Reports whether Veri*Factu is active, its situation and its latest records, describes the local
 * certificate, and runs a synchronisation cycle on request.
 */
import type { ErrorRequestHandler } from 'express';
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { ejecutarCicloSincronizacion } from '../jobs/verifactuSyncWorker.ts';
import { certificadoDelLocal, describirCertificado } from '../services/verifactu/certificado.ts';
import { verifactuActivo } from '../services/verifactu/estado.ts';
import { exigirRegistro, ultimosRegistros } from '../services/verifactu/registros.ts';
import { situacionVerifactu } from '../services/verifactu/situacion.ts';

export const verifactuRouter = crearRouter();

/**
 * A 400 becomes an answer with ok false and the reason; other errors go on to the next error
 * handler.
 */
const certificadoIlegible: ErrorRequestHandler = (error, _req, res, next) =>
  error.status === 400 ? void res.status(400).json({ ok: false, error: error.message }) : next(error);

verifactuRouter.post('/certificado/comprobar', (req, res) => {
  res.json(describirCertificado(certificadoDelLocal(baseDe(req))));
});
// Has to come after the certificate route, since Express passes an error only to handlers
// registered later.
verifactuRouter.use('/certificado', certificadoIlegible);

verifactuRouter.get('/estado', (req, res) => {
  res.json({ activo: verifactuActivo(baseDe(req)) });
});

verifactuRouter.get('/situacion', (req, res) => {
  res.json(situacionVerifactu(baseDe(req)));
});

verifactuRouter.get('/', (req, res) => {
  res.json(ultimosRegistros(baseDe(req)));
});

// Stays below /estado and /situacion: placed above them it would take those words as an id, and
// Number would make them NaN.
verifactuRouter.get('/:id', (req, res) => {
  res.json(exigirRegistro(baseDe(req), Number(req.params.id)));
});

verifactuRouter.post('/sincronizar', async (req, res) => {
  // Being switched off is not an error here: the answer has ok true, and the cycle is not started.
  if (!verifactuActivo(baseDe(req))) {
    res.json({ ok: true, activo: false, aviso: 'Veri*Factu está desactivado: no se envía nada a la AEAT.' });
    return;
  }
  await ejecutarCicloSincronizacion(baseDe(req), ioDe(req));
  res.json({ ok: true });
});
