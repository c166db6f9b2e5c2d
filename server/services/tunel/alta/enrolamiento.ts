// The enrolment package that the central server's panel shows. A person pastes it and its values reach the
// ssh command line, so each is checked; no message repeats a value.
import type { Identidad, ResumenPaquete } from '../../../../comun/tipos/tunel.ts';
import { esRegistro, leerJson } from '../../../utils/json.ts';
import { comoPuerto, RE_HOST } from '../ajustes.ts';
import { RE_HUELLA } from '../ssh/ssh.ts';

/**
 * One setting: the key it is stored under and its value, as text even for ports.
 */
export interface Entrada {
  clave: string;
  valor: string;
}

export interface Rechazo {
  ok: false;
  errores: string[];
}

type LecturaPaquete = { ok: true; valores: Entrada[]; resumen: ResumenPaquete } | Rechazo;

/**
 * One rule of the package: `nombre` is the member in the JSON, `clave` the setting it is stored
 * under, and `queja` completes the sentence that starts with the quoted name.
 */
interface Campo {
  nombre: string;
  clave: string;
  /** The value as it is stored, or nothing when it breaks the rule. */
  leer(valor: unknown): string | undefined;
  queja: string;
}

/**
 * The trimmed text is what is tested and stored. Numbers pass through `String`, so an id of 12345
 * becomes "12345"; objects and arrays are refused first, because `['abc']` would otherwise turn
 * into "abc".
 */
const texto = (regla: RegExp, queja = 'no es válido.') => ({
  leer: (valor: unknown) =>
    typeof valor !== 'object' && regla.test(String(valor).trim()) ? String(valor).trim() : undefined,
  queja,
});

/**
 * Stores the number written plainly: " 0022 " is read as 22 and kept as "22".
 */
const PUERTO = {
  leer: (valor: unknown) => puertoDe(valor)?.toString(),
  queja: 'debe ser un puerto (1-65535).',
};

/**
 * Each row is a required field. A new row is also saved and put back by an enrolment, through
 * `CLAVES_DEL_PAQUETE`; the order of the rows is the order of the complaints.
 */
const CAMPOS: readonly Campo[] = [
  { nombre: 'master_host', clave: 'tunel_master_host', ...texto(RE_HOST, 'no es un nombre de host válido.') },
  { nombre: 'ssh_port', clave: 'tunel_ssh_port', ...PUERTO },
  {
    nombre: 'host_key_fingerprint',
    clave: 'tunel_master_host_key_huella',
    ...texto(RE_HUELLA, 'debe tener el formato SHA256:… (huella de la clave del servidor).'),
  },
  { nombre: 'slave_id', clave: 'slave_id', ...texto(/^[\w-]{3,64}$/) },
  { nombre: 'token', clave: 'slave_token', ...texto(/^[\w.~+/=-]{8,256}$/) },
  { nombre: 'remote_port', clave: 'tunel_puerto_asignado', ...PUERTO },
  { nombre: 'master_api_port', clave: 'tunel_master_api_port', ...PUERTO },
];

export const CLAVES_DEL_PAQUETE = CAMPOS.map(({ clave }) => clave);

export const rechazo = (...errores: string[]): Rechazo => ({ ok: false, errores });

/**
 * Takes pasted text or an object already parsed, as `interpretarEnlace` gives it. Text may come
 * inside a Markdown code fence, which is cut from both ends before parsing.
 */
export function interpretarPaquete(entrada: unknown): LecturaPaquete {
  if (typeof entrada !== 'string') return leerCampos(entrada);
  const json = entrada
    .trim()
    .replace(/^```(json)?|```$/gi, '')
    .trim();
  if (!json) return rechazo('Pega el paquete de enrolamiento que muestra el master.');
  return esJson(json)
    ? leerCampos(JSON.parse(json))
    : rechazo('El paquete no es un JSON válido: cópialo entero, desde { hasta }.');
}

/**
 * Works in two rounds. Empty fields and unfilled placeholders are reported first, and the rules
 * are tried only when there are none, so a field is not complained about twice.
 */
function leerCampos(paquete: unknown): LecturaPaquete {
  if (!esRegistro(paquete)) return rechazo('El paquete debe ser un objeto JSON.');
  const sinRellenar = CAMPOS.flatMap(({ nombre }) => {
    const valor = paquete[nombre] ?? '';
    if (valor === '') return `Falta el campo "${nombre}".`;
    // A value like "<host>" or "abc..." is not empty, but it was copied before the panel had the
    // real one, so it gets its own message.
    return typeof valor === 'string' && /[<>…]|\.\.\./.test(valor)
      ? `El campo "${nombre}" está sin rellenar en el master (contiene un marcador <...>): complétalo allí y vuelve a copiar el paquete.`
      : [];
  });
  if (sinRellenar.length) return rechazo(...sinRellenar);

  // A value that breaks its rule becomes an empty text, which is how `malos` finds it.
  const leidos = CAMPOS.map((campo) => ({ ...campo, valor: campo.leer(paquete[campo.nombre]) ?? '' }));
  const malos = leidos.filter(({ valor }) => !valor);
  if (malos.length) return rechazo(...malos.map(({ nombre, queja }) => `"${nombre}" ${queja}`));

  // Looks among the checked values, not in the raw package. `Number` cannot give NaN for the ports
  // below, since `PUERTO` has left them as digits.
  const de = (nombre: string) => leidos.find((campo) => campo.nombre === nombre)?.valor ?? '';
  return {
    ok: true,
    valores: leidos.map(({ clave, valor }) => ({ clave, valor })),
    resumen: {
      host: de('master_host'),
      sshPort: Number(de('ssh_port')),
      huella: de('host_key_fingerprint'),
      slaveId: de('slave_id'),
      puertoAsignado: Number(de('remote_port')),
      masterApiPort: Number(de('master_api_port')),
    },
  };
}

/** A first enrolment replaces nothing. */
export const cambiaIdentidad = (actual: Identidad, nueva: Identidad): boolean =>
  !!(actual.host || actual.slaveId) && (actual.host !== nueva.host || actual.slaveId !== nueva.slaveId);

/** A whole number, or a text of digits. */
export const puertoDe = (valor: unknown, minimo?: number): number | undefined =>
  typeof valor === 'number' || (typeof valor === 'string' && /^\d+$/.test(valor.trim()))
    ? comoPuerto(valor, minimo)
    : undefined;

/** The parser's own message is never passed on: it quotes the text. */
export const esJson = (json: string): boolean => json.trim() === 'null' || leerJson(json) !== null;
