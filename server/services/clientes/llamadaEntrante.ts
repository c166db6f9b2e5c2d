// Who is calling: the customer behind a phone number, and the address they usually order to.
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';

export interface VariablesDeLlamada {
  nombre_guardado: string;
  direccion_guardada: string;
}

type ClienteConsultado =
  { encontrado: false } | { encontrado: true; nombre: string; direccion: string; pedidos_previos: number };

export const VARIABLES_VACIAS: Readonly<VariablesDeLlamada> = { nombre_guardado: '', direccion_guardada: '' };

/** What a voice agent receives as the call comes in. It must always get an answer, so this never fails. */
export function variablesDeLlamada(db: Base, telefono: unknown): VariablesDeLlamada {
  try {
    const cliente = buscarCliente(db, telefono);
    if (!cliente) return { ...VARIABLES_VACIAS };
    return {
      nombre_guardado: cliente.nombre?.trim() ?? '',
      direccion_guardada: direccionHabitual(db, cliente.id),
    };
  } catch (error) {
    console.error('[retell-inbound] no se pudo consultar el cliente:', (error as Error).message);
    return { ...VARIABLES_VACIAS };
  }
}

/** The agents' own question, in the middle of a call. */
export function consultarCliente(db: Base, telefono: unknown): ClienteConsultado {
  if (!telefono) throw fallo('falta el parámetro "telefono"', 400);
  const cliente = buscarCliente(db, telefono);
  if (!cliente) return { encontrado: false };
  const { previos } = db.sql.get<{ previos: number }>`SELECT count(*) AS previos FROM pedidos
    WHERE cliente_id = ${cliente.id} AND estado <> 'cancelado'` as { previos: number };
  return {
    encontrado: true,
    nombre: cliente.nombre ?? '',
    direccion: direccionHabitual(db, cliente.id),
    pedidos_previos: previos,
  };
}

/** The one form in which numbers are compared, whatever their layout or prefix; null for what is no number. */
function normalizarTelefono(valor: unknown): string | null {
  const cifras = String(valor ?? '')
    .replace(/\D/g, '')
    .slice(-9);
  return cifras.length === 9 ? `+34${cifras}` : null;
}

/** Hidden callers come with a word in place of their number, which they all share. */
export const esTelefono = (texto: string): boolean => /\d/.test(texto);

/** The customer with that very text as their phone, or else with the same number in another layout. */
export function buscarCliente(db: Base, telefono: unknown): { id: number; nombre: string | null } | null {
  const dado = String(telefono ?? '').trim();
  if (!esTelefono(dado)) return null;
  const exacto = db.sql.get<{ id: number; nombre: string | null }>`SELECT id, nombre FROM clientes
    WHERE telefono = ${dado}`;
  if (exacto) return exacto;
  const buscado = normalizarTelefono(dado);
  if (!buscado) return null;
  // The same digits in the same order, whatever stands between them: few rows are left to compare.
  const cifras = `%${[...buscado.slice(3)].join('%')}%`;
  const clientes = db.sql.all<{ id: number; nombre: string | null; telefono: string }>`
    SELECT id, nombre, telefono FROM clientes WHERE telefono LIKE ${cifras} ORDER BY id`;
  const cliente = clientes.find((candidato) => normalizarTelefono(candidato.telefono) === buscado);
  return cliente ? { id: cliente.id, nombre: cliente.nombre } : null;
}

/** What a person wrote on the customer's card wins over whatever was heard in earlier calls. */
export function direccionHabitual(db: Base, clienteId: number): string {
  const ficha = db.sql.get<{ direccion: string | null; direccion_manual: number }>`
    SELECT direccion, direccion_manual FROM clientes WHERE id = ${clienteId}`;
  const escrita = ficha?.direccion?.trim() ?? '';
  if (escrita && ficha?.direccion_manual) return escrita;
  const ultimo = db.sql.get<{ direccion: string }>`SELECT direccion FROM pedidos
    WHERE cliente_id = ${clienteId} AND tipo = 'delivery' AND trim(direccion, char(32, 9, 10, 13)) <> ''
    ORDER BY created_at DESC, id DESC LIMIT 1`;
  return ultimo?.direccion.trim() || escrita;
}
