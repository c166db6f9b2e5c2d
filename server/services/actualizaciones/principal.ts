// The principal's updates: its settings, its history, and what its screens hear.
import type {
  CredencialesDeActualizacion,
  EstadoActualizador,
  EventoActualizacion,
  RegistroActualizacion,
  ResultadoComprobacion,
} from '../../../comun/tipos/actualizaciones.ts';
import type { EstadoActualizacionManual } from '../../../comun/tipos/puente.ts';
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import type { Reloj } from '../../utils/reloj.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import type { Copias } from '../copias/copias.ts';
import { crearActualizador, type ProgramaInstalado } from './actualizador.ts';
import { crearPuerta, noSePudo } from './puerta.ts';
import { crearVersiones } from './versiones.ts';

export const CLAVE_SERVIDOR = 'actualizaciones_url';
/**
 * The order matters: the chosen version first, the previous one second, matching the arguments of
 * guardar.
 */
const CLAVES_FIJADAS = ['version_fijada', 'version_fijada_antes'] as const;
/** It outlasts the 90 s after which a download that has stopped is told as a failure. */
const TOPE_PUERTA_MS = 120_000;

/**
 * Finding a newer version starts its download at once, so the phase 'descargando' is what
 * announces it as available. 'inactivo' has no event.
 */
const EVENTOS: Partial<Record<EstadoActualizacionManual['fase'], EventoActualizacion>> = {
  comprobando: 'comprobando',
  descargando: 'disponible',
  al_dia: 'no_disponible',
  lista: 'descargada',
  error: 'error',
};

export type Actualizaciones = ReturnType<typeof crearActualizaciones>;

export function crearActualizaciones({
  db,
  io,
  copias,
  ...equipo
}: {
  db: Base;
  io: ServidorIo;
  copias: Pick<Copias, 'hacerCopiaCompleta'>;
  versionActual: string;
  programa: ProgramaInstalado | undefined;
  reloj: Reloj;
}) {
  const { reloj } = equipo;
  // Read once, when the service is created. A new address in the settings is used from the next
  // creation on.
  const url = ajuste(db, CLAVE_SERVIDOR);
  const actualizador = crearActualizador({
    ...equipo,
    // The token is read afresh at each look at the list, but the address is overridden with the
    // one read at the start.
    credenciales: () => ({ ...credencialesDe(db), url }),
    fijadas: {
      leer: () => CLAVES_FIJADAS.map((clave) => ajuste(db, clave)),
      // Stores by position: guardar('1.5.0', '1.4.0') puts 1.5.0 in version_fijada and 1.4.0 in
      // version_fijada_antes. Two empty strings clear the pin, as ajuste reads them back as null.
      guardar: (...versiones) => {
        for (const [i, clave] of CLAVES_FIJADAS.entries()) setConfig(db, clave, versiones[i] ?? '');
      },
    },
  });
  // Lives in memory only, so it is null again after a restart.
  let ultimaComprobacion: string | null = null;
  const anotar = (evento: EventoActualizacion, version: string | null, detalle: string | null) =>
    db.sql
      .run`INSERT INTO actualizaciones (evento, version, detalle) VALUES (${evento}, ${version}, ${detalle})`;
  // An installer replaces the running program, so its failure can only be noticed at the next
  // start. It goes into the history once, with the text that constaElFallo looks for.
  const fallida = actualizador.intentoFallido();
  if (fallida && !constaElFallo(db, fallida)) anotar('error', fallida, noSePudo(fallida));

  // Turns the single phase into the separate flags the screens use. During 'lista', for example,
  // disponible and listaParaInstalar are true and descargando is false.
  function estado(): EstadoActualizador {
    const { fase, versionActual, versionNueva, progreso, error } = actualizador.estado();
    const disponible = fase === 'descargando' || fase === 'lista';
    return {
      versionActual,
      comprobando: fase === 'comprobando',
      disponible,
      versionDisponible: versionNueva,
      descargando: fase === 'descargando',
      progreso,
      listaParaInstalar: fase === 'lista',
      ultimoError: error,
      ultimaComprobacion,
      disponibleEnEsteEquipo: actualizador.instalado,
    };
  }

  // Called at every change of state, each per cent of a download included. Only a change of phase
  // with an event is written to the history; the rest is emitted as 'progreso', which keeps the
  // table from filling up during a download.
  actualizador.alCambiar(({ fase, versionNueva: version, error: detalle }, antes) => {
    const evento = fase === antes.fase ? undefined : EVENTOS[fase];
    // Set before the emit, because estado() puts this time into the message.
    if (evento === 'comprobando') ultimaComprobacion = new Date(reloj.ahora()).toISOString();
    if (evento) anotar(evento, version, detalle);
    io.emit('actualizacion:evento', { evento: evento ?? 'progreso', version, detalle, estado: estado() });
  });

  return {
    estado,
    // Resolves once the list has been read, while a download may still be going on. The screens
    // learn its outcome from the emitted events.
    async comprobar(): Promise<ResultadoComprobacion> {
      const error = await actualizador.comprobar();
      return { ok: !error, error, estado: estado() };
    },
    instalar: actualizador.instalar,
    puerta: crearPuerta({
      actualizador,
      reloj,
      topeMs: TOPE_PUERTA_MS,
      emitir: (paso) => io.emit('actualizacion:arranque', paso),
    }),
    versiones: crearVersiones({
      actualizador,
      emitir: (cambio) => io.emit('version:progreso', cambio),
      async copiar() {
        // The copy reports failure as a result; throwing turns it into an error that stops a
        // caller waiting on it.
        const copia = await copias.hacerCopiaCompleta();
        if (!copia.ok) throw new Error(`No se ha podido hacer la copia de seguridad: ${copia.error}`);
      },
    }),
    detener: actualizador.detener,
  };
}

/**
 * Reads both values at the time of the call, so the address here may be newer than the one the
 * running updater uses.
 */
export const credencialesDe = (db: Base): CredencialesDeActualizacion => ({
  url: ajuste(db, CLAVE_SERVIDOR),
  token: ajuste(db, 'github_token'),
});

export const historialDeActualizaciones = (db: Base): RegistroActualizacion[] =>
  db.sql.all<RegistroActualizacion>`SELECT * FROM actualizaciones ORDER BY id DESC LIMIT 50`;

/** Every start finds the failed attempt again, until a newer version is tried. */
const constaElFallo = (db: Base, version: string): boolean =>
  !!db.sql.get`SELECT 1 FROM actualizaciones
    WHERE evento = 'error' AND version = ${version} AND detalle = ${noSePudo(version)}`;

/**
 * A missing value and one of only spaces both become null, so callers have a single case for 'not
 * set'.
 */
const ajuste = (db: Base, clave: string): string | null => getConfig(db, clave)?.trim() || null;
