// One invoice on its way to paper, to a folder or to the customer. Nothing here changes it; all leaves a trail.
import { existsSync } from 'node:fs';
import { mkdir, open, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fechaES } from '../../../../comun/dias.ts';
import { eurosTexto } from '../../../../comun/dinero.ts';
import { etiquetaFormaPago, nombreSeguro } from '../../../../comun/textosFactura.ts';
import type { CanalDeEnvio, EnvioDeFactura } from '../../../../comun/tipos/envioFacturas.ts';
import type { FilaFactura } from '../../../../comun/tipos/factura.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { type Abridor, abrirPdf } from '../../../utils/abridor.ts';
import type { ServidorIo } from '../../../utils/io.ts';
import { leerDato } from '../../config/datosLocal.ts';
import { esTerminal } from '../../equipos/equiposService.ts';
import { destinoDeTickets, enviarATerminal, imprimirEn } from '../../impresion/destinoImpresion.ts';
import { getPolitica } from '../../impresion/politicaImpresion.ts';
import { leerAjustes } from '../ajustes.ts';
import { registrar } from '../auditoria.ts';
import { errorDatos } from '../calculo.ts';
import { exigirFactura } from '../registroFacturas.ts';
import { anotar } from './destinosEnvio.ts';
import { generarPdfFacturas } from './facturaPdfPropia.ts';
import { cartaCon, enlaceDe, exigirCanal, exigirDestino, nombreDelLocal } from './mensajes.ts';
import type { Emisor, FacturaEnTicket } from './rotulos.ts';
import { construirTicketFactura } from './ticketFactura.ts';

/** A read of the reader thread: ask it for this one by name, and the tills never wait for the drawing. */
export const pdfDeFactura = (db: Base, id: number): Promise<Buffer> =>
  generarPdfFacturas([exigirFactura(db, id)], leerAjustes(db));

type Resultado<T> = ({ ok: true } & T) | { ok: false; error: string };

/** Hears how it went, in the words of the trail. */
type AlAcabar = (motivo: string) => void;

type Numerada = Pick<FilaFactura, 'numero_texto'>;

export type Documentos = ReturnType<typeof crearDocumentos>;

interface Dependencias {
  db: Base;
  io: ServidorIo;
  pdfDe(id: number): Promise<Buffer>;
  /** Throws when there is no such record. */
  papelDeRegistro(id: number): { factura: FacturaEnTicket; emisor: Emisor; pdf(): Promise<Buffer> };
  /** The user's documents folder. */
  documentos: string;
  abrir: Abridor;
}

export function crearDocumentos({ db, io, pdfDe, papelDeRegistro, documentos, abrir }: Dependencias) {
  const apuntar = (factura: FilaFactura, motivo: string) => registrar(db, 'imprimir', factura, { motivo });

  /** Opens it in the viewer of the PC that asks, to be printed from there. */
  async function abrirEnVisor(
    { numero_texto }: Numerada,
    equipo: string,
    pdf: () => Promise<Buffer>,
    alAcabar?: AlAcabar,
  ): Promise<Resultado<{ ruta: string }>> {
    let ruta = nombreDePdf({ numero_texto });
    try {
      const bytes = await pdf();
      if (esTerminal(equipo)) {
        const trabajo = { tipo: 'abrir', nombre: numero_texto, datos: bytes.toString('base64') } as const;
        await enviarATerminal(db, io, equipo, trabajo);
      } else ruta = await abrirPdf(abrir, numero_texto, bytes);
    } catch (error) {
      const { message } = error as Error;
      alAcabar?.(`A4 (no se abrió: ${message})`);
      return { ok: false, error: `No se pudo abrir el PDF: ${message}` };
    }
    alAcabar?.('A4');
    return { ok: true, ruta };
  }

  /** On the ticket printer of the device that asks, with no queue and no retry. */
  async function imprimirTicket(
    factura: FacturaEnTicket,
    emisor: Emisor,
    equipo: string,
    alAcabar?: AlAcabar,
  ): Promise<Resultado<{ impresora: string }>> {
    const { destino, nombre: impresora } = destinoDeTickets(db, io, equipo, {
      nombrePrincipal: impresoraDe(db, factura),
    });
    try {
      await imprimirEn(destino, impresora, construirTicketFactura(factura, emisor));
    } catch (error) {
      const { message } = error as Error;
      alAcabar?.(`ticket (no salió: ${message})`);
      return { ok: false, error: `No se pudo imprimir el ticket: ${message}` };
    }
    alAcabar?.('ticket');
    return { ok: true, impresora };
  }

  return {
    async verPdf(id: number, descargar: boolean): Promise<{ pdf: Buffer; nombre: string }> {
      const factura = exigirFactura(db, id);
      const pdf = await pdfDe(id);
      apuntar(factura, descargar ? 'descarga PDF' : 'ver PDF');
      return { pdf, nombre: nombreDePdf(factura) };
    },

    async imprimirTicketFactura(id: number, equipo: string) {
      const factura = exigirFactura(db, id);
      return imprimirTicket(factura, leerAjustes(db), equipo, (motivo) => apuntar(factura, motivo));
    },

    async abrirA4(id: number, equipo: string) {
      const factura = exigirFactura(db, id);
      return abrirEnVisor(
        factura,
        equipo,
        () => pdfDe(id),
        (motivo) => apuntar(factura, motivo),
      );
    },

    /** The papers of a record for the tax agency. The trail is of own invoices only. */
    async imprimirTicketDeRegistro(id: number, equipo: string) {
      const { factura, emisor } = papelDeRegistro(id);
      return imprimirTicket(factura, emisor, equipo);
    },

    async abrirA4DeRegistro(id: number, equipo: string) {
      const { factura, pdf } = papelDeRegistro(id);
      return abrirEnVisor(factura, equipo, pdf);
    },

    async guardarPdfFactura(id: number): Promise<{ ok: true; ruta: string }> {
      const factura = exigirFactura(db, id);
      const ruta = await escribirPdf(documentos, await pdfDe(id), factura);
      apuntar(factura, 'pdf');
      return { ok: true, ruta };
    },

    async enlacesEnvio(id: number, pedido: { canal?: unknown; destino?: unknown }): Promise<EnvioDeFactura> {
      const factura = exigirFactura(db, id);
      const canal = exigirCanal(pedido.canal);
      const destino = destinoDe(db, factura, canal, String(pedido.destino ?? '').trim());
      const pdf = await pdfDe(id);
      const ruta_pdf = await escribirPdf(documentos, pdf, factura);
      return transaccion(db, () => {
        registrar(db, 'enviar', factura, { motivo: canal, despues: { destino } });
        anotar(db, canal, destino);
        const mensaje = redactarMensaje(factura, canal, nombreDelLocal(db));
        const enlace = enlaceDe(canal, destino, mensaje.asunto ?? '', mensaje.texto);
        return {
          nombre: nombreDePdf(factura),
          pdf_base64: pdf.toString('base64'),
          canal,
          destino,
          ruta_pdf,
          ...mensaje,
          enlace,
        };
      });
    },
  };
}

