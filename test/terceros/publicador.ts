// The maker's server of updates, over https, and an installed program whose installers do nothing.
import { createHash } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import type { IncomingHttpHeaders, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { onTestFinished, vi } from 'vitest';
import { abrirServidorSeguro } from './servidorSeguro.ts';

type Atencion = (res: ServerResponse) => unknown;

/**
 * The text depends on the version, so each installer has its own digest. For 1.2.0 it is 17
 * characters a thousand times, 17,000 bytes; being plain ASCII, its length in characters is also
 * its size.
 */
export const contenidoDe = (version: string): string => `instalador ${version}\n`.repeat(1000);
export const rutaDe = (version: string): string => `/Tavol-instalador-${version}.exe`;

export type Publicador = Awaited<ReturnType<typeof abrirPublicador>>;

/** It is trusted until the test ends. */
export async function abrirPublicador(...versiones: string[]) {
  // Turned into JSON at each request, so a version published later in the test shows up in the
  // next reading.
  const lista: unknown[] = [];
  const rutas = new Map<string, Atencion>([['/versiones.json', (res) => res.end(JSON.stringify(lista))]]);
  const pedidas: { ruta: string; cabeceras: IncomingHttpHeaders }[] = [];
  const servidor = await abrirServidorSeguro(({ url: ruta = '', headers: cabeceras }, res) => {
    // Noted before it is answered, so paths that end in 404 are in the list too.
    pedidas.push({ ruta, cabeceras });
    (rutas.get(ruta) ?? (() => res.writeHead(404).end()))(res);
  });
  // Setting the authorities replaces the whole list for the process. The earlier ones are
  // therefore kept beside the new one, and put back when the test ends.
  const deAntes = getCACertificates();
  setDefaultCACertificates([...deAntes, servidor.certificado]);
  onTestFinished(() => {
    servidor.cerrar();
    setDefaultCACertificates(deAntes);
  });

  // `delArchivo` alters the entry of the file and `cambios` that of the version; an `assets` in
  // `cambios` replaces the file's entry altogether. The route serves the real content regardless,
  // so a changed `digest` or `size` no longer matches the download.
  function publicar(version: string, cambios: object = {}, delArchivo: object = {}): void {
    const contenido = contenidoDe(version);
    const name = rutaDe(version).slice(1);
    const digest = `sha256:${createHash('sha256').update(contenido).digest('hex')}`;
    const assets = [{ name, size: contenido.length, digest, url: name, ...delArchivo }];
    const body = `Novedades de la ${version}`;
    lista.push({ tag_name: `v${version}`, published_at: '2026-03-02T10:00:00Z', body, assets, ...cambios });
    rutas.set(rutaDe(version), (res) => res.end(contenido));
  }
  for (const version of versiones) publicar(version);

  return {
    url: servidor.url,
    rutas,
    pedidas,
    publicar,
    cortar: servidor.cortar,
    /** Sends half of that installer; gives what sends more of it, by default all the rest. */
    retener(version: string): (bytes?: number) => void {
      let queda = contenidoDe(version);
      let abierta: ServerResponse | undefined;
      // The default is worked out at each call, so it means whatever is left then. Call it once
      // the download has begun: before that there is no response to write to.
      function soltar(bytes = queda.length) {
        abierta?.write(queda.slice(0, bytes));
        queda = queda.slice(bytes);
        if (!queda) abierta?.end();
      }
      // Takes the place of the route that `publicar` set, so that version has to be published
      // first. Of 17,000 bytes, 8,500 go out at once and the response stays open until `soltar`
      // has sent the others.
      rutas.set(rutaDe(version), (res) => {
        abierta = res;
        soltar(queda.length / 2);
      });
      return soltar;
    },
  };
}

export function programaDePrueba() {
  const descargas = mkdtempSync(join(tmpdir(), 'descargas-'));
  onTestFinished(() => rmSync(descargas, { recursive: true, force: true, maxRetries: 3 }));
  /** The content of each installer that was started. */
  const lanzados: string[] = [];
  // The file is read at launch, so `lanzados` keeps what was started even if the download is
  // deleted afterwards.
  const lanzar = vi.fn(async (ruta: string) => void lanzados.push(readFileSync(ruta, 'utf8')));
  return { descargas, lanzados, lanzar, salir: vi.fn() };
}
