import type { FilaDeReparto } from '../../../comun/tipos/pedido.ts';
import type {
  AlcanceDePagos,
  DatosDeRepartidor,
  EstadisticasDeReparto,
  LiquidacionDeTurno,
  ListaDeRepartidores,
  PagosDeRepartidor,
  Repartidor,
  SalidaHecha,
  TurnoCerrado,
} from '../../../comun/tipos/reparto.ts';
import type {
  AccesoWeb,
  CambiosDeAccesoWeb,
  DesbloqueoWeb,
  EnvioWebReparto,
  NuevoAccesoWeb,
  ResumenWebReparto,
} from '../../../comun/tipos/webReparto.ts';
import { enRuta, type Hecho, siHay, todos, type Verbos } from './verbos.ts';

/**
 * Base path of the web access methods; on its own it serves both to read the summary and to create
 * an access.
 */
const WEB = '/api/usuarios/web-reparto';

export const apiReparto = ({ get, post, put, borrar }: Verbos) => ({
  getRepartidores: (bajas = false) => get<ListaDeRepartidores>(`/api/repartidores${bajas ? '?bajas=1' : ''}`),
  crearRepartidor: (datos: DatosDeRepartidor) => post<Repartidor>('/api/repartidores', datos),
  actualizarRepartidor: (id: number, datos: DatosDeRepartidor) =>
    put<Repartidor>(`/api/repartidores/${id}`, datos),
  bajaRepartidor: (id: number) => borrar<Repartidor>(`/api/repartidores/${id}`),
  // The float is sent only when a shift starts and it is above zero. With true and 20 the body is
  // {"en_turno":true,"fondo":20}; with false and 20 it is {"en_turno":false}.
  setTurnoRepartidor: (id: number, enTurno: boolean, fondo = 0) =>
    post<Repartidor>(`/api/repartidores/${id}/turno`, {
      en_turno: enTurno,
      ...(enTurno && fondo > 0 ? { fondo } : {}),
    }),
  fondoRepartidor: (id: number, importe: number) =>
    post<Repartidor>(`/api/repartidores/${id}/fondo`, { importe }),
  // Without options the query is ?alcance=turno; fecha joins it only when given.
  getPagosRepartidor: (
    id: number,
    { alcance = 'turno', fecha }: { alcance?: AlcanceDePagos; fecha?: string } = {},
  ) => get<PagosDeRepartidor>(`/api/repartidores/${id}/pagos${siHay({ alcance, fecha })}`),
  // A null rider stays in the JSON as null, so the order can be sent with no rider named.
  asignarRepartidor: (pedido: number, repartidor: number | null) =>
    post<Hecho>('/api/repartidores/asignar', { pedido_id: pedido, repartidor_id: repartidor }),
  // Without a rider the body is {}, and the answer tells which rider the order went out with.
  salirPedidoARepartir: (pedido: number, repartidor?: number) =>
    post<{ ok: true; repartidor_id: number }>(`/api/repartidores/pedidos/${pedido}/salir`, {
      repartidor_id: repartidor,
    }),
  salirARepartir: (id: number) => post<SalidaHecha>(`/api/repartidores/${id}/salir`),
  reimprimirHojaRuta: (id: number) => post<Hecho>(`/api/repartidores/${id}/hoja-ruta`),
  repartidorHaVuelto: (id: number) => post<Hecho>(`/api/repartidores/${id}/vuelta`),
  getLiquidacionRepartidor: (id: number) => get<LiquidacionDeTurno>(`/api/repartidores/${id}/liquidacion`),
  imprimirLiquidacionRepartidor: (id: number) => post<Hecho>(`/api/repartidores/${id}/liquidacion/imprimir`),
  // Printing is the default. A false is sent in the body, not left out, so the choice is explicit
  // either way.
  cerrarTurnoRepartidor: (id: number, imprimir = true) =>
    post<TurnoCerrado>(`/api/repartidores/${id}/cierre-turno`, { imprimir }),
  reimprimirCierreTurno: (cierre: number) => post<Hecho>(`/api/repartidores/cierres/${cierre}/imprimir`),
  getEstadisticasRepartidores: (filtros: {
    desde: string;
    hasta: string;
    repartidor_id?: number;
    agrupar?: 'dia';
  }) => get<EstadisticasDeReparto>(`/api/repartidores/estadisticas${todos(filtros)}`),
  getCsvRepartos: ({ desde, hasta }: { desde?: string; hasta?: string }) =>
    get<File>(`/api/repartos/exportar.csv${siHay({ desde, hasta })}`, { blob: true }),
  getRepartos: ({ desde, hasta }: { desde: string; hasta: string }) =>
    get<FilaDeReparto[]>(`/api/repartos${siHay({ desde, hasta, todos: 1, filas: 1 })}`),
  getAccesoWebReparto: () => get<ResumenWebReparto>(WEB),
  crearAccesoWebReparto: (datos: NuevoAccesoWeb) => post<AccesoWeb>(WEB, datos),
  // Encoding keeps the identifier one segment of the path: 'a/b' becomes a%2Fb instead of leading
  // to another path.
  actualizarAccesoWebReparto: (uuid: string, datos: CambiosDeAccesoWeb) =>
    put<AccesoWeb>(`${WEB}/${enRuta(uuid)}`, datos),
  eliminarAccesoWebReparto: (uuid: string) => borrar<Hecho>(`${WEB}/${enRuta(uuid)}`),
  enviarAccesoWebReparto: () => post<EnvioWebReparto>(`${WEB}/enviar`),
  desbloquearReparto: (usuario: string) => post<DesbloqueoWeb>(`${WEB}/desbloquear`, { usuario }),
});
