import { type Datos, enRuta, type Filtros, siHay, todos, type Verbos } from './verbos.ts';

export const apiCaja = ({ get, post, put, borrar }: Verbos) => ({
  getCajas: () => get('/api/caja/cajas'),
  getCajaPendiente: (caja?: string) => get(`/api/caja/pendiente${siHay({ caja })}`),
  getPagosPendientes: () => get('/api/caja/pagos-pendientes'),
  getHistorialCaja: (caja?: string) => get(`/api/caja${siHay({ caja })}`),
  getCierresCaja: (filtros: Filtros) => get(`/api/caja${todos(filtros)}`),
  getCajaDia: (fecha: string, caja?: string) => get(`/api/caja/dia${siHay({ fecha, caja })}`),
  crearSalidaCaja: (datos: Datos) => post('/api/caja/salidas', datos),
  eliminarSalidaCaja: (id: number) => borrar(`/api/caja/salidas/${id}`),
  crearMovimientoCaja: (datos: Datos) => post('/api/caja/movimientos', datos),
  eliminarMovimientoCaja: (id: number) => borrar(`/api/caja/movimientos/${id}`),
  getMovimientosCaja: (filtros: Filtros) => get(`/api/caja/movimientos${todos(filtros)}`),
  imprimirMovimientoCaja: (id: number) => post(`/api/caja/movimientos/${id}/imprimir`),
  getMotivosCaja: () => get('/api/caja/motivos'),
  borrarMotivoCaja: (id: number) => borrar(`/api/caja/motivos/${id}`),
  getInvitacionesCaja: (filtros: Filtros) => get(`/api/caja/invitaciones${todos(filtros)}`),
  abrirCajon: (datos: Datos) => post('/api/caja/cajon/abrir', datos),
  cerrarCaja: (datos: Datos) => post('/api/caja/cerrar', datos),
  getInformesCierre: ({ secciones = [], ...filtros }: Filtros & { secciones?: readonly string[] }) =>
    get(`/api/caja/informes${todos({ ...filtros, secciones: secciones.join(',') })}`),
  imprimirInformesCierre: (datos: Datos) => post('/api/caja/informes/imprimir', datos),
  imprimirCierreCaja: (id: number, datos: Datos) => post(`/api/caja/cierres/${id}/imprimir`, datos),
  getResumenCaja: (filtros: Filtros) => get(`/api/caja/resumen${todos(filtros)}`),
  imprimirResumenCaja: (datos: Datos) => post('/api/caja/resumen/imprimir', datos),
  getEquipos: () => get('/api/equipos'),
  guardarEquipo: (equipo: string, datos: Datos) => put(`/api/equipos/${enRuta(equipo)}`, datos),
  getImpresorasEquipo: (equipo: string) => get(`/api/equipos/${enRuta(equipo)}/impresoras`),
  probarImpresoraEquipo: (equipo: string, impresora: string) =>
    post(`/api/equipos/${enRuta(equipo)}/probar`, { impresora }),
  probarCajonEquipo: (equipo: string, impresora: string) =>
    post(`/api/equipos/${enRuta(equipo)}/probar-cajon`, { impresora }),
});
