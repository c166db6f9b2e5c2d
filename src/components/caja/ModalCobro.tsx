/*
 * Takes the payment of a sale in a dialog that moves from choosing a method, through cash or card,
 * to the paid notice. The view isn't stored as a step: each render derives it from `pago` and
 * `metodo`, with a finished payment winning over the method. The typed text becomes an amount here
 * and goes with the method into `usarCobro`, which gives back the sum due, the busy and error
 * states and the function that charges. The views below get their figures as props, and the
 * dialogs for the cash drawer and the invoice open on top without disturbing the charge.
 */
import { ArrowLeft, Banknote, CircleCheck, CreditCard, FileUser, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { centimosDeTexto, errorDeImporte } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { CobroPendiente } from '../../utils/caja/cobroPendiente.ts';
import { type Pago, usarCajaCerrada, usarCobro } from '../../utils/caja/usarCobro.ts';
import { clases } from '../../utils/clases.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Campo } from '../Campo.tsx';
import { Cifra } from '../Cifra.tsx';
import { EntradaNumero } from '../EntradaNumero.tsx';
import { ModalFacturaCompleta, usarImpedimentoDeFacturar } from '../facturas/ModalFacturaCompleta.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { ModalAbrirCajon } from './ModalAbrirCajon.tsx';
import estilos from './ModalCobro.module.css';

interface PropsDeCobro {
  cobroPendiente: CobroPendiente;
  alCerrar(): void;
}

/** Takes the money for a sale, whole and in one way. */
export function ModalCobro({ cobroPendiente, alCerrar: cerrar }: PropsDeCobro) {
  // Null means no method has been chosen yet, and setting it back to null is how "Atrás" returns
  // to the choice.
  const [metodo, ponerMetodo] = useState<MetodoPago | null>(null);
  // Kept here and not in the cash view, so an amount already typed is still there after going back
  // and choosing cash again.
  const [texto, ponerTexto] = useState('');
  const [abriendoCajon, ponerAbriendoCajon] = useState(false);
  const [facturando, ponerFacturando] = useState(false);
  // Derived on each render instead of being stored, so the text and the amount can't drift apart.
  // Null means the text gives no amount: it keeps the charge button disabled and hides the change.
  const entregado = centimosDeTexto(texto, { min: 0 });
  const { pedido, importe, pago, ocupado, error, cobrar } = usarCobro(cobroPendiente, { metodo, entregado });
  const cajaCerrada = usarCajaCerrada();
  // This and the next hook run on every render, whichever view is showing, because hooks can't be
  // called inside the branches below.
  const sinCajon = usarImpedimento('POST', '/api/caja/cajon/abrir');
  const sinFacturar = usarImpedimentoDeFacturar();

  // Disabled during a charge, so that the method can't change while its request is under way. It
  // needs a key because the footer is an array.
  const atras = (
    <Boton key="atras" tecla icono={ArrowLeft} disabled={ocupado} onClick={() => ponerMetodo(null)}>
      Atrás
    </Boton>
  );
  // Shared by cash and card. The caller decides through `falta` when the charge can't go ahead,
  // and the label doubles as the key within the footer array.
  const botonCobrar = (rotulo: string, falta: boolean) => (
    <Boton
      key={rotulo}
      tecla
      tono="lleno"
      className={clases(alFinal, estilos.adelante)}
      ocupado="Cobrando…"
      disabled={falta}
      onClick={cobrar}
    >
      {rotulo}
    </Boton>
  );

  let vista: ReactNode;
  let pie: ReactNode;
  // Tested before the method, which still holds its value after the charge. In the other order the
  // cash or card view would stay up and offer to charge again.
  if (pago) {
    vista = <Pagado {...pago} />;
    // Without an order there is nothing to invoice, so only the closing button is left.
    pie = [
      pedido && (
        <Boton
          key="factura"
          tecla
          icono={FileUser}
          impedido={sinFacturar}
          onClick={() => ponerFacturando(true)}
        >
          Factura con datos
        </Boton>
      ),
      <Boton key="cerrar" tecla tono="lleno" className={clases(alFinal, estilos.adelante)} onClick={cerrar}>
        Cerrar
      </Boton>,
    ];
  } else if (metodo === 'efectivo') {
    vista = <Efectivo {...{ importe, entregado, texto }} alEscribir={ponerTexto} />;
    // For 1250 cents due, 1000 handed over keeps the button disabled and 1250 enables it. The null
    // test is needed on its own: in a comparison null counts as 0, so with 0 due an unusable text
    // would otherwise pass as enough.
    pie = [atras, botonCobrar('Cobrar', entregado === null || entregado < importe)];
  } else if (metodo === 'tarjeta') {
    vista = <Tarjeta importe={importe} />;
    // There is no amount to type here, so the only bar is the sum itself: zero or less can't be
    // confirmed as a card payment.
    pie = [atras, botonCobrar('Confirmar cobro con tarjeta', importe <= 0)];
  } else {
    // `pie` stays undefined here, since tapping a method is itself the way forward.
    vista = <ElegirMetodo importe={importe} alElegir={ponerMetodo} />;
  }

  // `delicado` is set once the payment is made and also during the whole card step, where the
  // terminal may have taken the money before anyone confirms it here. The header's own closing
  // button goes away after payment because the footer then carries one, and the notice about the
  // closed till is likewise shown only before it.
  return (
    <Modal
      titulo={pedido ? `Abrir caja — Pedido #${numeroDePedido(pedido)}` : 'Abrir caja'}
      ancho="mayor"
      arriba
      sinRelleno
      delicado={pago !== null || metodo === 'tarjeta'}
      ocupado={ocupado}
      alCerrar={cerrar}
      acciones={
        <>
          <Boton
            icono={Banknote}
            impedido={sinCajon}
            disabled={ocupado}
            onClick={() => ponerAbriendoCajon(true)}
          >
            Abrir cajón
          </Boton>
          {!pago && (
            <Boton icono={X} disabled={ocupado} onClick={cerrar}>
              Cerrar
            </Boton>
          )}
        </>
      }
      pie={pie}
    >
      {error && (
        <Banda tipo="mal" className={estilos.banda}>
          {error}
        </Banda>
      )}
      {cajaCerrada && !pago && (
        <Banda tipo="ojo" className={estilos.banda}>
          Se acaba de cerrar la caja de este equipo: este cobro se contará en el periodo siguiente.
        </Banda>
      )}
      {vista}
      {abriendoCajon && <ModalAbrirCajon onCerrar={() => ponerAbriendoCajon(false)} />}
      {facturando && <ModalFacturaCompleta pedidoId={pedido?.id} alCerrar={() => ponerFacturando(false)} />}
    </Modal>
  );
}

/**
 * Keeps no state: the choice goes up to the dialog, whose next render swaps this view for the one
 * chosen.
 */
function ElegirMetodo({ importe, alElegir }: { importe: number; alElegir(metodo: MetodoPago): void }) {
  return (
    <>
      <div className={estilos.total}>
        Total
        <Cifra centimos={importe} />
      </div>
      <div className={estilos.metodos}>
        <Boton icono={Banknote} onClick={() => alElegir('efectivo')}>
          Efectivo
        </Boton>
        <Boton icono={CreditCard} onClick={() => alElegir('tarjeta')}>
          Tarjeta
        </Boton>
      </div>
    </>
  );
}

interface PropsDeEfectivo {
  importe: number;
  /**
   * The amount the dialog read from `texto`, or null if it gives none.
   */
  entregado: number | null;
  texto: string;
  alEscribir(texto: string): void;
}

function Efectivo({ importe, entregado, texto, alEscribir }: PropsDeEfectivo) {
  // The sign picks the wording. With 1250 due, 2000 handed over gives 750, shown as change; 1000
  // gives -250, shown as 250 missing. An exact payment shows a change of 0, and null shows
  // nothing.
  const diferencia = entregado === null ? null : entregado - importe;
  // The `aria-live` element stays mounted even when empty, because screen readers announce changes
  // inside a region they already know.
  return (
    <div className={estilos.cobro}>
      <div className={estilos.visor}>
        <span>Total a pagar: </span>
        <Cifra centimos={importe} />
        <div className={clases(estilos.cambio, (diferencia ?? 0) < 0 && estilos.falta)} aria-live="polite">
          {diferencia !== null && (
            <>
              {diferencia < 0 ? 'Faltan ' : 'Cambio: '}
              <Cifra centimos={Math.abs(diferencia)} />
            </>
          )}
        </div>
      </div>
      <Campo rotulo="Dinero entregado por el cliente" error={errorDeImporte(texto)} className={estilos.mano}>
        <EntradaNumero
          autoFocus
          seReemplaza
          error={errorDeImporte(texto)}
          className={estilos.entregado}
          placeholder="0,00"
          value={texto}
          onChange={alEscribir}
        />
      </Campo>
    </div>
  );
}

/** The card is taken on a stand-alone terminal; here it is only confirmed. */
function Tarjeta({ importe }: { importe: number }) {
  // Only decides whether the notice is visible; the button neither sends nor charges anything.
  // Leaving the card view unmounts this state, so the notice is hidden again on return.
  const [avisoDatafono, ponerAvisoDatafono] = useState(false);
  return (
    <div className={estilos.cobro}>
      <div className={estilos.visor}>
        <span>Importe a cobrar con tarjeta</span>
        <Cifra centimos={importe} />
      </div>
      <div className={estilos.mano}>
        <Boton icono={CreditCard} onClick={() => ponerAvisoDatafono(true)}>
          Mandar al datáfono
        </Boton>
        {avisoDatafono && (
          <p role="status">
            El datáfono todavía no está conectado a este equipo (se configurará más adelante). Cobra el
            importe en el datáfono y pulsa «Confirmar cobro con tarjeta».
          </p>
        )}
      </div>
    </div>
  );
}

/**
 * A null `cambio` leaves the change out, while a change of 0 is still shown. `yaCobradoCon` is
 * filled when the sale turns out to be paid already, and names the method of that earlier payment
 * so the money isn't taken twice.
 */
function Pagado({ cambio, yaCobradoCon }: Pago) {
  return (
    <div className={estilos.pagado} role="status">
      <span className={estilos.recibido}>
        <CircleCheck aria-hidden />
        ¡Pago recibido!
      </span>
      {cambio !== null && (
        <>
          <span>Cambio a devolver: </span>
          <Cifra centimos={cambio} />
        </>
      )}
      {yaCobradoCon && (
        <span>
          Ya estaba cobrado {yaCobradoCon === 'tarjeta' ? 'con tarjeta' : 'en efectivo'}: no lo cobres otra
          vez.
        </span>
      )}
    </div>
  );
}
