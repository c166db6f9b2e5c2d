// An edit of an invoice from the form to the request, with the summary that is confirmed in between.
import { totalesDe } from '../../../comun/calculoFactura.ts';
import { formatoEurosAgrupado as euros } from '../../../comun/dinero.ts';
import { normalizarNif } from '../../../comun/nif.ts';
import type {
  CambiosDeFactura,
  FacturaCompleta,
  FormaPagoFactura,
  LineaFactura,
} from '../../../comun/tipos/factura.ts';
import { type ClienteEscrito, clienteEscritoDe, recortado } from './clienteEscrito.ts';
import { cambiosFactura } from './historial.ts';
import { nombreFormaPago, textoDiferencia } from './textos.ts';

/** In place, by a rectifying invoice, or as a new invoice after a cancelled one. */
export type ModoDeEdicion = 'directo' | 'rectificativa' | 'rehacer';

/**
 * The state of the edit form. `clienteEscritoDe` and `edicionDe` turn whatever the invoice lacks
 * into empty text, so the form has no null to handle.
 */
export interface Edicion {
  forma_pago: FormaPagoFactura;
  fecha: string;
  cliente: ClienteEscrito;
  motivo: string;
}

/**
 * Also run on the untouched invoice by `resumenDeEdicion`, to have a "before" of the same shape.
 * No customer record is passed, so only what the invoice itself says comes in; the email is added
 * apart because `clienteEscritoDe` gives none.
 */
export const edicionDe = (factura: FacturaCompleta): Edicion => ({
  forma_pago: factura.forma_pago ?? 'efectivo',
  fecha: factura.fecha,
  cliente: { ...clienteEscritoDe(factura), email: factura.cliente_email ?? '' },
  motivo: '',
});

export function cambiosDe(
  factura: FacturaCompleta,
  edicion: Edicion,
  lineas: readonly LineaFactura[],
): CambiosDeFactura {
  const cliente = recortado(edicion.cliente);
  // The amounts worked out for each line (`base`, `cuota`, `total`) are stripped, and only what
  // was written is sent. The note has no place in the form, so it is passed on as it was. An empty
  // tax id or reason and an unchanged date go as undefined.
  return {
    lineas: lineas.map(({ base: _base, cuota: _cuota, total: _total, ...escrita }) => escrita),
    forma_pago: edicion.forma_pago,
    cliente: { ...cliente, nif: cliente.nif || undefined, nombre: cliente.razon_social },
    nota: factura.nota ?? '',
    motivo: edicion.motivo.trim() || undefined,
    fecha: edicion.fecha === factura.fecha ? undefined : edicion.fecha,
  };
}

export function resumenDeEdicion(
  factura: FacturaCompleta,
  modo: ModoDeEdicion,
  edicion: Edicion,
  lineas: readonly LineaFactura[],
): string[] {
  const numero = factura.numero_texto;
  // An original total of 0 still counts: only null or undefined falls back to `total`.
  const antes = factura.total_original ?? factura.total;
  const { total } = totalesDe(lineas);
  const motivo = edicion.motivo.trim();
  // Total and payment are told even when they stay the same. The two snapshots hold neither, so
  // `cambiosFactura` cannot tell them a second time.
  return [
    {
      directo: `Se cambia esta factura y conserva su número (${numero}).`,
      rectificativa: `Esta factura es de un día ya cerrado: se guardará como una factura nueva que corrige a la ${numero}, y la antigua quedará marcada como modificada. Las dos se conservan.`,
      rehacer: `Se emitirá una factura nueva con fecha de hoy y estos datos. La ${numero} sigue anulada.`,
    }[modo],
    `Total: ${euros(antes)} → ${euros(total)}${textoDiferencia(total - antes)}`,
    `Forma de pago: ${nombreFormaPago(edicion.forma_pago)}`,
    ...cambiosFactura(fotoDe(edicionDe(factura), factura.lineas), fotoDe(edicion, lineas)),
    ...(motivo ? [`Motivo: ${motivo}`] : []),
  ];
}

/**
 * Both sides pass through the same trimming and the same `normalizarNif`, so a stray space around
 * a name does not show up as a change. `razon_social` is renamed because `cambiosFactura` reads
 * `nombre`.
 */
function fotoDe({ fecha, cliente }: Edicion, lineas: readonly LineaFactura[]) {
  const { razon_social: nombre, nif, email = '', ...resto } = recortado(cliente);
  return { fecha, lineas, cliente: { ...resto, nombre, nif: normalizarNif(nif), email } };
}
