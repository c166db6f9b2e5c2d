/*
 * Pauses the telephone at opening, then builds and shares the line, the numbers of its calls and
 * the voice settings. Every ten seconds the line's state is evaluated again, which is how a fallen
 * link gets noticed without a call.
 */
import { compartir } from '../compartidos.ts';
import { parteDe } from '../partes.ts';
import { masterConfigurado } from '../services/equipos/enlaceMaster.ts';
import { crearLineaTelefonica } from '../services/telefono/lineaTelefonica.ts';
import { setPausa } from '../services/telefono/telefonoService.ts';
import { crearTelefonosDeLlamada } from '../services/telefono/telefonosDeLlamada.ts';
import { guardarVoz } from '../services/telefono/vozLocal.ts';
import type { Tunel } from '../services/tunel/iniciarTunel.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import { cadaCierto, intentar } from '../utils/segundoPlano.ts';
import type { Iniciador } from './servidor.ts';

const INTERVALO_MS = 10_000;

/** It runs before the port listens, so that no call finds the line as it was left yesterday. */
export const montarTelefono: Iniciador = ({ app, db, io, opciones }) => {
  // Only the exact value `1` skips the pause; unset, `0` or `true` still pause.
  if (process.env.TAVOL_TELEFONO_SIN_PAUSA !== '1') {
    intentar('[telefono] no se pudo pausar al abrir:', () => {
      setPausa(db, true);
      console.log(
        '[telefono] teléfono en pausa al abrir el programa: hay que reanudarlo a mano para empezar el día',
      );
    });
  }
  const reloj = opciones.enlace?.reloj ?? relojDelSistema;
  const telefono = crearLineaTelefonica({
    db,
    io,
    reloj,
    // A PC with no master configured never counts as cut off. With one configured, a tunnel that
    // is not mounted does.
    enlaceCaido: () => masterConfigurado(db) && !conectado(parteDe(app, 'tunel')),
  });
  compartir(app, {
    telefono,
    telefonosDeLlamada: crearTelefonosDeLlamada(reloj),
    voz: { guardarVoz: (voz) => guardarVoz(db, voz) },
  });
  return cadaCierto('telefono', INTERVALO_MS, () =>
    intentar('[telefono] no se pudo evaluar el estado:', telefono.emitirSiCambia),
  );
};

/**
 * `DEGRADADO` is still connected unless the last heartbeat failed. Before the first heartbeat the
 * supervisor's state decides alone.
 */
function conectado(tunel: Tunel | undefined): boolean {
  const estado = tunel?.supervisor.obtenerEstado().estado;
  return (
    (estado === 'CONECTADO' || estado === 'DEGRADADO') && tunel?.sincronizador.ultimoHeartbeat?.ok !== false
  );
}
