// The shell layer of this PC: browser windows and the operating system's services.
import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as esperar } from 'node:timers/promises';
import paquete from '../../package.json' with { type: 'json' };
import { esProgramaInstalado } from '../../server/utils/instalacion.ts';
import { crearAutoarranque } from './autoarranque.ts';
import { crearCifradoDeFichero } from './cifrado.ts';
import { lanzarInstalador } from './instalador.ts';
import { ocuparSitio } from './instancia.ts';
import type { Baja, Cascaron } from './tipos.ts';
import { crearVentanas, type OpcionesDeVentanas } from './ventanas.ts';

const esWindows = process.platform === 'win32';

export async function crearCascaron(
  opciones: Omit<OpcionesDeVentanas, 'perfil'> & { carpetaDatos?: string },
): Promise<Cascaron> {
  const windows = esWindows ? await import('./windows.ts') : undefined;
  const carpetaDatos = opciones.carpetaDatos ?? carpetaPorDefecto();
  const ventanas = crearVentanas({
    ...opciones,
    perfil: join(carpetaDatos, 'navegador'),
    ...(windows && { elegirArchivo: windows.elegirArchivoDeWindows }),
  });
  const activar = new Set<() => void>();
  const pedirSalir = new Set<(retener: () => void) => void>();
  const terminarSesion = new Set<() => void>();
  const empaquetada = esProgramaInstalado();
  let soltarSitio: (() => Promise<void>) | null = null;
  let saliendo = false;

  function acabar(codigo = 0): never {
    // `exit` would wait until somebody closed the dialog.
    if (windows?.hayDialogoAbierto()) process.kill(process.pid);
    process.exit(codigo);
  }

  const cascaron: Cascaron = {
    carpetaDatos,
    carpetaDocumentos:
      process.env.TAVOL_DOCUMENTOS || windows?.documentosDeWindows() || join(homedir(), 'Documents'),
    version: paquete.version,
    empaquetada,
    carpetaDescargas: join(dirname(process.execPath), 'descargas'),
    lanzarInstalador,
    cifrado: windows?.cifradoDeWindows ?? crearCifradoDeFichero(join(carpetaDatos, 'clave-de-equipo')),
    autoarranque: crearAutoarranque(empaquetada && esWindows),

    async serUnico() {
      soltarSitio = await ocuparSitio(carpetaDatos, () => avisar(activar));
      return soltarSitio !== null;
    },
    alActivar: (f) => suscribir(activar, f),

    async abrirVentana(ventana) {
      // Windows may end the browser before this program: another one would only be in its way, unless it desists.
      for (let segundos = 0; segundos < 60 && windows?.terminaLaSesion(); segundos++) await esperar(1000);
      return ventanas.abrir(ventana);
    },
    monitores: ventanas.monitores,
    filtrarPeticiones: ventanas.filtrarPeticiones,
    atender: ventanas.atender,
    fijarSincrono: ventanas.fijarSincrono,
    difundir: ventanas.difundir,
    async abrirFuera(urlORuta) {
      if (windows) windows.abrirConWindows(urlORuta);
      else
        spawn('xdg-open', [urlORuta], { detached: true, stdio: 'ignore' })
          .on('error', () => {})
          .unref();
    },
    cederPrimerPlano: () => windows?.cederPrimerPlano(),
    async avisar(mensaje) {
      console.error(mensaje);
      await windows?.mostrarMensaje(mensaje);
    },

    pedirSalir() {
      saliendo = true;
      let retenida = false;
      for (const f of pedirSalir) {
        f(() => {
          retenida = true;
        });
      }
      if (!retenida) cascaron.salir();
    },
    alPedirSalir: (f) => suscribir(pedirSalir, f),
    alTerminarSesion: (f) => suscribir(terminarSesion, f),
    // Windows ends the browser together with this process, whatever it still had to write.
    salir: (codigo = 0) => void ventanas.cerrar().finally(() => acabar(codigo)),
    async reiniciar() {
      await ventanas.cerrar();
      await soltarSitio?.();
      // It hides a console, which the installed program has not, and with it the first dialog of its own.
      const windowsHide = !empaquetada;
      const opcionesDeProceso = { detached: true, stdio: 'ignore', windowsHide } as const;
      // The installed program has no script: it finds its own path again in that place.
      const argumentos = empaquetada
        ? process.argv.slice(2)
        : [...process.execArgv, ...process.argv.slice(1)];
      spawn(process.execPath, argumentos, opcionesDeProceso).unref();
      acabar();
    },
  };

  ventanas.atender('abrirFuera', (_, url) => {
    // A page may open addresses, never files or programs of this PC.
    if (/^(https?|mailto|tel|whatsapp):/i.test(String(url))) return cascaron.abrirFuera(String(url));
  });
  windows?.oirAWindows({
    alTerminarSesion() {
      avisar(terminarSesion);
      // Whatever Windows still leaves is for the browser.
      setImmediate(cascaron.pedirSalir);
    },
    alPedirCierre() {
      // An installer keeps asking; a second request would cut the closing copy short.
      if (!saliendo) cascaron.pedirSalir();
    },
  });
  return cascaron;
}

function carpetaPorDefecto(): string {
  const elegida = process.env.TAVOL_DATOS;
  if (elegida) return elegida;
  if (esWindows) return join(process.env.LOCALAPPDATA ?? homedir(), 'Tavol');
  return join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'tavol');
}

function suscribir<F>(lista: Set<F>, f: F): Baja {
  lista.add(f);
  return () => void lista.delete(f);
}

function avisar(lista: Set<() => void>): void {
  for (const f of lista) f();
}
