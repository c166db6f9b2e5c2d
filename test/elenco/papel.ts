// Reads what a ticket printer would put on paper, and stands in for the printers of the restaurant:
//   const imprenta = abrirImprenta();
//   ... something prints ...
//   expect(imprenta.salidas('Tickets')[0]?.texto).toContain('TOTAL');
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import iconv from 'iconv-lite';
import { nombreDeArchivo } from '../../server/services/impresion/impresorasEnCarpeta.ts';

/** A printed row; the flags hold when any of its letters had that style. */
interface Renglon {
  texto: string;
  centrado: boolean;
  negrita: boolean;
  grande: boolean;
  /** In normal letters, 48 being a full row. */
  ancho: number;
}

interface Papel {
  /** The rows as the eye sees them, without blanks at their ends. */
  texto: string;
  renglones: Renglon[];
  /** What its QR codes hold. */
  qr: string[];
  cortes: number;
  /** Pulses that open the cash drawer. */
  cajon: number;
}

const ANCHO = 48;
/** A row holds 64 letters of the small font B. */
const LETRA_B = 0.75;

/** Fails on any byte that is no text and no command that our tickets use. */
export function leerPapel(bytes: Buffer): Papel {
  const papel = { renglones: [] as Renglon[], qr: [] as string[], cortes: 0, cajon: 0 };
  let estilo = { centrado: false, negrita: false, grande: false, fuenteB: false };
  let tabla = 'cp437';
  let datosQr = '';
  let fila: Renglon | null = null;

  const abrir = (): Renglon => {
    fila ??= { texto: '', centrado: estilo.centrado, negrita: false, grande: false, ancho: 0 };
    return fila;
  };
  const cerrar = () => {
    papel.renglones.push(abrir());
    fila = null;
  };
  const letra = (byte: number) => {
    const ancho = (estilo.fuenteB ? LETRA_B : 1) * (estilo.grande ? 2 : 1);
    if (abrir().ancho + ancho > ANCHO) cerrar();
    const actual = abrir();
    actual.ancho += ancho;
    actual.texto += iconv.decode(Buffer.from([byte]), tabla);
    actual.negrita ||= estilo.negrita;
    actual.grande ||= estilo.grande;
  };

  for (let i = 0; i < bytes.length; ) {
    const byte = bytes.readUInt8(i);
    if (byte !== 0x1b && byte !== 0x1d) {
      if (byte === 0x0a) cerrar();
      else if (byte >= 0x20) letra(byte);
      else throw new Error(`Byte ${byte} en la posición ${i}: no es texto`);
      i++;
      continue;
    }
    const orden = (byte === 0x1b ? 'ESC ' : 'GS ') + String.fromCharCode(bytes.readUInt8(i + 1));
    if (orden === 'ESC @') {
      estilo = { centrado: false, negrita: false, grande: false, fuenteB: false };
      i += 2;
      continue;
    }
    const valor = bytes.readUInt8(i + 2);
    i += 3;
    if (orden === 'ESC t') tabla = { 2: 'cp850', 19: 'cp858' }[valor] ?? `tabla ${valor}`;
    else if (orden === 'ESC a') estilo.centrado = valor === 1;
    else if (orden === 'ESC E') estilo.negrita = valor === 1;
    else if (orden === 'ESC M') estilo.fuenteB = valor === 1;
    else if (orden === 'GS !') estilo.grande = valor === 0x11;
    else if (orden === 'ESC d') for (let n = 0; n < valor; n++) cerrar();
    else if (orden === 'GS V') papel.cortes++;
    else if (orden === 'GS (') {
      const largo = bytes.readUInt16LE(i);
      const funcion = bytes.readUInt8(i + 3);
      if (funcion === 0x50) datosQr = bytes.toString('utf8', i + 5, i + 2 + largo);
      if (funcion === 0x51) papel.qr.push(datosQr);
      i += 2 + largo;
    } else if (orden === 'ESC p') {
      papel.cajon++;
      i += 2;
    } else if (orden !== 'ESC J') throw new Error(`Orden desconocida: ${orden} ${valor}`);
  }
  return { ...papel, texto: papel.renglones.map(aLaVista).join('\n').trimEnd() };
}

const aLaVista = ({ texto, centrado, ancho }: Renglon): string =>
  (' '.repeat(centrado ? (ANCHO - ancho) / 2 : 0) + texto).trimEnd();

export interface Imprenta {
  carpeta: string;
  /** Every job so far in the order of printing, or those of one printer. */
  salidas(impresora?: string): (Papel & { bytes: Buffer })[];
  /** Names the printers that exist: a record with `conectada: false` is off. Until then any name prints. */
  impresoras(lista: (string | { nombre: string; conectada?: boolean; estado?: string })[]): void;
  cerrar(): void;
}

export function abrirImprenta(): Imprenta {
  const carpeta = mkdtempSync(join(tmpdir(), 'imprenta-'));
  const anterior = process.env.TAVOL_IMPRESORAS_CARPETA;
  process.env.TAVOL_IMPRESORAS_CARPETA = carpeta;
  return {
    carpeta,
    salidas: (impresora) =>
      readdirSync(carpeta)
        .filter((archivo) => archivo.endsWith(impresora ? `-${nombreDeArchivo(impresora)}.bin` : '.bin'))
        .sort()
        .map((archivo) => {
          const bytes = readFileSync(join(carpeta, archivo));
          return { bytes, ...leerPapel(bytes) };
        }),
    impresoras: (lista) => writeFileSync(join(carpeta, 'impresoras.json'), JSON.stringify(lista)),
    cerrar() {
      if (anterior === undefined) delete process.env.TAVOL_IMPRESORAS_CARPETA;
      else process.env.TAVOL_IMPRESORAS_CARPETA = anterior;
      rmSync(carpeta, { recursive: true, force: true });
    },
  };
}
