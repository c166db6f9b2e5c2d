// What kitchens are told after an order's tickets went out: added units and voided lines. These tickets have
// no print row: a failure is announced to the screen that asked, and nobody tries again.
import type { Server as ServidorIo } from 'socket.io';
import type { AnadidoNoImpreso, Cocina, ErrorDeImpresion, IdCocina } from '../../../comun/tipos/cocina.ts';
import type { DatosDeProducto, FilaLinea, PedidoCompleto, TipoPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { crearPartesDeExtras } from '../catalogo/extrasService.ts';
import { nombreLocal } from '../config/datosLocal.ts';
import { destinoDeTickets, imprimirEn } from '../impresion/destinoImpresion.ts';
import { datosDeProductos } from '../pedidos/datosDeProductos.ts';
import { getPedidoCompleto } from '../pedidos/pedidoCompleto.ts';
import { equipoActual } from '../personal/usuarioContexto.ts';
import { cocinaDeItem } from './cocinasDePedido.ts';
import { COCINAS, getCocinas } from './cocinasService.ts';
import { construirComandaCocina, type LineaImpresa, type PedidoDeComanda } from './comandaCocina.ts';
import {
  debeComanda,
  enTurno,
  imprimirEnCocina,
  intentarImprimirCocinas,
  yaImpresa,
} from './impresionCocinas.ts';
import { cocinasParaDetallar, esInterna, restoDeComanda, seDetallaEn } from './sigue.ts';

/** `cantidad`: the units to print. */
export type LineaAnadida = Pick<FilaLinea, 'producto_id' | 'cantidad' | 'notas'> & {
  detalle_json?: string | null;
};

interface OpcionesDeAnadido {
  /** No ticket for the bar, and each kitchen gets only what is its own. */
  soloCocinas?: boolean;
  titulo?: string;
}

/** Prints the units that no kitchen has on paper yet. Two calls at once never print the same ones. */
export async function imprimirPendientes(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  { soloCocinas = true, titulo = 'AÑADIDO' }: OpcionesDeAnadido = {},
): Promise<{ errores: ErrorDeImpresion[]; lineas: number }> {
  const lineas = db.sql.all<LineaAnadida>`
    SELECT producto_id, pendiente_cocina AS cantidad, notas, detalle_json FROM items_pedido
    WHERE pedido_id = (SELECT id FROM pedidos WHERE id = ${pedidoId} AND cocina_retenida = 0)
      AND pendiente_cocina > 0 ORDER BY id`;
  if (!lineas.length) return { errores: [], lineas: 0 };
  db.sql.run`UPDATE items_pedido SET pendiente_cocina = 0
    WHERE pedido_id = ${pedidoId} AND pendiente_cocina > 0`;
  const { errores } = await imprimirAnadidos(db, io, pedidoId, lineas, { soloCocinas, titulo });
  return { errores, lineas: lineas.length };
}

export async function imprimirAnadidos(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  anadidas: readonly LineaAnadida[],
  { soloCocinas = false, titulo = 'AÑADIDO A LA CUENTA' }: OpcionesDeAnadido = {},
): Promise<{ errores: ErrorDeImpresion[] }> {
  const pedido = getPedidoCompleto(db, pedidoId);
  const items = completarLineas(db, anadidas).filter((linea) => !esInterna(linea));
  if (!pedido || pedido.cocina_retenida || !items.length) return { errores: [] };
  const parcial: PedidoDeComanda = { ...pedido, items, items_anulados: [] };
  const opciones = { titulo, fecha: new Date() };
  const deCocina = repartir(items, pedido.tipo, soloCocinas);
  // A kitchen that still lacks the order itself gets it whole, with these lines in it.
  const sinPedido: IdCocina[] = [];
  const errores = await Promise.all([
    ...(soloCocinas ? [] : [imprimirEnBarra(db, io, parcial, opciones)]),
    ...cocinasConImpresora(db, [...deCocina.keys()]).map((cocina) =>
      recogerError(cocina.nombre, cocina.impresora, () =>
        enTurno(db, pedidoId, cocina.id, async () => {
          const suyas = { ...parcial, items: deCocina.get(cocina.id) ?? [] };
          if (debeComanda(db, pedidoId, cocina.id)) sinPedido.push(cocina.id);
          else await imprimirEnCocina(db, io, cocina, suyas, opciones);
        }),
      ),
    ),
  ]);
  if (sinPedido.length) await intentarImprimirCocinas(db, io, pedidoId, { cocinas: sinPedido });
  return { errores: anunciar(io, pedidoId, errores.flat()) };
}

/** With the kitchen of each line alone: nothing is lent, so an added drink stays at the bar. */
function completarLineas(db: Base, anadidas: readonly LineaAnadida[]): LineaImpresa[] {
  const ids = [...new Set(anadidas.map(({ producto_id }) => producto_id))];
  const productos = datosDeProductos(db, ids);
  const partesDeExtras = crearPartesDeExtras(db, ids);
  return anadidas.map((anadida) => {
    const linea = { ...anadida, ...(productos.get(anadida.producto_id) as DatosDeProducto) };
    return { ...linea, cocina: cocinaDeItem(linea), partes_extra: partesDeExtras(anadida) };
  });
}

/** The lines on the ticket of each kitchen that prints. */
function repartir(
  lineas: LineaImpresa[],
  tipo: TipoPedido,
  soloCocinas: boolean,
): Map<IdCocina, LineaImpresa[]> {
  const conPropias = new Set(lineas.flatMap(({ cocina }) => cocina ?? []));
  const paraDetallar = cocinasParaDetallar(lineas, conPropias, tipo);
  const suyas = (id: IdCocina): LineaImpresa[] => {
    if (!soloCocinas) return lineas;
    const { detallados } = restoDeComanda(lineas, id, tipo);
    return lineas.filter(
      (linea) => linea.cocina === id || (linea.cocina === null && detallados.includes(linea)),
    );
  };
  return new Map(
    COCINAS.filter((id) => conPropias.has(id) || paraDetallar.has(id))
      .map((id) => [id, suyas(id)] as const)
      .filter(([, deEsta]) => deEsta.length),
  );
}

async function imprimirEnBarra(
  db: Base,
  io: ServidorIo,
  pedido: PedidoDeComanda,
  opciones: { titulo: string; fecha: Date },
): Promise<ErrorDeImpresion[]> {
  const { destino, nombre: impresora } = destinoDeTickets(db, io, equipoActual());
  if (!impresora) return [];
  return recogerError('Barra', impresora, async () => {
    const cocina = { id: null, nombre: 'BARRA' };
    const comanda = construirComandaCocina(pedido, {
      ...opciones,
      cocina,
      nombreLocal: nombreLocal(db),
      todoGrande: true,
    });
    await imprimirEn(destino, impresora, comanda);
  });
}

/** Corrects, in the kitchens that already have the order on paper, what was voided since. */
export async function imprimirAnulaciones(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
): Promise<{ errores: ErrorDeImpresion[]; lineas: number }> {
  const anuladas = db.sql.all<{ id: number }>`SELECT id FROM items_anulados
    WHERE pedido_id = (SELECT id FROM pedidos WHERE id = ${pedidoId} AND cocina_retenida = 0) AND impreso = 0`;
  const ids = anuladas.map(({ id }) => id);
  const pedido = ids.length ? getPedidoCompleto(db, pedidoId) : null;
  if (!pedido) return { errores: [], lineas: 0 };
  db.sql.run`UPDATE items_anulados SET impreso = 1 WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`;
  const errores = await Promise.all(
    cocinasConImpresora(db, cocinasAfectadas(pedido, ids)).map((cocina) =>
      recogerError(cocina.nombre, cocina.impresora, () =>
        enTurno(db, pedidoId, cocina.id, async () => {
          if (!yaImpresa(db, pedidoId, cocina.id)) return;
          await imprimirEnCocina(db, io, cocina, pedido, { titulo: 'PEDIDO MODIFICADO', conAnulados: true });
        }),
      ),
    ),
  );
  return { errores: anunciar(io, pedidoId, errores.flat()), lineas: ids.length };
}

const cocinasAfectadas = ({ items_anulados }: PedidoCompleto, anuladas: number[]): IdCocina[] => {
  const lineas = items_anulados.filter(({ id }) => anuladas.includes(id));
  return COCINAS.filter((id) => lineas.some((linea) => linea.cocina === id || seDetallaEn(linea, id)));
};

const cocinasConImpresora = (db: Base, ids: IdCocina[]): Cocina[] =>
  getCocinas(db).filter(({ id, impresora }) => impresora && ids.includes(id));

async function recogerError(
  destino: string,
  impresora: string,
  imprimir: () => Promise<void>,
): Promise<ErrorDeImpresion[]> {
  try {
    await imprimir();
    return [];
  } catch (error) {
    return [{ destino, impresora, error: (error as Error).message }];
  }
}

function anunciar(io: ServidorIo, pedidoId: number, errores: ErrorDeImpresion[]): ErrorDeImpresion[] {
  const aviso: AnadidoNoImpreso = { pedido_id: pedidoId, errores, equipo: equipoActual() };
  if (errores.length) io.emit('impresion:anadido_error', aviso);
  return errores;
}
