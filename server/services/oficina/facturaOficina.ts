// Full invoices that the owner's office asks for. The central server is only their mailbox: each request is
// stored once, issued once, and answered until the answer has arrived.
import { mensajeDe } from '../../utils/fallo.ts';
import { enSegundoPlano } from '../../utils/segundoPlano.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import { crearEmision, type DependenciasDeEmision } from './facturaOficinaEmision.ts';
import {
  cuerpoResultado,
  guardarSolicitud,
  idDeSolicitud,
  type Solicitud,
} from './facturaOficinaSolicitudes.ts';

interface Dependencias extends DependenciasDeEmision {
  cliente: Pick<ClienteMaster, 'solicitudesFactura' | 'resultadoSolicitudFactura'>;
}

export function crearFacturaOficina(dependencias: Dependencias) {
  const { db, io, cliente, log } = dependencias;
  const emitir = crearEmision(dependencias);
  let enCurso: Promise<void> | undefined;
  let repetir = false;
  let consultadas = false;

  /** Gives the ids to acknowledge: only those that are stored. */
  function recibir(lista: unknown): string[] {
    return (Array.isArray(lista) ? lista : []).flatMap((solicitud) => {
      const id = idDeSolicitud(solicitud);
      if (id && guardarSolicitud(db, id, solicitud)) io.emit('factura:solicitada', { solicitud_id: id });
      return id ?? [];
    });
  }

  /** Whoever asks while a pass runs joins it, and the pass goes round once more. */
  function procesar(): Promise<void> {
    repetir = true;
    enCurso ??= pasada();
    return enCurso;
  }

  async function pasada(): Promise<void> {
    // A request gets one try in a pass: going round again would use up its three within a second.
    const probadas = new Set<string>();
    try {
      while (repetir) {
        repetir = false;
        await emitirAbiertas(probadas);
        await enviarResultados();
      }
    } catch (error) {
      log.error(`facturas de oficina: ${mensajeDe(error)}`);
    }
    enCurso = undefined;
  }

  async function emitirAbiertas(probadas: Set<string>): Promise<void> {
    const abiertas = db.sql.all<Solicitud>`SELECT * FROM solicitudes_factura
      WHERE estado IN ('recibida', 'emitiendo') ORDER BY created_at, solicitud_id`;
    for (const solicitud of abiertas.filter(({ solicitud_id }) => !probadas.has(solicitud_id))) {
      probadas.add(solicitud.solicitud_id);
      await emitir(solicitud).catch((error) =>
        log.error(`factura de oficina ${solicitud.solicitud_id}: ${mensajeDe(error)}`),
      );
    }
  }

  async function enviarResultados(): Promise<void> {
    const cerradas = db.sql.all<Solicitud>`SELECT * FROM solicitudes_factura
      WHERE estado IN ('emitida', 'rechazada') AND NOT resultado_enviado ORDER BY created_at, rowid`;
    for (const solicitud of cerradas) {
      const id = solicitud.solicitud_id;
      const avisar = (texto: string) => log.warn(`factura de oficina ${id}: el master ${texto}`);
      const { ok, status, error } = await cliente.resultadoSolicitudFactura(id, cuerpoResultado(solicitud));
      if (!ok && status !== 404 && status !== 409) {
        avisar(`no ha recibido el resultado (${error?.code || status}); se reenvía`);
        continue;
      }
      if (!ok) avisar(`contesta ${status} ${error?.code ?? ''}; se da por contestada`);
      db.sql.run`UPDATE solicitudes_factura SET resultado_enviado = 1, updated_at = datetime('now')
        WHERE solicitud_id = ${id}`;
    }
  }

  /** The full list also holds what was acknowledged and never resolved, which no heartbeat repeats. */
  async function consultarPendientes(): Promise<void> {
    const { ok, json } = await cliente.solicitudesFactura();
    if (ok) recibir(json?.solicitudes);
    await procesar();
  }

  return {
    consultarPendientes,
    alRecibirDelHeartbeat(lista: unknown[]): string[] {
      const acks = recibir(lista);
      enSegundoPlano('facturas de oficina', procesar);
      return acks;
    },
    async alLatido(): Promise<void> {
      if (consultadas) {
        if (db.sql.get`SELECT 1 FROM solicitudes_factura WHERE NOT resultado_enviado`) await procesar();
        return;
      }
      consultadas = true;
      await consultarPendientes().catch((error) => {
        consultadas = false;
        throw error;
      });
    },
  };
}
