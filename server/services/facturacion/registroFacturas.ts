// The store of the restaurant's own invoices. None is ever deleted, and no series has a gap in its numbers.
import { totalesDe } from '../../../comun/calculoFactura.ts';
import type {
  ClienteFactura,
  DesgloseIva,
  FacturaCompleta,
  FilaFactura,
  FilaLineaFactura,
  FormaPagoFactura,
  FotoDeFactura,
  LineaFactura,
  OrigenFactura,
  TipoFactura,
} from '../../../comun/tipos/factura.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { type Fallo, fallo } from '../../utils/fallo.ts';
import { hoyYMD } from '../../utils/fechas.ts';
import { leerJson } from '../../utils/json.ts';
import { usuarioActual } from '../personal/usuarioContexto.ts';
import { leerAjustes } from './ajustes.ts';
import { type AccionFactura, registrar } from './auditoria.ts';
import { limpiarOpcional } from './textos.ts';

interface FacturaNueva {
  serie: string;
  fecha: string;
  tipo: TipoFactura;
  pedido_id: number | null;
  cliente: ClienteFactura;
  forma_pago: FormaPagoFactura | null;
  /** Already checked. */
  lineas: LineaFactura[];
  rectifica_id?: number | null;
  rehecha_de_id?: number | null;
  importe_rectificado?: number | null;
  motivo?: unknown;
  nota?: unknown;
  origen?: OrigenFactura;
}

/** As they are written on the invoices. */
export interface NumerosPerdidos {
  primero: string;
  ultimo: string;
}

/** Only inside the caller's transaction: when that fails, the number is free for the next invoice. */
export function insertar(db: Base, factura: FacturaNueva): number {
  const { serie, fecha, cliente, lineas, origen = 'tpv' } = factura;
  const anio = Number(fecha.slice(0, 4));
  const numero = reservarNumero(db, serie, anio);
  const { base, iva, total, desglose } = totalesDe(lineas);
  const usuario = usuarioActual();
  const { lastInsertRowid } = db.sql.run`INSERT INTO fact_facturas (serie, anio, numero, numero_texto, tipo,
      pedido_id, fecha, cliente_id, cliente_nif, cliente_nombre, cliente_direccion, cliente_cp,
      cliente_localidad, cliente_provincia, cliente_email, forma_pago, base, iva, total, desglose_json,
      rectifica_id, rehecha_de_id, importe_rectificado, motivo, nota, origen, usuario_id, usuario_nombre)
    VALUES (${serie}, ${anio}, ${numero}, ${textoNumero(serie, anio, numero)}, ${factura.tipo},
      ${factura.pedido_id}, ${fecha}, ${cliente.cliente_id}, ${cliente.nif || null}, ${cliente.nombre || null},
      ${cliente.direccion || null}, ${cliente.cp || null}, ${cliente.localidad || null},
      ${cliente.provincia || null}, ${cliente.email || null}, ${factura.forma_pago}, ${base}, ${iva}, ${total},
      ${JSON.stringify(desglose)}, ${factura.rectifica_id ?? null}, ${factura.rehecha_de_id ?? null},
      ${factura.importe_rectificado ?? null}, ${limpiarOpcional(factura.motivo, 300)},
      ${limpiarOpcional(factura.nota, 300)}, ${origen}, ${usuario?.id ?? null}, ${usuario?.nombre ?? null})`;
  const id = Number(lastInsertRowid);
  guardarLineas(db, id, lineas);
  return id;
}

/** A missing counter goes on after the invoices that exist. */
export function reservarNumero(db: Base, serie: string, anio: number): number {
  const { ultimo } = db.sql.get<{ ultimo: number }>`INSERT INTO fact_contadores (serie, anio, ultimo)
    SELECT ${serie}, ${anio}, coalesce(max(numero), 0) + 1 FROM fact_facturas
      WHERE serie = ${serie} AND anio = ${anio}
    ON CONFLICT (serie, anio) DO UPDATE SET ultimo = ultimo + 1 RETURNING ultimo` as { ultimo: number };
  return ultimo;
}

/**
 * The numbers that another base of the same issuer has given are taken here too. Gives, for each series, the first and
 * the last of them that this base knows nothing of.
 */
