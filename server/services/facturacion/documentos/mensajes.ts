// Addresses, phones, and the links that open a message already written.
import { CANALES_DE_ENVIO, type CanalDeEnvio } from '../../../../comun/tipos/envioFacturas.ts';
import type { Base } from '../../../db/sqlite.ts';
import { leerAjustes } from '../ajustes.ts';
import { errorDatos } from '../calculo.ts';

export const esCanal = (canal: unknown): canal is CanalDeEnvio =>
  CANALES_DE_ENVIO.some((uno) => uno === canal);

export function exigirCanal(canal: unknown): CanalDeEnvio {
  if (!esCanal(canal)) throw errorDatos('El canal de envío es «email» o «whatsapp»');
  return canal;
}

const EMAIL = /^[^\s@<>()[\]\\,;:"]+@[^\s@<>()[\]\\,;:"]+\.[a-z]{2,}$/i;

/** The address as it is, or the phone as digits with its country code. */
export function exigirDestino(canal: CanalDeEnvio, texto: string): string {
  if (canal === 'email') {
    if (!EMAIL.test(texto)) throw errorDatos('El email no es válido');
    return texto;
  }
  const cifras = texto.replace(/\D/g, '').replace(/^00/, '');
  const telefono = cifras.length === 9 ? `34${cifras}` : cifras;
  if (telefono.length < 10 || telefono.length > 15) throw errorDatos('El teléfono no es válido');
  return telefono;
}

/** A text cut to its field may end in half a character, which cannot be encoded. */
const codificar = (texto: string): string => encodeURIComponent(texto.toWellFormed());

export function enlaceDe(canal: CanalDeEnvio, destino: string, asunto: string, texto: string): string {
  if (canal === 'whatsapp') return `https://wa.me/${destino}?text=${codificar(texto)}`;
  // Left as they are, these signs would let an address add fields of its own, such as a hidden recipient.
  const direccion = destino.replace(/[?&%#]/g, codificar);
  return `mailto:${direccion}?subject=${codificar(asunto)}&body=${codificar(texto)}`;
}

export const nombreDelLocal = (db: Base): string => leerAjustes(db).nombre || 'Tavol';

export const cartaCon = (frase: string, local: string): string =>
  ['Hola,', '', frase, '', 'Gracias,', local].join('\n');
