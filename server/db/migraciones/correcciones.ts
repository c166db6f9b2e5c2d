// Small corrections that run at every opening and belong to no area's own step.
import { asegurarDisparador } from '../disparadores.ts';
import type { Base } from '../sqlite.ts';

/** Settings that a base from before them gets; one that exists is never touched. */
export function ajustesQueFaltan(db: Base): void {
  db.exec(`INSERT OR IGNORE INTO configuracion (clave, valor) VALUES
    ('repartidor_fondo_diario', '7000'),
    ('repartidor_aviso_minutos', '45'),
    ('inventario_habilitado', 'si')`);
}

/** The kiosk prints its own customer tickets: the retry job must not take them. */
export function cerrarTicketsDeKiosko(db: Base): void {
  db.exec(`UPDATE impresiones SET estado = 'enviado', updated_at = datetime('now')
    WHERE estado IN ('pendiente', 'error')
      AND (SELECT origen FROM pedidos WHERE pedidos.id = impresiones.pedido_id) = 'kiosko'`);
}

/** Lowering a line takes away first the units that its kitchen has not printed yet. */
export function asegurarPendienteCocina(db: Base): void {
  asegurarDisparador(
    db,
    'trg_items_pendiente_cocina',
    `AFTER UPDATE OF cantidad ON items_pedido
    WHEN NEW.cantidad < OLD.cantidad AND NEW.pendiente_cocina > 0
    BEGIN
      UPDATE items_pedido SET pendiente_cocina = max(0, min(
        NEW.pendiente_cocina, NEW.cantidad - (OLD.cantidad - OLD.pendiente_cocina)
      )) WHERE id = NEW.id;
    END`,
  );
}

/** What earlier versions left: a queue and a fingerprint reader that no longer exist. */
export function quitarRestos(db: Base): void {
  db.exec(`DROP TABLE IF EXISTS oficina_cola;
    DROP TABLE IF EXISTS camareros_huellas;
    DELETE FROM fichajes_camareros_ajustes WHERE clave IN ('huella_activa', 'clave_lector')`);
}
