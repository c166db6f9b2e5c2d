import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { cerrarSocketsSinPermiso } from '../middleware/dispositivoToken.ts';
import { exigirDeLaCasa } from '../middleware/sesionUsuario.ts';
import { CLAVE_SERVIDOR } from '../services/actualizaciones/principal.ts';
import { esSecreto, getAllConfig, revelarValor } from '../services/config/configService.ts';
import { guardarAjuste, pideClaveDeFacturas } from '../services/config/guardarAjuste.ts';
import { CLAVE_TOKEN, exigirEsteEquipo } from '../services/equipos/origenPeticion.ts';
import { faltaDelEmisor } from '../services/facturacion/ajustes.ts';
import { K } from '../services/gestion/enlace.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';
import { modoPropio } from '../services/verifactu/facturaService.ts';
import { fallo } from '../utils/fallo.ts';
import { copiasDe } from './backup.ts';

/** The machine's identity: no screen reads it alone or writes it. */
const PROTEGIDA = 'instalacion_id';
/** The web shop's token and the key that the central server grants can be replaced, never read back. */
const SIN_CONSULTA = [PROTEGIDA, 'cartaweb_token', K.claveMaster, K.claveMasterHash];
/** Every role reads the list, and with a key's hash the key can be guessed with no lockout. */
const HASHES_DE_CLAVES: string[] = [K.claveHash, K.claveMasterHash];
/** One chooses the code that every PC of the restaurant will run; the other, who comes in. */
const DE_ESTE_EQUIPO = [CLAVE_SERVIDOR, CLAVE_TOKEN];
/**
 * Secrets, and what says where the link, the copies or customers' money go, which code runs, who comes in from
 * outside, whether this base is a copy, and on whose machine Windows logs in.
 */
const DECIDE_EL_RUMBO =
  /^(tunel_|slave_|relevo_|gestion_|redsys_)|_(url|key|token|password|sid)$|^(url_publica|backup_carpeta|copia_restaurada|verifactu_certificado_ruta|version_fijada(_antes)?)$/;

export const configRouter = crearRouter();

configRouter.get('/', (req, res) => {
  res.json(getAllConfig(baseDe(req), HASHES_DE_CLAVES));
});

// The bands above the screens, here because every role reads this area.
configRouter.get('/avisos/copias', (req, res) => {
  res.json({ aviso: copiasDe(req).avisoDeCopias() });
});

configRouter.get('/avisos/emisor', (req, res) => {
  res.json({ faltan: modoPropio(baseDe(req)) ? faltaDelEmisor(baseDe(req)) : [] });
});

configRouter.get('/:clave/valor', (req, res) => {
  const { clave } = req.params;
  if (SIN_CONSULTA.includes(clave)) throw fallo('Esta clave no se puede consultar.', 403);
  if (esSecreto(baseDe(req), clave) || HASHES_DE_CLAVES.includes(clave)) exigirDeLaCasa(req);
  res.json(revelarValor(baseDe(req), clave));
});

configRouter.put('/:clave', async (req, res) => {
  const { clave } = req.params;
  if (clave === PROTEGIDA) throw fallo('Esta clave no se puede modificar.', 403);
  if (DE_ESTE_EQUIPO.includes(clave)) exigirEsteEquipo(req);
  if (DECIDE_EL_RUMBO.test(clave) || esSecreto(baseDe(req), clave)) exigirDeLaCasa(req);
  if (pideClaveDeFacturas(clave)) await exigirEnPeticion(baseDe(req), req, 'facturas');
  const { valor, secret } = (req.body ?? {}) as { valor?: unknown; secret?: unknown };
  guardarAjuste(baseDe(req), clave, valor, { secret: Boolean(secret) });
  if (clave === CLAVE_TOKEN) cerrarSocketsSinPermiso(baseDe(req), ioDe(req));
  res.json({ ok: true });
});
