import type { IdFactura } from './AeatXmlBuilder.ts';

/** Records of the test environment point here too. */
const BASE_URL = 'https://www2.agenciatributaria.gob.es/wlpl/TIKE-CONT/ValidarQR';

/** Where a customer checks that an invoice was registered. Whoever shows it draws its QR code. */
export const construirUrl = (factura: IdFactura & { importeTotal: string }): string =>
  `${BASE_URL}?${new URLSearchParams({
    nif: factura.nifEmisor,
    numserie: factura.numSerieFactura,
    fecha: factura.fechaExpedicion,
    importe: factura.importeTotal,
  })}`;
