/*
 * Dialog that turns the marked invoices into one PDF, either to keep or to send by email or
 * WhatsApp. The person chooses the format and the grouping here, while usarEnvio holds the
 * channel, the destination and the busy state. Both footer buttons request the package through
 * envio.preparar with the same ids and choices; they differ in whether a channel and a destination
 * go with it. Changing a choice makes envio forget what it had prepared.
 */
import { Download } from 'lucide-react';
import { useState } from 'react';
import { formatoEurosAgrupado } from '../../../comun/dinero.ts';
import { cuantasFacturas, totalEnVigor } from '../../../comun/textosFactura.ts';
import type { Agrupacion, FormatoDePaquete } from '../../../comun/tipos/envioFacturas.ts';
import type { FacturaElegida } from '../../../comun/tipos/listasFacturas.ts';
import { Boton } from '../../components/Boton.tsx';
import { CamposDeEnvio } from '../../components/facturas/CamposDeEnvio.tsx';
import formularios from '../../components/facturas/formularios.module.css';
import { usarEnvio } from '../../components/facturas/usarEnvio.ts';
import { Grupo } from '../../components/Grupo.tsx';
import { alFinal, Modal } from '../../components/Modal.tsx';
import { clases } from '../../utils/clases.ts';
import { guardarTextoLocal, leerTextoLocal } from '../../utils/memoria.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import estilos from './FacturasScreen.module.css';

/**
 * Kept as literal types, so that the chosen value fits FormatoDePaquete without a cast.
 */
const FORMATOS = [
  { value: 'resumen', label: 'Resumen agrupado' },
  { value: 'facturas', label: 'Todas las facturas enteras' },
] as const;

/**
 * These matter only to the grouped summary; the control that offers them is hidden for the other
 * format.
 */
const AGRUPACIONES_FACTURAS = [
  { value: 'factura', label: 'Una línea por factura' },
  { value: 'dia', label: 'Por día' },
  { value: 'mes', label: 'Por mes' },
] as const;

/** Where this device remembers the last destination of each channel. */
const ULTIMO_DESTINO = { email: 'tavol_facturas_destino', whatsapp: 'tavol_facturas_whatsapp' } as const;

interface PropsDeEnviar {
  seleccion: readonly FacturaElegida[];
  /**
   * Read only when the dialog is mounted; a later change of this prop would not alter the chosen
   * format.
   */
  formatoInicial: FormatoDePaquete;
  alCerrar(): void;
}

export function ModalEnviarFacturas({ seleccion, formatoInicial, alCerrar }: PropsDeEnviar) {
  // The two choices share one state, so the grouping survives a switch to whole invoices and back.
  const [{ formato, agrupar }, ponerForma] = useState({
    formato: formatoInicial,
    agrupar: 'factura' as Agrupacion,
  });
  // The reader takes the channel, so each one gets its own remembered destination, or empty text
  // if there is none yet.
  const envio = usarEnvio((canal) => leerTextoLocal(ULTIMO_DESTINO[canal]) ?? '');
  const { canal, ocupado } = envio;
  const ids = seleccion.map(({ id }) => id);
  // Counts whatever is not in the issued state. With five marked, one cancelled and one modified,
  // the dialog says that two are included but do not add to the total.
  const noSuman = seleccion.filter(({ estado }) => estado !== 'emitida').length;

  // The change goes last in the spread, so it wins over the current choice while the other one is
  // kept. What was prepared before belongs to the old choice, so it is dropped.
  function cambiar(cambio: { formato?: FormatoDePaquete; agrupar?: Agrupacion }) {
    ponerForma({ formato, agrupar, ...cambio });
    envio.olvidar();
  }

  // A null channel asks for the PDF alone. The destination is neither read nor remembered, so it
  // may be empty.
  const soloElPdf = () =>
    envio.preparar(() => clienteApi.paqueteFacturas(ids, { formato, agrupar, canal: null }));
  const enviar = () =>
    envio.preparar(async () => {
      // Trimmed once, so the request and the remembered value are the same text.
      const destino = envio.destino.trim();
      const paquete = await clienteApi.paqueteFacturas(ids, { formato, agrupar, canal, destino });
      // Runs only after the request has succeeded, so a destination that failed does not replace
      // the last good one. It is stored by channel, so a phone number never overwrites an email
      // address.
      guardarTextoLocal(ULTIMO_DESTINO[canal], destino);
      return paquete;
    });

  // While a package is being prepared, both buttons are held back to avoid a second request. The
  // grouping control is hidden with a class and not removed, and its value is still sent with
  // whole invoices.
  return (
    <Modal
      titulo={`${cuantasFacturas(seleccion.length)} en un PDF`}
      etiqueta="Agrupar y enviar facturas"
      arriba
      conCerrar
      ocupado={ocupado}
      alCerrar={alCerrar}
      pie={
        <>
          <Boton tecla icono={Download} disabled={ocupado} onClick={soloElPdf}>
            Solo el PDF
          </Boton>
          <Boton
            tecla
            tono="lleno"
            className={alFinal}
            ocupado="Preparando…"
            trabajando={ocupado}
            onClick={enviar}
          >
            {canal === 'email' ? 'Preparar el correo' : 'Preparar el WhatsApp'}
          </Boton>
        </>
      }
    >
      <div className={formularios.columna}>
        <p>
          Total de las facturas en vigor: <b>{formatoEurosAgrupado(totalEnVigor(seleccion))}</b>
          {noSuman > 0 && ` · incluye ${noSuman} anulada(s) o modificada(s), que no suman`}
        </p>
        <Grupo
          etiqueta="Qué lleva el PDF"
          className={formularios.repartido}
          opciones={FORMATOS}
          value={formato}
          onChange={(elegido) => cambiar({ formato: elegido })}
        />
        <Grupo
          etiqueta="Cómo agrupar el resumen"
          className={clases(formularios.repartido, formato !== 'resumen' && estilos.oculto)}
          opciones={AGRUPACIONES_FACTURAS}
          value={agrupar}
          onChange={(elegida) => cambiar({ agrupar: elegida })}
        />
        <CamposDeEnvio
          envio={envio}
          rotulos={{
            email: 'Correo de destino (gestoría o cliente)',
            whatsapp: 'Teléfono (con prefijo, p. ej. 34600111222)',
          }}
          ejemploDeEmail="gestoria@ejemplo.es"
          explicacion="Se guarda el PDF y se abre el mensaje ya escrito para adjuntarlo."
        />
      </div>
    </Modal>
  );
}
