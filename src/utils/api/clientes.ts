import type { MatrizCanales } from '../../../comun/tipos/canales.ts';
import type { Cargo } from '../../../comun/tipos/cargo.ts';
import type { Cliente, ClienteFiscal } from '../../../comun/tipos/cliente.ts';
import type { PedidoDeHistorial } from '../../../comun/tipos/pedido.ts';
import { type Datos, siHay, todos, type Verbos } from './verbos.ts';

export const apiClientes = ({ get, post, put, borrar }: Verbos) => ({
  getClientes: () => get<Cliente[]>('/api/clientes'),
  crearCliente: (datos: Datos) => post<Cliente>('/api/clientes', datos),
  actualizarCliente: (id: number, datos: Datos) => put<Cliente>(`/api/clientes/${id}`, datos),
  eliminarCliente: (id: number) => borrar(`/api/clientes/${id}`),
  buscarClientesFiscal: (texto: string) => get<ClienteFiscal[]>(`/api/clientes/fiscal${todos({ q: texto })}`),
  getCanales: () => get<MatrizCanales>('/api/canales'),
  guardarCanales: (datos: Datos) => put<MatrizCanales>('/api/canales', datos),
  crearCategoriaCumpleanos: () => post('/api/canales/cumpleanos'),
  getCargos: () => get<Cargo[]>('/api/cargos'),
  guardarCargos: (datos: Datos) => put<Cargo[]>('/api/cargos', datos),
  getHistorial: ({ desde, hasta }: { desde?: string; hasta?: string } = {}) =>
    get<PedidoDeHistorial[]>(`/api/historial${siHay({ desde, hasta })}`),
});