export function continuarNumeracion(db: Base, otra: Base): NumerosPerdidos[] {
  const aqui = ultimosNumeros(db);
  return ultimosNumeros(otra).flatMap(({ serie, anio, ultimo }) => {
    const conocido = aqui.find((otro) => otro.serie === serie && otro.anio === anio)?.ultimo ?? 0;
    if (ultimo <= conocido) return [];
    db.sql.run`INSERT INTO fact_contadores (serie, anio, ultimo) VALUES (${serie}, ${anio}, ${ultimo})
      ON CONFLICT (serie, anio) DO UPDATE SET ultimo = excluded.ultimo`;
    return { primero: textoNumero(serie, anio, conocido + 1), ultimo: textoNumero(serie, anio, ultimo) };
  });
}

/** Those of the invoices too, since a counter may be missing. */
export const ultimosNumeros = (db: Base) =>
  db.sql.all<{ serie: string; anio: number; ultimo: number }>`SELECT serie, anio, max(ultimo) AS ultimo
    FROM (SELECT serie, anio, ultimo FROM fact_contadores
      UNION ALL SELECT serie, anio, max(numero) FROM fact_facturas GROUP BY serie, anio)
    GROUP BY serie, anio`;

const textoNumero = (serie: string, anio: number, numero: number): string =>
  `${serie}-${anio}-${String(numero).padStart(5, '0')}`;

export function guardarLineas(db: Base, facturaId: number, lineas: LineaFactura[]): void {
  db.sql.run`DELETE FROM fact_lineas WHERE factura_id = ${facturaId}`;
  for (const [orden, linea] of lineas.entries()) {
    db.sql.run`INSERT INTO fact_lineas (factura_id, orden, descripcion, cantidad, precio_unitario, descuento,
        iva_porcentaje, base, cuota, total)
      VALUES (${facturaId}, ${orden}, ${linea.descripcion}, ${linea.cantidad}, ${linea.precio_unitario},
        ${linea.descuento}, ${linea.iva_porcentaje}, ${linea.base}, ${linea.cuota}, ${linea.total})`;
  }
}

export const leerLineas = (db: Base, facturaId: number): FilaLineaFactura[] =>
  db.sql.all<FilaLineaFactura>`SELECT * FROM fact_lineas WHERE factura_id = ${facturaId} ORDER BY orden, id`;

const obtener = (db: Base, id: number): FacturaCompleta | null => obtenerVarias(db, [id])[0] ?? null;

export const noExiste = (): Fallo => fallo('No existe la factura', 404);

export function exigirFactura(db: Base, id: number): FacturaCompleta {
  const factura = obtener(db, id);
  if (!factura) throw noExiste();
  return factura;
}

type FilaConNumeros = FilaFactura &
  Pick<FacturaCompleta, 'pedido_numero' | 'rectifica_numero' | 'reemplazada_por_numero'>;

/** Those that exist, by date, series and number. */
export function obtenerVarias(db: Base, ids: readonly number[]): FacturaCompleta[] {
  const filas = db.sql.all<FilaConNumeros>`SELECT f.*,
      (SELECT numero_dia FROM pedidos WHERE id = f.pedido_id) AS pedido_numero,
      (SELECT numero_texto FROM fact_facturas WHERE id = f.rectifica_id) AS rectifica_numero,
      (SELECT numero_texto FROM fact_facturas WHERE id = f.reemplazada_por_id) AS reemplazada_por_numero
    FROM json_each(${lista(ids)}) e CROSS JOIN fact_facturas f ON f.id = e.value
    ORDER BY f.fecha, f.serie, f.numero`;
  const lineas = Map.groupBy(
    db.sql.all<FilaLineaFactura>`SELECT * FROM fact_lineas
      WHERE factura_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY orden, id`,
    ({ factura_id }) => factura_id,
  );
  const { modoVerifactu } = leerAjustes(db);
  const cierre = cerradoHasta(db);
  return filas.map((fila) => {
    const dia_cerrado = fila.emitida_at <= cierre;
    const edicion = dia_cerrado || modoVerifactu ? 'rectificativa' : 'directo';
    return {
      ...fila,
      desglose: leerJson<DesgloseIva[]>(fila.desglose_json) ?? [],
      lineas: lineas.get(fila.id) ?? [],
      dia_cerrado,
      modo_verifactu: modoVerifactu,
      edicion: fila.estado === 'emitida' ? edicion : null,
    };
  });
}

