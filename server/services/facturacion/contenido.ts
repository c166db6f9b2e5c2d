// What an invoice would say after some changes, and whether that differs from what it says.
import {
  type ClienteFactura,
  type FilaFactura,
  FORMAS_PAGO_FACTURA,
  type FormaPagoFactura,
  type LineaFactura,
} from '../../../comun/tipos/factura.ts';
import type { Base } from '../../db/sqlite.ts';
import { errorDatos, normalizarLineas } from './calculo.ts';
import {
  clienteFiscal,
  clienteSinNif,
  type DatosFiscales,
  datosCambiados,
  guardarFichaCliente,
} from './clienteFiscal.ts';
import { clienteDeFactura, leerLineas } from './registroFacturas.ts';
import { limpiar, limpiarOpcional } from './textos.ts';

/** What is absent keeps the invoice's value. */
export interface CambiosRecibidos {
  lineas?: unknown;
  forma_pago?: unknown;
  cliente?: DatosFiscales | null;
  nota?: unknown;
  fecha?: unknown;
}

export interface ContenidoDeFactura {
  lineas: LineaFactura[];
  forma_pago: FormaPagoFactura | null;
  cliente: ClienteFactura;
  nota: string | null;
}

export function cambiosNormalizados(
  db: Base,
  factura: FilaFactura,
  cambios: CambiosRecibidos,
): ContenidoDeFactura {
  const lineas = normalizarLineas(cambios.lineas ?? leerLineas(db, factura.id));
  const forma_pago = cambios.forma_pago === undefined ? factura.forma_pago : formaPedida(cambios.forma_pago);
  const cliente =
    cambios.cliente === undefined
      ? clienteDeFactura(factura)
      : clientePedido(db, factura, cambios.cliente ?? {});
  if (factura.tipo === 'completa' && !cliente.nif) {
    throw errorDatos('Una factura completa necesita los datos del cliente');
  }
  const nota = cambios.nota === undefined ? factura.nota : limpiarOpcional(cambios.nota, 300);
  return { lineas, forma_pago, cliente, nota };
}

function formaPedida(valor: unknown): FormaPagoFactura {
  const forma = FORMAS_PAGO_FACTURA.find((conocida) => conocida === limpiar(valor, 20));
  if (!forma) throw errorDatos('La forma de pago no es válida');
  return forma;
}

function clientePedido(db: Base, factura: FilaFactura, datos: DatosFiscales): ClienteFactura {
  const cliente = datos.nif || factura.tipo === 'completa' ? clienteFiscal(datos) : clienteSinNif(datos);
  // The record that the screen named may have been deleted meanwhile.
  const ficha = db.sql.get<{ id: number }>`SELECT id FROM clientes WHERE id = ${cliente.cliente_id}`;
  return { ...cliente, cliente_id: ficha?.id ?? factura.cliente_id };
}

const DE_LINEA = ['descripcion', 'cantidad', 'precio_unitario', 'descuento', 'iva_porcentaje'] as const;

export function difiere(db: Base, factura: FilaFactura, contenido: ContenidoDeFactura): boolean {
  const lineas = leerLineas(db, factura.id);
  return (
    factura.forma_pago !== contenido.forma_pago ||
    (factura.nota ?? '') !== (contenido.nota ?? '') ||
    datosCambiados(clienteDeFactura(factura), contenido.cliente).length > 0 ||
    lineas.length !== contenido.lineas.length ||
    lineas.some((linea, i) => DE_LINEA.some((campo) => linea[campo] !== contenido.lineas[i]?.[campo]))
  );
}

/** A customer with a tax id is kept in a record, and comes back with that record's id. */
export function conSuFicha(db: Base, cliente: ClienteFactura, factura: FilaFactura): ClienteFactura {
  const antes = clienteDeFactura(factura);
  if (!cliente.nif || !datosCambiados(antes, cliente).length) return cliente;
  const facturado = antes.nif ? antes : undefined;
  return { ...cliente, cliente_id: guardarFichaCliente(db, cliente, factura.cliente_id, facturado) };
}
