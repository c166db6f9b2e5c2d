// The devices that sell: this PC (`principal`) and the paired terminals (`t<id>`).
import type { Base } from '../../db/sqlite.ts';

export const equipoDeReq = (req: { terminal?: { id: number } }): string =>
  req.terminal ? `t${req.terminal.id}` : 'principal';

export function idDeTerminal(equipo: unknown): number | null {
  const numero = /^t(\d+)$/.exec(String(equipo ?? ''))?.[1];
  return numero ? Number(numero) : null;
}

export const esTerminal = (equipo: unknown): boolean => idDeTerminal(equipo) !== null;

const NOMBRES = new Map([
  ['', 'PC principal'],
  ['principal', 'PC principal'],
  ['master', 'Master / repartidor'],
  ['online', 'Pago online'],
]);

/** Also names terminals that were revoked or taken off the list. */
export function nombreDeEquipo(db: Base, equipo: string | null | undefined): string {
  const id = equipo ?? '';
  const terminal = idDeTerminal(id);
  if (terminal === null) return NOMBRES.get(id) ?? id;
  return db.sql.get<{ nombre: string }>`SELECT nombre FROM terminales WHERE id = ${terminal}`?.nombre ?? id;
}

/** The names of the devices of a list of records, each looked up once. */
export const nombresDeEquipos = (
  db: Base,
  registros: readonly { equipo: string | null }[],
): Map<string, string> =>
  new Map(
    [...new Set(registros.map(({ equipo }) => equipo))]
      .filter((equipo) => equipo !== null)
      .map((equipo) => [equipo, nombreDeEquipo(db, equipo)]),
  );
