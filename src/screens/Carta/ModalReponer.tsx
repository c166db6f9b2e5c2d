/*
 * Asks for a number of units and adds it to a product's stock. The typed text is the only state;
 * the number is worked out from it on each render and decides whether the form can be sent and
 * which error shows.
 */
import { useState } from 'react';
import { numeroDeTexto } from '../../../comun/numeros.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { Campo } from '../../components/Campo.tsx';
import { EntradaNumero } from '../../components/EntradaNumero.tsx';
import { ModalFormulario } from '../../components/ModalFormulario.tsx';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../utils/usarAccion.ts';

interface PropsDeReponer {
  producto: ProductoCompleto;
  alTerminar(): unknown;
  alCerrar(): void;
}

export function ModalReponer({
  producto: { id, nombre, stock_actual },
  alTerminar,
  alCerrar,
}: PropsDeReponer) {
  // Kept as text so that unfinished input, such as a lone minus sign, can stay in the field.
  const [texto, ponerTexto] = useState('100');
  const { ocupado, error, ejecutar } = usarAccion();
  // Three outcomes matter: "-3" gives -3 and can be sent; a blank field counts as 0, which blocks
  // sending without an error; unreadable text gives null, which blocks it and shows the hint. The
  // amount is a change to the stock, not the new total.
  const unidades = numeroDeTexto(texto.trim() || '0');
  return (
    <ModalFormulario
      {...{ ocupado, alCerrar }}
      titulo="Reponer"
      enviar="Reponer"
      listo={Boolean(unidades)}
      alEnviar={() =>
        ejecutar(() => clienteApi.ajustarStockProducto(id, unidades ?? 0).then(() => alTerminar()))
      }
    >
      <Campo
        rotulo={`Unidades a añadir al stock de "${nombre}" (stock actual: ${stock_actual ?? 0}). Usa un número negativo para descontar.`}
        error={unidades === null ? 'Escribe un número, como 24 o -3.' : error}
      >
        <EntradaNumero entero conSigno data-foco value={texto} onChange={ponerTexto} seReemplaza />
      </Campo>
    </ModalFormulario>
  );
}
