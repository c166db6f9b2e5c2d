// Brings the tickets that did not come out: neither a printer that was off nor a PC that stopped loses one.
import { PRINCIPAL } from '../../comun/tipos/equipo.ts';
import type { ImpresionTicket, MetodoPago } from '../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../db/sqlite.ts';
import { trasCobrar } from '../services/caja/cobrarPedido.ts';
import { decirOtraVez } from '../services/cocinas/anadidosCocina.ts';
import { cocinasConImpresora } from '../services/cocinas/cocinasService.ts';
import { intentarImprimirCocinas } from '../services/cocinas/impresionCocinas.ts';
import { contarIntento, papelesDebidos } from '../services/cocinas/papelesDebidos.ts';
import { inicioDeJornada } from '../services/config/jornadaService.ts';
import { MAX_INTENTOS } from '../services/impresion/destinoImpresion.ts';
import { getImpresion, intentarImprimir } from '../services/impresion/impresionService.ts';
import type { ServidorIo } from '../utils/io.ts';
import { porTurnos } from '../utils/porTurnos.ts';
import { cadaCierto, enSegundoPlano } from '../utils/segundoPlano.ts';

export function iniciarReintentos(
  db: Base,
  io: ServidorIo,
  port: () => number,
  { intervaloMs = 60_000 } = {},
): () => void {
  const ocupadas = new Set<string>();
  // No pass waits for the one before: a printer that takes its time only misses its own turn.
  return cadaCierto('impresion', intervaloMs, () =>
    enSegundoPlano('impresion', () => reintentarImpresiones(db, io, port(), ocupadas)),
  );
}

interface PapelPorReintentar {
  /** The device, none for the principal, and the name. */
  impresora: string;
  /** False when the printer failed. */
  imprimir(): Promise<boolean>;
  /** Its printer has just failed with another one: it counts as tried, for nobody wants it hours later. */
  saltar(): void;
}

/**
 * One pass over what is owed. Each printer works off its own papers, the kitchens' first, and is left alone until the
 * next pass once it has failed.
 */
export async function reintentarImpresiones(
  db: Base,
  io: ServidorIo,
  port: number | null,
  ocupadas = new Set<string>(),
): Promise<void> {
  soltarCobrados(db, io, port);
  const papeles = Map.groupBy(
    [...deCocina(db, io), ...deClientes(db, io, port)],
    ({ impresora }) => impresora,
  );
  await Promise.all(
    [...papeles].map(async ([impresora, suyos]) => {
      if (ocupadas.has(impresora)) return;
      ocupadas.add(impresora);
      const quedan = new Set(suyos);
      for await (const papel of porTurnos(suyos)) {
        if (!db.isOpen) return;
        quedan.delete(papel);
        const sale = await papel.imprimir().catch((error) => {
          console.error('[impresion]', error);
          return true;
        });
        if (!sale) break;
      }
      ocupadas.delete(impresora);
      if (!db.isOpen) return;
      transaccion(db, () => {
        for (const papel of quedan) papel.saltar();
      });
    }),
  );
}

function deCocina(db: Base, io: ServidorIo): PapelPorReintentar[] {
  const cocinas = new Map(cocinasConImpresora(db).map((cocina) => [cocina.id, cocina]));
  return papelesDebidos(db).flatMap((debido) => {
    const { pedido_id, cocina: id, papel, intentos, contados, repetida, de_hoy } = debido;
    const cocina = cocinas.get(id);
    if (!cocina || contados >= MAX_INTENTOS || (!de_hoy && intentos >= MAX_INTENTOS)) return [];
    return {
      impresora: claveDe(cocina.equipo, cocina.impresora),
      async imprimir() {
        const errores =
          papel === 'comanda'
            ? await intentarImprimirCocinas(db, io, pedido_id, { cocinas: [id] })
            : await decirOtraVez(db, io, pedido_id, cocina, papel);
        return !errores.length;
      },
      // Beyond the limit nobody counts: what an off printer owes is not written down again in each pass. A copy ends by
      // `contados`, whatever failed before it.
      saltar() {
        if (repetida || intentos < MAX_INTENTOS) contarIntento(db, debido);
      },
    };
  });
}

function deClientes(db: Base, io: ServidorIo, port: number | null): PapelPorReintentar[] {
  const filas = db.sql.all<ImpresionTicket>`SELECT * FROM impresiones
    WHERE estado IN ('pendiente', 'error') AND intentos < ${MAX_INTENTOS}
      AND (SELECT estado <> 'cancelado' AND (estado <> 'entregado' OR created_at >= ${inicioDeJornada(db)})
        FROM pedidos WHERE id = pedido_id)`;
  return filas.map(({ pedido_id, equipo, impresora_nombre: nombre, intentos }) => ({
    impresora: claveDe(equipo, nombre),
    async imprimir() {
      await intentarImprimir(db, io, pedido_id, port, { soloPendiente: true });
      // Without a name, the next one may go to another printer.
      return !nombre || getImpresion(db, pedido_id)?.intentos === intentos;
    },
    saltar() {
      db.sql.run`UPDATE impresiones SET intentos = intentos + 1 WHERE pedido_id = ${pedido_id}`;
    },
  }));
}

const claveDe = (equipo: string | null, nombre: string | null): string =>
  `${equipo === PRINCIPAL ? '' : (equipo ?? '')}/${nombre ?? ''}`;

/** Orders that waited for a payment which was saved just before this PC stopped. */
function soltarCobrados(db: Base, io: ServidorIo, port: number | null): void {
  const pedidos = db.sql.all<{ id: number; metodo_pago: MetodoPago | null }>`
    SELECT id, metodo_pago FROM pedidos
    WHERE cocina_retenida = 1 AND estado_pago = 'pagado' AND estado NOT IN ('entregado', 'cancelado')`;
  for (const pedido of pedidos) trasCobrar(db, io, port, pedido);
}
