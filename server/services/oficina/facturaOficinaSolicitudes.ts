// The office's requests as they are stored, closed and answered.
import type { Base } from '../../db/sqlite.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import { limpiar } from '../facturacion/textos.ts';
import { sinVacios } from './valores.ts';

type Texto = 'factura_id' | 'factura_numero' | 'nif' | 'razon_social' | 'direccion' | 'cp' | 'municipio';

export interface Solicitud
  extends Record<Texto | 'motivo' | 'referencia' | 'serie' | 'fecha_hora', string | null> {
  solicitud_id: string;
  estado: 'recibida' | 'emitiendo' | 'emitida' | 'rechazada';
  pedido_id: number | null;
  /** The highest id before issuing: of the own invoices, or with a provider of the tax agency's records. */
  registro_max: number | null;
  /** The highest id of the provider's queue before issuing. */
  facturas_max: number | null;
  registro_id: number | null;
  factura_propia_id: number | null;
}

export interface Rechazo {
  codigo:
    | 'NIF_INVALIDO'
    | 'DATOS_INCOMPLETOS'
    | 'TICKET_NO_ENCONTRADO'
    | 'TICKET_NO_COBRADO'
    | 'YA_FACTURADO'
    | 'SIN_FACTURACION'
    | 'ERROR_EMISION'
    | 'REVISAR_MANUALMENTE';
  motivo: string;
}

export type Emitida = Pick<Solicitud, 'referencia' | 'fecha_hora'> &
  Partial<Pick<Solicitud, 'serie' | 'factura_propia_id'>>;

export const idDeSolicitud = (solicitud: unknown): string | null =>
  esRegistro(solicitud) && typeof solicitud.id === 'string' && solicitud.id && solicitud.id.length <= 40
    ? solicitud.id
    : null;

/** True when it is new. One without usable data is stored too, so that it gets its refusal. */
export function guardarSolicitud(db: Base, id: string, solicitud: Registro): boolean {
  const factura = esRegistro(solicitud.factura) ? solicitud.factura : {};
  const cliente = esRegistro(solicitud.cliente) ? solicitud.cliente : {};
  const nif = texto(cliente.nif, 20)?.toUpperCase().replaceAll(' ', '') ?? null;
  const { changes } = db.sql
    .run`INSERT INTO solicitudes_factura (solicitud_id, factura_id, factura_numero, nif,
      razon_social, direccion, cp, municipio, creada)
    VALUES (${id}, ${texto(factura.id, 64)}, ${texto(factura.numero, 64)}, ${nif},
      ${texto(cliente.razon_social, 200)}, ${texto(cliente.direccion, 200)}, ${texto(cliente.cp, 10)},
      ${texto(cliente.municipio, 80)}, ${texto(solicitud.creada, 40)})
    ON CONFLICT DO NOTHING`;
  return changes > 0;
}

export function cerrarEmitida(db: Base, id: string, factura: Emitida): void {
  db.sql.run`UPDATE solicitudes_factura SET estado = 'emitida', codigo = NULL, motivo = NULL,
      referencia = ${factura.referencia}, serie = ${factura.serie ?? null}, fecha_hora = ${factura.fecha_hora},
      factura_propia_id = ${factura.factura_propia_id ?? null}, updated_at = datetime('now')
    WHERE solicitud_id = ${id}`;
}

export function cerrarRechazada(db: Base, id: string, { codigo, motivo }: Rechazo, pedidoId?: number): void {
  db.sql.run`UPDATE solicitudes_factura SET estado = 'rechazada', codigo = ${codigo}, motivo = ${motivo},
      pedido_id = coalesce(${pedidoId ?? null}, pedido_id), updated_at = datetime('now')
    WHERE solicitud_id = ${id}`;
}

/** It is made from the closed row alone, so a result that is sent again is the same. */
export function cuerpoResultado(solicitud: Solicitud): Registro {
  const { estado, factura_propia_id: propia, registro_id: registro, serie, fecha_hora } = solicitud;
  if (estado === 'rechazada') {
    return { estado, motivo: texto(solicitud.motivo, 300) ?? 'No se pudo emitir la factura' };
  }
  const id = propia ? `P-${propia}` : registro && `F-${registro}`;
  return { estado, factura: sinVacios({ numero: texto(solicitud.referencia, 40), serie, id, fecha_hora }) };
}

const texto = (valor: unknown, maximo: number): string | null =>
  (typeof valor === 'string' && limpiar(valor, maximo)) || null;
