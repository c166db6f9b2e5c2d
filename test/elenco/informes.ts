// The scene of the report tests: sales put on the day that a test needs, and reports read by their words.
import type { FilaDeInforme, FiltrosInforme, Informe, TablaDeInforme } from '../../comun/tipos/informe.ts';
import { textoUtc } from '../../server/utils/fechas.ts';
import { ana, local } from './escena.ts';

interface InformeLeido extends Informe {
  /** The summary by its labels. */
  dice: Record<string, string | number>;
  /** The labels that carry a warning. */
  avisos: string[];
  /** The first table whose title begins so. */
  tabla(titulo: string): TablaDeInforme;
  /** Those cells of each of its rows. */
  celdas(titulo: string, ...claves: string[]): FilaDeInforme[string][][];
}

export async function informe(id: string, filtros: FiltrosInforme = {}): Promise<InformeLeido> {
  const leido: Informe = await ana.lograr(
    'GET',
    `/api/informes/${id}?${new URLSearchParams({ ...filtros })}`,
  );
  const tabla = (titulo: string) => {
    const encontrada = leido.tablas.find((candidata) => candidata.titulo.startsWith(titulo));
    if (!encontrada) throw new Error(`«${id}» no tiene la tabla «${titulo}»`);
    return encontrada;
  };
  return {
    ...leido,
    dice: Object.fromEntries(leido.resumen.map(({ etiqueta, valor }) => [etiqueta, valor])),
    avisos: leido.resumen.filter(({ aviso }) => aviso).map(({ etiqueta }) => etiqueta),
    tabla,
    celdas: (titulo, ...claves) => tabla(titulo).filas.map((fila) => claves.map((clave) => fila[clave])),
  };
}

/** The base's text of a local time, "2026-03-10 13:30". */
export const instante = (local: string): string => textoUtc(new Date(local.replace(' ', 'T')));

type LineaApuntada = [producto: { id: number }, cantidad: number, precio: number, notas?: string];

/** Writes a table order that was made and paid in cash at that local time; `campos` change its columns. */
export function apuntarVenta(
  cuando: string,
  lineas: LineaApuntada[],
  campos: Record<string, string | number | null> = {},
): number {
  const momento = instante(cuando);
  const id = apuntar('pedidos', {
    tipo: 'mesa',
    estado: 'entregado',
    estado_pago: 'pagado',
    total: lineas.reduce((total, [, cantidad, precio]) => total + cantidad * precio, 0),
    created_at: momento,
    updated_at: momento,
    pagado_at: momento,
    ...campos,
  });
  for (const [producto, cantidad, precio_unitario, notas = null] of lineas) {
    apuntar('items_pedido', { pedido_id: id, producto_id: producto.id, cantidad, precio_unitario, notas });
  }
  return id;
}

/** Writes a row as another area would have left it, and gives its id. */
export function apuntar(tabla: string, fila: Record<string, string | number | null>): number {
  const columnas = Object.keys(fila);
  const sentencia = `INSERT INTO ${tabla} (${columnas}) VALUES (${columnas.map(() => '?')})`;
  return Number(local.db.prepare(sentencia).run(...Object.values(fila)).lastInsertRowid);
}
