// An https server on this machine, with a certificate that nobody trusts until told to.
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import type { RequestListener } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import forge from 'node-forge';

const DIA_MS = 86_400_000;

export async function abrirServidorSeguro(atender: RequestListener) {
  // A new pair for each server, so trusting one server's certificate says nothing about another's.
  const { privateKey: key, publicKey } = generateKeyPairSync('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs1', format: 'pem' },
  });
  const propio = forge.pki.createCertificate();
  // Used as both subject and issuer, which makes the certificate its own authority: a client that
  // adds it to its trusted list accepts the server.
  const nombre = [{ name: 'commonName', value: `pruebas ${crypto.randomUUID()}` }];
  propio.publicKey = forge.pki.publicKeyFromPem(publicKey);
  propio.serialNumber = '01';
  propio.validity = { notBefore: new Date(Date.now() - DIA_MS), notAfter: new Date(Date.now() + DIA_MS) };
  propio.setSubject(nombre);
  propio.setIssuer(nombre);
  // The address is called by number, and clients look for it among the alternative names of type
  // IP, not in the common name.
  propio.setExtensions([{ name: 'subjectAltName', altNames: [{ type: 7, ip: '127.0.0.1' }] }]);
  // Signed last, since the signature covers all the fields set above.
  propio.sign(forge.pki.privateKeyFromPem(key), forge.md.sha256.create());
  const certificado = forge.pki.certificateToPem(propio);

  const servidor = createServer({ key, cert: certificado }, atender).listen(0, '127.0.0.1');
  await once(servidor, 'listening');
  return {
    url: `https://127.0.0.1:${(servidor.address() as AddressInfo).port}`,
    certificado,
    /** The line drops for whoever is being served. */
    cortar: () => servidor.closeAllConnections(),
    // New connections are refused first, then the open ones are dropped, so nothing keeps the
    // server alive.
    cerrar(): void {
      servidor.close();
      servidor.closeAllConnections();
    },
  };
}
