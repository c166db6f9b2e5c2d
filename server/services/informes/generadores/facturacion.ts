// The sales as documents: a line for each paid order, with the state of its invoice.
import type { FilaFactura } from '../../../../comun/tipos/factura.ts';
import { type Base, lista } from '../../../db/sqlite.ts';
import { suma } from '../cuentas.ts';
import { desgloseIva } from '../gruposDeVentas.ts';
import { alerta, col, etiquetaTipo, type Generador, numeroPedido, tabla, valor } from '../piezas.ts';
import { cargarVentas, type Venta } from '../ventas.ts';

const SIN_FACTURA = 'Sin factura';
const CON_ERROR = 'Error al emitir';

export const informeFacturacion: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  const estadoDe = leerEstados(db, ventas);
  const filas = ventas.map((venta) => ({
    fecha: venta.cobrado_at,
    numero: numeroPedido(venta.numero),
    donde: etiquetaTipo(venta.tipo, venta.mesa_numero),
    cliente: venta.cliente?.nombre || venta.cliente?.telefono || '',
    base: venta.base,
    iva: venta.iva,
    total: venta.total,
    cobro: formaDeCobro(venta),
    ...estadoDe(venta.id),
  }));
  const sinFactura = filas.filter(({ factura, verifactu }) => factura === SIN_FACTURA && !verifactu);
  const conError = filas.filter(
    ({ factura, verifactu }) => factura === CON_ERROR || verifactu.endsWith('ERROR'),
  );
  return {
    resumen: [
      valor('Facturación (IVA incluido)', suma(filas, 'total')),
      valor('Base imponible', suma(filas, 'base')),
      valor('IVA repercutido', suma(filas, 'iva')),
      valor('Documentos', filas.length, 'num'),
      alerta('Cobrados sin factura emitida', sinFactura.length),
      alerta('Facturas con error', conError.length),
    ],
    tablas: [
      tabla(
        'Facturación del periodo (un documento por pedido cobrado)',
        [
          col('fecha', 'Cobrado', 'fechahora'),
          col('numero', 'Pedido'),
          col('donde', 'Tipo / mesa'),
          col('cliente', 'Cliente'),
          col('base', 'Base', 'euro'),
          col('iva', 'IVA', 'euro'),
          col('total', 'Total', 'euro'),
          col('cobro', 'Cobro'),
          col('factura', 'Factura'),
          col('verifactu', 'Veri*Factu'),
        ],
        filas,
        ['base', 'iva', 'total'],
      ),
      desgloseIva(ventas),
    ],
  };
};

function formaDeCobro({ efectivo, tarjeta }: Venta): string {
  if (tarjeta <= 0) return 'Efectivo';
  return efectivo > 0 ? 'Efectivo + Tarjeta' : 'Tarjeta';
}

type Propia = Pick<FilaFactura, 'numero_texto' | 'estado' | 'tipo'>;

interface Externa {
  estado: string;
  referencia_externa: string | null;
}

type DePedido<Fila> = Fila & { pedido_id: number };

function leerEstados(db: Base, ventas: Venta[]) {
  const ids = lista(ventas.map(({ id }) => id));
  const ultimas = <Fila>(filas: DePedido<Fila>[]) => new Map(filas.map((fila) => [fila.pedido_id, fila]));
  // An invoice in force comes after all the others of its order.
  const propias = ultimas(db.sql.all<DePedido<Propia>>`SELECT pedido_id, numero_texto, estado, tipo
    FROM fact_facturas WHERE pedido_id IN (SELECT value FROM json_each(${ids})) ORDER BY estado = 'emitida', id`);
  const externas = ultimas(db.sql.all<DePedido<Externa>>`SELECT pedido_id, estado, referencia_externa
    FROM facturas WHERE pedido_id IN (SELECT value FROM json_each(${ids})) ORDER BY id`);
  const registros = ultimas(db.sql.all<DePedido<{ texto: string }>>`
    SELECT pedido_id, num_serie_factura || ' · ' || estado AS texto
    FROM verifactu_registros WHERE pedido_id IN (SELECT value FROM json_each(${ids})) ORDER BY id`);
  const descartadas = ultimas(db.sql.all<{ pedido_id: number }>`SELECT pedido_id
    FROM fact_sin_factura WHERE pedido_id IN (SELECT value FROM json_each(${ids}))`);
  return (id: number) => {
    const [propia, externa] = [propias.get(id), externas.get(id)];
    const verifactu = registros.get(id)?.texto ?? '';
    if (propia) return { factura: estadoFacturaPropia(propia), verifactu };
    if (externa) return { factura: estadoFactura(externa), verifactu };
    return {
      factura: descartadas.has(id) && !verifactu ? 'Sin factura (descartada)' : SIN_FACTURA,
      verifactu,
    };
  };
}

function estadoFacturaPropia({ numero_texto, estado, tipo }: Propia): string {
  if (estado !== 'emitida') return `${estado === 'anulada' ? 'Anulada' : 'Sustituida'} (${numero_texto})`;
  return `Emitida (${numero_texto})${tipo === 'simplificada' ? '' : ` · ${tipo}`}`;
}

function estadoFactura({ estado, referencia_externa }: Externa): string {
  if (estado === 'enviado') return referencia_externa ? `Emitida (${referencia_externa})` : 'Emitida';
  return estado === 'error' ? CON_ERROR : 'Pendiente de emitir';
}
