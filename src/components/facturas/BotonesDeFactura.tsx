/*
 * Draws the actions for one invoice. Printing and saving the PDF call the API directly and report
 * through intentar, while the rest only ask the parent to open a dialog. The invoice's state
 * decides which buttons appear and which are blocked: a cancelled one offers to be issued again in
 * place of being edited, completed or cancelled.
 */
import { Ban, Download, FileText, FileUser, History, Pencil, Printer, RotateCcw, Send } from 'lucide-react';
import { esConDatos } from '../../../comun/textosFactura.ts';
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { Boton } from '../Boton.tsx';
import estilos from './ModalFactura.module.css';
import type { usarMensaje } from './usarMensaje.ts';

export type DialogoDeFactura = 'enviar' | 'editar' | 'rehacer' | 'anular' | 'completa' | 'historial';

interface PropsDeBotones {
  /** Absent while it loads. */
  factura?: FacturaCompleta;
  /**
   * Takes the promise of a request already started and a function that makes the success text from
   * its result.
   */
  intentar: ReturnType<typeof usarMensaje>['intentar'];
  alAbrir(dialogo: DialogoDeFactura): void;
}

/**
 * With the number A-12 it reads "Ya la sustituye la A-12"; without a number it falls back to "otra
 * factura".
 */
export const yaSustituida = ({ reemplazada_por_numero: sustituta }: FacturaCompleta): string =>
  `Ya la sustituye la ${sustituta || 'otra factura'}`;

export function BotonesDeFactura({ factura, intentar, alAbrir }: PropsDeBotones) {
  // The 0 only fills the path while the invoice loads. The hook below must run on every render,
  // and the buttons that use the id are disabled until then.
  const id = factura?.id ?? 0;
  // A cancelled invoice shows one wide button in the place of three, and the history button widens
  // too.
  const anulada = factura?.estado === 'anulada';
  // A role may do all of this to an invoice, or only read it.
  const accion = { disabled: !factura, impedido: usarImpedimento('POST', `/api/facturas/${id}/editar`) };
  // A modified invoice has been replaced, so editing, completing and cancelling are blocked with
  // the reason as title, while printing, saving and sending stay open. On the completing button a
  // later spread wins: an invoice that is already complete shows that reason instead. The history
  // button takes neither set, so a role that may only read can still open it.
  const cambio =
    factura?.estado === 'modificada' ? { ...accion, disabled: true, title: yaSustituida(factura) } : accion;
  return (
    <div className={estilos.botones}>
      <Boton
        {...accion}
        icono={Printer}
        onClick={() => intentar(clienteApi.imprimirTicketFactura(id), () => 'Ticket enviado a la impresora')}
      >
        Reimprimir ticket
      </Boton>
      <Boton
        {...accion}
        icono={FileText}
        onClick={() =>
          intentar(clienteApi.imprimirA4Factura(id), () => 'Factura abierta para imprimir en A4')
        }
      >
        Imprimir A4
      </Boton>
      <Boton
        {...accion}
        icono={Download}
        onClick={() => intentar(clienteApi.guardarPdfFactura(id), ({ ruta }) => `PDF guardado en: ${ruta}`)}
      >
        Guardar PDF
      </Boton>
      <Boton {...accion} icono={Send} onClick={() => alAbrir('enviar')}>
        Enviar
      </Boton>
      {anulada ? (
        <Boton
          {...accion}
          tono="lleno"
          icono={RotateCcw}
          className={estilos.doble}
          onClick={() => alAbrir('rehacer')}
        >
          Volver a emitir
        </Boton>
      ) : (
        <>
          <Boton {...cambio} icono={Pencil} onClick={() => alAbrir('editar')}>
            Editar
          </Boton>
          <Boton
            {...cambio}
            {...(factura && esConDatos(factura) && { disabled: true, title: 'Ya es una factura completa' })}
            icono={FileUser}
            onClick={() => alAbrir('completa')}
          >
            Convertir en completa
          </Boton>
          <Boton {...cambio} tono="quita" icono={Ban} onClick={() => alAbrir('anular')}>
            Anular
          </Boton>
        </>
      )}
      <Boton
        disabled={!factura}
        icono={History}
        className={anulada ? estilos.doble : undefined}
        onClick={() => alAbrir('historial')}
      >
        Ver historial
      </Boton>
    </div>
  );
}
