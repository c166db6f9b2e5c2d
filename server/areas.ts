// The table of contents of the server: which areas are mounted, in order. A more specific prefix comes first.
import type { Express, Router } from 'express';
import type { Equipo } from '../comun/tipos/equipo.ts';
import type { Compartidos } from './compartidos.ts';
import type { Base } from './db/sqlite.ts';
import { iniciarReintentos } from './jobs/retryImpresiones.ts';
import { iniciarReintentosNotificaciones } from './jobs/retryNotificaciones.ts';
import { cajaRouter } from './routes/caja.ts';
import { camarerosRouter } from './routes/camareros.ts';
import { canalesRouter } from './routes/canales.ts';
import { cargosRouter } from './routes/cargos.ts';
import { categoriasRouter } from './routes/categorias.ts';
import { clienteRouter } from './routes/cliente.ts';
import { clientesRouter } from './routes/clientes.ts';
import { cocinasRouter } from './routes/cocinas.ts';
import { configRouter } from './routes/config.ts';
import { equiposRouter } from './routes/equipos.ts';
import { facturacionAjustesRouter } from './routes/facturacionAjustes.ts';
import { fichajesRouter } from './routes/fichajes.ts';
import { fichajesCamarerosRouter } from './routes/fichajesCamareros.ts';
import { historialRouter } from './routes/historial.ts';
import { impresionPedidosRouter } from './routes/impresionPedidos.ts';
import { impresoraRouter } from './routes/impresora.ts';
import { insumosRouter } from './routes/insumos.ts';
import { inventarioRouter } from './routes/inventario.ts';
import { pagoRouter } from './routes/pago.ts';
import { pedidosRouter } from './routes/pedidos.ts';
import { pedidosCobrosRouter } from './routes/pedidosCobros.ts';
import { pedidosImpresionRouter } from './routes/pedidosImpresion.ts';
import { pedidosLineasRouter } from './routes/pedidosLineas.ts';
import { productosRouter } from './routes/productos.ts';
import { proveedoresRouter } from './routes/proveedores.ts';
import { redRouter } from './routes/red.ts';
import { redsysRouter } from './routes/redsysNotificacion.ts';
import { supervisoresRouter } from './routes/supervisores.ts';
import { terminalRouter } from './routes/terminal.ts';
import { twilioRouter } from './routes/twilio.ts';
import { uploadsRouter } from './routes/uploads.ts';
import { usuariosRouter } from './routes/usuarios.ts';
import { CAJON_SIN_ABRIR } from './services/caja/cajonService.ts';
import { terminarUltimosCobros } from './services/caja/cobrarPedido.ts';
import { fijarCarpetaDatos } from './services/impresion/archivoPlantilla.ts';
import { getPedidoCompleto } from './services/pedidos/pedidoCompleto.ts';

export interface Servidor extends Compartidos {
  app: Express;
}

export const rutas: readonly (readonly [prefijo: string, router: Router])[] = [
  ['/api/categorias', categoriasRouter],
  ['/api/productos', productosRouter],
  ['/api/insumos', insumosRouter],
  ['/api/inventario', inventarioRouter],
  ['/api/pedidos', pedidosRouter],
  ['/api/pedidos', pedidosLineasRouter],
  ['/api/pedidos', pedidosCobrosRouter],
  ['/api/pedidos', pedidosImpresionRouter],
  ['/api/clientes', clientesRouter],
  ['/api/proveedores', proveedoresRouter],
  ['/api/cliente', clienteRouter],
  ['/api/config', configRouter],
  // The same routes under the name that the mobile app uses.
  ['/api/configuracion', configRouter],
  ['/api/uploads', uploadsRouter],
  ['/api/impresora', impresoraRouter],
  ['/api/cocinas', cocinasRouter],
  ['/api/impresion-pedidos', impresionPedidosRouter],
  ['/api/canales', canalesRouter],
  ['/api/red', redRouter],
  ['/api/cargos', cargosRouter],
  ['/api/twilio', twilioRouter],
  ['/api/redsys', redsysRouter],
  ['/api/historial', historialRouter],
  ['/api/caja', cajaRouter],
  ['/api/equipos', equiposRouter],
  ['/api/supervisores', supervisoresRouter],
  ['/api/usuarios', usuariosRouter],
  ['/api/terminal', terminalRouter],
  ['/api/fichajes/camareros', fichajesCamarerosRouter],
  ['/api/fichajes', fichajesRouter],
  ['/api/facturacion', facturacionAjustesRouter],
  ['/api/camareros', camarerosRouter],
  ['/pago', pagoRouter],
];

/** Periodic work and links between areas. What a starter returns is called when the server closes. */
export const iniciadores: readonly ((servidor: Servidor) => (() => void) | undefined)[] = [
  ({ dataDir }) => void fijarCarpetaDatos(dataDir),
  ({ db, io, port }) => void terminarUltimosCobros(db, io, port),
  ({ app, db, io }) => iniciarReintentos(db, io, () => app.get('port')),
  ({ db, io }) => iniciarReintentosNotificaciones(db, io),
];

type Respuesta = (db: Base, resultado: unknown, ruta: string) => unknown;

const hecho: Respuesta = () => ({ ok: true });

/** One that was recorded, or the one of the path, which was deleted. */
const movimientoDeCaja: Respuesta = (_db, movimiento, ruta) =>
  /\/\d+$/.test(ruta) ? { ok: true } : { ...(movimiento as object), cajon: CAJON_SIN_ABRIR };

/** Routes whose answer is built from what their work returned; the others answer that very record. */
export const respuestas: readonly (readonly [prefijo: string, Respuesta])[] = [
  // The order as it is now, for the work that gave its id.
  ['/api/pedidos', (db, id) => (typeof id === 'number' ? getPedidoCompleto(db, id) : id)],
  ['/api/caja/movimientos', movimientoDeCaja],
  ['/api/caja/salidas', movimientoDeCaja],
  ['/api/caja/motivos', hecho],
  // Right after the start no terminal is connected yet.
  ['/api/equipos', (_db, equipo) => ({ ...(equipo as Equipo), conectado: (equipo as Equipo).principal })],
  ['/api/terminal', (_db, revocados) => ({ ok: true, revocados: (revocados as unknown[]).length })],
];
