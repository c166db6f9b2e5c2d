// Carries calls, answers and states between the pages' bridge script and the main process.
import { randomBytes } from 'node:crypto';
import { leerArgumentos } from '../puente/argumentos.ts';
import { type Recepcion, textoDelGuion } from '../puente/guion.ts';
import type { Sesion } from './protocolo.ts';
import type { Json, OpcionesDeVentana, Operacion, Ventana } from './tipos.ts';

export interface PaginaEnlazada {
  sesion: Sesion;
  opciones: OpcionesDeVentana;
  ventana: Ventana;
  /** Where the bridge of the present document runs; none before its first word. */
  contexto?: number;
  /** The origin of each of the page's execution contexts, frames included. */
  origenes: Map<number, string>;
  guion?: { texto: string; id: Promise<string> };
}

export function crearEnlace(paginas: () => Iterable<PaginaEnlazada>) {
  const nombre = `tavol${randomBytes(8).toString('hex')}`;
  const operaciones = new Map<string, Operacion>();
  const sincronos = new Map<string, () => Json>();

  async function recibir(pagina: PaginaEnlazada, texto: string, contexto: number): Promise<void> {
    // Every frame has the binding, also a foreign one that the bridge script never hid it from.
    if (pagina.origenes.get(contexto) !== origenDe(pagina)) return;
    const { id, operacion, argumentos } = JSON.parse(texto) as Llamada;
    pagina.contexto = contexto;
    if (id === undefined) return;
    const resultado = await responder(pagina, operacion, argumentos);
    // The operation may have changed what the next load has to find.
    await Promise.all([...paginas()].map(ponerGuion)).catch(() => {});
    entregar(pagina, contexto, { tipo: 'respuesta', id, ...resultado });
  }

  async function responder(pagina: PaginaEnlazada, operacion: string, argumentos: Json[]) {
    try {
      const { remota } = pagina.opciones;
      const atender = (remota ? new Map(Object.entries(remota)) : operaciones).get(operacion);
      if (!atender) throw new Error('Esta operación no está disponible en este equipo.');
      return { ok: true, valor: await atender(pagina.ventana, ...argumentos) };
    } catch (error) {
      return { ok: false, valor: error instanceof Error ? error.message : String(error) };
    }
  }

  function entregar({ sesion }: PaginaEnlazada, executionContextId: number, mensaje: Recepcion): void {
    const llamada = {
      functionDeclaration: `function (mensaje) { globalThis.${nombre}(mensaje); }`,
      arguments: [{ value: mensaje }],
      executionContextId,
    };
    // A page that has gone meanwhile waits for nothing.
    sesion.enviar('Runtime.callFunctionOn', llamada).catch(() => {});
  }

  /** Puts the bridge script with its present values, for the loads from now on. */
  async function ponerGuion(pagina: PaginaEnlazada): Promise<void> {
    const anterior = pagina.guion;
    const { argumentos, remota } = pagina.opciones;
    const texto = textoDelGuion({
      enlace: nombre,
      origen: origenDe(pagina),
      ...(remota && { operaciones: Object.keys(remota), canales: [] }),
      valores: {
        ...(!remota && leerArgumentos(argumentos)),
        ...Object.fromEntries([...sincronos].map(([campo, leer]) => [campo, leer()])),
      },
    });
    if (texto === anterior?.texto) return;
    const puesto = pagina.sesion.enviar('Page.addScriptToEvaluateOnNewDocument', { source: texto });
    pagina.guion = { texto, id: puesto.then(({ identifier }) => identifier) };
    if (anterior)
      await pagina.sesion.enviar('Page.removeScriptToEvaluateOnNewDocument', {
        identifier: await anterior.id,
      });
    await puesto;
  }

  return {
    nombre,
    recibir,
    ponerGuion,
    atender: (operacion: string, f: Operacion) => void operaciones.set(operacion, f),
    fijarSincrono: (campo: string, leer: () => Json) => void sincronos.set(campo, leer),
    difundir(canal: string, valor: Json) {
      for (const pagina of paginas())
        if (pagina.contexto !== undefined && !pagina.opciones.remota)
          entregar(pagina, pagina.contexto, { tipo: 'estado', canal, valor });
    },
  };
}

const origenDe = ({ opciones }: PaginaEnlazada): string => new URL(opciones.url).origin;

interface Llamada {
  /** A first word without one only tells that the bridge is there. */
  id?: number;
  operacion: string;
  argumentos: Json[];
}
