// The table of contents of the server: which areas are mounted, in order. A more specific prefix comes first.

import type { Router } from 'express';
import { iniciarHeartbeat } from './jobs/heartbeat.ts';
import { iniciarReintentos } from './jobs/retryImpresiones.ts';
import { iniciarReintentosNotificaciones } from './jobs/retryNotificaciones.ts';
import { limpiarIdempotencia } from './middleware/idempotencia.ts';
import { type Area, crearPuertas } from './middleware/puertas.ts';
import { montarActualizaciones } from './montaje/actualizaciones.ts';
import { montarArranque } from './montaje/arranque.ts';
import { montarCartaWeb } from './montaje/cartaWeb.ts';
import { prepararClavesSsh } from './montaje/clavesSsh.ts';
import { montarCopiaNube } from './montaje/copiaNube.ts';
import { anotarRestauracionFallida, montarCopias, restaurarAlArrancar } from './montaje/copias.ts';
import { montarFacturacion } from './montaje/facturacion.ts';
import { montarGestion } from './montaje/gestion.ts';
import { montarOficina } from './montaje/oficina.ts';
import { montarAvisosDeDinero } from './montaje/pagos.ts';
import { detenerPantallaAlCerrar, montarPantallaCliente } from './montaje/pantallaCliente.ts';
import { montarRed } from './montaje/red.ts';
import { montarRepartidores, montarRepartoEnEnlace } from './montaje/reparto.ts';
import type { Ganchos, Iniciador } from './montaje/servidor.ts';
import { montarTelefono } from './montaje/telefono.ts';
import { montarTunel } from './montaje/tunel.ts';
import { montarFacturasDeOficina, montarVerifactu } from './montaje/verifactu.ts';
import { accesoWebRepartoRouter } from './routes/accesoWebReparto.ts';
import { actualizacionesRouter } from './routes/actualizaciones.ts';
import { analiticaRouter } from './routes/analitica.ts';
import { arranqueRouter } from './routes/arranque.ts';
import { backupRouter } from './routes/backup.ts';
import { cajaRouter } from './routes/caja.ts';
import { camarerosRouter } from './routes/camareros.ts';
import { canalesRouter } from './routes/canales.ts';
import { cargosRouter } from './routes/cargos.ts';
import { cartaRouter } from './routes/carta.ts';
import { cartaArchivoRouter } from './routes/cartaArchivo.ts';
import { cartaWebRouter } from './routes/cartaweb.ts';
import { categoriasRouter } from './routes/categorias.ts';
import { clienteRouter } from './routes/cliente.ts';
import { clientesRouter } from './routes/clientes.ts';
import { cocinasRouter } from './routes/cocinas.ts';
import { configRouter } from './routes/config.ts';
import { copiaNubeRouter } from './routes/copiaNube.ts';
import { equiposRouter } from './routes/equipos.ts';
import { facturacionAjustesRouter } from './routes/facturacionAjustes.ts';
import { facturasRouter } from './routes/facturas.ts';
import { facturasDocumentosRouter } from './routes/facturasDocumentos.ts';
import { fichajesRouter } from './routes/fichajes.ts';
import { fichajesCamarerosRouter } from './routes/fichajesCamareros.ts';
import { gestionRouter } from './routes/gestion.ts';
import { gestionAjustesRouter } from './routes/gestionAjustes.ts';
import { historialRouter } from './routes/historial.ts';
import { impresionPedidosRouter } from './routes/impresionPedidos.ts';
import { impresoraRouter } from './routes/impresora.ts';
import { informesRouter } from './routes/informes.ts';
import { insumosRouter } from './routes/insumos.ts';
import { inventarioRouter } from './routes/inventario.ts';
import { oficinaRouter } from './routes/oficina.ts';
import { pagoRouter } from './routes/pago.ts';
import { panelRouter } from './routes/panel.ts';
import { pedidosRouter } from './routes/pedidos.ts';
import { pedidosCobrosRouter } from './routes/pedidosCobros.ts';
import { pedidosImpresionRouter } from './routes/pedidosImpresion.ts';
import { pedidosLineasRouter } from './routes/pedidosLineas.ts';
import { pedidosRetellRouter } from './routes/pedidosRetell.ts';
import { productosRouter } from './routes/productos.ts';
import { proveedoresRouter } from './routes/proveedores.ts';
import { redRouter } from './routes/red.ts';
import { redsysRouter } from './routes/redsysNotificacion.ts';
import { repartidoresRouter } from './routes/repartidores.ts';
import { repartosRouter } from './routes/repartos.ts';
import { resetFabricaRouter } from './routes/resetFabrica.ts';
import { retellInboundRouter } from './routes/retellInbound.ts';
import { supervisoresRouter } from './routes/supervisores.ts';
import { telefonoRouter } from './routes/telefono.ts';
import { terminalRouter } from './routes/terminal.ts';
import { tunelRouter } from './routes/tunel.ts';
import { twilioRouter } from './routes/twilio.ts';
import { uploadsRouter } from './routes/uploads.ts';
import { usuariosRouter } from './routes/usuarios.ts';
import { verifactuRouter } from './routes/verifactu.ts';
import { vozInternaRouter } from './routes/vozInterna.ts';
import { terminarUltimosCobros } from './services/caja/cobrarPedido.ts';
import { ponerAlDiaLoRestaurado } from './services/copias/trasRestaurar.ts';
import { prepararEnlaceAlArrancar } from './services/gestion/enlace.ts';
import { fijarCarpetaDatos } from './services/impresion/archivoPlantilla.ts';

