/*
 * Dialog that creates a user, edits one, or creates the first owner and so turns users on. The
 * form starts from a frozen copy of the user, collects changes in its own state and is sent
 * through the section's guardado. First owners go through activarUsuarios, which also logs them
 * in; the other two cases go through guardarUsuario. The dialog closes itself only after a
 * successful save and tells the section whether anything was saved.
 */
import { useEffect, useState } from 'react';
import { type DatosDeUsuario, ROLES, type UsuarioDetallado } from '../../../../comun/tipos/usuario.ts';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { CampoPin } from '../../../components/sesion/CampoPin.tsx';
import { soloLoCambiado } from '../../../utils/cambios.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { almacenSesion } from '../../../utils/sesion/almacenSesion.ts';
import { etiquetaRol } from '../../../utils/sesion/textosPersonal.ts';
import { Linea } from '../piezas/Bloque.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import type { Guardado } from '../piezas/usarGuardado.ts';

/**
 * An object means editing that user. The two strings both create one, but the first owner has a
 * fixed role and is sent by a different call.
 */
export type Editado = UsuarioDetallado | 'nuevo' | 'primer-dueno';
/**
 * With every field required, the inputs always have a value to show.
 */
type Formulario = Required<DatosDeUsuario>;

const TITULOS = { nuevo: 'Añadir usuario', 'primer-dueno': 'Crear el dueño y activar usuarios' };

interface PropsDeModal {
  editado: Editado;
  /** The section's own: it tells of the success after the dialog has closed. */
  guardado: Guardado;
  /**
   * True after a successful save, false when the dialog is dismissed.
   */
  alCerrar(guardo: boolean): void;
}

export function ModalUsuario({ editado, guardado, alCerrar }: PropsDeModal) {
  const primero = editado === 'primer-dueno';
  const usuario = typeof editado === 'object' ? editado : undefined;
  // There is no setter, so the starting values stay fixed while the dialog is open, even if the
  // user passed in changes. They are the base for finding what was edited. PIN and password start
  // empty because the stored ones are not shown; left empty, they count as unchanged.
  const [inicial] = useState<Formulario>({
    nombre: usuario?.nombre ?? '',
    rol: usuario?.rol ?? (primero ? 'dueno' : 'caja'),
    activo: usuario?.activo ?? true,
    pin: '',
    password: '',
  });
  const [datos, ponerDatos] = useState(inicial);
  const cambiar = (cambio: Partial<Formulario>) => ponerDatos({ ...datos, ...cambio });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the section was saying is not about this form.
  useEffect(() => guardado.ponerError(''), []);

  async function enviar() {
    // The result tells whether the save succeeded. On failure the dialog stays open with the typed
    // data, and the error is shown at its top.
    const bien = await (primero
      ? guardado.guardar(
          () => activarUsuarios(datos),
          'Usuarios activados. A partir de ahora cada PC pide el PIN.',
        )
      : guardado.guardar(() => guardarUsuario(usuario?.id, datos, inicial), 'Guardado.'));
    if (bien) alCerrar(true);
  }

  // The role choice is left out for the first owner, and the active switch appears only for an
  // existing user. The password box follows the role chosen in the form, so it comes and goes as
  // the role changes.
  return (
    <ModalFormulario
      titulo={typeof editado === 'object' ? `Editar ${editado.nombre}` : TITULOS[editado]}
      enviar="Guardar"
      listo
      ocupado={guardado.ocupado}
      alEnviar={enviar}
      alCerrar={() => alCerrar(false)}
    >
      {guardado.error && <Mensajes de={guardado} />}
      <Linea>
        <Campo rotulo="Nombre">
          <Entrada
            data-foco
            maxLength={40}
            value={datos.nombre}
            onChange={(evento) => cambiar({ nombre: evento.target.value })}
          />
        </Campo>
        {!primero && (
          <Eleccion
            rotulo="Rol"
            opciones={ROLES.map((rol) => ({ value: rol, label: etiquetaRol(rol) }))}
            value={datos.rol}
            onChange={(rol) => cambiar({ rol })}
          />
        )}
      </Linea>
      <CampoPin
        rotulo={usuario ? 'PIN nuevo (déjalo vacío para no cambiarlo)' : 'PIN (4 números)'}
        value={datos.pin}
        onChange={(pin) => cambiar({ pin })}
      />
      {datos.rol === 'dueno' && (
        <Campo
          rotulo={
            usuario
              ? 'Contraseña nueva (déjala vacía para no cambiarla)'
              : 'Contraseña de dueño (mínimo 6 caracteres)'
          }
        >
          <Entrada
            type="password"
            autoComplete="new-password"
            value={datos.password}
            onChange={(evento) => cambiar({ password: evento.target.value })}
          />
        </Campo>
      )}
      {usuario && (
        <Interruptor activo={datos.activo} alCambiar={(activo) => cambiar({ activo })}>
          Activo
        </Interruptor>
      )}
    </ModalFormulario>
  );
}

/** The new owner is left logged in on this window, with his password confirmed. */
async function activarUsuarios({ nombre, pin, password }: Formulario): Promise<void> {
  // The session is stored before the password is confirmed. If the confirmation fails, the owner
  // already exists and the session stays stored, yet the save is reported as failed.
  almacenSesion.guardarSesion(await clienteApi.crearPrimerDueno({ nombre, pin, password }));
  await clienteApi.elevarUsuario(password);
}

/**
 * A password typed for an owner who is then changed to another role is replaced by empty text.
 * When editing, that equals the starting value, so it is not sent.
 */
function guardarUsuario(id: number | undefined, escritos: Formulario, inicial: Formulario) {
  // A password typed before the role was changed is no longer on show.
  const datos = { ...escritos, password: escritos.rol === 'dueno' ? escritos.password : '' };
  // An update carries only the differences: changing just the name sends nombre alone and leaves
  // the PIN as it was. A new user is sent whole.
  return id
    ? clienteApi.actualizarUsuario(id, soloLoCambiado(datos, inicial))
    : clienteApi.crearUsuario(datos);
}
