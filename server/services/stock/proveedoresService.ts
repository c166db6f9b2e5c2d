// Suppliers. They are only ever deactivated: the tills' movements keep pointing at them.
import { clave } from '../../../comun/nombres.ts';
import { compararNombres } from '../../../comun/orden.ts';
import type {
  DatosProveedor,
  FichaProveedor,
  MovimientoDeProveedor,
  Proveedor,
  ProveedorDeBaja,
} from '../../../comun/tipos/proveedor.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { limiteDiaUtc } from '../../utils/fechas.ts';
import { limpiarCampos, validarNombre } from './datosProveedor.ts';

export * from './datosProveedor.ts';

/** `fin` is left out. */
interface Rango {
  /**
   * Both ends are compared as text with `created_at` in SQL, so they must be written in the format
   * that column is stored in.
   */
  inicio: string;
  fin: string;
}

type Campos = Record<string, unknown>;
/**
 * What is left of a supplier once its stored columns are taken away, that is, the figures worked
 * out from cash movements.
 */
type Totales = Omit<
  Proveedor,
  keyof DatosProveedor | 'id' | 'nombre' | 'activo' | 'created_at' | 'updated_at'
>;

/**
 * The row as SQLite keeps it, with `activo` as 0 or 1; `conTotales` turns that into a boolean
 * before it leaves this module.
 */
interface FilaProveedor extends DatosProveedor {
  id: number;
  nombre: string;
  activo: number;
  created_at: string;
  updated_at: string;
}

/**
 * Its keys end up as column names in the UPDATE that `escribir` builds, so each one must be a real
 * column of `proveedores`.
 */
type Cambios = Partial<DatosProveedor> & { nombre?: string; activo?: number };

/**
 * The totals of every supplier come from one grouped query and are joined by id in memory. `rango`
 * narrows only `pagado`, `ultimo_pago` and the payment form that depends on it; the yearly figures
 * and `ultimo_movimiento` ignore it.
 */
export function listar(
  db: Base,
  { incluirBajas = false, rango }: { incluirBajas?: boolean; rango?: Rango } = {},
): Proveedor[] {
  const totales = totalesDeCaja(db, rango);
  return db.sql.all<FilaProveedor>`SELECT * FROM proveedores WHERE activo = 1 OR ${incluirBajas ? 1 : 0}`
    .sort((a, b) => compararNombres(a.nombre, b.nombre) || a.id - b.id)
    .map((fila) => conTotales(fila, totales));
}

/**
 * Deactivated suppliers are found too. The list stops at the latest 50 movements while the totals
 * cover them all, so the two need not add up.
 */
export function obtener(db: Base, id: unknown): FichaProveedor {
  const fila = exigir(db, id);
  const movimientos = db.sql.all<MovimientoDeProveedor>`
    SELECT id, tipo, importe, nota, origen, usuario_nombre, created_at FROM salidas_caja
    WHERE proveedor_id = ${fila.id} ORDER BY created_at DESC, id DESC LIMIT 50`;
  return { ...conTotales(fila, totalesDeCaja(db)), movimientos };
}

/** A deactivated supplier of that name comes back with what its sheet had. */
export function crear(db: Base, datos: Campos): FichaProveedor {
  const nombre = validarNombre(datos.nombre);
  const campos = limpiarCampos(datos);
  return transaccion(db, () => {
    // Active rows are searched first, so a deactivated match means that no active supplier holds
    // the name.
    const anterior = buscarPorNombre(db, nombre);
    if (anterior?.activo) throw yaExiste(anterior);
    const id = anterior?.id ?? insertar(db, nombre);
    // A new row has only its name so far and gets the rest here. A returning one keeps each column
    // that `campos` does not carry, but takes the spelling just typed.
    escribir(db, id, { ...campos, nombre, activo: 1 });
    return obtener(db, id);
  });
}

