// The forms of the delivery web's accesses. After a failure they stay open with what was typed.
import { useState } from 'react';
import { type AccesosWeb, type AccesoWeb, PIN_WEB, type RolWeb } from '../../../../comun/tipos/webReparto.ts';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaDigitos } from '../../../components/EntradaNumero.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { Ayuda, Linea } from '../piezas/Bloque.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import type { Guardado } from '../piezas/usarGuardado.ts';

/**
 * The dialog shows these in this order. `as const` keeps each `value` a literal, so the list fits
 * `Eleccion<RolWeb>`; plain strings would not type-check there.
 */
const ROLES = [
  { value: 'repartidor', label: 'Repartidor (ve solo sus pedidos)' },
  { value: 'encargado', label: 'Encargado (ve todos)' },
  { value: 'dueno', label: 'Dueño (ve todos)' },
] as const;

interface PropsDeModal {
  /** The section's own: it goes on showing the success after the dialog has closed. */
  guardado: Guardado;
  /**
   * Called when the user dismisses the dialog and also after a save that went well. The owner must
   * unmount the dialog in it, since the typed name and PIN live in the dialog's own state and go
   * with it.
   */
  alCerrar(): void;
}

/** `libres` are the drivers who have no access yet. */
export function ModalAccesoNuevo({
  libres,
  guardado,
  alCerrar,
}: PropsDeModal & { libres: AccesosWeb['repartidores'] }) {
  const [rol, ponerRol] = useState<RolWeb>('repartidor');
  // Undefined until a driver is picked. For the `repartidor` role that keeps the form from being
  // sent.
  const [repartidor, ponerRepartidor] = useState<number>();
  const [nombre, ponerNombre] = useState('');
  const [pin, ponerPin] = useState('');
  const esRepartidor = rol === 'repartidor';
  // Built on each render, so it sends the fields as they stand when the form is submitted. For
  // `encargado` and `dueno` the `repartidor_id` is undefined, because changing the role empties
  // it.
  const crear = () => clienteApi.crearAccesoWebReparto({ nombre, rol, pin, repartidor_id: repartidor });
  // Submitting needs a name that is not blank, a PIN that matches `PIN_WEB` and, for a driver, a
  // chosen person. `guardar` resolves to a truthy value on success, and that alone closes the
  // dialog; a failure leaves it mounted with its fields and draws the error at the bottom.
  return (
    <ModalFormulario
      titulo="Añadir acceso"
      enviar="Añadir"
      listo={nombre.trim() !== '' && PIN_WEB.test(pin) && (!esRepartidor || repartidor !== undefined)}
      ocupado={guardado.ocupado}
      alEnviar={async () =>
        (await guardado.guardar(
          crear,
          'Acceso creado y mandado al master. Apunta el PIN: no se puede volver a ver.',
        )) && alCerrar()
      }
      alCerrar={alCerrar}
    >
      <Linea>
        <Eleccion<RolWeb>
          rotulo="Quién es"
          opciones={ROLES}
          value={rol}
          onChange={(nuevo) => {
            ponerRol(nuevo);
            // Without this, picking driver 3 and then changing to `encargado` would still send
            // `repartidor_id: 3`, with the driver list no longer on the screen to show it.
            ponerRepartidor(undefined);
          }}
        />
        {esRepartidor && (
          <Eleccion
            rotulo="Repartidor"
            textoVacio="Elige…"
            disabled={libres.length === 0}
            opciones={libres.map(({ id, nombre }) => ({ value: id, label: nombre }))}
            value={repartidor}
            onChange={(elegido) => {
              ponerRepartidor(elegido);
              // Fills in the driver's name only while the name field is empty, so text already
              // there survives the choice. If the id is not found, the field stays empty.
              if (!nombre) ponerNombre(libres.find(({ id }) => id === elegido)?.nombre ?? '');
            }}
          />
        )}
      </Linea>
      {esRepartidor && libres.length === 0 && (
        <Ayuda>
          Todos los repartidores ya tienen acceso (o no hay ninguno: créalos en la pestaña Personal).
        </Ayuda>
      )}
      <Linea>
        <Campo rotulo="Nombre con el que entra">
          <Entrada placeholder="Marcos" value={nombre} onChange={({ target }) => ponerNombre(target.value)} />
        </Campo>
        <Campo rotulo="PIN (4 a 8 cifras)">
          <EntradaDigitos maxLength={8} value={pin} onChange={ponerPin} />
        </Campo>
      </Linea>
      {guardado.error && <Mensajes de={guardado} />}
    </ModalFormulario>
  );
}

/**
 * Sends just the `pin` for the access's `uuid`, so the name, role and active state are not part of
 * the request. It closes like the form for a new access: on success, or when dismissed.
 */
export function ModalPinDeAcceso({ acceso, guardado, alCerrar }: PropsDeModal & { acceso: AccesoWeb }) {
  const [pin, ponerPin] = useState('');
  const cambiar = () => clienteApi.actualizarAccesoWebReparto(acceso.uuid, { pin });
  return (
    <ModalFormulario
      titulo={`Cambiar el PIN de ${acceso.nombre}`}
      enviar="Guardar PIN"
      listo={PIN_WEB.test(pin)}
      ocupado={guardado.ocupado}
      alEnviar={async () => (await guardado.guardar(cambiar, 'PIN cambiado.')) && alCerrar()}
      alCerrar={alCerrar}
    >
      <Campo rotulo="PIN nuevo (4 a 8 cifras)">
        <EntradaDigitos data-foco maxLength={8} value={pin} onChange={ponerPin} />
      </Campo>
      {guardado.error && <Mensajes de={guardado} />}
    </ModalFormulario>
  );
}
