// The principal's embedded server: set-up order, middleware chain, close.
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import express, { type Express, type RequestHandler } from 'express';
import { Server as ServidorIo } from 'socket.io';
import { iniciadores, respuestas, rutas } from './areas.ts';
import { compartir } from './compartidos.ts';
import { openDatabase } from './db/connection.ts';
import type { Base } from './db/sqlite.ts';
import { AMBITOS, avisoDeCambios } from './middleware/avisoCatalogo.ts';
import { avisoDeStock } from './middleware/avisoStock.ts';
import { avisoDeCarta } from './middleware/cartaCambiada.ts';
import { crearAutorizacionSocket, crearMiddlewareDispositivo } from './middleware/dispositivoToken.ts';
import { errorHandler } from './middleware/errorHandler.ts';
import { crearIdempotencia, limpiarIdempotencia } from './middleware/idempotencia.ts';
import { sesionUsuario } from './middleware/sesionUsuario.ts';
import { type Cifrado, usarCifrado } from './services/config/configService.ts';
import { aplicarValoresDeFabrica } from './services/config/valoresDeFabrica.ts';
import { esPeticionLocal } from './services/equipos/origenPeticion.ts';
import { attachSockets } from './sockets/index.ts';
import { estaBajo } from './utils/rutas.ts';

export interface OpcionesServidor {
  port?: number | string;
  dbPath: string;
  /** The desktop shell's per-user encryption; without it no secret can be stored or read. */
  cifrado?: Cifrado;
  /** Runs right after the base is opened, when this PC takes over as principal. */
  alAbrirBase?: (db: Base) => void;
  /** Folder of the built screens, served at `/` to this PC only. */
  pantallas?: string;
  /** Called when the port cannot be listened on. */
  alFallar?: (error: NodeJS.ErrnoException) => void;
}

export interface ServidorEnMarcha {
  app: Express;
  io: ServidorIo;
  db: Base;
  close(): void;
}

const RUTAS_PUBLICAS_DEL_SERVIDOR = [
  '/api/retell/inbound',
  '/pantalla-cliente',
  '/api/pantalla-cliente/publico',
];

export function startServer(opciones: OpcionesServidor): ServidorEnMarcha {
  const { dbPath, cifrado, alAbrirBase, pantallas, alFallar } = opciones;
  const port = Number(opciones.port ?? 4000);
  const dataDir = dirname(dbPath);
  const uploadsDir = join(dataDir, 'uploads');

  const db = openDatabase(dbPath, (nueva) =>
    intentar('[fabrica] no se pudieron poner los valores de fábrica:', () => aplicarValoresDeFabrica(nueva)),
  );
  if (cifrado) usarCifrado(db, cifrado);
  if (alAbrirBase) intentar('[relevo] no se pudo preparar la base al abrirla:', () => alAbrirBase(db));

  const app = express();
  app.disable('x-powered-by');
  app.enable('case sensitive routing');
  app.enable('strict routing');
  const http = createServer(app);
  const io = new ServidorIo(http, { cors: { origin: true }, maxHttpBufferSize: 5_000_000 });
  const compartidos = { db, io, port, dataDir, uploadsDir };
  compartir(app, compartidos);
  io.use(crearAutorizacionSocket(db));
  attachSockets(io, db);

  app.use(soloRutasExactas, cors, leerJson, express.urlencoded({ extended: false }));
  app.use(crearMiddlewareDispositivo({ rutasPublicas: RUTAS_PUBLICAS_DEL_SERVIDOR }));
  app.use('/uploads', express.static(uploadsDir));
  app.use(sesionUsuario);
  app.use(crearIdempotencia(rehacerRespuesta));
  app.use(avisoDeCarta);
  for (const prefijo of Object.keys(AMBITOS)) app.use(prefijo, avisoDeCambios(prefijo));
  app.use(avisoDeStock());
  for (const [prefijo, router] of rutas) app.use(prefijo, router);
  app.get('/api/health', (_req, res) => {
    res.json({ ok: true });
  });
  if (pantallas) app.use(servirPantallas(pantallas));
  app.use(errorHandler);

  const paradas = iniciadores
    .map((iniciar) => iniciar({ app, ...compartidos }))
    .filter((parar) => parar !== undefined);

  http.on('error', (error) => {
    if (!alFallar) throw error;
    alFallar(error);
  });
  http.listen(port, () => {
    const { port: abierto } = http.address() as AddressInfo;
    compartir(app, { port: abierto });
    console.log(`[server] escuchando en puerto ${abierto} (db: ${dbPath})`);
  });
  limpiarIdempotencia(db);

  return {
    app,
    io,
    db,
    close() {
      for (const parar of paradas) intentar('[server] al cerrar:', parar);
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

function intentar(mensaje: string, trabajo: () => void): void {
  try {
    trabajo();
  } catch (error) {
    console.error(mensaje, (error as Error).message);
  }
}

/** A mounted router would also answer `/api/config/`, a form that the checks before it did not judge. */
const soloRutasExactas: RequestHandler = (req, res, next) => {
  if (req.path !== '/' && (!req.path.startsWith('/') || req.path.endsWith('/'))) {
    res.status(404).json({ error: 'No encontrado' });
    return;
  }
  next();
};

const cors: RequestHandler = (req, res, next) => {
  res.set({ 'Access-Control-Allow-Origin': '*', 'Access-Control-Expose-Headers': 'Idempotent-Replay' });
  if (req.method !== 'OPTIONS') return next();
  res.set({
    'Access-Control-Allow-Methods': 'GET,HEAD,PUT,PATCH,POST,DELETE',
    'Access-Control-Allow-Headers': req.get('Access-Control-Request-Headers') ?? '*',
    'Access-Control-Allow-Private-Network': 'true',
    'Access-Control-Max-Age': '600',
  });
  res.sendStatus(204);
};

/** Signed webhooks are checked over the text as it came. */
const leerJson = express.json({
  limit: '25mb',
  verify(req, _res, cuerpo) {
    if (req.url?.startsWith('/api/retell/inbound')) {
      (req as typeof req & { cuerpoCrudo?: string }).cuerpoCrudo = cuerpo.toString('utf8');
    }
  },
});

function servirPantallas(carpeta: string): RequestHandler {
  const estaticos = express.static(carpeta);
  return (req, res, next) => (esPeticionLocal(req) ? estaticos(req, res, next) : next());
}

function rehacerRespuesta(db: Base, ruta: string, resultado: unknown): unknown {
  const deLaRuta = respuestas.find(([prefijo]) => estaBajo(ruta, prefijo));
  return deLaRuta ? deLaRuta[1](db, resultado, ruta) : resultado;
}