export function actualizar(db: Base, id: unknown, datos: Campos): FichaProveedor {
  return transaccion(db, () => {
    const fila = exigir(db, id);
    const cambios: Cambios = limpiarCampos(datos);
    if (datos.nombre !== undefined) cambios.nombre = validarNombre(datos.nombre);
    if (datos.activo !== undefined) cambios.activo = datos.activo ? 1 : 0;
    // Coming back needs the check as much as a new name does: if 7 is deactivated and 9 has since
    // been renamed to its name, reactivating 7 finds 9 active and fails with 409. Passing
    // `fila.id` keeps a supplier from clashing with itself.
    if (cambios.nombre || (cambios.activo && !fila.activo)) {
      exigirNombreLibre(db, cambios.nombre ?? fila.nombre, fila.id);
    }
    escribir(db, fila.id, cambios);
    return obtener(db, fila.id);
  });
}

/**
 * Repeating it does no harm: the second time `escribir` finds `activo` already 0 and leaves
 * `updated_at` alone.
 */
export function darDeBaja(db: Base, id: unknown): ProveedorDeBaja {
  return transaccion(db, () => {
    const fila = exigir(db, id);
    escribir(db, fila.id, { activo: 0 });
    return { id: fila.id, nombre: fila.nombre };
  });
}

/**
 * The supplier that a cash movement names, by id or by a typed name, which creates or brings it back. Runs
 * inside the transaction that writes the movement. `soloComprobar`: nothing is written, and a new one has
 * no id yet.
 */
export function paraCaja(
  db: Base,
  { proveedorId, proveedorNombre }: { proveedorId?: unknown; proveedorNombre?: unknown },
  { soloComprobar = false }: { soloComprobar?: boolean } = {},
): { id: number | null; nombre: string } | null {
  // An id wins over a name, and an empty string counts as no id. A deactivated supplier is refused
  // here, whereas naming it brings it back.
  if (proveedorId !== undefined && proveedorId !== null && proveedorId !== '') {
    const { id, nombre, activo } = exigir(db, proveedorId);
    if (!activo) throw fallo('Ese proveedor está dado de baja', 409);
    return { id, nombre };
  }
  if (proveedorNombre === undefined || proveedorNombre === null) return null;
  const nombre = validarNombre(proveedorNombre);
  const fila = buscarPorNombre(db, nombre);
  // Has to come before the insert and the reactivation below, as it is what keeps a check from
  // writing. A deactivated match answers with its id and stays deactivated.
  if (soloComprobar) return { id: fila?.id ?? null, nombre: fila?.nombre ?? nombre };
  if (!fila) return { id: insertar(db, nombre), nombre };
  escribir(db, fila.id, { activo: 1 });
  return { id: fila.id, nombre: fila.nombre };
}

/**
 * Names are compared by `clave`, a JavaScript function, so the rows are read and searched here
 * instead of in SQL. The order makes an active supplier win over a deactivated namesake, then the
 * lowest id.
 */
export const buscarPorNombre = (db: Base, nombre: unknown, salvoId?: number): FilaProveedor | null =>
  db.sql.all<FilaProveedor>`SELECT * FROM proveedores ORDER BY activo DESC, id`.find(
    (fila) => fila.id !== salvoId && clave(fila.nombre) === clave(nombre),
  ) ?? null;

/** Writes only what differs; `updated_at` tells the management web which side changed a sheet last. */
export function escribir(db: Base, id: number, campos: Cambios): boolean {
  const fila = exigir(db, id);
  // Undefined and null count as equal. A key that is present with undefined therefore clears its
  // column, while a missing key leaves it as it was.
  const cambios = Object.entries(campos).filter(
    ([campo, valor]) => (fila[campo as keyof FilaProveedor] ?? null) !== (valor ?? null),
  );
  // Without this the UPDATE would move `updated_at` although nothing differs.
  if (!cambios.length) return false;
  // Changing the name and the state gives `nombre = ?, activo = ?`; the values are bound in that
  // same order and the id goes last.
  const columnas = cambios.map(([campo]) => `${campo} = ?`).join(', ');
  db.prepare(`UPDATE proveedores SET ${columnas}, updated_at = datetime('now') WHERE id = ?`).run(
    ...cambios.map(([, valor]) => valor ?? null),
    id,
  );
  return true;
}

