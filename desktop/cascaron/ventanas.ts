// The program's windows in the PC's browser: one browser process, one session for each page.
import { setTimeout as esperar } from 'node:timers/promises';
import { elegirEnPagina } from '../puente/elegirArchivo.ts';
import { crearEnlace, type PaginaEnlazada } from './enlace.ts';
import { buscarNavegador, lanzarNavegador, type Navegador, type OpcionesDeNavegador } from './navegador.ts';
import { type Filtro, GUION_DE_SOCKETS, responderPeticion, vigilarPeticiones } from './pantallas.ts';
import type { CausaDeCierre, Monitor, OpcionesDeDialogo, OpcionesDeVentana, Ventana } from './tipos.ts';

export interface OpcionesDeVentanas extends OpcionesDeNavegador {
  /** Folder of the built screens. */
  pantallas: string;
  /** The system's own file dialog, better than the browser's where there is one. */
  elegirArchivo?: (opciones: OpcionesDeDialogo) => Promise<string | null>;
}

interface Pagina extends PaginaEnlazada {
  objetivo: string;
  oyentes: Set<(causa: CausaDeCierre) => void>;
  cerrando: boolean;
}

/** The last browser may still be closing, and keeps the profile until it has ended. */
const PLAZO_ARRANQUE_MS = 10_000;
/** A browser that nobody lets us drive starts, and never says a word. A slow PC takes its time over the first one. */
const TOPE_MUDO_MS = 60_000;
const TOPE_CIERRE_MS = 2000;

