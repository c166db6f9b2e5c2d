// Hands one signed record to the tax agency, over mutual TLS, and reads its verdict.
import type { RegistroVerifactu } from '../../../comun/tipos/verifactu.ts';
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from '../config/configService.ts';
import { certificadoDelLocal } from './certificado.ts';
import { xmldom } from './paquetes.ts';
import { enviar, SinRespuesta } from './salida.ts';
import { DECLARACION } from './xml.ts';

export type Veredicto = { ok: true; csvRvs: string | null } | { ok: false; motivo: string };

/**
 * The agency answers with a SOAP Fault when it is not working, and also when it will never take this record: it does
 * not say which.
 */
export class FalloSoap extends SinRespuesta {}

const SERVICIO = '/wlpl/TIKE-CONT/ws/SistemaFacturacion/VerifactuSOAP';
const ENDPOINTS = {
  pruebas: `https://prewww1.aeat.es${SERVICIO}`,
  produccion: `https://www1.agenciatributaria.gob.es${SERVICIO}`,
};
const DUPLICADO = '3000';

export const entornoDeLaAgencia = (db: Base): keyof typeof ENDPOINTS =>
  getConfig(db, 'verifactu_entorno') === 'produccion' ? 'produccion' : 'pruebas';

/**
 * A refusal is a verdict. It rejects when there is none, and the record has to be sent again: with `SinRespuesta`
 * when it may have reached the agency.
 */
export async function enviarRegistro(
  db: Base,
  { xml_firmado, num_serie_factura, pudo_llegar }: RegistroVerifactu,
): Promise<Veredicto> {
  const { clave, propio, cadena } = certificadoDelLocal(db);
  const { ok, status, texto } = await enviar(db, ENDPOINTS[entornoDeLaAgencia(db)], {
    cabeceras: { 'Content-Type': 'text/xml; charset=utf-8' },
    cuerpo: construirSobreSoap(xml_firmado),
    identidad: {
      cert: [propio, ...cadena].join('\n'),
      key: `${clave.export({ type: 'pkcs8', format: 'pem' })}`,
    },
  });
  const leer = leerCampos(texto);
  const campo = (nombre: string) => leer(nombre)?.trim();
  const sinVeredicto = (detalle: string) => `La AEAT respondió ${status}: ${detalle.slice(0, 500)}`;
  if (campo('Fault') !== undefined) throw new FalloSoap(sinVeredicto(campo('faultstring') || texto));
  if (!ok) throw new SinRespuesta(sinVeredicto(texto));

  const codigo = campo('CodigoErrorRegistro');
  const descripcion = campo('DescripcionErrorRegistro');
  const motivo = [codigo, descripcion].filter(Boolean).join(' ');
  if (descripcion?.startsWith('Error técnico')) throw new SinRespuesta(sinVeredicto(motivo));
  if ((campo('EstadoRegistro') ?? campo('EstadoEnvio')) === 'Incorrecto') {
    if (codigo !== DUPLICADO) {
      return { ok: false, motivo: `La AEAT ha rechazado el registro: ${motivo || 'no dice por qué'}` };
    }
    // It is this very record only when the answer to an earlier send was lost. Else the number was used before, by
    // sales that a restored copy does not know.
    const enVigor = ['Correcta', 'AceptadaConErrores'].includes(campo('EstadoRegistroDuplicado') ?? '');
    if (!pudo_llegar || !enVigor) return { ok: false, motivo: numeroOcupado(num_serie_factura) };
  }
  return { ok: true, csvRvs: leer('CSV') || leer('CodigoSeguroVerificacion') || null };
}

const numeroOcupado = (numero: string): string =>
  `La AEAT ya tiene una factura con el número ${numero}: comprueba allí si es esta venta y, si no lo es, cambia la serie de facturación (Ajustes > Veri*Factu)`;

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
  return (nombre) => documento?.getElementsByTagNameNS('*', nombre)[0]?.textContent ?? undefined;
}
