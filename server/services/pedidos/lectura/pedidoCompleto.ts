// The one shape in which an order leaves this area. A list of orders takes as many queries as one order.
import { ordenarAlergenos } from '../../../../comun/alergenos.ts';
import type { Cliente } from '../../../../comun/tipos/cliente.ts';
import type {
  AvisoAlergenos,
  DatosDeProducto,
  DatosWeb,
  FacturaDePedido,
  FilaLinea,
  FilaPedido,
  ImpresionCocina,
  ImpresionTicket,
  LineaAnulada,
  LineaPedido,
  PedidoCompleto,
  PedidoListado,
} from '../../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../../db/sqlite.ts';
import { leerJson, textoSuelto } from '../../../utils/json.ts';
import { adjuntarCobrado } from '../../caja/cuentaPedido.ts';
import { alergiasDePedido, crearAlergenosDeLinea } from '../../catalogo/alergenosService.ts';
import { ingredientesDeProductos } from '../../catalogo/ingredientesService.ts';
import { crearPartesDePasos } from '../../catalogo/partesDePasos.ts';
import { adjuntarCocinas } from '../../cocinas/cocinasDePedido.ts';
import { marcarSinImprimir } from '../../cocinas/sinImprimir.ts';
import { inicioDeJornada } from '../../config/jornadaService.ts';
import { adjuntarCamareros } from '../../personal/camarerosService.ts';
import { notificacionesDePedidos } from '../cambios/notificacionesService.ts';
import { datosDeProductos } from './datosDeProductos.ts';
import { eventosDePedido } from './historialPedido.ts';

