// Keeps the owner's office up to date while this PC is enrolled. Triggers mark what changes, consolidation
// turns the marks into numbered changes, and a run sends those until the central server confirms them.
import type { EstadoOficina } from '../../../comun/tipos/oficina.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { crearAlarma } from '../../utils/reloj.ts';
import { enElActo } from '../../utils/segundoPlano.ts';
import { getConfig } from '../config/configService.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import { contarPendientes, purgarConfirmados } from './cambios.ts';
import { consolidar } from './consolidar.ts';
import { crearEnvio, type DependenciasDelEnvio } from './envio.ts';
import { activar, desactivar, oficinaActiva } from './marcas.ts';

const CICLO_MS = 15_000;

export type OficinaSync = ReturnType<typeof crearOficinaSync>;

export function crearOficinaSync(dependencias: DependenciasDelEnvio & { io: Pick<ServidorIo, 'emit'> }) {
  const { db, io, log, reloj } = dependencias;
  const envio = crearEnvio(dependencias);
  let enCurso = false;

  async function enviar(): Promise<void> {
    if (enCurso || !oficinaActiva(db) || !masterConfigurado(db) || envio.esperando()) return;
    enCurso = true;
    try {
      await envio.correr();
    } finally {
      enCurso = false;
      if (db.isOpen) io.emit('oficina:estado', estado());
    }
  }

  function estado(): EstadoOficina {
    const activa = oficinaActiva(db);
    return {
      activa,
      pendientes: activa ? contarPendientes(db) : 0,
      ultimo_sync: getConfig(db, 'oficina_ultimo_sync') || null,
      error: getConfig(db, 'oficina_error') || null,
    };
  }

  function sincronizarActivacion(): void {
    const debida = masterConfigurado(db);
    if (debida === oficinaActiva(db)) return;
    if (debida) activar(db);
    else desactivar(db);
    envio.olvidarCursores();
    log.info(`oficina: sincronización ${debida ? 'activada' : 'desactivada'}`);
  }

  async function ciclo(): Promise<void> {
    sincronizarActivacion();
    purgarConfirmados(db, reloj.ahora());
    // Also while nothing can be sent: a record is built from its rows as they are now.
    await consolidar(dependencias);
    await enviar();
  }

  /** A cycle starts on time even while an earlier one waits for its answer. Gives the way to stop. */
  function vigilar(): () => void {
    const alarma = crearAlarma(reloj);
    const otroCiclo = () => {
      alarma.poner(CICLO_MS, otroCiclo);
      enElActo('oficina', ciclo);
    };
    otroCiclo();
    return alarma.quitar;
  }

  return { enviar, estado, vigilar };
}
