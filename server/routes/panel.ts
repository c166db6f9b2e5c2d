import { baseDe, crearRouter } from '../compartidos.ts';
import { enviarHeartbeat } from '../services/tunel/panel.ts';

export const panelRouter = crearRouter();

/** The answer is a success whatever the panel does: its body tells the outcome. */
panelRouter.post('/probar-conexion', async (req, res) => {
  res.json(await enviarHeartbeat(baseDe(req)));
});
