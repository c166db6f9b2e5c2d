export type Pines = Record<string, string>;

const TIPOS_PIN_RECORDADOS = ['facturas'];
const DURACION_PIN_MS = 120_000;

export const cabeceraPin = (tipo: string): string => `X-Pin-${tipo.charAt(0).toUpperCase()}${tipo.slice(1)}`;

/**
 * Keeps the invoice PIN for two minutes, so that a run of invoice changes asks for it once. `sesion` is the token of
 * whoever typed it: nobody else's calls carry it.
 */
export function crearCachePines(ahora: () => number = Date.now) {
  const cache = new Map<string, { pin: string; hasta: number; sesion: string }>();
  return {
    cabecerasPin(sesion: string): Record<string, string> {
      const cabeceras: Record<string, string> = {};
      for (const [tipo, guardado] of cache) {
        if (guardado.hasta > ahora() && guardado.sesion === sesion)
          cabeceras[cabeceraPin(tipo)] = guardado.pin;
        else cache.delete(tipo);
      }
      return cabeceras;
    },
    recordar(pines: Pines, sesion: string): void {
      const hasta = ahora() + DURACION_PIN_MS;
      for (const [tipo, pin] of Object.entries(pines)) {
        if (TIPOS_PIN_RECORDADOS.includes(tipo)) cache.set(tipo, { pin, hasta, sesion });
      }
    },
    olvidar(tipo: string): void {
      cache.delete(tipo);
    },
  };
}
