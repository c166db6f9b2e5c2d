/*
 * Shows the openings of the cash drawer as a list, newest state taken from whoever supplies the
 * rows. `AperturasCajon` only draws: it takes the openings as props and fetches nothing itself.
 * `AperturasDeDias` asks the server for the openings of a span of days and passes them down,
 * together with the count still to come and the function that asks for more. The limit held there
 * is part of the query, so raising it is what makes a longer list arrive.
 */
import { Banknote } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { conPuntos } from '../../../../comun/textos.ts';
import type { AperturaCajon, DiasDeCaja } from '../../../../comun/tipos/caja.ts';
import { Boton } from '../../../components/Boton.tsx';
import piezas from '../../../estilos/piezas.module.css';
import { textoMovimientoCaja } from '../../../utils/caja/movimientosCaja.ts';
import { fechaHoraServidor, horaDeServidor } from '../../../utils/fechas.ts';
import { type MasFilas, TANDA, usarTandas } from '../../../utils/usarTandas.ts';
import { NoSeAbrio, Panel } from '../piezas.tsx';
import { type NombreEquipo, SIN_RESPUESTA } from '../textosCaja.ts';
import { EVENTOS_DE_CAJA } from '../usarCajas.ts';
import { usarDatosDeDias } from '../usarDatosDeDias.tsx';
import estilos from './movimientos.module.css';

interface PropsDeAperturas {
  aperturas: readonly AperturaCajon[];
  nombreEquipo: NombreEquipo;
  cuando?(instante: string): string;
  vacia?: string;
  /** For openings that the server gives in parts. */
  mas?: MasFilas;
  acciones?: ReactNode;
}

/** The log of the drawer. */
export function AperturasCajon(props: PropsDeAperturas) {
  // The default writes the time for `created_at`; `AperturasDeDias` passes a formatter with the
  // date too, since its rows can belong to different days.
  const { nombreEquipo, cuando = horaDeServidor, vacia = 'No se ha abierto el cajón a mano.' } = props;
  const { visibles, faltan, verMas } = usarTandas(props.aperturas, props);
  return (
    <Panel
      titulo="Aperturas del cajón"
      icono={Banknote}
      ayuda="Cada apertura a mano queda anotada con su motivo."
      acciones={props.acciones}
    >
      {visibles.length === 0 && <p>{vacia}</p>}
      <ul className={estilos.aperturas}>
        {visibles.map((apertura) => (
          <li key={apertura.id}>
            <b>{cuando(apertura.created_at)}</b>
            <div>
              {textoMovimientoCaja(apertura)}
              <p className={piezas.nota}>
                {conPuntos(apertura.motivo, apertura.usuario_nombre, nombreEquipo(apertura.equipo))}
              </p>
              {!apertura.abierto && <NoSeAbrio porque={apertura.error || SIN_RESPUESTA} />}
            </div>
          </li>
        ))}
      </ul>
      {faltan > 0 && <Boton onClick={verMas}>Mostrar más (faltan {faltan})</Boton>}
    </Panel>
  );
}

export function AperturasDeDias({
  filtro,
  nombreEquipo,
}: {
  filtro: DiasDeCaja;
  nombreEquipo: NombreEquipo;
}) {
  // Starts at one batch and goes into both the request and the values given beside it, so the two
  // must keep naming the same limit.
  const [limite, ponerLimite] = useState(TANDA);
  const { datos, error, refrescar } = usarDatosDeDias(
    (api) => api.getMovimientosCaja({ ...filtro, tipo: 'apertura', limite }),
    { ...filtro, limite },
    EVENTOS_DE_CAJA,
  );
  // Each press doubles the limit (TANDA, then twice, then four times) and asks for the longer list
  // whole, not for the next part. Without data the empty text is the error or the loading notice,
  // so a failed load never reads as a drawer that stayed shut.
  return (
    <AperturasCajon
      aperturas={datos?.aperturas ?? []}
      nombreEquipo={nombreEquipo}
      cuando={fechaHoraServidor}
      mas={{ faltan: datos?.faltan ?? 0, verMas: () => ponerLimite(limite * 2) }}
      acciones={refrescar}
      vacia={datos ? 'No se ha abierto el cajón en esos días.' : error || 'Cargando…'}
    />
  );
}
