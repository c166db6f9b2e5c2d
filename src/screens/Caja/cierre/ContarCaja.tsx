/*
 * Draws notes and coins as two tables with amounts and totals, either editable for a count in
 * progress or fixed for a saved one. Both forms share `TablaRecuento` and differ in what they put
 * in the units cell. The editable one keeps no state: it gets the written texts, and each
 * keystroke hands a new set to the parent.
 */
import type { KeyboardEvent, ReactNode } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import {
  BILLETES,
  type FilaDeRecuento,
  MONEDAS,
  type RecuentoDetallado,
} from '../../../../comun/tipos/caja.ts';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { sumar } from '../textosCaja.ts';
import estilos from './cierre.module.css';
import { type Escrito, textoValorCaja, unidadesContadas } from './recuento.ts';

interface PropsDeContar {
  /**
   * Raw texts by face value in cents, so that a wrong entry can stay visible in its field.
   */
  escrito: Escrito;
  onChange(escrito: Escrito): void;
  /** Fields that Enter reaches after the coins. */
  children?: ReactNode;
}

/** A field for each note and coin. */
export function ContarCaja({ escrito, onChange, children }: PropsDeContar) {
  // Builds the rows for one kind of money from its list of face values, so an untouched value
  // still gets a row.
  const tabla = (titulo: string, plural: string, valores: readonly number[]) => (
    <TablaRecuento
      {...{ titulo, plural }}
      filas={valores.map((valor) => {
        // Null marks text that is no valid quantity: the field shows an error, and here it counts
        // as zero to keep the total a number.
        const unidades = unidadesContadas(escrito[valor]) ?? 0;
        // Three notes of 2000 cents make 6000.
        return { valor, unidades, importe: valor * unidades };
      })}
      celda={({ valor }) => (
        <EntradaNumero
          entero
          aria-label={`${plural} de ${textoValorCaja(valor)}`}
          error={unidadesContadas(escrito[valor]) === null}
          value={escrito[valor] ?? ''}
          onChange={(texto) => onChange({ ...escrito, [valor]: texto })}
          seReemplaza
        />
      )}
    />
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears the keys of its fields.
    <div className={estilos.dos} onKeyDown={siguienteCampoRecuento}>
      {tabla('Billete', 'Cuántos', BILLETES)}
      {tabla('Moneda', 'Cuántas', MONEDAS)}
      {children}
    </div>
  );
}

/**
 * Uses the amounts saved with the count instead of multiplying again.
 */
export const RecuentoGuardado = ({ recuento }: { recuento: RecuentoDetallado }) => (
  <div className={estilos.dos}>
    <TablaRecuento
      titulo="Billete"
      plural="Unid."
      filas={recuento.billetes}
      celda={({ unidades }) => unidades}
    />
    <TablaRecuento
      titulo="Moneda"
      plural="Unid."
      filas={recuento.monedas}
      celda={({ unidades }) => unidades}
    />
  </div>
);

interface PropsDeTabla {
  titulo: string;
  plural: string;
  filas: readonly FilaDeRecuento[];
  /**
   * The only part that varies: an input while counting, a plain number afterwards.
   */
  celda(fila: FilaDeRecuento): ReactNode;
}

const TablaRecuento = ({ titulo, plural, filas, celda }: PropsDeTabla) => (
  <table className={estilos.recuento}>
    <thead>
      <tr>
        <th>{titulo}</th>
        <th>{plural}</th>
        <th>Importe</th>
      </tr>
    </thead>
    <tbody>
      {filas.map((fila) => (
        <tr key={fila.valor}>
          <td>
            <b>{textoValorCaja(fila.valor)}</b>
          </td>
          <td>{celda(fila)}</td>
          <td>{fila.importe ? formatoEuros(fila.importe) : '—'}</td>
        </tr>
      ))}
    </tbody>
    <tfoot>
      <tr>
        <td colSpan={2}>Total {titulo.toLowerCase()}s</td>
        <td>{formatoEuros(sumar(filas, ({ importe }) => importe))}</td>
      </tr>
    </tfoot>
  </table>
);

/** Enter goes on to the next field and leaves the last one; it never sends anything. */
function siguienteCampoRecuento(evento: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = evento;
  if (key !== 'Enter' || !(target instanceof HTMLInputElement)) return;
  // Stops the browser's own response to Enter, such as submitting a surrounding form.
  evento.preventDefault();
  // Read from the page at each press, in document order: notes, coins, then any fields passed as
  // children.
  const campos = [...currentTarget.querySelectorAll('input')];
  // Past the last field this is undefined; with 15 fields, the one at index 14 looks for index 15
  // and loses the focus.
  const siguiente = campos[campos.indexOf(target) + 1];
  if (siguiente) siguiente.focus();
  else target.blur();
}
