// Announces this principal on the local network, and listens for the others. No failure of it ends the program.
import type { EventEmitter } from 'node:events';
import { isIPv4 } from 'node:net';
import type { Bonjour, Service } from 'bonjour-service';
import type { BusquedaPrincipales, PrincipalEnRed } from '../../../comun/tipos/puente.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { textoDe } from '../../utils/json.ts';
import { type EquipoPropio, interfacesIPv4, ipsLan } from '../../utils/network.ts';
import { pausa, type Reloj, relojDelSistema } from '../../utils/reloj.ts';
import { fueraDePeticion } from '../../utils/segundoPlano.ts';

export type DatosAnunciados = Omit<PrincipalEnRed, 'ip'>;

export interface Anunciador {
  /** It takes the place of the announcement before it. */
  publicar(datos: DatosAnunciados): Promise<void>;
  /** It is false once the announcement has failed, which is only known a moment after `publicar`. */
  enPie(): boolean;
  detener(): Promise<void>;
}

export interface Mdns extends Anunciador {
  buscarPrincipales(opciones: { propio: EquipoPropio; timeoutMs?: number }): Promise<BusquedaPrincipales>;
}

const TIPO = 'tavol';
const PREFIJO = 'Tavol ';
const TOPE_DE_DESPEDIDA_MS = 2000;
/** A question may get lost on a wifi, so each search asks several times. */
const PREGUNTAS = 3;

export function crearMdns(reloj: Reloj = relojDelSistema): Mdns {
  let publicado: { enchufes: Bonjour[]; servicio?: Service; averiado: boolean } | undefined;
  let nombreOcupado = false;

  async function publicar(datos: DatosAnunciados): Promise<void> {
    // The package stops a service whose name is taken, and tells nobody.
    nombreOcupado ||= publicado?.servicio?.activated === false;
    await detener();
    const nuevo: NonNullable<typeof publicado> = { enchufes: [], averiado: false };
    publicado = nuevo;
    nuevo.enchufes = await abrirEnchufes(() => {
      nuevo.averiado = true;
    });
    const { nombre, puerto, version, id, eq } = datos;
    const anuncio = {
      name: nombreAnunciado(nombre) + (nombreOcupado ? ` ${eq.slice(0, 4)}` : ''),
      type: TIPO,
      port: puerto,
      txt: { v: version, id, ...(eq && { eq }), alta: '1' },
      disableIPv6: true,
    };
    const [primero, ...otros] = nuevo.enchufes;
    // Only one socket asks whether the name is free: the others would find it taken by that one.
    nuevo.servicio = primero?.publish(anuncio).once('up', () => {
      for (const otro of otros) otro.publish({ ...anuncio, probe: false });
    });
  }

  async function detener(): Promise<void> {
    const enchufes = publicado?.enchufes ?? [];
    publicado = undefined;
    if (!enchufes.length) return;
    const despedidas = enchufes.map((enchufe) => new Promise((hecho) => enchufe.unpublishAll(hecho)));
    await Promise.race([Promise.allSettled(despedidas), pausa(reloj, TOPE_DE_DESPEDIDA_MS)]);
    for (const enchufe of enchufes) enchufe.destroy();
  }

  const buscarPrincipales: Mdns['buscarPrincipales'] = async ({ propio, timeoutMs = 3000 }) => {
    let enchufes: Bonjour[] = [];
    try {
      enchufes = await abrirEnchufes(() => {});
      const oidos = enchufes.map((enchufe) => enchufe.find({ type: TIPO }));
      for (let pregunta = 0; pregunta < PREGUNTAS && oidos.length; pregunta++) {
        if (pregunta) for (const oido of oidos) oido.update();
        await pausa(reloj, timeoutMs / PREGUNTAS);
      }
      return principalesAnunciados(
        oidos.flatMap((oido) => oido.services),
        propio,
      );
    } catch (error) {
      advertir(error);
      return { principales: [], ignorados: 0 };
    } finally {
      for (const enchufe of enchufes) enchufe.destroy();
    }
  };

  const enPie = () => !!publicado?.servicio?.activated && !publicado.averiado;
  return { publicar, enPie, detener, buscarPrincipales };
}

const advertir = (error: unknown): void => console.warn('[mdns]', mensajeDe(error));

/**
 * One socket for each network card, the real ones first: a single one may speak only through a virtual card.
 * `TAVOL_MDNS_PUERTO` keeps everything on this machine's loopback, at that UDP port.
 */
async function abrirEnchufes(alFallar: () => void): Promise<Bonjour[]> {
  const { Bonjour } = (await import('bonjour-service')).default;
  const port = Number(process.env.TAVOL_MDNS_PUERTO) || undefined;
  const tarjetas = port ? ['127.0.0.1'] : [...ipsLan(), ...interfacesIPv4().map((una) => una.direccion)];
  return [...new Set(tarjetas)].map((tarjeta) => {
    const opciones = { port, interface: tarjeta, bind: '0.0.0.0' };
    const enchufe = fueraDePeticion(() => new Bonjour(opciones, advertir));
    // The package leaves the errors of its socket, such as a port that is taken, without a listener.
    (enchufe as unknown as { server: { mdns: EventEmitter } }).server.mdns.on('error', (error) => {
      advertir(error);
      alFallar();
    });
    return enchufe;
  });
}

/** A name of more than 63 bytes is never found, and five are kept for what tells it from a namesake. */
function nombreAnunciado(nombre: string): string {
  const letras = [...PREFIJO, ...[...nombre].slice(0, 50)];
  while (Buffer.byteLength(letras.join('')) > 58) letras.pop();
  return letras.join('');
}

export type Anuncio = Pick<Service, 'name' | 'port' | 'txt' | 'addresses'> & {
  referer?: { address: string };
};

export function principalesAnunciados(anuncios: Anuncio[], propio: EquipoPropio): BusquedaPrincipales {
  const vistos = new Map<string, { principal: PrincipalEnRed; alta: boolean }>();
  for (const { name, port: puerto, txt, addresses = [], referer } of anuncios) {
    const validas = addresses.filter((una) => isIPv4(una) && !una.startsWith('169.254.'));
    // An announcement lists the addresses of virtual cards too; the one that it came from is known to work.
    const ip = validas.find((una) => una === referer?.address) ?? validas[0];
    const eq = textoDe(txt?.eq);
    const esPropio = (eq && eq === propio.eq) || addresses.some((una) => propio.ips.includes(una));
    if (!ip || !puerto || esPropio) continue;
    const antes = vistos.get(`${ip}:${puerto}`);
    const { nombre = ip, id = '', version = '', eq: eqAnterior = '' } = antes?.principal ?? {};
    const principal = {
      ...{ ip, puerto, nombre: name.replace(/^Tavol( |$)/, '').trim() || nombre },
      ...{ id: textoDe(txt?.id) || id, version: textoDe(txt?.v) || version, eq: eq || eqAnterior },
    };
    vistos.set(`${ip}:${puerto}`, { principal, alta: !!antes?.alta || txt?.alta === '1' });
  }
  const principales = [...vistos.values()].filter(({ alta }) => alta).map(({ principal }) => principal);
  return { principales, ignorados: vistos.size - principales.length };
}
