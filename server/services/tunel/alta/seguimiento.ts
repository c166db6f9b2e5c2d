// Follows new settings until the central server accepts them, refuses them or takes too long.
import type { ErrorDeAlta } from '../../../../comun/tipos/tunel.ts';
import { pausa, type Reloj } from '../../../utils/reloj.ts';
import type { SincronizadorMaster } from '../protocolo/esclavo.ts';
import type { Supervisor } from '../ssh/contrato.ts';
import { mensajeCausa } from '../ssh/diagnostico.ts';
import type { Operacion } from './operacion.ts';

export interface DependenciasSeguimiento {
  supervisor: Supervisor;
  sincronizador: Pick<SincronizadorMaster, 'resumen' | 'reintentarAhora'>;
  reloj: Reloj;
}

/** A server that is down or slow has refused nothing: only a definitive failure undoes an enrolment. */
export type Tropiezo = Required<ErrorDeAlta> & { definitivo: boolean };

const ESPERA_TUNEL_MS = 60_000;
const ESPERA_HEARTBEAT_MS = 30_000;
const SONDEO_MS = 500;

const CAUSAS_DEFINITIVAS = [
  'clave_rechazada',
  'host_key_no_coincide',
  'clave_permisos',
  'sin_ssh',
  'webhook_no_permitido',
];

/**
 * Only what happened from `inicio` on is a result of the new settings. It is to be made before the tunnel
 * restarts, and followed after; when `senal` aborts, following throws.
 */
export function prepararSeguimiento(
  { supervisor, sincronizador, reloj }: DependenciasSeguimiento,
  inicio: number,
  senal: AbortSignal,
) {
  // A heartbeat's instant has whole seconds, so the last one of the old identity can look as new.
  const latidoAnterior = sincronizador.resumen().ultimoHeartbeat;

  function mirarTunel(): Tropiezo | 'ok' | undefined {
    const { estado, causa, mensaje, desde } = supervisor.obtenerEstado();
    const reciente = Date.parse(desde) >= inicio;
    if (reciente && estado === 'CONECTADO') return 'ok';
    if (reciente && causa && CAUSAS_DEFINITIVAS.includes(causa)) {
      return { paso: 'tunel', causa, mensaje, definitivo: true };
    }
    if (reloj.ahora() - inicio <= ESPERA_TUNEL_MS) return;
    const porque = causa ? mensajeCausa(causa) : 'El túnel no llegó a conectar a tiempo.';
    return { paso: 'tunel', causa: causa ?? 'sin_respuesta', mensaje: porque, definitivo: false };
  }

  function mirarLatido(desde: number): Tropiezo | 'ok' | undefined {
    const { ultimoHeartbeat: latido, credencialesRechazadas } = sincronizador.resumen();
    if (credencialesRechazadas) {
      const mensaje = `El master rechazó las credenciales del enlace (${credencialesRechazadas.codigo}).`;
      return { paso: 'heartbeat', causa: 'credenciales_rechazadas', mensaje, definitivo: true };
    }
    if (latido?.ok && latido !== latidoAnterior && Date.parse(latido.en) >= inicio - (inicio % 1000))
      return 'ok';
    if (reloj.ahora() - desde <= ESPERA_HEARTBEAT_MS) return;
    const mensaje = 'El túnel está abierto pero el master no ha respondido al heartbeat.';
    return { paso: 'heartbeat', causa: 'sin_heartbeat', mensaje, definitivo: false };
  }

  return async function seguir(operacion: Operacion): Promise<Tropiezo | undefined> {
    for (const [paso, mirar] of [
      ['tunel', mirarTunel],
      ['heartbeat', mirarLatido],
    ] as const) {
      operacion.marcar(paso, 'en_curso');
      const desde = reloj.ahora();
      let visto = mirar(desde);
      while (!visto) {
        await pausa(reloj, SONDEO_MS);
        senal.throwIfAborted();
        visto = mirar(desde);
      }
      if (visto !== 'ok') return visto;
      operacion.marcar(paso, 'ok');
    }
    return undefined;
  };
}
