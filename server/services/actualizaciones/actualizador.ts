// Finds, downloads and installs versions, on a principal and on a terminal. Nothing here starts by itself.
import type { CredencialesDeActualizacion } from '../../../comun/tipos/actualizaciones.ts';
import type { EstadoActualizacionManual } from '../../../comun/tipos/puente.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { Reloj } from '../../utils/reloj.ts';
import { fueraDePeticion, intentar } from '../../utils/segundoPlano.ts';
import { anotarIntento, descargar, intentoFallido, olvidarIntento } from './descarga.ts';
import { compararVersiones, leerPublicadas, origenDe, type Publicada } from './publicadas.ts';

export interface ProgramaInstalado {
  /** The folder of its downloads. */
  descargas: string;
  /** Resolves once the installer runs. */
  lanzar(instalador: string): Promise<void>;
  salir(): void;
}

interface Dependencias {
  versionActual: string;
  /** Absent for a copy of the sources. */
  programa: ProgramaInstalado | undefined;
  /** Asked before every look at the list. */
  credenciales(): CredencialesDeActualizacion | Promise<CredencialesDeActualizacion>;
  /** Two: the chosen version, and the one that was pinned before it, which a change that fails leaves running. */
  fijadas: { leer(): (string | null | undefined)[]; guardar(version: string, anterior: string): void };
  reloj: Reloj;
}

type Estado = EstadoActualizacionManual;
type Oyente = (estado: Estado, antes: Estado) => void;

export const CAMBIO_EN_CURSO = 'Ya hay un cambio de versión en curso.';
const SIN_INSTALAR = 'Solo se puede actualizar desde el programa instalado.';
/** Time for the screen that asked to hear the answer. */
const PAUSA_ANTES_DE_SALIR_MS = 1500;

export type Actualizador = ReturnType<typeof crearActualizador>;

export function crearActualizador({ versionActual, programa, credenciales, fijadas, reloj }: Dependencias) {
  const enReposo: Estado = { fase: 'inactivo', versionActual, versionNueva: null, progreso: 0, error: null };
  const oyentes = new Set<Oyente>();
  const cierre = new AbortController();
  let estado = enReposo;
  let enCurso: { consulta: Promise<unknown>; fin: Promise<void>; corte: AbortController } | null = null;
  let descargada: { version: string; ruta: string } | null = null;
  /** A change of version has the folder of downloads, or an installer runs. */
  let reservado = false;

  /** Resolves when the list has been read, to the failure if there is one; the download goes on behind. */
  async function comprobar(): Promise<string | null> {
    const motivo = impedimento();
    if (motivo) return motivo;
    enCurso ??= fueraDePeticion(empezar);
    return enCurso.consulta.then(() => null, mensajeDe);
  }

  function empezar() {
    const corte = new AbortController();
    descargada = null;
    poner({ ...enReposo, fase: 'comprobando' });
    const consulta = publicadas(corte.signal).then(([ultima]) => {
      const nueva = ultima && compararVersiones(ultima.version, versionActual) > 0 ? ultima : null;
      poner(nueva ? { fase: 'descargando', versionNueva: nueva.version } : { fase: 'al_dia' });
      return nueva;
    });
    const fin = consulta
      .then(async (nueva) => {
        if (!nueva) return;
        const ruta = await bajar(nueva, (progreso) => poner({ progreso }), corte.signal);
        descargada = { version: nueva.version, ruta };
        poner({ fase: 'lista', progreso: 100 });
      })
      .catch((error) => (corte.signal.aborted ? undefined : fallar(error)))
      .finally(() => {
        enCurso = null;
      });
    return { consulta, fin, corte };
  }

  /** Installs what the last check downloaded. True when the installer runs: the program is about to close. */
  async function instalar(): Promise<boolean> {
    if (!descargada || impedimento()) return false;
    reservado = true;
    try {
      await lanzar(descargada, '');
      return true;
    } catch (error) {
      reservado = false;
      descargada = null;
      fallar(error);
      return false;
    }
  }

  /** Installs a chosen version and pins it. A check that is running gives way. */
  async function cambiarA(
    publicada: Publicada,
    { alAvanzar, antesDeInstalar }: { alAvanzar(progreso: number): void; antesDeInstalar(): Promise<void> },
  ): Promise<void> {
    reservado = true;
    try {
      enCurso?.corte.abort();
      await enCurso?.fin;
      descargada = null;
      poner(enReposo);
      const ruta = await bajar(publicada, alAvanzar, cierre.signal);
      await antesDeInstalar();
      await lanzar({ version: publicada.version, ruta }, publicada.version);
    } catch (error) {
      reservado = false;
      throw error;
    }
  }

  async function lanzar({ version, ruta }: { version: string; ruta: string }, fija: string): Promise<void> {
    cierre.signal.throwIfAborted();
    const instalado = exigirPrograma();
    const anterior = versionFijada() ?? '';
    anotarIntento(instalado.descargas, version);
    fijadas.guardar(fija, anterior);
    await instalado.lanzar(ruta).catch((error) => {
      console.error('[actualizaciones] el instalador no arranca:', mensajeDe(error));
      fijadas.guardar(anterior, '');
      throw new Error(`No se pudo abrir el instalador de la versión ${version}.`);
    });
    reloj.programar(PAUSA_ANTES_DE_SALIR_MS, instalado.salir);
  }

  const publicadas = async (corte = cierre.signal) =>
    leerPublicadas(origenDe(await credenciales()), reloj, corte);

  const bajar = (publicada: Publicada, alAvanzar: (progreso: number) => void, corte: AbortSignal) =>
    descargar(publicada, { carpeta: exigirPrograma().descargas, reloj, corte, alAvanzar });

  /** A pin counts only for the version that runs. */
  const versionFijada = () => (fijadas.leer().includes(versionActual) ? versionActual : null);

  function impedimento(): string | null {
    if (!programa) return SIN_INSTALAR;
    if (reservado) return CAMBIO_EN_CURSO;
    if (!versionFijada()) return null;
    return `La versión ${versionActual} está fijada: pulsa «Volver a las actualizaciones automáticas» para poder actualizar.`;
  }

  function exigirPrograma(): ProgramaInstalado {
    if (!programa) throw new Error(SIN_INSTALAR);
    return programa;
  }

  function fallar(error: unknown): void {
    console.error('[actualizaciones]', mensajeDe(error));
    poner({ fase: 'error', progreso: 0, error: mensajeDe(error) });
  }

  function poner(cambios: Partial<Estado>): void {
    const antes = estado;
    estado = { ...antes, ...cambios };
    for (const oyente of oyentes) intentar('[actualizaciones]', () => oyente(estado, antes));
  }

  return {
    versionActual,
    instalado: Boolean(programa),
    estado: () => estado,
    alCambiar: (oyente: Oyente) => void oyentes.add(oyente),
    impedimento,
    reservado: () => reservado,
    comprobar,
    instalar,
    publicadas,
    cambiarA,
    versionFijada,
    desfijar: () => fijadas.guardar('', ''),
    intentoFallido: () => (programa ? intentoFallido(programa.descargas, versionActual) : null),
    olvidarIntento: () => (programa ? olvidarIntento(programa.descargas) : undefined),
    detener(): void {
      oyentes.clear();
      cierre.abort();
      enCurso?.corte.abort();
    },
  };
}
