// From a paid order to its invoice, once: an order with an invoice in force gets that one back.
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { esConDatos } from '../../../comun/textosFactura.ts';
import type { ClienteFactura, FacturaCompleta, OrigenFactura } from '../../../comun/tipos/factura.ts';
import type { MetodoPago, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { hoyYMD } from '../../utils/fechas.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { leerAjustes } from './ajustes.ts';
import { registrar } from './auditoria.ts';
import { normalizarLineas } from './calculo.ts';
import {
  type ClienteConNif,
  clienteFiscal,
  type DatosFiscales,
  guardarFichaCliente,
} from './clienteFiscal.ts';
import { cambiosNormalizados, conSuFicha } from './contenido.ts';
import { corregirReabierta } from './cuentaReabierta.ts';
import { quitarMarca } from './marcaReabierta.ts';
import { formaDePago, lineasDePedido } from './pedidoEnFactura.ts';
import { exigirFactura, insertar, sustituir, vigenteDePedido } from './registroFacturas.ts';

interface OpcionesDeEmision {
  /** Used only when the order itself names no method. */
  metodoPago?: MetodoPago | null;
  /** YYYY-MM-DD; today by default. */
  fecha?: string;
  /**
   * Goes to the new invoice, and to its audit entry when not empty.
   */
  nota?: string | null;
  /**
   * 'tpv' by default; 'diferida' also changes the name of the action in the audit trail.
   */
  origen?: OrigenFactura;
  /** Tax data as received: with them the invoice is a full one. */
  cliente?: DatosFiscales | null;
  motivo?: string | null;
}

/** `yaExistia`: nothing was issued, the invoice in force was given back. */
type FacturaEmitida = FacturaCompleta & { yaExistia: boolean };

/**
 * The gate for every issue that starts from an order. Cancelled is checked before unpaid, so an
 * order that is both is reported as cancelled.
 */
export function pedidoCobrado(db: Base, pedidoId: number): PedidoCompleto {
  const pedido = getPedidoCompleto(db, pedidoId);
  if (!pedido) throw fallo('No existe el pedido', 404);
  if (pedido.estado === 'cancelado') throw fallo('El pedido está cancelado: no se factura', 409);
  if (pedido.estado_pago !== 'pagado') {
    throw fallo('El pedido todavía no está cobrado: solo se factura lo cobrado', 409);
  }
  return pedido;
}

/**
 * The existing invoice is looked for first, and only without one is a new invoice built. In the
 * first case the customer, date, note and reason in the options are not used.
 */
export function emitirDePedido(db: Base, pedidoId: number, opciones: OpcionesDeEmision = {}): FacturaEmitida {
  const { metodoPago, fecha = hoyYMD(), nota, origen = 'tpv', motivo } = opciones;
  const pedido = pedidoCobrado(db, pedidoId);
  // A function, not a value, so that `corregirReabierta` receives the means to read the order's
  // lines and payment instead of their result. A new invoice calls it once, further down.
  const contenido = () => ({
    lineas: normalizarLineas(lineasDePedido(db, pedido)),
    forma_pago: formaDePago(db, pedido, metodoPago),
  });
  const vigente = vigenteDePedido(db, pedido.id);
  if (vigente) {
    // The returned id tells what happened: the same id means the invoice in force was given back,
    // another id means a different invoice now stands for the order, and `yaExistia` is false.
    const id = corregirReabierta(db, vigente, contenido);
    return { ...exigirFactura(db, id), yaExistia: id === vigente.id };
  }
  // Bad data that came with the request stop the issue with their error, whereas bad data in the
  // customer's record are swallowed by `clienteDeFicha` and lead to a simplified invoice.
  const fiscal = opciones.cliente ? clienteFiscal(opciones.cliente) : clienteDeFicha(pedido);
  const { lineas, forma_pago } = contenido();
  const { serieCompleta, serieSimplificada } = leerAjustes(db);
  // Customer record, invoice, mark and audit entry stand or fall together; a failure in the audit
  // also undoes the invoice.
  return transaccion(db, () => {
    // What was read from the customer's record is not written back.
    const cliente_id =
      fiscal && opciones.cliente ? guardarFichaCliente(db, fiscal, pedido.cliente_id) : pedido.cliente_id;
    // Series and type both hang on `fiscal`, so a full invoice cannot land in the simplified
    // series. Without tax data only the customer's name is carried, still linked to the customer
    // of the order.
    const id = insertar(db, {
      serie: fiscal ? serieCompleta : serieSimplificada,
      fecha,
      tipo: fiscal ? 'completa' : 'simplificada',
      pedido_id: pedido.id,
      cliente: { ...(fiscal ?? soloNombre(pedido)), cliente_id },
      forma_pago,
      lineas,
      nota,
      origen,
      motivo,
    });
    quitarMarca(db, pedido.id);
    // Read back after inserting, so that the audit and the caller get the stored invoice and not
    // the data sent to it.
    const factura = exigirFactura(db, id);
    registrar(db, origen === 'diferida' ? 'diferida' : 'emitir', factura, {
      motivo,
      despues: { pedido: numeroDePedido(pedido), total: pedido.total, ...(nota ? { nota } : {}) },
    });
    return { ...factura, yaExistia: false };
  });
}

/** A customer who always wants a full invoice; bad data in the record give a simplified one, never none. */
function clienteDeFicha({ cliente }: PedidoCompleto): ClienteConNif | null {
  // Customers without this preference get a simplified invoice even when their record holds
  // complete tax data.
  if (!cliente?.siempre_factura_completa) return null;
  try {
    // The fiscal name and address win, and the ordinary ones fill in when those are empty.
    // Postcode, town and province have no such fallback.
    return clienteFiscal({
      cliente_id: cliente.id,
      nif: cliente.nif,
      razon_social: cliente.razon_social || cliente.nombre,
      direccion: cliente.direccion_fiscal || cliente.direccion,
      cp: cliente.cp_fiscal,
      localidad: cliente.localidad_fiscal,
      provincia: cliente.provincia_fiscal,
      email: cliente.email,
    });
  } catch {
    return null;
  }
}

const soloNombre = ({ cliente }: PedidoCompleto): Omit<ClienteFactura, 'cliente_id'> => ({
  nif: null,
  nombre: cliente?.nombre ?? null,
  direccion: null,
  cp: null,
  localidad: null,
  provincia: null,
  email: null,
});

/** «Factura con datos»: a full invoice, in place of the simplified one when there is one. */
export function emitirCompletaDePedido(
  db: Base,
  pedidoId: number,
  cliente: DatosFiscales,
  { origen = 'tpv', motivo }: { origen?: OrigenFactura; motivo?: string | null } = {},
): FacturaCompleta & { yaExistia?: boolean } {
  // Payment is demanded even when an invoice already exists, so an order that is no longer paid
  // cannot have its invoice converted this way.
  const pedido = pedidoCobrado(db, pedidoId);
  const vigente = vigenteDePedido(db, pedido.id);
  // Three outcomes: no invoice issues a full one directly, a full one is refused with its number,
  // and a simplified one is replaced.
  if (!vigente) return emitirDePedido(db, pedido.id, { cliente, origen, motivo });
  if (esConDatos(vigente)) {
    throw fallo(`Este pedido ya tiene factura completa (${vigente.numero_texto})`, 409);
  }
  return convertirEnCompleta(db, vigente.id, cliente, { origen, motivo });
}

/**
 * Also works from an invoice alone, without checking the order, so state and type are checked
 * again here.
 */
export function convertirEnCompleta(
  db: Base,
  facturaId: number,
  datos: DatosFiscales,
  { origen, motivo }: { origen?: OrigenFactura; motivo?: string | null } = {},
): FacturaCompleta {
  const anterior = exigirFactura(db, facturaId);
  if (anterior.estado !== 'emitida') throw fallo('Solo se puede convertir una factura en vigor', 409);
  if (esConDatos(anterior)) {
    throw fallo('Ya es una factura completa: usa «Editar» para cambiar los datos', 409);
  }
  // The copy is marked as full so that the new data are normalised as those of a full invoice;
  // `anterior` keeps its own type for the replacement.
  const contenido = cambiosNormalizados(db, { ...anterior, tipo: 'completa' }, { cliente: datos });
  // The fields after the spread win over the normalised content, the note among them. Its wording
  // matches the notice that `avisosDeFactura` builds, which lets `notaAlPie` leave it out of the
  // foot when both name the same number.
  return transaccion(db, () =>
    sustituir(db, 'completa', anterior, {
      ...contenido,
      serie: leerAjustes(db).serieCompleta,
      tipo: 'completa',
      cliente: conSuFicha(db, contenido.cliente, anterior),
      nota: `Sustituye a la factura simplificada ${anterior.numero_texto}`,
      origen: origen ?? anterior.origen,
      motivo,
    }),
  );
}
