// What the management web asks most often: hashes and cursors that tell it what is worth reading again.
import { setImmediate as otroTurno } from 'node:timers/promises';
import type { Base } from '../../db/sqlite.ts';
import { versionDeLaApp } from '../../utils/version.ts';
import { idEmpleado } from '../catalogo/idsEstables.ts';
import { direccionLocal, leerDato, nombreLocal } from '../config/datosLocal.ts';
import { leerHoras } from '../config/jornadaService.ts';
import { sinVacios } from '../oficina/valores.ts';
import { cursorMovimientos, hashStock } from '../stock/intercambio.ts';
import { aIsoZ } from '../tunel/protocolo/protocolo.ts';
import { cartaConVersion } from './carta.ts';
import { consolidar } from './consolidar.ts';
import { epoca } from './enlace.ts';
import { cursores } from './paginas.ts';
import { resumenParaEstado } from './proveedores.ts';
import { costesDeEstado } from './rastro.ts';
import { tavolId } from './tavolId.ts';

/**
 * A remembered version and hash serve for 15 seconds, so a change to the menu can show that much
 * later unless olvidarCarta is called.
 */
const CARTA_VALE_MS = 15_000;

/** Building the menu is the costly part of the answer. */
const cartaGuardada = new WeakMap<Base, { version: string | null; hash: string; desde: number }>();

export async function estadoParaGestion(db: Base) {
  // The same step comes before the reading in listar, so the cursors given here and the pages read
  // there both follow it.
  await consolidar(db);
  await otroTurno();
  const carta = cartaParaEstado(db);
  // A till that is waiting is served between the long reads.
  await otroTurno();
  // From here to the return nothing is awaited. No other code of this process can write between
  // these reads, so the stock cursor, its hash and the feed cursors belong to one moment. An await
  // added among them would break that. The menu was read before the last pause and may be slightly
  // older.
  const { fin, noche } = leerHoras(db);
  // If no field is left, `local` is sent as undefined, and JSON then leaves the key out.
  const local = sinVacios({
    razon_social: nombreLocal(db),
    cif: leerDato(db, 'verifactu_nif_emisor', 'local_nif'),
    direccion: direccionLocal(db),
  });
  return {
    ok: true,
    tavol_id: tavolId(db),
    nombre: nombreLocal(db) || 'Tavol',
    version: `Tavol ${versionDeLaApp()}`,
    hora: aIsoZ(Date.now()),
    epoca: epoca(db),
    local: Object.keys(local).length ? local : undefined,
    carta,
    stock: { cursor: cursorMovimientos(db), hash: hashStock(db) },
    costes: costesDeEstado(db),
    fichador: db.sql.get`SELECT (SELECT count(*) FROM usuarios WHERE activo = 1) AS usuarios_pin,
      (SELECT count(*) FROM camareros WHERE activo = 1 AND codigo_hash IS NOT NULL) AS camareros_con_codigo`,
    proveedores: resumenParaEstado(db),
    jornada: { fin, noche },
    sync: cursores(db),
  };
}

function cartaParaEstado(db: Base) {
  const guardada = cartaGuardada.get(db);
  // The absolute difference covers a clock that is set back. An entry noted at 12:00 and read at
  // 11:00 is 3,600,000 ms away, so it is rebuilt instead of passing as fresh for an hour.
  const { version, hash } =
    guardada && Math.abs(Date.now() - guardada.desde) < CARTA_VALE_MS ? guardada : cartaAlDia(db);
  return { version, hash };
}

export function cartaAlDia(db: Base) {
  const carta = cartaConVersion(db);
  // This runs at each call, whatever the age of the entry, so whoever reads the whole menu also
  // renews what the next status answer reports. If the building throws, the earlier entry stays.
  cartaGuardada.set(db, { version: carta.version, hash: carta.hash, desde: Date.now() });
  return carta;
}

export const olvidarCarta = (db: Base): void => void cartaGuardada.delete(db);

/** Users and then waiters, also those who have left. */
export function empleados(db: Base) {
  type Fila = { id: number; nombre: string; rol: string; activo: number };
  const usuarios = db.sql.all<Fila>`SELECT id, nombre, rol, activo FROM usuarios ORDER BY id`;
  const camareros = db.sql.all<Fila>`SELECT id, nombre, 'camarero' AS rol, activo FROM camareros ORDER BY id`;
  // Both tables number their own rows, so the two kinds need different ids: waiter 7 goes out as
  // `c7`, while users get theirs from idEmpleado.
  return [
    ...usuarios.map((fila) => ({ ...fila, id: idEmpleado(fila.id) })),
    ...camareros.map((fila) => ({ ...fila, id: `c${fila.id}` })),
  ].map((empleado) => ({ ...empleado, activo: empleado.activo === 1 }));
}
