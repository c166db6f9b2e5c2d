// Hands each field of a heartbeat's answer to its owner. The central server repeats every item of its lists
// until a later heartbeat acknowledges it, so whatever fails here simply comes again.
import { esRegistro, type Registro } from '../../../utils/json.ts';
import { enElActo } from '../../../utils/segundoPlano.ts';
import { intentarConLog, type Log } from '../logger.ts';
import type { Acks, BuscarServicio } from '../serviciosDelEnlace.ts';
import type { CartasAnunciadas } from './cuerpoHeartbeat.ts';

/**
 * Each name is both a field of the answer and, with `_ack` added, the field of the next heartbeat
 * that acknowledges it: `pagos_confirmados` is owed under `pagos_confirmados_ack`.
 */
const LISTAS = [
  'terminales_revocados',
  'pagos_confirmados',
  'cobros_efectivo',
  'cobros_datafono',
  'solicitudes_factura',
  'supervisor_pines',
] as const;
/**
 * The limit is per list. With 130 ids owed, the first 100 go out, and the other 30 follow once
 * `confirmar` has removed those.
 */
const MAX_ACKS = 100;

type Lista = (typeof LISTAS)[number];

export interface DestinosDeLaRespuesta {
  log: Log;
  servicio: BuscarServicio;
  alTerminalesRevocados(ids: string[]): unknown;
}

export function crearRespuestaHeartbeat({ log, servicio, alTerminalesRevocados }: DestinosDeLaRespuesta) {
  // A set keeps an id that comes twice only once, but holds 77 and "77" apart. It also keeps the
  // order of arrival, so the oldest ids leave first.
  const acks = new Map(LISTAS.map((lista) => [`${lista}_ack`, new Set<unknown>()]));
  let anunciadas: CartasAnunciadas = { local: null, otras: null };

  // An absent service gives undefined, which notes nothing, so its list stays unacknowledged.
  function anotar(lista: Lista, ids: Acks | undefined): void {
    for (const id of Array.isArray(ids) ? ids : []) if (esId(id)) acks.get(`${lista}_ack`)?.add(id);
  }

  async function procesar(respuesta: Registro): Promise<void> {
    const terminales = registroONada(respuesta.terminales);
    const deLista = (lista: Lista, entregar: (items: unknown[]) => Promise<Acks | undefined>) =>
      paso(lista, async () => {
        const items = respuesta[lista];
        // The ids are noted only after the delivery has resolved. If it throws, nothing is owed
        // for this list and the items are sent again.
        if (Array.isArray(items) && items.length) anotar(lista, await entregar(items));
      });

    await paso('terminales', async () => {
      const revocados = Array.isArray(terminales?.revocados) ? terminales.revocados : [];
      const ids = revocados.filter((id) => typeof id === 'string');
      if (ids.length) await alTerminalesRevocados(ids);
      // This must stay after the await: noted earlier, a revocation that failed would be
      // acknowledged and lost.
      anotar('terminales_revocados', ids);
    });
    await paso('relevo', () => servicio('permisosDeRelevo')?.guardarDelHeartbeat(terminales?.relevo ?? null));
    await deLista('pagos_confirmados', async (l) => (await servicio('pagos')?.registrarPagos(l))?.acks);
    await deLista(
      'cobros_efectivo',
      async (l) => (await servicio('cobrosEfectivo')?.registrarLista(l))?.acks,
    );
    await deLista(
      'cobros_datafono',
      async (l) => (await servicio('cobrosDatafono')?.registrarLista(l))?.acks,
    );
    await deLista('solicitudes_factura', async (l) => servicio('facturasOficina')?.alRecibirDelHeartbeat(l));
    await deLista('supervisor_pines', async (l) => servicio('supervisorPines')?.recibir(l));
    await paso('reparto', () =>
      servicio('repartoMaster')?.recibirBloqueados(registroONada(respuesta.reparto)),
    );
    // The test is for the key and not its value, so a null `voz` is handed over while a missing
    // one is not.
    if ('voz' in respuesta) await paso('voz', () => servicio('voz')?.guardarVoz(respuesta.voz));
    anunciarCartas(registroONada(respuesta.carta), registroONada(respuesta.cartas));
  }

  const paso = (nombre: string, trabajo: () => unknown) =>
    intentarConLog(log, `${nombre} del heartbeat`, trabajo);

  function anunciarCartas(carta: Registro | null, cartas: Registro | null): void {
    // This runs before the early return below, so an answer without menus clears what the previous
    // one announced. `cartas.local` wins over the older-style single `carta` when both come.
    anunciadas = {
      local: registroONada(cartas?.local) ?? carta,
      otras: cartas && {
        kiosko: registroONada(cartas.kiosko),
        web: registroONada(cartas.web),
        domicilio: registroONada(cartas.domicilio),
      },
    };
    if (!carta && !cartas) return;
    const revisar = () => servicio('cartaMaster')?.revisarCartas({ carta, cartas });
    enElActo('tunel', () => intentarConLog(log, 'cartas del master', revisar));
  }

  return {
    procesar,
    // A function, because each answer replaces the object and a value copied here would go stale.
    anunciadas: () => anunciadas,
    /** The acknowledgements for the next heartbeat. They stay owed until `confirmar`. */
    acksDebidos: (): Record<string, unknown[]> =>
      Object.fromEntries(
        [...acks].filter(([, ids]) => ids.size).map(([campo, ids]) => [campo, [...ids].slice(0, MAX_ACKS)]),
      ),
    /** A heartbeat that carried these has succeeded. */
    confirmar(llevados: Record<string, unknown[]>): void {
      // Only the ids that were carried are removed; those noted while the heartbeat was under way
      // stay owed.
      for (const [campo, ids] of Object.entries(llevados)) for (const id of ids) acks.get(campo)?.delete(id);
    },
  };
}

const registroONada = (valor: unknown): Registro | null => (esRegistro(valor) ? valor : null);

/**
 * An empty string, one of 41 characters, 1.5 and null all fail, and are never acknowledged.
 */
const esId = (id: unknown): boolean =>
  typeof id === 'string' ? id.length >= 1 && id.length <= 40 : Number.isInteger(id);
