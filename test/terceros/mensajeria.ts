// A played messaging service: it keeps what it is asked to send, and refuses or waits when told to.
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setConfig } from '../../server/services/config/configService.ts';
import type { Restaurante } from '../elenco/restaurante.ts';

interface MensajeEnviado {
  ruta: string;
  clave: string;
  /** The form as it came, fields in order. */
  campos: [string, string][];
}

export interface Mensajeria {
  mensajes: MensajeEnviado[];
  textos(): (string | undefined)[];
  /** What the next messages get; nothing means that they are sent. */
  rechazo: { status: number; cuerpo: string } | null;
  /** Until it resolves, no message gets its answer. */
  espera: Promise<void>;
  cerrar(): Promise<void>;
}

/** The restaurant's account there is already set up. */
export async function abrirMensajeria({ db }: Restaurante): Promise<Mensajeria> {
  const http = createServer(async (peticion, respuesta) => {
    const campos = [...new URLSearchParams(await text(peticion))];
    mensajeria.mensajes.push({
      ruta: `${peticion.method} ${peticion.url}`,
      clave: Buffer.from(peticion.headers.authorization?.split(' ')[1] ?? '', 'base64').toString(),
      campos,
    });
    await mensajeria.espera;
    const { status, cuerpo } = mensajeria.rechazo ?? { status: 201, cuerpo: '{"sid":"SM1"}' };
    respuesta.writeHead(status).end(cuerpo);
  }).listen(0, '127.0.0.1');
  await once(http, 'listening');
  const mensajeria: Mensajeria = {
    mensajes: [],
    textos: () => mensajeria.mensajes.map(({ campos }) => new Map(campos).get('Body')),
    rechazo: null,
    espera: Promise.resolve(),
    async cerrar() {
      http.closeAllConnections();
      http.close();
      await once(http, 'close');
    },
  };
  setConfig(db, 'twilio_url', `http://127.0.0.1:${(http.address() as AddressInfo).port}/`);
  setConfig(db, 'twilio_account_sid', 'AC1', { secret: true });
  setConfig(db, 'twilio_auth_token', 'secreto', { secret: true });
  setConfig(db, 'twilio_from_number', '+34900000000');
  return mensajeria;
}
