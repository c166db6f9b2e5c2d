// Cash that goes into or out of a drawer without being a sale.
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import {
  type AperturaCajon,
  type MovimientoCaja,
  type MovimientoDetallado,
  type Movimientos,
  type MovimientosDeDias,
  TIPOS_MOVIMIENTO,
  type TipoMovimiento,
} from '../../../comun/tipos/caja.ts';
import { PRINCIPAL, TODAS } from '../../../comun/tipos/equipo.ts';
import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { numeroDe, textoEscrito } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { limitesDeDias } from '../config/jornadaService.ts';
import { cajaDe, cajaElegida } from '../equipos/equiposService.ts';
import { equipoActual, usuarioActual } from '../personal/usuarioContexto.ts';
import { paraCaja } from '../stock/proveedoresService.ts';
import { guardar as guardarMotivo } from './cajaMotivosService.ts';
import { trasCierre } from './relojAtrasado.ts';

const MAX_CONCEPTO = 120;
const MAX_NOTA = 300;
export const MAX_QUIEN = 60;
const CONCEPTO_REPARTIDOR = 'Pago a repartidor';
const CONCEPTO_ENTREGA = 'Entrega de efectivo de repartidor';
const CONCEPTO_PROVEEDOR = 'Pago a proveedor';
const CONCEPTO_ENTRADA_PROVEEDOR = 'Entrada de proveedor';

/** Fields as a request brings them. */
export interface DatosMovimiento {
  tipo?: unknown;
  concepto?: unknown;
  importe?: unknown;
  nota?: unknown;
  repartidorId?: unknown;
  proveedorId?: unknown;
  proveedorNombre?: unknown;
  origen?: 'caja' | 'cajon';
  usuarioNombre?: unknown;
  caja?: unknown;
  equipo?: string | null;
  /** Remember the concept among the reasons to pick from. */
  guardarMotivo?: boolean;
}

/** Every check comes before the first write: a refused movement leaves no supplier and no reason behind. */
export function crearMovimiento(db: Base, datos: DatosMovimiento): MovimientoCaja {
  const tipo = leerTipo(datos.tipo ?? 'salida');
  const equipo = datos.equipo || equipoActual() || PRINCIPAL;
  const caja = datos.caja ? cajaElegida(db, datos.caja) : cajaDe(db, equipo);
  const importe = exigirImporte(datos.importe, tipo);
  const repartidor = indicado(datos.repartidorId) ? leerRepartidor(db, datos.repartidorId) : null;
  const conProveedor = nombraProveedor(datos);
  if (repartidor && conProveedor) throw fallo('Elige un proveedor o un repartidor, no los dos', 400);
  const nota = textoEscrito(datos.nota);
  if (nota.length > MAX_NOTA) throw fallo(`La nota admite hasta ${MAX_NOTA} caracteres`, 400);
  const concepto = repartidor ? conceptoDeRepartidor(tipo) : textoEscrito(datos.concepto);
  if (!conProveedor) {
    if (!concepto) throw fallo(`Indica el concepto de la ${tipo}`, 400);
    if (concepto.length > MAX_CONCEPTO) {
      throw fallo(`El concepto admite hasta ${MAX_CONCEPTO} caracteres`, 400);
    }
  }
  const quien = textoEscrito(datos.usuarioNombre);
  if (quien.length > MAX_QUIEN) {
    throw fallo(`El nombre de quien lo hace admite hasta ${MAX_QUIEN} caracteres`, 400);
  }

  return transaccion(db, () => {
    const proveedor = conProveedor ? paraCaja(db, datos) : null;
    if (datos.guardarMotivo && !proveedor && !repartidor) guardarMotivo(db, tipo, concepto);
    const { lastInsertRowid } = db.sql.run`INSERT INTO salidas_caja (concepto, importe, nota, repartidor_id,
        repartidor_nombre, proveedor_id, proveedor_nombre, tipo, origen, usuario_nombre, caja, equipo, tras_cierre)
      VALUES (${proveedor ? conceptoDeProveedor(tipo, proveedor.nombre) : concepto}, ${importe}, ${nota || null},
        ${repartidor?.id ?? null}, ${repartidor?.nombre ?? null}, ${proveedor?.id ?? null},
        ${proveedor?.nombre ?? null}, ${tipo}, ${datos.origen === 'cajon' ? 'cajon' : 'caja'},
        ${quien || usuarioActual()?.nombre || null}, ${caja}, ${equipo}, ${trasCierre(db, caja)})`;
    return leer(db, lastInsertRowid);
  });
}

/** Cash handed back for a cancelled invoice. */
export function apuntarDevolucion(
  db: Base,
  {
    factura: { id, numero_texto },
    importe,
    nota,
    caja,
  }: { factura: Pick<FilaFactura, 'id' | 'numero_texto'>; importe: number; nota: string; caja: string },
): void {
  if (importe <= 0) return;
  db.sql.run`INSERT INTO salidas_caja (concepto, importe, nota, caja, factura_id, tras_cierre)
    VALUES (${`Devolución factura ${numero_texto}`}, ${importe}, ${nota}, ${caja}, ${id}, ${trasCierre(db, caja)})`;
}

