// The tax agency and the invoicing provider, played over real TLS under their real host names, for the scene
// of escena.ts:
//   abrirConHacienda();
//   test('…', async () => {
//     facturarDirecto();
//     hacienda.contestar(veredicto('Incorrecto'));
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingHttpHeaders, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import type { TLSSocket } from 'node:tls';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import type { RegistroVerifactu } from '../../comun/tipos/verifactu.ts';
import type { OpcionesServidor } from '../../server/montaje/servidor.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import type { CosturasDeSalida } from '../../server/services/verifactu/salida.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { crearRelojDePrueba, type RelojDePrueba } from '../elenco/reloj.ts';

interface Llamada {
  url: string;
  cabeceras: IncomingHttpHeaders;
  cuerpo: string;
  /** The name on the client certificate, when the authority vouches for it. */
  titular: unknown;
}

/** A text is answered with 200. */
export type Contestacion = string | [status: number, cuerpo: string] | ((res: ServerResponse) => void);

/**
 * It locks `local.p12` and is also what `facturarDirecto` puts in the settings, so both must come
 * from here.
 */
export const PASSWORD = 'contraseña';
/**
 * The common name in `local.pem`, and so what `titular` shows when a call presents that
 * certificate. It goes into an openssl `-subj`, where a slash would begin another field.
 */
export const TITULAR = 'Peña, Pepa - 89890001K';
/**
 * These become the alternative names of `ca.pem`, which the played server presents. A client that
 * checks the host name refuses the connection when the name it calls is not covered here.
 */
const HOSTS = [
  'prewww1.aeat.es',
  'www1.agenciatributaria.gob.es',
  '*.quadernoapp.com',
  '*.sandbox-quadernoapp.com',
];

/** The folder of the certificates: `ca.pem` vouches for `local.pem`, which is in `local.p12` with `local.key`. */
export let llavero: string;
/**
 * Filled before each test with the same object that the server's options carry, so `reloj` here is
 * the clock the server was given.
 */
export let salida: CosturasDeSalida & { reloj: RelojDePrueba };
export let hacienda: {
  llamadas: Llamada[];
  /** These answer the next calls, one each. After them everything is accepted. */
  contestar(...contestaciones: Contestacion[]): void;
};

/**
 * `orden` is cut at each space, so an argument that contains spaces has to go in `mas`. File names
 * are relative to `llavero`, and a failing openssl throws.
 */
export const openssl = (orden: string, ...mas: string[]): void =>
  void execFileSync('openssl', [...orden.split(' '), ...mas], { cwd: llavero, stdio: 'pipe' });

/**
 * To be called while the test file is being collected, since it only registers hooks. The
 * certificates are made once for the file; the https server, the list of calls and the prepared
 * answers are new for each test.
 */
export function abrirConHacienda(opciones: Partial<OpcionesServidor> = {}): void {
  const costuras = { reloj: crearRelojDePrueba() };
  let cerrar: () => void;
  beforeAll(crearLlavero);
  afterAll(() => rmSync(llavero, { recursive: true }));
  beforeEach(async () => {
    const leer = (archivo: string) => readFileSync(join(llavero, archivo), 'utf8');
    const ca = leer('ca.pem');
    const llamadas: Llamada[] = [];
    const previstas: Contestacion[] = [];
    // `ca.pem` plays two parts: the server's own certificate and the authority for client
    // certificates. One is requested but not demanded, so a call without it still gets its answer
    // and is kept with `titular` undefined.
    const tls = { key: leer('ca.key'), cert: ca, ca, requestCert: true, rejectUnauthorized: false };
    const servidor = createServer(tls, async (req, res) => {
      const socket = req.socket as TLSSocket;
      const titular = socket.authorized ? socket.getPeerCertificate().subject.CN : undefined;
      const url = `https://${req.headers.host}${req.url}`;
      // `push` gives the new length, so `n` counts calls of every kind from 1: an invoice that
      // arrives as the third call is numbered Q3. The call is kept once its body has been read
      // whole.
      const n = llamadas.push({ url, cabeceras: req.headers, cuerpo: await text(req), titular });
      const buena = req.url === '/api/invoices' ? JSON.stringify({ number: `Q${n}` }) : veredicto('Correcto');
      // With `??`, a prepared empty text still counts as an answer: status 200 and no body.
      const dada = previstas.shift() ?? buena;
      // A function takes over the response entirely, as `colgar` does to break the line.
      if (typeof dada === 'function') return dada(res);
      const [status, cuerpo] = typeof dada === 'string' ? [200, dada] : dada;
      res.writeHead(status).end(cuerpo);
    });
    await once(servidor.listen(0, '127.0.0.1'), 'listening');
    const { port } = servidor.address() as AddressInfo;
    // The port is known only now. `Object.assign` writes into `costuras` itself, so the options
    // handed over when the hooks were registered see this test's `desvio`.
    salida = Object.assign(costuras, { desvio: { hostname: '127.0.0.1', port, ca } });
    hacienda = { llamadas, contestar: (...dadas) => void previstas.push(...dadas) };
    // `close` alone would leave kept-alive connections open; the second call drops them.
    cerrar = () => servidor.close().closeAllConnections();
  });
  // This runs at registration, before any server exists, so it passes the object and not its
  // contents. Replacing `costuras` by a copy would leave the restaurant without `desvio`.
  abrirEnCadaPrueba(Object.assign(opciones, { salidaFiscal: costuras }));
  afterEach(() => cerrar());
}

