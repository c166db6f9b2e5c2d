/*
 * Shows one invoice next to its PDF and opens the dialogs that act on it. The id in state decides
 * which invoice is read, and `dialogo` holds the one dialog that is open, if any. Dialogs that
 * change something hand back the resulting invoice, which ends in `trasCambio`: it reads the same
 * id again or moves to the new one. The buttons, the viewer and the changes share one message.
 */
import { useState } from 'react';
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import { usarRefrescoFacturas } from '../../utils/facturas/usarRefrescoFacturas.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { Banda } from '../Banda.tsx';
import { Modal } from '../Modal.tsx';
import { Vacio } from '../Vacio.tsx';
import { BotonesDeFactura, type DialogoDeFactura, yaSustituida } from './BotonesDeFactura.tsx';
import { DatosDeFactura } from './DatosDeFactura.tsx';
import { EtiquetaTipoFactura } from './EtiquetaTipoFactura.tsx';
import { ModalAnularFactura } from './ModalAnularFactura.tsx';
import { ModalEditarFactura } from './ModalEditarFactura.tsx';
import { ModalEnvioFactura } from './ModalEnvioFactura.tsx';
import estilos from './ModalFactura.module.css';
import { ModalFacturaCompleta } from './ModalFacturaCompleta.tsx';
import { ModalHistorialFactura } from './ModalHistorialFactura.tsx';
import { type Mensaje, usarMensaje } from './usarMensaje.ts';
import { VisorDeFactura } from './VisorDeFactura.tsx';

interface PropsDeFactura {
  facturaId: number;
  alCerrar(): void;
  /** After every change made from here. */
  alCambiar?(): void;
}

/** One invoice beside its PDF, and all that can be done with it. When it is replaced from here, it shows the new one. */
export function ModalFactura({ facturaId, alCerrar, alCambiar }: PropsDeFactura) {
  // `facturaId` is just the starting value: the dialog then moves by itself to replacing or new
  // invoices. A later change of the prop has no effect unless the component is mounted again.
  const [id, ponerId] = useState(facturaId);
  const { datos, error, recargar } = usarDatos((api) => api.getFactura(id), { claves: [id] });
  const [dialogo, ponerDialogo] = useState<DialogoDeFactura>();
  const { mensaje, ponerMensaje, intentar } = usarMensaje();
  usarRefrescoFacturas(recargar);
  // After the id changes, `datos` may still hold the earlier invoice; until both ids agree it
  // counts as loading, so details and buttons do not show the wrong one. The dialogs below test
  // `datos` instead, so an open one is not unmounted by that wait while the earlier data remains.
  const factura = datos?.id === id ? datos : undefined;
  // A load error comes first, then the last message, and the situation of the invoice shows when
  // there is neither.
  const aviso = error
    ? { tipo: 'mal' as const, texto: error }
    : (mensaje ?? (factura && situacionDe(factura)));
  const cerrarDialogo = () => ponerDialogo(undefined);

  // With the same id the key of `usarDatos` does not change, so the read has to be asked for; with
  // a new id, setting it is enough. Editing invoice 12 in place returns 12 and reloads, while
  // correcting it may return 15, and the dialog moves there. Without `texto` an earlier message is
  // cleared.
  function trasCambio(resultado: FacturaCompleta, texto?: string) {
    ponerMensaje(texto ? { tipo: 'bien', texto } : undefined);
    if (resultado.id === id) void recargar();
    else ponerId(resultado.id);
    alCambiar?.();
  }

  // For the dialogs that are done once the change is made. The full invoice dialog calls
  // `trasCambio` directly, without text or closing, because it goes on to offer the printing.
  function terminar(resultado: FacturaCompleta) {
    cerrarDialogo();
    trasCambio(resultado, textoDelCambio(id, resultado));
  }

  return (
    <Modal
      titulo={`Factura ${factura?.numero_texto ?? ''}`}
      acciones={factura && <EtiquetaTipoFactura factura={factura} />}
      alto
      className={estilos.dialogo}
      sinRelleno
      conCerrar
      alCerrar={alCerrar}
    >
      <div className={estilos.partes}>
        <div className={estilos.ficha}>
          {factura ? (
            <DatosDeFactura factura={factura} alIrA={ponerId} />
          ) : (
            <Vacio cargando={!error} className={estilos.espera}>
              Cargando…
            </Vacio>
          )}
          <BotonesDeFactura factura={factura} intentar={intentar} alAbrir={ponerDialogo} />
          <Banda tipo={aviso?.tipo ?? 'nota'} className={estilos.aviso}>
            {aviso?.texto}
          </Banda>
        </div>
        <VisorDeFactura factura={factura} alFallar={(texto) => ponerMensaje({ tipo: 'mal', texto })} />
      </div>
      {datos && dialogo === 'enviar' && <ModalEnvioFactura factura={datos} alCerrar={cerrarDialogo} />}
      {datos && dialogo === 'historial' && <ModalHistorialFactura factura={datos} alCerrar={cerrarDialogo} />}
      {datos && dialogo === 'anular' && (
        <ModalAnularFactura factura={datos} alCerrar={cerrarDialogo} alTerminar={terminar} />
      )}
      {datos && (dialogo === 'editar' || dialogo === 'rehacer') && (
        <ModalEditarFactura
          factura={datos}
          rehacer={dialogo === 'rehacer'}
          alCerrar={cerrarDialogo}
          alTerminar={terminar}
        />
      )}
      {datos && dialogo === 'completa' && (
        <ModalFacturaCompleta factura={datos} alEmitir={trasCambio} alCerrar={cerrarDialogo} />
      )}
    </Modal>
  );
}

/**
 * The states `anulada` and `modificada` are settled first, so `edicion` counts only for an invoice
 * in another state.
 */
function situacionDe(factura: FacturaCompleta): Mensaje {
  if (factura.estado === 'anulada') return { tipo: 'ojo', texto: 'Anulada: conserva su número y vale 0 €.' };
  if (factura.estado === 'modificada') return { tipo: 'ojo', texto: yaSustituida(factura) };
  return {
    tipo: 'nota',
    texto:
      factura.edicion === 'directo'
        ? 'Es de hoy: se puede editar y conserva su número.'
        : 'Es de un día ya cerrado: al editarla se emite una factura nueva que la corrige.',
  };
}

/**
 * The order of the tests matters. A cancelled invoice that comes back under its own id has to be
 * caught before the comparison of ids, or it would be announced as saved changes.
 */
function textoDelCambio(
  idAnterior: number,
  { id, estado, tipo, numero_texto, rectifica_numero }: FacturaCompleta,
): string {
  if (estado === 'anulada') return 'Factura anulada. Conserva su número.';
  if (id === idAnterior) return 'Cambios guardados. La factura conserva su número.';
  return tipo === 'rectificativa'
    ? `Se ha emitido la factura ${numero_texto}, que corrige a la ${rectifica_numero}. La antigua queda marcada como modificada.`
    : `Se ha emitido la factura ${numero_texto}.`;
}
