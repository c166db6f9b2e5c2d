// When the menu goes up: soon after a change, every few minutes in any case, and ever more rarely while it fails.
import type { EstadoCartaWeb, SubidaDeCarta } from '../../../comun/tipos/cartaWeb.ts';
import type { Base } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { Reloj } from '../../utils/reloj.ts';
import type { ClienteCartaWeb } from './cartaWebCliente.ts';
import { sincronizarCarta } from './cartaWebSync.ts';

/** Several quick changes give one upload. */
const ESPERA_CAMBIOS_MS = 4000;
/** It catches the changes that nobody reports, such as a product that sells out through the web itself. */
const RECONCILIAR_CADA_MS = 300_000;
const ESPERA_ERROR_CARTA_MS = 30_000;
const ESPERA_MAX_ERROR_CARTA_MS = 600_000;
/** No poll leaves during an upload, and the service closes the shop after 60 s without one. */
const TOPE_FOTOS_MS = 20_000;

interface Dependencias {
  db: Base;
  reloj: Reloj;
  uploadsDir: string;
  /** The part of the job's state that this keeps up to date. */
  carta: EstadoCartaWeb['carta'];
}

export function crearSubidaDeCarta({ db, reloj, uploadsDir, carta }: Dependencias) {
  let sucia = true;
  /** Reported changes are counted, so that one which comes during an upload is not taken as sent. */
  let cambios = 0;
  let ultimoCambio = 0;
  let ultimoIntento = 0;
  let fallos = 0;
  let proximoIntento = 0;

  /** A failure is thrown once it has been noted. */
  async function subirSiToca(cliente: ClienteCartaWeb): Promise<void> {
    const ahora = reloj.ahora();
    const reposada = sucia && ahora - ultimoCambio >= ESPERA_CAMBIOS_MS;
    if (ahora < proximoIntento || !(reposada || ahora - ultimoIntento >= RECONCILIAR_CADA_MS)) return;
    ultimoIntento = ahora;
    try {
      await subir(cliente, { hayTiempo: () => reloj.ahora() - ahora < TOPE_FOTOS_MS });
    } catch (error) {
      const espera = Math.min(ESPERA_MAX_ERROR_CARTA_MS, ESPERA_ERROR_CARTA_MS * 2 ** fallos++);
      proximoIntento = reloj.ahora() + espera;
      sucia = true;
      Object.assign(carta, { error: mensajeDe(error), pendiente: true });
      throw error;
    }
  }

  async function subir(cliente: ClienteCartaWeb, modo: { forzar: true } | { hayTiempo(): boolean }) {
    const vistos = cambios;
    const { resultado, pendiente } = await sincronizarCarta(db, cliente, { uploadsDir, ...modo });
    const { subida, productos, categorias, advertencias, fotos } = resultado;
    fallos = 0;
    sucia = pendiente || cambios !== vistos;
    Object.assign(carta, { error: null, productos, categorias, advertencias, pendiente: sucia });
    if (subida || fotos.subidas || fotos.borradas) carta.ultimaSubida = new Date(reloj.ahora()).toISOString();
    return resultado;
  }

  function darPorPendiente(): void {
    sucia = true;
    proximoIntento = 0;
  }

  return {
    subirSiToca,
    darPorPendiente,
    /** It sends everything, however long that takes; a failure leaves no trace here. */
    async subirAhora(cliente: ClienteCartaWeb): Promise<SubidaDeCarta> {
      const resultado = await subir(cliente, { forzar: true });
      ultimoIntento = reloj.ahora();
      return resultado;
    },
    marcarCartaCambiada(): void {
      darPorPendiente();
      cambios++;
      ultimoCambio = reloj.ahora();
    },
  };
}
