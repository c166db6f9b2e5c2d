// The one intake of both voice agents: it reads what they send and hands an order to its creation.
import { diceNinguna } from '../../../comun/alergenos.ts';
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import { notaDeTiempo } from '../../../comun/observaciones.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { Canal } from '../../../comun/tipos/canales.ts';
import type { PedidoCompleto, TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import { condicionSql } from '../catalogo/canalesService.ts';
import { esTelefono } from '../clientes/llamadaEntrante.ts';
import { createPedido } from '../pedidos/alta/crearPedido.ts';
import { extraerTexto, textoDeDireccion } from '../pedidos/alta/textoDeVoz.ts';
import { leerLineas } from '../pedidos/lineas/lineaNueva.ts';
import { conPlurales, type ProductoNombrable, sinAcentos, sinPlurales } from './catalogoDeVoz.ts';
import { centimosDeVoz } from './importeDeVoz.ts';
import { corregirMenusDeVoz, type LineaDeAgente } from './menuDeVoz.ts';
import { crearPedidoVoz } from './pedidosVoz.ts';

const TIPO_SINONIMOS: readonly (readonly [TipoPedido, readonly string[]])[] = [
  ['mesa', ['mesa', 'local', 'sala', 'en el restaurante']],
  ['recogida', ['recogida', 'para llevar', 'takeaway', 'take away']],
  ['delivery', ['delivery', 'domicilio', 'a domicilio', 'reparto', 'envio', 'envío']],
];

/** What the own voice has settled before; the outside agent gives none of it. */
interface OpcionesDeEntrada {
  canal?: Canal;
  vozLlamadaId?: string;
  /** The number of the call, for a body that carries none. */
  telefono?: string | null;
  /** Euros; it replaces the agent's own price of a free text. */
  precioTotal?: number;
  /** Minutes. */
  tiempoEstimado?: number;
}

/** With `items` the menu prices the order; without them it is a free text at the agent's price. */
export function crearPedidoDeAgente(
  db: Base,
  cuerpo: Registro,
  opciones: OpcionesDeEntrada = {},
): PedidoCompleto {
  return traeItems(argumentosDe(cuerpo))
    ? crearConItems(db, cuerpo, opciones)
    : crearDeTexto(db, cuerpo, opciones);
}

/** A real call wraps the order in `args`; a trial from the agent's panel sends it loose. */
export const argumentosDe = (cuerpo: Registro): Registro => (esRegistro(cuerpo.args) ? cuerpo.args : cuerpo);

export const traeItems = ({ items }: Registro): boolean => Array.isArray(items) && items.length > 0;

export function tipoDicho(valor: unknown): TipoPedido | undefined {
  const dicho = String(valor ?? '')
    .trim()
    .toLowerCase();
  return TIPO_SINONIMOS.find(([, palabras]) => palabras.includes(dicho))?.[0];
}

export function tipoDeAgente(valor: unknown): TipoPedido {
  const tipo = tipoDicho(valor);
  if (tipo) return tipo;
  throw fallo(
    `tipo/modalidad de pedido "${String(valor ?? '')}" no reconocido — usa mesa/recogida/delivery (o domicilio, para llevar, etc.)`,
    400,
  );
}

function crearConItems(db: Base, cuerpo: Registro, opciones: OpcionesDeEntrada): PedidoCompleto {
  const { canal = 'telefono', vozLlamadaId, tiempoEstimado } = opciones;
  const args = argumentosDe(cuerpo);
  const tipo = tipoDeAgente(args.tipo || args.modalidad);
  const productoLlamado = buscadorPorNombre(db, canal);
  const lineas = leerLineas(args.items).map((linea) => resolverItem(linea, productoLlamado));
  return createPedido(db, {
    ...corregirMenusDeVoz(db, lineas),
    tipo,
    mesa_numero: args.mesa_numero,
    cliente: { nombre: extraerTexto(args.nombre_cliente), telefono: telefonoDe(cuerpo, opciones) },
    total_agente: centimosDeVoz(args.precio_total, { min: -MAX_PRECIO, max: MAX_PRECIO }),
    notas: conPuntos(notasDichas(args), tiempoEstimado ? notaDeTiempo(tiempoEstimado) : null),
    direccion: args.direccion,
    origen: 'retell',
    canal,
    alergias: listaDeTextos(args.alergias),
    voz_llamada_id: vozLlamadaId,
  });
}

function crearDeTexto(db: Base, cuerpo: Registro, opciones: OpcionesDeEntrada): PedidoCompleto {
  const args = argumentosDe(cuerpo);
  const tipo = tipoDeAgente(args.modalidad || args.tipo);
  const telefono = telefonoDe(cuerpo, opciones);
  if (args.pedido && typeof args.pedido === 'object') {
    console.log('[retell] "pedido" llegó como objeto, no como texto:', sinTokens(args.pedido));
  }
  if (!telefono && !args.nombre_cliente) {
    console.log('[retell] sin teléfono ni nombre de cliente. Payload completo:', sinTokens(cuerpo));
  }
  return crearPedidoVoz(db, {
    tipo,
    nombreCliente: args.nombre_cliente,
    telefono,
    direccion: args.direccion,
    pedidoTexto: args.pedido,
    precioTotal: opciones.precioTotal ?? args.precio_total,
    tiempoEstimado: opciones.vozLlamadaId ? opciones.tiempoEstimado : args.tiempo_estimado,
    notas: notasDichas(args),
    alergias: listaDeTextos(args.alergias),
    vozLlamadaId: opciones.vozLlamadaId,
  });
}

/** Less than an order may hold: the time it takes is added to them. */
const MAX_NOTAS = 3900;

/** An order is not refused for remarks without end, whatever they come in. */
const cortarTextos = (valor: unknown): unknown =>
  JSON.parse(JSON.stringify(valor ?? ''), (_, dentro) =>
    typeof dentro === 'string' ? dentro.slice(0, MAX_NOTAS) : dentro,
  );

/** What the caller said beside the dishes. Agents fill the field with the address, too, with a dash or «ninguna». */
export function notasDichas({ notas, direccion }: Registro): string {
  const texto = extraerTexto(cortarTextos(notas)).slice(0, MAX_NOTAS);
  const dicho = sinAcentos(texto).replace(/^(?:direccion(?: de entrega)?|entregar? en) /, '');
  // Of a text in another alphabet nothing is left to compare.
  const repite = dicho && ` ${sinAcentos(textoDeDireccion(direccion))} `.includes(` ${dicho} `);
  return repite || diceNinguna(texto) || !/[\p{L}\d]/u.test(texto) ? '' : texto;
}

function resolverItem(pedida: unknown, productoLlamado: BuscarProducto): LineaDeAgente {
  const linea = esRegistro(pedida) ? pedida : {};
  const conId = linea.producto_id && Number(linea.producto_id) !== 0;
  return {
    ...linea,
    producto_id: conId ? Number(linea.producto_id) : idDeNombre(linea.producto_nombre, productoLlamado),
    ...cambiosDichos(linea),
    extras: Array.isArray(linea.extras) ? linea.extras : listaDeTextos(linea.extras),
  };
}

/** Agents fill these fields with «sin observaciones», too. */
export const cambiosDichos = ({ notas, sin }: Registro) => ({
  notas: esRelleno(notas) ? null : notas,
  sin: listaDeTextos(sin).filter((uno) => !esRelleno(uno)),
});

/** «Ninguna» alone may be an option of the dish, such as its sauce. */
const esRelleno = (dicho: unknown): boolean =>
  diceNinguna(dicho) && /observaciones|notas|alergia|n\/a/i.test(String(dicho));

function idDeNombre(valor: unknown, productoLlamado: BuscarProducto): number {
  const nombre = extraerTexto(valor);
  if (!nombre) throw fallo('cada item debe indicar producto_id o producto_nombre', 400);
  const producto = productoLlamado(nombre);
  if (!producto) throw fallo(`no encuentro en la carta un producto llamado "${nombre}"`, 400);
  return producto.id;
}

type ProductoConNombre = Pick<ProductoNombrable, 'id' | 'nombre'>;
type BuscarProducto = (nombre: string) => ProductoConNombre | undefined;

/**
 * The menu is read once for all the names of an order. The channel only orders the candidates: a product outside it
 * is found, and then refused by its name.
 */
export function buscadorPorNombre(db: Base, canal: Canal): BuscarProducto {
  let productos: ProductoConNombre[] | undefined;
  return (nombre) => {
    productos ??= db
      .prepare(
        `SELECT p.id, p.nombre FROM productos p JOIN categorias c ON c.id = p.categoria_id
        WHERE p.eliminado = 0 ORDER BY (${condicionSql(canal)}) DESC, c.activo DESC, p.id`,
      )
      .all() as ProductoConNombre[];
    return productoLlamado(productos, nombre);
  };
}

/**
 * A whole name goes before part of one, which must be whole words: «Croqueta» finds «Croquetas de jamón». Only then
 * may «Cañas» be «Caña».
 */
function productoLlamado(productos: ProductoConNombre[], nombre: string): ProductoConNombre | undefined {
  const entero = productos.find((uno) => uno.nombre.toLowerCase() === nombre.toLowerCase());
  const dicho = sinAcentos(nombre);
  if (entero || !dicho) return entero;
  const palabras = new RegExp(conPlurales(dicho));
  return (
    productos.find((uno) => sinAcentos(uno.nombre) === dicho) ??
    productos.find((uno) => palabras.test(sinAcentos(uno.nombre))) ??
    productos.find((uno) => sinPlurales(sinAcentos(uno.nombre)) === sinPlurales(dicho))
  );
}

/** Hidden callers come as «anonymous»: what has no digits is no number, and the next source may have one. */
export function telefonoDe(cuerpo: Registro, opciones: OpcionesDeEntrada = {}): string | undefined {
  const args = argumentosDe(cuerpo);
  const deLaLlamada = esRegistro(cuerpo.call) && cuerpo.call.from_number;
  return [deLaLlamada, cuerpo.from_number, args.telefono, args.from_number, opciones.telefono]
    .map((valor) => extraerTexto(valor))
    .find(esTelefono);
}

export function listaDeTextos(valor: unknown): string[] {
  const unSoloTexto = typeof valor === 'object' ? '' : String(valor ?? '');
  const piezas: unknown[] = Array.isArray(valor) ? valor : unSoloTexto.split(/[,;\r\n]/);
  return piezas.flatMap((pieza) => (typeof pieza === 'string' && pieza.trim()) || []);
}

/** The data of a call may carry its access token, which no log is to hold. */
const sinTokens = (valor: unknown): string =>
  JSON.stringify(valor, (clave, dentro) => (/token/i.test(clave) ? undefined : dentro));
