/*
 * Draws the filters of the deliveries list in two rows, the second one opened on demand. It holds
 * no filter values itself: each control shows what the parent passes in and reports a change of
 * its own key through onCambiar, while the days travel apart through ponerDias. The choices of
 * driver and origin come from the loaded deliveries, so they offer only what can be found there.
 */
import { FunnelX, SlidersHorizontal } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { errorDeImporte } from '../../../comun/dinero.ts';
import type { FilaDeReparto } from '../../../comun/tipos/pedido.ts';
import { Boton } from '../../components/Boton.tsx';
import { Campo, Entrada } from '../../components/Campo.tsx';
import { CamposDeDias } from '../../components/CamposDeDias.tsx';
import { EntradaDigitos, EntradaNumero } from '../../components/EntradaNumero.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { arrastrando, type RangoDeDias } from '../../utils/rangoDeDias.ts';
import { contarFiltrosRepartos, FILTROS_REPARTOS_VACIOS, type Filtros, TODOS } from './filtrosRepartos.ts';
import estilos from './Repartos.module.css';
import {
  ESTADOS_REPARTO,
  FORMAS_COBRO_REPARTO,
  nombresRepartidores,
  ORIGENES_PEDIDO,
} from './resumenRepartos.ts';

type Opciones = readonly (readonly [value: string, label: string])[];

interface PropsDeFiltros {
  dias: RangoDeDias;
  ponerDias(dias: RangoDeDias): void;
  filtros: Filtros;
  /**
   * Gets only the keys that changed, so the parent has to merge them into the current filters.
   */
  onCambiar(cambio: Partial<Filtros>): void;
  /** All that are loaded: their drivers and origins are the choices. */
  repartos: readonly FilaDeReparto[];
  /** The buttons that end the first row. */
  children: ReactNode;
}

/**
 * Zero gives an empty text, so a button never reads '(0)'; 3 gives ' (3)'.
 */
const entreParentesis = (cuantos: number): string => (cuantos ? ` (${cuantos})` : '');

export function FiltrosDeRepartos({
  dias,
  ponerDias,
  filtros,
  onCambiar,
  repartos,
  children,
}: PropsDeFiltros) {
  // Closing the second row only hides it. Its filters stay in force, which is why the button
  // carries their count.
  const [conMas, ponerConMas] = useState(false);
  const enUso = contarFiltrosRepartos(filtros);
  // One entry per origin, in the order they first appear.
  const origenes = [...new Set(repartos.map(({ origen }) => origen))];

  // The value and handler for controls that report the text itself, ready to be spread into them.
  const de = (clave: keyof Filtros) => ({
    value: filtros[clave],
    onChange: (valor: string) => onCambiar({ [clave]: valor }),
  });
  // An unreadable amount is still handed to the parent, so the user can go on typing; the error is
  // shown beside it.
  const importe = (clave: 'importeMin' | 'importeMax', rotulo: string, placeholder: string) => {
    const error = errorDeImporte(filtros[clave]);
    return (
      <Campo rotulo={rotulo} error={error}>
        <EntradaNumero {...{ placeholder, error }} {...de(clave)} />
      </Campo>
    );
  };
  const elegir = (clave: keyof Filtros, rotulo: string, opciones: Opciones, ariaLabel = rotulo) => (
    <Campo rotulo={rotulo}>
      <SelectorTactil
        ariaLabel={ariaLabel}
        opciones={opciones.map(([value, label]) => ({ value, label }))}
        {...de(clave)}
      />
    </Campo>
  );
  // Does not use de, since this input reports an event and not the text.
  const hora = (clave: keyof Filtros, rotulo: string) => (
    <Campo rotulo={rotulo}>
      <Entrada
        type="time"
        value={filtros[clave]}
        onChange={({ target }) => onCambiar({ [clave]: target.value })}
      />
    </Campo>
  );

  return (
    <>
      <div className={estilos.filtros}>
        <CamposDeDias
          valor={dias}
          desde={{ max: dias.hasta }}
          hasta={{ min: dias.desde }}
          onChange={(nuevos, cambiado) => nuevos[cambiado] && ponerDias(arrastrando(nuevos, cambiado))}
        />
        {elegir('repartidor', 'Repartidor', [
          [TODOS, 'Todos'],
          ...nombresRepartidores(repartos).map((nombre) => [nombre, nombre || 'Sin repartidor'] as const),
        ])}
        {elegir('estado', 'Estado', [['', 'Todos'], ...Object.entries(ESTADOS_REPARTO)])}
        {elegir('pago', 'Pago', [['', 'Todos'], ...Object.entries(FORMAS_COBRO_REPARTO)], 'Forma de pago')}
        <Boton
          icono={SlidersHorizontal}
          title="Más filtros"
          pulsado={conMas}
          onClick={() => ponerConMas(!conMas)}
        >
          Más{entreParentesis(enUso.deMas)}
        </Boton>
        <Boton
          icono={FunnelX}
          title="Quitar filtros"
          aria-label="Quitar filtros"
          disabled={!enUso.todos}
          onClick={() => onCambiar(FILTROS_REPARTOS_VACIOS)}
        >
          {entreParentesis(enUso.todos)}
        </Boton>
        <div className={estilos.herramientas}>{children}</div>
      </div>
      {conMas && (
        <div className={estilos.filtros}>
          {elegir('propina', 'Propina', [
            ['', 'Todas'],
            ['con', 'Con propina'],
            ['sin', 'Sin propina'],
          ])}
          {elegir(
            'origen',
            'Origen del pedido',
            [['', 'Todos'], ...origenes.map((origen) => [origen, ORIGENES_PEDIDO[origen]] as const)],
            'Origen',
          )}
          {importe('importeMin', 'Importe desde (€)', '0')}
          {importe('importeMax', 'Importe hasta (€)', 'sin límite')}
          <Campo rotulo="Fuera al menos (min)">
            <EntradaDigitos placeholder="0" {...de('fueraMin')} />
          </Campo>
          {hora('horaDesde', 'Hora desde')}
          {hora('horaHasta', 'Hora hasta')}
        </div>
      )}
    </>
  );
}
