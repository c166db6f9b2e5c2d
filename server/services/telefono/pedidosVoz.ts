// An order that a voice agent sends in words, with a total that it worked out itself.
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import { notaDeTiempo } from '../../../comun/observaciones.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { textoOpcional } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { alergiasParaGuardar } from '../catalogo/alergenosService.ts';
import { crearPlatoDictado, type PlatoDictado } from '../cocinas/cocinasDePedido.ts';
import { exigirPrincipal } from '../equipos/enlaceMaster.ts';
import { clienteDeLlamada } from '../pedidos/alta/clientesDePedido.ts';
import { crearImpresion, exigirTipo } from '../pedidos/alta/crearPedido.ts';
import { siguienteNumeroDia } from '../pedidos/alta/numeroDia.ts';
import {
  dividirEnPlatos,
  dividirRespetandoParentesis,
  extraerTexto,
  type Plato,
  textoDeDireccion,
} from '../pedidos/alta/textoDeVoz.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { insertarLinea, MAX_UNIDADES } from '../pedidos/lineas/lineaNueva.ts';
import { obtenerProductoPlaceholderVoz } from '../pedidos/lineas/productosInternos.ts';
import { aplicarCargosAutomaticos } from '../pedidos/precio/cargosAutomaticos.ts';
import { centimosDeVoz } from './importeDeVoz.ts';
import { Y_OTRO_PLATO } from './textoLibreDeVoz.ts';

/**
 * Values arrive untyped and are read by a helper for each inside crearPedidoVoz; only the notes
 * must already be text.
 */
interface DatosDeVoz {
  tipo?: unknown;
  nombreCliente?: unknown;
  telefono?: unknown;
  direccion?: unknown;
  pedidoTexto?: unknown;
  /** Euros. */
  precioTotal?: unknown;
  /** Minutes. */
  tiempoEstimado?: unknown;
  /** What the caller said beside the dishes. */
  notas?: string;
  alergias?: unknown;
  vozLlamadaId?: unknown;
}

/**
 * Text, total and notes are read before the transaction opens, so a refusal there has written
 * nothing. Client, order, lines, charges and print job then share one transaction. The lines need
 * the order's id, so the row goes in first with the stated total.
 */
export function crearPedidoVoz(db: Base, datos: DatosDeVoz): PedidoCompleto {
  exigirPrincipal(db);
  const tipo = exigirTipo(datos.tipo);
  const platos = dividirEnPlatos(datos.pedidoTexto);
  if (!platos.length) throw fallo('falta la descripción del pedido (campo "pedido")', 400);
  // "12,50", 12.5 and "12,50 €" are the same; what is no price counts as nothing.
  const total = centimosDeVoz(datos.precioTotal, { principio: true, min: 0, max: MAX_PRECIO }) ?? 0;
  const llamada = textoOpcional(datos.vozLlamadaId, 'vozLlamadaId');
  // Any falsy time, such as 0 or an empty text, becomes null here, so no time note is made from
  // it.
  const minutos = extraerTexto(datos.tiempoEstimado || null);
  const notas = conPuntos(datos.notas, minutos && notaDeTiempo(minutos, !llamada)) || null;
  return transaccion(db, () => {
    const direccion = textoDeDireccion(datos.direccion) || null;
    const clienteId = clienteDeLlamada(db, tipo, {
      nombre: extraerTexto(datos.nombreCliente) || null,
      telefono: extraerTexto(datos.telefono) || null,
      direccion,
    });
    // The total stored here is the one that the agent stated, or 0 when it gave no usable price.
    // The lines below are priced from that same figure, so the two start from one source.
    const pedidoId = db.sql.run`INSERT INTO pedidos
        (tipo, cliente_id, total, notas, direccion, origen, numero_dia, alergias, voz_llamada_id)
      VALUES (${tipo}, ${clienteId}, ${total}, ${notas}, ${direccion}, 'retell', ${siguienteNumeroDia(db)},
        ${alergiasParaGuardar(datos.alergias)}, ${llamada})`.lastInsertRowid;
    // Every dictated line hangs from this one product. The dish itself is told apart only by the
    // words in notas, and its price by precio_unitario, both of which come from the spread linea.
    const producto_id = obtenerProductoPlaceholderVoz(db);
    // Prices are shared out first and kitchens divided after. The other way round, a dish cut in
    // two would count as two unpriced dishes and take two shares of the rest.
    const lineas = repartirPorCocina(db, repartirPrecio(platos, total));
    for (const linea of lineas) insertarLinea(db, pedidoId, { producto_id, ...linea });
    aplicarCargosAutomaticos(db, pedidoId, tipo);
    crearImpresion(db, pedidoId, { origen: 'retell', tipo });
    return getPedidoCompleto(db, pedidoId) as PedidoCompleto;
  });
}

