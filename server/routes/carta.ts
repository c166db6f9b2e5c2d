/*
 * Gives the phone agent its menu, once retellAuth has let the request through.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { retellAuth } from '../middleware/retellAuth.ts';
import { cartaParaAgente } from '../services/telefono/cartaAgente.ts';

export const cartaRouter = crearRouter();

cartaRouter.get('/', retellAuth, (req, res) => {
  res.json(cartaParaAgente(baseDe(req)));
});
