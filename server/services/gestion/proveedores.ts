// Suppliers as the management web reads them and sends them back. The web decides which side changed last.
import { normalizarNif } from '../../../comun/nif.ts';
import { clave } from '../../../comun/nombres.ts';
import type { MovimientoDeProveedor } from '../../../comun/tipos/proveedor.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { type Fallo, fallo, mensajeDe } from '../../utils/fallo.ts';
import { isoDeUtc } from '../../utils/fechas.ts';
import { huellaDeJson } from '../../utils/huella.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import {
  buscarPorNombre,
  escribir,
  exigirNombreLibre,
  insertar,
  limpiarCampos,
  listar,
  TEXTOS,
  validarNombre,
} from '../stock/proveedoresService.ts';
import { esTextoOpcional, exigir } from './formato.ts';

const MAX_FICHAS = 100;
const MAX_MOVIMIENTOS = 50;

/**
 * The same list serves the reading in `lista` and the type check of what comes back, so a field
 * added to TEXTOS is covered in both directions.
 */
const CAMPOS_DE_TEXTO = [
  ...(Object.keys(TEXTOS) as (keyof typeof TEXTOS)[]),
  'nif',
  'forma_pago',
  'iban',
] as const;

type Conocido = { id: number; nombre: string; activo: number };

interface Resultado {
  web_id: unknown;
  id: string | null;
  estado: 'creado' | 'actualizado' | 'sin_cambios' | 'error';
  error?: string;
}

/** Retired ones too, each with its latest cash movements. */
export function lista(db: Base) {
  // One query brings the movements of all suppliers, grouped by id, instead of one query per
  // supplier in the loop below.
  const movimientos = ultimosMovimientos(db);
  // The rising id gives a fixed order, on which the hash in resumenParaEstado depends. Amounts are
  // kept in cents and leave in euros, so 1250 goes out as 12.5, while a null minimum order stays
  // null.
  return listar(db, { incluirBajas: true })
    .sort((a, b) => a.id - b.id)
    .map((proveedor) => ({
      id: String(proveedor.id),
      nombre: proveedor.nombre,
      ...Object.fromEntries(CAMPOS_DE_TEXTO.map((campo) => [campo, proveedor[campo] || null])),
      plazo_pago_dias: proveedor.plazo_pago_dias,
      pedido_minimo: proveedor.pedido_minimo && proveedor.pedido_minimo / 100,
      activo: proveedor.activo,
      actualizado: isoDeUtc(proveedor.updated_at),
      pagado_anio: proveedor.pagado_anio / 100,
      devuelto_anio: proveedor.devuelto_anio / 100,
      ultimo_movimiento: proveedor.ultimo_movimiento && isoDeUtc(proveedor.ultimo_movimiento),
      movimientos: (movimientos.get(proveedor.id) ?? []).map((movimiento) => ({
        id: String(movimiento.id),
        fecha: isoDeUtc(movimiento.created_at),
        tipo: movimiento.tipo === 'entrada' ? 'entrada' : 'salida',
        importe: movimiento.importe / 100,
        nota: movimiento.nota || null,
        usuario: movimiento.usuario_nombre || null,
      })),
    }));
}

/**
 * The inner query applies the limit to each supplier separately; a limit on the outer one would
 * cut the whole result. The id settles equal dates. Grouping keeps the row order, so each list
 * starts with the newest, and a supplier without movements has no entry in the map.
 */
const ultimosMovimientos = (db: Base) =>
  Map.groupBy(
    db.sql.all<Omit<MovimientoDeProveedor, 'origen'> & { proveedor_id: number }>`
      SELECT s.id, s.proveedor_id, s.created_at, s.tipo, s.importe, s.nota, s.usuario_nombre
      FROM proveedores p JOIN salidas_caja s ON s.id IN (SELECT id FROM salidas_caja WHERE proveedor_id = p.id
        ORDER BY created_at DESC, id DESC LIMIT ${MAX_MOVIMIENTOS})
      ORDER BY s.created_at DESC, s.id DESC`,
    ({ proveedor_id }) => proveedor_id,
  );

/**
 * The hash covers the full list, with movements and yearly totals, so a payment at the till
 * changes it as much as an edited sheet does.
 */
export function resumenParaEstado(db: Base): { hash: string; total: number } {
  const proveedores = lista(db);
  return { hash: huellaDeJson(proveedores), total: proveedores.length };
}

/** A sheet that fails writes nothing and does not stop the others. */
export function aplicar(db: Base, { proveedores }: Registro): { resultados: Resultado[]; cambios: boolean } {
  // These two checks refuse the whole call. From here on a fault costs just the sheet it is in.
  exigir(Array.isArray(proveedores), 'El cuerpo debe ser { proveedores: [...] }.');
  exigir(proveedores.length <= MAX_FICHAS, `proveedores admite como mucho ${MAX_FICHAS} fichas por llamada.`);
  const resultados = proveedores.map((ficha: unknown): Resultado => {
    // The web's own id is taken before any check, so an error result can still be matched to its
    // sheet. An element that is no object gets null.
    const { web_id = null, id } = esRegistro(ficha) ? ficha : {};
    try {
      exigir(esRegistro(ficha), 'Cada proveedor debe ser un objeto');
      // Each sheet has its own transaction, so a failure after `insertar` also undoes the new row,
      // while sheets already saved stay saved.
      return { web_id, ...transaccion(db, () => guardarFicha(db, ficha)) };
    } catch (error) {
      return { web_id, id: sinValor(id) ? null : String(id), estado: 'error', error: motivoDe(error) };
    }
  });
  return {
    resultados,
    cambios: resultados.some(({ estado }) => estado === 'creado' || estado === 'actualizado'),
  };
}

