// Whole programs on the fake shell, and the cable between two of them. Nothing here leaves this machine's loopback.
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { AjustesLocales } from '../../desktop/ajustes.ts';
import { type CascaronFalso, crearCascaronFalso } from '../../desktop/cascaron/cascaronFalso.ts';
import { ORIGEN_PANTALLAS } from '../../desktop/cascaron/pantallas.ts';
import type { Cascaron } from '../../desktop/cascaron/tipos.ts';
import { crearPrograma } from '../../desktop/programa.ts';
import { crearRelevoEscritorio } from '../../desktop/relevo/relevoEscritorio.ts';
import type { ServidorEnMarcha } from '../../server/index.ts';
import { buscarPrincipalesEnRed } from '../../server/services/red/busqueda.ts';
import type { CosturasDelEnlace } from '../../server/services/tunel/iniciarTunel.ts';
import { fijarMotivoCierre } from '../../server/services/tunel/motivoCierre.ts';
import type { Central } from '../terceros/central.ts';
import { enlaceDePrueba } from '../terceros/tunelFingido.ts';
import { puertoLibre } from './puertoLibre.ts';
import { crearRelojDePrueba } from './reloj.ts';

/** Where the played central server's handover endpoint is; its routes are `POST /api/reparto/relevo/…`. */
export const URL_DE_RELEVO = 'https://master.example/api/reparto/relevo';

interface OpcionesDePc {
  central: Central;
  /** It is a new installation, which asks for its role. */
  nuevo?: boolean;
  enlace?: CosturasDelEnlace;
  /** Changes to the shell of each start. */
  cascaron?(): Partial<Cascaron>;
}

export type Pc = Awaited<ReturnType<typeof encenderPc>>;

/** It is switched off when the test ends. Its local network is 127.0.0.x, on which no announcement is heard. */
export async function encenderPc({ central, nuevo = false, enlace, cascaron: cambios }: OpcionesDePc) {
  const disco = crearCascaronFalso();
  const { carpetaDatos, cifrado } = disco;
  const fichero = join(carpetaDatos, 'device-settings.json');
  writeFileSync(fichero, JSON.stringify({ puerto: await puertoLibre() }));
  const fetchFn: typeof fetch = (url, opciones) => {
    const destino = String(url).replace('https://master.example', `http://127.0.0.1:${central.puerto}`);
    return /^http:\/\/(127\.|\[::1\])/.test(destino)
      ? fetch(destino, opciones)
      : Promise.reject(new Error('sin red'));
  };
  const red = {
    fetchFn,
    redes: ['127.0.0.1'],
    mdns: { buscarPrincipales: async () => ({ principales: [], ignorados: 0 }) },
  };

  const pc = {
    carpetaDatos,
    fichero,
    cascaron: disco as CascaronFalso,
    servidor: null as ServidorEnMarcha | null,
    /** It moves the watcher and the take-over. */
    reloj: crearRelojDePrueba(),
    ajustes: (): AjustesLocales => JSON.parse(readFileSync(fichero, 'utf8')),
    /** The program ends where it stands, without a word to anybody. */
    apagar: () => {},
    async encender(): Promise<void> {
      pc.apagar();
      const cascaron = crearCascaronFalso({ carpetaDatos, cifrado, ...cambios?.() });
      const programa = crearPrograma(cascaron, {
        ...{ pantallas: '', urlPantallas: `${ORIGEN_PANTALLAS}/`, pedirAsistente: nuevo },
        servidor: {
          sinClavesSsh: true,
          copias: {
            rutaPlantilla: join(carpetaDatos, 'ticket-plantilla.txt'),
            directorioTemporal: carpetaDatos,
          },
          enlace: { ...enlaceDePrueba, fetchFn, ...enlace },
        },
        partes: {
          // The usual port may be that of a real program on this machine.
          buscarPrincipalesEnRed: (busqueda) =>
            buscarPrincipalesEnRed({ ...busqueda, ...red, redes: [], conocidas: [] }),
          crearRelevoEscritorio(contexto) {
            const relevo = crearRelevoEscritorio(contexto, { ...red, reloj: pc.reloj });
            const alIniciado = (servidor: ServidorEnMarcha | null) => {
              pc.servidor = servidor;
              relevo.alIniciado(servidor);
            };
            return { ...relevo, alIniciado };
          },
        },
      });
      pc.cascaron = cascaron;
      pc.apagar = () => {
        programa.terminar();
        cascaron.borrar();
        fijarMotivoCierre('cierre_ordenado');
      };
      await programa.arrancar();
    },
  };
  onTestFinished(() => {
    pc.apagar();
    disco.borrar();
  });
  await pc.encender();
  return pc;
}

/**
 * A principal takes whatever comes from 127.0.0.1 for its own, so a terminal reaches it through this relay, which
 * connects onward from 127.0.0.3. Plugged in at another address, it moves the principal.
 */
export async function tenderCable(hasta: string) {
  const enchufes = new Set<Socket>();
  const relevador = createServer((entrada) => {
    const salida = connect({
      port: Number(new URL(hasta).port),
      host: '127.0.0.1',
      localAddress: '127.0.0.3',
    });
    for (const [uno, otro] of [
      [entrada, salida],
      [salida, entrada],
    ] as const) {
      enchufes.add(uno);
      uno
        .on('error', () => {})
        .on('close', () => otro.destroy())
        .pipe(otro);
    }
  });
  const cable = {
    ip: '127.0.0.2',
    puerto: await puertoLibre(),
    async enchufar(ip = '127.0.0.2'): Promise<void> {
      await once(relevador.listen(cable.puerto, ip), 'listening');
      cable.ip = (relevador.address() as AddressInfo).address;
    },
    quitar(): void {
      relevador.close();
      for (const enchufe of enchufes) enchufe.destroy();
      enchufes.clear();
    },
  };
  onTestFinished(cable.quitar);
  await cable.enchufar();
  return cable;
}
