/*
 * Shows the working state of each user and the clock-ins of the current day, without any way to
 * change them. Both lists are requested together, so they appear at the same time and a failure of
 * either one fails the load. The load is repeated on a timer, so states and clock-ins follow what
 * happens while the block is on screen.
 */
import { ETIQUETAS_FICHAJE } from '../../../../comun/tipos/fichaje.ts';
import { Insignia } from '../../../components/Insignia.tsx';
import { horaDeServidor } from '../../../utils/fechas.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { ETIQUETAS_ESTADO } from '../../../utils/sesion/textosPersonal.ts';
import { Apartado, Ayuda, Fila, Filas } from '../piezas/Bloque.tsx';
import { Carga } from '../piezas/Mensajes.tsx';

const REFRESCO_MS = 30_000;
/**
 * Undefined leaves the badge without a tone for those who are not at work.
 */
const TONOS = { fuera: undefined, trabajando: 'bien', pausa: 'ojo' } as const;

/**
 * Midnight is taken in the device's time zone and then written in UTC. In a zone two hours ahead
 * of UTC the text reads 22:00 of the day before. setHours returns a number, hence the outer Date.
 */
const inicioDeHoy = (): string => new Date(new Date().setHours(0, 0, 0, 0)).toISOString();

/** Who is working now, and today's clock-ins; nothing here changes one. */
export function BloqueFichajes() {
  // The start of the day is worked out inside the callback, on each load, so a screen left open
  // past midnight moves on to the new day. At most 300 clock-ins are asked for.
  const fichajes = usarDatos(
    (api) => Promise.all([api.getFichajesLista(), api.getFichajes({ desde: inicioDeHoy(), limite: 300 })]),
    { ambitos: ['usuarios'], cadaMs: REFRESCO_MS },
  );
  // Both are undefined until the first load, which is why the notices below test for a list that
  // has arrived and is empty.
  const [estados, hoy] = fichajes.datos ?? [];
  return (
    <Apartado
      titulo="Fichajes"
      ayuda="Los fichajes no se pueden modificar desde Tavol: las correcciones se hacen en Tavol Gestión. Cada empleado ficha con su PIN desde la pantalla de entrada (botón «Fichar») y se guarda en este equipo, también sin internet."
    >
      <Carga de={fichajes} />
      {estados?.usuarios.length === 0 && <Ayuda>Todavía no hay usuarios activos.</Ayuda>}
      <Filas>
        {estados?.usuarios.map(({ usuario_id, nombre, estado, desde }) => (
          <Fila
            key={usuario_id}
            titulo={nombre}
            acciones={
              <Insignia tono={TONOS[estado]}>
                {ETIQUETAS_ESTADO[estado]}
                {estado !== 'fuera' && desde && ` desde las ${horaDeServidor(desde)}`}
              </Insignia>
            }
          />
        ))}
      </Filas>
      {hoy && (
        <Apartado titulo="Hoy" ayuda={hoy.length === 0 && 'Hoy nadie ha fichado todavía.'}>
          {hoy.map(({ id, fecha_hora, empleado_nombre, tipo }) => (
            <p key={id}>
              {horaDeServidor(fecha_hora)} <b>{empleado_nombre}</b> · {ETIQUETAS_FICHAJE[tipo]}
            </p>
          ))}
        </Apartado>
      )}
    </Apartado>
  );
}
