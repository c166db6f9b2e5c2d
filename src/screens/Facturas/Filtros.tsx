/*
 * Draws the filters other than the dates: type, payment method, series, customer and free search.
 * It holds no state: each control shows its value from filtros and reports only its own field, and
 * the parent merges that with the rest.
 */
import type { FiltrosDeFacturas } from '../../../comun/tipos/listasFacturas.ts';
import { Buscador } from '../../components/Buscador.tsx';
import { Campo, Entrada } from '../../components/Campo.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { FORMAS_PAGO } from '../../utils/facturas/textos.ts';
import estilos from './FacturasScreen.module.css';

/**
 * The last two options are states of an invoice and not kinds, but they share this one field, so a
 * kind and a state can't be filtered at the same time. The empty value removes the filter.
 */
const TIPOS_FILTRO_FACTURA = [
  { value: '', label: 'Todos' },
  { value: 'simplificada', label: 'Simplificadas (tickets)' },
  { value: 'completa', label: 'Completas (con datos del cliente)' },
  { value: 'rectificativa', label: 'Correcciones (rectificativas)' },
  { value: 'anulada', label: 'Anuladas' },
  { value: 'modificada', label: 'Modificadas (sustituidas por otra)' },
];

interface PropsDeFiltros {
  /**
   * Must be updated by the parent after each change, or the inputs would go on showing the old
   * value.
   */
  filtros: FiltrosDeFacturas;
  /**
   * Receives one changed field, never the full set.
   */
  alCambiar(cambio: Partial<FiltrosDeFacturas>): void;
}

/**
 * The series is turned into capitals as it is typed, so "ab" is reported as "AB", and the input
 * takes three characters at most. The "Todas" option is added in front of FORMAS_PAGO to give the
 * payment filter its empty value.
 */
export const OtrosFiltros = ({ filtros, alCambiar }: PropsDeFiltros) => (
  <div className={estilos.filtros}>
    <Campo rotulo="Tipo">
      <SelectorTactil
        ariaLabel="Tipo"
        opciones={TIPOS_FILTRO_FACTURA}
        value={filtros.tipo}
        onChange={(tipo) => alCambiar({ tipo })}
      />
    </Campo>
    <Campo rotulo="Forma de pago">
      <SelectorTactil
        ariaLabel="Forma de pago"
        opciones={[{ value: '', label: 'Todas' }, ...FORMAS_PAGO]}
        value={filtros.forma_pago}
        onChange={(forma_pago) => alCambiar({ forma_pago })}
      />
    </Campo>
    <Campo rotulo="Serie">
      <Entrada
        placeholder="Todas"
        maxLength={3}
        value={filtros.serie}
        onChange={({ target }) => alCambiar({ serie: target.value.toUpperCase() })}
      />
    </Campo>
    <Campo rotulo="Cliente">
      <Entrada
        placeholder="Nombre o NIF"
        value={filtros.cliente}
        onChange={({ target }) => alCambiar({ cliente: target.value })}
      />
    </Campo>
    <Campo rotulo="Buscar (número, NIF, nombre o pedido)">
      <Buscador
        aria-label="Buscar (número, NIF, nombre o pedido)"
        placeholder="A-2026-00012, R12345674, Ana, 42…"
        value={filtros.q}
        alCambiar={(q) => alCambiar({ q })}
      />
    </Campo>
  </div>
);
