/*
 * Lets the user pick the ticket printer, try it and store it as impresora_nombre. The choice lives
 * in local state until MarcoDePaso calls guardar. The test goes through the same accion as the
 * frame's buttons, so its failure shows in the frame.
 */
import { Printer } from 'lucide-react';
import { useState } from 'react';
import { guardarAjuste, usarAjustes } from '../../../utils/ajustes/ajustes.ts';
import { opcionesDeImpresora } from '../../../utils/ajustes/impresoras.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Boton } from '../../Boton.tsx';
import { Campo } from '../../Campo.tsx';
import { SelectorTactil } from '../../SelectorTactil.tsx';
import { MarcoDePaso, type Paso } from './MarcoDePaso.tsx';

export function PasoImpresora({ paso }: { paso: Paso }) {
  // The stored setting only provides the first value; later changes to the settings do not move
  // the choice.
  const [elegida, ponerElegida] = useState(usarAjustes().impresora_nombre ?? '');
  // Holds the name that was tested rather than a flag, so picking another printer hides the
  // success message and picking the tested one again brings it back.
  const [probada, ponerProbada] = useState<string>();
  const lista = usarDatos((api) => api.listarImpresoras());
  const accion = usarAccion();

  async function guardar(): Promise<boolean> {
    // With nothing chosen the step still moves on, and the setting stays as it was.
    if (elegida) await guardarAjuste('impresora_nombre', elegida);
    return true;
  }

  const probar = () =>
    accion.ejecutar(async () => {
      // Tests the printer on screen, which may not be stored yet. The name is noted only after the
      // call succeeds.
      await clienteApi.probarImpresora(elegida);
      ponerProbada(elegida);
    });

  const ninguna = lista.cargando ? 'Buscando impresoras…' : 'Ninguna elegida';
  return (
    <MarcoDePaso
      paso={paso}
      accion={accion}
      guardar={guardar}
      hecho={probada === elegida ? 'Ticket de prueba enviado: revisa la impresora.' : ''}
      sinDatos={lista.error}
    >
      <Campo rotulo="Impresora de Windows">
        <SelectorTactil
          ariaLabel="Impresora de Windows"
          opciones={opcionesDeImpresora(lista.datos, elegida, { ninguna, ausente: 'No instalada' })}
          value={elegida}
          onChange={ponerElegida}
        />
      </Campo>
      <Boton icono={Printer} disabled={!elegida || accion.ocupado} onClick={probar}>
        Probar impresora
      </Boton>
    </MarcoDePaso>
  );
}
