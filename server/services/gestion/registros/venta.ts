// A sale for the management web. Nothing of the customer goes with it: no name, phone, address or order note.
import { leerParteExtra } from '../../../../comun/extras.ts';
import { PRODUCTO_TELEFONO } from '../../../../comun/filasDeSistema.ts';
import { clave } from '../../../../comun/nombres.ts';
import { esParteSin, partesDeNota } from '../../../../comun/notas.ts';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import type { OpcionDeDetalle } from '../../../../comun/tipos/detalle.ts';
import { PRINCIPAL } from '../../../../comun/tipos/equipo.ts';
import type { FilaPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import type { Registro } from '../../../utils/json.ts';
import { recortar } from '../../../utils/recortar.ts';
import { detalleDeLinea } from '../../catalogo/detalleLinea.ts';
import { idProducto } from '../../catalogo/idsEstables.ts';
import type { RegistroDeOficina } from '../../oficina/oficinaPayloads.ts';
import { facturaVigente, formaDeLosCobros, nombreDe } from '../../oficina/registros/venta.ts';
import { CANAL_DE_ORIGEN, canalDe, euros, instante, isoZ, sinVacios } from '../../oficina/valores.ts';
import { rotuloDe } from './equipos.ts';

const MAX_LINEAS = 200;
const ZONAS: Record<string, string> = { T: 'terraza', S: 'salon', B: 'barra' };

type Cobro = Record<'metodo' | 'created_at' | 'equipo' | 'caja', string | null> & { importe: number };
type Linea = Record<'producto_id' | 'cantidad' | 'precio_unitario', number> &
  Record<'producto' | 'familia' | 'notas' | 'detalle_json', string | null>;

/** An order that stops being a sale goes again as it was last sent, cancelled; one never sent stays here. */
export function ventaGestion(db: Base, ref: string, anterior: Registro | null): RegistroDeOficina | null {
  const pedido = db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${Number(ref)}`;
  const vendido = pedido?.estado_pago === 'pagado' && pedido.estado !== 'cancelado';
  const item = vendido ? comoVenta(db, pedido) : anterior && { ...anterior, estado: 'anulada' };
  return item && { tipo: 'ventas', id: `T-${ref}`, item };
}

function comoVenta(db: Base, pedido: FilaPedido): Registro {
  const { id } = pedido;
  const mesa = recortar(pedido.mesa_numero, 20);
  const partes = db.sql.all<Cobro>`SELECT metodo, importe, created_at, equipo,
    coalesce(nullif(caja, ''), ${PRINCIPAL}) AS caja FROM cobros_pedido WHERE pedido_id = ${id} ORDER BY id`;
  const cobros = partes.length ? partes : cobroEntero(pedido);
  const lineas = db.sql
    .all<Linea>`SELECT i.producto_id, p.nombre AS producto, c.nombre AS familia, i.cantidad,
      i.precio_unitario, i.notas, i.detalle_json
    FROM items_pedido i JOIN productos p ON p.id = i.producto_id LEFT JOIN categorias c ON c.id = p.categoria_id
    WHERE i.pedido_id = ${id} ORDER BY i.id LIMIT ${MAX_LINEAS}`;
  return sinVacios({
    id: `T-${id}`,
    fecha_hora: instante(pedido.pagado_at, pedido.updated_at, pedido.created_at),
    canal: canalDe(pedido),
    total: euros(pedido.total),
    forma_pago: recortar(pedido.metodo_pago ?? formaDeLosCobros(db, id), 40),
    usuario: recortar(nombreDe(db, pedido.cobrado_usuario_id) ?? nombreDe(db, pedido.usuario_id), 80),
    ticket_numero: recortar(numeroDePedido(pedido), 40),
    factura_numero: recortar(facturaVigente(db, id), 40),
    origen: CANAL_DE_ORIGEN[pedido.origen] ?? (pedido.origen === 'camarero' ? 'camarero' : 'tpv'),
    servicio: canalDe({ ...pedido, origen: 'tpv' }),
    camarero: recortar(camareroDe(db, pedido), 80),
    mesa,
    zona: ZONAS[mesa.charAt(0).toUpperCase()],
    equipo: rotuloDe(db, pedido.equipo),
    caja: rotuloDe(db, partes.at(-1)?.caja ?? pedido.cobrado_caja),
    propina: pedido.propina > 0 ? euros(pedido.propina) : null,
    cobros: cobros.length ? cobros.map((cobro) => comoCobro(db, cobro)) : null,
    repartidor: repartidorDe(db, pedido),
    estado: 'cobrada',
    lineas: lineas.map((linea) => lineaGestion(db, linea)),
  });
}

/** An order paid at one go has no payment rows. */
function cobroEntero({ metodo_pago, total, pagado_at, cobrado_equipo, cobrado_caja }: FilaPedido): Cobro[] {
  if (!metodo_pago) return [];
  const caja = cobrado_caja || (cobrado_equipo && PRINCIPAL);
  return [{ metodo: metodo_pago, importe: total, created_at: pagado_at, equipo: cobrado_equipo, caja }];
}

const comoCobro = (db: Base, { metodo, importe, created_at, equipo, caja }: Cobro): Registro =>
  sinVacios({
    metodo,
    importe: euros(importe),
    fecha_hora: isoZ(created_at),
    equipo: rotuloDe(db, equipo),
    caja: rotuloDe(db, caja),
  });

const camareroDe = (db: Base, { camarero_id }: FilaPedido): string | undefined =>
  db.sql.get<{ nombre: string }>`SELECT nombre FROM camareros WHERE id = ${camarero_id}`?.nombre;

function repartidorDe(
  db: Base,
  { repartidor_id, hora_salida, hora_vuelta }: FilaPedido,
): Registro | undefined {
  const fila = db.sql.get<{ nombre: string }>`SELECT nombre FROM repartidores WHERE id = ${repartidor_id}`;
  return (
    fila &&
    sinVacios({ nombre: recortar(fila.nombre, 80), salida: isoZ(hora_salida), vuelta: isoZ(hora_vuelta) })
  );
}

function lineaGestion(db: Base, linea: Linea): Registro {
  const { cantidad, precio_unitario, notas } = linea;
  const producto_id = idProducto(linea.producto_id);
  const importes = {
    cantidad,
    precio_unitario: euros(precio_unitario),
    importe: euros(precio_unitario * cantidad),
  };
  if (linea.producto === PRODUCTO_TELEFONO)
    return sinVacios({ producto_id, producto: 'Pedido telefónico', ...importes, nota: recortar(notas, 200) });
  const detalle = detalleDeLinea(db, linea);
  return sinVacios({
    producto_id,
    producto: recortar(linea.producto, 200),
    familia: recortar(linea.familia, 100),
    ...importes,
    ...detalle,
    nota: recortar(notaLibre(notas, detalle.opciones), 200),
  });
}

/** What is left of the note without what travels as options, removals and extras. */
function notaLibre(notas: string | null, opciones: OpcionDeDetalle[] = []): string {
  const elegidas = new Set(opciones.map((opcion) => clave(opcion?.texto)));
  const esOpcion = (parte: string) => elegidas.has(parte) || elegidas.has(parte.replace(/ x\d+$/, ''));
  return partesDeNota(notas)
    .filter((parte) => !esParteSin(parte) && !leerParteExtra(parte) && !esOpcion(clave(parte)))
    .join(', ');
}