/**
 * Does not look for namesakes: callers search with `buscarPorNombre` first.
 */
export const insertar = (db: Base, nombre: string): number =>
  db.sql.run`INSERT INTO proveedores (nombre) VALUES (${nombre})`.lastInsertRowid;

/**
 * Accepts an id as number or text, so '7' finds 7. Something like 'abc' or 7.5 skips the query and
 * ends in the same 404 as an unknown id.
 */
function exigir(db: Base, id: unknown): FilaProveedor {
  const numero = Number(id);
  const fila = Number.isInteger(numero)
    ? db.sql.get<FilaProveedor>`SELECT * FROM proveedores WHERE id = ${numero}`
    : undefined;
  if (!fila) throw fallo('Ese proveedor no existe', 404);
  return fila;
}

/** Two active suppliers never share a name. */
export function exigirNombreLibre(db: Base, nombre: string, salvoId?: number): void {
  const otro = buscarPorNombre(db, nombre, salvoId);
  if (otro?.activo) throw yaExiste(otro);
}

const yaExiste = ({ nombre }: FilaProveedor) => fallo(`Ya hay un proveedor llamado «${nombre}»`, 409);

/**
 * A supplier without movements has no group in the totals query, so it takes these values instead.
 */
const SIN_MOVIMIENTOS: Totales = {
  pagado_anio: 0,
  devuelto_anio: 0,
  pagado: 0,
  ultimo_pago: null,
  ultima_forma_pago: null,
  ultimo_movimiento: null,
};

const conTotales = (fila: FilaProveedor, totales: Map<number, Totales>): Proveedor => ({
  ...fila,
  activo: fila.activo === 1,
  ...(totales.get(fila.id) ?? SIN_MOVIMIENTOS),
});

/** Over the movements of every till, closed out or not. */
function totalesDeCaja(db: Base, rango?: Rango): Map<number, Totales> {
  const anio = limiteDiaUtc(`${new Date().getFullYear()}-01-01`, false);
  // Without a range, '' sorts before any date text and '9999' after the usual ones, so the same
  // conditions let everything through.
  const [inicio, fin] = [rango?.inicio ?? '', rango?.fin ?? '9999'];
  // Each figure filters the same group by itself, and returns are not subtracted: 3000 out and 500
  // in this year give `pagado_anio` 3000 and `devuelto_anio` 500. A sum over no rows is NULL,
  // hence the `coalesce`.
  const filas = db.sql.all<Omit<Totales, 'ultima_forma_pago'> & { proveedor_id: number }>`
    SELECT proveedor_id,
      coalesce(sum(importe) FILTER (WHERE tipo = 'salida' AND created_at >= ${anio}), 0) AS pagado_anio,
      coalesce(sum(importe) FILTER (WHERE tipo = 'entrada' AND created_at >= ${anio}), 0) AS devuelto_anio,
      coalesce(sum(importe) FILTER (WHERE tipo = 'salida' AND created_at >= ${inicio} AND created_at < ${fin}), 0)
        AS pagado,
      max(created_at) FILTER (WHERE tipo = 'salida' AND created_at >= ${inicio} AND created_at < ${fin})
        AS ultimo_pago,
      max(created_at) AS ultimo_movimiento
    FROM salidas_caja WHERE proveedor_id IS NOT NULL GROUP BY proveedor_id`;
  return new Map(
    filas.map(({ proveedor_id, ...totales }) => [
      proveedor_id,
      // A till pays only in cash.
      { ...totales, ultima_forma_pago: totales.ultimo_pago ? 'efectivo' : null },
    ]),
  );
}
