/*
 * Prepares the message that takes an invoice to the customer by the chosen channel. `usarEnvio`
 * holds the channel and the destination, the shared fields edit them, and the button sends their
 * current values to the server with the id of the invoice. Preparing does not call `alCerrar`, so
 * the dialog is closed separately.
 */
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { Boton } from '../Boton.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { CamposDeEnvio } from './CamposDeEnvio.tsx';
import estilos from './formularios.module.css';
import { usarEnvio } from './usarEnvio.ts';

export function ModalEnvioFactura({ factura, alCerrar }: { factura: FacturaCompleta; alCerrar(): void }) {
  // Gives the destination proposed for a channel: the email on the invoice for `email`, and an
  // empty text for any other channel. The final `||` also turns a missing email into an empty
  // text, so the result can be trimmed.
  const envio = usarEnvio((canal) => (canal === 'email' && factura.cliente_email) || '');
  // Without a destination the server takes the one of the customer's record.
  const preparar = () =>
    envio.preparar(() =>
      clienteApi.enviarFactura(factura.id, envio.canal, envio.destino.trim() || undefined),
    );
  return (
    <Modal
      titulo={`Enviar la ${factura.numero_texto}`}
      etiqueta="Enviar factura"
      arriba
      conCerrar
      alCerrar={alCerrar}
      pie={
        <>
          <Boton tecla onClick={alCerrar}>
            Cerrar
          </Boton>
          <Boton tecla tono="lleno" className={alFinal} ocupado="Preparando…" onClick={preparar}>
            Preparar el mensaje
          </Boton>
        </>
      }
    >
      <div className={estilos.columna}>
        <CamposDeEnvio
          envio={envio}
          rotulos={{
            email: 'Email del cliente',
            whatsapp: 'Teléfono del cliente (con prefijo, p. ej. 34600111222)',
          }}
          ejemploDeEmail="cliente@ejemplo.es"
          explicacion="Se guarda la factura en PDF y se abre el mensaje ya escrito para adjuntarla."
        />
      </div>
    </Modal>
  );
}
