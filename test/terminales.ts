// Terminals pair with codes of a central server that the test plays.
import { setConfig } from '../server/services/config/configService.ts';
import type { ClienteTerminales, RespuestaMaster } from '../server/services/red/altaTerminales.ts';
import type { Cabeceras, Persona, Restaurante } from './restaurante.ts';

export interface Master extends ClienteTerminales {
  /** Codes that pair a terminal once, each with the id it gives. */
  codigos: Map<string, string>;
  /** Set to play another answer, or none. */
  respuesta: RespuestaMaster | null;
  /** What reached it. */
  llamadas: string[];
}

/** Enrols the restaurant with a central server; its codes are put into `codigos`. */
export function darDeAltaEnMaster(local: Restaurante): Master {
  setConfig(local.db, 'tunel_master_host', 'master.example');
  setConfig(local.db, 'slave_id', 'local-1');
  setConfig(local.db, 'slave_token', 'secreto', { secret: true });
  const usados = new Set<string>();
  const responder = (codigo: string, gastar: boolean): RespuestaMaster => {
    master.llamadas.push(codigo);
    if (master.respuesta) return master.respuesta;
    const id = master.codigos.get(codigo);
    if (!id || usados.has(codigo)) {
      const code = usados.has(codigo) ? 'CODIGO_USADO' : 'CODIGO_INVALIDO';
      return { ok: false, status: 400, error: { code } };
    }
    if (gastar) usados.add(codigo);
    return {
      ok: true,
      status: 201,
      json: gastar ? { terminal: { id } } : { expira: '2030-01-01T00:00:00Z' },
    };
  };
  const master: Master = {
    codigos: new Map(),
    respuesta: null,
    llamadas: [],
    altaTerminal: async (codigo) => responder(codigo, true),
    comprobarTerminal: async (codigo) => responder(codigo, false),
  };
  local.servidor.app.set('tunel', { cliente: master });
  return master;
}

export interface Terminal extends Persona {
  /** `t` and its number. */
  equipo: string;
  token: string;
}

/** A PC on the local network, paired with a code of its own. */
export async function emparejar(local: Restaurante, master: Master, nombre: string): Promise<Terminal> {
  const codigo = `COD${master.codigos.size}`;
  master.codigos.set(codigo, `m-${codigo}`);
  const cabeceras: Cabeceras = { 'X-Forwarded-For': '192.168.1.50' };
  const pc = local.persona(nombre, cabeceras);
  const { token, terminal } = await pc.lograr('POST', '/api/terminal/alta', { codigo, nombre });
  pc.cabeceras['X-Terminal-Token'] = token;
  return Object.assign(pc, { equipo: `t${terminal.id}`, token });
}
