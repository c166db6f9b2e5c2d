// Messages of the card gateway: a signed request that the customer's browser carries to it, and the signed
// notice with which it tells the result.
import { createCipheriv, createHmac, timingSafeEqual } from 'node:crypto';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import type { FilaPago } from '../caja/cobrosQr.ts';
import { getConfig } from '../config/configService.ts';

const ENTORNOS = {
  pruebas: 'https://sis-t.redsys.es:25443/sis/realizarPago',
  produccion: 'https://sis.redsys.es/sis/realizarPago',
} as const;

const VERSION_FIRMA = 'HMAC_SHA256_V1';
const EURO = '978';
const AUTORIZACION = '0';

/** What the browser posts, in this order. */
interface CamposRedsys {
  Ds_SignatureVersion: string;
  Ds_MerchantParameters: string;
  Ds_Signature: string;
}

export interface PeticionDePago {
  url: string;
  campos: CamposRedsys;
  pagoId: number;
  /** The gateway's order number. */
  order: string;
}

interface OpcionesDePeticion {
  urlOk: string;
  urlKo: string;
  urlNotificacion: string;
  /** The part to pay; without one, what is pending. */
  pagoExistente?: FilaPago;
}

export function crearPeticionPago(
  db: Base,
  pedido: Pick<PedidoCompleto, 'id' | 'pendiente'>,
  { urlOk, urlKo, urlNotificacion, pagoExistente }: OpcionesDePeticion,
): PeticionDePago {
  const { comercio, terminal, clave, entorno } = leerConfiguracion(db);
  const importe = pagoExistente?.importe ?? pedido.pendiente;
  const { pagoId, order } = transaccion(db, () => {
    const pagoId = pagoExistente?.id ?? crearPago(db, pedido.id, importe);
    return { pagoId, order: darReferencia(db, pagoId, pedido.id) };
  });
  const parametros = {
    DS_MERCHANT_AMOUNT: String(importe),
    DS_MERCHANT_ORDER: order,
    DS_MERCHANT_MERCHANTCODE: comercio,
    DS_MERCHANT_CURRENCY: EURO,
    DS_MERCHANT_TRANSACTIONTYPE: AUTORIZACION,
    DS_MERCHANT_TERMINAL: terminal,
    DS_MERCHANT_MERCHANTURL: urlNotificacion,
    DS_MERCHANT_URLOK: urlOk,
    DS_MERCHANT_URLKO: urlKo,
    DS_MERCHANT_PRODUCTDESCRIPTION: `Pedido #${pedido.id}`,
  };
  const enBase64 = Buffer.from(JSON.stringify(parametros)).toString('base64');
  return {
    url: ENTORNOS[entorno],
    campos: {
      Ds_SignatureVersion: VERSION_FIRMA,
      Ds_MerchantParameters: enBase64,
      Ds_Signature: firmar(clave, order, enBase64),
    },
    pagoId,
    order,
  };
}

const crearPago = (db: Base, pedidoId: number, importe: number): number =>
  Number(db.sql.run`INSERT INTO pagos (pedido_id, importe) VALUES (${pedidoId}, ${importe})`.lastInsertRowid);

/**
 * Every number given out is kept: the customer may pay on a page opened earlier than the last one. The gateway
 * never takes a number twice, so one already used gives way to the next hundredth of a second.
 */
function darReferencia(db: Base, pagoId: number, pedidoId: number): string {
  for (let instante = Date.now(); ; instante += 10) {
    const order = generarOrderUnico(pedidoId, new Date(instante));
    const { changes } = db.sql.run`INSERT OR IGNORE INTO pagos_referencias (referencia, pago_id)
      VALUES (${order}, ${pagoId})`;
    if (!changes) continue;
    db.sql.run`UPDATE pagos SET referencia_externa = ${order} WHERE id = ${pagoId}`;
    return order;
  }
}

