// What may be typed as the address of a principal PC.

export const PUERTO_POR_DEFECTO = 4000;

/** Browsers open no page there, whatever answers: they belong to other protocols. */
const VETADOS = new Set([
  1, 7, 9, 11, 13, 15, 17, 19, 20, 21, 22, 23, 25, 37, 42, 43, 53, 69, 77, 79, 87, 95, 101, 102, 103, 104,
  109, 110, 111, 113, 115, 117, 119, 123, 135, 137, 139, 143, 161, 179, 389, 427, 465, 512, 513, 514, 515,
  526, 530, 531, 532, 540, 548, 554, 556, 563, 587, 601, 636, 989, 990, 993, 995, 1719, 1720, 1723, 2049,
  3659, 4045, 4190, 5060, 5061, 6000, 6566, 6665, 6666, 6667, 6668, 6669, 6679, 6697, 10_080,
]);

/** Why the screens could not be served at that port; null when they can. */
export function impedimentoDePuerto(valor: unknown): string | null {
  const puerto = /^\d{1,5}$/.test(String(valor)) ? Number(valor) : 0;
  if (puerto < 1 || puerto > 65_535)
    return `El puerto no es válido: va de 1 a 65535 (normalmente ${PUERTO_POR_DEFECTO}).`;
  return VETADOS.has(puerto)
    ? `Los navegadores no dejan usar el puerto ${puerto}: elige otro (normalmente ${PUERTO_POR_DEFECTO}).`
    : null;
}

export const esPuerto = (valor: unknown): boolean => impedimentoDePuerto(valor) === null;

const OCTETO = /^(25[0-5]|2[0-4]\d|1\d\d|[1-9]?\d)$/;

/** An IPv4 address or a host name. Half an address is neither: a URL would complete it to another one. */
export function esDireccion(texto: string): boolean {
  const partes = texto.split('.');
  if (/^(\d+|0x[\da-f]*)$/i.test(partes.at(-1) ?? ''))
    return partes.length === 4 && partes.every((parte) => OCTETO.test(parte));
  return texto.length <= 253 && partes.every((parte) => /^[a-z\d-]+$/i.test(parte));
}
