// The bridge script: runs in every window before its page and leaves the five objects there.
// `guion` travels to the page as its own source text, so it uses nothing from outside itself.
import type { Puente } from '../../comun/tipos/puente.ts';

type Llamables<O> = {
  [K in keyof O]: O[K] extends (...argumentos: never[]) => Promise<unknown> ? K : never;
}[keyof O];
type Suscribibles<O> = { [K in keyof O]: K extends `alCambiar${string}` ? K : never }[keyof O];

/** `object.operation` of every request that a page may send. */
type NombreOperacion = { [O in keyof Puente]: `${O}.${Llamables<Puente[O]> & string}` }[keyof Puente];
type NombreCanal = { [O in keyof Puente]: `${O}.${Suscribibles<Puente[O]> & string}` }[keyof Puente];

// As records, so that a name missing here or left over is a type error.
const OPERACIONES: Record<NombreOperacion, true> = {
  'posConfig.appInfo': true,
  'posConfig.getDeviceSettings': true,
  'posConfig.setDeviceSettings': true,
  'posConfig.restartApp': true,
  'posConfig.resetReiniciar': true,
  'posConfig.resetTerminal': true,
  'posConfig.elegirPrincipal': true,
  'posConfig.buscarPrincipal': true,
  'posConfig.buscarPrincipales': true,
  'posConfig.comprobarCodigoTerminal': true,
  'posConfig.altaTerminal': true,
  'posConfig.resumenSalida': true,
  'posConfig.olvidarTerminal': true,
  'posConfig.elegirArchivoCopia': true,
  'posConfig.reenfocarVentana': true,
  'posConfig.getAutoarranque': true,
  'posConfig.setAutoarranque': true,
  'posConfig.getPantallaCliente': true,
  'posConfig.setPantallaCliente': true,
  'posConfig.revisarPantallaCliente': true,
  'posImpresion.ejecutar': true,
  'posRelevo.estado': true,
  'posRelevo.tomar': true,
  'posActualizacion.estado': true,
  'posActualizacion.estadoManual': true,
  'posActualizacion.comprobar': true,
  'posActualizacion.instalar': true,
  'posVersiones.listar': true,
  'posVersiones.instalar': true,
  'posVersiones.desfijar': true,
  'posVersiones.estado': true,
};
const CANALES: Record<NombreCanal, true> = {
  'posRelevo.alCambiar': true,
  'posActualizacion.alCambiar': true,
  'posActualizacion.alCambiarManual': true,
  'posVersiones.alCambiar': true,
};

interface DatosDelGuion {
  /** Name of the function through which the page reaches the main process. */
  enlace: string;
  /** Only the program's own pages get the bridge. */
  origen: string;
  /** Values of `posConfig` that the page has at once. */
  valores: Record<string, unknown>;
  /** These two default to the whole bridge. */
  operaciones?: string[];
  canales?: string[];
}

export function textoDelGuion(datos: DatosDelGuion): string {
  const todo = { operaciones: Object.keys(OPERACIONES), canales: Object.keys(CANALES), ...datos };
  return `(${guion})(globalThis, ${JSON.stringify(todo)});`;
}

interface Evento {
  key: string;
  ctrlKey: boolean;
  altKey: boolean;
  defaultPrevented: boolean;
  target: {
    closest?(selector: string): { href: string; hasAttribute(nombre: string): boolean } | null;
  } | null;
  preventDefault(): void;
}

interface Pagina {
  location: { origin: string; href: string };
  top: unknown;
  open(url?: string, destino?: string, rasgos?: string): unknown;
  addEventListener(tipo: string, f: (evento: Evento) => void, captura?: boolean): void;
}

/** What the main process calls in the page. */
export type Recepcion =
  | { tipo: 'respuesta'; id: number; ok: boolean; valor: unknown }
  | { tipo: 'estado'; canal: string; valor: unknown };

