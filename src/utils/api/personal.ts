/*
 * Builds the API client methods for staff: users and their sessions, supervisor PINs, waiters, and
 * clocking in and out. PINs, passwords and clock codes that the caller passes go in JSON bodies,
 * not in paths or queries, while ids and kinds of PIN form the path. List filters pass through
 * noVacios, which leaves blank form fields out. The session that a login answers with is handed to
 * the caller and not kept here.
 */
import type { Camarero } from '../../../comun/tipos/camarero.ts';
import type {
  CamareroQueFicha,
  CodigoDeCamarero,
  EstadoCamarero,
  EstadoFichaje,
  Fichaje,
  FichajeCamarero,
  RegistroDeFichajes,
  TipoFichaje,
  UsuarioQueFicha,
} from '../../../comun/tipos/fichaje.ts';
import type { SesionDeUsuario } from '../../../comun/tipos/sesion.ts';
import type { EstadoSupervisores, TipoPin } from '../../../comun/tipos/supervisores.ts';
import type { DatosDeUsuario, ListaDeUsuarios, UsuarioDetallado } from '../../../comun/tipos/usuario.ts';
import { type Hecho, noVacios, type Verbos } from './verbos.ts';

export const apiPersonal = ({ get, post, put, borrar }: Verbos) => ({
  getUsuariosLista: () => get<ListaDeUsuarios>('/api/usuarios/lista'),
  loginUsuario: (usuario: number, pin: string) =>
    post<SesionDeUsuario>('/api/usuarios/login', { usuario_id: usuario, pin }),
  logoutUsuario: () => post<Hecho>('/api/usuarios/logout'),
  // The end of the elevation may come as a number or as text, so a caller has to handle both
  // before comparing it with a time.
  elevarUsuario: (password: string) =>
    post<{ elevada_hasta: number | string }>('/api/usuarios/elevar', { password }),
  crearPrimerDueno: (datos: { nombre: string; pin: string; password: string }) =>
    post<SesionDeUsuario>('/api/usuarios/primer-dueno', datos),
  getUsuarios: () => get<UsuarioDetallado[]>('/api/usuarios'),
  crearUsuario: (datos: DatosDeUsuario) => post<UsuarioDetallado>('/api/usuarios', datos),
  // Partial allows a change of single fields: those left undefined are absent from the JSON.
  actualizarUsuario: (id: number, datos: Partial<DatosDeUsuario>) =>
    put<UsuarioDetallado>(`/api/usuarios/${id}`, datos),
  bajaUsuario: (id: number) => borrar<UsuarioDetallado>(`/api/usuarios/${id}`),
  getSupervisores: () => get<EstadoSupervisores>('/api/supervisores'),
  ponerPinSupervisor: ({ pin, telefono }: { pin: string; telefono?: string }) =>
    post<EstadoSupervisores>('/api/supervisores/supervisor', { pin, telefono }),
  // The kind of PIN goes into the path as it is, without encoding, and so relies on TipoPin.
  // quitarPinSecundario uses the same path with DELETE.
  ponerPinSecundario: (tipo: TipoPin, pin: string) =>
    put<EstadoSupervisores>(`/api/supervisores/pin/${tipo}`, { pin }),
  quitarPinSecundario: (tipo: TipoPin) => borrar<EstadoSupervisores>(`/api/supervisores/pin/${tipo}`),
  // The flag becomes '?bajas=1' or no query at all; false is not sent as a value.
  getCamareros: (bajas = false) => get<{ camareros: Camarero[] }>(`/api/camareros${bajas ? '?bajas=1' : ''}`),
  crearCamarero: (datos: { nombre: string }) => post<Camarero>('/api/camareros', datos),
  actualizarCamarero: (id: number, datos: { nombre: string }) => put<Camarero>(`/api/camareros/${id}`, datos),
  bajaCamarero: (id: number) => borrar<Camarero>(`/api/camareros/${id}`),
  getFichajesLista: () => get<{ requiere: boolean; usuarios: UsuarioQueFicha[] }>('/api/fichajes/lista'),
  // The answer brings both the new record and the resulting state, so the screen can be updated
  // without asking again.
  ficharUsuario: (usuario: number, pin: string, tipo: TipoFichaje) =>
    post<{ fichaje: Fichaje; estado: EstadoFichaje }>('/api/fichajes/fichar', {
      usuario_id: usuario,
      pin,
      tipo,
    }),
  // noVacios keeps zero: a limite of 0 is sent as limite=0, where siHay would leave it out. An
  // empty desde is dropped.
  getFichajes: (filtros: { desde: string; limite: number }) =>
    get<Fichaje[]>(`/api/fichajes${noVacios(filtros)}`),
  getFichajesCamareros: () => get<{ camareros: CamareroQueFicha[] }>('/api/fichajes/camareros/estado'),
  ficharCamarero: (codigo: string) =>
    post<{ fichaje: FichajeCamarero; estado: EstadoCamarero }>('/api/fichajes/camareros/fichar', { codigo }),
  // The waiter is text here, so the '' of an unset choice drops out and the query carries no
  // filter by waiter.
  getRegistroFichajesCamareros: (filtros: { desde: string; hasta: string; camarero_id: string }) =>
    get<RegistroDeFichajes>(`/api/fichajes/camareros${noVacios(filtros)}`),
  // There may be no suggestion: codigo is null then, and the caller must allow for it.
  getCodigoSugeridoCamarero: () => get<{ codigo: string | null }>('/api/fichajes/camareros/codigo-sugerido'),
  ponerCodigoCamarero: (camarero: number, codigo: string) =>
    put<CodigoDeCamarero>(`/api/fichajes/camareros/${camarero}/codigo`, { codigo }),
  quitarCodigoCamarero: (camarero: number) =>
    borrar<CodigoDeCamarero>(`/api/fichajes/camareros/${camarero}/codigo`),
});
