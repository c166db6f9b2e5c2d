// «Sin gestión de inventario»: one switch under which nothing controls stock nor sells out by itself.
import { CATEGORIAS_DE_SISTEMA, PRODUCTOS_DE_SISTEMA } from '../../../comun/filasDeSistema.ts';
import { asegurarDisparador } from '../../db/disparadores.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { getConfig, setConfig } from '../config/configService.ts';

const CLAVE = 'stock_sin_gestion';

export const estaSinGestion = (db: Base): boolean => getConfig(db, CLAVE) !== 'no';

export function cambiarSinGestion(db: Base, activo: boolean): { activo: boolean } & Partial<Disponibles> {
  return transaccion(db, () => {
    if (activo) return { activo, ...activarSinGestion(db) };
    desactivarSinGestion(db);
    return { activo };
  });
}

/** What became available. */
interface Disponibles {
  productos: number;
  articulos: number;
}

/** Takes control and every sold-out mark off everything; quantities stay. */
function activarSinGestion(db: Base): Disponibles {
  return transaccion(db, () => {
    setConfig(db, CLAVE, 'si');
    db.sql
      .run`UPDATE productos SET stock_gestionado = 0, updated_at = datetime('now') WHERE stock_gestionado = 1`;
    const productos = db.sql.run`UPDATE productos
      SET disponible = 1, agotado_auto = 0, agotado_tavol = 0, updated_at = datetime('now')
      WHERE eliminado = 0 AND (disponible = 0 OR agotado_auto = 1 OR agotado_tavol = 1)
        AND nombre NOT IN (SELECT value FROM json_each(${lista(PRODUCTOS_DE_SISTEMA)}))
        AND categoria_id NOT IN (SELECT id FROM categorias
          WHERE nombre IN (SELECT value FROM json_each(${lista(CATEGORIAS_DE_SISTEMA)})))`.changes;
    db.sql.run`UPDATE ingredientes SET gestionar_stock = 0 WHERE gestionar_stock = 1`;
    db.sql.run`UPDATE insumos SET gestionar_stock = 0 WHERE gestionar_stock = 1`;
    const ingredientes = db.sql.run`UPDATE ingredientes SET agotado = 0, agotado_auto = 0
      WHERE agotado = 1 OR agotado_auto = 1`.changes;
    const insumos = db.sql.run`UPDATE insumos SET agotado = 0, agotado_auto = 0
      WHERE agotado = 1 OR agotado_auto = 1`.changes;
    // What the management web had reported sold out counts again from its next sending on.
    if (getConfig(db, 'gestion_agotados')) setConfig(db, 'gestion_agotados', '[]');
    return { productos, articulos: ingredientes + insumos };
  });
}

/** Each article is controlled again only when its own control is switched on. */
export const desactivarSinGestion = (db: Base): void => setConfig(db, CLAVE, 'no');

/** At every opening, after the stock columns exist. A base that never had the mode starts in it. */
export function asegurarSinInventario(db: Base): void {
  asegurarTriggersSinInventario(db);
  const valor = getConfig(db, CLAVE);
  if (valor !== 'si' && valor !== 'no') activarSinGestion(db);
}

/** They hold the control at 0 whatever writes it, so read a row back before answering it. */
function asegurarTriggersSinInventario(db: Base): void {
  const controles = [
    ['productos', 'stock_gestionado'],
    ['ingredientes', 'gestionar_stock'],
    ['insumos', 'gestionar_stock'],
  ] as const;
  for (const [tabla, columna] of controles) {
    for (const [sufijo, suceso] of [
      ['ins', 'INSERT'],
      ['upd', `UPDATE OF ${columna}`],
    ] as const) {
      asegurarDisparador(
        db,
        `trg_sin_inventario_${tabla}_${sufijo}`,
        `AFTER ${suceso} ON ${tabla}
        WHEN NEW.${columna} = 1 AND (SELECT valor FROM configuracion WHERE clave = '${CLAVE}') = 'si'
        BEGIN UPDATE ${tabla} SET ${columna} = 0 WHERE id = NEW.id; END`,
      );
    }
  }
}