const nombreDePdf = ({ numero_texto }: Numerada, copia = 1): string =>
  `${nombreSeguro(numero_texto)}${copia > 1 ? ` (${copia})` : ''}.pdf`;

function impresoraDe(db: Base, { pedido_id }: FacturaEnTicket): string {
  const pedido = db.sql.get<{ tipo: string }>`SELECT tipo FROM pedidos WHERE id = ${pedido_id}`;
  return getPolitica(db, pedido?.tipo ?? 'mesa').impresora || leerDato(db, 'impresora_nombre');
}

/** Replaces an earlier copy; a file of that name which is no PDF is somebody else's, and stays. */
async function escribirPdf(documentos: string, pdf: Buffer, factura: FilaFactura): Promise<string> {
  const carpeta = join(documentos, 'Tavol', 'Facturas', String(factura.anio));
  await mkdir(carpeta, { recursive: true });
  for (let copia = 1; ; copia++) {
    const ruta = join(carpeta, nombreDePdf(factura, copia));
    if (existsSync(ruta) && !(await esPdf(ruta))) continue;
    await writeFile(ruta, pdf);
    return ruta;
  }
}

async function esPdf(ruta: string): Promise<boolean> {
  try {
    const archivo = await open(ruta);
    const { buffer } = await archivo.read(Buffer.alloc(4)).finally(() => archivo.close());
    return buffer.toString() === '%PDF';
  } catch {
    return false;
  }
}

function destinoDe(db: Base, factura: FilaFactura, canal: CanalDeEnvio, escrito: string): string {
  const ficha = db.sql.get<{ email: string | null; telefono: string | null }>`
    SELECT email, telefono FROM clientes WHERE id = ${factura.cliente_id}`;
  const conocido = canal === 'email' ? factura.cliente_email || ficha?.email : ficha?.telefono;
  const destino = escrito || conocido?.trim();
  if (destino) return exigirDestino(canal, destino);
  throw errorDatos(
    `No hay un ${canal === 'email' ? 'email' : 'teléfono'} para esta factura: escríbelo para poder enviarla (o ponlo en la ficha del cliente)`,
  );
}

function redactarMensaje(
  factura: FilaFactura,
  canal: CanalDeEnvio,
  local: string,
): { texto: string; asunto?: string } {
  const { numero_texto: numero, forma_pago } = factura;
  const importe = eurosTexto(factura.estado === 'anulada' ? factura.total_original : factura.total);
  const pago = forma_pago ? ` (${etiquetaFormaPago(forma_pago)})` : '';
  const cual = `la factura ${numero} del ${fechaES(factura.fecha)}, por ${importe}${pago}`;
  return canal === 'email'
    ? { texto: cartaCon(`Te enviamos en PDF ${cual}.`, local), asunto: `Factura ${numero} — ${local}` }
    : { texto: `Hola, te enviamos en PDF ${cual}. — ${local}` };
}