function guion(w: Pagina, datos: Required<DatosDelGuion>): void {
  const global = w as unknown as Record<string, unknown>;
  const enviar = global[datos.enlace] as (texto: string) => void;
  // Frames of other origins share this script: the way out is taken from them too.
  delete global[datos.enlace];
  if (w !== w.top || w.location.origin !== datos.origen) return;

  let ultima = 0;
  const esperas = new Map<number, { resolver(valor: unknown): void; rechazar(error: Error): void }>();
  const oyentes = new Map<string, Set<{ f: (estado: unknown) => void }>>();
  const llamar = (operacion: string, argumentos: unknown[]) =>
    new Promise((resolver, rechazar) => {
      ultima += 1;
      esperas.set(ultima, { resolver, rechazar });
      enviar(JSON.stringify({ id: ultima, operacion, argumentos }));
    });
  const suscribir = (canal: string, f: (estado: unknown) => void) => {
    const oyente = { f };
    const lista = oyentes.get(canal) ?? new Set();
    oyentes.set(canal, lista.add(oyente));
    return () => {
      lista.delete(oyente);
    };
  };
  const recibir = (mensaje: Recepcion) => {
    if (mensaje.tipo === 'estado') {
      for (const { f } of [...(oyentes.get(mensaje.canal) ?? [])]) f(mensaje.valor);
      return;
    }
    const espera = esperas.get(mensaje.id);
    esperas.delete(mensaje.id);
    if (mensaje.ok) espera?.resolver(mensaje.valor);
    else espera?.rechazar(new Error(String(mensaje.valor)));
  };
  Object.defineProperty(w, datos.enlace, { value: recibir });

  const puente: Record<string, Record<string, unknown>> = { posConfig: { ...datos.valores } };
  const poner = (nombre: string, f: unknown) => {
    const [objeto = '', miembro = ''] = nombre.split('.');
    puente[objeto] = { ...puente[objeto], [miembro]: f };
  };
  for (const nombre of datos.operaciones)
    poner(nombre, (...argumentos: unknown[]) => llamar(nombre, argumentos));
  for (const canal of datos.canales) poner(canal, (f: (estado: unknown) => void) => suscribir(canal, f));
  for (const [nombre, objeto] of Object.entries(puente))
    Object.defineProperty(w, nombre, { value: Object.freeze(objeto), enumerable: true });
  enviar(JSON.stringify({ operacion: 'lista' }));

  // The browser's own keys would open tabs, close the till or leave it. Alt+F4 stays: it is how staff close it.
  const delNavegador = ({ key, ctrlKey, altKey }: Evento) =>
    (/^F\d+$/.test(key) && !altKey) ||
    (ctrlKey && !altKey && (key === 'Tab' || (/^[a-z]$/i.test(key) && !/[acvxyz]/i.test(key)))) ||
    (altKey && /^Arrow(Left|Right)$/.test(key));
  w.addEventListener('keydown', (evento) => delNavegador(evento) && evento.preventDefault(), true);
  w.addEventListener('contextmenu', (evento) => evento.preventDefault());

  // Documents of the program open in a framed window; anything else in the system's own program.
  const abrir = w.open.bind(w);
  const propios = [datos.origen, new URL(String(datos.valores.apiBaseUrl ?? datos.origen)).origin];
  w.open = (url = '', destino = '_blank', rasgos = '') => {
    const direccion = new URL(url || 'about:blank', w.location.href);
    if (!/^(about|blob|data):$/.test(direccion.protocol) && !propios.includes(direccion.origin)) {
      void llamar('abrirFuera', [direccion.href]);
      return null;
    }
    return abrir(url, destino, `popup,width=900,height=650${rasgos && `,${rasgos}`}`);
  };
  w.addEventListener('click', (evento) => {
    const enlace = evento.target?.closest?.('a[target="_blank"][href]');
    if (!enlace || evento.defaultPrevented || enlace.hasAttribute('download')) return;
    evento.preventDefault();
    w.open(enlace.href, '_blank', 'noopener');
  });
}
