// How the sales were paid, day by day, and every attempt to pay online: what the bank's statement is held against.
import { ymdLocalDeUtc } from '../../../utils/fechas.ts';
import { agrupar, suma, totalesDe } from '../cuentas.ts';
import { porFormaDePago, tablaDeFormasDePago } from '../gruposDeVentas.ts';
import { alerta, col, type Generador, numeroPedido, tabla, valor } from '../piezas.ts';
import { cargarIntentosDePago, contarFallidos } from '../registrosDeCaja.ts';
import { cargarVentas } from '../ventas.ts';

/**
 * Sets the money received, by method and by local day, beside the log of online payment attempts.
 * The sales obey the report's filters, but the attempts are loaded by range alone, so a filter
 * changes the first two tables and leaves the third as it was. The labels here are looked up by
 * the state stored with each attempt.
 */
const RESULTADOS = {
  iniciado: 'Iniciado (no completado)',
  autorizado: 'Autorizado',
  denegado: 'Denegado',
  error: 'Error',
};

export const informeCobros: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  // Taken by position: porFormaDePago has to keep the card as its second entry, or the percentage
  // shown would be that of another method.
  const [, conTarjeta] = porFormaDePago(ventas);
  const intentos = cargarIntentosDePago(db, r);
  // The stored time is UTC, so it is turned into a local date before grouping; otherwise a payment
  // near midnight could land on the wrong day. Groups come from the sales themselves, so a day
  // without any has no row.
  const dias = agrupar(
    ventas,
    ({ cobrado_at }) => ymdLocalDeUtc(cobrado_at),
    (delDia, dia) => {
      const { efectivo, tarjeta } = totalesDe(delDia, ['efectivo', 'tarjeta']);
      return { dia, efectivo, tarjeta, total: efectivo + tarjeta };
    },
  );
  return {
    resumen: [
      valor('Total cobrado', suma(ventas, 'total')),
      valor('Cobros', ventas.length, 'num'),
      valor('% con tarjeta', conTarjeta.pct, 'pct'),
      alerta('Intentos de pago online denegados o con error', contarFallidos(intentos)),
    ],
    tablas: [
      tablaDeFormasDePago(ventas, 'metodo'),
      tabla(
        'Cobros por día',
        [
          col('dia', 'Día', 'fecha'),
          col('efectivo', 'Efectivo', 'euro'),
          col('tarjeta', 'Tarjeta', 'euro'),
          col('total', 'Total', 'euro'),
        ],
        dias,
        ['efectivo', 'tarjeta', 'total'],
      ),
      tabla(
        'Intentos de pago online (Redsys)',
        [
          col('fecha', 'Fecha', 'fechahora'),
          col('pedido', 'Pedido'),
          col('proveedor', 'Medio'),
          col('estado', 'Resultado'),
          col('importe', 'Importe', 'euro'),
          col('referencia', 'Referencia'),
        ],
        intentos.map((intento) => ({
          fecha: intento.created_at,
          pedido: numeroPedido(intento.numero_dia) || `#${intento.pedido_id}`,
          proveedor: 'Tarjeta (Redsys)',
          estado: RESULTADOS[intento.estado],
          importe: intento.importe,
          referencia: intento.referencia_externa ?? '',
        })),
      ),
    ],
  };
};
