// A shell without windows or system, for the tests of the main process.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { crearCifradoDeFichero } from './cifrado.ts';
import type { Cascaron, CausaDeCierre, Json, OpcionesDeVentana, Operacion, Ventana } from './tipos.ts';

interface VentanaFalsa extends Ventana {
  /**
   * What the program asked for when it opened the window, kept for tests to look at.
   */
  opciones: OpcionesDeVentana;
  /** Closes as if it came from outside. */
  cerrarse(causa: CausaDeCierre): void;
}

export interface CascaronFalso extends Cascaron {
  /**
   * Oldest first; llamar acts for the last one.
   */
  ventanas: VentanaFalsa[];
  /** As the page of the last window does it. */
  llamar(operacion: string, ...argumentos: Json[]): Promise<Json>;
  sincrono(campo: string): Json;
  avisos: string[];
  /**
   * Kept in the order they were sent; no page receives them.
   */
  difundidos: [canal: string, estado: Json][];
  terminarSesion(): void;
  /** The person starts the program once more. */
  activar(): void;
  /** What ended the process: an exit code or a restart. */
  fin: Promise<number | 'reinicio'>;
  /**
   * Deletes the temporary data folder, so the program has to be stopped first.
   */
  borrar(): void;
}

/**
 * Records what the program registers and lets a test play the page, the system or the person. The
 * changes can replace any part of the shell, but not the test's own fields that are set after
 * them, such as ventanas and fin.
 */
export function crearCascaronFalso(cambios: Partial<Cascaron> = {}): CascaronFalso {
  // A new folder for each shell, so two programs in one test do not share settings.
  const carpetaDatos = mkdtempSync(join(tmpdir(), 'tavol-'));
  // One handler for each operation: attending the same one again replaces it.
  const operaciones = new Map<string, Operacion>();
  const sincronos = new Map<string, () => Json>();
  const pedirSalir: ((retener: () => void) => void)[] = [];
  const terminarSesion: (() => void)[] = [];
  const activar: (() => void)[] = [];
  // A promise settles once, so the first exit or restart is the one that counts.
  const { promise: fin, resolve: acabar } = Promise.withResolvers<number | 'reinicio'>();

  const falso: CascaronFalso = {
    carpetaDatos,
    carpetaDocumentos: carpetaDatos,
    version: '1.2.3',
    empaquetada: false,
    carpetaDescargas: join(carpetaDatos, 'descargas'),
    // Launches nothing; a test that wants to see the installer passes its own.
    lanzarInstalador: async () => {},
    cifrado: crearCifradoDeFichero(join(carpetaDatos, 'clave-de-equipo')),
    autoarranque: { disponible: false, leer: () => false, poner: () => false },
    serUnico: async () => true,
    alActivar(f) {
      activar.push(f);
      // Unsubscribing has no effect here: the listener stays as long as the fake does.
      return () => {};
    },
    async abrirVentana(opciones) {
      const ventana = crearVentanaFalsa(opciones);
      falso.ventanas.push(ventana);
      return ventana;
    },
    monitores: async () => [],
    abrirFuera: async () => {},
    cederPrimerPlano() {},
    async avisar(mensaje) {
      falso.avisos.push(mensaje);
    },
    filtrarPeticiones() {},
    atender: (operacion, f) => void operaciones.set(operacion, f),
    fijarSincrono: (campo, leer) => void sincronos.set(campo, leer),
    difundir: (canal, estado) => void falso.difundidos.push([canal, estado]),
    // Every listener is asked, even after one has held the exit back. They must do so before
    // returning, since the flag is read right after the loop; whoever holds it ends the program
    // later with salir.
    pedirSalir() {
      let retenida = false;
      for (const f of pedirSalir) {
        f(() => {
          retenida = true;
        });
      }
      if (!retenida) acabar(0);
    },
    alPedirSalir(f) {
      pedirSalir.push(f);
      return () => {};
    },
    alTerminarSesion(f) {
      terminarSesion.push(f);
      return () => {};
    },
    // The test process goes on: ending only settles fin.
    salir: (codigo = 0) => acabar(codigo),
    reiniciar: async () => acabar('reinicio'),
    ...cambios,

    ventanas: [],
    avisos: [],
    difundidos: [],
    fin,
    async llamar(operacion, ...argumentos) {
      const f = operaciones.get(operacion);
      // Throws instead of answering undefined, so a misspelt operation fails the test.
      if (!f) throw new Error(`Nadie atiende ${operacion}`);
      return f(falso.ventanas.at(-1) as Ventana, ...argumentos);
    },
    // Read anew on each call; a field that nobody has set gives undefined.
    sincrono: (campo) => sincronos.get(campo)?.(),
    terminarSesion() {
      for (const f of terminarSesion) f();
    },
    activar() {
      for (const f of activar) f();
    },
    borrar: () => rmSync(carpetaDatos, { recursive: true, force: true }),
  };
  return falso;
}

function crearVentanaFalsa(opciones: OpcionesDeVentana): VentanaFalsa {
  const oyentes = new Set<(causa: CausaDeCierre) => void>();
  // Only tells the listeners: the window stays in ventanas, where a test can still look at it.
  const cerrarse = (causa: CausaDeCierre) => {
    for (const f of oyentes) f(causa);
  };
  return {
    opciones,
    cerrarse,
    cargar: async () => {},
    enfocar: async () => {},
    ponerEn: async () => {},
    elegirArchivo: async () => null,
    // Closing from the program reports its own cause, while cerrarse lets a test choose another.
    cerrar: async () => cerrarse('programa'),
    alCerrar(f) {
      oyentes.add(f);
      return () => void oyentes.delete(f);
    },
  };
}
