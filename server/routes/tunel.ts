/*
 * Answers requests about the tunnel: its state, log, keys, host key and voice settings, and the
 * enrolment that sets it up. One guard, registered ahead of the routes, checks whoever sends
 * something other than a GET. Handlers that need the running tunnel get it through tunelDe, which
 * ends the request with a 503 when there is none. The key and host-key routes need only the data
 * folder and the stored settings, so they also answer while no tunnel runs.
 */
import type { Request } from 'express';
import { esEnlaceV2 } from '../../comun/alta.ts';
import type { ResultadoHostKey } from '../../comun/tipos/tunel.ts';
import { baseDe, carpetaDatosDe, crearRouter } from '../compartidos.ts';
import { exigirDeLaCasa } from '../middleware/sesionUsuario.ts';
import { parteDe } from '../partes.ts';
import { getConfig } from '../services/config/configService.ts';
import { leerVoz } from '../services/telefono/vozLocal.ts';
import { ALTA_EN_CURSO, aplicarPaquete } from '../services/tunel/alta/ajustesDeAlta.ts';
import { resumenDelTunel } from '../services/tunel/resumen.ts';
import { carpetaSsh, conLasClaves, leerEstado, regenerarPar } from '../services/tunel/ssh/claves.ts';
import { observarHostKey, prepararKnownHosts } from '../services/tunel/ssh/hostKey.ts';
import { fallo } from '../utils/fallo.ts';

export const tunelRouter = crearRouter();

/** Who changes the link decides where it leads. */
tunelRouter.use((req, _res, next) => {
  if (req.method !== 'GET') exigirDeLaCasa(req);
  next();
});

tunelRouter.get('/estado', (req, res) => {
  res.json(tunelDe(req).supervisor.obtenerEstado());
});

tunelRouter.post('/reintentar', (req, res) => {
  const tunel = tunelDe(req);
  tunel.reintentarAhora();
  res.json(tunel.supervisor.obtenerEstado());
});

tunelRouter.get('/resumen', (req, res) => {
  res.json(resumenDelTunel(baseDe(req), tunelDe(req)));
});

tunelRouter.get('/voz', (req, res) => {
  res.json(leerVoz(baseDe(req)));
});

tunelRouter.post('/enrolar', async (req, res) => {
  res.set('Cache-Control', 'no-store');
  const paquete: unknown = req.body?.paquete;
  const reemplazar = req.body?.reemplazar === true;
  const esEnlace = esEnlaceV2(paquete);
  // Looked up without tunelDe because a package can be applied while no tunnel runs. Only a link
  // needs the enroller, and that branch calls tunelDe and may end in a 503.
  const tunel = parteDe(req.app, 'tunel');
  // Kept as a function so that nothing is applied when the body holds a link. A package is refused
  // while the enroller is active, so the two ways of enrolling do not overlap.
  const conPaquete = () =>
    tunel?.enrolador.progreso().activo ? ALTA_EN_CURSO : aplicarPaquete(baseDe(req), paquete, reemplazar);
  const alta = esEnlace ? await tunelDe(req).enrolador.aplicar(paquete, { reemplazar }) : conPaquete();
  if (alta.ok) {
    // On the package path the route itself asks a running tunnel to reconnect; with no tunnel
    // there is nothing to wake.
    if (!esEnlace) tunel?.reintentarAhora();
    res.json(alta);
    return;
  }
  // The list of errors becomes one string, so ['A.', 'B.'] is sent as 'A. B.'. The remaining
  // fields of the failure are passed on, and only a link adds the code.
  const { status, errores, ...resto } = alta;
  res
    .status(status)
    .json({ error: errores.join(' '), ...(esEnlace && { codigo: 'ENROLAMIENTO_FALLIDO' }), ...resto });
});

tunelRouter.get('/enrolamiento/progreso', (req, res) => {
  res.set('Cache-Control', 'no-store').json(tunelDe(req).enrolador.progreso());
});

tunelRouter.get('/log', (req, res) => {
  // A missing, unreadable or zero value becomes 50, and the rest is held between 1 and 500: -5
  // gives 1 and 9999 gives 500.
  const pedidas = Number.parseInt(String(req.query.lineas), 10) || 50;
  res.json({ lineas: tunelDe(req).log.leerUltimas(Math.min(Math.max(pedidas, 1), 500)) });
});

tunelRouter.get('/claves', (req, res) => {
  res.json(leerEstado(dirSshDe(req)));
});

tunelRouter.post('/claves/regenerar', async (req, res) => {
  if (req.body?.confirmar !== true) {
    throw fallo(
      'Confirma la regeneración: la clave pública nueva habrá que volver a registrarla en el master.',
      400,
    );
  }
  // Awaited before the answer is built, so leerEstado reads the folder after the pair has been
  // replaced.
  await conLasClaves(baseDe(req), () => regenerarPar(dirSshDe(req)));
  res.json({
    ...leerEstado(dirSshDe(req)),
    aviso: 'Par regenerado: registra la nueva clave pública en el master.',
  });
});

tunelRouter.get('/host-key/observada', async (req, res) => {
  const vista = await observarHostKey(servidorSshDe(req));
  // Success is cut down to the fingerprint, while a failure goes out whole.
  res.json((vista.ok ? { ok: true, huella: vista.huella } : vista) satisfies ResultadoHostKey);
});

tunelRouter.post('/host-key/verificar', async (req, res) => {
  res.json(await prepararKnownHosts({ ...servidorSshDe(req), dir: dirSshDe(req) }));
});

function tunelDe(req: Request) {
  const tunel = parteDe(req.app, 'tunel');
  if (!tunel) throw fallo('El túnel no está iniciado en este equipo.', 503);
  return tunel;
}

const dirSshDe = (req: Request): string => carpetaSsh(carpetaDatosDe(req));

/** As stored, so that a port that is not valid is told and not replaced. */
function servidorSshDe(req: Request) {
  const leer = (clave: string) => getConfig(baseDe(req), clave)?.trim() ?? '';
  return {
    host: leer('tunel_master_host'),
    port: leer('tunel_ssh_port'),
    huellaEsperada: leer('tunel_master_host_key_huella'),
  };
}
