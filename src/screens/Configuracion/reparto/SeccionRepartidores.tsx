/*
 * Lists the drivers, lets the user add, edit and remove them, and sets the daily cash given to
 * each one. Drivers and fund come in one reading, `lista`, and each change calls its `recargar`
 * after the server has accepted it, so the screen shows stored values and not typed ones. The
 * list, the fund and the dialog each have their own `usarGuardado`, which keeps a message next to
 * the part it belongs to.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { centimosDeTexto } from '../../../../comun/dinero.ts';
import { FONDO_MAX, type Repartidor } from '../../../../comun/tipos/reparto.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Ayuda, Fila, Filas, Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import { EditarYBaja } from '../piezas/EditarYBaja.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';

/**
 * Looked up by `estado_turno` for each row, so a new shift state needs its label here too.
 */
const ETIQUETAS_TURNO_REPARTIDOR = {
  disponible: 'En turno',
  en_reparto: 'En reparto',
  fuera_turno: 'Fuera de turno',
};

export function SeccionRepartidores() {
  const lista = usarDatos((api) => api.getRepartidores());
  // Undefined means no dialog, `{}` a new driver, and a full driver means editing that one. The
  // empty object is truthy, which is why `{}` is enough to open the form.
  const [editado, ponerEditado] = useState<Partial<Repartidor>>();
  const guardado = usarGuardado();

  // Removing a driver chains the reload to the request, so the row goes once the new list is in; a
  // failed request skips the reload and leaves the list as it was. The fund is drawn only once
  // there is data, because it needs the stored amount.
  return (
    <Apartado titulo="Repartidores">
      <Carga de={lista} />
      {lista.datos?.repartidores.length === 0 && <Vacio>Todavía no hay repartidores.</Vacio>}
      <Filas>
        {lista.datos?.repartidores.map((repartidor) => {
          const { id, nombre, telefono, estado_turno } = repartidor;
          return (
            <Fila
              key={id}
              titulo={nombre}
              detalle={`${telefono ?? 'sin teléfono'} · ${ETIQUETAS_TURNO_REPARTIDOR[estado_turno]}`}
              acciones={
                <EditarYBaja
                  nombre={nombre}
                  consecuencia="Dejará de aparecer para asignar pedidos, pero se conserva su historial."
                  alEditar={() => ponerEditado(repartidor)}
                  alDarDeBaja={() =>
                    guardado.guardar(() => clienteApi.bajaRepartidor(id).then(lista.recargar))
                  }
                />
              }
            />
          );
        })}
      </Filas>
      <Mensajes de={guardado} />
      <Linea>
        <Boton icono={Plus} onClick={() => ponerEditado({})}>
          Añadir repartidor
        </Boton>
      </Linea>
      {lista.datos && <FondoDiario centimos={lista.datos.fondo_diario} alGuardar={lista.recargar} />}
      <Ayuda>
        El turno (ponerlos y sacarlos de turno), el fondo, los pagos recibidos y las propinas de cada
        repartidor se gestionan en la pestaña Pedidos &gt; Repartidores.
      </Ayuda>
      {editado && (
        <ModalRepartidor
          repartidor={editado}
          alGuardar={lista.recargar}
          alCerrar={() => ponerEditado(undefined)}
        />
      )}
    </Apartado>
  );
}

