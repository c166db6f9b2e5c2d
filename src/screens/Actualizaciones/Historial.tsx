/*
 * Lists the recorded update events in a table, newest knowledge coming from the server. The rows
 * arrive through usarDatos, which is also given the name of the event that concerns them, and the
 * module's column definitions turn each record into cells. On a terminal the title says that the
 * history belongs to the principal.
 */
import type { RegistroActualizacion } from '../../../comun/tipos/actualizaciones.ts';
import { Banda } from '../../components/Banda.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { fechaHoraServidor } from '../../utils/fechas.ts';
import { esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import estilos from './Actualizaciones.module.css';

/**
 * Each entry is a label and a tone for the badge. The as const keeps every pair a fixed tuple of
 * literals, so destructuring gives tono its exact type rather than a loose string.
 */
const ETIQUETAS_EVENTO_ACTUALIZACION = {
  comprobando: ['Comprobando actualizaciones…', undefined],
  disponible: ['Actualización disponible', 'acento'],
  no_disponible: ['Sin actualizaciones — ya tienes la última versión', 'bien'],
  descargada: ['Actualización descargada', 'bien'],
  error: ['Error al comprobar/descargar', 'mal'],
} as const;

const COLUMNAS: Columna<RegistroActualizacion>[] = [
  {
    id: 'fecha',
    titulo: 'Fecha',
    celda: ({ created_at }) => <span className={estilos.junto}>{fechaHoraServidor(created_at)}</span>,
  },
  {
    id: 'evento',
    titulo: 'Evento',
    celda({ evento }) {
      // A newer version may have written events that this one does not know.
      const [etiqueta, tono] = ETIQUETAS_EVENTO_ACTUALIZACION[evento] ?? [evento];
      // For an unknown event, say 'pausada', the fallback array has one element: the raw name
      // becomes the label and tono is undefined, so the row still draws.
      return (
        <Insignia tono={tono} className={estilos.junto}>
          {etiqueta}
        </Insignia>
      );
    },
  },
  { id: 'version', titulo: 'Versión', celda: ({ version }) => version ?? '—' },
  { id: 'detalle', titulo: 'Detalle', celda: ({ detalle }) => detalle ?? '—' },
];

export function Historial() {
  const { datos, error } = usarDatos((api) => api.getHistorialActualizaciones(), {
    eventos: ['actualizacion:evento'],
  });
  // Used both as the heading and as the table's label, so the two cannot drift apart.
  const titulo = `Historial de actualizaciones ${esModoTerminal() ? 'del PC principal' : 'recientes'}`;
  return (
    <section className={estilos.bloque}>
      <h2>{titulo}</h2>
      {error && <Banda tipo="mal">{error}</Banda>}
      {datos && (
        <Tabla
          etiqueta={titulo}
          columnas={COLUMNAS}
          filas={datos}
          claveDeFila={({ id }) => id}
          vacia="Todavía no se ha comprobado ninguna actualización."
        />
      )}
    </section>
  );
}
