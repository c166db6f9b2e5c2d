/*
 * Turns customer reads, edits and the fiscal search into server requests, keeping no list of its
 * own.
 */
import type { Cliente, ClienteFiscal, DatosDeCliente } from '../../../comun/tipos/cliente.ts';
import { todos, type Verbos } from './verbos.ts';

export const apiClientes = ({ get, post, put, borrar }: Verbos) => ({
  getClientes: () => get<Cliente[]>('/api/clientes'),
  crearCliente: (datos: DatosDeCliente) => post<Cliente>('/api/clientes', datos),
  // Partial, unlike creation: a caller may send only the fields it changes.
  actualizarCliente: (id: number, datos: Partial<DatosDeCliente>) =>
    put<Cliente>(`/api/clientes/${id}`, datos),
  eliminarCliente: (id: number) => borrar<null>(`/api/clientes/${id}`),
  buscarClientesFiscal: (texto: string) => get<ClienteFiscal[]>(`/api/clientes/fiscal${todos({ q: texto })}`),
});
