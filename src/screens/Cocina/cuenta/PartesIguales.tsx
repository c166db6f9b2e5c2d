/*
 * Splits what is pending into equal parts and charges them one by one through the cobrar it is
 * given. Only the number of people is kept as state; the parts are worked out on each render from
 * the current pendiente, so a payment shares the rest out again.
 */
import { Banknote, CreditCard, Minus, Plus } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { MetodoPago, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { MAX_PARTES, partesEfectivas, repartirEnPartes } from '../cuentaDividida.ts';
import estilos from './ModalDividirCuenta.module.css';
import type { CobrarParte } from './ModalDividirCuenta.tsx';

export interface PropsDePanel {
  pedido: PedidoListado;
  ocupado: boolean;
  cobrar: CobrarParte;
}

/** What is left of the bill, shared by heads. */
export function PartesIguales({ pedido, ocupado, cobrar }: PropsDePanel) {
  // What was asked for, which can be more than the parts shown when few cents are left.
  const [pedidas, ponerPedidas] = useState(2);
  // Five people and 3 cents pending give 3 parts. With nothing pending there is one part of 0,
  // whose buttons are disabled.
  const partes = partesEfectivas(pedidas, pedido.pendiente);
  const resto = 'Resto de la cuenta';

  // The name counts the payments made, not the row tapped. With 1000 cents for three, charging 334
  // leaves 666 for two, 333 each, and the next payment is named "Persona 2".
  const cobrarUna = (importe: number, metodo: MetodoPago) =>
    cobrar(
      { importe, comensal: partes > 1 ? `Persona ${pedido.cobros.length + 1}` : resto },
      metodo,
      // Those who are left share what is left.
      () => ponerPedidas((antes) => Math.max(1, antes - 1)),
    );

  // The minus starts from the parts shown: with 5 asked and 3 shown it goes to 2, whereas starting
  // from 5 it would change nothing on screen.
  return (
    <>
      <div className={estilos.personas}>
        Dividir lo pendiente entre
        <Boton
          icono={Minus}
          aria-label="Menos personas"
          disabled={ocupado || partes <= 1}
          onClick={() => ponerPedidas(partes - 1)}
        />
        <b>{partes}</b>
        <Boton
          icono={Plus}
          aria-label="Más personas"
          disabled={ocupado || partes >= MAX_PARTES}
          onClick={() => ponerPedidas(Math.min(MAX_PARTES, pedidas + 1))}
        />
        personas
      </div>
      {/* New buttons after each payment: the second tap of a double one must not charge the next person. */}
      <ul key={pedido.cobros.length} className={estilos.lineas}>
        {repartirEnPartes(pedido.pendiente, partes).map((importe, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a part is nothing but its place.
          <li key={i}>
            <span>{partes > 1 ? `Persona ${i + 1}` : resto}</span>
            <b>{formatoEuros(importe)}</b>
            <Boton
              delicado
              icono={Banknote}
              disabled={ocupado || importe === 0}
              onClick={() => cobrarUna(importe, 'efectivo')}
            >
              Efectivo
            </Boton>
            <Boton
              delicado
              icono={CreditCard}
              disabled={ocupado || importe === 0}
              onClick={() => cobrarUna(importe, 'tarjeta')}
            >
              Tarjeta
            </Boton>
          </li>
        ))}
      </ul>
      <p className={estilos.ayuda}>
        Al cobrar una parte se descuenta de la cuenta y el resto se vuelve a repartir entre las personas que
        quedan.
      </p>
    </>
  );
}
