/*
 * Builds two routers around the display that faces the customer: one for its API, one for its page
 * and images. In the API, a counter's device posts what is being sold, charged or cancelled, and
 * `pantalla` finds the counter by that device. Changes to settings, images and paired displays are
 * passed as functions to `pantalla.cambiar`, whose result is the answer. A display pairs by code
 * and then asks for its state in a request that is abandoned when the connection closes. Both
 * routers work on a folder of images that their creator hands over.
 */
import { readFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import express, { type Request, type Router } from 'express';
import { baseDe, crearRouter } from '../compartidos.ts';
import { CABECERA_TERMINAL } from '../middleware/dispositivoToken.ts';
import { exigirDeLaCasa } from '../middleware/sesionUsuario.ts';
import { equipoDeReq } from '../services/equipos/equiposService.ts';
import { esPeticionLocal, ipDe } from '../services/equipos/origenPeticion.ts';
import { guardarAjustes } from '../services/pantallaCliente/ajustes.ts';
import { olvidarPantalla } from '../services/pantallaCliente/emparejamiento.ts';
import {
  esImagen,
  guardarImagen,
  quitarImagen,
  RUTA_ARCHIVOS,
} from '../services/pantallaCliente/imagenes.ts';
import type { PantallaCliente } from '../services/pantallaCliente/pantallaCliente.ts';

export function crearPantallaClienteRouter(pantalla: PantallaCliente): Router {
  const router = crearRouter();
  const mostrador = (req: Request) => pantalla.mostrador(equipoDeReq(req));
  // The change goes over unexecuted, so `pantalla.cambiar` decides when it runs, and an error in
  // it surfaces from there.
  const cambiar = (req: Request, cambio: () => void) => pantalla.cambiar(equipoDeReq(req), cambio);

  router.post('/venta', (req, res) => res.json(mostrador(req).venta(req.body?.venta)));
  router.post('/cobro', (req, res) => res.json(mostrador(req).cobro(req.body ?? {})));
  router.post('/gracias', (req, res) => res.json(mostrador(req).gracias(req.body ?? {})));
  router.post('/cancelar', (req, res) => res.json(mostrador(req).cancelar()));

  router.get('/ajustes', (req, res) => res.json(pantalla.ajustes(equipoDeReq(req))));
  router.put('/ajustes', (req, res) => res.json(cambiar(req, () => guardarAjustes(baseDe(req), req.body))));
  router.post('/imagen', (req, res) =>
    res.status(201).json(cambiar(req, () => guardarImagen(pantalla.carpeta, req.body ?? {}))),
  );
  router.delete('/imagen', (req, res) =>
    res.json(cambiar(req, () => quitarImagen(pantalla.carpeta, req.query.tipo, req.query.archivo))),
  );
  router.post('/codigo', (req, res) => {
    // A display that is paired today is let in for ever.
    exigirDeLaCasa(req);
    res.status(201).json(pantalla.crearCodigo(req.body ?? {}));
  });
  router.delete('/pantallas/:id', (req, res) =>
    res.json(cambiar(req, () => olvidarPantalla(baseDe(req), Number(req.params.id) || 0))),
  );

  router.post('/publico/emparejar', (req, res) =>
    res.status(201).json(pantalla.emparejar(req.body?.codigo, ipDe(req))),
  );
  router.get('/publico/estado', async (req, res) => {
    const corte = new AbortController();
    // 'close' also comes after an answer that went out normally. The abort then does nothing, as
    // `preguntar` has already returned.
    res.set('Cache-Control', 'no-store').once('close', () => corte.abort());
    const quien = {
      tokenPantalla: req.get('X-Pantalla-Token'),
      tokenTerminal: req.get(CABECERA_TERMINAL),
      local: esPeticionLocal(req),
      ip: ipDe(req),
    };
    const respuesta = await pantalla.preguntar(quien, req.query.v, corte.signal);
    // With nothing to answer the connection is dropped, so the request does not hang and the
    // display never takes an empty body for a state.
    if (respuesta) res.json(respuesta);
    else res.destroy();
  });

  return router;
}

/**
 * Pairs of route and file. The list is fixed, so no text from a request takes part in the path
 * that is read.
 */
const PAGINA = [
  ['/pantalla-cliente', 'pantalla.html'],
  ['/pantalla-cliente/pantalla.css', 'pantalla.css'],
  ['/pantalla-cliente/pantalla.js', 'pantalla.js'],
] as const;

/** The display's page and the owner's images. */
export function crearPaginaDePantallaRouter(carpeta: string): Router {
  const router = crearRouter();
  // This has to be registered before the routes below, or their answers would leave without these
  // headers.
  router.use('/pantalla-cliente', (_req, res, next) => {
    res.set({
      'Content-Security-Policy': "default-src 'self'; img-src 'self' data:",
      'X-Content-Type-Options': 'nosniff',
    });
    next();
  });
  for (const [ruta, archivo] of PAGINA) {
    // Read once, as the router is built: a missing file fails at the start, and a changed one
    // shows only after a restart.
    const contenido = readFileSync(join(import.meta.dirname, '..', 'pantalla-cliente', archivo));
    router.get(ruta, (_req, res) =>
      res.set('Cache-Control', 'no-store').type(extname(archivo)).send(contenido),
    );
  }
  const imagenes = express.static(carpeta, { index: false, redirect: false });
  // Under `use` the path comes without its mount prefix, so `esImagen` sees only what follows
  // RUTA_ARCHIVOS. Whatever it rejects goes on to the next handler and never reaches the folder.
  router.use(RUTA_ARCHIVOS, (req, res, next) => (esImagen(req.path) ? imagenes(req, res, next) : next()));
  return router;
}
