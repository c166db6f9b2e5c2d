// The ticket of each kitchen for a whole order. Each kitchen has its own print row, so that a printer that
// fails is tried again without repeating the others.
import { enPapel } from '../../../comun/papelDeCocina.ts';
import type {
  AnadidoNoImpreso,
  Cocina,
  ErrorDeImpresion,
  EstadoComanda,
  IdCocina,
} from '../../../comun/tipos/cocina.ts';
import type { ImpresionCocina, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { enFila, hayFila } from '../../utils/enFila.ts';
import { fallo } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { nombreLocal } from '../config/datosLocal.ts';
import {
  crearDestino,
  imprimirEn,
  MAX_INTENTOS,
  probarEn,
  pudoSalir,
} from '../impresion/destinoImpresion.ts';
import { getPolitica } from '../impresion/politicaImpresion.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { equipoActual } from '../personal/usuarioContexto.ts';
import { cocinasConImpresora, exigirCocina, getCocinas } from './cocinasService.ts';
import { construirComandaCocina, type OpcionesDeComanda, type PedidoDeComanda } from './comandaCocina.ts';
import { anotarNotas, type PapelConNotas } from './notasEnPapel.ts';
import { anotarComanda, conUnidades, faltaComanda } from './papelDeCocinas.ts';

interface OpcionesDeImpresion {
  /** By hand: again, once, whatever the policy says, with the voided lines. */
  forzar?: boolean;
  /** The kitchens whose moment it is; without a list, all that the policy lets print. */
  cocinas?: readonly number[];
}

/** Settles when every kitchen has ended. A printer's failure stays in that kitchen's row, and is returned. */
export async function intentarImprimirCocinas(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  opciones: OpcionesDeImpresion = {},
): Promise<ErrorDeImpresion[]> {
  const pedido = getPedidoCompleto(db, pedidoId);
  if (!pedido) return [];
  const { forzar = false } = opciones;
  const copias = forzar ? 1 : getPolitica(db, pedido.tipo).cocinasCopias;
  const intentos = await Promise.all(
    apuntarComandas(db, pedido, opciones).map((cocina) =>
      enTurno(db, pedidoId, cocina.id, () => intentar(db, io, pedidoId, cocina, { forzar, copias })),
    ),
  );
  // The order may have been deleted while it printed.
  const impreso = intentos.some(Boolean) && getPedidoCompleto(db, pedidoId);
  if (impreso) io.emit('pedido:actualizado', impreso);
  return intentos.flatMap((errores) => errores ?? []);
}

/** To the device that asked: what its order lacks in the kitchens. */
export function anunciarErrores(
  io: ServidorIo,
  { id, numero_dia }: Pick<PedidoCompleto, 'id' | 'numero_dia'>,
  errores: ErrorDeImpresion[],
): void {
  const aviso: AnadidoNoImpreso = { pedido_id: id, numero_dia, errores, equipo: equipoActual() };
  if (errores.length) io.emit('impresion:anadido_error', aviso);
}

/** The kitchens that have to print the order. Each has its row from here on, so the retries know of it. */
export function apuntarComandas(
  db: Base,
  pedido: PedidoCompleto,
  { forzar = false, cocinas }: OpcionesDeImpresion = {},
): Cocina[] {
  // A counter order that waits for its payment prints by hand; one of the mobile app never does.
  if (pedido.cocina_retenida && !(forzar && pedido.origen === 'tpv')) return [];
  const { cocinasCuando } = getPolitica(db, pedido.tipo);
  const imprimen = cocinasConImpresora(db).filter(
    ({ id }) =>
      (forzar ? pedido.cocinas.includes(id) : faltaComanda(pedido, id)) &&
      (cocinas ? cocinas.includes(id) : forzar || cocinasCuando[id] !== 'no'),
  );
  for (const { id } of imprimen) {
    db.sql.run`INSERT INTO impresiones_cocina (pedido_id, cocina) VALUES (${pedido.id}, ${id})
      ON CONFLICT (pedido_id, cocina) DO UPDATE SET estado = 'pendiente' WHERE estado = 'error'`;
  }
  return imprimen;
}

const turnoDe = (pedidoId: number, cocina: IdCocina): string => `comanda:${pedidoId}:${cocina}`;

/** One ticket at a time for each order and kitchen, so that they come out in the order of what happened. */
export const enTurno = <T>(db: Base, pedidoId: number, cocina: IdCocina, trabajo: () => Promise<T>) =>
  enFila(db, turnoDe(pedidoId, cocina), trabajo);

export const seImprimeAhora = (db: Base, pedidoId: number, cocina: IdCocina): boolean =>
  hayFila(db, turnoDe(pedidoId, cocina));

/** Its failures; null when there was nothing left to print. */
async function intentar(
  db: Base,
  io: ServidorIo,
  pedidoId: number,
  cocina: Cocina,
  { forzar, copias }: { forzar: boolean; copias: number },
): Promise<ErrorDeImpresion[] | null> {
  if (!forzar && yaImpresa(db, pedidoId, cocina.id)) return null;
  const pedido = getPedidoCompleto(db, pedidoId);
  if (!pedido) return null;
  const { id, nombre, impresora } = cocina;
  const loQueFalta = conUnidades(pedido, id, (linea) => linea.cantidad - enPapel(pedido, id, linea));
  // A copy that was asked for by hand and failed is tried again as what it was.
  const entera = forzar || pedido.impresiones_cocina.some((una) => una.cocina === id && una.repetida);
  try {
    await imprimirEnCocina(db, io, cocina, entera ? pedido : loQueFalta, {
      conAnulados: entera,
      copias,
      // This ticket told everything: the units added until then need none of their own.
      anotar: () => anotarComanda(db, cocina, pedido, { conAnulados: entera }),
    });
    return [];
  } catch (causa) {
    const error = (causa as Error).message;
    // Somebody may have told the kitchen in the meantime; only another copy fails after the first one.
    db.sql.run`UPDATE impresiones_cocina SET repetida = repetida OR estado = 'enviado', estado = 'error',
      intentos = intentos + 1, contados = contados + (repetida OR estado = 'enviado' OR ${pudoSalir(causa) ? 1 : 0}),
      ultimo_error = ${error}, impresora_nombre = ${impresora}, updated_at = datetime('now')
      WHERE pedido_id = ${pedidoId} AND cocina = ${id} AND (estado <> 'enviado' OR ${forzar ? 1 : 0})`;
    return [{ destino: nombre, impresora, error }];
  }
}

const estadoDeFila = (db: Base, pedidoId: number, cocina: IdCocina): ImpresionCocina['estado'] | undefined =>
  db.sql.get<ImpresionCocina>`SELECT estado FROM impresiones_cocina
    WHERE pedido_id = ${pedidoId} AND cocina = ${cocina}`?.estado;

export const yaImpresa = (db: Base, pedidoId: number, cocina: IdCocina): boolean =>
  estadoDeFila(db, pedidoId, cocina) === 'enviado';

/** A ticket of the whole order is on its way, but for a copy that was given up: hours later it passes for a new order. */
export const comandaEnCamino = (db: Base, pedidoId: number, cocina: IdCocina): boolean =>
  !!db.sql.get`SELECT 1 FROM impresiones_cocina WHERE pedido_id = ${pedidoId} AND cocina = ${cocina}
    AND estado <> 'enviado' AND (repetida = 0 OR contados < ${MAX_INTENTOS})`;

/** The retries are still to bring the order to this kitchen. */
export const debeComanda = (db: Base, pedidoId: number, cocina: IdCocina): boolean =>
  (estadoDeFila(db, pedidoId, cocina) ?? 'enviado') !== 'enviado';

/** Fails with the printer's failure. `anotar` writes down what the kitchen has with this paper. */
export async function imprimirEnCocina(
  db: Base,
  io: ServidorIo,
  cocina: Cocina,
  pedido: PedidoDeComanda & PapelConNotas,
  {
    anotar,
    copias = 1,
    ...opciones
  }: Omit<OpcionesDeComanda, 'cocina' | 'nombreLocal'> & { anotar: () => void; copias?: number },
): Promise<void> {
  const destino = crearDestino(db, io, cocina.equipo);
  const comanda = construirComandaCocina(pedido, { ...opciones, cocina, nombreLocal: nombreLocal(db) });
  await imprimirEn(destino, cocina.impresora, comanda, copias);
  transaccion(db, () => {
    // Only a paper with the voided lines tells the whole order again.
    anotarNotas(db, cocina.id, pedido, { entero: opciones.conAnulados === true });
    anotar();
  });
}

/** How it went in each kitchen that the order concerns. */
export function estadoComandasCocina(db: Base, pedidoId: number): EstadoComanda[] {
  const pedido = getPedidoCompleto(db, pedidoId);
  if (!pedido) return [];
  return getCocinas(db)
    .filter(({ id }) => pedido.cocinas.includes(id))
    .map(({ id, nombre, impresora }) => ({
      cocina: id,
      nombre,
      ...(impresora
        ? estadoDe(pedido.impresiones_cocina.find(({ cocina }) => cocina === id))
        : { estado: 'sin_impresora', error: null }),
    }));
}

const estadoDe = (fila?: ImpresionCocina): Pick<EstadoComanda, 'estado' | 'error'> => ({
  estado: fila?.estado ?? 'pendiente',
  error: fila?.ultimo_error ?? null,
});

export async function probarCocina(db: Base, io: ServidorIo, cocina: unknown): Promise<void> {
  const id = exigirCocina(cocina);
  const { nombre, impresora, equipo } = getCocinas(db).find((otra) => otra.id === id) as Cocina;
  if (!impresora) throw fallo(`${nombre} no tiene ninguna impresora seleccionada`, 400);
  await probarEn(crearDestino(db, io, equipo), impresora);
}