/**
 * Express matches a prefix by whole segments, so `/api/cliente` does not catch `/api/clientes`,
 * but `/api/usuarios` does catch `/api/usuarios/web-reparto`. That is why the longer one stands
 * above it, as `/api/fichajes/camareros` stands above `/api/fichajes`. A prefix may repeat: a
 * request that no route of the first `/api/pedidos` router answers goes on to the next, so two of
 * them must not claim the same path by accident. Paths inside `pide` are relative to the prefix:
 * `/login` there means `/api/usuarios/login`. They must follow any renaming in the router, or the
 * exception stops applying to the route.
 */
export const rutas: readonly (readonly [prefijo: string, router: Router, area?: Area])[] = [
  ['/api/categorias', categoriasRouter, { recarga: 'catalogo' }],
  ['/api/productos', productosRouter, { recarga: 'catalogo' }],
  ['/api/carta-archivo', cartaArchivoRouter],
  ['/api/insumos', insumosRouter, { recarga: 'catalogo' }],
  ['/api/inventario', inventarioRouter],
  ['/api/pedidos', pedidosRouter],
  ['/api/pedidos', pedidosLineasRouter],
  ['/api/pedidos', pedidosCobrosRouter],
  ['/api/pedidos', pedidosImpresionRouter],
  ['/api/pedidos-retell', pedidosRetellRouter, { pide: 'nada' }],
  ['/api/clientes', clientesRouter, { recarga: 'clientes' }],
  ['/api/proveedores', proveedoresRouter, { recarga: 'proveedores' }],
  ['/api/cliente', clienteRouter, { pide: 'nada' }],
  ['/api/carta', cartaRouter, { pide: 'nada' }],
  ['/api/config', configRouter, { recarga: 'config' }],
  // The same routes under the name that the mobile app uses.
  ['/api/configuracion', configRouter, { recarga: 'config' }],
  ['/api/uploads', uploadsRouter],
  ['/api/impresora', impresoraRouter],
  ['/api/cocinas', cocinasRouter, { recarga: 'config' }],
  ['/api/impresion-pedidos', impresionPedidosRouter, { recarga: 'config' }],
  ['/api/cartaweb', cartaWebRouter],
  ['/api/canales', canalesRouter, { recarga: 'catalogo' }],
  ['/api/red', redRouter],
  ['/api/telefono', telefonoRouter],
  ['/api/cargos', cargosRouter, { recarga: 'cargos' }],
  // The messaging service's own calls come in; the trial of the settings spends the owner's money.
  ['/api/twilio', twilioRouter, { pide: { nada: [''], sesion: ['/test'] } }],
  ['/api/redsys', redsysRouter, { pide: { nada: ['/notificacion'] } }],
  ['/api/historial', historialRouter],
  ['/api/repartidores', repartidoresRouter],
  ['/api/repartos', repartosRouter],
  ['/api/arranque', arranqueRouter, { pide: 'dispositivo' }],
  ['/api/analitica', analiticaRouter],
  ['/api/informes', informesRouter],
  ['/api/caja', cajaRouter],
  ['/api/equipos', equiposRouter, { recarga: 'equipos' }],
  ['/api/actualizaciones', actualizacionesRouter, { pide: { dispositivo: ['/arranque'] } }],
  ['/api/backup', backupRouter],
  ['/api/reset-fabrica', resetFabricaRouter],
  ['/api/panel', panelRouter],
  ['/api/supervisores', supervisoresRouter],
  ['/api/usuarios/web-reparto', accesoWebRepartoRouter],
  [
    '/api/usuarios',
    usuariosRouter,
    { pide: { dispositivo: ['/lista', '/login', '/primer-dueno'] }, recarga: 'usuarios' },
  ],
  [
    '/api/terminal',
    terminalRouter,
    {
      pide: {
        nada: ['/alta', '/comprobar', '/info', '/prueba'],
        dispositivo: ['/contacto', '/actualizacion'],
      },
    },
  ],
  ['/api/oficina', oficinaRouter],
  ['/api/copia-nube', copiaNubeRouter],
  ['/api/verifactu', verifactuRouter],
  ['/api/fichajes/camareros', fichajesCamarerosRouter, { pide: { dispositivo: ['/estado', '/fichar'] } }],
  ['/api/fichajes', fichajesRouter, { pide: { dispositivo: ['/lista', '/fichar'] } }],
  ['/api/gestion-ajustes', gestionAjustesRouter],
  ['/api/gestion', gestionRouter, { pide: 'nada' }],
  ['/api/facturas', facturasRouter],
  ['/api/facturas', facturasDocumentosRouter],
  ['/api/facturacion', facturacionAjustesRouter],
  ['/api/camareros', camarerosRouter, { recarga: 'camareros' }],
  ['/api/tunel', tunelRouter],
  ['/api/retell/inbound', retellInboundRouter, { pide: 'nada' }],
  ['/api/voz', vozInternaRouter, { pide: 'nada' }],
  ['/pago', pagoRouter, { pide: 'nada' }],
];

