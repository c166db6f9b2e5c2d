// Terminals pair with codes of the played central server.
import type { Central } from '../terceros/central.ts';
import type { Cabeceras, Persona, Restaurante } from './restaurante.ts';

export interface Terminal extends Persona {
  /** `t` and its number. */
  equipo: string;
  token: string;
  /** What the principal proves itself with. */
  secreto: string;
}

/** A PC on the local network, paired with a code of its own. */
export async function emparejar(local: Restaurante, master: Central, nombre: string): Promise<Terminal> {
  const codigo = `COD${master.codigos.size}`;
  master.codigos.set(codigo, `m-${codigo}`);
  const cabeceras: Cabeceras = { 'X-Forwarded-For': '192.168.1.50' };
  const pc = local.persona(nombre, cabeceras);
  const { token, secreto, terminal } = await pc.lograr('POST', '/api/terminal/alta', { codigo, nombre });
  pc.cabeceras['X-Terminal-Token'] = token;
  return Object.assign(pc, { equipo: `t${terminal.id}`, token, secreto });
}
