// What kitchens are told after an order's tickets went out: added units and voided lines. A failure is announced to
// the device that asked, and left to the retries; the order stays marked until what is missing is printed.
import { enPapel } from '../../../comun/papelDeCocina.ts';
import { BARRA, type Cocina, type ErrorDeImpresion, type IdCocina } from '../../../comun/tipos/cocina.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { enFila } from '../../utils/enFila.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { nombreLocal } from '../config/datosLocal.ts';
import { destinoDeTickets, imprimirEn } from '../impresion/destinoImpresion.ts';
import { comandaPorLlegar } from '../impresion/momentosImpresion.ts';
import { getPolitica } from '../impresion/politicaImpresion.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import type { Anadido } from '../pedidos/lineas/lineasPedido.ts';
import { equipoActual } from '../personal/usuarioContexto.ts';
import {
  anotarCambioFallido,
  anuladasEnviadas,
  apuntarCambios,
  lasEnviadas,
  olvidarCambios,
  type PapelDeCambio,
  seCocina,
} from './cambiosACocina.ts';
import { COCINAS, cocinasConImpresora } from './cocinasService.ts';
import { construirComandaCocina, type PedidoDeComanda } from './comandaCocina.ts';
import {
  anunciarErrores,
  comandaEnCamino,
  debeComanda,
  enTurno,
  imprimirEnCocina,
  intentarImprimirCocinas,
  yaImpresa,
} from './impresionCocinas.ts';
import {
  anotarAnulada,
  anotarComanda,
  anotarUnidades,
  anuladasEnPapel,
  conUnidades,
  faltaComanda,
  type LineaAnadida,
  leToca,
  loAnadido,
  repartir,
} from './papelDeCocinas.ts';

const ANADIDO = 'AÑADIDO';

interface OpcionesDeAnadido {
  /** What was added just now: the bar gets it all, and each kitchen also what is not its own. */
  paraLaBarra?: readonly Anadido[];
  titulo?: string;
  /** Off when the kitchens that lack the order itself have just been tried. */
  conComandas?: boolean;
}

/** Failures, and how many lines were taken up. */
interface Impreso {
  errores: ErrorDeImpresion[];
  lineas: number;
}

const NADA: Impreso = { errores: [], lineas: 0 };

/** The changes of an order are told one after another: each finds what the one before has left. */
const trasElAnterior = <T>(db: Base, pedidoId: number, trabajo: () => Promise<T>): Promise<T> =>
  enFila(db, `cambios:${pedidoId}`, trabajo);

/** Prints the added units that their kitchen lacks. What fails waits on, for whoever prints it next. */
export const imprimirPendientes = (
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  opciones: OpcionesDeAnadido = {},
): Promise<Impreso> =>
  trasElAnterior(db, pedidoId, async () => {
    apuntarCambios(db, pedidoId, ['anadido']);
    const pedido = getPedidoCompleto(db, pedidoId);
    if (!pedido || !seCocina(pedido)) return NADA;
    const pendientes = pedido.items.filter(({ pendiente_cocina }) => pendiente_cocina > 0);
    const recientes = loAnadido(pedido, ({ id }) =>
      (opciones.paraLaBarra ?? []).reduce((n, una) => n + (una.linea_id === id ? una.cantidad : 0), 0),
    );
    if (!pendientes.length && !recientes.length) return NADA;
    const deCocina = repartir(loAnadido(pedido), pedido.tipo);
    const esperan = new Set<number>();
    for (const id of COCINAS.filter(
      (una) => faltaComanda(pedido, una) && comandaPorLlegar(db, pedido, una),
    )) {
      for (const linea of deCocina.get(id) ?? []) esperan.add(linea.id);
      deCocina.delete(id);
    }
    const cocinas = cocinasConImpresora(db).filter(({ id }) => deCocina.has(id));
    const deAlguna = new Set(cocinas.flatMap(({ id }) => (deCocina.get(id) ?? []).map((linea) => linea.id)));
    for (const linea of pendientes) {
      if (esperan.has(linea.id) || deAlguna.has(linea.id)) continue;
      anotarUnidades(db, linea, { impresas: linea.pendiente_cocina });
    }
    const errores = await imprimirAnadidos(db, io, pedido, { deCocina, cocinas, recientes }, opciones);
    return terminar(db, io, pedidoId, { errores, lineas: pendientes.length - esperan.size });
  });

