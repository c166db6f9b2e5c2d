// The people whom the central server has locked out of the delivery web after wrong PINs.
import type { BloqueadoWeb, DesbloqueoWeb } from '../../../comun/tipos/webReparto.ts';
import { numeroDe } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { esRegistro, type Registro, textoSuelto } from '../../utils/json.ts';
import type { Reloj } from '../../utils/reloj.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';

/**
 * Holds in memory who is locked out, with each lock's end in epoch milliseconds. Each heartbeat
 * replaces the list, reads filter it by the clock, and a successful unlock takes the person out
 * without waiting for the next heartbeat. Nothing is stored, so the list starts empty.
 */
const MINUTO_MS = 60_000;
const MINUTOS_DE_BLOQUEO = 15;
const SIN_CONTACTO = 'No se ha podido contactar con el master para desbloquear. Inténtalo de nuevo.';

export interface DependenciasDeBloqueados {
  cliente: Pick<ClienteMaster, 'desbloquearReparto'>;
  reloj: Reloj;
}

export function crearBloqueadosWeb({ cliente, reloj }: DependenciasDeBloqueados) {
  let lista: (Pick<BloqueadoWeb, 'id' | 'nombre' | 'fallos'> & { fin: number })[] = [];

  /** Every heartbeat replaces the whole list. */
  function recibirBloqueados(reparto: Registro | null): void {
    // A null argument, or one without an array, empties the list.
    const recibidos = Array.isArray(reparto?.bloqueados) ? reparto.bloqueados.filter(esRegistro) : [];
    // An end date that does not parse gives NaN, so the end is counted from now instead: `minutos`
    // 5 gives now + 300,000 ms.
    lista = recibidos
      .filter(({ id }) => textoSuelto(id).trim())
      .map(({ id, nombre, fallos, bloqueado_hasta, minutos }) => ({
        id: textoSuelto(id).slice(0, 80),
        nombre: (textoSuelto(nombre) || textoSuelto(id)).slice(0, 80),
        fallos: numeroDe(fallos) || 0,
        fin:
          Date.parse(textoSuelto(bloqueado_hasta)) ||
          reloj.ahora() + (typeof minutos === 'number' ? minutos : MINUTOS_DE_BLOQUEO) * MINUTO_MS,
      }));
  }

  // Expired locks are hidden here, not removed. Rounding up keeps a running lock from showing 0
  // minutes: 61 seconds left read as 2.
  const bloqueados = (): BloqueadoWeb[] =>
    lista
      .filter(({ fin }) => fin > reloj.ahora())
      .map(({ fin, ...quien }) => ({
        ...quien,
        bloqueado_hasta: new Date(fin).toISOString(),
        minutos: Math.ceil((fin - reloj.ahora()) / MINUTO_MS),
      }));

  /** `usuario` is an id or a name. */
  async function desbloquear(usuario: unknown): Promise<DesbloqueoWeb> {
    const quien = textoSuelto(usuario).trim();
    if (!quien) throw fallo('Indica a quién desbloquear', 400);
    const { ok, status, json, error } = await cliente.desbloquearReparto(quien);
    if (status === 404) throw fallo('Ese usuario no existe en el local según el master.', 404);
    // A 429 is let through to the 502 below, like a server error or no answer.
    if (status >= 400 && status < 500 && status !== 429) throw fallo(error?.message || SIN_CONTACTO, status);
    if (!ok) throw fallo(SIN_CONTACTO, 502);
    // Filtered after the await, so a list that a heartbeat replaced meanwhile is the one that
    // changes.
    lista = lista.filter(
      ({ id, nombre }) => ![id, nombre].some((suyo) => suyo.toLowerCase() === quien.toLowerCase()),
    );
    // If the answer names nobody, the text that was asked for serves as both id and name.
    const { id = quien, nombre = quien } = esRegistro(json?.usuario) ? json.usuario : {};
    return {
      ok: true,
      desbloqueado: json?.desbloqueado !== false,
      usuario: { id: textoSuelto(id), nombre: textoSuelto(nombre) },
      bloqueados: bloqueados(),
    };
  }

  return { recibirBloqueados, bloqueados, desbloquear };
}
