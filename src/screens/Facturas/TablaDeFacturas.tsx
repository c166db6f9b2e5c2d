/*
 * Draws the invoices as a sortable table with a column of checkboxes in front. Rows, marks and the
 * handlers for marking come from the list object passed in, while the sort order and what opening
 * does belong to the parent, so nothing here keeps state of its own. A press on a row opens its
 * invoice; a press in a checkbox stops before it reaches the row.
 */
import { type InputHTMLAttributes, useMemo } from 'react';
import { fechaES } from '../../../comun/dias.ts';
import { formatoEurosAgrupado as euros } from '../../../comun/dinero.ts';
import { conPuntos } from '../../../comun/textos.ts';
import { claseDeFactura } from '../../../comun/textosFactura.ts';
import type { FacturaDeLista } from '../../../comun/tipos/listasFacturas.ts';
import { EtiquetaTipoFactura } from '../../components/facturas/EtiquetaTipoFactura.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { clases } from '../../utils/clases.ts';
import { nombreFormaPago } from '../../utils/facturas/textos.ts';
import type { Orden } from '../../utils/ordenarFilas.ts';
import estilos from './TablaDeFacturas.module.css';
import type { ListaDeFacturas } from './usarListaDeFacturas.ts';

const CIFRA = { cifra: true, primero: 'desc' } as const;

const COLUMNAS_FACTURAS: readonly Columna<FacturaDeLista>[] = [
  {
    id: 'fecha',
    titulo: 'Fecha',
    primero: 'desc',
    // The key is text, so the number is padded to eight digits to order invoices of one date: 9
    // becomes 00000009 and stays before 00000010, where a bare "9" would come after "10".
    clave: ({ fecha, numero }) => `${fecha}|${String(numero).padStart(8, '0')}`,
    celda: ({ fecha }) => fechaES(fecha),
  },
  {
    id: 'numero',
    titulo: 'Número',
    clave: ({ numero_texto }) => numero_texto,
    // Its press goes up to the row, which opens the invoice.
    celda: ({ numero_texto }) => (
      <button type="button" className={estilos.numero}>
        {numero_texto}
      </button>
    ),
  },
  {
    id: 'tipo',
    titulo: 'Tipo',
    clave: claseDeFactura,
    celda: (factura) => <EtiquetaTipoFactura factura={factura} />,
  },
  {
    id: 'cliente',
    titulo: 'Cliente',
    // A blank sorts before every name, where no value at all would always go last.
    clave: ({ cliente_nombre }) => cliente_nombre || ' ',
    // The name decides: without one the cell shows a dash, even if there is a tax number.
    celda: ({ cliente_nombre: nombre, cliente_nif: nif }) =>
      nombre ? conPuntos(nombre, nif) : <span className={estilos.noSuma}>—</span>,
  },
  { id: 'base', titulo: 'Base', ...CIFRA, clave: ({ base }) => base, celda: ({ base }) => euros(base) },
  { id: 'iva', titulo: 'IVA', ...CIFRA, clave: ({ iva }) => iva, celda: ({ iva }) => euros(iva) },
  {
    id: 'total',
    titulo: 'Total',
    ...CIFRA,
    clave: ({ total }) => total,
    celda: ({ total }) => <b>{euros(total)}</b>,
  },
  {
    id: 'forma_pago',
    titulo: 'Pago',
    clave: ({ forma_pago }) => nombreFormaPago(forma_pago),
    celda: ({ forma_pago }) => nombreFormaPago(forma_pago),
  },
  {
    id: 'pedido',
    titulo: 'Pedido',
    ...CIFRA,
    // An invoice with neither an order number nor an order id sorts as 0, while its cell shows a
    // dash.
    clave: ({ pedido_numero, pedido_id }) => pedido_numero ?? pedido_id ?? 0,
    celda: ({ pedido_numero, pedido_id }) => pedido_numero ?? pedido_id ?? '—',
  },
];

interface PropsDeTabla {
  lista: ListaDeFacturas;
  orden: Orden;
  alOrdenar(orden: Orden): void;
  alAbrir(id: number): void;
}

export function TablaDeFacturas({ lista, orden, alOrdenar, alAbrir }: PropsDeTabla) {
  // Asked twice for each row, by its checkbox and by its class, so a set saves a scan of the marks
  // each time.
  const marcadas = useMemo(() => new Set(lista.marcadas.map(({ id }) => id)), [lista.marcadas]);
  // Built on each render, unlike the other columns, because its header and cells read the current
  // list. The header box is off while all are being marked or when the query finds nothing.
  const marcas: Columna<FacturaDeLista> = {
    id: 'marca',
    titulo: (
      <Casilla
        aria-label="Marcar o desmarcar todas las facturas"
        title="Marcar o desmarcar todas"
        checked={lista.todasMarcadas}
        disabled={lista.marcandoTodas || !lista.total}
        onChange={lista.todasMarcadas ? lista.desmarcar : lista.marcarTodas}
      />
    ),
    celda: (factura) => (
      <Casilla
        aria-label={`Marcar la factura ${factura.numero_texto}`}
        checked={marcadas.has(factura.id)}
        onChange={({ target }) => lista.marcar(factura, target.checked)}
      />
    ),
  };
  // toSorted works on a copy, so the array held in the hook's state is not reordered in place.
  return (
    <Tabla
      etiqueta="Facturas"
      className={estilos.tabla}
      columnas={[marcas, ...COLUMNAS_FACTURAS]}
      // Rows that a column finds equal keep this order, in both directions.
      filas={lista.facturas.toSorted((a, b) => b.id - a.id)}
      claveDeFila={({ id }) => id}
      claseDeFila={({ id, estado }) =>
        clases(estado !== 'emitida' && estilos.noSuma, marcadas.has(id) && estilos.marcada)
      }
      // The list comes in pages of its own.
      primeraTanda={Number.POSITIVE_INFINITY}
      {...{ orden, alOrdenar }}
      alTocarFila={({ id }) => alAbrir(id)}
    />
  );
}

/**
 * The stop sits on the label because a press on its edge, outside the box, counts too. The click
 * that the browser then passes on to the input also bubbles through here.
 */
const Casilla = (props: InputHTMLAttributes<HTMLInputElement>) => (
  // biome-ignore lint/a11y/useKeyWithClickEvents: it only keeps the press from opening the row.
  <label className={estilos.casilla} onClick={(evento) => evento.stopPropagation()}>
    <input type="checkbox" {...props} />
  </label>
);
