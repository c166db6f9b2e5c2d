import { baseDe, crearRouter } from '../compartidos.ts';
import { CLAVE_SERVIDOR } from '../services/actualizaciones/principal.ts';
import { getAllConfig, revelarValor } from '../services/config/configService.ts';
import { guardarAjuste, pideClaveDeFacturas } from '../services/config/guardarAjuste.ts';
import { exigirEsteEquipo } from '../services/equipos/origenPeticion.ts';
import { K } from '../services/gestion/enlace.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';
import { fallo } from '../utils/fallo.ts';

/** The machine's identity: no screen reads it alone or writes it. */
const PROTEGIDA = 'instalacion_id';
/** The web shop's token and the key that the central server grants can be replaced, never read back. */
const SIN_CONSULTA = [PROTEGIDA, 'cartaweb_token', K.claveMaster, K.claveMasterHash];
/** Every role reads the list, and with a key's hash the key can be guessed with no lockout. */
const HASHES_DE_CLAVES = [K.claveHash, K.claveMasterHash];

export const configRouter = crearRouter();

configRouter.get('/', (req, res) => {
  res.json(getAllConfig(baseDe(req), HASHES_DE_CLAVES));
});

configRouter.get('/:clave/valor', (req, res) => {
  if (SIN_CONSULTA.includes(req.params.clave)) throw fallo('Esta clave no se puede consultar.', 403);
  res.json(revelarValor(baseDe(req), req.params.clave));
});

configRouter.put('/:clave', async (req, res) => {
  const { clave } = req.params;
  if (clave === PROTEGIDA) throw fallo('Esta clave no se puede modificar.', 403);
  // It chooses the code that every PC of the restaurant will run.
  if (clave === CLAVE_SERVIDOR) exigirEsteEquipo(req);
  if (pideClaveDeFacturas(clave)) await exigirEnPeticion(baseDe(req), req, 'facturas');
  const { valor, secret } = (req.body ?? {}) as { valor?: unknown; secret?: unknown };
  guardarAjuste(baseDe(req), clave, valor, { secret: Boolean(secret) });
  res.json({ ok: true });
});
