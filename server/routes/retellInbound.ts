// The outside agent asks here before it picks up. Only a bad signature is refused: after any other failure it
// still takes the call, knowing nothing of the caller.
import type { Request, Response } from 'express';
import { baseDe, crearRouter } from '../compartidos.ts';
import {
  VARIABLES_VACIAS,
  type VariablesDeLlamada,
  variablesDeLlamada,
} from '../services/clientes/llamadaEntrante.ts';
import { getConfig } from '../services/config/configService.ts';
import { decidirRechazo, registrarRechazo } from '../services/telefono/llamadasRechazadas.ts';
import { verificarFirma } from '../services/telefono/retellFirma.ts';
import { intentar } from '../utils/segundoPlano.ts';

const AREA = '[retell-inbound]';
const AVISO_LENTO_MS = 800;

export const retellInboundRouter = crearRouter();

retellInboundRouter.post('/', (req, res) => {
  const inicio = performance.now();
  const variables = intentar(`${AREA} error inesperado:`, () => atender(req, res));
  if (res.headersSent) return;
  responder(res, { dynamic_variables: variables ?? VARIABLES_VACIAS });
  const ms = Math.round(performance.now() - inicio);
  if (ms > AVISO_LENTO_MS) console.warn(`${AREA} respuesta lenta: ${ms} ms`);
});

/** Answers the two refusals itself, and gives what is known of a caller whose call is taken. */
function atender(req: Request, res: Response): VariablesDeLlamada | undefined {
  const db = baseDe(req);
  const clave = intentar(`${AREA} no se pudo leer la clave de firma:`, () => {
    const leida = getConfig(db, 'retell_firma_api_key');
    if (leida) return leida;
    console.warn(
      `${AREA} falta "API key de Retell (llamadas entrantes)" en Ajustes: se responde con las variables vacías.`,
    );
  });
  if (!clave) return;
  if (!verificarFirma(req.cuerpoCrudo, clave, req.get('X-Retell-Signature'))) {
    console.warn(`${AREA} firma inválida o caducada: petición rechazada.`);
    res.status(401).json({ error: 'Firma inválida' });
    return;
  }
  const telefono = req.body?.call_inbound?.from_number ?? req.body?.from_number;
  const rechazo = decidirRechazo(db, AREA, telefono);
  if (!rechazo) return variablesDeLlamada(db, telefono);
  responder(res, { reject: true });
  registrarRechazo(db, AREA, 'llamada rechazada', rechazo);
}

const responder = (res: Response, call_inbound: object) =>
  res.set('Cache-Control', 'no-store').json({ call_inbound });
