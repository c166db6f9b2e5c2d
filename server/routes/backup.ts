/*
 * Serves the daily copy and the full copy, including the steps to inspect, restore or cancel a
 * restore. The copies part does the work, apart from the history and the copy-on-close setting,
 * which use the database directly. Routes that handle a copy file or a pending restore also pass
 * through soloDesdeEsteEquipo.
 */
import type { Request, RequestHandler } from 'express';
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { exigirParte } from '../partes.ts';
import { ponerCopiaAlCerrar } from '../services/copias/copiaCompleta.ts';
import { historialDeCopias } from '../services/copias/entorno.ts';
import { inspeccionarCopia } from '../services/copias/prepararRestauracion.ts';
import { exigirEsteEquipo } from '../services/equipos/origenPeticion.ts';
import { textoRecortado } from '../utils/entradas.ts';
import { fallo } from '../utils/fallo.ts';

export const backupRouter = crearRouter();

export const copiasDe = (req: Request) => exigirParte(req.app, 'copias');

/**
 * Placed between path and handler, so when exigirEsteEquipo throws, the handler never runs and the
 * requested path is not even read.
 */
export const soloDesdeEsteEquipo: RequestHandler = (req, _res, next) => {
  exigirEsteEquipo(req);
  next();
};

backupRouter.get('/', (req, res) => {
  res.json(historialDeCopias(baseDe(req)));
});

backupRouter.get('/estado', (req, res) => {
  res.json(copiasDe(req).estadoCopiasDiarias());
});

backupRouter.post('/ahora', async (req, res) => {
  const resultado = await copiasDe(req).hacerCopiaDiaria();
  // The band that tells of failed copies may have to go.
  ioDe(req).emit('datos:cambio', { ambito: 'config' });
  res.json(resultado);
});

backupRouter.get('/completa', async (req, res) => {
  res.json(await copiasDe(req).estadoCopiaCompleta());
});

backupRouter.post('/completa/ahora', async (req, res) => {
  res.json(await copiasDe(req).hacerCopiaCompleta());
});

backupRouter.post('/completa/al-cerrar', (req, res) => {
  // Only a literal false turns the setting off. A missing body, an empty one or activo: null turns
  // it on.
  ponerCopiaAlCerrar(baseDe(req), req.body?.activo !== false);
  res.json({ ok: true });
});

backupRouter.post('/completa/inspeccionar', soloDesdeEsteEquipo, async (req, res) => {
  res.json(await inspeccionarCopia(archivoPedido(req)));
});

backupRouter.post('/completa/restaurar', soloDesdeEsteEquipo, async (req, res) => {
  res.json(await copiasDe(req).prepararRestauracion(archivoPedido(req)));
});

backupRouter.post('/completa/cancelar-restauracion', soloDesdeEsteEquipo, async (req, res) => {
  await copiasDe(req).cancelarRestauracionPendiente();
  res.json({ ok: true });
});

/** No path means the standard full copy. */
function archivoPedido(req: Request): string {
  const ruta = textoRecortado(req.body?.ruta, 'ruta') || copiasDe(req).rutaCopia();
  // Checks the ending alone, in either case, and for the standard path too: copia.SQLITE3 passes,
  // copia.tavol.zip gets the 400.
  if (/\.(tavol|sqlite3?|db|bak)$/i.test(ruta)) return ruta;
  throw fallo(
    'El archivo de la copia debe ser un .tavol (o la copia descargada del panel del master: .sqlite, .db o .bak)',
    400,
  );
}
