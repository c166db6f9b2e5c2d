// The principal's embedded server: set-up order, middleware chain, close.
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import express, { type Express, type RequestHandler } from 'express';
import { Server } from 'socket.io';
import { ganchos, iniciadores, iniciadoresAlEscuchar, puertas, rutas } from './areas.ts';
import { compartir } from './compartidos.ts';
import { openDatabase } from './db/connection.ts';
import type { Base } from './db/sqlite.ts';
import { crearLector } from './lector/lector.ts';
import { avisoDeCambios } from './middleware/avisoCatalogo.ts';
import { avisoDeStock } from './middleware/avisoStock.ts';
import { avisoDeCarta } from './middleware/cartaCambiada.ts';
import { leerCuerpo } from './middleware/cuerpos.ts';
import {
  crearAutorizacionSocket,
  crearMiddlewareDispositivo,
  redAbierta,
} from './middleware/dispositivoToken.ts';
import { errorHandler } from './middleware/errorHandler.ts';
import { crearIdempotencia } from './middleware/idempotencia.ts';
import { sesionUsuario } from './middleware/sesionUsuario.ts';
import type { OpcionesServidor, Restauracion, Servidor } from './montaje/servidor.ts';
import { usarCifrado } from './services/config/configService.ts';
import { aplicarValoresDeFabrica } from './services/config/valoresDeFabrica.ts';
import { anotarPuertoPropio, esPaginaAjena, esPeticionLocal } from './services/equipos/origenPeticion.ts';
import { esImagen } from './services/pantallaCliente/imagenes.ts';
import { attachSockets } from './sockets/index.ts';
import type { ServidorIo } from './utils/io.ts';
import { intentar } from './utils/segundoPlano.ts';

export interface ServidorEnMarcha {
  app: Express;
  io: ServidorIo;
  db: Base;
  restauracion: Restauracion;
  close(): void;
}

/**
 * A port already in use does not keep this from returning: the caller gets the same object, with
 * the starters of `iniciadores` already run, and hears of the failure through `alFallar`.
 */
export function startServer(opciones: OpcionesServidor): ServidorEnMarcha {
  const { dbPath, pantallas, alFallar } = opciones;
  const port = Number(opciones.port ?? 4000);
  const dataDir = dirname(dbPath);
  const uploadsDir = join(dataDir, 'uploads');

  const restauracion = ganchos.antesDeAbrir(opciones);
  const db = abrirBase(opciones, restauracion);

  const app = express();
  app.disable('x-powered-by');
  // Express reads these two settings when it makes its router, so they must come before the first
  // `app.use`. By default `/API/health` would also reach the route of `/api/health`.
  app.enable('case sensitive routing');
  app.enable('strict routing');
  const http = createServer(app);
  const io: ServidorIo = new Server(http, {
    cors: { origin: true },
    // Nobody sends more than a list of printers, and a packet is parsed before its token is seen.
    maxHttpBufferSize: 20_000,
    // The second argument says whether to accept, hence the negation. `cors` above admits any
    // origin, so it is here that a connection is turned down.
    allowRequest: (req, responder) => responder(null, !esPaginaAjena(req, () => redAbierta(db))),
  });
  const lector = crearLector(dbPath);
  const compartidos = { db, io, port, dataDir, uploadsDir, lector };
  // This is a new object, not `compartidos` itself, so a port learned later has to be written here
  // and shared again with `compartir`.
  const servidor: Servidor = { ...compartidos, app, opciones };
  compartir(app, compartidos);
  for (const [siFalla, hacer] of ganchos.conCarpetaDeDatos) intentar(siFalla, () => hacer(servidor));
  io.use(crearAutorizacionSocket(db));
  attachSockets(io, db);

  // The order matters: a malformed path ends first, a preflight, which carries no token, is
  // answered by `cors` before the device check, and a body is read only for requests that this
  // check lets through.
  app.use(soloRutasExactas, cors, crearMiddlewareDispositivo(puertas), leerCuerpo);
  const fotos = express.static(uploadsDir, {
    setHeaders: (res) => res.setHeader('X-Content-Type-Options', 'nosniff'),
  });
  // Anybody may ask, and the folder of the copies can be set to this one.
  app.use('/uploads', (req, res, next) => (esImagen(req.path) ? fotos(req, res, next) : next()));
  app.use(sesionUsuario);
  app.use(crearIdempotencia());
  app.use(avisoDeCarta);
  // A router that answers ends the chain, so the notices must be mounted before the routers. Hence
  // two loops over the same list.
  for (const [prefijo, , area] of rutas) if (area?.recarga) app.use(prefijo, avisoDeCambios(area.recarga));
  app.use(avisoDeStock());
  for (const [prefijo, router] of rutas) app.use(prefijo, router);
  for (const [siFalla, hacer] of ganchos.trasLasRutas) intentar(siFalla, () => hacer(servidor));
  app.get('/api/health', (_req, res) => {
    res.json({ ok: true });
  });
  if (pantallas) app.use(servirPantallas(pantallas));
  // Express hands an error only to handlers mounted after the place where it arose, so this one
  // stays last.
  app.use(errorHandler);

  const paradas = iniciadores.map((iniciar) => iniciar(servidor));

  // A port in use arrives as this event. What is thrown in here is an uncaught exception, which a
  // `try` around `startServer` would not catch.
  http.on('error', (error) => {
    if (!alFallar) throw error;
    alFallar(error);
  });
  // The port is taken or refused at once; only the news of it comes a turn later.
  if (http.listen(port).listening) {
    // With port 0 the system chooses one, so the real number is read back from the socket.
    servidor.port = (http.address() as AddressInfo).port;
    compartir(app, { port: servidor.port });
    anotarPuertoPropio(db, servidor.port);
    console.log(`[server] escuchando en puerto ${servidor.port} (db: ${dbPath})`);
    // `close` walks `paradas` from the front. If A and B start before listening, and C and D after
    // it, they stop in the order A, B, D, C.
    paradas.push(...iniciadoresAlEscuchar.map((iniciar) => iniciar(servidor)).reverse());
  }

  return {
    app,
    io,
    db,
    restauracion,
    // The jobs stop first and the base closes last, because they use it. Nothing is awaited: work
    // that is halfway through an `await` may come back to a closed base, which is why the retry
    // jobs look at `db.isOpen`.
    close() {
      for (const parar of paradas) if (parar) intentar('[server] al cerrar:', parar);
      lector.cerrar();
      void io.close();
      http.close();
      try {
        db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
      } catch {
        // Closing the base checkpoints again.
      }
      db.close();
    },
  };
}

