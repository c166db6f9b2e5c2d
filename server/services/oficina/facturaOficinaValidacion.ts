// Which ticket a request of the office means, and whether it can have its full invoice. Nothing is changed here.
import { normalizarNif, validarNif } from '../../../comun/nif.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import type { Destinatario } from '../verifactu/contrato.ts';
import { facturaEnDuda, SIN_CONFIRMAR } from '../verifactu/facturadoFuera.ts';
import {
  conCuentaDeProveedor,
  proveedorConfigurado,
  proveedorDePedido,
  seFacturaAqui,
} from '../verifactu/facturaService.ts';
import type { Rechazo, Solicitud } from './facturaOficinaSolicitudes.ts';

export const SIN_TICKET: Rechazo = {
  codigo: 'TICKET_NO_ENCONTRADO',
  motivo: 'No existe en el TPV el ticket de esa factura',
};

/** The first check that fails decides. */
export function validar(db: Base, solicitud: Solicitud, pedido: PedidoCompleto | undefined): Rechazo | null {
  const nif = validarNif(solicitud.nif);
  if (!nif.valido) return { codigo: 'NIF_INVALIDO', motivo: nif.motivo };
  if (!solicitud.razon_social || solicitud.razon_social.length > 120) {
    return {
      codigo: 'DATOS_INCOMPLETOS',
      motivo: 'Falta la razón social del cliente (máximo 120 caracteres)',
    };
  }
  if (!solicitud.direccion) return { codigo: 'DATOS_INCOMPLETOS', motivo: 'Falta la dirección del cliente' };
  if (!pedido) return SIN_TICKET;
  if (pedido.estado === 'cancelado' || pedido.estado_pago !== 'pagado') {
    return {
      codigo: 'TICKET_NO_COBRADO',
      motivo: 'El ticket no está cobrado: solo se factura un ticket ya pagado',
    };
  }
  const completa = facturaCompletaDe(db, pedido.id);
  if (completa)
    return { codigo: 'YA_FACTURADO', motivo: `Este ticket ya tiene factura completa (${completa})` };
  if (seFacturaAqui(db, pedido.id)) return null;
  // Only the provider may make the full invoice of a ticket that it may have.
  if (facturaEnDuda(db, pedido.id) && !conCuentaDeProveedor(db)) {
    return { codigo: 'REVISAR_MANUALMENTE', motivo: SIN_CONFIRMAR };
  }
  if (proveedorConfigurado(db, proveedorDePedido(db, pedido.id))) return null;
  return {
    codigo: 'SIN_FACTURACION',
    motivo: 'La facturación de este local no está configurada (Ajustes > Veri*Factu)',
  };
}

const facturaCompletaDe = (db: Base, pedidoId: number): string | null | undefined =>
  db.sql.get<{ numero: string | null }>`SELECT coalesce(
    (SELECT num_serie_factura FROM verifactu_registros
      WHERE pedido_id = ${pedidoId} AND tipo_factura IN ('F1', 'F3')),
    (SELECT numero_texto FROM fact_facturas
      WHERE pedido_id = ${pedidoId} AND estado = 'emitida' AND cliente_nif <> '' ORDER BY id DESC),
    (SELECT coalesce(referencia, 'emitida') FROM solicitudes_factura
      WHERE pedido_id = ${pedidoId} AND estado = 'emitida')) AS numero`?.numero;

/** The invoices of each way of invoicing, in the order in which they are searched. */
const FACTURAS = [
  { tabla: 'fact_facturas', forma: /^(?:P-|f)(\d+)$/i, numero: 'numero_texto' },
  { tabla: 'verifactu_registros', forma: /^F-(\d+)$/, numero: 'num_serie_factura' },
  { tabla: 'facturas', forma: /^Q-(\d+)$/, numero: 'referencia_externa' },
] as const;

/** Any invoice of the ticket leads to it, also one that was cancelled or replaced. */
export function localizarPedido(
  db: Base,
  { factura_id, factura_numero }: Solicitud,
): PedidoCompleto | undefined {
  for (const { tabla, forma, numero } of FACTURAS) {
    const buscar = (columna: string, valor: string | null | undefined) =>
      valor &&
      db.prepare(`SELECT pedido_id FROM ${tabla} WHERE ${columna} = ? ORDER BY id DESC LIMIT 1`).get(valor);
    const factura = buscar('id', factura_id?.match(forma)?.[1]) || buscar(numero, factura_numero);
    if (factura) return getPedidoCompleto(db, Number(factura.pedido_id)) ?? undefined;
  }
  return undefined;
}

/** Postcode and town travel inside the address. */
export function destinatarioDe({ nif, razon_social, direccion, cp, municipio }: Solicitud): Destinatario {
  const poblacion = [cp, municipio].filter(Boolean).join(' ');
  return {
    nif: normalizarNif(nif),
    razonSocial: razon_social ?? '',
    direccion: [direccion, poblacion].filter(Boolean).join(', ').slice(0, 250),
  };
}
