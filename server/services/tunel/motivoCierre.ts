// Why this PC is about to close, for the notice that the central server gets.

const MOTIVOS = ['cierre_ordenado', 'reinicio', 'actualizacion'] as const;
export type MotivoCierre = (typeof MOTIVOS)[number];

let motivo: MotivoCierre = 'cierre_ordenado';

/** Any other value is ignored. */
export function fijarMotivoCierre(nuevo: string): void {
  motivo = MOTIVOS.find((conocido) => conocido === nuevo) ?? motivo;
}

export const leerMotivoCierre = (): MotivoCierre => motivo;
