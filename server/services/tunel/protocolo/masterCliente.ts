// The whole device API of the central server: every path, body and time limit is set here and nowhere else.
import type { Registro } from '../../../utils/json.ts';
import type { MotivoCierre } from '../motivoCierre.ts';
import type { EventoMaster } from './colaEventos.ts';
import { crearPeticiones, type EntradasDelCliente, type ResultadoMaster } from './peticionMaster.ts';

/**
 * `enviarEventos` does not enforce this limit: it sends the whole array that it is given. A list
 * of 120 events has to be split by the sender into 50, 50 and 20.
 */
export const MAX_EVENTOS_POR_PETICION = 50;

/** The menus, as the central server names them. */
export type CanalMaster = 'local' | 'kiosko' | 'web' | 'domicilio';

/**
 * The body of the upload is the raw file, so everything here except `bytes` travels as a header.
 */
interface SubidaDeCopia {
  bytes: Blob;
  sha256: string;
  tomadaEn: string;
  origen: string;
  version?: string;
}

type SaludMaster = { ok: true; status: number } | { ok: false; motivo: string };

export type ClienteMaster = ReturnType<typeof crearClienteMaster>;

/** No method throws for a failed exchange, retries or logs: the result's `clase` says what to do next. */
export function crearClienteMaster(entradas: EntradasDelCliente) {
  const { pedir, descargar } = crearPeticiones(entradas);
  // For one segment or query value: a slash inside it becomes `%2F` and cannot change the path.
  const tramo = encodeURIComponent;

  const leer = (ruta: string, timeoutMs: number) => pedir('GET', `/api/slave/${ruta}`, { timeoutMs });
  // The body goes out exactly as given. The device is still identified, by the `X-Slave-Id` header
  // that `pedir` adds when there is an id.
  const talCual = (metodo: string, ruta: string, timeoutMs: number, cuerpo: object) =>
    pedir(metodo, `/api/slave/${ruta}`, { timeoutMs, cuerpo });
  // Adds `slave_id` to the JSON body as well as to the header. It is written before the body's own
  // members, so a `slave_id` inside `cuerpo` would win, and it is left out while the device has no
  // id.
  const conSlaveId = (metodo: string, ruta: string, timeoutMs: number, cuerpo: object) =>
    pedir(metodo, `/api/slave/${ruta}`, { timeoutMs, cuerpo, conSlaveId: true });

  return {
    /** Any answer below 500 proves that the tunnel and the API are both alive. */
    async salud(): Promise<SaludMaster> {
      // Without authentication the credentials are not even read. The ping therefore works before
      // an enrolment, and also while the tunnel still leads to the previous server, where a
      // request with a token is held back.
      const { status, error } = await pedir('GET', '/api/ping', { timeoutMs: 5000, autenticado: false });
      if (!status) return { ok: false, motivo: error?.message ?? '' };
      // A 401 or a 404 counts as healthy, a 502 does not.
      return status >= 500 ? { ok: false, motivo: `El master respondió ${status}` } : { ok: true, status };
    },
    heartbeat: (cuerpo: Registro) => conSlaveId('POST', 'heartbeat', 8000, cuerpo),
    obtenerConfig: () => leer('config', 10_000),
    enviarEventos: (events: readonly EventoMaster[]) => conSlaveId('POST', 'events', 10_000, { events }),
    shutdown: (reason: MotivoCierre = 'cierre_ordenado', timeoutMs = 2500) =>
      conSlaveId('POST', 'shutdown', timeoutMs, { reason }),

    comprobarTerminal: (codigo: string) => conSlaveId('POST', 'terminales/comprobar', 8000, { codigo }),
    altaTerminal: (codigo: string, nombre: string) =>
      conSlaveId('POST', 'terminales', 8000, { codigo, nombre }),

    // The id travels as text in both cases: 42 and '42' give the same body.
    enlacePago: (pedidoId: number | string) =>
      conSlaveId('POST', 'pagos', 3500, { pedido_id: String(pedidoId) }),

    // Without a channel the query is left out altogether, not sent empty.
    carta: (canal?: CanalMaster) => leer(canal ? `carta?canal=${tramo(canal)}` : 'carta', 15_000),
    resultadoCarta: (cuerpo: object) => conSlaveId('POST', 'carta/resultado', 10_000, cuerpo),
    cartaActual: (cuerpo: object) => conSlaveId('PUT', 'carta/actual', 15_000, cuerpo),

    syncEstado: () => leer('sync/estado', 15_000),
    sync: (tipo: string, items: readonly unknown[]) =>
      talCual('POST', `sync/${tramo(tipo)}`, 90_000, { items }),
    enviarUsuarios: (usuarios: readonly unknown[]) => conSlaveId('PUT', 'usuarios', 15_000, { usuarios }),

    solicitudesFactura: () => leer('facturas/solicitudes', 15_000),
    resultadoSolicitudFactura: (solicitudId: string, cuerpo: object) =>
      talCual('POST', `facturas/solicitudes/${tramo(solicitudId)}/resultado`, 20_000, cuerpo),

    copiaNubeActual: () => leer('backup', 15_000),
    // Unlike the two reads of copies, this upload does not go out while `enRelevo` is true: it
    // comes back at once with status 0 and `sinSalir`. An absent or empty `version` leaves its
    // header out.
    subirCopiaNube: ({ bytes, sha256, tomadaEn, origen, version }: SubidaDeCopia): Promise<ResultadoMaster> =>
      pedir('PUT', '/api/slave/backup', {
        timeoutMs: 300_000,
        cuerpoBinario: bytes,
        cabecerasExtra: {
          'X-Backup-Sha256': sha256,
          'X-Backup-Taken-At': tomadaEn,
          'X-Backup-Origin': origen,
          ...(version ? { 'X-App-Version': version } : {}),
        },
      }),
    /** The caller checks the digest before it uses the file, and removes it, also after a failure. */
    descargarCopiaNube: (cual: 'latest' | 'previous', destino: string) =>
      descargar(`/api/slave/backup/${cual}`, 300_000, destino),

    desbloquearReparto: (usuario: string | number) =>
      conSlaveId('POST', 'reparto/desbloquear', 8000, { usuario }),
    // The order's id goes in the path, so `cuerpo` is sent untouched.
    registrarPedidoReparto: (pedidoId: number | string, cuerpo: object, timeoutMs = 8000) =>
      talCual('PUT', `pedidos/${tramo(pedidoId)}`, timeoutMs, cuerpo),
    estadoPedidoReparto: (pedidoId: number | string, cuerpo: object) =>
      talCual('POST', `pedidos/${tramo(pedidoId)}/estado`, 8000, cuerpo),
  };
}
