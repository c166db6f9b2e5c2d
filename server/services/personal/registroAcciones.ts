import type { Usuario } from '../../../comun/tipos/usuario.ts';
import type { Base } from '../../db/sqlite.ts';

interface AccionAnotada {
  usuario: Usuario;
  metodo: string;
  ruta: string;
  motivo: string | null;
}

/** `accion` is read by the central server's and the management web's feeds: «DELETE /api/pedidos/42». */
export function anotarAccion(db: Base, { usuario, metodo, ruta, motivo }: AccionAnotada): void {
  const pedido = /^\/api\/pedidos\/(\d+)/.exec(ruta)?.[1];
  db.sql.run`INSERT INTO registro_acciones (usuario_id, usuario_nombre, accion, pedido_id, motivo)
    VALUES (${usuario.id}, ${usuario.nombre}, ${`${metodo} ${ruta}`}, ${pedido ? Number(pedido) : null}, ${motivo})`;
}