async function imprimirAnadidos(
  db: Base,
  io: ServidorIo,
  pedido: PedidoCompleto,
  {
    deCocina,
    cocinas,
    recientes,
  }: { deCocina: Map<IdCocina, LineaAnadida[]>; cocinas: Cocina[]; recientes: LineaAnadida[] },
  { titulo = ANADIDO, conComandas = true }: OpcionesDeAnadido,
): Promise<ErrorDeImpresion[]> {
  const opciones = { titulo, fecha: new Date() };
  // A kitchen that still lacks the order itself gets it whole, with these lines in it.
  const sinPedido: IdCocina[] = [];
  const errores = await Promise.all([
    ...(recientes.length ? [imprimirEnBarra(db, io, conLineas(pedido, recientes), opciones)] : []),
    ...cocinas.map((cocina) =>
      decir(db, pedido.id, cocina, 'anadido', async () => {
        const dicho = await imprimirAnadido(db, io, pedido, cocina, deCocina.get(cocina.id), {
          ...opciones,
          recientes,
        });
        if (!dicho) sinPedido.push(cocina.id);
        return dicho;
      }),
    ),
  ]);
  return [
    ...errores.flat(),
    ...(conComandas && sinPedido.length
      ? await intentarImprimirCocinas(db, io, pedido.id, { cocinas: sinPedido })
      : []),
  ];
}

const conLineas = (pedido: PedidoCompleto, items: LineaAnadida[]) => ({
  ...pedido,
  items,
  items_anulados: [],
});

/** One paper of changes in its turn. What it tells is owed until `imprimir` says that the kitchen has it. */
const decir = (
  db: Base,
  pedidoId: number,
  { id, nombre, impresora }: Cocina,
  papel: PapelDeCambio,
  imprimir: () => Promise<boolean>,
): Promise<ErrorDeImpresion[]> =>
  enTurno(db, pedidoId, id, async () => {
    try {
      if (await imprimir()) olvidarCambios(db, pedidoId, id, papel);
      return [];
    } catch (error) {
      anotarCambioFallido(db, pedidoId, id, papel, error);
      return [{ destino: nombre, impresora, error: (error as Error).message }];
    }
  });

/** False while the kitchen waits for a ticket of the whole order, which will bring these lines too. */
async function imprimirAnadido(
  db: Base,
  io: ServidorIo,
  pedido: PedidoCompleto,
  cocina: Cocina,
  lineas: LineaAnadida[] = [],
  { recientes = [], ...opciones }: { titulo: string; fecha: Date; recientes?: LineaAnadida[] },
): Promise<boolean> {
  if (comandaEnCamino(db, pedido.id, cocina.id)) return false;
  const suyas = lasQueQuedan(db, pedido.id, lineas);
  if (!suyas.length) return true;
  const ajenas = recientes.filter(
    (linea) => linea.cocina !== cocina.id && !suyas.some(({ id }) => id === linea.id),
  );
  await imprimirEnCocina(db, io, cocina, conLineas(pedido, [...suyas, ...ajenas]), {
    ...opciones,
    anotar: () => anotarAnadidas(db, pedido.id, cocina, suyas),
  });
  return true;
}

/** The retries: one kitchen is told what it was sent, and nobody else hears of it. */
export const decirOtraVez = (
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  cocina: Cocina,
  papel: PapelDeCambio,
): Promise<ErrorDeImpresion[]> =>
  trasElAnterior(db, pedidoId, async () => {
    const pedido = getPedidoCompleto(db, pedidoId);
    if (!pedido || !seCocina(pedido)) return [];
    const errores = await decir(db, pedidoId, cocina, papel, () =>
      papel === 'modificado'
        ? imprimirModificado(db, io, pedidoId, cocina, { nuevas: anuladasEnviadas(db, pedidoId, cocina.id) })
        : imprimirAnadido(db, io, pedido, cocina, lasEnviadas(db, pedido, cocina.id), {
            titulo: ANADIDO,
            fecha: new Date(),
          }),
    );
    terminar(db, io, pedidoId);
    return errores;
  });

/** A ticket of the whole order may have told some of them in the meantime. */
function lasQueQuedan(db: Base, pedidoId: number, lineas: LineaAnadida[]): LineaAnadida[] {
  const pendientes = new Map(
    db.sql.all<{ id: number; pendiente_cocina: number }>`SELECT id, pendiente_cocina FROM items_pedido
      WHERE pedido_id = ${pedidoId}`.map(({ id, pendiente_cocina }) => [id, pendiente_cocina]),
  );
  return lineas
    .map((linea) => ({ ...linea, cantidad: Math.min(linea.cantidad, pendientes.get(linea.id) ?? 0) }))
    .filter(({ cantidad }) => cantidad > 0);
}

/** A kitchen that has nothing else to get of the order has had its ticket with this one. */
export function anotarAnadidas(db: Base, pedidoId: number, cocina: Cocina, lineas: LineaAnadida[]): void {
  const conComanda = yaImpresa(db, pedidoId, cocina.id);
  for (const linea of lineas) {
    const { cantidad } = linea;
    anotarUnidades(db, linea, { impresas: cantidad, adelantadas: conComanda ? 0 : cantidad });
  }
  const pedido = getPedidoCompleto(db, pedidoId);
  if (pedido && !conComanda && !faltaComanda(pedido, cocina.id)) anotarComanda(db, cocina, pedido);
}

