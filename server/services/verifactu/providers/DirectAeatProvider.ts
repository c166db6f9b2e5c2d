// Invoices straight with the tax agency: each invoice is a signed record of the installation's one chain.
// Nothing here waits, and only the sending is left for later.
import type { PedidoCompleto } from '../../../../comun/tipos/pedido.ts';
import type { RegistroVerifactu } from '../../../../comun/tipos/verifactu.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { construirSobreRegFactuSistemaFacturacion, type RegistroAlta } from '../AeatXmlBuilder.ts';
import { certificadoDelLocal } from '../certificado.ts';
import {
  descripcionOperacion,
  emisorYSistema,
  fechasDe,
  importesDe,
  lineasDeRegistro,
  MAX_NOMBRE,
  siguienteNumero,
} from '../contenidoRegistro.ts';
import type { Destinatario, FacturaEntregada, Proveedor } from '../contrato.ts';
import { calcularHuellaAlta } from '../HashEngine.ts';
import { guardarIvaFacturado } from '../lineas.ts';
import { registroDePedido, ultimoRegistro } from '../registros.ts';
import { construirUrl } from '../VeriFactuQrService.ts';
import { firmarXml } from '../XadesSigner.ts';
import { textoXml } from '../xml.ts';

export const DirectAeatProvider: Proveedor = {
  // The power may have gone between the record and the row that says that the order has it.
  submitInvoice: async (db, pedido) =>
    entregada(registroDePedido(db, pedido.id) ?? emitirRegistro(db, pedido)),
  submitInvoiceCompleta: async (db, pedido, destinatario) =>
    entregada(emitirRegistro(db, pedido, destinatario, 'oficina')),
};

const entregada = (registro: RegistroVerifactu): FacturaEntregada => ({
  referencia: registro.num_serie_factura,
  urlPdf: null,
  registro,
});

/** It is one transaction, so no two records can take the same number or the same place in the chain. */
export function emitirRegistro(
  db: Base,
  cobrado: PedidoCompleto,
  cliente?: Destinatario,
  origen: RegistroVerifactu['origen'] = 'local',
): RegistroVerifactu {
  return transaccion(db, () => {
    const pedido = { ...cobrado, items: lineasDeRegistro(db, cobrado) };
    const emisor = emisorYSistema(db);
    const idDe = (otro: RegistroVerifactu) => ({
      nifEmisor: emisor.nifEmisor,
      numSerieFactura: otro.num_serie_factura,
      fechaExpedicion: otro.fecha_expedicion,
    });
    const previo = ultimoRegistro(db);
    const delPedido = cliente && registroDePedido(db, pedido.id);
    const ticket = delPedido?.tipo_factura === 'F2' ? delPedido : undefined;
    const datos = {
      ...emisor,
      ...siguienteNumero(db),
      ...fechasDe(new Date()),
      ...importesDe(db, pedido),
      tipoFactura: ticket ? 'F3' : cliente ? 'F1' : 'F2',
      descripcionOperacion: descripcionOperacion(pedido),
      sustituida: ticket && idDe(ticket),
      destinatario: cliente && { nombreRazon: textoXml(cliente.razonSocial, MAX_NOMBRE), nif: cliente.nif },
      anterior: previo && { ...idDe(previo), huella: previo.huella_actual },
    } as const;
    const huella = calcularHuellaAlta(datos, previo?.huella_actual);

    guardarIvaFacturado(db, pedido.items);
    return db.sql.get<RegistroVerifactu>`INSERT INTO verifactu_registros (pedido_id, serie, numero,
        num_serie_factura, fecha_expedicion, tipo_factura, cuota_total, importe_total, huella_anterior,
        huella_actual, fecha_hora_huso_gen_registro, xml_firmado, qr_url, origen, destinatario_nif,
        destinatario_nombre, destinatario_direccion, factura_sustituida)
      VALUES (${pedido.id}, ${datos.serie}, ${datos.numero}, ${datos.numSerieFactura}, ${datos.fechaExpedicion},
        ${datos.tipoFactura}, ${datos.cuota}, ${pedido.total}, ${previo?.huella_actual ?? null}, ${huella},
        ${datos.fechaHoraHusoGenRegistro}, ${documentoFirmado(db, { ...datos, huella })}, ${construirUrl(datos)},
        ${origen}, ${cliente?.nif ?? null}, ${datos.destinatario?.nombreRazon ?? null},
        ${cliente?.direccion ?? null}, ${ticket?.num_serie_factura ?? null})
      RETURNING *` as RegistroVerifactu;
  });
}

/** The signature goes in by position and without a blank around it: the rest is the very text that was signed. */
function documentoFirmado(db: Base, registro: RegistroAlta): string {
  const xml = construirSobreRegFactuSistemaFacturacion(registro);
  const sitio = xml.indexOf('</sf:RegistroAlta>');
  return xml.slice(0, sitio) + firmarXml(xml, certificadoDelLocal(db)) + xml.slice(sitio);
}
