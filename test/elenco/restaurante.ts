// A real server on an empty base, and people who work in it. A test reads as a scene:
//   const local = await abrirRestaurante();
//   const ana = local.persona('Ana');
//   const pedido = await ana.crearPedido({ ... });

import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { io as conectar, type Socket } from 'socket.io-client';
import type { Base } from '../../server/db/sqlite.ts';
import { type ServidorEnMarcha, startServer } from '../../server/index.ts';
import type { OpcionesServidor } from '../../server/montaje/servidor.ts';
import type { Cifrado } from '../../server/services/config/configService.ts';
import { segundoPlanoHecho } from '../../server/utils/segundoPlano.ts';
import { enlaceDePrueba } from '../terceros/tunelFingido.ts';
import { conCaja } from './caja.ts';
import { conCobros } from './cobros.ts';
import { conPedidos } from './pedidos.ts';

// biome-ignore lint/suspicious/noExplicitAny: a test reads whatever the server answers
type Cuerpo = any;

export interface Respuesta {
  status: number;
  cuerpo: Cuerpo;
  cabeceras: Headers;
}

export type Cabeceras = Record<string, string>;

/** As `pedir`, but fails the test unless the answer is a success, and gives its body. */
export type Lograr = (
  metodo: string,
  ruta: string,
  cuerpo?: unknown,
  cabeceras?: Cabeceras,
) => Promise<Cuerpo>;

type Verbos = ReturnType<typeof conPedidos> & ReturnType<typeof conCobros> & ReturnType<typeof conCaja>;

/** Someone who calls the server; every request carries the person's headers. */
export interface Persona extends Verbos {
  nombre: string;
  cabeceras: Cabeceras;
  pedir(metodo: string, ruta: string, cuerpo?: unknown, cabeceras?: Cabeceras): Promise<Respuesta>;
  get(ruta: string, cabeceras?: Cabeceras): Promise<Respuesta>;
  post(ruta: string, cuerpo?: unknown, cabeceras?: Cabeceras): Promise<Respuesta>;
  put(ruta: string, cuerpo?: unknown, cabeceras?: Cabeceras): Promise<Respuesta>;
  patch(ruta: string, cuerpo?: unknown, cabeceras?: Cabeceras): Promise<Respuesta>;
  delete(ruta: string, cuerpo?: unknown, cabeceras?: Cabeceras): Promise<Respuesta>;
  lograr: Lograr;
}

export interface Pantalla {
  socket: Socket;
  eventos: { nombre: string; datos: Cuerpo }[];
  /** The data of the next event of that name, or of one that already came. */
  espera(nombre: string): Promise<Cuerpo>;
}

export interface Restaurante {
  db: Base;
  servidor: ServidorEnMarcha;
  url: string;
  carpeta: string;
  persona(nombre: string, cabeceras?: Cabeceras): Persona;
  /** A screen that listens to the real-time channel. */
  pantalla(auth?: Record<string, string>, cabeceras?: Cabeceras): Promise<Pantalla>;
  /**
   * Makes a save, takes its answer away as a power cut right after the commit would, and sends it again.
   * Gives both bodies; the status must be the same.
   */
  pedirDosVeces(
    quien: Persona,
    metodo: string,
    ruta: string,
    cuerpo?: unknown,
  ): Promise<{ primera: Cuerpo; repetida: Cuerpo }>;
  /** Resolves when the work after the answers (printing, notices) is done. */
  todoHecho(): Promise<void>;
  /** The program ends, and starts again on the same base. */
  reabrir(): Promise<Restaurante>;
  cerrar(): Promise<void>;
}

/** Stands in for the per-user encryption of the desktop shell. */
export const cifradoDePrueba: Cifrado = {
  disponible: () => true,
  cifrar: (texto) => Buffer.from(`cifrado:${[...texto].reverse().join('')}`),
  descifrar: (datos) => [...datos.toString().slice('cifrado:'.length)].reverse().join(''),
};

