// The restaurant's PKCS#12 file, which signs the records and opens the connection to the tax agency.
import { createPrivateKey, type KeyObject, X509Certificate } from 'node:crypto';
import { readFileSync, type Stats, statSync } from 'node:fs';
import type { pkcs12 } from 'node-forge';
import type { ComprobacionDeCertificado } from '../../../comun/tipos/verifactu.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { getConfig } from '../config/configService.ts';
import { forge } from './paquetes.ts';

/**
 * The key always belongs to `propio`, since extraer picks that certificate by testing the key
 * against it. `cadena` is empty when the file holds no other certificate.
 */
export interface Certificado {
  clave: KeyObject;
  propio: X509Certificate;
  /** The other certificates of the file: those of who issued it. */
  cadena: X509Certificate[];
}

export const certificadoDelLocal = (db: Base): Certificado =>
  leerCertificado(
    getConfig(db, 'verifactu_certificado_ruta') ?? '',
    getConfig(db, 'verifactu_certificado_password') ?? '',
  );

export function describirCertificado({ propio }: Certificado): ComprobacionDeCertificado {
  // A repeated name field comes as an array, so `flat(2)` levels both a CN with several values and
  // the nested lists of `Object.values`, which stand in when there is no CN.
  const sujeto = propio.toLegacyObject().subject ?? {};
  return {
    ok: true,
    titular: [sujeto.CN ?? Object.values(sujeto)].flat(2).join(', '),
    validoDesde: propio.validFromDate.toISOString(),
    validoHasta: propio.validToDate.toISOString(),
    caducado: propio.validToDate.getTime() < Date.now(),
  };
}

/** Opening the file, or failing to, is slow by design, and a payment cannot pay for it each time. */
let abierto: { senas: string; certificado: Certificado | Error } | undefined;

function leerCertificado(ruta: string, password: string): Certificado {
  const archivo = buscar(ruta);
  if (!archivo?.isFile()) {
    throw fallo(`No se encuentra el certificado en "${ruta}" (revisa la ruta en Ajustes > Veri*Factu).`, 400);
  }
  // Path, size, modification time and password together tell whether the file must be opened
  // again: a renewed certificate under the same path, or a corrected password, takes effect
  // without a restart.
  const senas = JSON.stringify([ruta, archivo.size, archivo.mtimeMs, password]);
  if (abierto?.senas !== senas) {
    const contenido = oIlegible(() => readFileSync(ruta, 'binary'));
    // A failed opening is kept too, and the same error is thrown until one of the `senas` changes.
    // A failed read throws before this assignment, so it is tried again next time.
    abierto = { senas, certificado: abrir(contenido, password) };
  }
  if (abierto.certificado instanceof Error) throw abierto.certificado;
  return abierto.certificado;
}

/**
 * Gives the error back instead of throwing it, so that leerCertificado can store it like a good
 * result.
 */
function abrir(contenido: string, password: string): Certificado | Error {
  const { asn1, pkcs12 } = forge();
  try {
    return extraer(oIlegible(() => pkcs12.pkcs12FromAsn1(asn1.fromDer(contenido), password)));
  } catch (error) {
    return error as Error;
  }
}

function buscar(ruta: string): Stats | undefined {
  try {
    return statSync(ruta);
  } catch {
    return undefined;
  }
}

function oIlegible<T>(leer: () => T): T {
  try {
    return leer();
  } catch (cause) {
    const mensaje = 'No se pudo leer el certificado — revisa la contraseña en Ajustes > Veri*Factu.';
    throw Object.assign(fallo(mensaje, 400), { cause });
  }
}

function extraer(archivo: pkcs12.Pkcs12Pfx): Certificado {
  const { pki } = forge();
  // forge files the bags under the numeric identifier of their type, not its name, hence the
  // lookup in `oids`.
  const bolsas = (tipo: string) => {
    const bagType = pki.oids[tipo] as string;
    return archivo.getBags({ bagType })[bagType] ?? [];
  };
  const privada = [...bolsas('pkcs8ShroudedKeyBag'), ...bolsas('keyBag')][0]?.key;
  // A bag whose certificate forge could not interpret has no `cert` and is left out.
  const todos = bolsas('certBag').flatMap(({ cert }) =>
    cert ? [new X509Certificate(pki.certificateToPem(cert))] : [],
  );
  const clave = privada && createPrivateKey(pki.privateKeyToPem(privada));
  // Some exports put the authority's certificate before the owner's.
  const propio = clave && todos.find((uno) => uno.checkPrivateKey(clave));
  if (!clave || !propio) {
    throw fallo('El certificado no contiene el par clave privada + certificado esperado (.p12/.pfx).', 400);
  }
  // Compares by identity, which works because `propio` was taken from this same list.
  return { clave, propio, cadena: todos.filter((uno) => uno !== propio) };
}
