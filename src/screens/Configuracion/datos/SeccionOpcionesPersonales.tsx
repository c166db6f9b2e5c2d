/*
 * Shows a switch for each personal option of the app and stores the choice as a setting. After a
 * successful save it fires a window event, by which the rest of the app can learn of the change.
 */
import { useState } from 'react';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { EVENTO_OPCIONES_PERSONALES, guardarAjuste } from '../../../utils/ajustes/ajustes.ts';
import { OPCIONES_APP, type OpcionApp, usarOpcionApp } from '../../../utils/ajustes/opcionesApp.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Ayuda, Bloque } from '../piezas/Bloque.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';

export function SeccionOpcionesPersonales() {
  // Until the kitchens arrive, or if none matches, an option shows its own label instead of the
  // kitchen's tab name.
  const cocinas = usarDatos((api) => api.getCocinas()).datos;
  return (
    <Bloque
      titulo="Ajustes personales de la app"
      ayuda="Marca lo que quieres ver en la app. Lo que desmarques se oculta de la pantalla."
    >
      {OPCIONES_APP.map((opcion) => (
        <Opcion
          key={opcion.clave}
          opcion={opcion}
          cocina={cocinas?.find(({ id }) => id === opcion.cocina)?.nombre}
        />
      ))}
    </Bloque>
  );
}

function Opcion({ opcion, cocina }: { opcion: OpcionApp; cocina: string | undefined }) {
  const guardada = usarOpcionApp(opcion.clave);
  // Used just while a save is running, so the switch moves at once. Afterwards the stored value
  // rules again, and a failed save therefore undoes the move by itself.
  const [elegida, ponerElegida] = useState(guardada);
  const guardado = usarGuardado();

  function cambiar(activa: boolean) {
    ponerElegida(activa);
    void guardado.guardar(async () => {
      await guardarAjuste(opcion.clave, activa ? 'si' : 'no');
      // Must come after the awaited save: listeners would otherwise read the old value. If the
      // save throws, no event is sent.
      window.dispatchEvent(new Event(EVENTO_OPCIONES_PERSONALES));
    });
  }

  return (
    <>
      <Interruptor activo={guardado.ocupado ? elegida : guardada} alCambiar={cambiar}>
        {cocina ? `Mostrar la pestaña «${cocina}» en Pedidos` : opcion.etiqueta}
        <Ayuda>{opcion.ayuda}</Ayuda>
      </Interruptor>
      <Mensajes de={guardado} />
    </>
  );
}
