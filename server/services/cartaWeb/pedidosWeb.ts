// An order of the online menu, already paid: it is stored with the prices that the customer paid.
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import { notaDeWeb } from '../../../comun/observaciones.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { numeroDe } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerJson, textoSuelto } from '../../utils/json.ts';
import { enPeriodoAbierto } from '../caja/periodosCaja.ts';
import { trasCierre } from '../caja/relojAtrasado.ts';
import { cajaBase } from '../equipos/equiposService.ts';
import { upsertCliente } from '../pedidos/alta/clientesDePedido.ts';
import { crearImpresion } from '../pedidos/alta/crearPedido.ts';
import { siguienteNumeroDia } from '../pedidos/alta/numeroDia.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { insertarLinea, type LineaPorGuardar, MAX_UNIDADES } from '../pedidos/lineas/lineaNueva.ts';
import {
  obtenerProductoEnvioWeb,
  obtenerProductoPlaceholderVoz,
} from '../pedidos/lineas/productosInternos.ts';
import { ajustarStockProducto } from '../pedidos/lineas/stockDePedido.ts';

/** As the online-menu service sends it; nothing in it is taken for granted. */
export interface PedidoDeLaWeb {
  id?: unknown;
  codigo?: unknown;
  lineas?: unknown;
  total_cents?: unknown;
  cliente?: { nombre?: unknown; telefono?: unknown } | null;
  entrega?: Partial<Record<'direccion' | 'piso' | 'cp' | 'ciudad' | 'indicaciones', unknown>> | null;
  observaciones?: unknown;
  pagado_en?: unknown;
}

interface LineaDeLaWeb {
  ref?: unknown;
  nombre?: unknown;
  cantidad?: unknown;
  precio_cents?: unknown;
  modificaciones?: unknown;
  opciones?: unknown;
  nota?: unknown;
}

export interface FilaWeb {
  id: number;
  externo_id: number;
  destino: string;
  codigo: string | null;
  pedido_id: number | null;
  estado_web: 'recibido' | 'aceptado' | 'rechazado';
  ack_pendiente: number;
  devolucion_pendiente: number;
  devuelto: number;
  stock_devuelto: number;
  minutos: number | null;
  motivo_rechazo: string | null;
  total: number | null;
  payload_json: string | null;
  created_at: string;
  updated_at: string;
}

/** `pedido` is null when an order that was already here has since been deleted. */
interface ResultadoWeb {
  nuevo: boolean;
  pedido: PedidoCompleto | null;
  fila: FilaWeb;
}

/** `destino` stands for the address and the token that it came through. */
export function crearPedidoWeb(db: Base, web: PedidoDeLaWeb, destino: string): ResultadoWeb {
  const externoId = numeroDe(web.id);
  const lineasWeb = web.lineas;
  const valido =
    externoId > 0 && Number.isSafeInteger(externoId) && Array.isArray(lineasWeb) && lineasWeb.length;
  if (!valido) throw noValido();
  const conocida = reconocer(db, externoId, web, destino);
  if (conocida) return { nuevo: false, pedido: pedidoDe(db, conocida), fila: conocida };

  const filaId = transaccion(db, () => {
    const lineas = (lineasWeb as LineaDeLaWeb[]).map((linea) => prepararLinea(db, linea ?? {}));
    const suma = lineas.reduce((total, linea) => total + linea.precio_unitario * linea.cantidad, 0);
    const envio = Math.max(0, enteroDe(web.total_cents) - suma);
    // Figures beyond any real order would be stored, and then the base could not read them back.
    if (suma + envio > MAX_PRECIO || lineas.some(({ cantidad }) => cantidad > MAX_UNIDADES)) throw noValido();
    const codigo = texto(web.codigo) || String(externoId);
    const direccion = direccionDe(web.entrega);
    const caja = cajaBase(db);
    const pedidoId = db.sql
      .run`INSERT INTO pedidos (tipo, cliente_id, total, notas, direccion, origen, numero_dia,
        estado_pago, metodo_pago, pagado_at, cobrado_caja, tras_cierre)
      VALUES ('delivery', ${guardarCliente(db, web.cliente, direccion)}, ${suma + envio}, ${notaDe(web, codigo)},
        ${direccion}, 'web', ${siguienteNumeroDia(db)}, 'pagado', 'tarjeta', ${cuandoSePago(db, web)},
        ${caja}, ${trasCierre(db, caja)})`.lastInsertRowid;
    for (const { conStock, ...linea } of lineas) {
      insertarLinea(db, pedidoId, linea);
      if (conStock) ajustarStockProducto(db, linea.producto_id, -linea.cantidad);
    }
    if (envio) {
      insertarLinea(db, pedidoId, {
        producto_id: obtenerProductoEnvioWeb(db),
        cantidad: 1,
        precio_unitario: envio,
      });
    }
    crearImpresion(db, pedidoId, { origen: 'web', tipo: 'delivery', pagado: true });
    return db.sql.run`INSERT INTO pedidos_web
        (externo_id, destino, codigo, pedido_id, estado_web, ack_pendiente, total, payload_json)
      VALUES (${externoId}, ${destino}, ${texto(web.codigo) || null}, ${pedidoId}, 'recibido', 1, ${suma + envio},
        ${JSON.stringify(web)})`.lastInsertRowid;
  });
  const fila = leerFila(db, filaId);
  return { nuevo: true, pedido: pedidoDe(db, fila), fila };
}

