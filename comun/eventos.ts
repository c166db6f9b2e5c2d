// Every real-time event with what it carries, for the server that emits and the screens that listen.

import type { AvisoDeActualizacion, EstadoPuerta } from './tipos/actualizaciones.ts';
import type { AperturaCajon, CierreCaja, MovimientoCaja } from './tipos/caja.ts';
import type { Camarero } from './tipos/camarero.ts';
import type { CartaActualizada } from './tipos/cartaArchivo.ts';
import type { EstadoCartaWeb } from './tipos/cartaWeb.ts';
import type { AnadidoNoImpreso, Cocina } from './tipos/cocina.ts';
import type { EstadoCopiaNube } from './tipos/copiaNube.ts';
import type { EstadoArranqueMaster, ResumenSincronizacion } from './tipos/enlace.ts';
import type { FichajeCamarero } from './tipos/fichaje.ts';
import type { CambioDeAgotados } from './tipos/gestion.ts';
import type { ImpresionActualizada } from './tipos/impresion.ts';
import type { LoteDeFacturas } from './tipos/listasFacturas.ts';
import type { EstadoOficina } from './tipos/oficina.ts';
import type {
  AvisoDePedido,
  CobroDeRepartidor,
  FalloDeCobro,
  PagoDiscrepante,
  PagoRecibido,
} from './tipos/pago.ts';
import type { EstadoPedido, FacturaDePedido, NotificacionPedido, PedidoCompleto } from './tipos/pedido.ts';
import type { EstadoCambioVersion, TrabajoImpresion } from './tipos/puente.ts';
import type { Repartidor } from './tipos/reparto.ts';
import type { EstadoTelefono } from './tipos/telefono.ts';
import type { ProgresoDeRelevo } from './tipos/terminal.ts';
import type { EstadoTunel } from './tipos/tunel.ts';
import type { EnvioDeRegistro } from './tipos/verifactu.ts';

/** What `datos:cambio` names: screens read again what they show of it. */
export type Ambito =
  | 'camareros'
  | 'cargos'
  | 'catalogo'
  | 'clientes'
  | 'config'
  | 'equipos'
  | 'fichajes'
  | 'motivos_caja'
  | 'proveedores'
  | 'usuarios';

/**
 * Each key is the name of an event and its type is the payload. Where a payload is Partial, only
 * the id joined to it is certain: a listener must treat an absent field as not sent, not as
 * emptied. The shapes of `caja:movimiento` are told apart by `accion`, but those of `stock:cambio`
 * share no such field, so a listener has to test which key is present. `supervisores:cambio`
 * carries nothing, and `equipos:cambio` may carry nothing. These types vanish at run time, so they
 * do not check a message that arrives.
 */
export interface Eventos {
  /** The general notice to read an area again. */
  'datos:cambio': { ambito: Ambito; equipo?: string };

  'pedido:nuevo': PedidoCompleto;
  'pedido:actualizado': PedidoCompleto;
  'pedido:eliminado': { pedido_id: number };
  'notificacion:actualizada': Partial<NotificacionPedido> & { pedido_id: number };

  'carta:actualizada': CartaActualizada;
  'productos:cambio': { origen: string; id?: number };
  'stock:cambio': { origen: string } | { articulo: string | null } | { articulos: string[] };

  'cocinas:actualizadas': Cocina[];
  'impresion:actualizada': ImpresionActualizada;
  'impresion:anadido_error': AnadidoNoImpreso;
  /** Goes to one terminal, which acknowledges it. */
  'impresion:trabajo': TrabajoImpresion;

  'caja:cerrada': CierreCaja;
  'caja:movimiento':
    | { accion: 'creado' | 'eliminado'; movimiento: MovimientoCaja }
    | { accion: 'cajon'; apertura: AperturaCajon };
  'caja:salida': { accion: 'creada' | 'eliminada'; salida: MovimientoCaja };

  /** A card payment arrived; it may be one part of the order only. */
  'pago:confirmado': { pedido_id: number; pago_id: number | null };
  'pago:recibido': PagoRecibido;
  'pago:discrepante': PagoDiscrepante;

  'factura:actualizada': Partial<FacturaDePedido> & { pedido_id: number; numero_dia?: number | null };
  'factura:cambiada': { factura_id: number; pedido_id: number | null };
  'factura:lote': LoteDeFacturas;
  'factura:solicitada': { solicitud_id: string };
  'factura:oficina': AvisoDePedido & { numero: string; razon_social?: string; nif?: string };
  'verifactu:actualizado': EnvioDeRegistro;

  'repartidor:actualizado': Repartidor;
  'reparto:cobro_efectivo': CobroDeRepartidor;
  'reparto:cobro_efectivo_error': FalloDeCobro;
  'reparto:cobro_datafono': CobroDeRepartidor;
  'reparto:cobro_datafono_error': FalloDeCobro;
  'reparto:sincronizado': { pedido_id: number; estado: EstadoPedido };
  'reparto:ticket_error': { pedido_id: number; numero_dia: number | null; error: string };

  'camarero:actualizado': Partial<Camarero> & { id: number };
  'fichaje:camarero': Pick<FichajeCamarero, 'camarero_id' | 'tipo' | 'fecha_hora' | 'metodo'> & {
    /**
     * Added to the four fields picked from the clocking record, so a screen can show who clocked
     * in or out without looking up `camarero_id`.
     */
    nombre: string;
    /**
     * Required here, whereas `datos:cambio` and `equipos:cambio` can come without an `equipo`; a
     * listener of those must handle its absence.
     */
    equipo: string;
  };

  'supervisores:cambio': undefined;
  'equipos:cambio': { equipo: string } | undefined;
  'equipos:conexion': { equipo: string; conectado: boolean };
  /** The first terminal was paired: from now on no device comes in without a token. */
  'red:cerrada': { terminal: string };
  'terminal:revocado': { motivo: string };
  'relevo:principal': ProgresoDeRelevo;

  'telefono:estado': EstadoTelefono;
  'cartaweb:estado': EstadoCartaWeb;

  'tunel:estado': EstadoTunel;
  'tunel:resumen': ResumenSincronizacion;
  'copia-nube:estado': EstadoCopiaNube;
  'arranque:master': EstadoArranqueMaster;

  'actualizacion:arranque': EstadoPuerta;
  'actualizacion:evento': AvisoDeActualizacion;
  'version:progreso': EstadoCambioVersion;

  'oficina:estado': EstadoOficina;
  'gestion:agotados': CambioDeAgotados;
}

/**
 * Derived from the keys of Eventos, so an event added or renamed there changes this union without
 * a second list to maintain. Code that takes a name N of this type can use Eventos[N] for the
 * matching payload: with 'pedido:eliminado' that is an object with a numeric `pedido_id`. A
 * misspelt name then fails to compile instead of being an event that nobody hears.
 */
export type NombreDeEvento = keyof Eventos;
