/*
 * Confirms that a full invoice has been issued and offers to print it on A4 or as a ticket. It
 * accepts an ordinary invoice or one held as a record, and picks the id and print calls that match
 * at the top, so the rest of the dialog treats both alike. `usarMensaje` receives the initial
 * `aviso` and the outcome of each print, and its message goes in a band below the buttons.
 */
import { CircleCheck, FileText, Printer } from 'lucide-react';
import { formatoEurosAgrupado } from '../../../comun/dinero.ts';
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import type { CompletaRegistrada } from '../../../comun/tipos/verifactu.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import estilos from './FacturaEmitida.module.css';
import formularios from './formularios.module.css';
import { type Mensaje, usarMensaje } from './usarMensaje.ts';

interface PropsDeEmitida {
  factura: FacturaCompleta | CompletaRegistrada;
  aviso?: Mensaje;
  alCerrar(): void;
}

/** The full invoice just issued, ready to be printed. */
export function FacturaEmitida({ factura, aviso, alCerrar }: PropsDeEmitida) {
  const { mensaje, intentar } = usarMensaje(aviso);
  const { cliente_nombre, cliente_nif, total } = factura;
  // Only a record has `registro_id`, so its presence tells the two types apart. The id and both
  // functions are chosen together because a record's id means nothing to the calls for ordinary
  // invoices, nor the other way round. The functions are taken off `clienteApi` and called on
  // their own, so they must not depend on `this`.
  const [id, enA4, enTicket] =
    'registro_id' in factura
      ? [factura.registro_id, clienteApi.imprimirA4DeRegistro, clienteApi.imprimirTicketDeRegistro]
      : [factura.id, clienteApi.imprimirA4Factura, clienteApi.imprimirTicketFactura];
  return (
    <Modal
      titulo="Factura emitida"
      arriba
      conCerrar
      alCerrar={alCerrar}
      pie={
        <Boton tecla tono="lleno" className={alFinal} onClick={alCerrar}>
          Listo
        </Boton>
      }
    >
      <div className={formularios.columna}>
        <p className={estilos.hecha}>
          <CircleCheck aria-hidden />
          <b>{factura.numero_texto}</b>
          {[cliente_nombre, cliente_nif, formatoEurosAgrupado(total)].join(' · ')}
        </p>
        <div className={formularios.dos}>
          <Boton
            tecla
            icono={FileText}
            onClick={() => intentar(enA4(id), () => 'Abierta para imprimir en A4')}
          >
            Imprimir A4
          </Boton>
          <Boton
            tecla
            icono={Printer}
            onClick={() => intentar(enTicket(id), () => 'Ticket enviado a la impresora')}
          >
            Imprimir ticket
          </Boton>
        </div>
        {mensaje && <Banda tipo={mensaje.tipo}>{mensaje.texto}</Banda>}
      </div>
    </Modal>
  );
}
