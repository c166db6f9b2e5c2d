// An order that a voice agent sends in words, with a total that it worked out itself.
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { textoOpcional } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { alergiasParaGuardar } from '../catalogo/alergenosService.ts';
import { exigirPrincipal } from '../equipos/enlaceMaster.ts';
import { clienteDeLlamada } from '../pedidos/alta/clientesDePedido.ts';
import { crearImpresion, exigirTipo } from '../pedidos/alta/crearPedido.ts';
import { siguienteNumeroDia } from '../pedidos/alta/numeroDia.ts';
import { dividirEnPlatos, extraerTexto, type Plato, textoDeDireccion } from '../pedidos/alta/textoDeVoz.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { insertarLinea, MAX_UNIDADES } from '../pedidos/lineas/lineaNueva.ts';
import { obtenerProductoPlaceholderVoz } from '../pedidos/lineas/productosInternos.ts';
import { aplicarCargosAutomaticos } from '../pedidos/precio/cargosAutomaticos.ts';
import { centimosDeVoz } from './importeDeVoz.ts';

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
  alergias?: unknown;
  vozLlamadaId?: unknown;
}

export function crearPedidoVoz(db: Base, datos: DatosDeVoz): PedidoCompleto {
  exigirPrincipal(db);
  const tipo = exigirTipo(datos.tipo);
  const platos = dividirEnPlatos(datos.pedidoTexto);
  if (!platos.length) throw fallo('falta la descripción del pedido (campo "pedido")', 400);
  // "12,50", 12.5 and "12,50 €" are the same; what is no price counts as nothing.
  const total = centimosDeVoz(datos.precioTotal, { principio: true, min: 0, max: MAX_PRECIO }) ?? 0;
  const llamada = textoOpcional(datos.vozLlamadaId, 'vozLlamadaId');
  return transaccion(db, () => {
    const direccion = textoDeDireccion(datos.direccion) || null;
    const clienteId = clienteDeLlamada(db, tipo, {
      nombre: extraerTexto(datos.nombreCliente) || null,
      telefono: extraerTexto(datos.telefono) || null,
      direccion,
    });
    const pedidoId = db.sql.run`INSERT INTO pedidos
        (tipo, cliente_id, total, notas, direccion, origen, numero_dia, alergias, voz_llamada_id)
      VALUES (${tipo}, ${clienteId}, ${total},
        ${notaDeTiempo(datos.tiempoEstimado, llamada)}, ${direccion}, 'retell', ${siguienteNumeroDia(db)},
        ${alergiasParaGuardar(datos.alergias)}, ${llamada})`.lastInsertRowid;
    const producto_id = obtenerProductoPlaceholderVoz(db);
    for (const linea of repartirPrecio(platos, total)) insertarLinea(db, pedidoId, { producto_id, ...linea });
    aplicarCargosAutomaticos(db, pedidoId, tipo);
    crearImpresion(db, pedidoId, { origen: 'retell', tipo });
    return getPedidoCompleto(db, pedidoId) as PedidoCompleto;
  });
}

/** Dishes that came without a price share what the priced ones leave of the total. */
export function repartirPrecio(
  platos: Plato[],
  total: number,
): { notas: string; cantidad: number; precio_unitario: number }[] {
  const conUnidades = platos.map((plato) => ({
    ...plato,
    cantidad: Math.min(Math.max(Math.round(plato.cantidad), 1), MAX_UNIDADES),
    // What can be no price counts as none.
    precioUnitario: Math.abs(plato.precioUnitario ?? 0) > MAX_PRECIO ? null : plato.precioUnitario,
  }));
  const sinPrecio = conUnidades.filter(({ precioUnitario }) => precioUnitario == null).length;
  const valorados = conUnidades.reduce(
    (suma, { precioUnitario, cantidad }) => suma + (precioUnitario ?? 0) * cantidad,
    0,
  );
  const resto = Math.max(0, total - valorados);
  const parte = sinPrecio ? Math.floor(resto / sinPrecio) : 0;
  let repartidos = 0;
  return conUnidades.map(({ texto, cantidad, precioUnitario }) => {
    if (precioUnitario != null) return { notas: texto, cantidad, precio_unitario: precioUnitario };
    repartidos++;
    const importe = repartidos === sinPrecio ? resto - parte * (sinPrecio - 1) : parte;
    return { notas: texto, cantidad, precio_unitario: Math.round(importe / cantidad) };
  });
}

/** The time the system computed for its own voice, or what another agent promised. */
function notaDeTiempo(minutos: unknown, llamada: string | null): string | null {
  if (!minutos) return null;
  return `${llamada ? 'Tiempo estimado' : 'Tiempo estimado según el agente'}: ${extraerTexto(minutos)} min`;
}