/** Ten digits: the end of the order's id, then minute, second and hundredth. */
function generarOrderUnico(pedidoId: number, ahora: Date): string {
  const dos = (n: number): string => String(n).padStart(2, '0');
  return (
    String(pedidoId).padStart(4, '0').slice(-4) +
    dos(ahora.getMinutes()) +
    dos(ahora.getSeconds()) +
    dos(Math.floor(ahora.getMilliseconds() / 10))
  );
}

export interface Notificacion {
  order: string;
  parametros: Record<string, unknown>;
}

/** Only what the gateway signed with the merchant's key passes. */
export function verificarNotificacion(
  db: Base,
  campos: Partial<Record<keyof CamposRedsys, unknown>>,
): Notificacion {
  const { Ds_SignatureVersion, Ds_MerchantParameters: enBase64, Ds_Signature: firma } = campos;
  if (Ds_SignatureVersion !== VERSION_FIRMA) throw fallo('Versión de firma de Redsys no soportada', 400);
  if (typeof enBase64 !== 'string' || !enBase64 || typeof firma !== 'string' || !firma) {
    throw fallo('Notificación de Redsys incompleta', 400);
  }
  const { clave } = leerConfiguracion(db);
  // Node reads both Base64 alphabets, the standard one and the one for addresses.
  const parametros = leerParametros(Buffer.from(enBase64, 'base64').toString());
  const order = parametros.Ds_Order;
  if ((typeof order !== 'string' && typeof order !== 'number') || order === '') {
    throw fallo('Notificación de Redsys sin Ds_Order', 400);
  }
  const esperada = Buffer.from(firmar(clave, String(order), enBase64), 'base64');
  const recibida = Buffer.from(firma, 'base64');
  if (esperada.length !== recibida.length || !timingSafeEqual(esperada, recibida)) {
    throw fallo('Firma de Redsys inválida', 400);
  }
  return { order: String(order), parametros };
}

function leerParametros(texto: string): Record<string, unknown> {
  try {
    return JSON.parse(texto) ?? {};
  } catch (error) {
    throw fallo((error as Error).message, 400);
  }
}

/** Codes 0000 to 0099; anything else, a missing code included, is a refusal. */
export function estaAutorizado({ Ds_Response }: Record<string, unknown>): boolean {
  const codigo = Number.parseInt(String(Ds_Response), 10);
  return codigo >= 0 && codigo <= 99;
}

/** Requests and notices are signed alike, over the Base64 text as it travels. */
const firmar = (clave: string, order: string, parametros: string): string =>
  createHmac('sha256', derivarClave(clave, order)).update(parametros).digest('base64');

/** Each order number has its own key: itself encrypted with the merchant's. */
function derivarClave(clave: string, order: string): Buffer {
  const cifrador = createCipheriv('des-ede3-cbc', Buffer.from(clave, 'base64'), Buffer.alloc(8));
  cifrador.setAutoPadding(false);
  return Buffer.concat([cifrador.update(zeroPad(Buffer.from(order), 8)), cifrador.final()]);
}

const zeroPad = (bytes: Buffer, bloque: number): Buffer =>
  Buffer.concat([bytes, Buffer.alloc((bloque - (bytes.length % bloque)) % bloque)]);

interface Configuracion {
  comercio: string;
  terminal: string;
  clave: string;
  entorno: keyof typeof ENTORNOS;
}

const leerCredenciales = (db: Base) =>
  ['redsys_merchant_code', 'redsys_terminal', 'redsys_secret_key'].map((clave) => getConfig(db, clave));

export const redsysConfigurado = (db: Base): boolean => leerCredenciales(db).every(Boolean);

function leerConfiguracion(db: Base): Configuracion {
  const [comercio, terminal, clave] = leerCredenciales(db);
  if (!comercio || !terminal || !clave) {
    throw fallo(
      'Redsys no está configurado (código de comercio, terminal o clave secreta) — ve a Ajustes',
      400,
    );
  }
  const entorno = getConfig(db, 'redsys_entorno') === 'produccion' ? 'produccion' : 'pruebas';
  return { comercio, terminal, clave, entorno };
}
