// Few restaurants need these packages, so they load at first use. They load without waiting, because a record
// is numbered, signed and stored in one transaction.
import type { KeyObject } from 'node:crypto';
import { createRequire } from 'node:module';

const cargar = createRequire(import.meta.url);

// The two XML packages' own types would bring the browser's into the whole server.
interface LectorXml {
  parseFromString(
    texto: string,
    tipo: string,
  ): {
    getElementsByTagNameNS(espacio: string, nombre: string): ArrayLike<{ textContent: string | null }>;
  };
}

interface FirmaXml {
  addReference(referencia: {
    xpath: string;
    transforms: string[];
    digestAlgorithm: string;
    isEmptyUri?: true;
    type?: string;
  }): void;
  computeSignature(xml: string, opciones: { prefix: string; attrs: Record<string, string> }): void;
  getSignatureXml(): string;
}

interface OpcionesDeFirma {
  privateKey: KeyObject;
  signatureAlgorithm: string;
  canonicalizationAlgorithm: string;
  getKeyInfoContent(): string;
  objects: { content: string }[];
}

export const xmldom = (): { DOMParser: new (opciones: { errorHandler(): void }) => LectorXml } =>
  cargar('@xmldom/xmldom');

export const xmlCrypto = (): { SignedXml: new (opciones: OpcionesDeFirma) => FirmaXml } =>
  cargar('xml-crypto');

type Forge = typeof import('node-forge');
type ConPbes2 = { pbe: { getCipherForPBES2(oid: string, parametros: unknown, password: string): unknown } };

let enmendado: Forge | undefined;

export function forge(): Forge {
  if (enmendado) return enmendado;
  const paquete: Forge = cargar('node-forge');
  // A file encrypted with AES takes its password as UTF-8, and the package would hand it over as Latin-1.
  const { pbe } = paquete.pki as unknown as ConPbes2;
  const original = pbe.getCipherForPBES2;
  pbe.getCipherForPBES2 = (oid, parametros, password) =>
    original(oid, parametros, paquete.util.encodeUtf8(password));
  enmendado = paquete;
  return paquete;
}
