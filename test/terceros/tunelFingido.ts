// The link's outside in a test: a tunnel without ssh that is up at once, and no way out of this machine.
import { EventEmitter } from 'node:events';
import type { CausaTunel, EstadoTunel, FaseTunel } from '../../comun/tipos/tunel.ts';
import type { CosturasDelEnlace } from '../../server/services/tunel/iniciarTunel.ts';
import type { Supervisor } from '../../server/services/tunel/ssh/contrato.ts';
import type { EntradasDelSupervisor } from '../../server/services/tunel/ssh/supervisorSsh.ts';

export interface TunelFingido extends Supervisor {
  /** Reports that state, as a fall or a health check would. `reintentarAhora` brings the tunnel back. */
  pasarA(estado: FaseTunel, causa?: CausaTunel): void;
}

export const enlaceDePrueba: CosturasDelEnlace = {
  crearSupervisor: crearTunelFingido,
  puertoListener: 0,
  fetchFn: (url, opciones) =>
    new URL(String(url)).hostname === '127.0.0.1'
      ? fetch(url, opciones)
      : Promise.reject(new Error('sin red')),
};

function crearTunelFingido({ obtenerAjustes }: EntradasDelSupervisor): TunelFingido {
  const oyentes = new EventEmitter<{ estado: [EstadoTunel] }>();
  let actual = instantanea('DESCONECTADO', 'detenido');
  const pasarA = (estado: FaseTunel, causa: EstadoTunel['causa'] = null) => {
    actual = instantanea(estado, causa);
    oyentes.emit('estado', actual);
  };
  const conectar = () =>
    obtenerAjustes().faltan.length ? pasarA('DESCONECTADO', 'sin_configurar') : pasarA('CONECTADO');
  return {
    pasarA,
    iniciar: conectar,
    reintentarAhora: conectar,
    detener: async () => pasarA('DESCONECTADO', 'detenido'),
    obtenerEstado: () => actual,
    on: (evento, oyente) => oyentes.on(evento, oyente),
  };
}

const instantanea = (estado: FaseTunel, causa: EstadoTunel['causa']): EstadoTunel => ({
  estado,
  nivel: estado === 'CONECTADO' ? 'verde' : 'gris',
  mensaje: estado,
  causa,
  detalle: '',
  reintentos: 0,
  ultimoContacto: null,
  siguienteIntentoEn: null,
  desde: new Date().toISOString(),
  pid: null,
});
