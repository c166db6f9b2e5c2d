// The management web's API. It is served on the app's own port and, through the tunnel, on the link's listener.
import type { Request } from 'express';
import { baseDe, crearRouter, ioDe, lectorDe } from '../compartidos.ts';
import { transaccion } from '../db/sqlite.ts';
import { marcarCartaCambiada } from '../middleware/cartaCambiada.ts';
import { errorDeGestion, exigirClaveDeEnlace, rutaInexistente } from '../middleware/claveDeEnlace.ts';
import { deLaCasa } from '../middleware/cuerpos.ts';
import { aplicarCostes } from '../services/gestion/costes.ts';
import { cartaAlDia, empleados, estadoParaGestion, olvidarCarta } from '../services/gestion/estado.ts';
import { leerEntradas, leerNiveles } from '../services/gestion/lotesDeStock.ts';
import { listar } from '../services/gestion/paginas.ts';
import * as proveedores from '../services/gestion/proveedores.ts';
import { anotarStock } from '../services/gestion/rastro.ts';
import { pdfDeFacturaGestion } from '../services/gestion/registros/factura.ts';
import {
  aplicarEntradas,
  aplicarNiveles,
  articulosParaGestion,
  hashStock,
} from '../services/stock/intercambio.ts';
import { fallo } from '../utils/fallo.ts';
import { enviarCuerpo } from '../utils/respuestas.ts';

export const gestionRouter = crearRouter();

// Stands first because Express runs the handlers in order: a route registered above this line
// would answer without the key.
gestionRouter.use(exigirClaveDeEnlace, deLaCasa);

gestionRouter.get('/estado', async (req, res) => {
  res.json(await estadoParaGestion(baseDe(req)));
});

gestionRouter.get('/caja/estado', async (req, res) => {
  enviarCuerpo(res, await lectorDe(req).cuerpo('cajaParaGestion'));
});

gestionRouter.get('/facturas/:id/pdf', async (req, res) => {
  const { id } = req.params;
  const pdf = await pdfDeFacturaGestion(baseDe(req), lectorDe(req), id);
  // Covers no result and an empty PDF alike, since both leave `length` falsy.
  if (!pdf?.length)
    throw fallo('No hay ninguna factura con ese id (o todavía no tiene PDF).', 404, 'FACTURA_NO_ENCONTRADA');
  res.type('pdf').set('Content-Disposition', `inline; filename="${id}.pdf"`).send(pdf);
});

gestionRouter.get('/carta', (req, res) => {
  const carta = cartaAlDia(baseDe(req));
  // The tag is the hash in quotes. A client that sends back a known one gets an empty 304: `W/"a",
  // "b"` is read as `"a"` and `"b"`, so a weak tag matches too. Without the header the list holds
  // one empty text, which cannot equal a quoted tag.
  const etiqueta = `"${carta.hash}"`;
  res.set('ETag', etiqueta);
  // The framework's own comparison gives up at the «no-cache» that HTTP clients add to such a request.
  const conocidas = (req.get('If-None-Match') ?? '')
    .split(',')
    .map((parte) => parte.trim().replace(/^W\//, ''));
  if (conocidas.includes(etiqueta)) res.status(304).end();
  else res.json(carta);
});

gestionRouter.get('/empleados', (req, res) => {
  res.json({ ok: true, empleados: empleados(baseDe(req)) });
});

gestionRouter.get('/sync', async (req, res) => {
  res.json(await listar(baseDe(req), req.query));
});

gestionRouter.get('/stock', (req, res) => {
  const articulos = articulosParaGestion(baseDe(req));
  // The hash is worked out from the very list that is sent, so the two cannot disagree.
  res.json({ ok: true, hash: hashStock(baseDe(req), articulos), articulos });
});

gestionRouter.get('/proveedores', (req, res) => {
  res.json({ ok: true, proveedores: proveedores.lista(baseDe(req)) });
});

gestionRouter.put('/costes', (req, res) => {
  const db = baseDe(req);
  const { respuesta, cambios } = guardar(req, () => {
    // Renamed to `cambios` because guardar takes that name out of the answer and hands it over
    // separately.
    const { cambioAgotados, ...resultado } = aplicarCostes(db, req.body ?? {});
    return { ...resultado, cambios: cambioAgotados };
  });
  // Done after the transaction and before the event, so that whoever asks again because of it does
  // not get the earlier carta.
  olvidarCarta(db);
  if (cambios) {
    ioDe(req).emit('gestion:agotados', cambios);
    marcarCartaCambiada(req.app);
  }
  res.json(respuesta);
});

gestionRouter.put('/stock/niveles', (req, res) => {
  // Read before the transaction opens, so a body that is refused never touches the base.
  const { niveles, completo } = leerNiveles(req.body ?? {});
  const { respuesta, cambios } = guardar(req, () => {
    const resultado = aplicarNiveles(baseDe(req), niveles, { completo });
    // The note goes in the same transaction as the levels: if it fails, they are undone with it.
    anotarStock(baseDe(req), 'niveles', resultado.aplicados);
    return resultado;
  });
  avisarDeStock(req, cambios);
  res.json(respuesta);
});

gestionRouter.put('/stock/entradas', (req, res) => {
  const entradas = leerEntradas(req.body ?? {});
  const { respuesta, cambios } = guardar(req, () => {
    // As with the levels, the entries and their note are saved together or not at all.
    const resultado = aplicarEntradas(baseDe(req), entradas);
    anotarStock(baseDe(req), 'entradas', resultado.aplicadas);
    return resultado;
  });
  avisarDeStock(req, cambios);
  res.json(respuesta);
});

gestionRouter.put('/proveedores', (req, res) => {
  const { respuesta, cambios } = guardar(req, () => proveedores.aplicar(baseDe(req), req.body ?? {}));
  // Without changes the screens are left alone, though the caller still gets its answer.
  if (cambios) ioDe(req).emit('datos:cambio', { ambito: 'proveedores' });
  res.json(respuesta);
});

// Takes what no route above has answered, so a new route has to be registered before it. The throw
// lands in the error handler below.
gestionRouter.use(() => {
  throw rutaInexistente();
});
// Last on purpose: Express passes an error only to the error handlers registered after the place
// where it arose.
gestionRouter.use(errorDeGestion);

/** One transaction that returns the answer; `cambios` is for the screens, not for the caller. */
function guardar<C>(req: Request, trabajo: () => { cambios: C }): { respuesta: object; cambios: C } {
  // Filled inside the callback, which has to run before transaccion returns. If trabajo gives `{
  // x: 1, cambios: ['a'] }`, the answer is `{ ok: true, x: 1 }` and the list goes to the caller of
  // guardar.
  let cambios!: C;
  const respuesta = transaccion(baseDe(req), () => {
    const { cambios: suyos, ...resto } = trabajo();
    cambios = suyos;
    return { ok: true, ...resto };
  });
  return { respuesta, cambios };
}

/**
 * Call it after the transaction. The carta is forgotten even when the list is empty; the event and
 * the mark need at least one article.
 */
function avisarDeStock(req: Request, articulos: string[]): void {
  olvidarCarta(baseDe(req));
  if (!articulos.length) return;
  ioDe(req).emit('stock:cambio', { articulos });
  marcarCartaCambiada(req.app);
}
