/*
 * Gives the till screens their requests: periods and closings, cash movements, the drawer,
 * reports, and the devices with their printers. Reads put their filters in the query, while
 * actions and printing send them as a body. The methods hold no state and do not call one another,
 * so whatever order a task needs is up to the caller.
 */
import type {
  AperturaHecha,
  CajasDelLocal,
  CierreCaja,
  ClaseDeApunte,
  ConsultaDeResumen,
  DiaDeCaja,
  DiasDeCaja,
  InvitacionesDeDias,
  MotivoCaja,
  MovimientoAnotado,
  MovimientosDeDias,
  NuevaApertura,
  NuevoCierre,
  NuevoMovimiento,
  PagosPendientes,
  PeriodoPendiente,
  RelojAtrasado,
  ResumenDeDias,
} from '../../../comun/tipos/caja.ts';
import type { CambiosDeEquipo, EquipoCambiado, EquipoConectado } from '../../../comun/tipos/equipo.ts';
import type {
  ConsultaDeInforme,
  InformeCierre,
  IvaPorSeccion,
  Seccion,
} from '../../../comun/tipos/informeCierre.ts';
import type { ImpresoraWindows } from '../../../comun/tipos/puente.ts';
import { enRuta, type Hecho, siHay, type Verbos } from './verbos.ts';

export const apiCaja = ({ get, post, put, borrar }: Verbos) => ({
  getCajas: () => get<CajasDelLocal>('/api/caja/cajas'),
  // `siHay` supplies the whole query, question mark included, since nothing stands between it and
  // the path. The same holds wherever it is used below.
  getCajaPendiente: (caja?: string) => get<PeriodoPendiente>(`/api/caja/pendiente${siHay({ caja })}`),
  getReloj: () => get<{ atrasado: RelojAtrasado | null }>('/api/caja/reloj'),
  getPagosPendientes: () => get<PagosPendientes>('/api/caja/pagos-pendientes'),
  getHistorialCaja: (caja?: string) => get<CierreCaja[]>(`/api/caja${siHay({ caja })}`),
  // Same route as `getHistorialCaja`, asked with a range of days instead of a till alone; both
  // give a list of closings.
  getCierresCaja: (filtros: DiasDeCaja) => get<CierreCaja[]>(`/api/caja${siHay(filtros)}`),
  // `blob: true` asks for the reply as a file instead of parsed data; without it the declared
  // `File` would not match.
  getCsvCierres: (filtros: DiasDeCaja) => get<File>(`/api/caja/cierres.csv${siHay(filtros)}`, { blob: true }),
  getCajaDia: (fecha: string, caja?: string) => get<DiaDeCaja>(`/api/caja/dia${siHay({ fecha, caja })}`),
  crearSalidaCaja: (datos: NuevoMovimiento) => post<MovimientoAnotado>('/api/caja/salidas', datos),
  eliminarSalidaCaja: (id: number) => borrar<Hecho>(`/api/caja/salidas/${id}`),
  // Takes the same body and gives the same reply as `crearSalidaCaja`, but on its own route, and
  // removal has a separate route for each as well.
  crearMovimientoCaja: (datos: NuevoMovimiento) => post<MovimientoAnotado>('/api/caja/movimientos', datos),
  eliminarMovimientoCaja: (id: number) => borrar<Hecho>(`/api/caja/movimientos/${id}`),
  getMovimientosCaja: (filtros: DiasDeCaja & { tipo?: ClaseDeApunte | ''; limite?: number }) =>
    get<MovimientosDeDias>(`/api/caja/movimientos${siHay(filtros)}`),
  imprimirMovimientoCaja: (id: number) => post<Hecho>(`/api/caja/movimientos/${id}/imprimir`),
  getMotivosCaja: () => get<{ motivos: MotivoCaja[] }>('/api/caja/motivos'),
  borrarMotivoCaja: (id: number) => borrar<Hecho>(`/api/caja/motivos/${id}`),
  getInvitacionesCaja: (filtros: DiasDeCaja) =>
    get<InvitacionesDeDias>(`/api/caja/invitaciones${siHay(filtros)}`),
  abrirCajon: (datos: NuevaApertura) => post<AperturaHecha>('/api/caja/cajon/abrir', datos),
  cerrarCaja: (datos: NuevoCierre) => post<CierreCaja>('/api/caja/cerrar', datos),
  // The query carries the sections as one text, so the list is taken out of the filters and
  // joined: two sections x and y go as `x,y`. An empty list becomes ''.
  getInformesCierre: ({ secciones, ...filtros }: ConsultaDeInforme) =>
    get<InformeCierre>(`/api/caja/informes${siHay({ ...filtros, secciones: secciones.join(',') })}`),
  // Here the sections stay a list, because they travel in the body; `iva` is required for printing
  // but is not part of the query above.
  imprimirInformesCierre: (datos: ConsultaDeInforme & { iva: IvaPorSeccion }) =>
    post<Hecho>('/api/caja/informes/imprimir', datos),
  imprimirCierreCaja: (id: number, datos: { secciones: readonly Seccion[]; iva: IvaPorSeccion }) =>
    post<Hecho>(`/api/caja/cierres/${id}/imprimir`, datos),
  // `limite` is required for the reading and absent from the printing call below, which takes the
  // same query otherwise.
  getResumenCaja: (filtros: ConsultaDeResumen & { limite: number }) =>
    get<ResumenDeDias>(`/api/caja/resumen${siHay(filtros)}`),
  imprimirResumenCaja: (datos: ConsultaDeResumen) => post<Hecho>('/api/caja/resumen/imprimir', datos),
  getEquipos: () => get<{ yo: string; equipos: EquipoConectado[] }>('/api/equipos'),
  // The device is identified by text, so it goes through `enRuta` before it becomes a piece of the
  // path, here and in the three calls that follow. Printer names go in the body and need no such
  // step.
  guardarEquipo: (equipo: string, datos: CambiosDeEquipo) =>
    put<EquipoCambiado>(`/api/equipos/${enRuta(equipo)}`, datos),
  getImpresorasEquipo: (equipo: string) =>
    get<ImpresoraWindows[]>(`/api/equipos/${enRuta(equipo)}/impresoras`),
  probarImpresoraEquipo: (equipo: string, impresora: string) =>
    post<Hecho>(`/api/equipos/${enRuta(equipo)}/probar`, { impresora }),
  probarCajonEquipo: (equipo: string, impresora: string) =>
    post<Hecho>(`/api/equipos/${enRuta(equipo)}/probar-cajon`, { impresora }),
});
