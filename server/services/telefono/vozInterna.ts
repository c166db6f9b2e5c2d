// The central server's own voice engine: who it is, and whether it takes a ringing call.
import { createHash, timingSafeEqual } from 'node:crypto';
import type { Base } from '../../db/sqlite.ts';
import { type Registro, textoDe } from '../../utils/json.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { type VariablesDeLlamada, variablesDeLlamada } from '../clientes/llamadaEntrante.ts';
import { getConfig } from '../config/configService.ts';
import { decidirRechazo, type Rechazo } from './llamadasRechazadas.ts';
import type { TelefonosDeLlamada } from './telefonosDeLlamada.ts';

/**
 * respuesta is the answer about the call; rechazo is null exactly when atender is true.
 */
interface Decision {
  respuesta:
    | { atender: true; motivo: null; variables: Partial<VariablesDeLlamada> }
    | { atender: false; motivo: 'pausado' | 'saturado' };
  rechazo: Rechazo | null;
}

/**
 * The refusal is decided first, so a call that is turned away leaves no remembered number and
 * looks up no customer data.
 */
export function decidirLlamada(db: Base, cuerpo: Registro, telefonos: TelefonosDeLlamada): Decision {
  const telefono = textoDe(cuerpo.telefono).trim();
  const rechazo = decidirRechazo(db, '[voz]', telefono);
  if (rechazo) {
    return {
      respuesta: { atender: false, motivo: rechazo.motivo === 'pausa' ? 'pausado' : 'saturado' },
      rechazo,
    };
  }
  // registrarPedido later asks for this number by the same trimmed call id, when the order
  // arrives.
  telefonos.recordarTelefono(textoDe(cuerpo.llamada_id).trim(), telefono);
  const variables = variablesDeLlamada(db, telefono);
  // Without a stored name or address the variables go out empty, even if others were filled in.
  const conocido = variables.nombre_guardado || variables.direccion_guardada;
  return { respuesta: { atender: true, motivo: null, variables: conocido ? variables : {} }, rechazo };
}

/** Their digests are compared, so that not even the token's length shows in the time taken. */
export function tokenValido(db: Base, recibido: string | undefined): boolean {
  // If the token cannot be read or none is stored, every request is refused, rather than an empty
  // token matching an empty one.
  const guardado = intentar('[voz] no se pudo leer el token:', () => getConfig(db, 'voz_token'));
  if (!guardado || !recibido) return false;
  const huella = (texto: string) => createHash('sha256').update(texto).digest();
  // timingSafeEqual throws when its inputs differ in length; SHA-256 digests always have 32 bytes,
  // so tokens of any length can be compared.
  return timingSafeEqual(huella(guardado), huella(recibido));
}
