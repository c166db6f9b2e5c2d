// The general change notices do not cover these routes: they give their own, and only after a change.
import type { Request } from 'express';
import { esArchivoDeCartas } from '../../comun/cartas.ts';
import type { CartaActualizada, ResumenDeImportacion } from '../../comun/tipos/cartaArchivo.ts';
import { baseDe, carpetaDatosDe, crearRouter, ioDe } from '../compartidos.ts';
import { marcarCartaCambiada } from '../middleware/cartaCambiada.ts';
import { aplicarCarta } from '../services/cartas/aplicarCarta.ts';
import { borrarCarta, contarParaBorrar } from '../services/cartas/borrarCarta.ts';
import { contarCartas } from '../services/cartas/estadoCarta.ts';
import { planDeImportacion } from '../services/cartas/planDeImportacion.ts';
import { aplicarCartas, planDeImportacionCartas } from '../services/cartas/todasLasCartas.ts';
import { publico } from '../services/cartas/vistaDelPlan.ts';
import { fallo } from '../utils/fallo.ts';

export const cartaArchivoRouter = crearRouter();

cartaArchivoRouter.get('/cartas', (req, res) => {
  res.json({ cartas: contarCartas(baseDe(req)) });
});

cartaArchivoRouter.post('/previsualizar', (req, res) => {
  const { carta, modo } = req.body ?? {};
  // The channel is passed on unchecked, so it may be undefined or of any type here.
  const ajustes = { canal: canalDe(req) };
  // A file with several menus takes another path than a single one. The plan of a single menu goes
  // through publico before it is sent, while the other is sent as it comes.
  res.json(
    esArchivoDeCartas(carta)
      ? planDeImportacionCartas(baseDe(req), carta, modo, ajustes)
      : publico(planDeImportacion(baseDe(req), carta, modo, ajustes)),
  );
});

cartaArchivoRouter.post('/importar', async (req, res) => {
  const { carta, modo } = req.body ?? {};
  const opciones = {
    modo,
    canal: canalDe(req),
    dataDir: carpetaDatosDe(req),
    // Handed over as a callback, so the services decide when to announce, and this handler sends
    // no notice of its own.
    alAplicar: (resumen: ResumenDeImportacion) => avisar(req, { origen: 'importacion', resumen }),
  };
  res.json(
    esArchivoDeCartas(carta)
      ? await aplicarCartas(baseDe(req), carta, opciones)
      : await aplicarCarta(baseDe(req), carta, opciones),
  );
});

cartaArchivoRouter.get('/borrar', (req, res) => {
  res.json(contarParaBorrar(baseDe(req), { canal: canalDe(req) }));
});

cartaArchivoRouter.post('/borrar', async (req, res) => {
  // Only a literal true will do: "true" or 1 gets the 400, before anything is counted or deleted.
  if (req.body?.confirmar !== true) {
    throw fallo('Falta confirmar el borrado de la carta.', 400, 'CONFIRMACION_REQUERIDA');
  }
  const borrada = await borrarCarta(baseDe(req), { canal: canalDe(req), dataDir: carpetaDatosDe(req) });
  const { canal, total, borrados, marcados, quitados, categorias } = borrada;
  // Deleting from a menu that was already empty tells nobody. A total of 0 with one category gone
  // still does.
  if (total || categorias) {
    avisar(req, {
      origen: 'borrado',
      canal,
      resumen: { productos: { borrados, marcados, quitados }, categorias },
    });
  }
  res.json(borrada);
});

/**
 * The query wins over the body. Since ?? is used, an empty canal in the query still counts and
 * hides the one in the body.
 */
const canalDe = (req: Request): unknown => req.query.canal ?? req.body?.canal;

/**
 * Marks the app first and emits second, so the mark is already set when screens react to the
 * event.
 */
function avisar(req: Request, cambio: CartaActualizada): void {
  marcarCartaCambiada(req.app);
  ioDe(req).emit('carta:actualizada', cambio);
}
