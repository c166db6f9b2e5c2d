// An invoice and those that replaced it are one chain, and never count twice: a period counts what each chain was
// worth at its end, less what it was worth before it began.
import { type Dias, sumarDias } from '../../../../comun/dias.ts';
import type { DesgloseIva, FilaFactura } from '../../../../comun/tipos/factura.ts';
import type { Base } from '../../../db/sqlite.ts';
import { leerJson } from '../../../utils/json.ts';
import { suma, totalesDe } from '../cuentas.ts';
import type { Rango } from '../piezas.ts';

export type Factura = Pick<
  FilaFactura,
  | 'id'
  | 'numero_texto'
  | 'tipo'
  | 'estado'
  | 'fecha'
  | 'emitida_at'
  | 'cliente_nombre'
  | 'cliente_nif'
  | 'forma_pago'
  | 'total'
  | 'total_original'
  | 'rectifica_id'
  | 'reemplazada_por_id'
  | 'desglose_json'
>;

type Importes = Record<'base' | 'cuota' | 'total', number>;

export type PorTipo = Record<'4' | '10' | '21' | 'otros', Importes>;

/** In any state. */
export const facturasEntre = (db: Base, { desde, hasta }: Dias): Factura[] =>
  db.sql.all<Factura>`SELECT id, numero_texto, tipo, estado, fecha, emitida_at, cliente_nombre, cliente_nif,
      forma_pago, total, total_original, rectifica_id, reemplazada_por_id, desglose_json
    FROM fact_facturas WHERE fecha BETWEEN ${desde} AND ${hasta} ORDER BY fecha, serie, numero`;

/**
 * Said where there are others: these reports know no invoice but the restaurant's own. The provider keeps those of
 * deleted orders, of which only the bin remembers the number.
 */
export const notaDeFuera = (db: Base, { inicio, fin }: Rango): string | null =>
  db.sql
    .get`SELECT 1 FROM facturas WHERE estado = 'enviado' AND updated_at >= ${inicio} AND updated_at < ${fin}
    UNION ALL SELECT 1 FROM verifactu_registros WHERE created_at >= ${inicio} AND created_at < ${fin}
    UNION ALL SELECT 1 FROM pedidos_anulados
      WHERE factura IS NOT NULL AND pedido_creado_en >= ${inicio} AND pedido_creado_en < ${fin}`
    ? 'No incluye las facturas de este periodo registradas en la AEAT o en el proveedor de facturación.'
    : null;

export type Cadenas = ReturnType<typeof crearCadenas>;

/** `leidas` are the invoices at hand; one that a link names besides is read once. */
export function crearCadenas(db: Base, leidas: Factura[]) {
  const filas = new Map<number, Factura | undefined>(leidas.map((factura) => [factura.id, factura]));
  const fila = (id: number | null): Factura | undefined =>
    id === null
      ? undefined
      : filas.getOrInsertComputed(
          id,
          () => db.sql.get<Factura>`SELECT * FROM fact_facturas WHERE id = ${id}`,
        );

  /** A walk ends at a link to an invoice that is missing, or that it has met already. */
  function seguir(factura: Factura, enlace: 'rectifica_id' | 'reemplazada_por_id'): Factura[] {
    const camino = [factura];
    for (let otra = fila(factura[enlace]); otra && !camino.includes(otra); otra = fila(otra[enlace])) {
      camino.push(otra);
    }
    return camino;
  }

  return {
    fila,
    /** `facturas` are those dated in the period. */
    efectoDelPeriodo(facturas: Factura[], { desde, hasta }: Dias): PorTipo {
      const efecto = sinImportes();
      const vispera = sumarDias(desde, -1);
      for (const raiz of new Set(
        facturas.map((factura) => seguir(factura, 'rectifica_id').at(-1) ?? factura),
      )) {
        const miembros = seguir(raiz, 'reemplazada_por_id');
        const valiaA = (dia: string) => miembros.findLast(({ fecha }) => fecha <= dia);
        anadir(efecto, valiaA(hasta), 1);
        anadir(efecto, valiaA(vispera), -1);
      }
      return efecto;
    },
  };
}

/** An invoice that was replaced keeps its own amounts; a cancelled one has none. */
export function propios(factura: Factura): PorTipo {
  const importes = sinImportes();
  anadir(importes, factura, 1);
  return importes;
}

export const deTodosLosTipos = (importes: PorTipo): Importes =>
  totalesDe(Object.values(importes), ['base', 'cuota', 'total']);

export function contarFacturas(facturas: Factura[]) {
  const enEstado = (estado: Factura['estado']) => facturas.filter((factura) => factura.estado === estado);
  const [enVigor, anuladas] = [enEstado('emitida'), enEstado('anulada')];
  return {
    emitidas: enVigor.length,
    rectificativas: enVigor.filter(({ tipo }) => tipo === 'rectificativa').length,
    modificadas: enEstado('modificada').length,
    anuladas: anuladas.length,
    importeAnulado: suma(anuladas, 'total_original'),
  };
}

function anadir(importes: PorTipo, factura: Factura | undefined, signo: 1 | -1): void {
  if (!factura || factura.estado === 'anulada') return;
  for (const { tipo, base, cuota, total } of leerJson<DesgloseIva[]>(factura.desglose_json) ?? []) {
    const destino = tipo === 4 || tipo === 10 || tipo === 21 ? importes[tipo] : importes.otros;
    destino.base += signo * base;
    destino.cuota += signo * cuota;
    destino.total += signo * total;
  }
}

const cero = (): Importes => ({ base: 0, cuota: 0, total: 0 });

const sinImportes = (): PorTipo => ({ 4: cero(), 10: cero(), 21: cero(), otros: cero() });
