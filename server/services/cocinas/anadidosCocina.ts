// What kitchens are told after an order's tickets went out: added units and voided lines. These tickets have
// no print row: a failure is announced to the screen that asked, and nobody tries again.
import type { AnadidoNoImpreso, Cocina, ErrorDeImpresion, IdCocina } from '../../../comun/tipos/cocina.ts';
import type { LineaPedido, TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { nombreLocal } from '../config/datosLocal.ts';
import { destinoDeTickets, imprimirEn } from '../impresion/destinoImpresion.ts';
import { getPedidoCompleto } from '../pedidos/pedidoCompleto.ts';
import { equipoActual } from '../personal/usuarioContexto.ts';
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

interface OpcionesDeAnadido {
  /** No ticket for the bar, and each kitchen gets only what is its own. */
  soloCocinas?: boolean;
  titulo?: string;
}

/** Failures, and how many lines were taken up. */
interface Impreso {
  errores: ErrorDeImpresion[];
  lineas: number;
}

/** Prints the units that no kitchen has on paper yet, once however often it is called. */
export async function imprimirPendientes(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  { soloCocinas = true, titulo = 'AÑADIDO' }: OpcionesDeAnadido = {},
): Promise<Impreso> {
  const pedido = getPedidoCompleto(db, pedidoId);
  const pendientes = pedido?.items.filter(({ pendiente_cocina }) => pendiente_cocina > 0) ?? [];
  if (!pedido || pedido.cocina_retenida || !pendientes.length) return { errores: [], lineas: 0 };
  db.sql.run`UPDATE items_pedido SET pendiente_cocina = 0
    WHERE pedido_id = ${pedidoId} AND pendiente_cocina > 0`;
  const items = pendientes.filter((linea) => !esInterna(linea)).map(soloLoAnadido);
  const parcial = { ...pedido, items, items_anulados: [] };
  const errores = items.length
    ? await imprimirAnadidos(db, io, parcial, soloCocinas, { titulo, fecha: new Date() })
    : [];
  return { errores, lineas: pendientes.length };
}

/** With the kitchen of its own alone: nothing is lent, so an added drink stays at the bar. */
const soloLoAnadido = (linea: LineaPedido): LineaImpresa => ({
  ...linea,
  cantidad: linea.pendiente_cocina,
  cocina: linea.producto_cocina,
  cocina_prestada: false,
});

async function imprimirAnadidos(
  db: Base,
  io: ServidorIo,
  pedido: PedidoDeComanda,
  soloCocinas: boolean,
  opciones: { titulo: string; fecha: Date },
): Promise<ErrorDeImpresion[]> {
  const deCocina = repartir(pedido.items, pedido.tipo, soloCocinas);
  // A kitchen that still lacks the order itself gets it whole, with these lines in it.
  const sinPedido: IdCocina[] = [];
  const errores = await Promise.all([
    ...(soloCocinas ? [] : [imprimirEnBarra(db, io, pedido, opciones)]),
    ...cocinasConImpresora(db, [...deCocina.keys()]).map((cocina) =>
      recogerError(cocina.nombre, cocina.impresora, () =>
        enTurno(db, pedido.id, cocina.id, async () => {
          const suyas = { ...pedido, items: deCocina.get(cocina.id) ?? [] };
          if (debeComanda(db, pedido.id, cocina.id)) sinPedido.push(cocina.id);
          else await imprimirEnCocina(db, io, cocina, suyas, opciones);
        }),
      ),
    ),
  ]);
  if (sinPedido.length) await intentarImprimirCocinas(db, io, pedido.id, { cocinas: sinPedido });
  return anunciar(io, pedido.id, errores.flat());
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
    });
    await imprimirEn(destino, impresora, comanda);
  });
}

/** Corrects, in the kitchens that already have the order on paper, what was voided since. */
export async function imprimirAnulaciones(db: Base, io: ServidorIo, pedidoId: number): Promise<Impreso> {
  const pedido = getPedidoCompleto(db, pedidoId);
  const anuladas = pedido?.items_anulados.filter(({ impreso }) => !impreso) ?? [];
  if (!pedido || pedido.cocina_retenida || !anuladas.length) return { errores: [], lineas: 0 };
  db.sql.run`UPDATE items_anulados SET impreso = 1 WHERE pedido_id = ${pedidoId}`;
  const afectadas = COCINAS.filter((id) =>
    anuladas.some((linea) => linea.cocina === id || seDetallaEn(linea, id)),
  );
  const errores = await Promise.all(
    cocinasConImpresora(db, afectadas).map((cocina) =>
      recogerError(cocina.nombre, cocina.impresora, () =>
        enTurno(db, pedidoId, cocina.id, async () => {
          if (!yaImpresa(db, pedidoId, cocina.id)) return;
          await imprimirEnCocina(db, io, cocina, pedido, { titulo: 'PEDIDO MODIFICADO', conAnulados: true });
        }),
      ),
    ),
  );
  return { errores: anunciar(io, pedidoId, errores.flat()), lineas: anuladas.length };
}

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
