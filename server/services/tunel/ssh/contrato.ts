// What the rest of the link knows of the tunnel.
import type { EstadoTunel } from '../../../../comun/tipos/tunel.ts';

export interface Supervisor {
  /** When this or `reintentarAhora` returns, the snapshot already shows the attempt. */
  iniciar(): void;
  reintentarAhora(): void;
  detener(): Promise<void>;
  obtenerEstado(): EstadoTunel;
  on(evento: 'estado', oyente: (estado: EstadoTunel) => void): unknown;
}

/** The end-to-end check through the tunnel. It never fails. */
export type Salud = () => Promise<{ ok: boolean; motivo?: string }>;