export function crearVentanas(opciones: OpcionesDeVentanas) {
  const paginas = new Map<string, Pagina>();
  const enlace = crearEnlace(() => paginas.values());
  let navegador: Navegador | undefined;
  let filtro: Filtro | undefined;
  /** The window being opened: the next page that no other page opened is its own. */
  let pedida: { opciones: OpcionesDeVentana; lista(pagina: Pagina): void } | undefined;
  let turno: Promise<unknown> = Promise.resolve();

  /** One at a time, so that each new page is told apart. */
  function abrir(opcionesDeVentana: OpcionesDeVentana): Promise<Ventana> {
    const abierta = turno.then(async () => {
      const { ventana } = navegador
        ? await otraPagina(navegador, opcionesDeVentana)
        : await primeraPagina(opcionesDeVentana);
      const { url, conFoco, remota } = opcionesDeVentana;
      // A new window takes the focus even when told not to: the till gets it back, and does not wait for the load.
      const [primera] = paginas.values();
      if (!conFoco) await primera?.ventana.enfocar();
      await (remota ? cargarOCerrar : cargarConPaciencia)(ventana, url);
      if (paginas.size === 1) await ocuparPantalla(ventana);
      await (conFoco ? ventana : primera?.ventana)?.enfocar();
      return ventana;
    });
    turno = abierta.catch(() => {});
    return abierta;
  }

  async function primeraPagina(opcionesDeVentana: OpcionesDeVentana): Promise<Pagina> {
    const ruta = buscarNavegador();
    if (!ruta) throw new Error('no hay ningún navegador instalado (Edge, Chrome o Chromium)');
    if (process.platform === 'linux' && !opciones.sinPantalla && !hayPantalla())
      throw new Error('este equipo no tiene pantalla');
    const limite = Date.now() + PLAZO_ARRANQUE_MS;
    while (Date.now() < limite) {
      const pagina = await arrancar(ruta, opcionesDeVentana);
      if (pagina) return pagina;
      await esperar(300);
    }
    throw new Error('el navegador no arranca');
  }

  /** Null when the browser ended before showing a page. */
  function arrancar(ruta: string, opcionesDeVentana: OpcionesDeVentana): Promise<Pagina | null> {
    const nuevo = lanzarNavegador(ruta, opciones);
    navegador = nuevo;
    const { protocolo, proceso } = nuevo;
    protocolo.al('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      prepararPagina(nuevo, sessionId, targetInfo).catch(() => {});
    });
    protocolo.al('Target.detachedFromTarget', ({ sessionId }) => alSoltar(sessionId));
    protocolo.al('Inspector.targetCrashed', (_, sesion) => {
      const pagina = paginas.get(sesion);
      const recarga = pagina?.opciones.remota
        ? cargarOCerrar(pagina.ventana, pagina.opciones.url)
        : protocolo.sesion(sesion).enviar('Page.reload');
      recarga.catch(() => {});
    });
    protocolo.al('Runtime.executionContextCreated', ({ context }, sesion) => {
      paginas.get(sesion)?.origenes.set(context.id, context.origin);
    });
    protocolo.al('Runtime.executionContextsCleared', (_, sesion) => paginas.get(sesion)?.origenes.clear());
    protocolo.al('Runtime.bindingCalled', ({ payload, executionContextId }, sesion) => {
      const pagina = paginas.get(sesion);
      if (pagina) void enlace.recibir(pagina, payload, executionContextId);
    });
    protocolo.al('Fetch.requestPaused', ({ requestId, request }, sesion) => {
      const peticion = { requestId, url: request.url };
      responderPeticion(protocolo.sesion(sesion), peticion, opciones.pantallas, filtro).catch(() => {});
    });
    protocolo.al('Page.frameResized', (_, sesion) => {
      mantenerEntera(sesion).catch(() => {});
    });
    // Nobody goes back from the screens: neither to the empty first page nor to an earlier load.
    protocolo.al('Page.loadEventFired', (_, sesion) => {
      protocolo
        .sesion(sesion)
        .enviar('Page.resetNavigationHistory')
        .catch(() => {});
    });
    return new Promise((resolver) => {
      const mudo = setTimeout(() => proceso.kill('SIGKILL'), TOPE_MUDO_MS);
      pedida = {
        opciones: opcionesDeVentana,
        lista(pagina) {
          clearTimeout(mudo);
          resolver(pagina);
        },
      };
      const acabar = () => {
        clearTimeout(mudo);
        alAcabar(nuevo);
        resolver(null);
      };
      proceso.once('exit', acabar);
      proceso.once('error', acabar);
      const seguir = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
      protocolo.enviar('Target.setAutoAttach', seguir).catch(() => {});
    });
  }

  function otraPagina({ protocolo }: Navegador, opcionesDeVentana: OpcionesDeVentana): Promise<Pagina> {
    const { monitor, conFoco } = opcionesDeVentana;
    return new Promise((resolver, rechazar) => {
      pedida = { opciones: opcionesDeVentana, lista: resolver };
      const ventana = { url: 'about:blank', newWindow: true, background: true, focus: conFoco };
      protocolo
        .enviar('Target.createTarget', { ...ventana, ...(monitor && entera(monitor)) })
        .catch(rechazar);
    });
  }

  async function prepararPagina(
    { protocolo }: Navegador,
    idSesion: string,
    { type, targetId, openerId }: { type: string; targetId: string; openerId?: string },
  ): Promise<void> {
    const sesion = protocolo.sesion(idSesion);
    const abridora = [...paginas.values()].find(({ objetivo }) => objetivo === openerId);
    const propias = abridora?.opciones ?? pedida?.opciones;
    if (type !== 'page' || !propias) return void (await sesion.enviar('Runtime.runIfWaitingForDebugger'));
    const oyentes: Pagina['oyentes'] = new Set();
    const pagina: Pagina = {
      sesion,
      opciones: propias,
      objetivo: targetId,
      oyentes,
      origenes: new Map(),
      cerrando: false,
      ventana: crearVentana(() => pagina),
    };
    paginas.set(idSesion, pagina);
    // Sent at once and in this order: the page's own scripts run only after the last.
    await Promise.all([
      sesion.enviar('Page.enable'),
      sesion.enviar('Inspector.enable'),
      sesion.enviar('Runtime.enable'),
      sesion.enviar('Runtime.addBinding', { name: enlace.nombre }),
      enlace.ponerGuion(pagina),
      sesion.enviar('Page.addScriptToEvaluateOnNewDocument', { source: GUION_DE_SOCKETS }),
      vigilarPeticiones(sesion, filtro),
      sesion.enviar('Runtime.runIfWaitingForDebugger'),
    ]);
    if (abridora) return;
    pedida?.lista(pagina);
    pedida = undefined;
  }

  function crearVentana(pagina: () => Pagina): Ventana {
    return {
      async cargar(url) {
        const { errorText } = await pagina().sesion.enviar('Page.navigate', { url });
        if (errorText) throw new Error(`No se ha podido cargar la pantalla (${errorText}).`);
      },
      async enfocar() {
        await pagina().sesion.enviar('Page.bringToFront');
      },
      async ponerEn(monitor) {
        const { windowState, ...lugar } = entera(monitor);
        const { windowId } = await pagina().sesion.enviar('Browser.getWindowForTarget');
        // A window moves only while it is an ordinary one.
        for (const bounds of [{ windowState: 'normal' as const }, lugar, { windowState }])
          await pagina().sesion.enviar('Browser.setWindowBounds', { windowId, bounds });
      },
      async elegirArchivo(dialogo) {
        if (opciones.elegirArchivo) return opciones.elegirArchivo(dialogo);
        const { result } = await pagina().sesion.enviar('Runtime.evaluate', {
          expression: `(${elegirEnPagina})(document, ${JSON.stringify(dialogo.extensiones)})`,
          awaitPromise: true,
          userGesture: true,
        });
        const { objectId } = result;
        return objectId ? (await pagina().sesion.enviar('DOM.getFileInfo', { objectId })).path : null;
      },
      async cerrar() {
        pagina().cerrando = true;
        await navegador?.protocolo.enviar('Target.closeTarget', { targetId: pagina().objetivo });
      },
      alCerrar(f) {
        pagina().oyentes.add(f);
        return () => void pagina().oyentes.delete(f);
      },
    };
  }

  /** On Linux the whole screen is the window manager's to give: without one, the window takes it by itself. */
  async function ocuparPantalla(ventana: Ventana): Promise<void> {
    if (!opciones.kiosco || opciones.sinPantalla || process.platform !== 'linux') return;
    const [primera] = paginas.values();
    const [monitor] = await monitores();
    const ancho = (await primera?.sesion.enviar('Browser.getWindowForTarget'))?.bounds.width ?? 0;
    if (monitor && ancho < monitor.ancho) await ventana.ponerEn(monitor);
  }

  /** Where there is no kiosk mode, holding Esc leaves the whole screen: it comes back at once. */
  async function mantenerEntera(idSesion: string): Promise<void> {
    const [primera] = paginas.values();
    if (!opciones.kiosco || opciones.sinPantalla || !primera || paginas.get(idSesion) !== primera) return;
    const { windowId, bounds } = await primera.sesion.enviar('Browser.getWindowForTarget');
    if (bounds.windowState === 'normal' || bounds.windowState === 'maximized')
      await primera.sesion.enviar('Browser.setWindowBounds', {
        windowId,
        bounds: { windowState: 'fullscreen' },
      });
  }

  async function monitores(): Promise<Monitor[]> {
    const [primera] = paginas.values();
    // An experimental call of the browser: without it there is just no second window.
    const hallados = await primera?.sesion.enviar('Emulation.getScreenInfos').catch(() => undefined);
    return (hallados?.screenInfos ?? []).map(({ id, left, top, width, height, isPrimary }) => ({
      id,
      x: left,
      y: top,
      ancho: width,
      alto: height,
      principal: isPrimary,
    }));
  }

  function alSoltar(idSesion: string, causa?: CausaDeCierre): void {
    const pagina = paginas.get(idSesion);
    paginas.delete(idSesion);
    for (const f of pagina?.oyentes ?? []) f(causa ?? (pagina?.cerrando ? 'programa' : 'persona'));
  }

  function alAcabar(acabado: Navegador): void {
    if (navegador !== acabado) return;
    navegador = undefined;
    for (const sesion of [...paginas.keys()]) alSoltar(sesion, 'caida');
  }

  return {
    abrir,
    atender: enlace.atender,
    fijarSincrono: enlace.fijarSincrono,
    difundir: enlace.difundir,
    filtrarPeticiones(cancelar: Filtro) {
      filtro = cancelar;
      for (const { sesion } of paginas.values()) vigilarPeticiones(sesion, filtro).catch(() => {});
    },
    monitores,
    /** Closes every window without a word; resolves when the browser has left its profile free, or soon anyway. */
    async cerrar(): Promise<void> {
      if (!navegador) return;
      const { proceso, protocolo } = navegador;
      paginas.clear();
      const fin = new Promise((resolver) => proceso.once('exit', resolver));
      protocolo.enviar('Browser.close').catch(() => {});
      await Promise.race([fin, esperar(TOPE_CIERRE_MS, undefined, { ref: false })]);
    },
  };
}

/** A server that starts at the same time may not answer yet. */
async function cargarConPaciencia(ventana: Ventana, url: string): Promise<void> {
  for (let intentos = 20; ; intentos--) {
    try {
      return await ventana.cargar(url);
    } catch (error) {
      if (!intentos) throw error;
      await esperar(500);
    }
  }
}

async function cargarOCerrar(ventana: Ventana, url: string): Promise<void> {
  try {
    await ventana.cargar(url);
  } catch (error) {
    await ventana.cerrar();
    throw error;
  }
}

const entera = ({ x, y, ancho, alto }: Monitor) =>
  ({ left: x, top: y, width: ancho, height: alto, windowState: 'fullscreen' }) as const;

const hayPantalla = (): boolean => Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
