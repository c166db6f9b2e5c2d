// The trail of an invoice in words.
import { fechaES } from '../../../comun/dias.ts';
import { formatoEurosAgrupado as euros } from '../../../comun/dinero.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { DatosAuditados, LineaEscrita, RegistroAuditoria } from '../../../comun/tipos/factura.ts';
import { nombreFormaPago } from './textos.ts';

/** Those that concern one invoice; the others never show in its trail. */
const ACCIONES_FACTURA: Readonly<Record<string, string>> = {
  emitir: 'Factura emitida',
  editar: 'Factura editada',
  rectificar: 'Factura nueva que corrige a la anterior',
  anular: 'Factura anulada',
  completa: 'Convertida en factura completa',
  rehacer: 'Emitida de nuevo',
  diferida: 'Emitida con retraso (facturación diferida)',
  devolucion: 'Devolución',
  imprimir: 'Impresa',
  enviar: 'Enviada',
};

type Entrada = Pick<RegistroAuditoria, 'accion' | 'antes' | 'despues'>;

/**
 * An action without a title of its own is shown under its raw code, and without details.
 */
export const textoHistorial = (entrada: Entrada): { titulo: string; detalles: string[] } => ({
  titulo: ACCIONES_FACTURA[entrada.accion] ?? entrada.accion,
  detalles: detallesDe(entrada),
});

const DEVOLUCIONES = {
  salida_caja: 'Devolución apuntada como salida de caja',
  registrada: 'Devolución registrada',
};

/**
 * What is read from `despues` depends on the action. The four kinds of edit compare two states, so
 * they say nothing when there is no earlier one; the rest tell only what was recorded afterwards.
 */
function detallesDe({ accion, antes, despues }: Entrada): string[] {
  if (!despues) return [];
  switch (accion) {
    case 'editar':
    case 'rectificar':
    case 'completa':
    case 'rehacer':
      return antes ? cambiosFactura(antes, despues) : [];
    case 'anular':
      return [
        `Se anuló la factura (${euros(despues.total_anulado)})`,
        despues.devolucion ? DEVOLUCIONES[despues.devolucion] : 'Sin devolución',
      ];
    case 'devolucion':
      return [
        `${despues.tipo === 'salida_caja' ? 'Salida de caja' : 'Devolución registrada'} por ${euros(despues.importe)}`,
      ];
    case 'emitir':
    case 'diferida':
      // Without an order number the total is left out too, and an empty note leaves no blank line.
      return [
        despues.pedido ? `Pedido ${despues.pedido} · ${euros(despues.total)}` : '',
        despues.nota ?? '',
      ].filter(Boolean);
    default:
      return [];
  }
}

/**
 * The lines need only their written fields and may be readonly, so an edit still in the form can
 * be compared as well as a recorded state.
 */
type Foto = Omit<DatosAuditados, 'lineas'> & { lineas?: readonly LineaEscrita[] };

/** What differs between two states of an invoice; a field that `despues` lacks is not compared. */
export function cambiosFactura(antes: Foto, despues: Foto): string[] {
  // Compares the written texts, not the values: two states that read the same are no change, and
  // an empty one is written as a dash.
  const cambio = (
    rotulo: string,
    campo: keyof Foto,
    escribir: (foto: Foto) => string | undefined,
  ): string[] => {
    const [era, es] = [escribir(antes) || '—', escribir(despues) || '—'];
    // Only null and undefined count as lacking. A total that drops to 0 is still told, and so is a
    // text that was emptied.
    return (despues[campo] ?? null) !== null && era !== es ? [`${rotulo}: ${era} → ${es}`] : [];
  };
  return [
    ...cambio('Total', 'total', ({ total }) => euros(total)),
    ...cambio('Forma de pago', 'forma_pago', ({ forma_pago }) => nombreFormaPago(forma_pago)),
    ...cambio('Fecha', 'fecha', ({ fecha }) => fecha && fechaES(fecha)),
    ...cambio('Estado', 'estado', ({ estado }) => estado),
    ...cambio('Cliente', 'cliente', ({ cliente }) =>
      conPuntos(cliente?.nombre, cliente?.nif, cliente?.direccion, cliente?.email),
    ),
    ...soloEn(antes, despues).map(
      (linea) => `Línea quitada o cambiada: ${textoDeLinea({ ...linea, descuento: 0 })}`,
    ),
    ...soloEn(despues, antes).map((linea) => `Línea nueva o cambiada: ${textoDeLinea(linea)}`),
  ];
}

/**
 * Lines are matched by their text, since no identifier is at hand. Order and repetition do not
 * count: from two equal lines to one of them, nothing is reported. A line with a new price differs
 * on both sides, so it is told once as removed and once as new.
 */
function soloEn({ lineas = [] }: Foto, otra: Foto): LineaEscrita[] {
  const suyas = new Set(otra.lineas?.map(textoDeLinea));
  return lineas.filter((linea) => !suyas.has(textoDeLinea(linea)));
}

/**
 * Also the key by which `soloEn` matches lines: what is left out of this text can change without
 * being noticed. A discount of 0 is not written.
 */
const textoDeLinea = ({
  cantidad,
  descripcion,
  precio_unitario,
  descuento,
  iva_porcentaje,
}: LineaEscrita): string =>
  `${cantidad} × ${descripcion} (${euros(precio_unitario)}${descuento ? `, descuento ${euros(descuento)}` : ''}, IVA ${iva_porcentaje} %)`;
