// The five objects that the desktop program puts in every window before its page runs.
// In an ordinary browser none of them exists.

export type ModoEquipo = 'servidor' | 'cliente';
type CanalEquipo = 'barra' | 'kiosco';

export interface Puente {
  posConfig: PosConfig;
  posImpresion: PosImpresion;
  posRelevo: PosRelevo;
  posActualizacion: PosActualizacion;
  posVersiones: PosVersiones;
}

declare global {
  interface Window {
    posConfig?: PosConfig;
    posImpresion?: PosImpresion;
    posRelevo?: PosRelevo;
    posActualizacion?: PosActualizacion;
    posVersiones?: PosVersiones;
  }
}

/** Calls the function with every new state; returns what ends exactly this subscription. */
type Suscripcion<E> = (f: (estado: E) => void) => () => void;

// ---- posConfig

export interface DatosDeVentana {
  apiBaseUrl: string;
  canal: CanalEquipo;
  /** Empty while a new installation has not chosen its role. */
  modo: ModoEquipo | '';
  modoPendiente: boolean;
  /** Empty on a principal and on a PC that is not paired. */
  terminalToken: string;
  sinAplicar: CambioSinAplicar | null;
  /** Why the principal's port could not be opened: no server runs. */
  sinPuerto: string | null;
}

/** A restore or a factory reset that was waiting for this start, and failed: the data are as they were. */
export interface CambioSinAplicar {
  cambio: 'restauracion' | 'reset';
  error: string;
}

export interface PosConfig extends Readonly<DatosDeVentana> {
  appInfo(): Promise<{ version: string; empaquetada: boolean }>;
  getDeviceSettings(): Promise<AjustesEquipo>;
  /** Takes effect at the next start; `ip_servidor` is cleared when it is not given. */
  setDeviceSettings(cambios: CambiosAjustesEquipo): Promise<true>;
  /** The process ends: the promise never settles. */
  restartApp(): Promise<void>;
  resetReiniciar(): Promise<Reinicio>;
  resetTerminal(): Promise<Reinicio>;
  elegirPrincipal(): Promise<true>;
  buscarPrincipal(): Promise<PrincipalEnRed[]>;
  buscarPrincipales(): Promise<BusquedaPrincipales>;
  comprobarCodigoTerminal(datos: DireccionPrincipal & { codigo: string }): Promise<ComprobacionCodigo>;
  altaTerminal(datos: DatosAltaTerminal): Promise<RespuestaAltaTerminal>;
  /** Null when no base is open on this PC. */
  resumenSalida(): Promise<ResumenSalida | null>;
  olvidarTerminal(): Promise<true>;
  /** The chosen file's path, or null. */
  elegirArchivoCopia(): Promise<string | null>;
  /** False when the window is gone. */
  reenfocarVentana(): Promise<boolean>;
  getAutoarranque(): Promise<Autoarranque>;
  setAutoarranque(activo: boolean): Promise<Autoarranque>;
  /** These three reject while the installation has no role yet. */
  getPantallaCliente(): Promise<EstadoPantallaCliente>;
  setPantallaCliente(cambios: CambiosPantallaCliente): Promise<EstadoPantallaCliente>;
  revisarPantallaCliente(): Promise<EstadoPantallaCliente>;
}

export interface AjustesEquipo {
  modo: ModoEquipo;
  pendiente: boolean;
  puerto: number;
  ip_servidor: string;
  principal_nombre: string;
  canal: CanalEquipo;
  terminal_dado_de_alta: boolean;
  /** A base of its own: it has been a principal. */
  tiene_base: boolean;
}

export interface CambiosAjustesEquipo {
  modo?: ModoEquipo;
  puerto?: number | string;
  ip_servidor?: string;
  canal?: CanalEquipo;
}

/** `reinicia` false: the program has to be opened again by hand. */
interface Reinicio {
  reinicia: boolean;
}

export interface DireccionPrincipal {
  ip: string;
  puerto: number | string;
}

export interface DireccionEnRed {
  ip: string;
  puerto: number;
}

export interface PrincipalEnRed extends DireccionEnRed {
  nombre: string;
  id: string;
  version: string;
  eq: string;
}

export interface BusquedaPrincipales {
  principales: PrincipalEnRed[];
  /** Devices seen that are not enrolled principals. */
  ignorados: number;
}

export interface FalloTerminal {
  ok: false;
  codigo: string;
  error: string;
  /** The principal's name, when known. */
  local?: string;
}

interface CodigoReconocido {
  ok: true;
  valido: boolean;
  expira: string | null;
  /** Whatever the central server says of the restaurant's terminals. */
  terminales: unknown;
  local: string;
  reintento?: boolean;
}

export type ComprobacionCodigo = CodigoReconocido | FalloTerminal;

export interface DatosAltaTerminal extends DireccionPrincipal {
  codigo: string;
  nombre: string;
  nombrePrincipal?: string;
}

