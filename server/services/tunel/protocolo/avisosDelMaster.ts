// The few routes that the central server can call through the tunnel. It never sees the program's own API.
import type { IncomingMessage, ServerResponse } from 'node:http';
import { mensajeDe } from '../../../utils/fallo.ts';
import { esRegistro } from '../../../utils/json.ts';
import { estaBajo } from '../../../utils/rutas.ts';
import { enSegundoPlano } from '../../../utils/segundoPlano.ts';
import { tokenCoincide } from '../../equipos/origenPeticion.ts';
import { intentarConLog, type Log } from '../logger.ts';
import type { BuscarServicio, ServiciosDelEnlace } from '../serviciosDelEnlace.ts';
import type { Credenciales } from './protocolo.ts';

const MAX_CUERPO = 100 * 1024;

interface Dependencias {
  obtenerCredenciales(): Credenciales;
  /** There may be a new configuration. */
  alNotificar(): unknown;
  servicio: BuscarServicio;
  enRelevo(): boolean;
  log: Log;
}

type Contestacion = readonly [status: number, cuerpo: object];
type Aviso = (cuerpo: unknown) => Promise<Contestacion>;

const HECHO: Contestacion = [200, { ok: true }];
const negativa = (status: number, code: string, message: string): Contestacion => [
  status,
  { error: { code, message } },
];

const masTarde = (que: 'pago' | 'cobro'): Contestacion =>
  negativa(500, 'INTERNAL', `No se pudo registrar el ${que}; se reintentará con el heartbeat.`);

export function crearAtencionDeAvisos(dependencias: Dependencias) {
  const { obtenerCredenciales, alNotificar, servicio, enRelevo, log } = dependencias;

  async function contestar(req: IncomingMessage, ruta: string): Promise<Contestacion> {
    const { slaveId, token } = obtenerCredenciales();
    const portador = /^Bearer (.+)$/.exec(req.headers.authorization ?? '')?.[1];
    // Credentials come first, so that nothing tells which routes exist.
    if (!tokenCoincide(token, portador) || !tokenCoincide(slaveId, req.headers['x-slave-id'])) {
      return negativa(401, 'UNAUTHENTICATED', 'Falta la cabecera de autenticación o no es válida.');
    }
    if (req.method === 'GET' && ruta === '/api/health') return HECHO;
    const aviso = req.method === 'POST' ? avisoDe(ruta) : undefined;
    if (!aviso) return negativa(404, 'NOT_FOUND', 'Ruta inexistente.');
    if (!/^application\/json/i.test(req.headers['content-type'] ?? '')) {
      return negativa(415, 'UNSUPPORTED_MEDIA_TYPE', 'El Content-Type debe ser application/json.');
    }
    const texto = await leerCuerpo(req);
    if (texto === null) return negativa(413, 'PAYLOAD_TOO_LARGE', 'Cuerpo demasiado grande.');
    let cuerpo: unknown;
    try {
      cuerpo = JSON.parse(texto || '{}');
    } catch {
      return negativa(400, 'BAD_REQUEST', 'JSON inválido.');
    }
    if (esRegistro(cuerpo) && 'slave_id' in cuerpo && cuerpo.slave_id !== slaveId) {
      return negativa(400, 'SLAVE_ID_MISMATCH', 'El slave_id del cuerpo no coincide con X-Slave-Id.');
    }
    return aviso(cuerpo);
  }

  /** A route does not exist while its service is absent. */
  function avisoDe(ruta: string): Aviso | undefined {
    // The central server takes a payment's 404 as final, and the restored base has yet to get that payment.
    const dinero = /^\/api\/(pagos|cobros\/(efectivo|datafono))\/notify$/.exec(ruta);
    if (dinero && enRelevo()) return async () => masTarde(dinero[2] ? 'cobro' : 'pago');
    const oficina = servicio('facturasOficina');
    const pagos = servicio('pagos');
    if (ruta === '/api/config/notify') return pista(alNotificar);
    if (ruta === '/api/oficina/notify') return oficina && pista(() => oficina.consultarPendientes());
    if (ruta === '/api/pagos/notify') return pagos && pago(pagos);
    if (ruta === '/api/cobros/efectivo/notify') return cobro('efectivo', servicio('cobrosEfectivo'));
    if (ruta === '/api/cobros/datafono/notify') return cobro('datáfono', servicio('cobrosDatafono'));
    return undefined;
  }

  /** A hint is answered first, and nothing of its body is ever applied: this PC asks for itself. */
  const pista =
    (consultar: () => unknown): Aviso =>
    async () => {
      enSegundoPlano('tunel', () => intentarConLog(log, 'notify', consultar));
      return [202, { ok: true }];
    };

  const pago =
    (pagos: ServiciosDelEnlace['pagos']): Aviso =>
    async (cuerpo) => {
      try {
        await pagos.registrarPagos([cuerpo]);
        return HECHO;
      } catch (error) {
        log.error(`notify de pago: ${mensajeDe(error)}`);
        return masTarde('pago');
      }
    };

  const cobro = (
    forma: string,
    cobros: ServiciosDelEnlace['cobrosEfectivo'] | undefined,
  ): Aviso | undefined =>
    cobros &&
    (async (cuerpo) => {
      try {
        const veredicto = await cobros.alNotificar(cuerpo);
        if (veredicto.ok) return HECHO;
        const { status = 400, code = 'BAD_REQUEST', message = 'Cobro no válido.' } = veredicto;
        return negativa(status, code, message);
      } catch (error) {
        log.error(`notify de cobro con ${forma}: ${mensajeDe(error)}`);
        return masTarde('cobro');
      }
    });

  return async (req: IncomingMessage, res: ServerResponse): Promise<void> => {
    const [ruta = ''] = (req.url ?? '').split('?');
    try {
      const gestion = estaBajo(ruta, '/api/gestion') ? servicio('gestion') : undefined;
      if (gestion) return void (await gestion.manejarGestion(req, res));
      const [status, cuerpo] = await contestar(req, ruta);
      const cortar = status === 413;
      res.writeHead(status, {
        'Content-Type': 'application/json',
        ...(cortar ? { Connection: 'close' } : {}),
      });
      res.end(JSON.stringify(cuerpo), () => cortar && req.destroy());
    } catch (error) {
      log.error(`notify: ${mensajeDe(error)}`);
      res.destroy();
    }
  };
}

/** Null as soon as the body is too large. */
function leerCuerpo(req: IncomingMessage): Promise<string | null> {
  return new Promise((resolver, fallar) => {
    const trozos: Buffer[] = [];
    let recibidos = 0;
    req.on('data', (trozo: Buffer) => {
      recibidos += trozo.length;
      if (recibidos > MAX_CUERPO) resolver(null);
      else trozos.push(trozo);
    });
    req.on('end', () => resolver(Buffer.concat(trozos).toString()));
    req.on('error', fallar);
  });
}
