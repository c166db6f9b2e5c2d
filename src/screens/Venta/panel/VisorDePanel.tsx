/*
 * Shows the total and, under it, the buttons that cancel, send or charge the order. The amounts
 * arrive worked out in `totales` and are only formatted here. The kind of order and the running
 * task decide which buttons there are, what they say and whether they can be pressed.
 */
import { X } from 'lucide-react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Cifra } from '../../../components/Cifra.tsx';
import { clases } from '../../../utils/clases.ts';
import { pedidoEnBlanco, pedidoTieneLineas } from '../../../utils/pedido/pedidoEnCurso.ts';
import { cuentaDeDestino, esCumpleanos } from '../cuerpoDePedido.ts';
import estilos from './PanelPedido.module.css';
import type { PropsDePanel } from './PanelPedido.tsx';

/** What it comes to, and the buttons that end it. */
export function VisorDePanel(props: PropsDePanel) {
  const { pedido, totales, tarea } = props;
  // Any task blocks all the buttons, also allowing a treat or discarding, while the busy text
  // appears only on the button whose own task is running.
  const submitting = tarea !== null;
  // Without lines there is nothing to charge or send, except that a birthday account may be opened
  // empty.
  const conLineas = pedidoTieneLineas(pedido);
  const cumpleanos = esCumpleanos(pedido);
  const conCuenta = cuentaDeDestino(pedido) !== null;
  // Customers pay at the counter, and accounts are charged at the end, so for them the third
  // button is left out and the row takes its two-button layout.
  const seCobra = !props.deClientes && !cumpleanos && !conCuenta;
  // The 40 % is fixed text, while the amount beside it comes from `totales`: if the rate changes
  // there, this label has to change too.
  return (
    <div className={estilos.visor}>
      {pedido.descuentoPersonal && conLineas && (
        <>
          <div className={estilos.resumen}>
            Subtotal <span>{formatoEuros(totales.sinDescuento)}</span>
          </div>
          <div className={estilos.resumen}>
            Consumo personal −40 %
            <Boton
              tono="llano"
              icono={X}
              aria-label="Quitar el descuento de consumo personal"
              title="Quitar: el pedido vuelve a su precio"
              onClick={props.onQuitarDescuento}
            />
            <span>−{formatoEuros(totales.descuento)}</span>
          </div>
        </>
      )}
      <div className={estilos.total}>
        Total
        <Cifra centimos={totales.total} />
      </div>
      <div className={clases(estilos.botones, !seCobra && estilos.dosBotones)}>
        <Boton
          tecla
          tono="llano"
          className={estilos.cancelar}
          disabled={submitting || pedidoEnBlanco(pedido)}
          onClick={props.onCancelar}
        >
          Cancelar
        </Boton>
        <Boton
          tecla
          ocupado="Enviando…"
          trabajando={tarea === 'enviar'}
          disabled={submitting || !(conLineas || cumpleanos)}
          onClick={props.onGuardar}
        >
          {cumpleanos ? 'Abrir cuenta' : conCuenta ? 'Añadir a la cuenta' : 'Aceptar pedido'}
        </Boton>
        {seCobra && (
          <Boton
            tecla
            tono="lleno"
            className={estilos.cobrar}
            ocupado="Abriendo…"
            trabajando={tarea === 'cobrar'}
            disabled={submitting || !conLineas}
            onClick={props.onCobrar}
          >
            Abrir caja / Cobrar
          </Boton>
        )}
      </div>
    </div>
  );
}
