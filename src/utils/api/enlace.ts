/*
 * Gives the settings screens their requests for the tunnel, the cloud copy, the office, the
 * management web and VeriFactu. Long tasks are split into a call that starts them and another that
 * reads how they stand, and the caller does the asking again. Nothing is remembered between calls.
 */
import type { CualCopia, EstadoCopiaNube, RestauracionDeLaNube } from '../../../comun/tipos/copiaNube.ts';
import type { CambioDeGestion, ClaveDeGestion, EstadoGestion } from '../../../comun/tipos/gestion.ts';
import type { EstadoOficina } from '../../../comun/tipos/oficina.ts';
import type {
  AltaAceptada,
  EstadoClaves,
  EstadoTunel,
  ProgresoAlta,
  ResultadoHostKey,
  ResumenTunel,
  VozRecibida,
} from '../../../comun/tipos/tunel.ts';
import type {
  ComprobacionDeCertificado,
  RegistroVerifactu,
  SituacionVerifactu,
} from '../../../comun/tipos/verifactu.ts';
import type { Verbos } from './verbos.ts';

/** The central server's link, cloud backup, office, management web and VeriFactu. */
export const apiEnlace = ({ get, post, put }: Verbos) => ({
  getTunelEstado: () => get<EstadoTunel>('/api/tunel/estado'),
  getTunelResumen: () => get<ResumenTunel>('/api/tunel/resumen'),
  getTunelVoz: () => get<VozRecibida>('/api/tunel/voz'),
  // The number goes straight into the query; with no argument the address ends in `lineas=50`.
  getTunelLog: (lineas = 50) => get<{ lineas: string[] }>(`/api/tunel/log?lineas=${lineas}`),
  reintentarTunel: () => post<EstadoTunel>('/api/tunel/reintentar'),
  // `reemplazar` is false unless the caller says otherwise, so replacing has to be asked for
  // expressly. The reply only accepts the request; its course is read with
  // `getProgresoEnrolamiento`.
  enrolarTunel: (paquete: string, reemplazar = false) =>
    post<AltaAceptada>('/api/tunel/enrolar', { paquete, reemplazar }),
  getProgresoEnrolamiento: () => get<ProgresoAlta>('/api/tunel/enrolamiento/progreso'),
  getTunelClaves: () => get<EstadoClaves>('/api/tunel/claves'),
  // The confirmation is written into the body, so the screen must ask the user before calling.
  regenerarTunelClaves: () =>
    post<EstadoClaves & { aviso: string }>('/api/tunel/claves/regenerar', { confirmar: true }),
  observarHostKeyMaster: () => get<ResultadoHostKey>('/api/tunel/host-key/observada'),
  verificarHostKeyMaster: () => post<ResultadoHostKey>('/api/tunel/host-key/verificar'),

  // The query is added only when a refresh is wanted; otherwise the plain path is asked for, with
  // no `refrescar=0`.
  getCopiaNube: (refrescar = false) =>
    get<EstadoCopiaNube>(`/api/copia-nube/estado${refrescar ? '?refrescar=1' : ''}`),
  subirCopiaNube: () => post<EstadoCopiaNube & { iniciada: boolean }>('/api/copia-nube/subir'),
  // With no argument it asks for the copy 'latest'; the call sends no confirmation field, so any
  // question to the user comes before it.
  restaurarCopiaNube: (cual: CualCopia = 'latest') =>
    post<RestauracionDeLaNube>('/api/copia-nube/restaurar', { cual }),
  // The argument is sent as `tras_cierre`, the name that the route's body uses.
  setCopiaNubeTrasCierre: (activo: boolean) =>
    put<EstadoCopiaNube>('/api/copia-nube/ajustes', { tras_cierre: activo }),
  getOficinaEstado: () => get<EstadoOficina>('/api/oficina/estado'),

  getGestionAjustes: () => get<EstadoGestion>('/api/gestion-ajustes'),
  setGestionAjustes: (cambio: CambioDeGestion) => put<EstadoGestion>('/api/gestion-ajustes', cambio),
  generarClaveGestion: () => post<ClaveDeGestion>('/api/gestion-ajustes/generar'),
  verClaveGestion: () => get<ClaveDeGestion>('/api/gestion-ajustes/clave'),

  getSituacionVerifactu: () => get<SituacionVerifactu>('/api/verifactu/situacion'),
  comprobarCertificadoVerifactu: () =>
    post<ComprobacionDeCertificado>('/api/verifactu/certificado/comprobar'),
  getHistorialVerifactu: () => get<RegistroVerifactu[]>('/api/verifactu'),
});
