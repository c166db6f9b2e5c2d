import type { Cliente, ClienteFiscal } from '../../../comun/tipos/cliente.ts';
import { type Datos, todos, type Verbos } from './verbos.ts';

export const apiClientes = ({ get, post, put, borrar }: Verbos) => ({
  getClientes: () => get<Cliente[]>('/api/clientes'),
  crearCliente: (datos: Datos) => post<Cliente>('/api/clientes', datos),
  actualizarCliente: (id: number, datos: Datos) => put<Cliente>(`/api/clientes/${id}`, datos),
  eliminarCliente: (id: number) => borrar(`/api/clientes/${id}`),
  buscarClientesFiscal: (texto: string) => get<ClienteFiscal[]>(`/api/clientes/fiscal${todos({ q: texto })}`),
});
