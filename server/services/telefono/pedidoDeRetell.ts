// The outside agent's order. It sends a request again when it misses the answer, and with no request key: the same
// order in the same call is a repeat, while a caller who then orders something else gets a second one.
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { sha256De } from '../../utils/huella.ts';
import { conClavesEnOrden, esRegistro, type Registro, textoDe } from '../../utils/json.ts';
import { argumentosDe, crearPedidoDeAgente } from './pedidoDeVoz.ts';

/** Its answers are kept, and swept, with those of the request keys; no request has this path. */
const RUTA = 'llamada de /api/pedidos-retell';

/** What the caller asks for. The rest of a body, such as the transcript so far, changes between repeats. */
const DEL_ENCARGO = [
  'tipo',
  'modalidad',
  'items',
  'pedido',
  'mesa_numero',
  'direccion',
  'nombre_cliente',
  'notas',
  'alergias',
];

interface Registrado {
  /** Null for a repeat. */
  pedido: PedidoCompleto | null;
  respuesta: { ok: true; pedido_id: number };
}

export function registrarPedidoDeRetell(db: Base, cuerpo: Registro): Registrado {
  const clave = claveDeEncargo(cuerpo);
  const guardada = db.sql.get<{ cuerpo: string }>`SELECT cuerpo FROM idempotencia
    WHERE clave = ${clave} AND ruta = ${RUTA}`;
  if (guardada) return { pedido: null, respuesta: JSON.parse(guardada.cuerpo) };

  let pedido!: PedidoCompleto;
  const respuesta = transaccion(db, () => {
    pedido = crearPedidoDeAgente(db, cuerpo);
    const hecho = { ok: true as const, pedido_id: pedido.id };
    if (clave) {
      db.sql.run`INSERT INTO idempotencia (clave, ruta, estado, cuerpo, created_at)
        VALUES (${clave}, ${RUTA}, 201, ${JSON.stringify(hecho)}, ${Date.now()})`;
    }
    return hecho;
  });
  return { pedido, respuesta };
}

/** Null without a call, as in a trial from the agent's panel. */
function claveDeEncargo(cuerpo: Registro): string | null {
  const llamada = esRegistro(cuerpo.call) && textoDe(cuerpo.call.call_id).trim();
  if (!llamada) return null;
  const args = argumentosDe(cuerpo);
  const texto = JSON.stringify([llamada, ...DEL_ENCARGO.map((campo) => args[campo])], conClavesEnOrden);
  return sha256De(texto);
}
