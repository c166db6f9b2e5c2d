/*
 * Charges the units that a diner picks from the lines of the order, with an optional name. The
 * choice is local state, cut on each render against what is still unpaid, and its amount, the
 * limits of the buttons and the lines sent all come from that cut version. It is cleared only
 * through the callback given to cobrar, so a failed charge keeps it.
 */
import { Banknote, Check, CreditCard, Minus, Plus } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { MetodoPago } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { clases } from '../../../utils/clases.ts';
import {
  esCobrable,
  importeSeleccion,
  lineasDeSeleccion,
  recortarSeleccion,
  type Unidades,
  unidadesLibres,
} from '../cuentaDividida.ts';
import estilos from './ModalDividirCuenta.module.css';
import type { PropsDePanel } from './PartesIguales.tsx';

/** Each diner pays what they had. */
export function PorArticulos({ pedido, ocupado, cobrar }: PropsDePanel) {
  const [seleccion, ponerSeleccion] = useState<Unidades>({});
  const [nombre, ponerNombre] = useState('');
  // Lines priced at zero are left out, as there is nothing to charge for them.
  const lineas = pedido.items.filter(esCobrable);
  const pagadas = pedido.unidades_pagadas;
  // Others may have paid or changed lines since they were chosen.
  const valida = recortarSeleccion(seleccion, lineas, pagadas);
  // Setting state while rendering makes React render again at once. It ends because
  // recortarSeleccion returns the same object when nothing has to be cut; a fresh copy each time
  // would loop forever.
  if (valida !== seleccion) ponerSeleccion(valida);
  const elegido = importeSeleccion(lineas, valida);
  // Equal parts are charged without naming lines, so they can lower what is pending while units
  // still look free. With 500 cents pending, a unit of 600 is too much and both buttons are
  // disabled.
  const demasiado = elegido > pedido.pendiente;

  // A name of only spaces is left out of the request, since spreading an empty string adds no
  // property.
  const cobrarElegido = (metodo: MetodoPago) =>
    cobrar(
      { ...(nombre.trim() && { comensal: nombre.trim() }), lineas: lineasDeSeleccion(valida) },
      metodo,
      () => {
        ponerSeleccion({});
        ponerNombre('');
      },
    );

  return (
    <>
      <ul className={estilos.lineas}>
        {lineas.map((linea) => {
          const { id, producto_nombre: producto, notas, cantidad, precio_unitario } = linea;
          const libres = unidadesLibres(linea, pagadas);
          const elegidas = valida[id] ?? 0;
          // Builds on the cut choice, so that units just dropped do not come back. Going down to 0
          // stores a zero, which the next render removes.
          const poner = (unidades: number) => ponerSeleccion({ ...valida, [id]: unidades });
          return (
            <li key={id} className={clases(libres === 0 && estilos.pagada)}>
              <span>
                <b>{producto}</b>
                {notas && <small>{notas}</small>}
                <small>
                  {formatoEuros(precio_unitario)} ·{' '}
                  {libres === 0 ? 'pagado' : `${libres} de ${cantidad} por pagar`}
                </small>
              </span>
              {libres === 0 ? (
                <Check aria-hidden />
              ) : (
                <>
                  <Boton
                    icono={Minus}
                    aria-label={`Quitar uno de ${producto}`}
                    disabled={ocupado || elegidas === 0}
                    onClick={() => poner(elegidas - 1)}
                  />
                  <b className={estilos.unidades}>{elegidas}</b>
                  <Boton
                    icono={Plus}
                    aria-label={`Añadir uno de ${producto}`}
                    disabled={ocupado || elegidas >= libres}
                    onClick={() => poner(elegidas + 1)}
                  />
                </>
              )}
            </li>
          );
        })}
      </ul>
      <div className={estilos.elegido}>
        <Entrada
          aria-label="Nombre del comensal"
          placeholder="Nombre (opcional)"
          maxLength={60}
          value={nombre}
          onChange={(evento) => ponerNombre(evento.target.value)}
        />
        <span>
          Elegido: <b>{formatoEuros(elegido)}</b>
        </span>
        <Boton
          tecla
          icono={Banknote}
          disabled={ocupado || elegido === 0 || demasiado}
          onClick={() => cobrarElegido('efectivo')}
        >
          Cobrar en efectivo
        </Boton>
        <Boton
          tecla
          icono={CreditCard}
          disabled={ocupado || elegido === 0 || demasiado}
          onClick={() => cobrarElegido('tarjeta')}
        >
          Cobrar con tarjeta
        </Boton>
        {demasiado && (
          <p className={estilos.demasiado}>
            Lo elegido supera lo pendiente ({formatoEuros(pedido.pendiente)}).
          </p>
        )}
      </div>
    </>
  );
}
