// The stateful parts that areas share by name. A part is absent until `montaje/` has built it.

import type { CartaWeb } from './jobs/cartaWeb.ts';
import type { Actualizaciones } from './services/actualizaciones/principal.ts';
import type { Puerta } from './services/actualizaciones/puerta.ts';
import type { CartaMaster } from './services/cartas/cartaMaster.ts';
import type { CopiaNube } from './services/copiaNube/copiaNube.ts';
import type { Copias } from './services/copias/copias.ts';
import type { Documentos } from './services/facturacion/documentos/documentos.ts';
import type { OficinaSync } from './services/oficina/oficinaSync.ts';
import type { UsuariosSync } from './services/oficina/usuariosSync.ts';
import type { AvisarDeDinero } from './services/pagos/avisosDeDinero.ts';
import type { PagosMaster } from './services/pagos/pagosMaster.ts';
import type { PantallaCliente } from './services/pantallaCliente/pantallaCliente.ts';
import type { AnuncioPrincipal } from './services/red/anuncioPrincipal.ts';
import type { Canje } from './services/red/relevo/canje.ts';
import type { RepartoMaster } from './services/reparto/repartoMaster.ts';
import type { RepartoPago } from './services/reparto/repartoPago.ts';
import type { LineaTelefonica } from './services/telefono/lineaTelefonica.ts';
import type { TelefonosDeLlamada } from './services/telefono/telefonosDeLlamada.ts';
import type { ArranqueMaster } from './services/tunel/arranque/arranqueMaster.ts';
import type { Tunel } from './services/tunel/iniciarTunel.ts';
import type { ServiciosDelEnlace } from './services/tunel/serviciosDelEnlace.ts';

/** The link calls the parts of `ServiciosDelEnlace` by these same names. */
export interface Partes extends ServiciosDelEnlace {
  documentosDeFacturas: Documentos;

  cartaWeb: CartaWeb;

  tunel: Tunel;

  telefono: LineaTelefonica;
  telefonosDeLlamada: TelefonosDeLlamada;

  arranque: ArranqueMaster;

  /** The second step of the start. It has to be shared before the port listens: the first may pass at once. */
  puertaDeActualizacion: Puerta;
  actualizaciones: Actualizaciones;

  pantallaCliente: PantallaCliente;

  copias: Copias;

  copiaNube: CopiaNube;

  cartaMaster: CartaMaster;
  usuariosSync: UsuariosSync;
  oficina: OficinaSync;

  avisarDeDinero: AvisarDeDinero;
  pagos: PagosMaster;
  repartoMaster: RepartoMaster;
  repartoPago: RepartoPago;

  anuncioPrincipal: AnuncioPrincipal;
  /** What opens next may come before the till's window. */
  cederPrimerPlano(): void;

  /** It enrols this PC with the code of the handover under way. */
  canjearPendienteAhora(): Promise<Canje>;
}

/** Whatever holds the shared objects: the HTTP application. */
export interface Registro {
  get(nombre: string): unknown;
}

export const parteDe = <N extends keyof Partes>(
  app: Registro | undefined,
  nombre: N,
): Partes[N] | undefined => app?.get(nombre) as Partes[N] | undefined;

/** For a part that the order of `areas.ts` has built by then, as is any that is shared before the port listens. */
export function exigirParte<N extends keyof Partes>(app: Registro, nombre: N): Partes[N] {
  const parte = parteDe(app, nombre);
  if (!parte) throw new Error(`La parte «${nombre}» todavía no está montada.`);
  return parte;
}
