// The record of one enrolment with a link, which the screens follow step by step. It holds no secret.
import type {
  ErrorDeAlta,
  FinDeAlta,
  IdPasoAlta,
  OperacionAlta,
  PasoAlta,
} from '../../../../comun/tipos/tunel.ts';

const PASOS = [
  ['enlace', 'Enlace válido'],
  ['huella', 'Huella del servidor verificada'],
  ['aplicado', 'Configuración aplicada'],
  ['tunel', 'Túnel conectado'],
  ['heartbeat', 'Primer heartbeat correcto'],
] as const;

export type Operacion = ReturnType<typeof crearOperacion>;

export function crearOperacion(inicio: number, alTerminar: (fin: FinDeAlta) => void) {
  const registro: OperacionAlta = {
    activo: true,
    id: `enr_${inicio.toString(36)}`,
    terminado: false,
    ok: false,
    revertido: false,
    error: null,
    resumen: null,
    pasos: PASOS.map(([id, titulo]) => ({ id, titulo, estado: 'pendiente', detalle: '' })),
  };

  return {
    progreso: (): OperacionAlta => structuredClone(registro),
    marcar(id: IdPasoAlta, estado: PasoAlta['estado'], detalle = ''): void {
      registro.pasos = registro.pasos.map((paso) => (paso.id === id ? { ...paso, estado, detalle } : paso));
    },
    resumir(resumen: OperacionAlta['resumen']): void {
      registro.resumen = resumen;
    },
    terminar(error: ErrorDeAlta | null, { revertido = false, sinConfirmar = false } = {}): void {
      Object.assign(registro, { activo: false, terminado: true, ok: !error, revertido, error });
      const aplicado = registro.pasos.some(({ id, estado }) => id === 'aplicado' && estado === 'ok');
      alTerminar({ ok: !error, aplicado, revertido, sinConfirmar });
    },
  };
}