/**
 * Cash handed back for what is taken off a paid order, when the sums of this till do not fall by it. A close-out may
 * have counted the payment: then the sale shows less than was taken, which reports over both have to know.
 */
export function apuntarRebaja(
  db: Base,
  pedidoId: number,
  { importe, caja, contado }: { importe: number; caja: string; contado: boolean },
): void {
  if (importe <= 0) return;
  db.sql.run`INSERT INTO salidas_caja (concepto, importe, caja, ya_rebajada, tras_cierre)
    SELECT 'Devolución del pedido ' || coalesce(numero_dia, id) || ', ya cobrado', ${importe}, ${caja},
      ${Number(contado)}, ${trasCierre(db, caja)} FROM pedidos WHERE id = ${pedidoId}`;
}

/** The other side of it, in the open till that had taken the money and keeps it. */
export function apuntarRebajadoEnOtra(db: Base, pedidoId: number, importe: number, caja: string): void {
  if (importe <= 0) return;
  db.sql.run`INSERT INTO salidas_caja (tipo, concepto, importe, caja, tras_cierre)
    SELECT 'entrada', 'Pedido ' || coalesce(numero_dia, id) || ' devuelto desde otra caja', ${importe}, ${caja},
      ${trasCierre(db, caja)} FROM pedidos WHERE id = ${pedidoId}`;
}

/** A till keeps the cash of a sale that is undone: the customer had got his from another one. */
export function apuntarYaDevuelto(db: Base, pedidoId: number, importe: number, caja: string): void {
  if (importe <= 0) return;
  db.sql.run`INSERT INTO salidas_caja (tipo, concepto, importe, caja, factura_id, tras_cierre)
    SELECT 'entrada', 'Factura ' || numero_texto || ' devuelta desde otra caja', ${importe}, ${caja}, id,
      ${trasCierre(db, caja)}
    FROM fact_facturas WHERE pedido_id = ${pedidoId} AND devolucion = 'salida_caja' ORDER BY id DESC LIMIT 1`;
}

/** The management web hears of the deletion through the copy that stays. */
export function eliminarMovimiento(db: Base, id: unknown): MovimientoCaja {
  return transaccion(db, () => {
    const movimiento = leer(db, id);
    if (movimiento.cierre_id !== null) {
      throw fallo('Este movimiento pertenece a una caja ya cerrada y no se puede borrar', 409);
    }
    if (movimiento.origen === 'cajon') {
      throw fallo('Se anotó al abrir el cajón: queda registrado con su motivo y no se puede borrar', 409);
    }
    db.sql.run`INSERT OR REPLACE INTO salidas_caja_eliminadas (id, datos_json)
      VALUES (${movimiento.id}, ${JSON.stringify(movimiento)})`;
    db.sql.run`DELETE FROM salidas_caja WHERE id = ${movimiento.id}`;
    return movimiento;
  });
}

export function obtenerMovimiento(db: Base, id: unknown): MovimientoDetallado {
  const movimiento = leer(db, id);
  const proveedor = db.sql.get<NonNullable<MovimientoDetallado['proveedor']>>`SELECT nombre, nif, telefono
    FROM proveedores WHERE id = ${movimiento.proveedor_id}`;
  const cierre = db.sql.get<NonNullable<MovimientoDetallado['cierre']>>`SELECT id, hasta
    FROM cierres_caja WHERE id = ${movimiento.cierre_id}`;
  return { ...movimiento, proveedor: proveedor ?? null, cierre: cierre ?? null };
}

interface FiltroDias {
  desde?: unknown;
  hasta?: unknown;
  tipo?: unknown;
  caja?: string;
  /** Only so many openings, the first ones. */
  tope?: number;
}

/** Movements and drawer openings of some local days, both included, closed or not. */
export function movimientosEntre(
  db: Base,
  { desde, hasta, tipo = '', caja, tope }: FiltroDias = {},
): MovimientosDeDias {
  const { inicio, fin, ...dias } = limitesDeDias(desde, hasta);
  const deCaja = caja || TODAS;
  const movimientos = db.sql.all<MovimientoCaja>`SELECT * FROM salidas_caja
    WHERE created_at >= ${inicio} AND created_at < ${fin} AND (${deCaja} = 'todas' OR caja = ${deCaja})
    ORDER BY created_at, id`;
  const { entradas, entregas, salidas } = separar(movimientos);
  const soloUno = ['entrada', 'entrega', 'salida', 'apertura'].includes(String(tipo));
  const elegidos = <F>(deTipo: string, filas: F[]): F[] => (soloUno && tipo !== deTipo ? [] : filas);
  return {
    caja: deCaja,
    ...dias,
    ...conTotales({
      entradas: elegidos('entrada', entradas),
      entregas: elegidos('entrega', entregas),
      salidas: elegidos('salida', salidas),
    }),
    ...aperturasEntre(db, { inicio, fin, deCaja, tipo: String(tipo), tope }),
  };
}

