/*
 * Edits the lines of an invoice as rows of fields and shows the totals beneath. It holds no state:
 * each edit, addition or removal builds a new array for `alCambiar`, and the change is seen once
 * the parent passes it back in `filas`. The totals also come from the parent, so nothing is
 * calculated or validated here.
 */
import { Plus, X } from 'lucide-react';
import { Fragment } from 'react';
import type { TotalesDeFactura } from '../../../comun/calculoFactura.ts';
import { formatoEurosAgrupado as euros } from '../../../comun/dinero.ts';
import { FILA_NUEVA, type FilaEscrita } from '../../utils/facturas/lineasEscritas.ts';
import { Boton } from '../Boton.tsx';
import { Entrada } from '../Campo.tsx';
import { EntradaNumero } from '../EntradaNumero.tsx';
import { SelectorTactil } from '../SelectorTactil.tsx';
import estilos from './LineasDeFactura.module.css';

/**
 * The rates offered in each row. A row's own rate joins them when it is not among them: `5` gives
 * 21, 10, 4, 0 and 5, while the Set keeps `10` from appearing twice.
 */
const IVAS_LINEA = ['21', '10', '4', '0'];

/**
 * `clave` identifies a row on screen while its texts change, so it has to be unique within the
 * array. Contents would not do: two new rows are equal.
 */
export type Fila = FilaEscrita & { clave: number };

interface PropsDeLineas {
  filas: readonly Fila[];
  totales: TotalesDeFactura;
  alCambiar(filas: Fila[]): void;
}

/**
 * The remove button is disabled when one row is left, so the list cannot be emptied from here.
 */
export function LineasDeFactura({ filas, totales, alCambiar }: PropsDeLineas) {
  // The new key is one more than that of the last row. Rows are added at the end and not reordered
  // here, so the last key is the highest: after 0, 1 and 3 comes 4. With no rows it starts at 1.
  const anadir = () => alCambiar([...filas, { ...FILA_NUEVA, clave: (filas.at(-1)?.clave ?? 0) + 1 }]);
  return (
    <>
      <div className={estilos.lineas}>
        <div className={estilos.titulos} aria-hidden>
          {['Descripción', 'Cant.', 'Precio (IVA incl.)', 'Descuento €', 'IVA', ''].map((titulo) => (
            <span key={titulo}>{titulo}</span>
          ))}
        </div>
        {filas.map((fila) => {
          // Makes the change handler of one field. The row is found by identity, so `fila` must be
          // an object of the current array; the other rows pass through as the same objects.
          const poner = (campo: keyof FilaEscrita) => (texto: string) =>
            alCambiar(filas.map((otra) => (otra === fila ? { ...fila, [campo]: texto } : otra)));
          return (
            <div key={fila.clave} className={estilos.fila}>
              <Entrada
                aria-label="Descripción"
                placeholder="Producto o concepto"
                maxLength={200}
                value={fila.descripcion}
                onChange={(evento) => poner('descripcion')(evento.target.value)}
              />
              <EntradaNumero aria-label="Cantidad" value={fila.cantidad} onChange={poner('cantidad')} />
              <EntradaNumero
                aria-label="Precio con IVA"
                placeholder="0,00"
                value={fila.precio}
                onChange={poner('precio')}
              />
              <EntradaNumero
                aria-label="Descuento"
                placeholder="0,00"
                value={fila.descuento}
                onChange={poner('descuento')}
              />
              <SelectorTactil
                ariaLabel="IVA"
                opciones={[...new Set([...IVAS_LINEA, fila.iva])].map((value) => ({
                  value,
                  label: `${value} %`,
                }))}
                value={fila.iva}
                onChange={poner('iva')}
              />
              <Boton
                tono="llano"
                icono={X}
                aria-label="Quitar la línea"
                disabled={filas.length === 1}
                onClick={() => alCambiar(filas.filter((otra) => otra !== fila))}
              />
            </div>
          );
        })}
      </div>
      <div className={estilos.debajo}>
        <Boton icono={Plus} onClick={anadir}>
          Añadir línea
        </Boton>
        <section className={estilos.totales} aria-label="Totales">
          {totales.desglose.map(({ tipo, base, cuota }) => (
            <Fragment key={tipo}>
              <span>Base al {tipo} %</span>
              <span>{euros(base)}</span>
              <span>IVA al {tipo} %</span>
              <span>{euros(cuota)}</span>
            </Fragment>
          ))}
          <b>Total</b>
          <b>{euros(totales.total)}</b>
        </section>
      </div>
    </>
  );
}
