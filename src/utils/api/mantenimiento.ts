/*
 * Builds the maintenance group of API client methods from the verbs it is handed. A call puts its
 * arguments into a path or a small JSON body and returns the promise of the verb, so failures
 * reach the caller as they come. Nothing is kept between calls: progress is followed by asking a
 * state path again. The type arguments describe the answer for the compiler, with no check of it
 * here at run time.
 */
import type {
  EstadoActualizador,
  EstadoPuerta,
  RegistroActualizacion,
  ResultadoComprobacion,
} from '../../../comun/tipos/actualizaciones.ts';
import type {
  CopiaInspeccionada,
  EstadoCopiaCompleta,
  EstadoCopiasDiarias,
  RegistroDeCopia,
  RestauracionPreparada,
  ResultadoCopiaCompleta,
  ResultadoCopiaDiaria,
} from '../../../comun/tipos/copias.ts';
import type { EstadoArranqueMaster, ResultadoPanel } from '../../../comun/tipos/enlace.ts';
import type { EstadoCambioVersion, ListaDeVersiones } from '../../../comun/tipos/puente.ts';
import type { ListaDeTerminales } from '../../../comun/tipos/terminal.ts';
import type { Hecho, Verbos } from './verbos.ts';

/** Updates, local backups, factory reset, start-up and terminals. */
export const apiMantenimiento = ({ get, post, borrar }: Verbos) => ({
  getEstadoActualizacion: () => get<EstadoActualizador>('/api/actualizaciones/estado'),
  // With no second argument the verb sends no body at all, so the path alone says what is wanted.
  comprobarActualizaciones: () => post<ResultadoComprobacion>('/api/actualizaciones/comprobar'),
  instalarActualizacion: () => post<{ ok: boolean }>('/api/actualizaciones/instalar'),
  getHistorialActualizaciones: () => get<RegistroActualizacion[]>('/api/actualizaciones'),
  getVersiones: () => get<ListaDeVersiones>('/api/actualizaciones/versiones'),
  getEstadoVersiones: () => get<EstadoCambioVersion>('/api/actualizaciones/versiones/estado'),
  instalarVersion: (version: string) =>
    post<{ ok: true; version: string }>('/api/actualizaciones/versiones/instalar', { version }),
  desfijarVersion: () => post<Hecho>('/api/actualizaciones/versiones/desfijar'),
  getEstadoArranque: () => get<EstadoPuerta>('/api/actualizaciones/arranque'),
  reintentarArranque: () => post<EstadoPuerta>('/api/actualizaciones/arranque/reintentar'),
  continuarSinActualizar: () => post<EstadoPuerta>('/api/actualizaciones/arranque/continuar'),
  getEstadoBackup: () => get<EstadoCopiasDiarias>('/api/backup/estado'),
  getHistorialBackup: () => get<RegistroDeCopia[]>('/api/backup'),
  hacerBackupAhora: () => post<ResultadoCopiaDiaria>('/api/backup/ahora'),
  getCopiaCompleta: () => get<EstadoCopiaCompleta>('/api/backup/completa'),
  hacerCopiaCompletaAhora: () => post<ResultadoCopiaCompleta>('/api/backup/completa/ahora'),
  // Switching off still sends a body: the verb tests the object, not the flag in it, so false goes
  // out as {"activo":false}.
  setCopiaAlCerrar: (activo: boolean) => post<Hecho>('/api/backup/completa/al-cerrar', { activo }),
  // The path of the copy travels in the JSON body, where slashes and spaces need no encoding, as
  // they would within a URL.
  inspeccionarCopia: (ruta: string) =>
    post<CopiaInspeccionada>('/api/backup/completa/inspeccionar', { ruta }),
  restaurarCopia: (ruta: string) => post<RestauracionPreparada>('/api/backup/completa/restaurar', { ruta }),
  cancelarRestauracion: () => post<Hecho>('/api/backup/completa/cancelar-restauracion'),
  // The confirmation word is filled in here, so calling this is already the confirmation. A caller
  // that wants the user to agree has to ask first.
  prepararReset: () =>
    post<{ ok: true; copia: string }>('/api/reset-fabrica/preparar', { confirmacion: 'BORRAR' }),
  getSeriesUsadas: () => get<string[]>('/api/reset-fabrica/series'),
  comprobarPinReset: () => post<Hecho>('/api/reset-fabrica/pin'),

  getArranqueMaster: () => get<EstadoArranqueMaster>('/api/arranque/master'),
  reintentarArranqueMaster: () => post<EstadoArranqueMaster>('/api/arranque/master/reintentar'),
  abrirSinConexion: () => post<EstadoArranqueMaster>('/api/arranque/master/abrir-sin-conexion'),
  arranqueMasterListo: () => post<EstadoArranqueMaster>('/api/arranque/master/listo'),
  probarConexionPanel: () => post<ResultadoPanel>('/api/panel/probar-conexion'),

  getTerminales: () => get<ListaDeTerminales>('/api/terminal'),
  // Revoking posts to a path below the terminal and answers with a count; eliminarTerminal sends
  // DELETE to the terminal itself and answers with its id.
  revocarTerminal: (id: number) => post<{ ok: true; revocados: number }>(`/api/terminal/${id}/revocar`),
  eliminarTerminal: (id: number) => borrar<{ ok: true; id: number }>(`/api/terminal/${id}`),
});