/** There is one for every cash payment: unless they alone are asked for, those would bury the rest. */
function aperturasEntre(
  db: Base,
  filtro: { inicio: string; fin: string; deCaja: string; tipo: string; tope?: number },
): Pick<MovimientosDeDias, 'aperturas' | 'faltan'> {
  const { inicio, fin, deCaja, tipo, tope } = filtro;
  const ids = db.sql.all<{ id: number }>`SELECT id FROM cajon_aperturas
    WHERE created_at >= ${inicio} AND created_at < ${fin} AND (${deCaja} = 'todas' OR caja = ${deCaja})
      AND (${tipo} = 'apertura' OR (${tipo} = '' AND origen <> 'cobro'))
    ORDER BY created_at, id`.map(({ id }) => id);
  const aperturas = db.sql.all<AperturaCajon>`SELECT * FROM cajon_aperturas
    WHERE id IN (SELECT value FROM json_each(${lista(ids.slice(0, tope))})) ORDER BY created_at, id`;
  return { aperturas, ...(tope && { faltan: ids.length - aperturas.length }) };
}

/** Exits, entries and drivers' hand-overs, each with its total. */
export const repartirMovimientos = (movimientos: MovimientoCaja[]): Movimientos =>
  conTotales(separar(movimientos));

type Separados = Pick<Movimientos, 'entradas' | 'entregas' | 'salidas'>;

const separar = (movimientos: MovimientoCaja[]): Separados => ({
  salidas: movimientos.filter(({ tipo }) => tipo !== 'entrada'),
  entradas: movimientos.filter(({ tipo, repartidor_id }) => tipo === 'entrada' && !repartidor_id),
  entregas: movimientos.filter(({ tipo, repartidor_id }) => tipo === 'entrada' && repartidor_id),
});

const conTotales = ({ entradas, entregas, salidas }: Separados): Movimientos => ({
  entradas,
  entregas,
  salidas,
  totalEntradas: sumar(entradas),
  totalEntregas: sumar(entregas),
  totalSalidas: sumar(salidas),
});

const sumar = (movimientos: MovimientoCaja[]): number =>
  movimientos.reduce((total, { importe }) => total + importe, 0);

// ---- Checks that the drawer shares

export const indicado = (valor: unknown): boolean => textoEscrito(valor) !== '';

const nombraProveedor = ({ proveedorId, proveedorNombre }: DatosMovimiento): boolean =>
  indicado(proveedorId) || indicado(proveedorNombre);

export function exigirImporte(valor: unknown, tipo: TipoMovimiento): number {
  const importe = numeroDe(valor);
  if (!Number.isInteger(importe) || importe <= 0) {
    throw fallo(`El importe de la ${tipo} debe ser mayor que cero`, 400);
  }
  // A key held down: no till could add it up, nor be closed again.
  if (importe > MAX_PRECIO) {
    throw fallo(`El importe de la ${tipo} no puede pasar de un millón de euros`, 400);
  }
  return importe;
}

function leerTipo(tipo: unknown): TipoMovimiento {
  if (!TIPOS_MOVIMIENTO.includes(tipo as TipoMovimiento)) {
    throw fallo('El tipo de movimiento debe ser «entrada» o «salida»', 400);
  }
  return tipo as TipoMovimiento;
}

function leerRepartidor(db: Base, id: unknown): { id: number; nombre: string } {
  const repartidor = db.sql.get<{ id: number; nombre: string; activo: number }>`SELECT id, nombre, activo
    FROM repartidores WHERE id = ${Number(id)}`;
  if (!repartidor) throw fallo('El repartidor elegido no existe', 404);
  if (!repartidor.activo) throw fallo('El repartidor elegido está de baja', 400);
  return repartidor;
}

const conceptoDeRepartidor = (tipo: TipoMovimiento): string =>
  tipo === 'entrada' ? CONCEPTO_ENTREGA : CONCEPTO_REPARTIDOR;

const conceptoDeProveedor = (tipo: TipoMovimiento, nombre: string): string =>
  `${tipo === 'entrada' ? CONCEPTO_ENTRADA_PROVEEDOR : CONCEPTO_PROVEEDOR}: ${nombre}`.slice(0, MAX_CONCEPTO);

function leer(db: Base, id: unknown): MovimientoCaja {
  const movimiento = db.sql.get<MovimientoCaja>`SELECT * FROM salidas_caja WHERE id = ${Number(id)}`;
  if (!movimiento) throw fallo('El movimiento no existe', 404);
  return movimiento;
}
