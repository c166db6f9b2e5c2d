import type { Base } from '../../db/sqlite.ts';

/** The one form in which numbers are compared, whatever their layout or prefix; null for what is no number. */
export function normalizarTelefono(valor: unknown): string | null {
  const cifras = String(valor ?? '')
    .replace(/\D/g, '')
    .slice(-9);
  return cifras.length === 9 ? `+34${cifras}` : null;
}

export function buscarCliente(db: Base, telefono: unknown): { id: number; nombre: string | null } | null {
  const buscado = normalizarTelefono(telefono);
  if (!buscado) return null;
  const clientes = db.sql.all<{ id: number; nombre: string | null; telefono: string }>`
    SELECT id, nombre, telefono FROM clientes WHERE telefono IS NOT NULL ORDER BY id`;
  const cliente = clientes.find((candidato) => normalizarTelefono(candidato.telefono) === buscado);
  return cliente ? { id: cliente.id, nombre: cliente.nombre } : null;
}
