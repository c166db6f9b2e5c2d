// Adds to the tables of an older base the columns that schema.sql lists and they lack.
import type { Base } from '../sqlite.ts';

/** Column names of every table. */
export type Columnas = ReadonlyMap<string, ReadonlySet<string>>;

/**
 * One-time changes of the rows that exist when a column is added. `definicion` replaces the one in schema.sql
 * where SQLite cannot add a column with it.
 */
const CORRECCIONES: Record<string, { definicion?: string; datos: string }> = {
  'pedidos.estado_actualizado_en': {
    definicion: 'estado_actualizado_en TEXT',
    datos: 'UPDATE pedidos SET estado_actualizado_en = created_at',
  },
  // The delivery menu starts as a copy of the counter menu.
  'productos.canal_domicilio': { datos: 'UPDATE productos SET canal_domicilio = canal_barra' },
  'categorias.canal_domicilio': { datos: 'UPDATE categorias SET canal_domicilio = canal_barra' },
  // What a till took before an order left is not owed by its driver, who may be out at this moment.
  'pedidos.pagado_antes_de_salir': {
    datos: `UPDATE pedidos SET pagado_antes_de_salir = 1
      WHERE repartidor_id IS NOT NULL AND estado_pago = 'pagado' AND pagado_at <= hora_salida
        AND cobro_repartidor_cobro_id IS NULL
        AND NOT EXISTS (SELECT 1 FROM cobros_pedido WHERE pedido_id = pedidos.id)`,
  },
  'cobros_pedido.antes_de_salir': {
    datos: `UPDATE cobros_pedido SET antes_de_salir = 1
      WHERE fuente IS NULL AND created_at <= (SELECT hora_salida FROM pedidos WHERE id = pedido_id)`,
  },
  // Before these, a finished order did not show what its kitchens had not been told, and now it is too late.
  'items_pedido.adelantado_cocina': {
    datos: `UPDATE items_pedido SET pendiente_cocina = 0 WHERE pendiente_cocina > 0
      AND pedido_id IN (SELECT id FROM pedidos WHERE estado = 'entregado')`,
  },
  'items_anulados.adelantado_cocina': {
    datos: `UPDATE items_anulados SET impreso = 1 WHERE impreso = 0
      AND pedido_id IN (SELECT id FROM pedidos WHERE estado = 'entregado')`,
  },
  'salidas_caja.factura_id': {
    datos: `UPDATE salidas_caja SET factura_id = (SELECT id FROM fact_facturas
        WHERE 'Devolución factura ' || numero_texto = concepto)
      WHERE cierre_id IS NULL AND concepto LIKE 'Devolución factura %'`,
  },
  'insumos.gestionar_stock': { datos: 'UPDATE insumos SET gestionar_stock = 1' },
  // Nobody noted which of the failed sends had reached the tax agency.
  'verifactu_registros.pudo_llegar': {
    datos: "UPDATE verifactu_registros SET pudo_llegar = 1 WHERE estado = 'PENDING' AND intentos > 0",
  },
  // The rate of the sale is the nearest that was kept to the one on its invoice.
  'items_pedido.iva_facturado': {
    datos: `UPDATE items_pedido SET iva_facturado = venta_iva WHERE pedido_id IN (
      SELECT pedido_id FROM verifactu_registros UNION SELECT pedido_id FROM facturas WHERE estado = 'enviado')`,
  },
};

export function anadirColumnas(db: Base, esquema: string, anteriores: Columnas): void {
  const correcciones: string[] = [];
  for (const [tabla, definiciones] of leerEsquema(esquema)) {
    const presentes = anteriores.get(tabla);
    if (!presentes) continue;
    for (const [columna, definicion] of definiciones) {
      if (presentes.has(columna)) continue;
      const correccion = CORRECCIONES[`${tabla}.${columna}`];
      db.exec(`ALTER TABLE ${tabla} ADD COLUMN ${correccion?.definicion ?? definicion}`);
      if (correccion) correcciones.push(correccion.datos);
    }
  }
  // After all of them, since one column may be filled from another new one.
  for (const datos of correcciones) db.exec(datos);
}

export function leerColumnas(db: Base): Columnas {
  const columnas = new Map<string, Set<string>>();
  const filas = db.sql.all<{ tabla: string; columna: string }>`
    SELECT t.name AS tabla, c.name AS columna
    FROM sqlite_schema t JOIN pragma_table_xinfo(t.name) c WHERE t.type = 'table'`;
  for (const { tabla, columna } of filas) {
    const deTabla = columnas.get(tabla);
    if (deTabla) deTabla.add(columna);
    else columnas.set(tabla, new Set([columna]));
  }
  return columnas;
}

const RESTRICCION_DE_TABLA = /^(PRIMARY|UNIQUE|CHECK|FOREIGN|CONSTRAINT)\b/i;

/** The definition of each column of each table, as written in the schema text. */
function leerEsquema(esquema: string): Map<string, Map<string, string>> {
  const texto = esquema.replace(/('(?:[^']|'')*')|--.*/g, (_todo, literal?: string) => literal ?? '');
  const tablas = new Map<string, Map<string, string>>();
  for (const cabeza of texto.matchAll(/CREATE TABLE IF NOT EXISTS (\w+)\s*\(/g)) {
    const columnas = new Map<string, string>();
    for (const trozo of trozosDeLista(texto, cabeza.index + cabeza[0].length)) {
      const definicion = trozo.trim().replace(/\s+/g, ' ');
      if (!RESTRICCION_DE_TABLA.test(definicion)) columnas.set(definicion.split(' ', 1)[0] ?? '', definicion);
    }
    tablas.set(cabeza[1] ?? '', columnas);
  }
  return tablas;
}

/** Splits at the commas of the list that starts at `inicio`, up to the bracket that closes it. */
function trozosDeLista(texto: string, inicio: number): string[] {
  const trozos: string[] = [];
  const signos = /'(?:[^']|'')*'|[(),]/g;
  signos.lastIndex = inicio;
  let desde = inicio;
  let nivel = 0;
  for (let signo = signos.exec(texto); signo; signo = signos.exec(texto)) {
    if (signo[0] === '(') nivel++;
    else if (signo[0] === ')' && nivel > 0) nivel--;
    else if (nivel === 0 && (signo[0] === ',' || signo[0] === ')')) {
      trozos.push(texto.slice(desde, signo.index));
      desde = signo.index + 1;
      if (signo[0] === ')') break;
    }
  }
  return trozos;
}
