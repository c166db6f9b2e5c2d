// The principal's own printers, as the settings show and test them.
import { crearRouter } from '../compartidos.ts';
import { rutaPlantilla } from '../services/impresion/archivoPlantilla.ts';
import { listarImpresoras, probarImpresora } from '../services/impresion/impresoraDirecta.ts';

export const impresoraRouter = crearRouter();

impresoraRouter.get('/listar', async (_req, res) => {
  res.json(await listarImpresoras());
});

impresoraRouter.get('/plantilla-ruta', (_req, res) => {
  // Only the path is sent, not the content of the template.
  res.json({ ruta: rutaPlantilla() });
});

impresoraRouter.post('/probar', async (req, res) => {
  // A missing name becomes an empty text, so the call gets a string even without a body. The ok
  // waits for the test to end.
  await probarImpresora(String(req.body?.nombre ?? ''));
  res.json({ ok: true });
});
