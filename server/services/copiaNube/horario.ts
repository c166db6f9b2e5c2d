// When a copy goes up by itself.
import { ORIGENES } from '../../../comun/tipos/copiaNube.ts';
import type { Base } from '../../db/sqlite.ts';
import { crearAlarma, type Reloj } from '../../utils/reloj.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { hayMaster, leer, loRecordado } from './registro.ts';
import type { Subida, Subidas } from './subidas.ts';

const HORA_MS = 3_600_000;
const HORAS_ENTRE_COPIAS = 24;
const INTERVALO_PERIODICA_MS = HORA_MS / 2;
/** Time for the tunnel to come up. */
const TRAS_ARRANCAR_MS = 90_000;
const TRAS_UN_CAMBIO_MS = 15_000;
const SI_FALLA = '[copia-nube] no se pudo empezar la copia:';

export interface MediosDelHorario {
  db: Base;
  reloj: Reloj;
  /** Whether a terminal may take over with the latest copy. */
  relevoActivo(): boolean;
}

export function crearHorario({ db, reloj, relevoActivo }: MediosDelHorario, subir: Subidas['subir']) {
  const trasCambio = crearAlarma(reloj);
  // Holds each alarm made here, the ones from repetir included, so that detener can remove them
  // all.
  const alarmas = [trasCambio];
  let detenido = false;

  // Rings after `primera` ms and then asks `siguiente` anew each time, since the wait until
  // midnight differs from one ring to the next.
  function repetir(primera: number, siguiente: () => number, trabajo: () => unknown): void {
    const alarma = crearAlarma(reloj);
    alarmas.push(alarma);
    const sonar = () => {
      // Set before the work, so the next ring does not depend on how this one ends.
      alarma.poner(siguiente(), sonar);
      intentar(SI_FALLA, trabajo);
    };
    alarma.poner(primera, sonar);
  }

  function comprobar(): void {
    const pendiente = leer(db, 'pendiente');
    // A pending copy goes up under its own origin; one that is not in ORIGENES counts as 'diaria'.
    if (pendiente || debeDiaria()) subir(ORIGENES.find((origen) => origen === pendiente?.origen) ?? 'diaria');
  }

  function debeDiaria(): boolean {
    // Without a last success the text is empty and parses to NaN, which makes a copy due at once.
    // Exactly 24 hours is not yet due; one millisecond more is.
    const ultima = Date.parse(loRecordado(db).ultimoOk ?? '');
    return Number.isNaN(ultima) || reloj.ahora() - ultima > HORAS_ENTRE_COPIAS * HORA_MS;
  }

  /** A run that is under way took its copy before the change. */
  function subirElCambio(): void {
    // The stop is checked here too, because the promise below can call this after detener has
    // removed the alarms.
    const subida = detenido ? undefined : intentar(SI_FALLA, () => subir('manual'));
    if (subida?.motivo === 'en_curso') void subida.promesa?.then(subirElCambio);
  }

  return {
    iniciar(): void {
      const hastaMedianoche = () => msHastaMedianoche(new Date(reloj.ahora()));
      repetir(hastaMedianoche(), hastaMedianoche, () => subir('diaria'));
      repetir(
        INTERVALO_PERIODICA_MS,
        () => INTERVALO_PERIODICA_MS,
        () => relevoActivo() && subir('periodica'),
      );
      repetir(TRAS_ARRANCAR_MS, () => HORA_MS, comprobar);
    },
    detener(): void {
      detenido = true;
      for (const alarma of alarmas) alarma.quitar();
    },
    alCerrarCaja: (): Subida =>
      loRecordado(db).trasCierre ? subir('cierre') : { iniciada: false, motivo: 'desactivado' },
    alCambiarElLocal(): { programada: boolean } {
      const programada = !detenido && hayMaster(db);
      if (programada) trasCambio.poner(TRAS_UN_CAMBIO_MS, subirElCambio);
      return { programada };
    },
  };
}

/** By the calendar, so that days of 23 and 25 hours come out right. */
function msHastaMedianoche(ahora: Date): number {
  // Day 32 of a month rolls over to the 1st of the next.
  const manana = new Date(ahora.getFullYear(), ahora.getMonth(), ahora.getDate() + 1);
  // At 23:59:59.800 the wait is 1000 ms and not 200, so an alarm that rings slightly early does
  // not ring in a quick series around midnight.
  return Math.max(1000, manana.getTime() - ahora.getTime());
}