function crearLlavero(): void {
  // First of all, because `openssl` runs inside this folder.
  llavero = mkdtempSync(join(tmpdir(), 'llavero-'));
  const nuevo = 'req -x509 -newkey rsa:2048 -nodes -utf8 -days 2';
  // `join` without an argument puts commas between them, as openssl wants: `DNS:a,DNS:b`.
  const nombres = HOSTS.map((host) => `DNS:${host}`).join();
  openssl(
    `${nuevo} -keyout ca.key -out ca.pem -addext subjectAltName=${nombres} -subj`,
    '/O=Fábrica & Co/CN=CA',
  );
  // `-CA` and `-CAkey` have the authority sign this one; without them it would sign itself and
  // `socket.authorized` would be false. The holder's name contains spaces, hence the separate
  // argument.
  openssl(`${nuevo} -keyout local.key -out local.pem -CA ca.pem -CAkey ca.key -subj`, `/C=ES/CN=${TITULAR}`);
  openssl(
    `pkcs12 -export -in local.pem -inkey local.key -certfile ca.pem -out local.p12 -passout pass:${PASSWORD}`,
  );
}

/**
 * Writes to the database of the restaurant that is open at that moment, so it belongs inside a
 * test.
 */
export function ajustar(ajustes: Record<string, string>): void {
  for (const [clave, valor] of Object.entries(ajustes)) setConfig(local.db, clave, valor);
}

/**
 * `mas` comes last and wins, so a test can replace a single setting or add others. The path is
 * built at the call, when `llavero` already has its value.
 */
export const facturarDirecto = (mas: Record<string, string> = {}): void =>
  ajustar({
    verifactu_proveedor: 'aeat_direct',
    verifactu_nif_emisor: '89890001K',
    verifactu_sistema_nif: 'B12345674',
    verifactu_certificado_ruta: join(llavero, 'local.p12'),
    verifactu_certificado_password: PASSWORD,
    ...mas,
  });

export const facturarConQuaderno = (mas: Record<string, string> = {}): void =>
  ajustar({ quaderno_cuenta: 'pepa', quaderno_api_key: 'llave', ...mas });

/** A hamburger of 8,50 €, paid in cash, once its invoicing has had its say. Gives the order's id. */
export async function vender(): Promise<number> {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.hamburguesa.id }] });
  await ana.cobrar(id);
  await local.todoHecho();
  return id;
}

export const registros = (): RegistroVerifactu[] =>
  local.db.sql.all<RegistroVerifactu>`SELECT * FROM verifactu_registros ORDER BY id`;

/** The connection breaks after the request has arrived. */
export const colgar: Contestacion = (res) => void res.destroy();

/** The agency's answer about one record. */
export const veredicto = (estado: string, detalle: Record<string, string> = {}): string =>
  `<env:Envelope xmlns:env="http://schemas.xmlsoap.org/soap/envelope/"><env:Body><r:Respuesta xmlns:r="urn:r">
    ${estado === 'Incorrecto' ? '' : '<r:CSV>A-CSV1</r:CSV>'}
    <r:EstadoEnvio>${estado === 'AceptadoConErrores' ? 'ParcialmenteCorrecto' : estado}</r:EstadoEnvio>
    <r:RespuestaLinea><r:EstadoRegistro>${estado}</r:EstadoRegistro>
    ${Object.entries(detalle)
      .map(([campo, valor]) => `<r:${campo}>${valor}</r:${campo}>`)
      .join('')}
  </r:RespuestaLinea></r:Respuesta></env:Body></env:Envelope>`;

/** The agency's published schemas are not part of the project. */
const ESQUEMAS = join(import.meta.dirname, '../../../shared/verifactu');
/**
 * Looked up once, on import. Without that folder `validarEsquema` has no schema to load and throws
 * for any document.
 */
export const HAY_ESQUEMAS = existsSync(ESQUEMAS);

/** Throws what xmllint has against the document. */
export function validarEsquema(xml: string): void {
  // `--nonet` keeps xmllint from fetching imported schemas from the network; `--path` has it look
  // for them in the folder. The final dash reads the document from standard input.
  const argumentos = [
    '--noout',
    '--nonet',
    '--path',
    ESQUEMAS,
    '--schema',
    join(ESQUEMAS, 'SuministroLR.xsd'),
    '-',
  ];
  execFileSync('xmllint', argumentos, { input: xml, stdio: 'pipe' });
}

/** Throws unless xmlsec1 finds both references and the signature good, with the certificate that it carries. */
export function verificarFirma(xml: string): void {
  // It goes into `llavero` because xmlsec1 runs there and finds `ca.pem` and this file by their
  // bare names.
  writeFileSync(join(llavero, 'firmado.xml'), xml);
  // `--id-attr` declares that `Id` on `SignedProperties` is an identifier. Without it the
  // reference that points to that element could not be resolved.
  const orden = '--verify --trusted-pem ca.pem --id-attr:Id SignedProperties firmado.xml';
  execFileSync('xmlsec1', orden.split(' '), { cwd: llavero, stdio: 'pipe' });
}
