// The fingerprint of a registration record, as the tax agency defines it.
import { hash } from 'node:crypto';
import type { RegistroAlta } from './AeatXmlBuilder.ts';

type DatosDeHuella = Pick<
  RegistroAlta,
  | 'nifEmisor'
  | 'numSerieFactura'
  | 'fechaExpedicion'
  | 'tipoFactura'
  | 'cuotaTotal'
  | 'importeTotal'
  | 'fechaHoraHusoGenRegistro'
>;

/** Nothing is escaped, and the previous fingerprint keeps its name when there is none. */
export function calcularHuellaAlta(datos: DatosDeHuella, huellaAnterior = ''): string {
  const cadena = Object.entries({
    IDEmisorFactura: datos.nifEmisor,
    NumSerieFactura: datos.numSerieFactura,
    FechaExpedicionFactura: datos.fechaExpedicion,
    TipoFactura: datos.tipoFactura,
    CuotaTotal: datos.cuotaTotal,
    ImporteTotal: datos.importeTotal,
    Huella: huellaAnterior,
    FechaHoraHusoGenRegistro: datos.fechaHoraHusoGenRegistro,
  }).map(([campo, valor]) => `${campo}=${valor.trim()}`);
  return hash('sha256', cadena.join('&')).toUpperCase();
}
