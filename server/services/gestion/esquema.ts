// What the management web's link needs in the base: stable ids, feed numbers and triggers that note changes.
import { asegurarDisparador } from '../../db/disparadores.ts';
import type { Base } from '../../db/sqlite.ts';
import { ingredienteIds } from '../catalogo/idsEstables.ts';
import { setConfig } from '../config/configService.ts';
import { asegurarGseq } from '../config/secuencias.ts';
import { DISPARADORES, marca } from '../oficina/oficinaTriggers.ts';

export function asegurarEsquema(db: Base): void {
  asegurarUids(db, 'producto_grupos', 'grupo');
  asegurarUids(db, 'producto_grupo_opciones', 'opcion');
  const textos = db.sql.all<{ texto: string }>`SELECT DISTINCT texto FROM producto_ingredientes`;
  ingredienteIds(
    db,
    textos.map(({ texto }) => texto),
  );

  unaVez(db, 'iva_10_todos_migrado', () =>
    db.exec('UPDATE productos SET iva_porcentaje = 10 WHERE iva_porcentaje IS NOT 10'),
  );
  unaVez(db, 'gestion_stock_migrado', () => setConfig(db, 'inventario_habilitado', 'no'));
  unaVez(db, 'stock_tavol_migrado', () => setConfig(db, 'inventario_habilitado', 'si'));

  asegurarGseq(db, 'stock_movimientos', 'stock');
  asegurarGseq(db, 'mermas', 'mermas', { pk: 'id' });
  asegurarGseq(db, 'mermas_eliminadas', 'mermas', { pk: 'id' });
  // The management web had never read these: their old rows are sent to it once.
  asegurarGseq(db, 'salidas_caja', 'caja', { pk: 'id', relleno: 'nuevo', alCambiar: 'importe' });
  asegurarGseq(db, 'salidas_caja_eliminadas', 'caja', { pk: 'id', relleno: 'nuevo' });
}

const COLUMNAS_DE_CONTEXTO = `propina, camarero_id, mesa_numero, equipo, cobrado_equipo, cobrado_caja,
  repartidor_id, hora_salida, hora_vuelta, efectivo_recibido, efectivo_cambio`;

/** Marks that only the management web reads. */
const DISPARADORES_PROPIOS: typeof DISPARADORES = [
  [
    'pedido_contexto_upd',
    marca(
      `UPDATE OF ${COLUMNAS_DE_CONTEXTO} ON pedidos`,
      "NEW.estado_pago = 'pagado'",
      'venta',
      "'' || NEW.id",
    ),
  ],
  ['anulacion_linea_ins', marca('INSERT ON anulaciones_registro', null, 'anulacion_linea', "'' || NEW.id")],
  [
    'anulacion_linea_upd',
    marca('UPDATE OF rescatada_at ON anulaciones_registro', null, 'anulacion_linea', "'' || NEW.id"),
  ],
];

/** The office's triggers over again, with the link's own marks and switch, so that each reader has its own. */
export function asegurarTriggersGestion(db: Base): void {
  for (const [nombre, definicion] of [...DISPARADORES, ...DISPARADORES_PROPIOS]) {
    asegurarDisparador(
      db,
      `trg_gestion_${nombre}`,
      definicion
        .replaceAll('oficina_marcas', 'gestion_marcas')
        .replaceAll("'oficina_activa'", "'gestion_activa'"),
    );
  }
}

/** A step or option keeps its uid while its row id changes at every save; no uid is ever given twice. */
function asegurarUids(db: Base, tabla: string, contador: 'grupo' | 'opcion'): void {
  db.exec(`UPDATE ${tabla} SET uid = id WHERE uid IS NULL;
    INSERT INTO uid_contadores (clave, valor) SELECT '${contador}', coalesce(max(uid), 0) FROM ${tabla} WHERE true
      ON CONFLICT (clave) DO UPDATE SET valor = excluded.valor WHERE excluded.valor > valor`);
  asegurarDisparador(
    db,
    `trg_gestion_uid_${contador}`,
    `AFTER INSERT ON ${tabla} WHEN NEW.uid IS NULL
    BEGIN
      INSERT INTO uid_contadores (clave, valor) VALUES ('${contador}', 1)
        ON CONFLICT (clave) DO UPDATE SET valor = valor + 1;
      UPDATE ${tabla} SET uid = (SELECT valor FROM uid_contadores WHERE clave = '${contador}') WHERE id = NEW.id;
    END`,
  );
}

/** The key's presence, not its value, says that the change was made. */
function unaVez(db: Base, clave: string, cambio: () => void): void {
  if (db.sql.get`SELECT 1 FROM configuracion WHERE clave = ${clave}`) return;
  cambio();
  setConfig(db, clave, 'si');
}