const noValido = () => fallo('pedido de zoved-uvi no válido', 400);

/**
 * Another address or token may be the same shop, or another one whose ids begin again. Only the order itself can
 * tell: one that is recognised belongs to the present link from then on.
 */
function reconocer(db: Base, externoId: number, web: PedidoDeLaWeb, destino: string): FilaWeb | undefined {
  const filas = db.sql.all<FilaWeb>`SELECT * FROM pedidos_web WHERE externo_id = ${externoId}`;
  const propia = filas.find((fila) => fila.destino === destino);
  if (propia) return propia;
  const igual = filas.find(({ payload_json }) => senasDe(leerJson(payload_json) ?? {}) === senasDe(web));
  if (!igual) return undefined;
  db.sql.run`UPDATE pedidos_web SET destino = ${destino} WHERE id = ${igual.id}`;
  return { ...igual, destino };
}

/** What stays as it is once an order is paid. */
const senasDe = ({ codigo, pagado_en, total_cents, cliente }: PedidoDeLaWeb): string =>
  JSON.stringify([codigo, pagado_en, total_cents, cliente?.telefono].map(texto));

/** These rows are never deleted. */
export const leerFila = (db: Base, id: number): FilaWeb =>
  db.sql.get<FilaWeb>`SELECT * FROM pedidos_web WHERE id = ${id}` as FilaWeb;

const pedidoDe = (db: Base, { pedido_id }: FilaWeb): PedidoCompleto | null =>
  pedido_id === null ? null : getPedidoCompleto(db, pedido_id);

/** A paid order is never lost because a product no longer exists: its name then goes as a text. */
function prepararLinea(db: Base, linea: LineaDeLaWeb): LineaPorGuardar & { conStock: boolean } {
  const cantidad = Math.max(1, enteroDe(linea.cantidad));
  const precio_unitario = Math.max(0, enteroDe(linea.precio_cents));
  const cambios = cambiosDe(linea);
  const numero = /^P(\d+)$/.exec(texto(linea.ref))?.[1];
  const producto =
    numero && db.sql.get<{ id: number }>`SELECT id FROM productos WHERE id = ${Number(numero)}`;
  if (producto) {
    const notas = cambios.join(', ') || null;
    return { producto_id: producto.id, cantidad, precio_unitario, notas, conStock: true };
  }
  const nombre = texto(linea.nombre) || texto(linea.ref) || 'Producto';
  return {
    producto_id: obtenerProductoPlaceholderVoz(db),
    cantidad,
    precio_unitario,
    notas: [nombre, ...cambios.map((cambio) => `(${cambio})`)].join(' '),
    conStock: false,
  };
}

function cambiosDe({ modificaciones, opciones, nota }: LineaDeLaWeb): string[] {
  const sueltos = [modificaciones, opciones, nota].flatMap((valor) =>
    Array.isArray(valor) ? valor : [valor],
  );
  const textos = (sueltos as unknown[]).map((valor) =>
    texto(typeof valor === 'object' && valor !== null ? (valor as { texto?: unknown }).texto : valor),
  );
  return [...new Set(textos.filter(Boolean))];
}

/** The address goes to the customer's card too, unless a person corrected the one there. */
function guardarCliente(
  db: Base,
  cliente: PedidoDeLaWeb['cliente'],
  direccion: string | null,
): number | null {
  const id = upsertCliente(db, { nombre: texto(cliente?.nombre), telefono: texto(cliente?.telefono) });
  if (id !== null && direccion) {
    db.sql.run`UPDATE clientes SET direccion = ${direccion}
      WHERE id = ${id} AND (direccion IS NULL OR direccion_manual = 0)`;
  }
  return id;
}

function direccionDe(entrega: PedidoDeLaWeb['entrega']): string | null {
  const poblacion = [entrega?.cp, entrega?.ciudad].map(texto).filter(Boolean).join(' ');
  return [texto(entrega?.direccion), texto(entrega?.piso), poblacion].filter(Boolean).join(', ') || null;
}

const notaDe = (web: PedidoDeLaWeb, codigo: string): string => {
  const indicaciones = texto(web.entrega?.indicaciones);
  return conPuntos(
    notaDeWeb(codigo),
    texto(web.observaciones),
    indicaciones && `Indicaciones: ${indicaciones}`,
  );
};

function cuandoSePago(db: Base, { pagado_en }: PedidoDeLaWeb): string {
  const ahora = Date.now();
  return enPeriodoAbierto(db, Date.parse(texto(pagado_en)) || ahora, ahora);
}

const texto = (valor: unknown): string => textoSuelto(valor).trim();

/** 0 for what is no number. */
function enteroDe(valor: unknown): number {
  const entero = Math.round(numeroDe(valor));
  return Number.isSafeInteger(entero) ? entero : 0;
}
