// Client of the browser's DevTools protocol over two pipes: no port is open. Messages end in a zero byte.
import type { Readable, Writable } from 'node:stream';

/**
 * An object without fields. `Datos` compares with it to decide whether a command's data may be
 * left out.
 */
type Nada = Record<string, never>;

interface Limites {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

interface PantallaDelSistema {
  id: string;
  left: number;
  top: number;
  width: number;
  height: number;
  isPrimary: boolean;
}

/** The commands in use: what goes and what comes back. */
interface Ordenes {
  'Browser.close': [Nada, Nada];
  'Browser.getWindowForTarget': [Nada, { windowId: number; bounds: Limites }];
  'Browser.setWindowBounds': [{ windowId: number; bounds: Limites }, Nada];
  'DOM.getFileInfo': [{ objectId: string }, { path: string }];
  'Emulation.getScreenInfos': [Nada, { screenInfos: PantallaDelSistema[] }];
  'Fetch.continueRequest': [{ requestId: string }, Nada];
  'Fetch.enable': [{ patterns: { urlPattern: string }[] }, Nada];
  'Fetch.failRequest': [{ requestId: string; errorReason: 'BlockedByClient' }, Nada];
  'Fetch.fulfillRequest': [
    {
      requestId: string;
      responseCode: number;
      responseHeaders: { name: string; value: string }[];
      /**
       * In base64, as the protocol wants it.
       */
      body: string;
    },
    Nada,
  ];
  'Inspector.enable': [Nada, Nada];
  'Page.addScriptToEvaluateOnNewDocument': [{ source: string }, { identifier: string }];
  'Page.bringToFront': [Nada, Nada];
  'Page.crash': [Nada, Nada];
  'Page.enable': [Nada, Nada];
  'Page.navigate': [{ url: string }, { errorText?: string }];
  'Page.reload': [Nada, Nada];
  'Page.resetNavigationHistory': [Nada, Nada];
  'Page.removeScriptToEvaluateOnNewDocument': [{ identifier: string }, Nada];
  'Runtime.addBinding': [{ name: string }, Nada];
  'Runtime.callFunctionOn': [
    { functionDeclaration: string; arguments: { value: unknown }[]; executionContextId: number },
    Nada,
  ];
  'Runtime.enable': [Nada, Nada];
  'Runtime.evaluate': [
    { expression: string; awaitPromise: boolean; userGesture: boolean },
    { result: { objectId?: string } },
  ];
  'Runtime.runIfWaitingForDebugger': [Nada, Nada];
  'Target.closeTarget': [{ targetId: string }, Nada];
  'Target.createTarget': [
    Omit<Limites, 'windowState'> & {
      url: string;
      newWindow: boolean;
      background: boolean;
      focus: boolean;
      windowState?: Limites['windowState'];
    },
    { targetId: string },
  ];
  'Target.setAutoAttach': [{ autoAttach: boolean; waitForDebuggerOnStart: boolean; flatten: boolean }, Nada];
}

/**
 * Events that the browser sends unasked, with their data. The types are only asserted: nothing
 * checks a message against them when it arrives.
 */
interface Avisos {
  'Fetch.requestPaused': { requestId: string; request: { url: string } };
  'Inspector.targetCrashed': Nada;
  'Page.frameResized': Nada;
  'Page.loadEventFired': object;
  'Runtime.executionContextCreated': { context: { id: number; origin: string } };
  'Runtime.executionContextsCleared': object;
  'Runtime.bindingCalled': { payload: string; executionContextId: number };
  'Target.attachedToTarget': {
    /**
     * The session just attached, to be passed to `sesion`. The listener's second argument is
     * another one: the session that reported it.
     */
    sessionId: string;
    targetInfo: { targetId: string; type: string; openerId?: string };
  };
  'Target.detachedFromTarget': { sessionId: string };
}

/** Commands without fields of their own may leave them out. */
type Datos<M extends keyof Ordenes> = Ordenes[M][0] extends Nada ? [Ordenes[M][0]?] : [Ordenes[M][0]];

export interface Sesion {
  /**
   * Rejects with the browser's message when it refuses the command, and with a closing message
   * once the pipe is gone.
   */
  enviar<M extends keyof Ordenes>(orden: M, ...datos: Datos<M>): Promise<Ordenes[M][1]>;
}

export interface Protocolo extends Sesion {
  sesion(id: string): Sesion;
  /**
   * One listener for each event: a second call with the same name replaces the first. It hears all
   * sessions, told apart by `sesion`, which is empty for the browser itself.
   */
  al<A extends keyof Avisos>(aviso: A, f: (datos: Avisos[A], sesion: string) => void): void;
}

interface Mensaje {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

interface Espera {
  resolver(valor: unknown): void;
  rechazar(error: Error): void;
}

/**
 * All sessions share one pipe, one counter and one table of waiting calls, so an answer finds its
 * caller by number alone, in whatever order answers come.
 */
export function crearProtocolo(salida: Writable, entrada: Readable): Protocolo {
  const oyentes = new Map<string, (datos: unknown, sesion: string) => void>();
  const esperas = new Map<number, Espera>();
  let ultimo = 0;
  let cerrado = false;
  // Pieces of a message whose zero byte has not come yet.
  let trozos: Buffer[] = [];

  entrada.on('data', (datos: Buffer) => {
    let desde = 0;
    // A chunk may hold several messages or part of one. After `{"id":1}\0{"i` the first is handed
    // on and `{"i` waits; `d":2}\0` then completes the second. The pieces are joined as bytes
    // before decoding, so a character split between chunks survives.
    for (let fin = datos.indexOf(0); fin >= 0; fin = datos.indexOf(0, desde)) {
      trozos.push(datos.subarray(desde, fin));
      recibir(JSON.parse(Buffer.concat(trozos).toString()));
      trozos = [];
      desde = fin + 1;
    }
    if (desde < datos.length) trozos.push(datos.subarray(desde));
  });
  entrada.on('close', () => {
    // Set before the waiting calls are rejected, so that a new call fails at once instead of
    // waiting for an answer that cannot come.
    cerrado = true;
    for (const espera of esperas.values()) espera.rechazar(new Error('La ventana se ha cerrado.'));
    esperas.clear();
  });
  // A browser that has just ended: `close` tells it.
  entrada.on('error', () => {});
  salida.on('error', () => {});

  function recibir({ id, method, params, result, error, sessionId }: Mensaje): void {
    if (id === undefined) {
      // An event that nobody listens to is dropped.
      oyentes.get(method ?? '')?.(params, sessionId ?? '');
      return;
    }
    const espera = esperas.get(id);
    // Removed whether it succeeds or fails, so the table holds only calls still without an answer.
    esperas.delete(id);
    if (error) espera?.rechazar(new Error(error.message));
    else espera?.resolver(result);
  }

  const sesion = (sessionId?: string): Sesion => ({
    enviar: (orden, ...[datos]) =>
      new Promise((resolver, rechazar) => {
        if (cerrado) return rechazar(new Error('La ventana se ha cerrado.'));
        const id = ++ultimo;
        esperas.set(id, { resolver: resolver as (valor: unknown) => void, rechazar });
        // The first call, `Browser.close`, goes out as
        // `{"id":1,"method":"Browser.close","params":{}}` and a zero byte. `JSON.stringify` leaves
        // out an undefined `sessionId`, which addresses the browser itself, and escapes any zero
        // character within the text.
        salida.write(`${JSON.stringify({ id, method: orden, params: datos ?? {}, sessionId })}\0`);
      }),
  });

  return {
    ...sesion(),
    sesion,
    al: (aviso, f) => void oyentes.set(aviso, f as (datos: unknown, sesion: string) => void),
  };
}
