/*
 * Asks for a description and a price in a dialog and hands both to `onConfirmar`, the price in
 * whole cents. The two fields keep the raw text as typed; the trimmed description, the price and
 * whether they can be sent are worked out from it on each render. Closing or cancelling goes to
 * `onCancelar`, and it is the parent that takes the dialog away.
 */
import { type FormEvent, useId, useState } from 'react';
import { centimosDeTexto, formatoEuros } from '../../comun/dinero.ts';
import { Boton } from './Boton.tsx';
import { Campo, Entrada } from './Campo.tsx';
import { alFinal, Modal } from './Modal.tsx';
import estilos from './ModalArticuloLibre.module.css';

interface PropsDeModal {
  producto: { nombre: string };
  titulo?: string;
  onConfirmar(articulo: { texto: string; precio: number }): void;
  onCancelar(): void;
}

/**
 * In cents: 100,000,000 / 100 = 1,000,000 euros.
 */
const MILLON_DE_EUROS = 100_000_000;

/** Cents from 0 to a million euros; null for anything else. */
export const precioLibreDeTexto = (texto: string): number | null =>
  centimosDeTexto(texto, { min: 0, max: MILLON_DE_EUROS });

/** A free-price product: what it is and what it costs. */
export function ModalArticuloLibre({
  producto,
  titulo = 'Añadir al pedido',
  onConfirmar,
  onCancelar,
}: PropsDeModal) {
  const [que, ponerQue] = useState('');
  const [cuanto, ponerCuanto] = useState('');
  const formulario = useId();
  const texto = que.trim();
  const precio = precioLibreDeTexto(cuanto);
  // Compared with null because a price of 0 is valid; a plain truth test would refuse it.
  const valido = texto !== '' && precio !== null;

  // Reached by the foot's button, which stands outside the form and is tied to it by its id.
  // Without `preventDefault` the browser would submit the form itself and reload the page.
  function confirmar(evento: FormEvent) {
    evento.preventDefault();
    if (valido) onConfirmar({ texto, precio });
  }

  return (
    <Modal
      titulo={producto.nombre}
      arriba
      alCerrar={onCancelar}
      pie={
        <>
          <Boton tecla onClick={onCancelar}>
            Cancelar
          </Boton>
          <Boton tecla tono="lleno" className={alFinal} type="submit" form={formulario} disabled={!valido}>
            {valido ? `${titulo} · ${formatoEuros(precio)}` : titulo}
          </Boton>
        </>
      }
    >
      <form id={formulario} className={estilos.formulario} onSubmit={confirmar}>
        <p>Escribe lo que quieras y el precio que quieras.</p>
        <Campo rotulo="¿Qué es?">
          <Entrada
            data-foco
            value={que}
            maxLength={120}
            placeholder="p.ej. Bolsa de hielo"
            onChange={(evento) => ponerQue(evento.target.value)}
          />
        </Campo>
        <Campo rotulo="Precio (€)">
          <Entrada
            value={cuanto}
            inputMode="decimal"
            placeholder="0,00"
            onChange={(evento) => ponerCuanto(evento.target.value)}
          />
        </Campo>
        <p className={estilos.aviso} aria-live="polite">
          {!valido &&
            (texto || cuanto) &&
            (texto ? 'Escribe el precio (por ejemplo 1,75)' : 'Escribe qué es')}
        </p>
      </form>
    </Modal>
  );
}