export function getPedidoCompleto(db: Base, id: number): PedidoCompleto | null {
  const fila = db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${id}`;
  if (!fila) return null;
  const [{ cliente, ...pedido }] = completarPedidos(db, [fila]) as [PedidoListado];
  const lineas = [...pedido.items, ...pedido.items_anulados];
  const partesDePasos = crearPartesDePasos(db, productosDe(lineas));
  for (const linea of lineas) Object.assign(linea, partesDePasos(linea));
  return { ...pedido, historial: eventosDePedido(db, id), ...(cliente ? { cliente } : {}) };
}

export function completarPedidos(db: Base, filas: FilaPedido[]): PedidoListado[] {
  if (!filas.length) return [];
  const ids = filas.map(({ id }) => id);
  const lineas = leerLineas(db, ids);
  const anuladas = leerAnuladas(db, ids);
  const productoIds = productosDe([...lineas, ...anuladas]);
  const productos = datosDeProductos(db, productoIds);
  const ingredientes = ingredientesDeProductos(db, productoIds);
  const alergenosDe = crearAlergenosDeLinea(db, lineas);
  const lineasDe = agrupar(lineas);
  const anuladasDe = agrupar(anuladas);
  const clientes = leerClientes(db, filas);
  const impresiones = ultimas(
    db.sql.all<ImpresionTicket>`SELECT * FROM impresiones
      WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY id`,
  );
  const notificaciones = ultimas(notificacionesDePedidos(db, ids));
  const facturas = facturasDePedidos(db, ids);
  const jornada = inicioDeJornada(db);
  const webs = datosWebDePedidos(db, ids);
  const deCocina = agrupar(
    db.sql.all<Omit<ImpresionCocina, 'repetida'> & { pedido_id: number; repetida: number }>`
      SELECT pedido_id, cocina, estado, intentos, ultimo_error, repetida FROM impresiones_cocina
      WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY cocina`,
  );

  const pedidos = filas.map((fila) => {
    const alergias = alergiasDePedido(fila);
    const items = (lineasDe.get(fila.id) ?? []).map((linea): LineaPedido => {
      const suyos: string[] = alergenosDe(linea);
      const producto = productos.get(linea.producto_id) as DatosDeProducto;
      return {
        ...linea,
        ...producto,
        ingredientes: ingredientes.get(linea.producto_id) ?? [],
        alergenos: suyos,
        alergia_cliente: suyos.some((clave) => alergias.includes(clave)),
        cocina: null,
      };
    });
    const impresion = impresiones.get(fila.id);
    const notificacion = notificaciones.get(fila.id);
    const factura = facturas.get(fila.id);
    return {
      ...fila,
      items,
      alergias,
      avisos_alergenos: avisosDeLineas(items, alergias),
      items_anulados: (anuladasDe.get(fila.id) ?? []).map(
        (linea): LineaAnulada => ({
          ...linea,
          ...(productos.get(linea.producto_id) as DatosDeProducto),
          cocina: null,
        }),
      ),
      cliente: clientes.get(fila.cliente_id ?? 0) ?? null,
      ...(impresion ? { impresion } : {}),
      ...(notificacion ? { notificacion } : {}),
      ...(factura ? { factura } : {}),
      cocinas: [] as number[],
      web: webs.get(fila.id) ?? null,
      camarero_nombre: null,
      impresiones_cocina: (deCocina.get(fila.id) ?? []).map(({ pedido_id: _, repetida, ...impresa }) => ({
        ...impresa,
        ...(repetida ? { repetida: true as const } : {}),
      })),
      notas_sin_imprimir: [] as number[],
      comanda_sin_imprimir: false,
      de_esta_jornada: fila.created_at >= jornada,
    };
  });
  adjuntarCocinas(db, pedidos);
  marcarSinImprimir(db, pedidos);
  return adjuntarCobrado(db, adjuntarCamareros(db, pedidos));
}

/** The lines of several orders with what they show of their products, by order. */
export function lineasDePedidos(db: Base, ids: number[]): Map<number, (FilaLinea & DatosDeProducto)[]> {
  const lineas = leerLineas(db, ids);
  const productos = datosDeProductos(db, productosDe(lineas));
  return agrupar(
    lineas.map((linea) => ({ ...linea, ...(productos.get(linea.producto_id) as DatosDeProducto) })),
  );
}

/** The system's own invoice in force; without one, the latest that was made outside. */
function facturasDePedidos(db: Base, ids: number[]): Map<number, FacturaDePedido> {
  const externas = db.sql.all<FacturaDePedido>`SELECT * FROM facturas
    WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY id`;
  const registros = ultimas(
    db.sql.all<{ pedido_id: number; numero: string; rechazado: number }>`
      SELECT pedido_id, num_serie_factura AS numero, estado = 'ERROR' AS rechazado FROM verifactu_registros
      WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY id`,
  );
  const propias = db.sql.all<{ id: number; pedido_id: number; numero_texto: string; tipo: string }>`
    SELECT id, pedido_id, numero_texto, tipo FROM fact_facturas
    WHERE estado = 'emitida' AND pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY id`;
  return ultimas([
    ...externas.map((factura) => {
      const registro = registros.get(factura.pedido_id);
      if (!registro) return factura;
      const { numero: referencia_externa, rechazado } = registro;
      return { ...factura, referencia_externa, ...(rechazado ? { rechazada: true as const } : {}) };
    }),
    ...propias.map(({ numero_texto, ...factura }) => ({
      ...factura,
      estado: 'enviado' as const,
      referencia_externa: numero_texto,
      propia: true as const,
    })),
  ]);
}

export const facturaDePedido = (db: Base, pedidoId: number): FacturaDePedido | undefined =>
  facturasDePedidos(db, [pedidoId]).get(pedidoId);

export function datosWebDePedidos(db: Base, ids: number[]): Map<number, DatosWeb> {
  const filas = db.sql.all<
    Omit<DatosWeb, 'devolucion_pendiente' | 'observaciones'> & {
      pedido_id: number;
      devolucion: number;
      observaciones: string | null;
    }
  >`
    SELECT pedido_id, codigo, estado_web, devolucion_pendiente AS devolucion, minutos, motivo_rechazo,
      iif(json_valid(payload_json), payload_json -> '$.observaciones', NULL) AS observaciones
    FROM pedidos_web WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)}))`;
  return new Map(
    filas.map(({ pedido_id, devolucion, codigo, estado_web, observaciones, ...resto }) => [
      pedido_id,
      {
        codigo,
        estado_web,
        devolucion_pendiente: devolucion === 1,
        ...resto,
        observaciones: textoSuelto(leerJson(observaciones)).trim() || null,
      },
    ]),
  );
}

export function leerClientes(db: Base, pedidos: { cliente_id: number | null }[]): Map<number, Cliente> {
  const ids = [...new Set(pedidos.flatMap(({ cliente_id }) => cliente_id ?? []))];
  const filas = db.sql.all<Cliente>`SELECT * FROM clientes
    WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`;
  return new Map(filas.map((cliente) => [cliente.id, cliente]));
}

const leerLineas = (db: Base, ids: number[]): FilaLinea[] =>
  db.sql.all<FilaLinea>`SELECT * FROM items_pedido
    WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY id`;

const leerAnuladas = (db: Base, ids: number[]): Omit<LineaAnulada, keyof DatosDeProducto | 'cocina'>[] =>
  db.sql.all<LineaAnulada>`SELECT * FROM items_anulados
    WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY id`;

const productosDe = (lineas: { producto_id: number }[]): number[] => [
  ...new Set(lineas.map(({ producto_id }) => producto_id)),
];

const agrupar = <F extends { pedido_id: number }>(filas: F[]): Map<number, F[]> =>
  Map.groupBy(filas, ({ pedido_id }) => pedido_id);

/** Of each order, its last row. */
const ultimas = <F extends { pedido_id: number }>(filas: F[]): Map<number, F> =>
  new Map(filas.map((fila) => [fila.pedido_id, fila]));

/** Free texts never match: only the known allergens do. */
function avisosDeLineas(items: LineaPedido[], alergias: string[]): AvisoAlergenos[] {
  const porProducto = Map.groupBy(
    items.filter(({ alergia_cliente }) => alergia_cliente),
    ({ producto_id }) => producto_id,
  );
  return [...porProducto].map(([producto_id, lineas]) => ({
    producto_id,
    producto: lineas[0]?.producto_nombre ?? '',
    alergenos: ordenarAlergenos(lineas.flatMap(({ alergenos }) => alergenos)).filter((clave) =>
      alergias.includes(clave),
    ),
  }));
}
