/*
 * Builds the customer display's service, shares it as `pantallaCliente` and mounts its two
 * routers, the API under `/api/pantalla-cliente` and the page at the root. Order changes reach the
 * service through a wrapper around `io.emit`, so whoever emits needs to know nothing of the
 * display. At closing, a separate starter looks the service up by name and hands back its
 * `detener`.
 */
import { join } from 'node:path';
import type { Eventos } from '../../comun/eventos.ts';
import { compartir } from '../compartidos.ts';
import { parteDe } from '../partes.ts';
import { crearPaginaDePantallaRouter, crearPantallaClienteRouter } from '../routes/pantallaCliente.ts';
import { crearPantallaCliente } from '../services/pantallaCliente/pantallaCliente.ts';
import type { ServidorIo } from '../utils/io.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import { intentar } from '../utils/segundoPlano.ts';
import type { Iniciador, Servidor } from './servidor.ts';

/** The port and the central link come later in the start: they are looked up when a payment needs them. */
export function montarPantallaCliente(servidor: Servidor): void {
  const { app, db, io, dataDir, opciones } = servidor;
  const pantallaCliente = crearPantallaCliente({
    db,
    carpeta: join(dataDir, 'pantalla-cliente'),
    reloj: opciones.enlace?.reloj ?? relojDelSistema,
    puerto: () => servidor.port,
    // With no tunnel mounted the state is undefined, which compares as not connected.
    tunelConectado: () => parteDe(app, 'tunel')?.supervisor.obtenerEstado().estado === 'CONECTADO',
    solicitarEnlace: async (pedido) => (await parteDe(app, 'pagos')?.solicitarEnlace(pedido)) ?? null,
  });
  compartir(app, { pantallaCliente });
  oirPedidos(io, pantallaCliente.alCambiarPedido);
  app.use('/api/pantalla-cliente', crearPantallaClienteRouter(pantallaCliente));
  app.use(crearPaginaDePantallaRouter(pantallaCliente.carpeta));
}

export const detenerPantallaAlCerrar: Iniciador = ({ app }) => parteDe(app, 'pantallaCliente')?.detener;

/** Whatever pays, changes or removes an order tells the screens: the display hears it on its way out. */
function oirPedidos(io: ServidorIo, alCambiar: (pedidoId: number) => void): void {
  // Bound before `io.emit` is replaced: the wrapper has to call the earlier function and not
  // itself.
  const emitir = io.emit.bind(io);
  io.emit = (nombre, ...datos) => {
    // `pedido:actualizado` carries the order, so its own `id` serves; the other two events name
    // the order in `pedido_id`. Any other event passes through untouched.
    intentar('[pantalla] no se pudo seguir el pedido:', () => {
      if (nombre === 'pedido:actualizado') alCambiar((datos[0] as Eventos['pedido:actualizado']).id);
      else if (nombre === 'pago:confirmado' || nombre === 'pedido:eliminado')
        alCambiar((datos[0] as Eventos['pago:confirmado' | 'pedido:eliminado']).pedido_id);
    });
    return emitir(nombre, ...datos);
  };
}
