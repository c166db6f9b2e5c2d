// An invoice is marked as a letter and an id: «f» an own one, «v» a tax-agency record, «q» a provider's.
import { totalesDe } from '../../../../comun/calculoFactura.ts';
import { direccionEnUna } from '../../../../comun/direccionFactura.ts';
import type { DesgloseIva, FilaFactura, LineaFactura, TipoFactura } from '../../../../comun/tipos/factura.ts';
import type { FilaPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import type { Registro } from '../../../utils/json.ts';
import { recortar } from '../../../utils/recortar.ts';
import { lineasCobradas } from '../../pedidos/lineas/lineasCobradas.ts';
import { verifactuActivo } from '../../verifactu/estado.ts';
import { desgloseDeRegistro } from '../../verifactu/registros.ts';
import { canalDe, desglose, euros, type GrupoDeIva, instante, sinVacios } from '../valores.ts';
import { lineasDe } from './lineas.ts';

const MAX_TIPOS_DE_IVA = 10;
const ESTADO_AEAT: Record<string, string> = { SYNCHRONIZED: 'aceptada', PENDING: 'pendiente' };

export function factura(db: Base, ref: string): Registro | null {
  const construir = ref[0] === 'f' ? propia : ref[0] === 'v' ? deLaAgencia : delProveedor;
  return construir(db, Number(ref.slice(1)));
}

export const leerPropia = (db: Base, id: number): FilaFactura | undefined =>
  db.sql.get<FilaFactura>`SELECT * FROM fact_facturas WHERE id = ${id}`;

function propia(db: Base, id: number): Registro | null {
  const fila = leerPropia(db, id);
  if (!fila) return null;
  const numeroDeFactura = (otra: number | null) => otra && recortar(leerPropia(db, otra)?.numero_texto, 40);
  const { base, iva, total, desglose: grupos } = importesDe(db, fila);
  return sinVacios({
    id: `P-${id}`,
    serie: recortar(fila.serie, 20),
    numero: recortar(fila.numero_texto, 40),
    fecha_hora: instante(fila.emitida_at),
    tipo: fila.tipo,
    ...importes(base, iva, total, grupos),
    cliente: fila.cliente_nif
      ? cliente(fila.cliente_nif, fila.cliente_nombre, { direccion: direccionEnUna(fila) })
      : null,
    anulada: fila.estado !== 'emitida',
    rectifica_numero: numeroDeFactura(fila.rectifica_id),
    sustituida_por: fila.estado === 'modificada' ? numeroDeFactura(fila.reemplazada_por_id) : null,
    canal: canalDelPedido(db, fila.pedido_id),
  });
}

/** A cancelled invoice stores zeros; the office wants what it was worth. */
function importesDe(db: Base, fila: FilaFactura) {
  if (fila.estado !== 'anulada') {
    return { ...fila, desglose: JSON.parse(fila.desglose_json || '[]') as DesgloseIva[] };
  }
  const suma = totalesDe(db.sql.all<LineaFactura>`SELECT * FROM fact_lineas WHERE factura_id = ${fila.id}`);
  return { ...suma, total: fila.total_original ?? suma.total };
}

type Domicilio = Partial<Record<'direccion' | 'cp' | 'municipio', string | null>>;

type RegistroFiscal = Domicilio &
  Record<'pedido_id' | 'cuota_total' | 'importe_total', number> &
  Record<'serie' | 'num_serie_factura' | 'fecha_expedicion' | 'tipo_factura' | 'created_at', string> &
  Record<'estado' | 'huella_actual' | 'qr_url' | 'xml_firmado', string> &
  Record<'huella_anterior' | 'csv_rvs' | 'factura_sustituida', string | null> &
  Record<'destinatario_nif' | 'destinatario_nombre' | 'destinatario_direccion', string | null>;

/** With the customer's address: in its parts where the office asked for the invoice, else in one line. */
export function leerRegistroFiscal(db: Base, id: number) {
  const fila = db.sql.get<RegistroFiscal>`SELECT * FROM verifactu_registros WHERE id = ${id}`;
  if (!fila) return null;
  const domicilio = fila.destinatario_nif
    ? db.sql
        .get<Domicilio>`SELECT direccion, cp, municipio FROM solicitudes_factura WHERE registro_id = ${id}`
    : undefined;
  return {
    ...fila,
    direccion: fila.destinatario_direccion,
    ...domicilio,
    tipo: tipoDe(fila.tipo_factura),
    lineas: lineasFacturadas(db, fila.pedido_id, fila.importe_total),
    grupos: desgloseDeRegistro(fila),
  };
}

/** Each line at what it was charged: they add up to the invoice's total. */
const lineasFacturadas = (db: Base, pedidoId: number, total: number) =>
  lineasCobradas({
    items: lineasDe(db, pedidoId).map(({ producto, ...linea }) => ({ ...linea, producto_nombre: producto })),
    total,
  });

export type LineaFacturada = ReturnType<typeof lineasFacturadas>[number];

const tipoDe = (codigo: string): TipoFactura =>
  ['F1', 'F3'].includes(codigo) ? 'completa' : codigo.startsWith('R') ? 'rectificativa' : 'simplificada';

function deLaAgencia(db: Base, id: number): Registro | null {
  const fila = leerRegistroFiscal(db, id);
  if (!fila) return null;
  const { importe_total: total, cuota_total: iva } = fila;
  return sinVacios({
    id: `F-${id}`,
    serie: recortar(fila.serie, 20),
    numero: recortar(fila.num_serie_factura, 40),
    fecha_hora: instante(fila.created_at),
    tipo: fila.tipo,
    ...importes(total - iva, iva, total, fila.grupos.map(comoPropio)),
    cliente: fila.destinatario_nif ? cliente(fila.destinatario_nif, fila.destinatario_nombre, fila) : null,
    verifactu: verifactuActivo(db)
      ? sinVacios({
          huella: fila.huella_actual,
          qr_url: fila.qr_url,
          estado: ESTADO_AEAT[fila.estado] ?? fila.estado.toLowerCase(),
          csv: recortar(fila.csv_rvs, 100),
          registro_anterior: fila.huella_anterior,
        })
      : null,
    anulada: false,
    canal: canalDelPedido(db, fila.pedido_id),
  });
}

/**
 * Only once the provider has it. Its row holds no amounts: they are its order's. On the direct path the row only
 * points at the tax agency's record, and telling both would count the sale twice.
 */
export function leerDelProveedor(db: Base, id: number) {
  const fila = db.sql.get<{ pedido_id: number; numero: string | null; updated_at: string; total: number }>`
    SELECT f.pedido_id, f.referencia_externa AS numero, f.updated_at, coalesce(p.total, 0) AS total
    FROM facturas f LEFT JOIN pedidos p ON p.id = f.pedido_id WHERE f.id = ${id} AND f.estado = 'enviado'
      AND NOT EXISTS (SELECT 1 FROM verifactu_registros
        WHERE pedido_id = f.pedido_id AND num_serie_factura = f.referencia_externa)`;
  if (!fila) return null;
  const lineas = lineasFacturadas(db, fila.pedido_id, fila.total);
  return { ...fila, numero: fila.numero?.trim() || `Q-${id}`, lineas, grupos: desglose(db, lineas) };
}

function delProveedor(db: Base, id: number): Registro | null {
  const fila = leerDelProveedor(db, id);
  if (!fila) return null;
  const sumar = (campo: keyof GrupoDeIva) => fila.grupos.reduce((suma, grupo) => suma + grupo[campo], 0);
  return sinVacios({
    id: `Q-${id}`,
    numero: recortar(fila.numero, 40),
    fecha_hora: instante(fila.updated_at),
    tipo: 'simplificada',
    ...importes(sumar('base_cents'), sumar('iva_cents'), fila.total, fila.grupos.map(comoPropio)),
    anulada: false,
    canal: canalDelPedido(db, fila.pedido_id),
  });
}

type Grupo = Pick<DesgloseIva, 'tipo' | 'base' | 'cuota'>;

export const comoPropio = ({ tipo_iva, base_cents, iva_cents }: GrupoDeIva): Grupo => ({
  tipo: tipo_iva,
  base: base_cents,
  cuota: iva_cents,
});

const importes = (base: number, iva: number, total: number, grupos: Grupo[]): Registro => ({
  base: euros(base),
  iva: euros(iva),
  total: euros(total),
  desglose_iva: grupos.length
    ? grupos
        .slice(0, MAX_TIPOS_DE_IVA)
        .map((grupo) => ({ tipo: grupo.tipo, base: euros(grupo.base), cuota: euros(grupo.cuota) }))
    : null,
});

export const cliente = (
  nif: string,
  nombre: string | null,
  { direccion, cp, municipio }: Domicilio,
): Registro =>
  sinVacios({
    nif,
    nombre: recortar(nombre, 120),
    direccion: recortar(direccion, 200),
    cp: recortar(cp, 10),
    municipio: recortar(municipio, 80),
    pais: 'ES',
  });

function canalDelPedido(db: Base, id: number | null): string | undefined {
  const pedido = db.sql.get<FilaPedido>`SELECT origen, tipo, mesa_numero FROM pedidos WHERE id = ${id}`;
  return pedido && canalDe(pedido);
}
