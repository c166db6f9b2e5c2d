// Brings back an order of which only the summary was kept.
import type { FilaPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { nowUtc } from '../../../utils/fechas.ts';
import { buscarCliente } from '../../clientes/llamadaEntrante.ts';
import { insertarLinea, type LineaPorGuardar } from '../lineas/lineaNueva.ts';
import { ajustarStockProducto } from '../lineas/stockDePedido.ts';
import type { FilaBorrada, LineaBorrada } from './pedidosBorrados.ts';

/**
 * Rebuilds an order row, its lines and their stock movement from the summary of a deleted order.
 * Products are found again by name and the customer by phone; what finds no match is left out and
 * told in the warnings returned with the id. The order row goes in before its lines, which are
 * saved under the id it gets. No transaction is opened here, so doing it all or nothing rests with
 * the caller.
 */
export function restaurarParcial(
  db: Base,
  borrado: FilaBorrada,
  guardadas: LineaBorrada[],
): { id: number; avisos: string[] } {
  // An empty array drops a line whose product is not found, so `lineas` holds only lines that can
  // be saved.
  const lineas = guardadas.flatMap((linea) => {
    const producto_id = productoPorNombre(db, linea.producto);
    return producto_id === null ? [] : [{ ...linea, producto_id }];
  });
  const perdidas = guardadas.length - lineas.length;
  // With 2 x 900 and 1 x 700 saved and the second product gone, the total becomes 1800. When no
  // line is lost the stored total stands, whatever the lines add up to.
  const total = perdidas
    ? lineas.reduce((suma, { precio_unitario, cantidad }) => suma + precio_unitario * cantidad, 0)
    : borrado.total;
  const clienteId = buscarCliente(db, borrado.cliente_telefono)?.id ?? null;
  const pagado = borrado.estado_pago === 'pagado';
  const creado = borrado.pedido_creado_en ?? nowUtc();
  // If another order has the id by now, NULL goes in and SQLite assigns a new one; hence the id
  // returned may differ from the old one.
  const ocupado = db.sql.get`SELECT 1 FROM pedidos WHERE id = ${borrado.pedido_id}`;

  const id = db.sql.run`INSERT INTO pedidos (id, tipo, mesa_numero, numero_dia, cliente_id, total, estado,
      estado_pago, metodo_pago, pagado_at, origen, created_at)
    VALUES (${ocupado ? null : borrado.pedido_id}, ${borrado.tipo}, ${borrado.mesa_numero}, ${borrado.numero_dia},
      ${clienteId}, ${total}, ${borrado.estado_previo || ('pendiente' satisfies FilaPedido['estado'])},
      ${pagado ? 'pagado' : 'pendiente'}, ${pagado ? borrado.metodo_pago : null}, ${pagado ? creado : null},
      'tpv', ${creado})`.lastInsertRowid;
  for (const linea of lineas) {
    insertarLinea(db, id, lineaPorGuardar(linea));
    // Negative because the order takes its units again: a line of 3 passes -3.
    ajustarStockProducto(db, linea.producto_id, -linea.cantidad);
  }

  const avisos = [
    'Recuperación parcial: se borró antes de que Tavol guardara la copia completa, así que no vuelven la dirección, las notas, las alergias ni los cobros parciales.',
  ];
  if (perdidas) {
    avisos.push(
      `${perdidas} línea(s) no se han podido recuperar porque su producto ya no existe; el importe es el de las líneas recuperadas.`,
    );
  }
  if (pagado) {
    avisos.push(
      'Estaba cobrado: vuelve como cobrado (con la fecha de creación como hora de cobro, que es lo único que se conserva). Revisa la caja.',
    );
  }
  if (borrado.cliente_nombre && clienteId === null) {
    avisos.push(`El cliente «${borrado.cliente_nombre}» no se ha podido enlazar con la ficha de Clientes.`);
  }
  return { id, avisos };
}

/**
 * `||` turns empty notes into NULL, while `??` keeps a `precio_original` of 0.
 */
const lineaPorGuardar = (linea: LineaBorrada & { producto_id: number }): LineaPorGuardar => ({
  producto_id: linea.producto_id,
  cantidad: linea.cantidad,
  precio_unitario: linea.precio_unitario,
  notas: linea.notas || null,
  invitacion_tipo: (linea.invitacion_tipo ?? null) as LineaPorGuardar['invitacion_tipo'],
  precio_original: linea.precio_original ?? null,
});

/**
 * A name can match several rows: those not marked `eliminado` come first, then the lowest id. A
 * product marked so still matches when it is the only one.
 */
const productoPorNombre = (db: Base, nombre: string): number | null =>
  db.sql.get<{ id: number }>`SELECT id FROM productos WHERE nombre = ${nombre} ORDER BY eliminado, id`?.id ??
  null;