function motivoDe(error: unknown): string {
  // An error with a status was raised on purpose and its text is meant for the caller. Anything
  // else goes to the log, and the web gets a general sentence.
  if ((error as Fallo).status) return mensajeDe(error);
  console.error('[gestion] proveedor:', mensajeDe(error));
  return 'No se pudo guardar el proveedor';
}

/** A field that is absent stays as it is; null empties it. */
function guardarFicha(db: Base, ficha: Registro): Pick<Resultado, 'id' | 'estado'> {
  const datos = conTiposComprobados(ficha);
  // A sheet with an id must match an existing supplier and is never turned into a new one. Without
  // an id, the tax number is tried first and then the name.
  const conocido = sinValor(ficha.id) ? porNifONombre(db, ficha) : porId(db, String(ficha.id));
  const campos = limpiarCampos(datos);
  // Only an absent name keeps the known one. A null name goes to validarNombre like any other
  // value.
  const nombre = conocido && ficha.nombre === undefined ? conocido.nombre : validarNombre(ficha.nombre);
  const vuelve = !!ficha.activo && !conocido?.activo;
  // The name is checked when the supplier is new, comes back from retirement or changes its name
  // as `clave` compares it. The known id goes along so that the supplier can be told from others
  // with that name. Saving other fields under the same name skips the check.
  if (vuelve || clave(nombre) !== clave(conocido?.nombre)) exigirNombreLibre(db, nombre, conocido?.id);
  const id = conocido?.id ?? insertar(db, nombre);
  // When the sheet does not mention it, this is false, and spreading false adds no field, so the
  // stored state stays.
  const activo = ficha.activo !== undefined && { activo: ficha.activo ? 1 : 0 };
  const escrito = escribir(db, id, { ...campos, nombre, ...activo });
  if (!conocido) return { id: String(id), estado: 'creado' };
  return { id: String(id), estado: escrito ? 'actualizado' : 'sin_cambios' };
}

/** The sheet with its minimum order in cents. */
function conTiposComprobados(ficha: Registro): Registro {
  for (const campo of ['nombre', ...CAMPOS_DE_TEXTO])
    exigir(esTextoOpcional(ficha[campo]), `El campo «${campo.replaceAll('_', ' ')}» debe ser un texto`);
  // The default serves the check alone: the sheet is returned without it, so guardarFicha can
  // still tell an absent `activo` from a true one. Null is not replaced by the default and is
  // refused.
  const { plazo_pago_dias, pedido_minimo, activo = true } = ficha;
  exigir(typeof (plazo_pago_dias ?? 0) === 'number', 'El plazo de pago debe ser un número de días');
  exigir(Number.isFinite(pedido_minimo ?? 0), 'El pedido mínimo debe ser un importe');
  exigir(typeof activo === 'boolean', '«activo» debe ser verdadero o falso');
  // Rounding is needed because 19.99 * 100 gives 1998.9999999999998 and must be stored as 1999.
  // The sheet is copied, not changed; null and absent pass through as they are.
  return typeof pedido_minimo === 'number'
    ? { ...ficha, pedido_minimo: Math.round(pedido_minimo * 100) }
    : ficha;
}

function porId(db: Base, id: string): Conocido {
  // An id that is not 1 to 15 digits skips the query and ends in the same 404 as an unknown one.
  const fila =
    /^\d{1,15}$/.test(id) &&
    db.sql.get<Conocido>`SELECT id, nombre, activo FROM proveedores WHERE id = ${Number(id)}`;
  if (!fila) throw fallo('Ese proveedor no existe en Tavol', 404);
  return fila;
}

/** It may have been entered at the till, under this or another name, and retired since. */
function porNifONombre(db: Base, ficha: Registro): Conocido | null {
  // This runs before the tax number is looked up, so a sheet without id needs a valid name even if
  // its number would match.
  const nombre = validarNombre(ficha.nombre);
  const nif = normalizarNif(ficha.nif);
  // The stored numbers are normalised here in code, which is why the rows are read and compared
  // one by one. Active suppliers come first, so when two share a number the active one is found
  // before the retired one.
  const conNif = db.sql.all<Conocido & { nif: string }>`SELECT id, nombre, activo, nif FROM proveedores
    WHERE nif <> '' ORDER BY activo DESC, id`;
  // A sheet with an empty tax number matches no row here and is looked up by name.
  return conNif.find((fila) => nif && normalizarNif(fila.nif) === nif) ?? buscarPorNombre(db, nombre);
}
