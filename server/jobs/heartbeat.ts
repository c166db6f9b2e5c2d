// The panel's heartbeat. Its period is read after each send, so a new one needs no restart.
import type { Base } from '../db/sqlite.ts';
import { getConfig } from '../services/config/configService.ts';
import { enviarHeartbeat } from '../services/tunel/panel.ts';
import { crearAlarma, type Reloj, relojDelSistema } from '../utils/reloj.ts';
import { enElActo, intentar } from '../utils/segundoPlano.ts';

const INTERVALO_DEFECTO_MIN = 5;

export function iniciarHeartbeat(db: Base, reloj: Reloj = relojDelSistema): () => void {
  const proximo = crearAlarma(reloj);
  let parado = false;

  const ciclo = () =>
    enElActo('heartbeat', async () => {
      try {
        await enviarHeartbeat(db, reloj);
      } catch (error) {
        console.error('[heartbeat] enviarHeartbeat() lanzó una excepción no controlada:', error);
      }
      // When the stop comes during a send, no alarm is set for `quitar` to remove; without this
      // check the cycle would set a new one.
      if (parado) return;
      const escrito = intentar('[heartbeat]', () => getConfig(db, 'panel_intervalo_minutos'));
      const minutos = Number.parseInt(escrito ?? '', 10);
      // "10" gives 600,000 ms. A missing value, "0" or plain text fails the comparison, NaN
      // included, and gives 300,000 ms. Setting the alarm only now keeps two sends from
      // overlapping.
      proximo.poner((minutos > 0 ? minutos : INTERVALO_DEFECTO_MIN) * 60_000, ciclo);
    });

  ciclo();
  return () => {
    parado = true;
    proximo.quitar();
  };
}
