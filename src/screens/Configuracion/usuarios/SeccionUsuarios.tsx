/*
 * Lists the users and lets them be added, edited, deactivated or reactivated. Whether users are
 * turned on is worked out from the loaded list, and that decides the help text, the list, the add
 * button and the clock-in block. Opening the dialog is a matter of setting editado; closing it
 * clears that and reloads the list when something may have changed. The dialog and the row buttons
 * share one guardado, so a save made in the dialog is still announced after it closes.
 */
import { LockOpen, Plus } from 'lucide-react';
import { useState } from 'react';
import type { UsuarioDetallado } from '../../../../comun/tipos/usuario.ts';
import { Boton } from '../../../components/Boton.tsx';
import { esModoTerminal } from '../../../utils/servidor/baseApi.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { etiquetaRol } from '../../../utils/sesion/textosPersonal.ts';
import { Bloque, Fila, Filas, Linea } from '../piezas/Bloque.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import { BloqueFichajes } from './BloqueFichajes.tsx';
import { type Editado, ModalUsuario } from './ModalUsuario.tsx';

const CON_USUARIOS =
  'Cada persona entra con su PIN de 4 números. Cada pedido, cobro y anulación queda a nombre de quien lo hizo. Informes, anulaciones, descuentos y ajustes son solo del dueño y piden su contraseña.';
const SIN_USUARIOS =
  'Sin usuarios la aplicación funciona como siempre. Crea al dueño en el PC principal para activarlos: después cada PC pedirá el PIN al entrar.';

export function SeccionUsuarios() {
  // Undefined means the dialog is closed. The same value pauses the user list while the dialog is
  // open.
  const [editado, ponerEditado] = useState<Editado>();
  const usuarios = usarDatos((api) => api.getUsuarios(), {
    ambitos: ['usuarios'],
    pausa: editado !== undefined,
  });
  const guardado = usarGuardado();
  // Undefined before the list loads, then true only if some owner is active. A deactivated owner
  // beside an active till user gives false, and the section offers to create the owner.
  const activados = usuarios.datos?.some(({ rol, activo }) => activo && rol === 'dueno');

  // Sends only the opposite of the active flag shown. The reload is chained to the request, so the
  // save does not end until the list has been asked for again.
  const alternar = ({ id, activo }: UsuarioDetallado) =>
    guardado.guardar(() => clienteApi.actualizarUsuario(id, { activo: !activo }).then(usuarios.recargar));

  // A cancelled edit has changed nothing on the server, so it skips the reload. The reload is not
  // awaited and the dialog closes at once.
  function cerrar(guardo: boolean) {
    // The first owner may exist although the confirmation of his password failed.
    if (guardo || editado === 'primer-dueno') void usuarios.recargar();
    ponerEditado(undefined);
  }

  // With no data and no load under way, a button lets the person ask for the list again. The first
  // owner can't be created in terminal mode, but users can be added there once they are turned on.
  // Messages are shown here only while the dialog is closed, because the dialog shows the errors
  // of the same guardado itself.
  return (
    <Bloque titulo="Usuarios y PIN" ayuda={usuarios.datos && (activados ? CON_USUARIOS : SIN_USUARIOS)}>
      <Carga de={usuarios} />
      {activados && (
        <Filas>
          {usuarios.datos?.map((usuario) => (
            <Fila
              key={usuario.id}
              apagada={!usuario.activo}
              titulo={usuario.nombre}
              detalle={`${etiquetaRol(usuario.rol)} · ${usuario.activo ? 'Activo' : 'De baja'}`}
              acciones={
                <>
                  <Boton onClick={() => ponerEditado(usuario)}>Editar</Boton>
                  <Boton tono={usuario.activo ? 'quita' : undefined} onClick={() => alternar(usuario)}>
                    {usuario.activo ? 'Dar de baja' : 'Reactivar'}
                  </Boton>
                </>
              }
            />
          ))}
        </Filas>
      )}
      {usuarios.datos && (
        <Linea>
          <Boton
            icono={Plus}
            disabled={!activados && esModoTerminal()}
            onClick={() => ponerEditado(activados ? 'nuevo' : 'primer-dueno')}
          >
            {activados ? 'Añadir usuario' : 'Crear el dueño y activar usuarios'}
          </Boton>
        </Linea>
      )}
      {!usuarios.datos && !usuarios.cargando && (
        <Linea>
          <Boton icono={LockOpen} onClick={usuarios.recargar}>
            Ver los usuarios
          </Boton>
        </Linea>
      )}
      {editado ? (
        <ModalUsuario editado={editado} guardado={guardado} alCerrar={cerrar} />
      ) : (
        <Mensajes de={guardado} />
      )}
      {activados && <BloqueFichajes />}
    </Bloque>
  );
}
