import type {
  ClienteFactura,
  FacturaCompleta,
  RegistroAuditoria,
  RespuestaAjustesFactura,
} from '../../../comun/tipos/factura.ts';
import { type Datos, type Filtros, noVacios, type Verbos } from './verbos.ts';

export const apiFacturas = ({ get, post, put, borrar }: Verbos) => ({
  getFacturas: (filtros: Filtros) => get(`/api/facturas${noVacios(filtros)}`),
  getFacturasResumen: (filtros: Filtros) => get(`/api/facturas/resumen${noVacios(filtros)}`),
  descargarFacturasExcel: (filtros: Filtros) =>
    get<Blob>(`/api/facturas/exportar${noVacios(filtros)}`, { blob: true }),
  getFacturasPendientes: () => get('/api/facturas/pendientes'),
  getFacturasSeleccion: (filtros: Filtros) => get(`/api/facturas/seleccion${noVacios(filtros)}`),
  paqueteFacturas: (ids: number[], opciones: Datos) => post('/api/facturas/paquete', { ids, ...opciones }),
  getFactura: (id: number) => get<FacturaCompleta>(`/api/facturas/${id}`),
  getFacturaHistorial: (id: number) => get<RegistroAuditoria[]>(`/api/facturas/${id}/historial`),
  getFacturasDePedido: (pedido: number) => get(`/api/facturas/pedido/${pedido}`),
  editarFactura: (id: number, datos: Datos) => post(`/api/facturas/${id}/editar`, datos),
  anularFactura: (id: number, datos: Datos) => post(`/api/facturas/${id}/anular`, datos),
  rehacerFactura: (id: number, datos: Datos = {}) => post(`/api/facturas/${id}/rehacer`, datos),
  facturaCompleta: (id: number, cliente: Partial<ClienteFactura>, motivo?: string) =>
    post<FacturaCompleta>(`/api/facturas/${id}/completa`, { cliente, motivo }),
  facturaCompletaDePedido: (pedido: number, cliente: Partial<ClienteFactura>, motivo?: string) =>
    post<FacturaCompleta>('/api/facturas/completa-de-pedido', { pedido_id: pedido, cliente, motivo }),
  facturarPendientes: (pedidos: number[], nota?: string) =>
    post('/api/facturas/pendientes/facturar', { pedido_ids: pedidos, nota }),
  marcarSinFactura: (pedidos: number[], motivo: string) =>
    post('/api/facturas/pendientes/sin-factura', { pedido_ids: pedidos, motivo }),
  restaurarPendientes: (pedidos: number[]) =>
    post('/api/facturas/pendientes/restaurar', { pedido_ids: pedidos }),
  imprimirTicketFactura: (id: number) => post(`/api/facturas/${id}/imprimir-ticket`),
  imprimirA4Factura: (id: number) => post(`/api/facturas/${id}/imprimir-a4`),
  guardarPdfFactura: (id: number) => post(`/api/facturas/${id}/guardar-pdf`),
  enviarFactura: (id: number, canal: 'email' | 'whatsapp', destino?: string) =>
    post(`/api/facturas/${id}/enviar`, { canal, destino }),
  getDestinosEnvio: (canal: 'email' | 'whatsapp') => get(`/api/facturas/destinos?canal=${canal}`),
  borrarDestinoEnvio: (id: number) => borrar(`/api/facturas/destinos/${id}`),
  getAjustesFacturacion: () => get<RespuestaAjustesFactura>('/api/facturacion/ajustes'),
  guardarAjustesFacturacion: (datos: Datos) => put('/api/facturacion/ajustes', datos),
  getIvaProductos: () => get('/api/facturacion/iva-productos'),
  guardarIvaProductos: (cambios: Datos) => put('/api/facturacion/iva-productos', { cambios }),
});
