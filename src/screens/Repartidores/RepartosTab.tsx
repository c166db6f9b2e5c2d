/*
 * Shows the deliveries of a range of days with filters, totals, a summary by driver and a sortable
 * table. The days drive usarRepartos, and its rows pass through the search, the filters and the
 * sort to become the one list that the totals, the table, the export and the deletion all share.
 * Filters and order are applied here on the loaded rows, so changing them does not change the days
 * asked for.
 */
import { Download } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { FilaDeReparto } from '../../../comun/tipos/pedido.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { BotonRefrescar } from '../../components/BotonRefrescar.tsx';
import { BotonBorrarColumna } from '../../components/pedido/BotonBorrarColumna.tsx';
import { Tabla } from '../../components/Tabla.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import { fechaHoy } from '../../utils/fechas.ts';
import { guardarArchivo } from '../../utils/guardarArchivo.ts';
import { type Orden, ordenarFilas } from '../../utils/ordenarFilas.ts';
import { filtrarPedidos } from '../../utils/pedido/busquedaPedidos.ts';
import { COLUMNAS_REPARTOS } from './columnasRepartos.tsx';
import { FiltrosDeRepartos } from './FiltrosDeRepartos.tsx';
import { contarFiltrosRepartos, FILTROS_REPARTOS_VACIOS, filtrarRepartos, TODOS } from './filtrosRepartos.ts';
import estilos from './Repartos.module.css';
import { nombresRepartidores, repartosACsv } from './resumenRepartos.ts';
import { PorRepartidor, TotalesDeRepartos } from './TotalesDeRepartos.tsx';
import { usarRepartos } from './usarRepartos.ts';

/** Rows drawn at a time: a month of them would freeze the screen at every reload. Sums and export take them all. */
const FILAS_POR_TANDA = 200;

interface PropsDeRepartos {
  busqueda: string;
  onEditar(id: number): void;
  onBorrar(repartos: readonly FilaDeReparto[]): void;
}

/** Every delivery order of some days, in any state, with what they add up to. */
export function RepartosTab({ busqueda, onEditar, onBorrar }: PropsDeRepartos) {
  // The initial value is a function so that today's date is worked out on mount and not on each
  // render.
  const [dias, ponerDias] = useState(() => ({ desde: fechaHoy(), hasta: fechaHoy() }));
  // What the user chose, which may differ from the filters in force: see filtros below.
  const [elegidos, ponerFiltros] = useState(FILTROS_REPARTOS_VACIOS);
  const [orden, ponerOrden] = useState<Orden>({ columna: 'fecha', sentido: 'desc' });
  // The text of the error that was dismissed. The banner returns when a different one arrives; the
  // same text stays hidden until the refresh button clears this.
  const [errorVisto, ponerErrorVisto] = useState('');
  const { desde, hasta } = dias;
  // While alDia is false, the rows may still belong to the days chosen before.
  const { repartos, error, alDia, recargar } = usarRepartos(dias);

  // Filtering and sorting run again only when the rows, the choices, the search or the order
  // change, not when a banner is dismissed.
  const { filtros, vistos } = useMemo(() => {
    // The choice of a driver who has nothing in these days is kept for when he has.
    const filtros = nombresRepartidores(repartos).includes(elegidos.repartidor)
      ? elegidos
      : { ...elegidos, repartidor: TODOS };
    // Sorting in place does no harm to the loaded rows, because filtrarRepartos ends in a filter
    // and so returns a new array. Highest id first is the order that ordenarFilas starts from.
    const nuevosPrimero = filtrarRepartos(filtrarPedidos(repartos, busqueda), filtros).sort(
      (a, b) => b.id - a.id,
    );
    // A column without a sort key, or an unknown id, gives undefined, and the rows then keep the
    // order by id.
    const clave = COLUMNAS_REPARTOS.find(({ id }) => id === orden.columna)?.clave;
    return {
      filtros,
      vistos: clave ? ordenarFilas(nuevosPrimero, clave, orden.sentido) : nuevosPrimero,
    };
  }, [repartos, elegidos, busqueda, orden]);
  // What is on show while other days load is neither exported under their name nor deleted.
  const disponibles = alDia ? vistos.length : 0;

  return (
    <>
      <FiltrosDeRepartos
        {...{ dias, ponerDias, filtros, repartos }}
        onCambiar={(cambio) => ponerFiltros({ ...elegidos, ...cambio })}
      >
        <BotonRefrescar
          onClick={() => {
            // Cleared before reloading, so that the same failure shows again if it repeats.
            ponerErrorVisto('');
            return recargar();
          }}
        />
        <Boton
          icono={Download}
          title="Exportar los repartos a CSV"
          disabled={!disponibles}
          onClick={() =>
            guardarArchivo(
              `repartos_${desde === hasta ? desde : `${desde}_a_${hasta}`}.csv`,
              repartosACsv(vistos),
            )
          }
        >
          CSV
        </Boton>
        <BotonBorrarColumna cuantos={disponibles} columna="Repartos" onBorrar={() => onBorrar(vistos)} />
      </FiltrosDeRepartos>
      {error && error !== errorVisto && (
        <Banda tipo="mal" alCerrar={() => ponerErrorVisto(error)}>
          {error}
        </Banda>
      )}
      <div className={estilos.cuerpo}>
        <TotalesDeRepartos
          repartos={vistos}
          filtrados={contarFiltrosRepartos(filtros).todos > 0 || busqueda.trim() !== ''}
        />
        {busqueda.trim() && (
          <p className={estilos.nota}>También filtra la búsqueda de arriba: «{busqueda.trim()}».</p>
        )}
        <PorRepartidor repartos={vistos} />
        <Tabla
          etiqueta="Repartos"
          className={estilos.lista}
          columnas={COLUMNAS_REPARTOS}
          filas={vistos}
          primeraTanda={FILAS_POR_TANDA}
          claveDeFila={({ id }) => id}
          claseDeFila={({ estado }) => estado === 'cancelado' && estilos.cancelado}
          orden={orden}
          alOrdenar={ponerOrden}
          alTocarFila={({ id }) => onEditar(id)}
        />
        {!alDia && !error && <Vacio cargando>Cargando los repartos…</Vacio>}
        {alDia && vistos.length === 0 && (
          <Vacio>
            {repartos.length
              ? 'Ningún pedido coincide con los filtros.'
              : 'No hay pedidos a domicilio en este rango de fechas.'}
          </Vacio>
        )}
      </div>
    </>
  );
}