interface LineaDictada {
  notas: string;
  cantidad: number;
  precio_unitario: number;
}

/** Dishes that came without a price share what the priced ones leave of the total. */
export function repartirPrecio(platos: Plato[], total: number): LineaDictada[] {
  // Quantities become whole and stay within 1 and MAX_UNIDADES: 0 turns into 1 and 2.5 into 3. The
  // lower bound also keeps the division by cantidad further down from dividing by zero.
  const conUnidades = platos.map((plato) => ({
    ...plato,
    cantidad: Math.min(Math.max(Math.round(plato.cantidad), 1), MAX_UNIDADES),
    // What can be no price counts as none.
    precioUnitario: Math.abs(plato.precioUnitario ?? 0) > MAX_PRECIO ? null : plato.precioUnitario,
  }));
  // A price of 0 is a price: the dish is free and takes no share. Only null or undefined counts as
  // missing.
  const sinPrecio = conUnidades.filter(({ precioUnitario }) => precioUnitario == null).length;
  const valorados = conUnidades.reduce(
    (suma, { precioUnitario, cantidad }) => suma + (precioUnitario ?? 0) * cantidad,
    0,
  );
  // When the priced dishes already reach or pass the total, nothing is left and the unpriced ones
  // go in at 0, never below.
  const resto = Math.max(0, total - valorados);
  // Example: a total of 2000 with one dish of 2 units at 500 leaves 1000. Three unpriced dishes
  // then get a floor share of 333 each.
  const parte = sinPrecio ? Math.floor(resto / sinPrecio) : 0;
  let repartidos = 0;
  return conUnidades.map(({ texto, cantidad, precioUnitario }) => {
    if (precioUnitario != null) return { notas: texto, cantidad, precio_unitario: precioUnitario };
    repartidos++;
    // The last unpriced dish takes what flooring left over: 1000 - 333 * 2 = 334, so the shares
    // add up to resto exactly.
    const importe = repartidos === sinPrecio ? resto - parte * (sinPrecio - 1) : parte;
    // The share is for the whole line, so it is divided by the units. Rounding can move the line
    // by some cents: 1000 over 3 units gives 333 each, 999 in all.
    return { notas: texto, cantidad, precio_unitario: Math.round(importe / cantidad) };
  });
}

/**
 * A line goes to one kitchen only, so one that names dishes of several is divided, but not within the name of a dish:
 * «Pizza y 6 alitas» may be one. Its parts cost together what it cost.
 */
function repartirPorCocina(db: Base, lineas: LineaDictada[]): LineaDictada[] {
  // Made at the first possible cut and then reused for the remaining lines, so an order without
  // such a cut never builds it.
  let platoDictado: PlatoDictado | undefined;
  return lineas.flatMap((linea) => {
    const [primero = '', ...platos] = dividirRespetandoParentesis(linea.notas, Y_OTRO_PLATO);
    const textos = [primero];
    for (const plato of platos) {
      platoDictado ??= crearPlatoDictado(db);
      const anterior = textos.at(-1) as string;
      // A piece that is not cut off is joined back with the « y » that the split removed, and the
      // joined text becomes the left side for the next piece.
      const juntos = `${anterior} y ${plato}`;
      const [uno, otro, entero] = [anterior, plato, juntos].map(platoDictado);
      // If the whole text finds the same dish as one of its halves, the other half added nothing
      // to the name, so two dishes are likely. If it finds a different one, the joined words are a
      // name of their own and stay together.
      const sonDos = entero === uno || entero === otro;
      // Both halves must be found and belong to different kitchens. Two dishes of one kitchen stay
      // in one line.
      if (sonDos && uno && otro && uno.cocina !== otro.cocina) textos.push(plato);
      else textos[textos.length - 1] = juntos;
    }
    if (textos.length < 2) return linea;
    const partes = textos.map((texto) => ({ texto, cantidad: 1 }));
    // The unit price is what gets divided, and each part keeps the line's units. A line of 2 at
    // 1501 becomes two lines of 2, at 750 and 751, which still make 3002.
    return repartirPrecio(partes, linea.precio_unitario).map((parte) => ({
      ...parte,
      cantidad: linea.cantidad,
    }));
  });
}
