/*
 * Switches between the plan of tables and the panel of pagers, and gives both their add and remove
 * buttons. The buttons are passed down as acciones, so the two views place them without knowing
 * how a count is changed. A single usarAccion runs these changes: its ocupado stops the buttons of
 * both views and its error goes to the banner.
 */
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Grupo } from '../../components/Grupo.tsx';
import { usarOpcionApp } from '../../utils/ajustes/opcionesApp.ts';
import { recordarEstado } from '../../utils/memoria.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarSesion } from '../../utils/sesion/almacenSesion.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { ControlCantidad } from './ControlCantidad.tsx';
import { type Cambio, cambiarAvisadores, cambiarMesas } from './cantidades.ts';
import estilos from './MesasScreen.module.css';
import { PanelAvisadores } from './PanelAvisadores.tsx';
import { PlanoDeMesas } from './PlanoDeMesas.tsx';

const VISTAS = [
  { value: 'mesas', label: 'Mesas' },
  { value: 'avisadores', label: 'Avisadores' },
];

/** Which tables and pagers are free; the owner adds and removes them here too. */
export function MesasScreen() {
  const { usuario } = usarSesion().sesion;
  const cuantos = usarDatos(async (api) => (await api.getAvisadores()).cantidad, { ambitos: ['config'] });
  const cantidad = cuantos.datos ?? 0;
  // The option is read first so that its hook runs on each render; placed behind the count, &&
  // could skip it. Until the count arrives it is taken as 0, and the screen shows the tables even
  // if the pagers were the remembered view.
  const conAvisadores = usarOpcionApp('app_mostrar_avisador') && cantidad > 0;
  const [vista, ponerVista] = recordarEstado(
    'mesas_pestana',
    'mesas',
    VISTAS.map(({ value }) => value),
  );
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  const enAvisadores = conAvisadores && vista === 'avisadores';
  // A session without a user gets the buttons as well.
  const manda = !usuario || usuario.rol === 'dueno';

  async function sumarAvisador(delta: Cambio) {
    const nueva = await ejecutar(() => cambiarAvisadores(delta));
    // The new count is put straight into the query's data, from where it reaches the panel as
    // cantidad. A falsy result leaves the old count standing.
    if (nueva) cuantos.poner(() => nueva);
  }

  return (
    <section className={estilos.pantalla}>
      <div className={estilos.cabeza}>
        <h1>{enAvisadores ? 'Avisadores' : 'Mesas'}</h1>
        {conAvisadores && (
          <Grupo<string> etiqueta="Qué se ve" opciones={VISTAS} value={vista} onChange={ponerVista} />
        )}
      </div>
      <BandaDeError {...{ error, ponerError }} />
      {enAvisadores ? (
        <PanelAvisadores
          cantidad={cantidad}
          acciones={
            manda && (
              <ControlCantidad
                nombre="avisador"
                cantidad={cantidad}
                guardando={ocupado}
                onCambiar={sumarAvisador}
              />
            )
          }
        />
      ) : (
        <PlanoDeMesas
          acciones={(zona) =>
            manda && (
              <ControlCantidad
                nombre="mesa"
                de={` de ${zona.titulo}`}
                cantidad={zona.cantidad}
                guardando={ocupado}
                onCambiar={(delta) => ejecutar(() => cambiarMesas(zona, delta))}
              />
            )
          }
        />
      )}
    </section>
  );
}
