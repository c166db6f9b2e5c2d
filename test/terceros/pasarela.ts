// A played card gateway. It follows the payment page as a customer's phone does, reads the signed request with
// the merchant's key, and tells the server how the payment ended.
import { createCipheriv, createHmac } from 'node:crypto';
import { setConfig } from '../../server/services/config/configService.ts';
import type { Respuesta, Restaurante } from '../elenco/restaurante.ts';

const CLAVE = Buffer.from('clave-de-prueba-24-bytes').toString('base64');

export interface Intento {
  /** Where the browser is sent. */
  url: string;
  parametros: Record<string, string>;
}

export interface Pasarela {
  /** Opens the page that leads here and gives the request that it carries. */
  abrir(enlace: string): Promise<Intento>;
  avisar(intento: Intento, codigo?: string, clave?: string): Promise<Respuesta>;
}

export function abrirPasarela(local: Restaurante): Pasarela {
  setConfig(local.db, 'redsys_merchant_code', '999008881');
  setConfig(local.db, 'redsys_terminal', '1');
  setConfig(local.db, 'redsys_secret_key', CLAVE, { secret: true });
  return {
    async abrir(enlace) {
      const pagina = await (await fetch(enlace)).text();
      const campo = (nombre: string) =>
        new RegExp(`name="${nombre}" value="([^"]*)"`).exec(pagina)?.[1] ?? '';
      const texto = campo('Ds_MerchantParameters');
      if (!texto) throw new Error(`No lleva a la pasarela: ${pagina}`);
      const parametros = JSON.parse(Buffer.from(texto, 'base64').toString());
      if (campo('Ds_Signature') !== firma(CLAVE, parametros.DS_MERCHANT_ORDER, texto)) {
        throw new Error('La petición no está bien firmada');
      }
      return { url: /action="([^"]*)"/.exec(pagina)?.[1] ?? '', parametros };
    },
    async avisar({ parametros }, codigo = '0000', clave = CLAVE) {
      const order = parametros.DS_MERCHANT_ORDER as string;
      const texto = Buffer.from(JSON.stringify({ Ds_Order: order, Ds_Response: codigo })).toString(
        'base64url',
      );
      const respuesta = await fetch(`${local.url}/api/redsys/notificacion`, {
        method: 'POST',
        body: new URLSearchParams({
          Ds_SignatureVersion: 'HMAC_SHA256_V1',
          Ds_MerchantParameters: texto,
          // The gateway writes it in the alphabet for addresses.
          Ds_Signature: firma(clave, order, texto).replaceAll('+', '-').replaceAll('/', '_'),
        }),
      });
      return { status: respuesta.status, cuerpo: await respuesta.text(), cabeceras: respuesta.headers };
    },
  };
}

/** As the gateway's manual has it; ten-digit numbers fill up to sixteen bytes. */
function firma(clave: string, order: string, texto: string): string {
  const cifrador = createCipheriv('des-ede3-cbc', Buffer.from(clave, 'base64'), Buffer.alloc(8));
  cifrador.setAutoPadding(false);
  const deOrden = Buffer.concat([cifrador.update(order.padEnd(16, '\0')), cifrador.final()]);
  return createHmac('sha256', deOrden).update(texto).digest('base64');
}