/**
 * Issues an invoice in the place of another, which keeps its number, lines and amounts and stops counting. Only
 * inside the caller's transaction.
 */
export function sustituir(
  db: Base,
  accion: AccionFactura,
  anterior: FilaFactura,
  nueva: Omit<FacturaNueva, 'fecha' | 'pedido_id' | 'rectifica_id'>,
): FacturaCompleta {
  const antes = foto(db, anterior.id);
  const id = insertar(db, {
    ...nueva,
    fecha: hoyYMD(),
    pedido_id: anterior.pedido_id,
    rectifica_id: anterior.id,
  });
  db.sql.run`UPDATE fact_facturas SET estado = 'modificada', reemplazada_por_id = ${id},
    updated_at = datetime('now') WHERE id = ${anterior.id}`;
  const factura = exigirFactura(db, id);
  registrar(db, accion, factura, { motivo: nueva.motivo, antes, despues: foto(db, id) });
  return factura;
}

/** The order's invoice in force. */
export const vigenteDePedido = (db: Base, pedidoId: number): FilaFactura | null =>
  db.sql.get<FilaFactura>`SELECT * FROM fact_facturas WHERE pedido_id = ${pedidoId} AND estado = 'emitida'
    ORDER BY id DESC LIMIT 1` ?? null;

/** The invoice in force of the same sale, whose order has been deleted since: only its invoices lead to each other. */
export const vigenteSinPedido = (db: Base, id: number): FilaFactura | undefined =>
  db.sql.get<FilaFactura>`WITH RECURSIVE suyas (id) AS (
      SELECT ${id}
      UNION SELECT coalesce(f.rehecha_de_id, f.rectifica_id) FROM suyas JOIN fact_facturas f ON f.id = suyas.id
      UNION SELECT f.id FROM suyas JOIN fact_facturas f
        ON f.pedido_id IS NULL AND suyas.id IN (f.rectifica_id, f.rehecha_de_id))
    SELECT * FROM fact_facturas WHERE pedido_id IS NULL AND estado = 'emitida' AND id IN (SELECT id FROM suyas)`;

export function facturasDePedido(db: Base, pedidoId: number): FacturaCompleta[] {
  const suyas = db.sql.all<{ id: number }>`SELECT id FROM fact_facturas WHERE pedido_id = ${pedidoId}`;
  return obtenerVarias(
    db,
    suyas.map(({ id }) => id),
  ).sort((a, b) => a.id - b.id);
}

/** A close-out of any till closes the day of all that was issued until its very last second. Empty without one. */
export const cerradoHasta = (db: Base): string =>
  db.sql.get<{ hasta: string | null }>`SELECT max(hasta) AS hasta FROM cierres_caja`?.hasta ?? '';

export const clienteDeFactura = (factura: FilaFactura): ClienteFactura => ({
  cliente_id: factura.cliente_id,
  nif: factura.cliente_nif,
  nombre: factura.cliente_nombre,
  direccion: factura.cliente_direccion,
  cp: factura.cliente_cp,
  localidad: factura.cliente_localidad,
  provincia: factura.cliente_provincia,
  email: factura.cliente_email,
});

/** What the trail keeps of an invoice, read from the base now. */
export function foto(db: Base, facturaId: number): FotoDeFactura {
  const factura = exigirFactura(db, facturaId);
  const { cliente_id: _, ...cliente } = clienteDeFactura(factura);
  return {
    numero: factura.numero_texto,
    fecha: factura.fecha,
    tipo: factura.tipo,
    estado: factura.estado,
    total: factura.total,
    forma_pago: factura.forma_pago,
    cliente,
    lineas: factura.lineas.map(
      ({ descripcion, cantidad, precio_unitario, descuento, iva_porcentaje, total }) => ({
        descripcion,
        cantidad,
        precio_unitario,
        descuento,
        iva_porcentaje,
        total,
      }),
    ),
  };
}
