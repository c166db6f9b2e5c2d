import { type Datos, siHay, type Verbos } from './verbos.ts';

export const apiPantallaCliente = ({ get, post, put, borrar }: Verbos) => ({
  pantallaClienteVenta: (venta: Datos) => post('/api/pantalla-cliente/venta', { venta }),
  pantallaClienteCobro: (datos: Datos) => post('/api/pantalla-cliente/cobro', datos),
  pantallaClienteGracias: (datos: Datos) => post('/api/pantalla-cliente/gracias', datos),
  pantallaClienteCancelar: () => post('/api/pantalla-cliente/cancelar'),
  getPantallaClienteAjustes: () => get('/api/pantalla-cliente/ajustes'),
  guardarPantallaClienteAjustes: (datos: Datos) => put('/api/pantalla-cliente/ajustes', datos),
  subirImagenPantallaCliente: (datos: Datos) => post('/api/pantalla-cliente/imagen', datos),
  quitarImagenPantallaCliente: (tipo: string, archivo?: string) =>
    borrar(`/api/pantalla-cliente/imagen${siHay({ tipo, archivo })}`),
  crearCodigoPantallaCliente: (caja: string, nombre: string) =>
    post('/api/pantalla-cliente/codigo', { caja, nombre }),
  revocarPantallaCliente: (id: number) => borrar(`/api/pantalla-cliente/pantallas/${id}`),
});
