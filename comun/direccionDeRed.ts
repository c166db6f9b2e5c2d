// What may be typed as the address of a principal PC.

export const PUERTO_POR_DEFECTO = 4000;

export const esPuerto = (valor: unknown): boolean =>
  /^\d{1,5}$/.test(String(valor)) && Number(valor) >= 1 && Number(valor) <= 65_535;

const OCTETO = /^(25[0-5]|2[0-4]\d|1\d\d|[1-9]?\d)$/;

/** An IPv4 address or a host name. Half an address is neither: a URL would complete it to another one. */
export function esDireccion(texto: string): boolean {
  const partes = texto.split('.');
  if (/^(\d+|0x[\da-f]*)$/i.test(partes.at(-1) ?? ''))
    return partes.length === 4 && partes.every((parte) => OCTETO.test(parte));
  return texto.length <= 253 && partes.every((parte) => /^[a-z\d-]+$/i.test(parte));
}
