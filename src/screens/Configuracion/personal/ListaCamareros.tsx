/*
 * Manages the waiters: adding, renaming and removing them, and opening the panel for their
 * clock-in code. Names and code status come from two separate requests that are joined by waiter
 * id while drawing. Each action reloads only the request it affects: saving or removing a waiter
 * reloads the names, and a change in the code panel reloads the code status. One piece of state
 * opens the modal and another picks the row whose panel is open.
 */
import { KeyRound, Plus } from 'lucide-react';
import { useState } from 'react';
import type { Camarero } from '../../../../comun/tipos/camarero.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Bloque, Fila, Filas, Linea } from '../piezas/Bloque.tsx';
import { EditarYBaja } from '../piezas/EditarYBaja.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import { PanelCodigoCamarero } from './PanelCodigoCamarero.tsx';

/**
 * Shared by both requests, so names and code status are watched under the same scope and event.
 */
const VIGILANCIA = { ambitos: ['camareros'], eventos: ['camarero:actualizado'] } as const;

export function ListaCamareros() {
  const lista = usarDatos(async (api) => (await api.getCamareros()).camareros, VIGILANCIA);
  const codigos = usarDatos(async (api) => (await api.getFichajesCamareros()).camareros, VIGILANCIA);
  // Undefined keeps the modal closed, an empty object opens it for a new waiter, and a full one
  // opens it to edit that waiter.
  const [editado, ponerEditado] = useState<Partial<Camarero>>();
  // Holds a single waiter's id, so opening one code panel closes the other. Pressing the button of
  // the open row clears it.
  const [conPanel, ponerConPanel] = useState<number>();
  // Serves the removals made from the list. The modal has its own, so an error in the name shows
  // at its field and not under the list.
  const guardado = usarGuardado();

  return (
    <Bloque
      titulo="Camareros"
      ayuda={
        <>
          Los camareros del local. Al tocar un producto en Nuevo pedido sale esta lista en grande para elegir
          quién coge la comanda; el pedido lo lleva anotado y se ve al abrirlo. Sin ningún camarero dado de
          alta no se pregunta nada. Cada camarero ficha su entrada y su salida en la pantalla Fichajes con su{' '}
          <b>código personal</b> (de 4 a 8 números). Poner, cambiar o quitar un código lo hace el{' '}
          <b>supervisor</b>: pide su PIN cada vez.
        </>
      }
    >
      <Carga de={lista} />
      {lista.datos?.length === 0 && <Vacio>Todavía no hay camareros.</Vacio>}
      <Filas>
        {lista.datos?.map((camarero) => {
          const { id, nombre } = camarero;
          // A waiter without an entry counts as having no code, and so does everyone until the
          // second request has brought its data. The names are therefore listed without waiting
          // for it.
          const tieneCodigo =
            codigos.datos?.some((uno) => uno.camarero_id === id && uno.tiene_codigo) ?? false;
          return (
            <Fila
              key={id}
              titulo={nombre}
              detalle={tieneCodigo ? 'Código puesto' : 'Sin código'}
              acciones={
                <>
                  <Boton
                    icono={KeyRound}
                    aria-label={`Código de fichaje de ${nombre}`}
                    title="Código para fichar"
                    pulsado={conPanel === id}
                    onClick={() => ponerConPanel(conPanel === id ? undefined : id)}
                  >
                    Código
                  </Boton>
                  <EditarYBaja
                    nombre={nombre}
                    consecuencia="Dejará de salir para elegir en los pedidos nuevos, pero se conserva en los pedidos que ya cogió."
                    alEditar={() => ponerEditado(camarero)}
                    alDarDeBaja={() =>
                      guardado.guardar(() => clienteApi.bajaCamarero(id).then(lista.recargar))
                    }
                  />
                </>
              }
            >
              {conPanel === id && (
                <PanelCodigoCamarero
                  id={id}
                  tieneCodigo={tieneCodigo}
                  alCambiar={codigos.recargar}
                  alCerrar={() => ponerConPanel(undefined)}
                />
              )}
            </Fila>
          );
        })}
      </Filas>
      <Linea>
        <Boton icono={Plus} onClick={() => ponerEditado({})}>
          Añadir camarero
        </Boton>
      </Linea>
      <Mensajes de={guardado} />
      {editado && (
        <ModalCamarero
          camarero={editado}
          alGuardar={lista.recargar}
          alCerrar={() => ponerEditado(undefined)}
        />
      )}
    </Bloque>
  );
}

interface PropsDeModal {
  /** Empty for a new one. */
  camarero: Partial<Camarero>;
  /**
   * Awaited before closing, so it should settle only when the list has been reloaded.
   */
  alGuardar(): Promise<void>;
  alCerrar(): void;
}

/**
 * Handles both adding and editing; the presence of an id decides the title, the button text and
 * the request.
 */
function ModalCamarero({ camarero, alGuardar, alCerrar }: PropsDeModal) {
  const { id } = camarero;
  // The initial value is read only on mounting. Closing removes the modal from the tree, so each
  // opening starts from the waiter passed in and discards text left from a cancelled edit.
  const [nombre, ponerNombre] = useState(camarero.nombre ?? '');
  const { ocupado, error, guardar } = usarGuardado();
  // The order matters: store, reload the list, then close, so the new name is already in the list
  // when the modal goes. If the request is rejected the later steps are skipped, and the modal
  // stays open with the text as typed.
  const enviar = () =>
    guardar(async () => {
      await (id ? clienteApi.actualizarCamarero(id, { nombre }) : clienteApi.crearCamarero({ nombre }));
      await alGuardar();
      alCerrar();
    });
  // A name made only of spaces does not enable sending, but the check alone trims: what is sent is
  // the text exactly as typed.
  return (
    <ModalFormulario
      titulo={id ? `Editar ${camarero.nombre}` : 'Añadir camarero'}
      enviar={id ? 'Guardar' : 'Añadir'}
      listo={nombre.trim() !== ''}
      ocupado={ocupado}
      alEnviar={enviar}
      alCerrar={alCerrar}
    >
      <Campo rotulo="Nombre" error={error}>
        <Entrada
          data-foco
          maxLength={40}
          placeholder="Lucía"
          error={error}
          value={nombre}
          onChange={(evento) => ponerNombre(evento.target.value)}
        />
      </Campo>
    </ModalFormulario>
  );
}
