// The own voice's order: one for each call, however often the engine repeats it. Refusals and warnings are
// sentences for the voice model, which reads them to the caller.
import { eurosTexto } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { PedidoCompleto, TipoPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, esFalloDeRestriccion, transaccion } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { type Registro, textoDe } from '../../utils/json.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { textoDeDireccion } from '../pedidos/alta/textoDeVoz.ts';
import { importeCargosAutomaticos } from '../pedidos/precio/cargosAutomaticos.ts';
import { CANAL_DE_LA_VOZ_PROPIA, productosParaEstimar } from './catalogoDeVoz.ts';
import { anotarRepeticion, recordarEncargo } from './encargoRepetido.ts';
import { centimosDeVoz } from './importeDeVoz.ts';
import { convertirPedidoEnItems } from './lineasDeVoz.ts';
import { argumentosDe, crearPedidoDeAgente, tipoDeAgente, traeItems } from './pedidoDeVoz.ts';
import type { TelefonosDeLlamada } from './telefonosDeLlamada.ts';
import { estimarPrecioDeTexto, exigirSinPasos, precioDeTextoLibre } from './textoLibreDeVoz.ts';
import { calcularTiempo, textoDeMinutos } from './tiempoEntregaService.ts';

/**
 * One to 128 letters, digits or the signs _ . : @ -, checked after trimming, so blanks inside an
 * id refuse the order.
 */
const RE_LLAMADA_ID = /^[\w.:@-]{1,128}$/;
/** Cents. */
const MAX_PRECIO_DEL_AGENTE = 1_000_000;

/**
 * What the voice engine gets back. The rows keep cents, so 1250 there is 12.5 here; aviso is an
 * empty text when there is nothing to tell.
 */
interface RespuestaDePedido {
  pedido_id: string;
  numero: string;
  /** Euros. */
  total: number;
  aviso: string;
  /** Without a time both are absent, and the engine uses a table of its own. */
  tiempo_estimado?: number;
  tiempo_texto?: string;
}

interface Registrado {
  /** Null when the call already had its order. */
  pedido: PedidoCompleto | null;
  /** That order, when this request asks for something else. */
  cambiado?: PedidoCompleto | null;
  respuesta: RespuestaDePedido;
}

type Fila = Pick<PedidoCompleto, 'id' | 'numero_dia' | 'total' | 'tiempo_estimado_min'>;

/**
 * Looks for the call's order first and creates one only if there is none, so repeating a request
 * returns the same order id. The id is therefore mandatory: without it a repeat could not be
 * recognised.
 */
export function registrarPedido(
  db: Base,
  cuerpo: Registro,
  telefonos: Pick<TelefonosDeLlamada, 'telefonoDeLlamada'>,
): Registrado {
  const llamadaId = textoDe(cuerpo.llamada_id).trim();
  if (!RE_LLAMADA_ID.test(llamadaId)) {
    throw fallo('falta llamada_id (el id de la llamada, hasta 128 caracteres)', 400);
  }
  // The try covers both the search and the creation, because two requests for one call may both
  // find nothing and then both insert.
  try {
    return (
      repetido(db, cuerpo, llamadaId) ??
      registrarNuevo(db, cuerpo, llamadaId, telefonos.telefonoDeLlamada(llamadaId))
    );
  } catch (error) {
    // The base admits each call once: whoever took this one meanwhile made its order.
    const deOtro = esFalloDeRestriccion(error) && repetido(db, cuerpo, llamadaId);
    // A restriction can also fail for other reasons. If the second search finds no order for this
    // call, the error goes on to the caller like any other.
    if (!deOtro) throw error;
    return deOtro;
  }
}

/**
 * Undefined means that the call has no order yet, which is what lets the caller's ?? go on to
 * create one. The answer is rebuilt from the stored row, so it carries no warning, even if the
 * first one did.
 */
function repetido(db: Base, cuerpo: Registro, llamadaId: string): Registrado | undefined {
  const fila = db.sql.get<Fila>`SELECT id, numero_dia, total, tiempo_estimado_min FROM pedidos
    WHERE voz_llamada_id = ${llamadaId}`;
  if (!fila) return undefined;
  const respuesta = respuestaDePedido(fila);
  // Whatever the repeat holds, it gets its answer.
  const cambiado = intentar('[voz] no se pudo comparar el pedido repetido:', () =>
    anotarRepeticion(db, fila.id, { llamadaId, cuerpo, respuesta }),
  );
  // cambiado is left out altogether when the comparison yields nothing or could not be made.
  return { pedido: null, respuesta, ...(cambiado && { cambiado }) };
}

/**
 * Checks and pricing come first and may refuse; the writes follow in one transaction, and the log
 * line only once that has ended.
 */
