// What the rest of the desktop program knows of windows and of the operating system.
import type { Cifrado } from '../../server/services/config/configService.ts';

export type Json = unknown;
export type Baja = () => void;

export interface Monitor {
  id: string;
  x: number;
  y: number;
  ancho: number;
  alto: number;
  principal: boolean;
}

/** `persona`: closed by hand or by the system; `caida`: the browser ended by itself. */
export type CausaDeCierre = 'persona' | 'programa' | 'caida';

export interface Ventana {
  cargar(url: string): Promise<void>;
  enfocar(): Promise<void>;
  /** Full screen on that monitor. */
  ponerEn(monitor: Monitor): Promise<void>;
  /** The chosen file's path, or null. */
  elegirArchivo(opciones: OpcionesDeDialogo): Promise<string | null>;
  cerrar(): Promise<void>;
  alCerrar(f: (causa: CausaDeCierre) => void): Baja;
}

/** A browser's own dialog has neither title nor starting place: those are for Windows. */
export interface OpcionesDeDialogo {
  titulo: string;
  /** Name of the files that have one of the extensions. */
  tipo: string;
  extensiones: string[];
  /** File or folder where it starts. */
  inicio: string | undefined;
}

export interface OpcionesDeVentana {
  url: string;
  /** What the bridge tells the page; never a secret. */
  argumentos: string[];
  monitor?: Monitor;
  conFoco: boolean;
  /**
   * For a page that comes over the network. Its bridge has only the synchronous values and these operations,
   * and its window is closed at once if it does not load, also after a crash.
   */
  remota?: Readonly<Record<string, Operacion>>;
}

export interface Autoarranque {
  disponible: boolean;
  leer(): boolean;
  poner(activo: boolean): boolean;
}

export type Operacion = (ventana: Ventana, ...argumentos: Json[]) => Json | Promise<Json>;

export interface Cascaron {
  carpetaDatos: string;
  carpetaDocumentos: string;
  version: string;
  /** The installed program, not a copy of the sources. */
  empaquetada: boolean;
  /** Where the installed program keeps the installers that it downloads. */
  carpetaDescargas: string;
  /** Silent, and it opens the program when it ends. Resolves once it runs; it outlives this process. */
  lanzarInstalador(ruta: string): Promise<void>;
  cifrado: Cifrado;
  autoarranque: Autoarranque;

  /** False when this program already runs on the same data folder; that one is then told to show itself. */
  serUnico(): Promise<boolean>;
  alActivar(f: () => void): Baja;

  /** Fails where there is no browser or no display. */
  abrirVentana(opciones: OpcionesDeVentana): Promise<Ventana>;
  monitores(): Promise<Monitor[]>;
  /** With the system's own program for it. */
  abrirFuera(urlORuta: string): Promise<void>;
  /** What another program opens next, as the administrator prompt, may come before the windows. */
  cederPrimerPlano(): void;
  /** Tells the person something that needs no screens; resolves when it has been read. */
  avisar(mensaje: string): Promise<void>;
  filtrarPeticiones(cancelar: (url: string) => boolean): void;

  /** Answers an operation of the bridge, named `object.operation`. */
  atender(operacion: string, f: Operacion): void;
  /** A value that the bridge has before the page's first script, read anew at each load. */
  fijarSincrono(campo: string, leer: () => Json): void;
  /** Hands a state to the subscribers of `object.subscription` in every window. */
  difundir(canal: string, estado: Json): void;

  /** Asks to quit: each listener may hold it back. */
  pedirSalir(): void;
  alPedirSalir(f: (retener: () => void) => void): Baja;
  /** The process may be gone as soon as the listeners return. */
  alTerminarSesion(f: () => void): Baja;
  /** Ends the process without asking, once the browser has written what the screens keep in it. */
  salir(codigo?: number): void;
  /** Ends the process and starts the program again with the same arguments. */
  reiniciar(): Promise<void>;
}
