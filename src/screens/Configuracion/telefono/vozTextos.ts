// What the settings say of the voice card. The backup agent's provider is never named.
import type { FichaDeVoz, NumeroDeVoz, PlanB } from '../../../../comun/tipos/telefono.ts';

/**
 * Each clave is a flag looked up in the card's conexion, and as const keeps it a literal type so
 * that it can index it. The order here is the order in which the warnings appear.
 */
export const COMPROBACIONES = [
  {
    clave: 'token_configurado',
    titulo: 'Token recibido',
    aviso: 'El token de la voz interna todavía no se ha recibido.',
  },
  {
    clave: 'configuracion_aplicada',
    titulo: 'Configuración aplicada',
    aviso: 'La configuración del master todavía no está aplicada en este equipo.',
  },
  {
    clave: 'motor_con_conexion',
    titulo: 'Motor conectado',
    aviso: 'El motor de voz no tiene conexión con este equipo.',
  },
] as const;

/**
 * An agent on the card itself covers all numbers and skips the check of each one. A connection
 * flag passes only when it is exactly true, so a card without conexion gets all three warnings. An
 * empty card gets five: no number, no agent and the three checks. Plan B is not among them,
 * because every() is true for an empty list.
 */
export function avisosDeVoz(voz: FichaDeVoz): string[] {
  const numeros = numerosDe(voz);
  return [
    ...(numeros.length ? [] : ['No hay ningún número de voz configurado.']),
    ...(voz.agente ? [] : avisosDeAgente(numeros)),
    ...COMPROBACIONES.filter(({ clave }) => voz.conexion?.[clave] !== true).map(({ aviso }) => aviso),
    ...(numeros.every(({ plan_b }) => plan_b)
      ? []
      : ['Falta el Plan B en algún número: si falla nuestro motor, la llamada no tiene a dónde ir.']),
  ];
}

/**
 * One sentence replaces the list when no number has an agent, which includes having no numbers, as
 * 0 equals 0. With three numbers and one agent, the other two are each named.
 */
function avisosDeAgente(numeros: NumeroDeVoz[]): string[] {
  const sinAgente = numeros.filter(({ agente }) => !agente);
  if (sinAgente.length === numeros.length) return ['Ningún número tiene agente asignado.'];
  return sinAgente.map(({ numero }) => `El número ${textoLimpio(numero) || '—'} no tiene agente asignado.`);
}

/**
 * Null means there is no fallback to tell: no plan, or a kind not handled here. Missing details
 * drop out together with their prefix, so a plan with only an agente_id ends in that id, with no
 * stray slash.
 */
export function textoPlanB(plan: PlanB | null | undefined): string | null {
  if (plan?.tipo === 'telefono') return `Si falla nuestro motor: llama al móvil${tras(' ', plan.telefono)}`;
  if (plan?.tipo !== 'agente_respaldo') return null;
  const destino = tras(' ', plan.agente_id) + tras(' / al móvil ', plan.telefono);
  return `Si falla nuestro motor: pasa al agente de respaldo${destino}`;
}

/** The card is stored as it came, so its list may be none, or have holes. */
export const numerosDe = ({ numeros }: FichaDeVoz): NumeroDeVoz[] =>
  Array.isArray(numeros) ? numeros.map((numero) => numero ?? {}) : [];

/**
 * Null and undefined become empty text, while 0 stays "0".
 */
export const textoLimpio = (valor: unknown): string => String(valor ?? '').trim();

/** Nothing for an empty value. */
export const tras = (prefijo: string, valor: unknown): string =>
  textoLimpio(valor) && prefijo + textoLimpio(valor);
