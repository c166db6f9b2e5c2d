/*
 * Lists the close-outs that match a filter in a table, with totals, an export and the detail of
 * the one touched. The selection is an id looked up in the loaded list, so a reload refreshes the
 * open detail, and it goes away if its close-out is no longer there. Load errors and export errors
 * share one banner. Rows are shown in the order the server gives them.
 */
import { Lock } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { CierreCaja, DiasDeCaja } from '../../../../comun/tipos/caja.ts';
import { TODAS } from '../../../../comun/tipos/equipo.ts';
import { BandaDeError } from '../../../components/BandaDeError.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { BotonExportar } from '../../../components/BotonExportar.tsx';
import { type Columna, Tabla } from '../../../components/Tabla.tsx';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { traerALaVista } from '../../../utils/traerALaVista.ts';
import { usarError } from '../../../utils/usarError.ts';
import comunes from '../caja.module.css';
import { Diferencia, Panel } from '../piezas.tsx';
import { type NombreEquipo, sumar } from '../textosCaja.ts';
import estilos from './cierre.module.css';
import { DetalleCierre } from './DetalleCierre.tsx';

interface PropsDeLista {
  /** Another one needs another `key`. */
  filtro: DiasDeCaja;
  nombreEquipo: NombreEquipo;
  /**
   * Closing is not done from this list, so the button hands over to the parent.
   */
  onIrAHoy(): void;
}

/** The close-outs of some days, newest first. */
export function ListaCierres({ filtro, nombreEquipo, onIrAHoy }: PropsDeLista) {
  // Loads again when a till is closed, so a new close-out that fits the filter turns up by itself.
  const { datos, cargando, ...carga } = usarDatos((api) => api.getCierresCaja(filtro), {
    eventos: ['caja:cerrada'],
  });
  const { error, ponerError } = usarError(carga.error);
  // Null when no detail is open.
  const [idElegido, elegir] = useState<number | null>(null);
  const cierres = datos ?? [];
  const elegido = cierres.find(({ id }) => id === idElegido);
  // A footer for a single row would only repeat it.
  const conTotal = cierres.length > 1;
  // Builds a column for one of the two stored amounts, so cells and footer cannot draw on
  // different fields. Amounts of 10000 and 5050 cents give a footer of 15050.
  const importe = (id: 'efectivo_esperado' | 'efectivo_contado', titulo: string): Columna<CierreCaja> => ({
    id,
    titulo,
    cifra: true,
    celda: (cierre) => formatoEuros(cierre[id]),
    pie: conTotal ? formatoEuros(sumar(cierres, (cierre) => cierre[id])) : undefined,
  });
  // Used only when the filter covers all the tills; for a single one the column would say the same
  // in each row.
  const deCaja: Columna<CierreCaja> = { id: 'caja', titulo: 'Caja', celda: ({ caja }) => nombreEquipo(caja) };
  const columnas: Columna<CierreCaja>[] = [
    {
      id: 'cerrada',
      titulo: 'Cerrada',
      // Its touch is the row's.
      celda: ({ id, hasta }) => (
        <Boton tono="llano" className={estilos.nombre} aria-expanded={id === idElegido}>
          {fechaHoraServidor(hasta)}
        </Boton>
      ),
      pie: conTotal ? `Total (${cierres.length})` : undefined,
    },
    ...(filtro.caja === TODAS ? [deCaja] : []),
    importe('efectivo_esperado', 'Debería haber'),
    importe('efectivo_contado', 'Contado'),
    {
      id: 'diferencia',
      titulo: 'Diferencia',
      cifra: true,
      // The differences are added with their sign, so 200 cents over in one close-out and 200
      // short in another give a total of zero. A zero footer therefore does not mean that each one
      // balanced.
      celda: ({ descuadre }) => <Diferencia centimos={descuadre} />,
      pie: conTotal ? <Diferencia centimos={sumar(cierres, ({ descuadre }) => descuadre)} /> : undefined,
    },
  ];
  // Touching the open row again closes its detail. The empty text needs `datos`, so a failed first
  // load shows its error without also claiming that no till was closed. The detail's wrapper is
  // keyed by id, so choosing another row mounts a new element, and its `ref` runs again to bring
  // it into view.
  return (
    <>
      <Panel
        titulo="Cierres de caja"
        icono={Lock}
        ayuda="Toca un cierre para ver su detalle."
        acciones={
          <>
            <Boton onClick={onIrAHoy}>Ir a hoy para cerrar</Boton>
            <BotonExportar pedir={() => clienteApi.getCsvCierres(filtro)} ponerError={ponerError}>
              Exportar a Excel
            </BotonExportar>
          </>
        }
      >
        <BandaDeError {...{ error, ponerError }} />
        <Tabla
          etiqueta="Cierres"
          className={comunes.tabla}
          columnas={columnas}
          filas={cierres}
          claveDeFila={({ id }) => id}
          claseDeFila={({ id }) => id === idElegido && comunes.elegida}
          alTocarFila={({ id }) => elegir(id === idElegido ? null : id)}
          vacia={cargando ? 'Cargando…' : datos && 'No se cerró la caja en esos días.'}
        />
      </Panel>
      {elegido && (
        <div key={elegido.id} ref={traerALaVista}>
          <DetalleCierre cierre={elegido} />
        </div>
      )}
    </>
  );
}
