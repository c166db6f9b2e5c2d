/*
 * Manages the accesses of delivery drivers to the web: listing, creating, changing, removing and
 * unblocking them, and sending users and orders to the master on demand. Accesses are kept in the
 * local base, and after each change the users are queued for sending in the background. The two
 * routes that talk to the master directly first go through `repartoEnAlta`, which answers 409 when
 * this PC is not enrolled.
 */
import type { Request } from 'express';
import type { EnvioWebReparto, ResumenWebReparto } from '../../comun/tipos/webReparto.ts';
import { baseDe, crearRouter } from '../compartidos.ts';
import { sinClave } from '../db/claveDePeticion.ts';
import { guardarSinMas } from '../db/sqlite.ts';
import { exigirDeLaCasa } from '../middleware/sesionUsuario.ts';
import { parteDe } from '../partes.ts';
import { masterConfigurado } from '../services/equipos/enlaceMaster.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';
import { actualizar, crear, eliminar, resumenDeAccesos } from '../services/reparto/accesoWebReparto.ts';
import type { RepartoMaster } from '../services/reparto/repartoMaster.ts';
import { fallo } from '../utils/fallo.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';

export const accesoWebRepartoRouter = crearRouter();

const SIN_USUARIOS = { enviados: 0, error: 'el envío de usuarios no está en marcha' };

/** An access made today works on the internet for ever. */
accesoWebRepartoRouter.use((req, _res, next) => {
  // Reading needs no more than the router already asks; anything that writes has to pass this
  // check first.
  if (req.method !== 'GET') exigirDeLaCasa(req);
  next();
});

accesoWebRepartoRouter.get('/', (req, res) => {
  res.json(resumen(req));
});

accesoWebRepartoRouter.post('/', async (req, res) => {
  await exigirSupervisor(req);
  res.status(201).json(await crear(baseDe(req), req.body ?? {}));
  // Queued after the reply, so the person at the till does not wait for the master.
  avisarAlMaster(req);
});

accesoWebRepartoRouter.put('/:uuid', async (req, res) => {
  // Other fields can be changed without a supervisor. A `pin` sent as null or empty still asks for
  // one, because only its absence is let through.
  if (req.body?.pin !== undefined) await exigirSupervisor(req);
  res.json(await actualizar(baseDe(req), req.params.uuid, req.body ?? {}));
  avisarAlMaster(req);
});

accesoWebRepartoRouter.delete('/:uuid', async (req, res) => {
  await exigirSupervisor(req);
  guardarSinMas(baseDe(req), () => eliminar(baseDe(req), req.params.uuid));
  res.json({ ok: true });
  avisarAlMaster(req);
});

accesoWebRepartoRouter.post('/desbloquear', async (req, res) => {
  const reparto = repartoEnAlta(req, 'Este equipo no está dado de alta en el master.');
  res.json(await reparto.desbloquear(req.body?.usuario));
});

// Users go first, and the orders wait for them. Today's orders are noted down again by
// `reenviarHoy` before the forced `procesar`, which can then take them in the same request.
accesoWebRepartoRouter.post('/enviar', async (req, res) => {
  const reparto = repartoEnAlta(req, 'Este equipo no está dado de alta en el master: no hay a dónde enviar.');
  // Asked again after a crash, it simply sends again.
  const envio = await sinClave(async () => ({
    usuarios: (await parteDe(req.app, 'usuariosSync')?.forzarEnvio()) ?? SIN_USUARIOS,
    pedidos: { anotados: reparto.reenviarHoy(), ...(await reparto.procesar({ forzar: true })) },
  }));
  // The summary is read after the sending, so it shows the state that the sending left.
  res.json({ ...resumen(req), envio } satisfies EnvioWebReparto);
});

/**
 * Parts that are not mounted give an empty list or null, so the page can still show the local
 * accesses.
 */
function resumen(req: Request): ResumenWebReparto {
  const reparto = parteDe(req.app, 'repartoMaster');
  return {
    ...resumenDeAccesos(baseDe(req)),
    bloqueados: reparto?.bloqueados() ?? [],
    usuarios: parteDe(req.app, 'usuariosSync')?.estado() ?? null,
    reparto: reparto?.estado() ?? null,
  };
}

function repartoEnAlta(req: Request, siNo: string): RepartoMaster {
  const reparto = parteDe(req.app, 'repartoMaster');
  if (!reparto || !masterConfigurado(baseDe(req))) throw fallo(siNo, 409);
  return reparto;
}

const exigirSupervisor = (req: Request) => exigirEnPeticion(baseDe(req), req, 'supervisor');

/** The accesses travel with the users. */
const avisarAlMaster = (req: Request): void =>
  enSegundoPlano('usuarios', () => parteDe(req.app, 'usuariosSync')?.encolarUsuario());
