// An invoice in force changes in place while its day is open; afterwards another one replaces it as a whole.
import {
  type FacturaCompleta,
  type FilaFactura,
  FORMAS_PAGO_FACTURA,
  type FormaPagoFactura,
  type LineaFactura,
} from '../../../comun/tipos/factura.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerAjustes } from './ajustes.ts';
import { registrar } from './auditoria.ts';
import { errorDatos, normalizarLineas, totalesDe } from './calculo.ts';
import {
  clienteDeFactura,
  foto,
  guardarLineas,
  leerFactura,
  leerLineas,
  obtener,
  puedeEditarDirecto,
  sustituir,
} from './registroFacturas.ts';
import { limpiar } from './textos.ts';

/** What is absent keeps the invoice's value. */
export interface CambiosDeFactura {
  lineas?: unknown;
  forma_pago?: unknown;
}

export interface ContenidoDeFactura {
  lineas: LineaFactura[];
  forma_pago: FormaPagoFactura | null;
}

export type FacturaEditada = FacturaCompleta & { rectificativa: boolean; original_id?: number };

export function editar(
  db: Base,
  facturaId: number,
  cambios: CambiosDeFactura,
  { motivo }: { motivo?: string | null } = {},
): FacturaEditada {
  const factura = exigirEnVigor(db, facturaId);
  const contenido = cambiosNormalizados(db, factura, cambios);
  if (!difiere(db, factura, contenido)) throw errorDatos('No has cambiado nada');
  if (puedeEditarDirecto(db, factura)) return editarEnSitio(db, factura, contenido, motivo);
  if (!limpiar(motivo, 300)) {
    throw errorDatos('Indica el motivo del cambio: esta factura es de un día ya cerrado y queda registrado');
  }
  return rectificar(db, factura, contenido, motivo);
}

export function cambiosNormalizados(
  db: Base,
  factura: FilaFactura,
  cambios: CambiosDeFactura,
): ContenidoDeFactura {
  const lineas = normalizarLineas(cambios.lineas ?? leerLineas(db, factura.id));
  if (cambios.forma_pago === undefined) return { lineas, forma_pago: factura.forma_pago };
  const pedida = limpiar(cambios.forma_pago, 20);
  const forma_pago = FORMAS_PAGO_FACTURA.find((forma) => forma === pedida);
  if (!forma_pago) throw errorDatos('La forma de pago no es válida');
  return { lineas, forma_pago };
}

const CAMPOS = ['descripcion', 'cantidad', 'precio_unitario', 'descuento', 'iva_porcentaje'] as const;

/** Whether the invoice says something else than `contenido`: its lines, their order, or how it was paid. */
export function difiere(db: Base, factura: FilaFactura, contenido: ContenidoDeFactura): boolean {
  const lineas = leerLineas(db, factura.id);
  return (
    factura.forma_pago !== contenido.forma_pago ||
    lineas.length !== contenido.lineas.length ||
    lineas.some((linea, i) => CAMPOS.some((campo) => linea[campo] !== contenido.lineas[i]?.[campo]))
  );
}

function exigirEnVigor(db: Base, facturaId: number): FilaFactura {
  const factura = leerFactura(db, facturaId);
  if (!factura) throw fallo('No existe la factura', 404);
  if (factura.estado === 'anulada') throw fallo('La factura está anulada: usa «Volver a emitir»', 409);
  if (factura.estado === 'modificada') {
    const sustituta = leerFactura(db, factura.reemplazada_por_id ?? 0)?.numero_texto;
    throw fallo(`Esta factura ya fue sustituida${sustituta ? ` por la ${sustituta}` : ''}: edita esa`, 409);
  }
  return factura;
}

function editarEnSitio(
  db: Base,
  { id }: FilaFactura,
  { lineas, forma_pago }: ContenidoDeFactura,
  motivo: unknown,
): FacturaEditada {
  return transaccion(db, () => {
    const antes = foto(db, id);
    const { base, iva, total, desglose } = totalesDe(lineas);
    guardarLineas(db, id, lineas);
    db.sql.run`UPDATE fact_facturas SET base = ${base}, iva = ${iva}, total = ${total},
        desglose_json = ${JSON.stringify(desglose)}, forma_pago = ${forma_pago},
        editada_veces = editada_veces + 1, updated_at = datetime('now')
      WHERE id = ${id}`;
    const editada = obtener(db, id) as FacturaCompleta;
    registrar(db, 'editar', editada, { motivo, antes, despues: foto(db, id) });
    return { ...editada, rectificativa: false };
  });
}

/** The new invoice carries every line and the whole amounts, not the differences. */
function rectificar(
  db: Base,
  factura: FilaFactura,
  { lineas, forma_pago }: ContenidoDeFactura,
  motivo: unknown,
): FacturaEditada {
  return transaccion(db, () => {
    const nueva = sustituir(db, 'rectificar', factura, {
      serie: leerAjustes(db).serieRectificativa,
      tipo: 'rectificativa',
      cliente: clienteDeFactura(factura),
      forma_pago,
      lineas,
      importe_rectificado: totalesDe(lineas).total - factura.total,
      motivo,
      nota: factura.nota,
      origen: factura.origen,
    });
    return { ...nueva, rectificativa: true, original_id: factura.id };
  });
}
