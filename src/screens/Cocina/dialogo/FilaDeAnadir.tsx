/*
 * Adds to an order that is not paid yet: a button opens the menu, and a small form takes a charge
 * with a concept and an amount. What is typed stays in local state, but is also handed to the
 * shared `cambios`, so that ModalPedido can save it and count it when the order is charged. The
 * charge is saved through `cambios.cambiar`, while a product comes back through `onCambiado`. Once
 * the order is paid, a notice takes the form's place, with a button for another order if there is
 * a table.
 */
import { Plus, ReceiptText } from 'lucide-react';
import { useState } from 'react';
import { centimosDeTexto } from '../../../../comun/dinero.ts';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import estilos from './FilaDeAnadir.module.css';
import { ModalAnadirProductos } from './ModalAnadirProductos.tsx';
import { type PropsDeBloque, usarEscrito } from './usarCambios.ts';

interface PropsDeFila extends PropsDeBloque {
  /**
   * Gets the order back from the menu dialog; the extra charge goes through `cambios` instead.
   */
  onCambiado(pedido: PedidoListado): void;
  /** Starts another order for the table of a paid one. */
  onOtroPedido(): unknown;
}

/** One more product, or a charge that is not on the menu. */
export function FilaDeAnadir({ pedido, cambios, onCambiado, onOtroPedido }: PropsDeFila) {
  // The menu is mounted only while this is true, so its search and open family start afresh each
  // time.
  const [conCarta, abrirCarta] = useState(false);
  const [texto, ponerTexto] = useState('');
  const [euros, ponerEuros] = useState('');

  // Answers whether the charge was saved. On false the fields keep their text, to be corrected or
  // sent again.
  async function anadirExtra(): Promise<boolean> {
    const [concepto, importe] = [texto.trim(), centimosDeTexto(euros, { min: 1 })];
    if (!concepto || importe === null) {
      cambios.ponerError('El coste extra necesita un concepto y un importe mayor que cero');
      return false;
    }
    if (!(await cambios.cambiar(() => clienteApi.agregarCosteExtra(pedido.id, { concepto, importe }))))
      return false;
    // Emptied only after the save; otherwise `escrito` would still offer the same charge for
    // sending.
    ponerTexto('');
    ponerEuros('');
    return true;
  }

  const pagado = pedido.estado_pago === 'pagado';
  // One filled field is enough to count as written: "Tarta" and "3" give "Tarta 3", while spaces
  // alone give an empty string.
  const escrito = pagado || !(texto.trim() || euros.trim()) ? '' : `${texto} ${euros}`;
  const enviar = usarEscrito(cambios, escrito, {
    enviar: anadirExtra,
    importe: centimosDeTexto(euros) ?? 0,
  });
  return (
    <div className={estilos.fila}>
      <Boton icono={Plus} disabled={pagado} onClick={() => abrirCarta(true)}>
        Añadir producto
      </Boton>
      {pagado ? (
        <>
          <p className={estilos.cobrado}>
            Ya está pagado: no se puede añadir ni rescatar nada. Para cobrar algo más, haz otro pedido.
          </p>
          {pedido.mesa_numero && (
            <Boton icono={ReceiptText} onClick={onOtroPedido}>
              Otro pedido para esta mesa
            </Boton>
          )}
        </>
      ) : (
        <form
          onSubmit={(evento) => {
            // Without this the browser would submit the form itself and load the page anew.
            evento.preventDefault();
            if (!cambios.ocupado) void enviar();
          }}
        >
          <Entrada
            value={texto}
            maxLength={80}
            placeholder="Coste extra (concepto)"
            aria-label="Concepto del coste extra"
            onChange={(evento) => ponerTexto(evento.target.value)}
          />
          <EntradaNumero
            value={euros}
            placeholder="€"
            aria-label="Importe del coste extra en euros"
            onChange={ponerEuros}
          />
          <Boton type="submit" icono={Plus} disabled={cambios.ocupado}>
            Añadir extra
          </Boton>
        </form>
      )}
      {conCarta && (
        <ModalAnadirProductos
          key={pedido.tipo}
          pedido={pedido}
          onAgregado={onCambiado}
          onClose={() => abrirCarta(false)}
        />
      )}
    </div>
  );
}
