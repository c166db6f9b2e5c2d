// What a kitchen was sent of an order that changed since its ticket. The row stands from before the first attempt
// until the paper is out, so the retries tell just that, and nothing of what still waits for «Listo».
import type { IdCocina } from '../../../comun/tipos/cocina.ts';
import type { PedidoCompleto, PedidoListado } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { pudoSalir } from '../impresion/destinoImpresion.ts';
import { comandaPorLlegar } from '../impresion/momentosImpresion.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { cocinasConImpresora } from './cocinasService.ts';
import { type Leido, loQueLeeria } from './notasEnPapel.ts';
import { anuladasEnPapel, faltaComanda, type LineaAnadida, loAnadido, repartir } from './papelDeCocinas.ts';

export type PapelDeCambio = 'anadido' | 'modificado';

/** Units of each product. */
type Unidades = Record<string, number>;

interface Modificado {
  /** Voided lines. */
  anuladas: number[];
  leido: Leido;
}

/** A held order is told whole when it is released, and a cancelled one not at all unless it comes back. */
export const seCocina = ({
  cocina_retenida,
  estado,
}: Pick<PedidoListado, 'cocina_retenida' | 'estado'>): boolean => !cocina_retenida && estado !== 'cancelado';

export const PAPELES: readonly PapelDeCambio[] = ['anadido', 'modificado'];

/** Call it before printing them, in the transaction of whatever makes them due. */
export function apuntarCambios(db: Base, pedidoId: number, papeles = PAPELES): void {
  const pedido = getPedidoCompleto(db, pedidoId);
  if (!pedido) return;
  for (const { id, papel, dice } of porEnviar(db, pedido, papeles)) {
    db.sql.run`INSERT INTO cambios_a_cocina (pedido_id, cocina, papel, dice_json)
      VALUES (${pedidoId}, ${id}, ${papel}, ${JSON.stringify(dice)})`;
  }
}

/** What the kitchens have not been sent yet: as a rule it waits for «Listo». */
export function porEnviar(db: Base, pedido: PedidoCompleto, papeles = PAPELES) {
  if (!seCocina(pedido)) return [];
  const anadidas = repartir(loAnadido(pedido), pedido.tipo);
  return cocinasConImpresora(db).flatMap(({ id }) => {
    const dicen = {
      anadido: () => loNuevo(db, pedido, id, anadidas.get(id) ?? []),
      modificado: () => loModificado(db, pedido, id),
    };
    return papeles.flatMap((papel) => {
      const dice = dicen[papel]();
      return dice ? { id, papel, dice } : [];
    });
  });
}

const filasDe = (db: Base, pedidoId: number, id: IdCocina, papel: PapelDeCambio) =>
  db.sql.all<{ dice_json: string }>`SELECT dice_json FROM cambios_a_cocina
    WHERE pedido_id = ${pedidoId} AND cocina = ${id} AND papel = ${papel} ORDER BY id`;

/** The units that no earlier row tells. */
function loNuevo(
  db: Base,
  pedido: PedidoCompleto,
  id: IdCocina,
  lineas: readonly LineaAnadida[],
): Unidades | undefined {
  if (faltaComanda(pedido, id) && comandaPorLlegar(db, pedido, id)) return;
  const enviadas = unidadesEnviadas(db, pedido.id, id);
  const nuevas = [...Map.groupBy(lineas, ({ producto_id }) => producto_id)]
    .map(([producto, suyas]) => [producto, sumar(suyas) - (enviadas[producto] ?? 0)] as const)
    .filter(([, unidades]) => unidades > 0);
  return nuevas.length ? Object.fromEntries(nuevas) : undefined;
}

const sumar = (lineas: readonly LineaAnadida[]): number =>
  lineas.reduce((n, { cantidad }) => n + cantidad, 0);

function unidadesEnviadas(db: Base, pedidoId: number, id: IdCocina): Unidades {
  const enviadas: Unidades = {};
  for (const { dice_json } of filasDe(db, pedidoId, id, 'anadido')) {
    for (const [producto, unidades] of Object.entries(JSON.parse(dice_json) as Unidades)) {
      enviadas[producto] = (enviadas[producto] ?? 0) + unidades;
    }
  }
  return enviadas;
}

/** All that a correction has to tell, unless the last row tells the same. */
function loModificado(db: Base, pedido: PedidoCompleto, id: IdCocina): Modificado | undefined {
  const anuladas = anuladasEnPapel(pedido, id).flatMap((linea) => (linea.impreso ? [] : linea.id));
  if (!anuladas.length && !pedido.notas_sin_imprimir.includes(id)) return;
  const dice = { anuladas, leido: loQueLeeria(pedido, id) };
  const ultima = filasDe(db, pedido.id, id, 'modificado').at(-1)?.dice_json;
  return JSON.stringify(dice) === ultima ? undefined : dice;
}

/** The added lines with those of their units that the kitchen was sent, and lacks. */
export function lasEnviadas(db: Base, pedido: PedidoCompleto, id: IdCocina): LineaAnadida[] {
  const quedan = unidadesEnviadas(db, pedido.id, id);
  return (repartir(loAnadido(pedido), pedido.tipo).get(id) ?? []).flatMap((linea) => {
    const { producto_id } = linea;
    const cantidad = Math.min(linea.cantidad, quedan[producto_id] ?? 0);
    quedan[producto_id] = (quedan[producto_id] ?? 0) - cantidad;
    return cantidad ? { ...linea, cantidad } : [];
  });
}

/** The voided lines that the kitchen was sent a correction of. */
export const anuladasEnviadas = (db: Base, pedidoId: number, id: IdCocina): Set<number> =>
  new Set(
    filasDe(db, pedidoId, id, 'modificado').flatMap(
      ({ dice_json }) => (JSON.parse(dice_json) as Modificado).anuladas,
    ),
  );

/** The kitchen has heard what these rows tell. */
export function olvidarCambios(db: Base, pedidoId: number, id: IdCocina, papel: PapelDeCambio): void {
  db.sql.run`DELETE FROM cambios_a_cocina
    WHERE pedido_id = ${pedidoId} AND cocina = ${id} AND papel = ${papel}`;
}

export function anotarCambioFallido(
  db: Base,
  pedidoId: number,
  id: IdCocina,
  papel: PapelDeCambio,
  error: unknown = {},
): void {
  db.sql
    .run`UPDATE cambios_a_cocina SET intentos = intentos + 1, contados = contados + ${pudoSalir(error) ? 1 : 0}
    WHERE pedido_id = ${pedidoId} AND cocina = ${id} AND papel = ${papel}`;
}
