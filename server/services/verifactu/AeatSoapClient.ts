// Hands one signed record to the tax agency, over mutual TLS, and reads its verdict.
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from '../config/configService.ts';
import { certificadoDelLocal } from './certificado.ts';
import { xmldom } from './paquetes.ts';
import { enviar } from './salida.ts';
import { DECLARACION } from './xml.ts';

type Veredicto = { ok: true; csvRvs: string | null } | { ok: false; motivo: string };

const SERVICIO = '/wlpl/TIKE-CONT/ws/SistemaFacturacion/VerifactuSOAP';
const ENDPOINTS = {
  pruebas: `https://prewww1.aeat.es${SERVICIO}`,
  produccion: `https://www1.agenciatributaria.gob.es${SERVICIO}`,
};
const DUPLICADO = '3000';

/** A refusal is a verdict. It rejects when there is none, and the record has to be sent again. */
export async function enviarRegistro(db: Base, xmlFirmado: string): Promise<Veredicto> {
  const { clave, propio, cadena } = certificadoDelLocal(db);
  const entorno = getConfig(db, 'verifactu_entorno') === 'produccion' ? 'produccion' : 'pruebas';
  const { ok, status, texto } = await enviar(db, ENDPOINTS[entorno], {
    cabeceras: { 'Content-Type': 'text/xml; charset=utf-8' },
    cuerpo: construirSobreSoap(xmlFirmado),
    identidad: {
      cert: [propio, ...cadena].join('\n'),
      key: `${clave.export({ type: 'pkcs8', format: 'pem' })}`,
    },
  });
  const sinVeredicto = (detalle: string) =>
    new Error(`La AEAT respondió ${status}: ${detalle.slice(0, 500)}`);
  if (!ok) throw sinVeredicto(texto);

  const campo = leerCampos(texto);
  if (campo('Fault') !== undefined) throw sinVeredicto(campo('faultstring') || texto);
  const codigo = campo('CodigoErrorRegistro');
  const descripcion = campo('DescripcionErrorRegistro');
  const motivo = [codigo, descripcion].filter(Boolean).join(' ');
  if (descripcion?.startsWith('Error técnico')) throw sinVeredicto(motivo);
  // The agency has this record already: the answer to an earlier send was lost.
  const yaLoTenia =
    codigo === DUPLICADO &&
    ['Correcta', 'AceptadaConErrores'].includes(campo('EstadoRegistroDuplicado') ?? '');
  if ((campo('EstadoRegistro') ?? campo('EstadoEnvio')) === 'Incorrecto' && !yaLoTenia) {
    return { ok: false, motivo: `La AEAT ha rechazado el registro: ${motivo || 'no dice por qué'}` };
  }
  return { ok: true, csvRvs: campo('CSV') || campo('CodigoSeguroVerificacion') || null };
}

/** The document is not indented again: its white space is signed. */
const construirSobreSoap = (xmlFirmado: string): string =>
  `${DECLARACION}<soapenv:Envelope xmlns:soapenv="http://schemas.xmlsoap.org/soap/envelope/">
  <soapenv:Body>
    ${xmlFirmado.replace(/^<\?xml.*?\?>\s*/, '')}
  </soapenv:Body>
</soapenv:Envelope>
`;

/** Gives the text of the first element of a local name. An answer that is no XML has no elements. */
function leerCampos(texto: string): (nombre: string) => string | undefined {
  const lector = new (xmldom().DOMParser)({ errorHandler: () => {} });
  const documento = texto ? lector.parseFromString(texto, 'text/xml') : undefined;
  return (nombre) => documento?.getElementsByTagNameNS('*', nombre)[0]?.textContent?.trim();
}
