// Brings a base of any older version to the current shape. Runs at every opening, right after schema.sql:
// each step looks first and does only what is missing.
import { type Base, transaccion } from '../sqlite.ts';
import { anadirColumnas, type Columnas } from './columnas.ts';
import {
  ajustesQueFaltan,
  asegurarPendienteCocina,
  cerrarTicketsDeKiosko,
  quitarRestos,
} from './correcciones.ts';
import { asegurarIndices } from './indices.ts';
import { PASOS_DE_AREAS } from './pasosDeAreas.ts';
import { leFalta, rehacerTabla } from './rehacerTabla.ts';
import { migrarPedidosARepartidores, migrarPedidosOrigen } from './tablaPedidos.ts';

/** `anteriores`: the tables and columns that the base had before schema.sql ran. */
export function migrar(db: Base, esquema: string, indices: string, anteriores: Columnas): void {
  transaccion(db, () => anadirColumnas(db, esquema, anteriores));

  migrarPedidosARepartidores(db, esquema);
  sinDetener('el origen web', () => migrarPedidosOrigen(db, esquema, "'web'", 'antes-origen-web'));
  sinDetener('el origen kiosko/camarero', () =>
    migrarPedidosOrigen(db, esquema, "'camarero'", 'antes-origen-kiosko'),
  );

  transaccion(db, () => {
    if (leFalta(db, 'gestion_cambios', "'facturas'")) rehacerTabla(db, esquema, 'gestion_cambios');
    if (leFalta(db, 'pedidos_web', 'UNIQUE (externo_id, destino)')) rehacerTabla(db, esquema, 'pedidos_web');
    // These records used to be deleted with their order.
    if (db.sql.get`SELECT 1 FROM pragma_foreign_key_list('verifactu_registros')`) {
      rehacerTabla(db, esquema, 'verifactu_registros');
    }
    asegurarIndices(db, indices);
    quitarRestos(db);
    ajustesQueFaltan(db);
    cerrarTicketsDeKiosko(db);
    asegurarPendienteCocina(db);
    for (const paso of PASOS_DE_AREAS) paso(db, anteriores);
  });
}

/** Without a new origin the restaurant can still sell: only orders of that origin cannot be stored. */
function sinDetener(que: string, paso: () => void): void {
  try {
    paso();
  } catch (error) {
    console.error(`[db] no se pudo preparar ${que} en pedidos:`, (error as Error).message);
  }
}
