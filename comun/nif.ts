// Spanish tax identifiers: the strict check wants the right control character, the lenient one only warns.

type TipoNif = 'NIF' | 'NIE' | 'CIF' | 'OTRO';
/**
 * `valido` tells which fields exist. An `aviso` comes only with the type OTRO of the lenient
 * check.
 */
type ResultadoNif =
  { valido: true; tipo: TipoNif; nif: string; aviso?: string } | { valido: false; motivo: string };

/**
 * The position is the remainder of the number divided by 23, so the order must not change.
 */
const LETRAS_DNI = 'TRWAGMYFPDXBNJZSQVHLCKE';
/**
 * The position is the control digit: J stands for 0, A for 1, D for 4.
 */
const LETRAS_CONTROL_CIF = 'JABCDEFGHI';
const AVISO_OTRO =
  'No cuadra con el dígito de control de un NIF/CIF español: se usará tal como lo has escrito.';

export const normalizarNif = (texto: unknown): string =>
  texto === null || texto === undefined
    ? ''
    : String(texto)
        .toUpperCase()
        .replace(/[\s.-]/g, '');

export function validarNif(texto: unknown): ResultadoNif {
  const nif = normalizarNif(texto);
  if (!nif) return { valido: false, motivo: 'Falta el NIF' };
  // The shape is tested first, so the letter is worked out from eight digits: 12345678 leaves 14,
  // which is Z.
  if (/^\d{8}[A-Z]$/.test(nif) && letraDni(nif.slice(0, 8)) === nif[8])
    return { valido: true, tipo: 'NIF', nif };
  // X, Y and Z count as a leading 0, 1 or 2. The plus joins text here: Y1234567 becomes 11234567,
  // which leaves 10, an X.
  if (/^[XYZ]\d{7}[A-Z]$/.test(nif) && letraDni('XYZ'.indexOf(nif.charAt(0)) + nif.slice(1, 8)) === nif[8]) {
    return { valido: true, tipo: 'NIE', nif };
  }
  if (/^[ABCDEFGHJNPQRSUVW]\d{7}[0-9A-J]$/.test(nif) && controlCifCorrecto(nif)) {
    return { valido: true, tipo: 'CIF', nif };
  }
  return { valido: false, motivo: 'El NIF/CIF no es válido (revisa los números y la letra de control)' };
}

export function validarNifLibre(texto: unknown): ResultadoNif {
  const estricto = validarNif(texto);
  const nif = normalizarNif(texto);
  // An empty text keeps the strict answer, that the NIF is missing.
  if (estricto.valido || !nif) return estricto;
  // Lets a foreign number such as FR83404833048 through as OTRO, and refuses A1 as too short.
  if (!/^[A-Z0-9]{3,20}$/.test(nif)) {
    return {
      valido: false,
      motivo: 'El NIF/CIF solo puede llevar letras y números (entre 3 y 20 caracteres)',
    };
  }
  return { valido: true, tipo: 'OTRO', nif, aviso: AVISO_OTRO };
}

const letraDni = (numero: string): string | undefined => LETRAS_DNI[Number(numero) % 23];

function controlCifCorrecto(nif: string): boolean {
  // The 1st, 3rd, 5th and 7th digits are doubled and the figures of the result added: 1234567
  // gives 2+2+6+4+1+6+5 = 26, so the control digit is 4.
  const suma = [...nif.slice(1, 8)].map(Number).reduce((total, cifra, i) => {
    if (i % 2 === 1) return total + cifra;
    const doble = cifra * 2;
    return total + Math.floor(doble / 10) + (doble % 10);
  }, 0);
  // The outer remainder turns 10 into 0 when the sum ends in 0.
  const digito = (10 - (suma % 10)) % 10;
  const control = nif.charAt(8);
  const esDigito = control === String(digito);
  const esLetra = control === LETRAS_CONTROL_CIF[digito];
  if ('NPQRSW'.includes(nif.charAt(0))) return esLetra;
  if ('ABEH'.includes(nif.charAt(0))) return esDigito;
  return esDigito || esLetra;
}
