/*
 * Asks why an invoice is cancelled and what happens to the money, then cancels it on the server.
 * `revision` drives two stages: at the step `datos` the form shows, and at any other step a
 * confirmation with a summary takes its place. Both read the state held here, so the reason and
 * the choice survive a return to the form. The invoice that the server returns goes to
 * `alTerminar`.
 */
import { Circle, CircleDot } from 'lucide-react';
import { useState } from 'react';
import { formatoEurosAgrupado } from '../../../comun/dinero.ts';
import type { Devolucion, FacturaCompleta, FormaPagoFactura } from '../../../comun/tipos/factura.ts';
import { nombreFormaPago } from '../../utils/facturas/textos.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Campo, Entrada } from '../Campo.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { ConfirmacionFactura, usarRevision } from './ConfirmacionFactura.tsx';
import estilos from './formularios.module.css';

/**
 * One answer to the question about the money. `devolucion` is what is sent, with null for no
 * refund; `texto` labels the button and also appears in the summary when there is a refund.
 */
interface Opcion {
  devolucion: Devolucion | null;
  texto: string;
  ayuda: string;
}

/**
 * The options are constants of the module, so they are the same objects on every render. The
 * chosen one can therefore be recognised with `===`.
 */
const EN_EFECTIVO: Opcion = {
  devolucion: 'salida_caja',
  texto: 'Apuntar la devolución como salida de caja',
  ayuda: 'Se devolvió el dinero en efectivo: queda como una salida en la caja de hoy.',
};
const A_LA_TARJETA: Opcion = {
  devolucion: 'registrada',
  texto: 'Registrar la devolución (hazla tú en el datáfono o en el portal)',
  ayuda: 'Aquí solo queda constancia: el dinero se devuelve en el datáfono o en el portal del banco.',
};
const NINGUNA: Opcion = {
  devolucion: null,
  texto: 'No hay devolución',
  ayuda: 'No se devuelve dinero (por ejemplo, el cliente no llegó a pagar).',
};

/**
 * Puts first the option that fits the way of payment, because the first one is preselected.
 * `efectivo` gives cash and none; `tarjeta` and `datafono` give the card refund and none; any
 * other form, or null, gives all three with cash first. The return type promises at least one
 * option, so the first can be taken without a check.
 */
function opcionesDevolucion(forma: FormaPagoFactura | null): [Opcion, ...Opcion[]] {
  if (forma === 'efectivo') return [EN_EFECTIVO, NINGUNA];
  return forma === 'tarjeta' || forma === 'datafono'
    ? [A_LA_TARJETA, NINGUNA]
    : [EN_EFECTIVO, A_LA_TARJETA, NINGUNA];
}

interface PropsDeAnulacion {
  factura: FacturaCompleta;
  alCerrar(): void;
  alTerminar(anulada: FacturaCompleta): void;
}

export function ModalAnularFactura({ factura, alCerrar, alTerminar }: PropsDeAnulacion) {
  const opciones = opcionesDevolucion(factura.forma_pago);
  const [escrito, ponerEscrito] = useState('');
  const [elegida, elegir] = useState(opciones[0]);
  const revision = usarRevision();
  // The trimmed reason is what enables the button and what is sent, so a reason made of spaces
  // counts as none.
  const motivo = escrito.trim();
  const { devolucion } = elegida;
  const total = formatoEurosAgrupado(factura.total);
  const pago = nombreFormaPago(factura.forma_pago);

  // This return must stay below the hooks, since React needs them called in the same order on
  // every render. If the cancellation is rejected, `alTerminar` is not reached and the rejection
  // passes to the confirmation.
  if (revision.paso !== 'datos') {
    return (
      <ConfirmacionFactura
        revision={revision}
        peligro
        titulo="¿Anular la factura?"
        lineas={[
          `Factura ${factura.numero_texto} por ${total} (${pago}).`,
          'No se borra: conserva su número y queda en «Anuladas», con importe 0 €.',
          `Motivo: ${motivo}`,
          devolucion ? elegida.texto : 'Sin devolución de dinero.',
        ]}
        confirmar="Sí, anular"
        alConfirmar={async () =>
          alTerminar(await clienteApi.anularFactura(factura.id, { motivo, devolucion }))
        }
      />
    );
  }
  // An error held by `revision` takes the place of the chosen option's help in the band at the
  // bottom.
  return (
    <Modal
      titulo={`Anular la ${factura.numero_texto}`}
      etiqueta="Anular factura"
      arriba
      conCerrar
      conCancelar
      alCerrar={alCerrar}
      pie={
        <Boton tecla tono="quita" className={alFinal} disabled={!motivo} onClick={revision.revisar}>
          Revisar y anular
        </Boton>
      }
    >
      <div className={estilos.columna}>
        <p>
          Total de la factura: <b>{total}</b> · {pago}
        </p>
        <Campo rotulo="Motivo de la anulación (obligatorio)">
          <Entrada
            data-foco
            placeholder="Por qué se anula"
            maxLength={300}
            value={escrito}
            onChange={(evento) => ponerEscrito(evento.target.value)}
          />
        </Campo>
        <h2>¿Qué pasa con el dinero?</h2>
        <div className={estilos.opciones} role="radiogroup" aria-label="¿Qué pasa con el dinero?">
          {opciones.map((opcion) => (
            <Boton
              key={opcion.texto}
              role="radio"
              aria-checked={opcion === elegida}
              icono={opcion === elegida ? CircleDot : Circle}
              onClick={() => elegir(opcion)}
            >
              {opcion.texto}
            </Boton>
          ))}
        </div>
        <Banda tipo={revision.error ? 'mal' : 'nota'}>{revision.error || elegida.ayuda}</Banda>
      </div>
    </Modal>
  );
}