export async function abrirRestaurante(
  opciones: Partial<OpcionesServidor> = {},
  carpeta = mkdtempSync(join(tmpdir(), 'restaurante-')),
): Promise<Restaurante> {
  const servidor = startServer({
    port: 0,
    dbPath: join(carpeta, 'pos.db'),
    cifrado: cifradoDePrueba,
    sinClavesSsh: true,
    // No invoice ever leaves this machine: nothing listens on that port.
    salidaFiscal: { desvio: { hostname: '127.0.0.1', port: 1 } },
    documentos: join(carpeta, 'Documentos'),
    mdns: { publicar: async () => {}, enPie: () => true, detener: async () => {} },
    ...opciones,
    copias: {
      rutaPlantilla: join(carpeta, 'ticket-plantilla.txt'),
      directorioTemporal: carpeta,
      ...opciones.copias,
    },
    enlace: { ...enlaceDePrueba, ...opciones.enlace },
  });
  noEmitirAMedias(servidor);
  const http = servidor.io.httpServer;
  if (!http.listening) await once(http, 'listening');
  const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}`;
  const pantallas: Socket[] = [];
  const apagar = async () => {
    for (const socket of pantallas) socket.disconnect();
    await segundoPlanoHecho();
    servidor.close();
  };

  return {
    db: servidor.db,
    servidor,
    url,
    carpeta,
    persona: (nombre, cabeceras = {}) => crearPersona(url, nombre, cabeceras),
    async pantalla(auth = {}, extraHeaders = {}) {
      const socket = conectar(url, { auth, extraHeaders, transports: ['websocket'], reconnection: false });
      pantallas.push(socket);
      const pantalla = crearPantalla(socket);
      await new Promise<void>((listo, fallar) => {
        socket.once('connect', listo);
        socket.once('connect_error', fallar);
      });
      return pantalla;
    },
    async pedirDosVeces(quien, metodo, ruta, cuerpo) {
      const clave = { 'Idempotency-Key': randomUUID() };
      const conLuz = cortarAntesDeResponder(servidor.db);
      const primera = await quien.pedir(metodo, ruta, cuerpo, clave).finally(conLuz);
      const repetida = await quien.pedir(metodo, ruta, cuerpo, clave);
      if (primera.status >= 300 || repetida.status !== primera.status) {
        const [antes, luego] = [primera, repetida].map((r) => `${r.status} ${JSON.stringify(r.cuerpo)}`);
        throw new Error(`${metodo} ${ruta} -> ${antes}, repetida -> ${luego}`);
      }
      return { primera: primera.cuerpo, repetida: repetida.cuerpo };
    },
    todoHecho: segundoPlanoHecho,
    async reabrir() {
      await apagar();
      return abrirRestaurante(opciones, carpeta);
    },
    async cerrar() {
      await apagar();
      rmSync(carpeta, { recursive: true, force: true });
    },
  };
}

/** A screen that heard of a change before its commit would read the former data, or news that never came true. */
function noEmitirAMedias({ db, io }: ServidorEnMarcha): void {
  const { adapter } = io.sockets;
  const { broadcast } = adapter;
  adapter.broadcast = function (paquete, opciones) {
    if (db.isTransaction) throw new Error(`«${paquete.data?.[0]}» se emite dentro de una transacción`);
    broadcast.call(this, paquete, opciones);
  };
}

/** Of a request's key only what was committed with its work is kept, until what this returns is called. */
function cortarAntesDeResponder(db: Base): () => void {
  const { sql } = db;
  db.sql = {
    get: (texto, ...valores) => sql.get(texto, ...valores),
    all: (texto, ...valores) => sql.all(texto, ...valores),
    run: (texto, ...valores) =>
      db.isTransaction || !texto[0]?.includes('INTO idempotencia')
        ? sql.run(texto, ...valores)
        : { changes: 0, lastInsertRowid: 0 },
  };
  return () => {
    db.sql = sql;
  };
}

export function crearPersona(url: string, nombre: string, cabeceras: Cabeceras): Persona {
  const pedir: Persona['pedir'] = async (metodo, ruta, cuerpo, extra = {}) => {
    const respuesta = await fetch(url + ruta, {
      method: metodo,
      headers: {
        ...(cuerpo === undefined ? {} : { 'Content-Type': 'application/json' }),
        ...persona.cabeceras,
        ...extra,
      },
      ...(cuerpo === undefined ? {} : { body: JSON.stringify(cuerpo) }),
    });
    const texto = await respuesta.text();
    const esJson = respuesta.headers.get('content-type')?.includes('json');
    return {
      status: respuesta.status,
      cuerpo: esJson && texto ? JSON.parse(texto) : texto,
      cabeceras: respuesta.headers,
    };
  };
  const lograr: Lograr = async (metodo, ruta, cuerpo, extra) => {
    const respuesta = await pedir(metodo, ruta, cuerpo, extra);
    if (respuesta.status >= 400) {
      throw new Error(
        `${nombre}: ${metodo} ${ruta} -> ${respuesta.status} ${JSON.stringify(respuesta.cuerpo)}`,
      );
    }
    return respuesta.cuerpo;
  };
  const persona: Persona = {
    nombre,
    cabeceras: { ...cabeceras },
    pedir,
    get: (ruta, extra) => pedir('GET', ruta, undefined, extra),
    post: (ruta, cuerpo, extra) => pedir('POST', ruta, cuerpo ?? {}, extra),
    put: (ruta, cuerpo, extra) => pedir('PUT', ruta, cuerpo ?? {}, extra),
    patch: (ruta, cuerpo, extra) => pedir('PATCH', ruta, cuerpo ?? {}, extra),
    delete: (ruta, cuerpo, extra) => pedir('DELETE', ruta, cuerpo, extra),
    lograr,
    ...conPedidos(lograr),
    ...conCobros(lograr),
    ...conCaja(lograr),
  };
  return persona;
}

function crearPantalla(socket: Socket): Pantalla {
  const eventos: Pantalla['eventos'] = [];
  const esperas: { nombre: string; listo: (datos: Cuerpo) => void }[] = [];
  socket.onAny((nombre: string, datos: Cuerpo) => {
    eventos.push({ nombre, datos });
    for (const espera of esperas.filter((e) => e.nombre === nombre)) {
      esperas.splice(esperas.indexOf(espera), 1);
      espera.listo(datos);
    }
  });
  return {
    socket,
    eventos,
    espera(nombre) {
      const visto = eventos.find((evento) => evento.nombre === nombre);
      if (visto) return Promise.resolve(visto.datos);
      return new Promise((listo) => esperas.push({ nombre, listo }));
    },
  };
}
