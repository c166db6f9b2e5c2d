/*
 * Serves the PCs that join this one as terminals, and the settings that manage them. A new PC
 * reads the info, checks its code and enrols; once paired it calls in for its secret, its permit
 * and proofs sealed against its own challenge. Enrolling and revoking are both followed by closing
 * the sockets that lose access. A new terminal or a new secret also starts an early cloud copy.
 */
import { hostname } from 'node:os';
import type { Request } from 'express';
import type { ListaDeTerminales } from '../../comun/tipos/terminal.ts';
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { transaccion } from '../db/sqlite.ts';
import { cerrarSocketsSinPermiso, redAbierta } from '../middleware/dispositivoToken.ts';
import { limitePorMinuto } from '../middleware/limitePorMinuto.ts';
import { parteDe } from '../partes.ts';
import { credencialesDe } from '../services/actualizaciones/principal.ts';
import { getConfig } from '../services/config/configService.ts';
import { nombreLocal } from '../services/config/datosLocal.ts';
import { estadoDeAltas, exigirPrincipal, masterConfigurado } from '../services/equipos/enlaceMaster.ts';
import { equiposConectados } from '../services/equipos/equiposConectados.ts';
import { esPeticionLocal, ipDe } from '../services/equipos/origenPeticion.ts';
import { activos, eliminar, listar, revocar } from '../services/equipos/terminalesService.ts';
import { altaTerminal, comprobarCodigo } from '../services/red/altaTerminales.ts';
import { huellaCortaEquipo } from '../services/red/huellas.ts';
import {
  probarDireccion,
  secretoParaElSaludo,
  sellarActualizacion,
  sellarPara,
  sellarSaludo,
} from '../services/red/pruebas.ts';
import { permisoPara } from '../services/red/relevo/permisos.ts';
import { desconectarSockets } from '../services/red/revocarTerminales.ts';
import { fallo } from '../utils/fallo.ts';
import { enSegundoPlano, intentar } from '../utils/segundoPlano.ts';
import { versionDeLaApp } from '../utils/version.ts';

export const terminalRouter = crearRouter();

/**
 * Undefined if no master is configured, even when the tunnel part exists, and also if that part is
 * missing.
 */
const clienteDe = (req: Request) =>
  masterConfigurado(baseDe(req)) ? parteDe(req.app, 'tunel')?.cliente : undefined;

/**
 * Takes the request first and returns a test by id. The connected set is read on each call, so the
 * answer is current; terminal 7 is looked up as 't7'.
 */
const conectadoEn =
  (req: Request) =>
  (id: number): boolean =>
    equiposConectados(ioDe(req)).has(`t${id}`);

/** Who takes over starts from the copy, and has to know every terminal and prove itself to it. */
function subirCopiaPronto(req: Request): void {
  const copia = parteDe(req.app, 'copiaNube');
  // Without the cloud copy part nothing happens. The background run keeps the caller from waiting
  // for the copy.
  if (copia) enSegundoPlano('copia-nube', () => copia.alCambiarElLocal());
}

// ---- For a PC that is not paired yet

terminalRouter.get('/info', (req, res) => {
  const db = baseDe(req);
  // A slave_id of spaces alone trims to nothing, and id is then left out of the answer.
  const id = getConfig(db, 'slave_id')?.trim();
  // A fingerprint that cannot be read is logged and leaves eq out; the rest is still answered.
  res.json({
    principal: true,
    local: nombreLocal(db),
    version: versionDeLaApp(),
    ...estadoDeAltas(db, parteDe(req.app, 'tunel')),
    eq: intentar('[terminal] no se pudo leer la huella de este equipo:', () => huellaCortaEquipo(db)),
    ...(id ? { id } : {}),
  });
});

terminalRouter.post(
  '/comprobar',
  limitePorMinuto(20, 'Demasiadas comprobaciones. Espera un minuto.'),
  async (req, res) => {
    res.json(await comprobarCodigo(baseDe(req), clienteDe(req), req.body ?? {}));
  },
);

// The limit stands before the handler, so a refused attempt never reaches the enrolment. It is
// tighter than for checking a code: 6 a minute against 20.
terminalRouter.post(
  '/alta',
  limitePorMinuto(6, 'Demasiados intentos. Espera un minuto.'),
  async (req, res) => {
    const { codigo, nombre, equipo } = req.body ?? {};
    const db = baseDe(req);
    // Has to be read before altaTerminal, because enrolling a terminal can close an open network
    // and the earlier state would be lost.
    const estabaAbierta = redAbierta(db);
    const alta = await altaTerminal(
      db,
      clienteDe(req),
      { codigo, nombre, equipo, ip: ipDe(req) },
      { conectado: conectadoEn(req) },
    );
    // Must follow the enrolment: sockets let in while the network was open are judged by what
    // applies now.
    cerrarSocketsSinPermiso(db, ioDe(req));
    if (estabaAbierta) ioDe(req).emit('red:cerrada', { terminal: alta.terminal.nombre });
    res.status(201).json(alta);
    // Starts after the answer, so the new terminal is not kept waiting.
    subirCopiaPronto(req);
  },
);