/**
 * The cipher is set before the hooks run, and `alAbrirBase` comes after them. A failure of
 * `openDatabase` or `usarCifrado` goes up to the caller of `startServer`.
 */
function abrirBase({ dbPath, cifrado, alAbrirBase }: OpcionesServidor, restauracion: Restauracion): Base {
  const db = openDatabase(dbPath, (nueva) =>
    intentar('[fabrica] no se pudieron poner los valores de fábrica:', () => aplicarValoresDeFabrica(nueva)),
  );
  if (cifrado) usarCifrado(db, cifrado);
  for (const [siFalla, hacer] of ganchos.trasAbrir) intentar(siFalla, () => hacer(db, restauracion));
  if (alAbrirBase) intentar('[relevo] no se pudo preparar la base al abrirla:', () => alAbrirBase(db));
  return db;
}

/** A mounted router would also answer `/api/config/`, a form that the checks before it did not judge. */
const soloRutasExactas: RequestHandler = (req, res, next) => {
  // `/` and `/api/config` pass, `/api/config/` gets a 404. A path without a leading slash is, for
  // example, the `*` of `OPTIONS *`.
  if (req.path !== '/' && (!req.path.startsWith('/') || req.path.endsWith('/'))) {
    res.status(404).json({ error: 'No encontrado' });
    return;
  }
  next();
};

const cors: RequestHandler = (req, res, next) => {
  res.set({
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Expose-Headers': 'Idempotent-Replay, Content-Disposition',
  });
  if (req.method !== 'OPTIONS') return next();
  // The requested headers are echoed because browsers do not take `*` to cover `Authorization`.
  res.set({
    'Access-Control-Allow-Methods': 'GET,HEAD,PUT,PATCH,POST,DELETE',
    'Access-Control-Allow-Headers': req.get('Access-Control-Request-Headers') ?? '*',
    'Access-Control-Max-Age': '600',
  });
  res.sendStatus(204);
};

/**
 * A request from another machine goes on to the next handler, as does a local one that matches no
 * file.
 */
function servirPantallas(carpeta: string): RequestHandler {
  const estaticos = express.static(carpeta);
  return (req, res, next) => (esPeticionLocal(req) ? estaticos(req, res, next) : next());
}