export type RespuestaAltaTerminal =
  { ok: true; terminal: { id: number; nombre: string }; local: string } | (FalloTerminal & { local: string });

/** What a principal that becomes a terminal has not uploaded yet. */
export interface ResumenSalida {
  desde: string | null;
  ventas: number;
  fichajes: number;
}

export interface Autoarranque {
  disponible: boolean;
  activo: boolean;
}

export interface EstadoPantallaCliente {
  ventana: 'auto' | 'no';
  /** The monitor chosen by hand. */
  monitor: string | null;
  monitores: { id: string; etiqueta: string; principal: boolean; elegido: boolean }[];
  hay_segundo_monitor: boolean;
  abierta: boolean;
}

export type CambiosPantallaCliente = Partial<Pick<EstadoPantallaCliente, 'ventana' | 'monitor'>>;

// ---- posImpresion

export interface ImpresoraWindows {
  nombre: string;
  porDefecto: boolean;
  conectada: boolean;
  estado: string;
}

export interface TrabajoImpresion {
  /** `abrir` shows a PDF in the PC's own viewer, to be printed from there. */
  tipo: 'listar' | 'comprobar' | 'imprimir' | 'abrir';
  impresora?: string;
  /** Name of the PDF, without its ending. */
  nombre?: string;
  /** The bytes to print or to open, in Base64. */
  datos?: string;
}

interface PosImpresion {
  /** `listar` gives `impresoras`, the others an empty record; rejects with the printer's message. */
  ejecutar(trabajo: TrabajoImpresion): Promise<{ impresoras?: ImpresoraWindows[] }>;
}

// ---- posRelevo

export interface EstadoRelevo {
  fase: 'normal' | 'sin_principal' | 'puede_relevar' | 'tomando';
  /** Seconds since the principal last answered. */
  ausenteS?: number;
  /** Minutes of absence after which the central server allows the handover. */
  minutos?: number | null;
  ultimaCopia?: {
    tomada: string | null;
    recibida: string | null;
    origen: string | null;
    bytes: number | null;
  } | null;
  pinRequerido?: boolean;
  sinPermiso?: boolean;
  mensaje?: string;
}

export type RespuestaRelevo =
  { ok: true } | { ok: false; codigo: string; error: string; intentosRestantes?: number };

interface PosRelevo {
  estado(): Promise<EstadoRelevo>;
  /** Never rejects. */
  tomar(pin?: string): Promise<RespuestaRelevo>;
  alCambiar: Suscripcion<EstadoRelevo>;
}

// ---- posActualizacion

/** The forced update of a terminal at opening. */
export interface EstadoActualizacionTerminal {
  fase:
    | 'inactivo'
    | 'comprobando'
    | 'descargando'
    | 'instalando'
    | 'al_dia'
    | 'omitida'
    | 'error'
    | 'no_aplica';
  bloquea: boolean;
  mensaje: string;
  versionActual: string;
  versionNueva: string | null;
  /** 0 to 100. */
  progreso: number;
  error: string | null;
}

export interface EstadoActualizacionManual {
  fase: 'inactivo' | 'comprobando' | 'descargando' | 'lista' | 'al_dia' | 'error';
  versionActual: string;
  versionNueva: string | null;
  /** 0 to 100. */
  progreso: number;
  error: string | null;
}

export interface PosActualizacion {
  estado(): Promise<EstadoActualizacionTerminal>;
  estadoManual(): Promise<EstadoActualizacionManual>;
  comprobar(): Promise<EstadoActualizacionManual>;
  /** True when the installation started. */
  instalar(): Promise<boolean>;
  alCambiarManual: Suscripcion<EstadoActualizacionManual>;
  alCambiar: Suscripcion<EstadoActualizacionTerminal>;
}

// ---- posVersiones

export interface VersionInstalable {
  version: string;
  fecha: string;
  notas: string;
  tamano: number;
  actual: boolean;
  anterior: boolean;
}

export interface ListaDeVersiones {
  versionActual: string;
  versionFijada: string | null;
  disponibleEnEsteEquipo: boolean;
  versiones: VersionInstalable[];
}

export interface EstadoCambioVersion {
  fase: 'inactivo' | 'descargando' | 'instalando' | 'error';
  version: string | null;
  /** 0 to 100. */
  progreso: number;
  error: string | null;
}

/** Answers of `posVersiones` never reject for their own failures. */
export type RespuestaVersiones<T> = ({ ok: true } & T) | { ok: false; error: string; status: number };

export interface PosVersiones {
  listar(): Promise<RespuestaVersiones<ListaDeVersiones>>;
  instalar(version: string): Promise<RespuestaVersiones<{ version: string }>>;
  desfijar(): Promise<RespuestaVersiones<ListaDeVersiones>>;
  estado(): Promise<EstadoCambioVersion>;
  alCambiar: Suscripcion<EstadoCambioVersion>;
}
