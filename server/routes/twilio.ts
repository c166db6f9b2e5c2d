/*
 * Sends a test message to the phone number in the body, answering 400 without one and ok only once
 * the send has resolved.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { enviarMensaje } from '../services/clientes/twilio.ts';
import { fallo } from '../utils/fallo.ts';

export const twilioRouter = crearRouter();

twilioRouter.post('/test', async (req, res) => {
  const { telefono, canal } = req.body ?? {};
  if (!telefono) throw fallo('Indica un teléfono de prueba', 400);
  await enviarMensaje(baseDe(req), { to: String(telefono), canal, texto: 'Mensaje de prueba desde Tavol.' });
  res.json({ ok: true });
});
