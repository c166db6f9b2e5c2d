// Finds principals on the local network: by their announcement and, where that does not get through, by asking
// every address.
import { PUERTO_POR_DEFECTO } from '../../../comun/direccionDeRed.ts';
import type { BusquedaPrincipales, DireccionEnRed, PrincipalEnRed } from '../../../comun/tipos/puente.ts';
import { textoDe } from '../../utils/json.ts';
import { type EquipoPropio, ipsLan } from '../../utils/network.ts';
import { crearMdns, type Mdns } from './mdns.ts';
import { direccionesDe, pedirInfo } from './peticiones.ts';

export interface Busqueda {
  propio: EquipoPropio;
  /** These addresses are asked first. */
  conocidas: string[];
  mdns?: Pick<Mdns, 'buscarPrincipales'>;
  /** An address of each network to go through; by default, this PC's private ones. */
  redes?: string[];
  fetchFn?: typeof fetch;
}

const ESCUCHA_MS = 3500;
const MAX_REDES = 3;
const A_LA_VEZ = 64;
const TOPE_AL_EXPLORAR_MS = 900;
const TOPE_AL_CONFIRMAR_MS = 2000;

export async function buscarPrincipalesEnRed(busqueda: Busqueda): Promise<BusquedaPrincipales> {
  const oidos = await escuchar(busqueda);
  if (oidos.principales.length) return oidos;
  const { principales, ignorados } = await explorarRed(busqueda, PUERTO_POR_DEFECTO);
  // Both ways may have seen the same devices.
  return { principales, ignorados: Math.max(ignorados, oidos.ignorados) };
}

/** Where the principal of these premises has moved to; null when it has not, or is not found. */
export async function reencontrarPrincipal(
  busqueda: Busqueda & {
    slaveId: string;
    actual: DireccionEnRed;
    /** Anybody can say that he is the principal of these premises: only this one can prove it. */
    esElSuyo(donde: DireccionEnRed): Promise<boolean>;
  },
): Promise<DireccionEnRed | null> {
  const { slaveId, actual, esElSuyo, fetchFn = fetch } = busqueda;
  if (!slaveId) return null;
  /** All at once: a stranger who announces himself many times holds up nobody. */
  const elSuyo = async (candidatos: DireccionEnRed[]): Promise<DireccionEnRed | undefined> => {
    const pruebas = await Promise.all(
      candidatos.map(async (donde) => {
        const { json } = await pedirInfo(fetchFn, donde, TOPE_AL_CONFIRMAR_MS);
        return json?.alta === true && json.id === slaveId && esElSuyo(donde);
      }),
    );
    return candidatos.find((_, n) => pruebas[n]);
  };
  const actuales = await direccionesDe(actual);
  if (await elSuyo(actuales)) return null;
  const mudados = ({ principales }: BusquedaPrincipales): DireccionEnRed[] =>
    principales
      .filter(({ id }) => id === slaveId)
      .map(({ ip, puerto }) => ({ ip, puerto }))
      .filter(({ ip, puerto }) => !actuales.some((una) => una.ip === ip && una.puerto === puerto));
  return (
    (await elSuyo(mudados(await escuchar(busqueda)))) ??
    (await elSuyo(mudados(await explorarRed(busqueda, actual.puerto)))) ??
    null
  );
}

const escuchar = ({ propio, mdns = crearMdns() }: Busqueda): Promise<BusquedaPrincipales> =>
  mdns.buscarPrincipales({ propio, timeoutMs: ESCUCHA_MS });

async function explorarRed(busqueda: Busqueda, puerto: number): Promise<BusquedaPrincipales> {
  const { propio, conocidas, redes = ipsLan(), fetchFn = fetch } = busqueda;
  const prefijos = [...new Set(redes.map((ip) => ip.replace(/\d+$/, '')))].slice(0, MAX_REDES);
  const vecinas = prefijos.flatMap((prefijo) => Array.from({ length: 254 }, (_, n) => prefijo + (n + 1)));
  const pendientes = new Set([...conocidas, ...vecinas]).difference(new Set(propio.ips)).values();
  const principales: PrincipalEnRed[] = [];
  let ignorados = 0;

  async function preguntar(): Promise<void> {
    for (const ip of pendientes) {
      const { json } = await pedirInfo(fetchFn, { ip, puerto }, TOPE_AL_EXPLORAR_MS);
      const eq = textoDe(json?.eq);
      if (json?.principal !== true || (eq && eq === propio.eq)) continue;
      const datos = {
        nombre: textoDe(json.local) || ip,
        id: textoDe(json.id),
        version: textoDe(json.version),
      };
      if (json.alta === true) principales.push({ ...datos, ip, puerto, eq });
      else ignorados++;
    }
  }
  await Promise.all(Array.from({ length: A_LA_VEZ }, preguntar));
  principales.sort((a, b) => a.ip.localeCompare(b.ip, 'en', { numeric: true }));
  return { principales, ignorados };
}
