// The caller's number by call, for an order that comes later without it. A restart forgets them.
import type { Reloj } from '../../utils/reloj.ts';

const VIGENCIA_TELEFONO_MS = 3 * 60 * 60_000;
const MAX_TELEFONOS = 500;

export type TelefonosDeLlamada = ReturnType<typeof crearTelefonosDeLlamada>;

export function crearTelefonosDeLlamada(reloj: Pick<Reloj, 'ahora'>) {
  const recordados = new Map<string, { telefono: string; desde: number }>();
  return {
    recordarTelefono(llamadaId: string, telefono: string): void {
      if (!llamadaId || !telefono) return;
      // Stored anew it goes last, so that the oldest always come first.
      recordados.delete(llamadaId);
      for (const [id, { desde }] of recordados) {
        if (reloj.ahora() - desde <= VIGENCIA_TELEFONO_MS && recordados.size <= MAX_TELEFONOS) break;
        recordados.delete(id);
      }
      recordados.set(llamadaId, { telefono, desde: reloj.ahora() });
    },
    telefonoDeLlamada: (llamadaId: string): string | null => recordados.get(llamadaId)?.telefono ?? null,
  };
}
