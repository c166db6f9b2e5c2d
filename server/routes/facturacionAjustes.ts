/*
 * Reads and changes the invoicing settings and the VAT of the products. Both writes wait for the
 * 'facturas' permission before calling their service, so a refusal leaves everything as it was.
 */
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { cambiarAjustes, respuestaAjustes } from '../services/facturacion/ajustes.ts';
import { guardarIvas, listarIvaProductos } from '../services/facturacion/ivaProductos.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';

export const facturacionAjustesRouter = crearRouter();

facturacionAjustesRouter.get('/ajustes', (req, res) => {
  res.json(respuestaAjustes(baseDe(req)));
});

facturacionAjustesRouter.put('/ajustes', async (req, res) => {
  await exigirEnPeticion(baseDe(req), req, 'facturas');
  const respuesta = cambiarAjustes(baseDe(req), req.body ?? {});
  // Comes after the change, so that a screen that reloads on it reads the new settings.
  ioDe(req).emit('datos:cambio', { ambito: 'config' });
  res.json(respuesta);
});

facturacionAjustesRouter.get('/iva-productos', (req, res) => {
  res.json(listarIvaProductos(baseDe(req)));
});

facturacionAjustesRouter.put('/iva-productos', async (req, res) => {
  await exigirEnPeticion(baseDe(req), req, 'facturas');
  res.json(guardarIvas(baseDe(req), req.body?.cambios));
});
