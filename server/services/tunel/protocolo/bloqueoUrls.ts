// The domains that the central server forbids the program's windows to open.
import { isIPv4 } from 'node:net';
import { leerJson } from '../../../utils/json.ts';
import { esIpPrivada } from '../../../utils/network.ts';
import type { Log } from '../logger.ts';

const ESQUEMAS = ['http:', 'https:', 'ws:', 'wss:'];
const RE_DOMINIO = /^([a-z0-9]([a-z0-9-]*[a-z0-9])?\.)+[a-z0-9]([a-z0-9-]*[a-z0-9])?$/;

interface Dependencias {
  /** The JSON text of the list; anything that is no list blocks nothing. */
  obtenerLista(): string | null;
  /** Hosts that are never blocked, whatever the list says. */
  obtenerExcepciones(): string[];
}

type BloqueoUrls = ReturnType<typeof crearBloqueoUrls>;

export function crearBloqueoUrls({ obtenerLista, obtenerExcepciones }: Dependencias) {
  let compilada = compilar(null);

  function lista() {
    const texto = obtenerLista();
    if (texto !== compilada.texto) compilada = compilar(texto);
    return compilada;
  }

  return {
    /** Every request of the window comes by here: those for this PC end before the base is read. */
    decidir(url: string): { bloquear: false } | { bloquear: true; dominio: string } {
      const destino = URL.parse(url);
      const host = destino?.hostname.replace(/\.$/, '') ?? '';
      if (!destino || !ESQUEMAS.includes(destino.protocol) || esPropio(host)) return { bloquear: false };
      const dominio = lista().dominios.find((uno) => host === uno || host.endsWith(`.${uno}`));
      if (!dominio || obtenerExcepciones().some((uno) => uno.toLowerCase() === host))
        return { bloquear: false };
      return { bloquear: true, dominio };
    },
    dominios: (): string[] => [...lista().dominios],
    ignoradas: (): unknown[] => [...lista().ignoradas],
  };
}

export function instalarBloqueoVentana(
  filtrarPeticiones: (cancelar: (url: string) => boolean) => void,
  bloqueo: Pick<BloqueoUrls, 'decidir'>,
  log: Pick<Log, 'info'>,
): void {
  const anotados = new Set<string>();
  filtrarPeticiones((url) => {
    try {
      const decision = bloqueo.decidir(url);
      // The whole address is never written: its query may hold a token.
      if (decision.bloquear && !anotados.has(decision.dominio)) {
        anotados.add(decision.dominio);
        log.info(`bloqueado el acceso a ${decision.dominio}`);
      }
      return decision.bloquear;
    } catch {
      return false;
    }
  });
}

function compilar(texto: string | null) {
  const leida = leerJson(texto);
  const entradas: unknown[] = Array.isArray(leida) ? leida : [];
  return {
    texto,
    dominios: [...new Set(entradas.flatMap((entrada) => normalizarEntrada(entrada) ?? []))],
    ignoradas: entradas.filter((entrada) => !normalizarEntrada(entrada)),
  };
}

/** The base domain of an entry, or null when it is of no use. */
function normalizarEntrada(entrada: unknown): string | null {
  if (typeof entrada !== 'string') return null;
  const nombre = entrada
    .trim()
    .toLowerCase()
    .replace(/^[a-z][a-z0-9+.-]*:\/\//, '')
    .replace(/^[^/]*@/, '')
    .replace(/[/?#].*$/s, '')
    .replace(/:\d+$/, '')
    .replace(/^\*\./, '');
  const host = URL.parse(`http://${nombre}`)?.hostname ?? '';
  return RE_DOMINIO.test(host) && !esPropio(host) ? host : null;
}

const esPropio = (host: string): boolean =>
  /^(localhost|\[::1\])$|\.(localhost|local)$/.test(host) ||
  (isIPv4(host) && (esIpPrivada(host) || /^(127|169\.254)\./.test(host)));
