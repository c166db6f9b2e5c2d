/*
 * Gives the invoice screens their requests: lists, single invoices, corrections, pending orders,
 * printing and sending. Lists share one set of filters, so the page, the selection and the export
 * can be asked for with the same object. Some ids are of invoices, others of orders and others of
 * registry entries; all are plain numbers, so the compiler does not catch a mix-up.
 */
import type {
  CanalDeEnvio,
  DestinoDeEnvio,
  EnvioDeFactura,
  OpcionesDePaquete,
  PaqueteDeFacturas,
} from '../../../comun/tipos/envioFacturas.ts';
import type {
  CambiosDeFactura,
  DatosDeCliente,
  Devolucion,
  FacturaCompleta,
  FacturaEditada,
  RegistroAuditoria,
  RespuestaAjustesFactura,
} from '../../../comun/tipos/factura.ts';
import type {
  FacturaElegida,
  FacturasDeUnPedido,
  FiltrosDeFacturas,
  LoteDeFacturas,
  PaginaDeFacturas,
  PendientesDeFactura,
  ResumenDeFacturas,
} from '../../../comun/tipos/listasFacturas.ts';
import type { CompletaRegistrada } from '../../../comun/tipos/verifactu.ts';
import { type Hecho, noVacios, type Verbos } from './verbos.ts';

/**
 * All the filters are optional, so an empty object is a valid query.
 */
type Consulta = Partial<FiltrosDeFacturas>;

export const apiFacturas = ({ get, post, put, borrar }: Verbos) => ({
  // `limit` and `offset` ask for one slice: with a limit of 50, offset 100 is the third page. The
  // export and the selection take the filters without them.
  getFacturas: (filtros: Consulta & { limit?: number; offset?: number }) =>
    get<PaginaDeFacturas>(`/api/facturas${noVacios(filtros)}`),
  getFacturasResumen: (dias: Pick<Consulta, 'desde' | 'hasta'>) =>
    get<ResumenDeFacturas>(`/api/facturas/resumen${noVacios(dias)}`),
  descargarFacturasExcel: (filtros: Consulta) =>
    get<Blob>(`/api/facturas/exportar${noVacios(filtros)}`, { blob: true }),
  getFacturasPendientes: () => get<PendientesDeFactura>('/api/facturas/pendientes'),
  getFacturasSeleccion: (filtros: Consulta) =>
    get<{ facturas: FacturaElegida[] }>(`/api/facturas/seleccion${noVacios(filtros)}`),
  // The options are spread beside `ids` in the body, not nested. They come after it, so an option
  // named `ids` would replace the list.
  paqueteFacturas: (ids: number[], opciones: OpcionesDePaquete) =>
    post<PaqueteDeFacturas>('/api/facturas/paquete', { ids, ...opciones }),
  getFactura: (id: number) => get<FacturaCompleta>(`/api/facturas/${id}`),
  getPdfFactura: (id: number) => get<Blob>(`/api/facturas/${id}/pdf`, { blob: true }),
  getFacturaHistorial: (id: number) => get<RegistroAuditoria[]>(`/api/facturas/${id}/historial`),
  getFacturasDePedido: (pedido: number) => get<FacturasDeUnPedido>(`/api/facturas/pedido/${pedido}`),
  editarFactura: (id: number, cambios: CambiosDeFactura) =>
    post<FacturaEditada>(`/api/facturas/${id}/editar`, cambios),
  // `devolucion` must be given even when there is none: the caller passes null, which makes the
  // choice explicit.
  anularFactura: (id: number, datos: { motivo: string; devolucion: Devolucion | null }) =>
    post<FacturaCompleta>(`/api/facturas/${id}/anular`, datos),
  // With no changes it sends an empty object, so redoing an invoice as it stands needs just its
  // id.
  rehacerFactura: (id: number, cambios: CambiosDeFactura = {}) =>
    post<FacturaCompleta>(`/api/facturas/${id}/rehacer`, cambios),
  // Starts from an invoice id; the call below starts from an order id.
  facturaCompleta: (id: number, cliente: DatosDeCliente, motivo?: string) =>
    post<FacturaCompleta>(`/api/facturas/${id}/completa`, { cliente, motivo }),
  // The reply may be a whole invoice or a `CompletaRegistrada`, so the caller has to check which
  // came before using invoice fields.
  facturaCompletaDePedido: (pedido: number, cliente: DatosDeCliente, motivo?: string) =>
    post<FacturaCompleta | CompletaRegistrada>('/api/facturas/completa-de-pedido', {
      pedido_id: pedido,
      cliente,
      motivo,
    }),
  // Takes order ids, not invoice ids, as do the two calls below. The note is optional here, while
  // `marcarSinFactura` requires a reason.
  facturarPendientes: (pedidos: number[], nota?: string) =>
    post<LoteDeFacturas>('/api/facturas/pendientes/facturar', { pedido_ids: pedidos, nota }),
  marcarSinFactura: (pedidos: number[], motivo: string) =>
    post<{ marcados: number }>('/api/facturas/pendientes/sin-factura', { pedido_ids: pedidos, motivo }),
  restaurarPendientes: (pedidos: number[]) =>
    post<{ restaurados: number }>('/api/facturas/pendientes/restaurar', { pedido_ids: pedidos }),
  // The reply names the printer, whereas the A4 call gives a `ruta`; a screen's message has to
  // read the right field.
  imprimirTicketFactura: (id: number) =>
    post<{ ok: true; impresora: string }>(`/api/facturas/${id}/imprimir-ticket`),
  imprimirA4Factura: (id: number) => post<{ ok: true; ruta: string }>(`/api/facturas/${id}/imprimir-a4`),
  // The id is that of a registry entry, on its own routes; passing an invoice id here would name a
  // different record.
  imprimirTicketDeRegistro: (id: number) =>
    post<{ ok: true; impresora: string }>(`/api/facturas/registros/${id}/imprimir-ticket`),
  imprimirA4DeRegistro: (id: number) =>
    post<{ ok: true; ruta: string }>(`/api/facturas/registros/${id}/imprimir-a4`),
  guardarPdfFactura: (id: number) => post<{ ok: true; ruta: string }>(`/api/facturas/${id}/guardar-pdf`),
  // `destino` may be left out; `canal` is always needed.
  enviarFactura: (id: number, canal: CanalDeEnvio, destino?: string) =>
    post<EnvioDeFactura>(`/api/facturas/${id}/enviar`, { canal, destino }),
  getDestinosEnvio: (canal: CanalDeEnvio) =>
    get<{ destinos: DestinoDeEnvio[] }>(`/api/facturas/destinos?canal=${canal}`),
  borrarDestinoEnvio: (id: number) => borrar<Hecho>(`/api/facturas/destinos/${id}`),
  getAjustesFacturacion: () => get<RespuestaAjustesFactura>('/api/facturacion/ajustes'),
  // Sends the values as one record of texts, so numbers and switches must be turned into strings
  // by the caller. The reply has the same type as the reading above.
  guardarAjustesFacturacion: (valores: Record<string, string>) =>
    put<RespuestaAjustesFactura>('/api/facturacion/ajustes', valores),
});