/** By hand: to each kitchen what it lacks, and nothing that it has. */
export async function imprimirLoQueFalta(db: Base, io: ServidorIo, id: number): Promise<void> {
  apuntarCambios(db, id);
  const pedido = getPedidoCompleto(db, id);
  if (!pedido) return;
  const { cocinasCuando } = getPolitica(db, pedido.tipo);
  const cocinas = COCINAS.filter(
    (una) => faltaComanda(pedido, una) && (cocinasCuando[una] !== 'no' || debeComanda(db, id, una)),
  );
  anunciarErrores(io, pedido, await intentarImprimirCocinas(db, io, id, { cocinas }));
  await imprimirPendientes(db, io, id, { conComandas: false });
  await imprimirAnulaciones(db, io, id);
}

async function imprimirEnBarra(
  db: Base,
  io: ServidorIo,
  pedido: PedidoDeComanda,
  opciones: { titulo: string; fecha: Date },
): Promise<ErrorDeImpresion[]> {
  const { destino, nombre: impresora } = destinoDeTickets(db, io, equipoActual());
  if (!impresora) return [];
  try {
    const cocina = { id: null, nombre: 'BARRA' };
    const comanda = construirComandaCocina(pedido, {
      ...opciones,
      cocina,
      nombreLocal: nombreLocal(db),
    });
    await imprimirEn(destino, impresora, comanda);
    return [];
  } catch (error) {
    return [{ destino: BARRA, impresora, error: (error as Error).message }];
  }
}

/** Corrects, in the kitchens that have them on paper, dishes that were voided since, or got other notes or allergies. */
export const imprimirAnulaciones = (db: Base, io: ServidorIo, pedidoId: number): Promise<Impreso> =>
  trasElAnterior(db, pedidoId, async () => {
    apuntarCambios(db, pedidoId, ['modificado']);
    const pedido = getPedidoCompleto(db, pedidoId);
    const nuevas = new Set(pedido?.items_anulados.flatMap(({ id, impreso }) => (impreso ? [] : id)));
    if (!pedido || !seCocina(pedido) || !(nuevas.size || pedido.notas_sin_imprimir.length)) {
      return NADA;
    }
    const deAlguna = new Set<number>();
    const errores = await Promise.all(
      cocinasConImpresora(db).map((cocina) =>
        decir(db, pedidoId, cocina, 'modificado', () =>
          imprimirModificado(db, io, pedidoId, cocina, { nuevas, deAlguna }),
        ),
      ),
    );
    // Nobody has to be told of the others.
    db.sql.run`UPDATE items_anulados SET impreso = 1
      WHERE id IN (SELECT value FROM json_each(${lista([...nuevas.difference(deAlguna)])}))`;
    return terminar(db, io, pedidoId, { errores: errores.flat(), lineas: nuevas.size });
  });

/** `deAlguna` gets those of the `nuevas` that concern the kitchen, also when the printer fails. */
async function imprimirModificado(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  cocina: Cocina,
  { nuevas, deAlguna }: { nuevas: Set<number>; deAlguna?: Set<number> },
): Promise<boolean> {
  const pedido = getPedidoCompleto(db, pedidoId);
  if (!pedido) return true;
  const anuladas = anuladasEnPapel(pedido, cocina.id);
  const suyas = anuladas.filter(({ id }) => nuevas.has(id));
  if (!suyas.length && !pedido.notas_sin_imprimir.includes(cocina.id)) return true;
  for (const { id } of suyas) deAlguna?.add(id);
  const loQueTiene = conUnidades(pedido, cocina.id, (linea) => enPapel(pedido, cocina.id, linea));
  await imprimirEnCocina(db, io, cocina, loQueTiene, {
    titulo: 'PEDIDO MODIFICADO',
    conAnulados: true,
    anotar() {
      for (const anulada of anuladas) {
        // The paper shows them all, but one that another kitchen lists too is not told there yet.
        const deOtra = COCINAS.some((id) => id !== cocina.id && leToca(anulada, id));
        if (nuevas.has(anulada.id) || !(anulada.impreso || deOtra)) {
          anotarAnulada(db, anulada, { avisada: true });
        }
      }
    },
  });
  return true;
}

/** The screens see what is still missing, and the device that asked is told why. */
function terminar(db: Base, io: ServidorIo, pedidoId: number, impreso: Impreso = NADA): Impreso {
  const pedido = getPedidoCompleto(db, pedidoId);
  if (!pedido) return impreso;
  io.emit('pedido:actualizado', pedido);
  anunciarErrores(io, pedido, impreso.errores);
  return impreso;
}