function FondoDiario({ centimos, alGuardar }: { centimos: number; alGuardar(): Promise<void> }) {
  // What has been typed since the last save. Undefined means untouched, and then the field follows
  // the stored amount, even when a reload changes it.
  const [escrito, ponerEscrito] = useState<string>();
  const guardado = usarGuardado();
  // Cents to euros with a decimal comma: 7000 gives "70" and 7050 gives "70,5".
  const vigente = String(centimos / 100).replace('.', ',');
  // `??` and not `||`: a field the user has emptied is an empty string and must stay empty, not
  // jump back to the stored amount.
  const texto = escrito ?? vigente;

  async function guardar() {
    const fondo = centimosDeTexto(texto, { min: 0, max: FONDO_MAX });
    // Compared with null because 0 is a valid amount that means no fund. A refused text stays in
    // the field for the user to correct.
    if (fondo === null)
      return guardado.ponerError('El efectivo diario no es un importe válido (de 0 a 1000 €).');
    // The setting is stored as text in cents, so 70,5 € is sent as "7050". The reload is part of
    // the job, and `centimos` is asked for again before the save counts as done.
    const poner = () => clienteApi.setConfig('repartidor_fondo_diario', String(fondo)).then(alGuardar);
    // The typed text is dropped only after success, and the field then shows the stored amount.
    // Dropping it sooner would bring the old amount back for a moment, and after a failure would
    // lose what was typed.
    if (await guardado.guardar(poner, 'Guardado.')) ponerEscrito(undefined);
  }

  // The button and the Enter key both depend on the text differing from `vigente`. They compare
  // text and not amounts: with "70,5" stored, typing "70,50" still counts as a change to save.
  return (
    <>
      <Campo
        rotulo="Efectivo diario que se da a cada repartidor (€)"
        ayuda="El efectivo (cambio) que se le entrega al empezar el día. En Pedidos > Repartidores se le da con un solo toque («con el fondo diario»), y al cerrar su turno se suma a lo que debe entregar. Pon 0 si no das fondo."
      >
        <Linea>
          <EntradaNumero
            placeholder="70"
            value={texto}
            onChange={ponerEscrito}
            onKeyDown={(evento) => evento.key === 'Enter' && texto !== vigente && guardar()}
          />
          <BotonGuardar pendiente={texto !== vigente} onClick={guardar}>
            Guardar
          </BotonGuardar>
        </Linea>
      </Campo>
      <Mensajes de={guardado} />
    </>
  );
}

interface PropsDeModal {
  /** Empty for a new one. */
  repartidor: Partial<Repartidor>;
  /**
   * Reloads the list. It is awaited before the dialog closes, so it must return its promise.
   */
  alGuardar(): Promise<void>;
  alCerrar(): void;
}

/**
 * Serves for both adding and editing: the presence of `id` decides the title, the button and the
 * request. `id` is taken out of the rest because it goes in the call as its own argument and is
 * not an editable field.
 */
function ModalRepartidor({ repartidor: { id, ...antes }, alGuardar, alCerrar }: PropsDeModal) {
  // Read once, when the dialog mounts, so a list reload does not overwrite the typing. A missing
  // phone becomes an empty string, which keeps the inputs controlled.
  const [datos, ponerDatos] = useState({ nombre: antes.nombre ?? '', telefono: antes.telefono ?? '' });
  const guardado = usarGuardado();
  const enviar = () => (id ? clienteApi.actualizarRepartidor(id, datos) : clienteApi.crearRepartidor(datos));
  // Send, reload and close form one chain inside `guardar`. If the request fails, neither of the
  // other two runs: the dialog stays open with its text and `Mensajes` shows the error. No success
  // text is given, since the dialog is gone by then.
  return (
    <ModalFormulario
      titulo={id ? `Editar ${antes.nombre}` : 'Añadir repartidor'}
      enviar={id ? 'Guardar' : 'Añadir'}
      listo={datos.nombre.trim() !== ''}
      ocupado={guardado.ocupado}
      alEnviar={() => guardado.guardar(() => enviar().then(alGuardar).then(alCerrar))}
      alCerrar={alCerrar}
    >
      <Linea>
        <Campo rotulo="Nombre">
          <Entrada
            data-foco
            placeholder="Marcos"
            value={datos.nombre}
            onChange={({ target }) => ponerDatos({ ...datos, nombre: target.value })}
          />
        </Campo>
        <Campo rotulo="Teléfono">
          <Entrada
            type="tel"
            placeholder="600 000 000"
            value={datos.telefono}
            onChange={({ target }) => ponerDatos({ ...datos, telefono: target.value })}
          />
        </Campo>
      </Linea>
      <Mensajes de={guardado} />
    </ModalFormulario>
  );
}
