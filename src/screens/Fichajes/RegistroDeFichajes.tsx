/*
 * Shows the log of clockings for some days and, if wanted, one waiter, with the hours worked above
 * it. The outer component first checks whether the user may read the log, and only then mounts the
 * one that holds the filters and makes the request. A single answer feeds both the hours and the
 * table, and an error hides them both, so old rows never stand beside a failure.
 */
import { useState } from 'react';
import {
  type CamareroQueFicha,
  ETIQUETAS_FICHAJE,
  FICHAJES_POR_CONSULTA,
  type RegistroDeFichajes as Registro,
  type ResumenDeHoras,
} from '../../../comun/tipos/fichaje.ts';
import { Banda } from '../../components/Banda.tsx';
import { FiltroDias } from '../../components/FiltroDias.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import piezas from '../../estilos/piezas.module.css';
import { fechaHoraServidor, horaDeServidor } from '../../utils/fechas.ts';
import { RANGO_VACIO } from '../../utils/rangoDeDias.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import estilos from './fichajes.module.css';
import { duracionMinutos, textoTurnos } from './textosFichajes.ts';

interface PropsDeRegistro {
  camareros: readonly CamareroQueFicha[];
}

export function RegistroDeFichajes({ camareros }: PropsDeRegistro) {
  // The query lives in a component of its own because hooks cannot be called conditionally: for a
  // user who is barred, Consulta is not mounted and its request is never made.
  const impedido = usarImpedimento('GET', '/api/fichajes/camareros');
  return impedido ? (
    <Vacio>El registro de fichajes lo ven el dueño y el encargado.</Vacio>
  ) : (
    <Consulta camareros={camareros} />
  );
}

function Consulta({ camareros }: PropsDeRegistro) {
  // A range without a start stands for today, as the note beside the filters and the text of the
  // empty table both say.
  const [dias, ponerDias] = useState(RANGO_VACIO);
  const [camarero_id, elegir] = useState('');
  // The claves repeat the three values the request is built from, so a new filter has to go in
  // both places.
  const { datos, error } = usarDatos((api) => api.getRegistroFichajesCamareros({ ...dias, camarero_id }), {
    ambitos: ['fichajes', 'camareros'],
    eventos: ['camarero:actualizado'],
    claves: [dias.desde, dias.hasta, camarero_id],
  });
  // Ids become text because the selector works with strings, where the empty one stands for all
  // the waiters.
  const opciones = camareros.map((camarero) => ({
    value: String(camarero.camarero_id),
    label: camarero.nombre,
  }));
  // A log of exactly the maximum length is taken as cut short, so the notice also appears when
  // that many clockings are all there are.
  return (
    <>
      <div className={piezas.cabeza}>
        <FiltroDias valor={dias} onChange={ponerDias} />
        <SelectorTactil
          ariaLabel="Filtrar por camarero"
          className={estilos.cual}
          value={camarero_id}
          onChange={elegir}
          opciones={[{ value: '', label: 'Todos los camareros' }, ...opciones]}
        />
        <p className={piezas.nota}>
          {!dias.desde && 'Hoy. '}Los fichajes no se pueden modificar desde Tavol.
        </p>
      </div>
      {error && <Banda tipo="mal">{error}</Banda>}
      {datos && !error && (
        <>
          {datos.resumen.camareros.length > 0 && <Horas {...datos.resumen} />}
          {datos.fichajes.length === FICHAJES_POR_CONSULTA && (
            <Banda tipo="nota">
              Aquí caben los {FICHAJES_POR_CONSULTA} fichajes más recientes de esos días. Para ver los
              anteriores, elige menos días o un camarero. Las horas los cuentan todos.
            </Banda>
          )}
          <div className={piezas.listado}>
            <Tabla
              etiqueta="Registro de fichajes"
              columnas={columnas(dias.desde !== dias.hasta)}
              filas={datos.fichajes}
              claveDeFila={({ id }) => id}
              vacia={dias.desde ? 'Nadie ha fichado en esos días.' : 'Hoy nadie ha fichado todavía.'}
            />
          </div>
        </>
      )}
    </>
  );
}

/**
 * The total comes with the answer and is not added up here. It is left out for a single waiter,
 * where it would only repeat the figure beside the name.
 */
const Horas = ({ camareros, minutos_total }: ResumenDeHoras) => (
  <ul className={piezas.cabeza} aria-label="Horas trabajadas">
    {camareros.map((horas) => (
      <li key={horas.camarero_id} className={estilos.horas}>
        <b>{horas.nombre}</b> {duracionMinutos(horas.minutos)}
        <small className={horas.sin_salida > 0 ? estilos.sinSalida : undefined}>
          {' · '}
          {textoTurnos(horas)}
          {horas.en_curso && ' · en curso'}
        </small>
      </li>
    ))}
    {camareros.length > 1 && (
      <li className={estilos.horas}>
        Total <b>{duracionMinutos(minutos_total)}</b>
      </li>
    )}
  </ul>
);

/**
 * A function, since the first column depends on the days chosen. The row type is taken from the
 * answer's own type, which is imported as Registro because the component already uses its full
 * name.
 */
const columnas = (variosDias: boolean): Columna<Registro['fichajes'][number]>[] => [
  {
    id: 'hora',
    titulo: variosDias ? 'Fecha y hora' : 'Hora',
    // Picks the formatter first and then calls it. Over several days a bare time would not tell
    // two clockings at 09:00 apart, so the date goes with it.
    celda: ({ fecha_hora }) => (variosDias ? fechaHoraServidor : horaDeServidor)(fecha_hora),
  },
  { id: 'camarero', titulo: 'Camarero', celda: ({ camarero_nombre }) => camarero_nombre },
  {
    id: 'tipo',
    titulo: 'Fichaje',
    celda: ({ tipo }) => (
      <Insignia tono={tipo === 'entrada' ? 'bien' : undefined}>{ETIQUETAS_FICHAJE[tipo]}</Insignia>
    ),
  },
  { id: 'equipo', titulo: 'Equipo', celda: ({ equipo_nombre }) => equipo_nombre || '—' },
];
