/*
 * Asks for the description and price of a product without a fixed price. Both fields are kept as
 * typed, and the trimmed text, the price in cents and their validity are worked out again at each
 * render. The form can be sent only when both are valid, and until then a hint names what is
 * missing.
 */
import { useState } from 'react';
import { centimosDeTexto, formatoEuros } from '../../../comun/dinero.ts';
import { Campo, Entrada } from '../Campo.tsx';
import { ModalFormulario } from '../ModalFormulario.tsx';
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
const precioLibreDeTexto = (texto: string): number | null =>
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
  // Spaces alone do not count as a description.
  const texto = que.trim();
  const precio = precioLibreDeTexto(cuanto);
  // The price is compared with null because 0 is a valid price and is falsy. Being a constant,
  // this check also lets TypeScript treat precio as a number wherever it holds.
  const valido = texto !== '' && precio !== null;

  return (
    <ModalFormulario
      titulo={producto.nombre}
      enviar={valido ? `${titulo} · ${formatoEuros(precio)}` : titulo}
      listo={valido}
      alEnviar={() => valido && onConfirmar({ texto, precio })}
      alCerrar={onCancelar}
      className={estilos.formulario}
    >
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
        {!valido && (texto || cuanto) && (texto ? 'Escribe el precio (por ejemplo 1,75)' : 'Escribe qué es')}
      </p>
    </ModalFormulario>
  );
}