function registrarNuevo(
  db: Base,
  cuerpo: Registro,
  vozLlamadaId: string,
  telefono: string | null,
): Registrado {
  const args = argumentosDe(cuerpo);
  const tipo = tipoDeAgente(args.tipo || args.modalidad);
  if (tipo === 'delivery' && !textoDeDireccion(args.direccion)) {
    throw fallo('falta la dirección de entrega: un pedido a domicilio necesita dirección', 400);
  }
  // Exactly one of the two is set: libre for an order priced as free text, items for one priced by
  // the menu.
  const { items, libre } = leerEncargo(db, args, tipo);
  // Worked out before the insert, so the new order does not count towards its own wait. Without a
  // result minutos is undefined and the order goes in with no time.
  const minutos = intentar(
    '[voz] no se pudo calcular el tiempo de entrega:',
    () => calcularTiempo(db).ahora?.minutos,
  );

  let pedido!: PedidoCompleto;
  // The order, the memory of what was asked and the promised minutes are written together, so a
  // repeat that finds the order finds its time too.
  const respuesta = transaccion(db, () => {
    // The items from leerEncargo replace whatever args held, and are undefined for free text. Only
    // then is a total passed, turned from cents to euros: a base of 1250 goes as 12.5.
    const creado = crearPedidoDeAgente(
      db,
      { ...cuerpo, args: { ...args, items } },
      {
        canal: CANAL_DE_LA_VOZ_PROPIA,
        vozLlamadaId,
        telefono,
        tiempoEstimado: minutos,
        precioTotal: libre && libre.base / 100,
      },
    );
    // The creation result gets the minutes by hand, since the column is only updated two lines
    // below.
    pedido = { ...creado, tiempo_estimado_min: minutos ?? null };
    intentar('[voz] no se pudo recordar el pedido:', () => recordarEncargo(db, vozLlamadaId, cuerpo));
    if (minutos) db.sql.run`UPDATE pedidos SET tiempo_estimado_min = ${minutos} WHERE id = ${pedido.id}`;
    // Free text brings its own price warning. Otherwise the agent's figure is compared with the
    // total of the order just created; empty texts are filtered out before joining.
    const avisos = [
      libre ? libre.aviso : avisoDeTotal(pedido.total, precioDelAgente(args)),
      ...(pedido.avisos_sin ?? []),
    ];
    return respuestaDePedido(pedido, avisos.filter(Boolean).join(' '));
  });
  if (respuesta.aviso)
    console.warn(`[voz] pedido ${pedido.id} (llamada ${vozLlamadaId}): ${respuesta.aviso}`);
  return { pedido, respuesta };
}

/** Either lines that the menu prices, or the price that a free text enters with. */
function leerEncargo(
  db: Base,
  args: Registro,
  tipo: TipoPedido,
): { items?: unknown; libre?: { base: number; aviso: string } } {
  // Three ways in order of preference: items sent as such, text that converts into items, and free
  // text with a single price.
  if (traeItems(args)) return { items: args.items };
  const catalogo = productosParaEstimar(db, CANAL_DE_LA_VOZ_PROPIA);
  const items = convertirPedidoEnItems(db, args.pedido, catalogo);
  if (items) return { items };
  // Must stand outside intentar: its refusal has to reach the agent, which then asks for the
  // missing options. The estimate after it may fail without stopping the order.
  exigirSinPasos(db, args.pedido, catalogo);
  const estimado = intentar('[voz] no se pudo comprobar el precio con la carta:', () =>
    estimarPrecioDeTexto(db, args.pedido, catalogo),
  );
  // llego tells a price that came but could not be read from one that never came, as delAgente is
  // null in both cases and the warning differs.
  const libre = precioDeTextoLibre({
    delAgente: precioDelAgente(args),
    llego: !sinValor(args.precio_total),
    deLaCarta: estimado ?? null,
    cargos: importeCargosAutomaticos(db, tipo),
  });
  return { libre };
}

/**
 * Used both to price free text and to check the menu's total, so the two paths accept the same
 * range, up to 10,000 euros.
 */
const precioDelAgente = ({ precio_total }: Registro): number | null =>
  centimosDeVoz(precio_total, { min: 0, max: MAX_PRECIO_DEL_AGENTE });

/**
 * Both amounts are in cents. With 1250 on the menu and 1200 from the agent it warns; an equal or
 * unusable price gives an empty text.
 */
const avisoDeTotal = (total: number, delAgente: number | null): string =>
  delAgente === null || delAgente === total
    ? ''
    : `El total de la carta es ${eurosTexto(total)}, no ${eurosTexto(delAgente)}.`;

const respuestaDePedido = (
  { id, numero_dia, total, tiempo_estimado_min: minutos }: Fila,
  aviso = '',
): RespuestaDePedido => ({
  pedido_id: String(id),
  numero: String(numeroDePedido({ id, numero_dia })),
  total: total / 100,
  aviso,
  ...(minutos ? { tiempo_estimado: minutos, tiempo_texto: textoDeMinutos(minutos) } : {}),
});
