// Invoices in the owner's Quaderno account. The invoice names how it was paid, so one call is all it takes.
import type { LineaPedido, MetodoPago, PedidoCompleto } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { fallo, mensajeDe } from '../../../utils/fallo.ts';
import { hoyYMD } from '../../../utils/fechas.ts';
import type { Registro } from '../../../utils/json.ts';
import { getConfig, revelarValor } from '../../config/configService.ts';
import { ivaLocal, leerDato } from '../../config/datosLocal.ts';
import { type Cobrada, lineasCobradas } from '../../pedidos/lineas/lineasCobradas.ts';
import type { FacturaEntregada, Proveedor } from '../contrato.ts';
import { conIvaFacturado, descripcionDeLinea } from '../lineas.ts';
import { enviar, SinRespuesta } from '../salida.ts';

/**
 * Both ways in end in `crearFactura` and differ in the contact and in where the payment method
 * comes from: the caller gives it for a ticket, while a full invoice takes the one stored in the
 * order. An empty address becomes undefined, so it is left out of the JSON.
 */
export const QuadernoProvider: Proveedor = {
  submitInvoice: (db, pedido, metodoPago) => crearFactura(db, pedido, metodoPago, contactoDe(pedido)),
  submitInvoiceCompleta: (db, pedido, { nif, razonSocial, direccion }) =>
    crearFactura(db, pedido, pedido.metodo_pago, {
      kind: 'company',
      first_name: razonSocial,
      tax_id: nif,
      street_line_1: direccion || undefined,
      country: 'ES',
    }),
};

/**
 * The account and the key are read before anything is sent, so a missing setting fails with a 400
 * and no request leaves. The lines go back to the caller with the rate that was sent for each.
 */
async function crearFactura(
  db: Base,
  pedido: PedidoCompleto,
  metodoPago: MetodoPago | null,
  contact: Registro | undefined,
): Promise<FacturaEntregada> {
  const direccion = direccionDeLaCuenta(db);
  const apiKey = claveDeLaCuenta(db);
  const general = ivaLocal(db);
  // The rate already invoiced wins, then the product's own, then the general one. A rate of 0
  // counts as a rate: with a general 10, a product at 0 goes out at 0.
  const lineas = conIvaFacturado(pedido.items, (linea) => linea.producto_iva_porcentaje ?? general);
  const { ok, status, texto } = await enviar(db, direccion, {
    cabeceras: {
      'Content-Type': 'application/json',
      Authorization: `Basic ${Buffer.from(`${apiKey}:`).toString('base64')}`,
    },
    cuerpo: JSON.stringify({
      issue_date: hoyYMD(),
      currency: 'EUR',
      items: lineasCobradas({ ...pedido, items: lineas }).map(item),
      payment_method: metodoPago === 'efectivo' ? 'cash' : 'credit_card',
      contact,
    }),
  });
  // The provider has answered, so this is a plain error and not `SinRespuesta`, which is kept for
  // an unknown outcome.
  if (!ok) throw new Error(`Quaderno respondió ${status}: ${texto.slice(0, 300)}`);
  const { number, id, web_url, pdf_url, permalink, pdf } = leerFactura(texto);
  return { referencia: primero(number, id), urlPdf: primero(web_url, pdf_url, permalink, pdf), lineas };
}

function claveDeLaCuenta(db: Base): string {
  const { valor, error } = revelarValor(db, 'quaderno_api_key');
  if (error) throw fallo(`API Key de Quaderno: ${error}`, 400);
  if (!valor) throw fallo('quaderno_api_key no configurada (ve a Ajustes)', 400);
  return valor;
}

function direccionDeLaCuenta(db: Base): string {
  const cuenta = leerDato(db, 'quaderno_cuenta');
  if (!cuenta) throw fallo('quaderno_cuenta no configurada (ve a Ajustes)', 400);
  // Anything more than a label could send the key to another host.
  if (!/^[\w-]+$/.test(cuenta)) {
    throw fallo('quaderno_cuenta no es válida: escribe solo el nombre de la cuenta (ve a Ajustes)', 400);
  }
  // Any value but `produccion`, an unset one included, goes to the sandbox.
  const real = getConfig(db, 'quaderno_entorno') === 'produccion';
  return `https://${cuenta}.${real ? 'quadernoapp.com' : 'sandbox-quadernoapp.com'}/api/invoices`;
}

/** Our prices include VAT and the provider's `unit_price` does not, so the line goes by its total. */
const item = (linea: Cobrada<LineaPedido>): Registro => ({
  description: descripcionDeLinea(linea.producto_nombre, linea.notas),
  quantity: linea.cantidad,
  total_amount: linea.importe / 100,
  tax_1_name: 'IVA',
  tax_1_rate: linea.iva_facturado,
  tax_1_country: 'ES',
});

/**
 * A table order goes by its table even if it has a customer. Without a name the result is
 * undefined, and the JSON then has no contact at all.
 */
function contactoDe({ tipo, mesa_numero, cliente }: PedidoCompleto): Registro | undefined {
  if (tipo === 'mesa') return { first_name: `Mesa ${mesa_numero || '?'}` };
  return cliente?.nombre ? { first_name: cliente.nombre } : undefined;
}

/**
 * By now the status was a success, so a body that cannot be parsed leaves the invoice in doubt
 * rather than refused. A body of `null` gives an empty object, and so a null reference and URL.
 */
function leerFactura(texto: string): Registro {
  try {
    return JSON.parse(texto) ?? {};
  } catch (error) {
    throw new SinRespuesta(mensajeDe(error));
  }
}

/**
 * Empty texts, 0 and objects are passed over, and a number comes out as text: (undefined, 42)
 * gives '42'.
 */
const primero = (...valores: unknown[]): string | null =>
  valores.find((valor) => valor && ['string', 'number'].includes(typeof valor))?.toString() ?? null;