/**
 * Derived from `rutas`, so a new area brings its own access rule and the two lists can't drift
 * apart. The router is skipped, and an entry without an area passes `undefined`. Order and repeats
 * are kept: `/api/pedidos` arrives four times and `/api/facturas` twice, none with an area, so the
 * repeats agree. If one of them gains a rule, check the others. The prefixes below have no router
 * in the table, so their rules are written by hand, and anything else served outside `rutas` needs
 * its own line here. Under `/api/pantalla-cliente` just `/publico` asks for nothing.
 */
export const puertas = crearPuertas([
  ...rutas.map(([prefijo, , area]) => [prefijo, area] as const),
  // Served by the frame and by the customer display.
  ['/api/health', { pide: 'nada' }],
  ['/uploads', { pide: 'nada' }],
  ['/pantalla-cliente', { pide: 'nada' }],
  ['/api/pantalla-cliente', { pide: { nada: ['/publico'] } }],
]);

/**
 * Steps grouped by the moment of the start at which they belong. Restoring comes before the
 * database is opened, because a file can't be replaced under an open connection; bringing the
 * restored data up to date needs it open, so it waits for `trasAbrir`. Apart from `antesDeAbrir`,
 * which is a bare function, each step is a pair: the text that describes its failure, then the
 * function. Keep the text in step with the function beside it. `montarPantallaCliente` comes after
 * the routes, and the rules for the customer display's prefixes are among those written by hand in
 * `puertas`.
 */
export const ganchos: Ganchos = {
  antesDeAbrir: restaurarAlArrancar,
  trasAbrir: [
    ['[copia] no se pudo poner al día la base restaurada:', ponerAlDiaLoRestaurado],
    ['[gestion] no se pudo preparar la época o la clave de enlace:', prepararEnlaceAlArrancar],
    ['[copia] no se pudo anotar la restauración:', anotarRestauracionFallida],
  ],
  conCarpetaDeDatos: [
    ['[impresion] no se pudo fijar la carpeta de datos:', ({ dataDir }) => fijarCarpetaDatos(dataDir)],
    ['[tunel] no se pudo preparar el par de claves SSH:', prepararClavesSsh],
  ],
  trasLasRutas: [['[pantalla] no se pudo montar la pantalla de cliente:', montarPantallaCliente]],
};

/** Periodic work. It starts before the port listens, and is the first to stop. */
export const iniciadores: readonly Iniciador[] = [
  montarFacturacion,
  montarVerifactu,
  montarCopias,
  detenerPantallaAlCerrar,
  montarGestion,
  montarActualizaciones,
  ({ db, io, port }) => void terminarUltimosCobros(db, io, port),
  montarAvisosDeDinero,
  montarRepartidores,
  (servidor) => iniciarReintentos(servidor.db, servidor.io, () => servidor.port),
  ({ db, io }) => iniciarReintentosNotificaciones(db, io),
  ({ db, opciones }) => iniciarHeartbeat(db, opciones.enlace?.reloj),
  montarTelefono,
  montarCartaWeb,
];

/**
 * What needs the port to listen: first the central link, then what rides on it, last the announcement on the
 * local network. They stop in reverse order.
 */
export const iniciadoresAlEscuchar: readonly Iniciador[] = [
  montarTunel,
  montarCopiaNube,
  montarRepartoEnEnlace,
  montarArranque,
  montarFacturasDeOficina,
  montarOficina,
  ({ db }) => void limpiarIdempotencia(db),
  montarRed,
];