/** A terminal asks before it sends its token, also to the usual address. */
terminalRouter.post('/prueba', (req, res) => {
  res.set('Cache-Control', 'no-store').json({ pruebas: probarDireccion(baseDe(req), req.body ?? {}) });
});

// ---- For a paired terminal

/** The device check has already noted the contact. Without `relevo` the terminal keeps the permit that it has. */
terminalRouter.post('/contacto', (req, res) => {
  // The terminal then looks for the PC that is the principal now.
  exigirPrincipal(baseDe(req));
  const { terminal } = req;
  // Without a terminal this takes the empty value of terminal itself, so slave_id is not sent.
  const id = terminal && getConfig(baseDe(req), 'slave_id')?.trim();
  // A failure here is only logged: the contact still succeeds and the answer simply has no
  // secreto.
  const secreto =
    terminal &&
    intentar('[terminal] no se pudo dar el secreto:', () =>
      secretoParaElSaludo(baseDe(req), terminal.id, req.body?.secreto),
    );
  // Built once because it is both sent and sealed below. A field that the proof has to cover
  // belongs here, not directly in the answer.
  const dicho = {
    ...(id ? { slave_id: id } : {}),
    relevo:
      terminal &&
      intentar('[relevo] no se pudo leer el permiso:', () => permisoPara(baseDe(req), terminal.master_id)),
  };
  res.set('Cache-Control', 'no-store').json({
    ok: true,
    terminal: terminal ? { id: terminal.id, nombre: terminal.nombre } : null,
    principal: !terminal,
    ...dicho,
    ...(secreto ? { secreto } : {}),
    ...(parteDe(req.app, 'arranque')?.puedeHaberOtro() ? { busca_otro: true } : {}),
    prueba:
      terminal && sellarPara({ db: baseDe(req), id: terminal.id, reto: req.body?.reto }, sellarSaludo, dicho),
  });
  // A secret just handed out has to reach the copy that a successor would start from.
  if (secreto) subirCopiaPronto(req);
});

terminalRouter.get('/actualizacion', (req, res) => {
  // Unlike the contact above, which also answers without a terminal, this needs one: its id goes
  // into the seal.
  if (!req.terminal) throw fallo('Esto es solo para los terminales dados de alta.', 401);
  const credenciales = credencialesDe(baseDe(req));
  // The challenge comes in the query, since this is a GET; the contact reads it from the body.
  const para = { db: baseDe(req), id: req.terminal.id, reto: req.query.reto };
  // Seals the same credentials object that is sent, so what the terminal receives matches its
  // proof.
  const prueba = sellarPara(para, sellarActualizacion, credenciales);
  res.set('Cache-Control', 'no-store').json({ ...credenciales, prueba });
});

// ---- For the settings

terminalRouter.get('/', (req, res) => {
  const db = baseDe(req);
  const conectado = conectadoEn(req);
  // A revoked terminal shows as not connected even while a socket of its own lingers. With no
  // terminal on the request no row is marked este, and the principal is marked only if the request
  // is local.
  res.json({
    terminales: listar(db).map((terminal) => ({
      ...terminal,
      conectado: terminal.estado === 'activo' && conectado(terminal.id),
      este: terminal.id === req.terminal?.id,
    })),
    activos: activos(db),
    principal: { nombre: hostname(), este: !req.terminal && esPeticionLocal(req) },
  } satisfies ListaDeTerminales);
});

terminalRouter.post('/:id/revocar', (req, res) => {
  // Carries the revoked terminals out of the transaction, whose saved answer holds only their
  // number.
  let revocados: ReturnType<typeof revocar> = [];
  const respuesta = transaccion(baseDe(req), () => {
    revocados = revocar(baseDe(req), { id: Number(req.params.id) });
    return { ok: true, revocados: revocados.length };
  });
  // Waits for the transaction to finish, so a revocation that fails to save disconnects nobody.
  desconectarSockets(ioDe(req), revocados);
  res.json(respuesta);
});

terminalRouter.delete('/:id', (req, res) => {
  const respuesta = transaccion(baseDe(req), () => ({
    ok: true,
    id: eliminar(baseDe(req), Number(req.params.id)).id,
  }));
  // Reached only once the deletion is saved; a throw inside the transaction skips the event.
  ioDe(req).emit('equipos:cambio');
  res.json(respuesta);
});
