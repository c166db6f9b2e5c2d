// From a sealed tree to its installer.
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import sharp from 'sharp';
import { nombreDeInstalador } from '../../server/services/actualizaciones/publicadas.ts';
import { sha256Archivo } from '../../server/utils/huella.ts';
import { ejecutar } from './ejecutar.ts';
import { ponerNombre } from './recursos.ts';

interface Encargo {
  version: string;
  arbol: string;
  /** The Windows runtime. */
  node: string;
  /** The folder that receives the installer. */
  destino: string;
  /** A third larger, in a quarter of the time. */
  rapido: boolean;
}

const MARCA = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 22 22" width="256" height="256">
  <rect width="22" height="22" rx="3" fill="#17489c"/><path d="M4.5 6.5h13M11 6.5v10" stroke="#fff" stroke-width="3"/>
</svg>`;

/** Gives the path of the installer. */
export async function construirInstalador({
  version,
  arbol,
  node,
  destino,
  rapido,
}: Encargo): Promise<string> {
  const taller = mkdtempSync(join(tmpdir(), 'tavol-instalador-'));
  const SALIDA = join(destino, nombreDeInstalador(version));
  try {
    const [PROGRAMA, ICONO] = [await construirPrograma(taller, node, version), await dibujarIcono(taller)];
    const datos = { VERSION: version, ARBOL: arbol, PROGRAMA, ICONO, SALIDA };
    await ejecutar('makensis', [
      ...['-V2', '-WX', '-INPUTCHARSET', 'UTF8', `-XSetCompressor ${rapido ? 'zlib' : '/SOLID lzma'}`],
      ...Object.entries(datos).map(([nombre, valor]) => `-D${nombre}=${valor}`),
      join(import.meta.dirname, 'instalador.nsi'),
    ]);
    return SALIDA;
  } finally {
    rmSync(taller, { recursive: true, force: true });
  }
}

/** The installer's entry in `versiones.json`, which stands beside it. */
export const entradaDe = async (version: string, instalador: string, notas = '') => ({
  tag_name: `v${version}`,
  published_at: new Date().toISOString(),
  body: notas,
  draft: false,
  prerelease: false,
  assets: [
    {
      name: basename(instalador),
      size: statSync(instalador).size,
      digest: `sha256:${await sha256Archivo(instalador)}`,
      url: basename(instalador),
    },
  ],
});

/** The runtime, knowing which version it starts. */
async function construirPrograma(taller: string, node: string, version: string): Promise<string> {
  const [main, executable, output, ajustes] = [
    join(taller, 'main.cjs'),
    join(taller, 'node.exe'),
    join(taller, 'Tavol.exe'),
    join(taller, 'sea.json'),
  ];
  const arranque = readFileSync(join(import.meta.dirname, 'arranque.cjs'), 'utf8');
  writeFileSync(main, `const VERSION = '${version}';\n${arranque}`);
  const motor = readFileSync(node);
  ponerNombre(motor, 'Tavol', version);
  writeFileSync(executable, motor);
  const sea = { main: basename(main), output, executable, disableExperimentalSEAWarning: true };
  writeFileSync(ajustes, JSON.stringify(sea));
  await ejecutar(process.execPath, ['--build-sea', ajustes], taller);

  // As a program with windows, it opens no console. What is left of the runtime's signature would be a false one.
  const [CABECERA, SUBSISTEMA, CON_VENTANAS, FIRMA, LARGO_FIRMA] = [0x3c, 0x5c, 2, 0xa8, 8];
  const programa = readFileSync(output);
  const cabecera = programa.readUInt32LE(CABECERA);
  programa.writeUInt16LE(CON_VENTANAS, cabecera + SUBSISTEMA);
  programa.fill(0, cabecera + FIRMA, cabecera + FIRMA + LARGO_FIRMA);
  writeFileSync(output, programa);
  return output;
}

/** An icon file of one picture, 256 points wide, as PNG. */
async function dibujarIcono(taller: string): Promise<string> {
  const png = await sharp(Buffer.from(MARCA)).png().toBuffer();
  const cabecera = Buffer.from([0, 0, 1, 0, 1, 0, 0, 0, 0, 0, 1, 0, 32, 0, 0, 0, 0, 0, 22, 0, 0, 0]);
  cabecera.writeUInt32LE(png.length, 14);
  const ruta = join(taller, 'Tavol.ico');
  writeFileSync(ruta, Buffer.concat([cabecera, png]));
  return ruta;
}
