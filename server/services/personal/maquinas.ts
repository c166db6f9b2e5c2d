// Callers that are no persons with a PIN: kiosks and the devices that hold the network's token.

import { esAdminUsuarios, evaluar } from '../../../comun/permisos.ts';
import type { Base } from '../../db/sqlite.ts';
import { CABECERA_TOKEN, tokenCoincide, tokenDispositivos } from '../equipos/origenPeticion.ts';

interface Llamada {
  headers: Record<string, unknown>;
  method: string;
  path: string;
}

/** True when the call needs no user session because a machine makes it. */
export function pasaComoMaquina(db: Base, { headers, method, path }: Llamada): boolean {
  // Every handset carries the token, so it must not make anybody the owner.
  if (esAdminUsuarios(path)) return false;
  const token = tokenDispositivos(db);
  if (token && tokenCoincide(token, headers[CABECERA_TOKEN])) return true;
  // Anyone can send this header, so it opens no more than a cashier may do.
  if (headers['x-canal'] !== 'kiosco') return false;
  return (
    evaluar({ rol: 'caja', metodo: method, ruta: path }).veredicto === 'ok' ||
    retiraPedidoDeKiosco(db, method, path)
  );
}

/** A kiosk takes back the order that its customer did not pay. */
function retiraPedidoDeKiosco(db: Base, metodo: string, ruta: string): boolean {
  const id = metodo === 'DELETE' && /^\/api\/pedidos\/(\d+)$/.exec(ruta)?.[1];
  if (!id) return false;
  return (
    db.sql.get`SELECT 1 FROM pedidos p
      WHERE p.id = ${Number(id)} AND p.origen = 'kiosko' AND p.estado_pago <> 'pagado'
        AND NOT EXISTS (SELECT 1 FROM cobros_pedido c WHERE c.pedido_id = p.id)` !== undefined
  );
}
