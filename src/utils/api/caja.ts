import type {
  AperturaHecha,
  CajasDelLocal,
  CierreCaja,
  DiaDeCaja,
  FiltrosResumen,
  InvitacionesDeDias,
  MotivoCaja,
  MovimientosDeDias,
  NuevaApertura,
  NuevoCierre,
  NuevoMovimiento,
  PagosPendientes,
  PeriodoPendiente,
  ResumenDeDias,
} from '../../../comun/tipos/caja.ts';
import type { CambiosDeEquipo, EquipoCambiado, EquipoConectado } from '../../../comun/tipos/equipo.ts';
import type { InformeCierre } from '../../../comun/tipos/informeCierre.ts';
import type { ImpresoraWindows } from '../../../comun/tipos/puente.ts';
import { type Datos, enRuta, type Filtros, siHay, todos, type Verbos } from './verbos.ts';

export const apiCaja = ({ get, post, put, borrar }: Verbos) => ({
  getCajas: () => get<CajasDelLocal>('/api/caja/cajas'),
  getCajaPendiente: (caja?: string) => get<PeriodoPendiente>(`/api/caja/pendiente${siHay({ caja })}`),
  getPagosPendientes: () => get<PagosPendientes>('/api/caja/pagos-pendientes'),
  getHistorialCaja: (caja?: string) => get<CierreCaja[]>(`/api/caja${siHay({ caja })}`),
  getCierresCaja: (filtros: Filtros) => get<CierreCaja[]>(`/api/caja${todos(filtros)}`),
  getCajaDia: (fecha: string, caja?: string) => get<DiaDeCaja>(`/api/caja/dia${siHay({ fecha, caja })}`),
  crearSalidaCaja: (datos: Datos) => post('/api/caja/salidas', datos),
  eliminarSalidaCaja: (id: number) => borrar(`/api/caja/salidas/${id}`),
  crearMovimientoCaja: (datos: NuevoMovimiento) => post('/api/caja/movimientos', datos),
  eliminarMovimientoCaja: (id: number) => borrar(`/api/caja/movimientos/${id}`),
  getMovimientosCaja: (filtros: Filtros) => get<MovimientosDeDias>(`/api/caja/movimientos${todos(filtros)}`),
  imprimirMovimientoCaja: (id: number) => post(`/api/caja/movimientos/${id}/imprimir`),
  getMotivosCaja: () => get<{ motivos: MotivoCaja[] }>('/api/caja/motivos'),
  borrarMotivoCaja: (id: number) => borrar(`/api/caja/motivos/${id}`),
  getInvitacionesCaja: (filtros: Filtros) =>
    get<InvitacionesDeDias>(`/api/caja/invitaciones${todos(filtros)}`),
  abrirCajon: (datos: NuevaApertura) => post<AperturaHecha>('/api/caja/cajon/abrir', datos),
  cerrarCaja: (datos: NuevoCierre) => post<CierreCaja>('/api/caja/cerrar', datos),
  getInformesCierre: ({ secciones = [], ...filtros }: Filtros & { secciones?: readonly string[] }) =>
    get<InformeCierre>(`/api/caja/informes${todos({ ...filtros, secciones: secciones.join(',') })}`),
  imprimirInformesCierre: (datos: Datos) => post('/api/caja/informes/imprimir', datos),
  imprimirCierreCaja: (id: number, datos: Datos) => post(`/api/caja/cierres/${id}/imprimir`, datos),
  getResumenCaja: (filtros: Filtros) => get<ResumenDeDias>(`/api/caja/resumen${todos(filtros)}`),
  imprimirResumenCaja: (datos: Partial<FiltrosResumen>) => post('/api/caja/resumen/imprimir', datos),
  getEquipos: () => get<{ yo: string; equipos: EquipoConectado[] }>('/api/equipos'),
  guardarEquipo: (equipo: string, datos: CambiosDeEquipo) =>
    put<EquipoCambiado>(`/api/equipos/${enRuta(equipo)}`, datos),
  getImpresorasEquipo: (equipo: string) =>
    get<ImpresoraWindows[]>(`/api/equipos/${enRuta(equipo)}/impresoras`),
  probarImpresoraEquipo: (equipo: string, impresora: string) =>
    post<{ ok: true }>(`/api/equipos/${enRuta(equipo)}/probar`, { impresora }),
  probarCajonEquipo: (equipo: string, impresora: string) =>
    post<{ ok: true }>(`/api/equipos/${enRuta(equipo)}/probar-cajon`, { impresora }),
});
