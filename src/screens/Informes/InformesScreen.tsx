/*
 * Lets the user set a period, an order type and a till, and open a report from the catalogue.
 * These choices are kept with recordarEstado, and so is the open report, which decides between the
 * two views: with one set, the screen is its HojaInforme, and going back sets it to null. The
 * period comes from usarPeriodo, where typing a day ends the active shortcut. The catalogue's
 * buttons work only while the days are in order.
 */
import { fechaES } from '../../../comun/dias.ts';
import type { EntradaDeCatalogo } from '../../../comun/tipos/informe.ts';
import { Banda } from '../../components/Banda.tsx';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Campo } from '../../components/Campo.tsx';
import { CamposDeDias } from '../../components/CamposDeDias.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import piezas from '../../estilos/piezas.module.css';
import { recordarEstado } from '../../utils/memoria.ts';
import { usarConsulta } from '../../utils/servidor/usarConsulta.ts';
import { ATAJOS_PERIODO, FILTROS_TIPO_PEDIDO } from './filtrosDeInformes.ts';
import { HojaInforme } from './HojaInforme.tsx';
import estilos from './InformesScreen.module.css';
import { usarPeriodo } from './usarPeriodo.ts';

/** The list of reports with their period and filters, or the sheet of the one that is open. */
export function InformesScreen() {
  const { dias, atajo, elegirAtajo, teclear } = usarPeriodo();
  const [tipo, ponerTipo] = recordarEstado('informes_tipo', '');
  const [recordada, ponerCaja] = recordarEstado('informes_caja', '');
  const [abierto, abrir] = recordarEstado<EntradaDeCatalogo | null>('informes_abierto', null);
  const catalogo = usarConsulta((api) => api.getInformesCatalogo());
  // While the devices are unknown the remembered till goes on counting. Once they are known it
  // needs at least two tills, one of them the remembered one; with a single till the selector is
  // hidden and caja is blank.
  const equipos = usarConsulta((api) => api.getEquipos()).datos?.equipos;
  // A device counts as a till if it is the main one or has a till of its own.
  const cajas = equipos?.filter(({ principal, cajaPropia }) => principal || cajaPropia) ?? [];
  // A till that is no longer offered must not go on filtering unseen.
  const caja = !equipos || (cajas.length > 1 && cajas.some(({ id }) => id === recordada)) ? recordada : '';

  // Has to stay below the hooks above: React needs them to run in the same order in both views.
  if (abierto) {
    // A filter the report does not support is blanked, not forgotten: tipo and caja stay
    // remembered for the next report. With filtroTipo set and filtroCaja not, the report gets the
    // chosen type and a blank till.
    const filtros = { ...dias, tipo: abierto.filtroTipo ? tipo : '', caja: abierto.filtroCaja ? caja : '' };
    return <HojaInforme entrada={abierto} filtros={filtros} alVolver={() => abrir(null)} />;
  }

  // A missing start is tested on its own because an empty text sorts before any date and would
  // pass the comparison. Equal days are valid and give a report of one day.
  const valido = Boolean(dias.desde) && dias.desde <= dias.hasta;
  // With no catalogue and no load under way, a button offers to load it again, so a failed load
  // can be repeated from here.
  return (
    <section className={piezas.columnaPantalla}>
      <header className={estilos.titulo}>
        <h1>Informes y facturación</h1>
        <p className={piezas.nota}>
          Elige el periodo y abre un informe. Solo cuentan como venta los pedidos cobrados.
        </p>
      </header>
      <div className={estilos.filtros}>
        <div className={estilos.campos}>
          <CamposDeDias valor={dias} onChange={teclear} />
          <Campo rotulo="Pedidos">
            <SelectorTactil
              ariaLabel="Pedidos"
              value={tipo}
              onChange={ponerTipo}
              opciones={FILTROS_TIPO_PEDIDO}
            />
          </Campo>
          {cajas.length > 1 && (
            <>
              <Campo rotulo="Caja">
                <SelectorTactil
                  ariaLabel="Caja"
                  value={caja}
                  onChange={ponerCaja}
                  opciones={[
                    { value: '', label: 'Todas las cajas' },
                    ...cajas.map(({ id, nombre }) => ({ value: id, label: nombre })),
                  ]}
                />
              </Campo>
              <p className={piezas.nota}>
                Solo en los informes que se pueden filtrar por caja (Cierre, Cobros, Entradas y salidas de
                caja)
              </p>
            </>
          )}
        </div>
        <div className={estilos.atajos}>
          {ATAJOS_PERIODO.map(({ id, label }) => (
            <Boton key={id} pulsado={id === atajo} onClick={() => elegirAtajo(id)}>
              {label}
            </Boton>
          ))}
        </div>
        {valido ? (
          <p>
            Periodo: <b>{fechaES(dias.desde)}</b> — <b>{fechaES(dias.hasta)}</b>
          </p>
        ) : (
          <Banda tipo="ojo">La fecha "desde" no puede ser posterior a "hasta".</Banda>
        )}
      </div>
      <BandaDeError error={catalogo.error} ponerError={catalogo.ponerError} />
      <div className={estilos.grupos}>
        {catalogo.cargando && <Vacio cargando>Cargando informes…</Vacio>}
        {!catalogo.cargando && !catalogo.datos && (
          <Boton onClick={() => catalogo.cargar('pedida')}>Cargar los informes</Boton>
        )}
        {catalogo.datos?.grupos.map(({ id, titulo, informes }) => (
          <section key={id} className={estilos.grupo}>
            <h2>{titulo}</h2>
            {informes.map((entrada) => (
              <button
                key={entrada.id}
                type="button"
                className={estilos.informe}
                disabled={!valido}
                onClick={() => abrir(entrada)}
              >
                <b>{entrada.titulo}</b>
                <span className={piezas.nota}>{entrada.descripcion}</span>
              </button>
            ))}
          </section>
        ))}
      </div>
    </section>
  );
}
