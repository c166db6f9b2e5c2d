// The enveloped XAdES-BES signature of a document.
import { hash, type X509Certificate } from 'node:crypto';
import type { Certificado } from './certificado.ts';
import { xmlCrypto } from './paquetes.ts';
import { bloque, dato, textoXml } from './xml.ts';

/**
 * firmarXml makes one signature over two things: the whole document, and the properties from
 * propiedadesFirmadas, which tie it to a certificate and a time. The properties travel inside the
 * signature as an object, and both references must be added before computeSignature.
 */
const EXCLUSIVA = 'http://www.w3.org/2001/10/xml-exc-c14n#';
const SHA256 = 'http://www.w3.org/2001/04/xmlenc#sha256';
/**
 * Written as the signature's Id and as the properties' Target, which must agree.
 */
const ID_FIRMA = 'Firma';

/** Gives the signature element alone. Being canonicalised exclusively, it holds wherever in `xml` it is put. */
export function firmarXml(xml: string, { clave, propio }: Certificado): string {
  const firma = new (xmlCrypto().SignedXml)({
    privateKey: clave,
    signatureAlgorithm: 'http://www.w3.org/2001/04/xmldsig-more#rsa-sha256',
    canonicalizationAlgorithm: EXCLUSIVA,
    getKeyInfoContent: () =>
      bloque('ds:X509Data', [dato('ds:X509Certificate', propio.raw.toString('base64'))]),
    objects: [{ content: propiedadesFirmadas(propio) }],
  });
  // The empty URI means the whole document; the first transform leaves the signature itself out of
  // the digest.
  firma.addReference({
    xpath: '/*',
    isEmptyUri: true,
    transforms: ['http://www.w3.org/2000/09/xmldsig#enveloped-signature', EXCLUSIVA],
    digestAlgorithm: SHA256,
  });
  // The five steps are root, Signature, Object, QualifyingProperties and SignedProperties.
  firma.addReference({
    xpath: "/*/*/*/*/*[local-name()='SignedProperties']",
    type: 'http://uri.etsi.org/01903#SignedProperties',
    transforms: [EXCLUSIVA],
    digestAlgorithm: SHA256,
  });
  // The prefix must be `ds`: the hand-written ds: elements declare no namespace of their own.
  firma.computeSignature(xml, { prefix: 'ds', attrs: { Id: ID_FIRMA } });
  return firma.getSignatureXml();
}

function propiedadesFirmadas(certificado: X509Certificate): string {
  // Node lists the issuer from the country down, one part per line: "C=ES", "CN=X" becomes
  // "CN=X,C=ES". The hexadecimal serial becomes decimal: "0A" gives "10".
  const cual = bloque('xades:Cert', [
    bloque('xades:CertDigest', [
      `<ds:DigestMethod Algorithm="${SHA256}"/>`,
      dato('ds:DigestValue', hash('sha256', certificado.raw, 'base64')),
    ]),
    bloque('xades:IssuerSerial', [
      dato('ds:X509IssuerName', textoXml(certificado.issuer.split('\n').reverse().join(','))),
      dato(
        'ds:X509SerialNumber',
        certificado.serialNumber.replace(/\w+/, (hex) => `${BigInt(`0x${hex}`)}`),
      ),
    ]),
  ]);
  const deLaFirma = bloque('xades:SignedSignatureProperties', [
    dato('xades:SigningTime', new Date().toISOString()),
    bloque('xades:SigningCertificate', [cual]),
  ]);
  return bloque(
    'xades:QualifyingProperties',
    [bloque('xades:SignedProperties', [deLaFirma], 'Id="PropiedadesFirmadas"')],
    `xmlns:xades="http://uri.etsi.org/01903/v1.3.2#" Target="#${ID_FIRMA}"`,
  );
}
