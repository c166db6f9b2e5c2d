/*
 * Asks for the supervisor PIN twice and stores it, unless the server says that one is already set.
 * In that case the fields give way to a message and saving just moves on. Errors in what was typed
 * are thrown from guardar, so the frame shows them and the step stays open.
 */
import { useState } from 'react';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { CampoPin } from '../../sesion/CampoPin.tsx';
import { LARGO_PIN } from '../../sesion/TecladoPin.tsx';
import estilos from './MarcoDePaso.module.css';
import { MarcoDePaso, type Paso } from './MarcoDePaso.tsx';

export function PasoPin({ paso }: { paso: Paso }) {
  // undefined while loading or after a failure, so the fields show until a PIN is known to exist.
  const puesto = usarDatos((api) => api.getSupervisores()).datos?.supervisor.configurado;
  const [pin, ponerPin] = useState('');
  const [repetido, ponerRepetido] = useState('');
  const accion = usarAccion();

  async function guardar(): Promise<boolean> {
    // Two blank fields mean no PIN for now. If only the second is filled in, the length check
    // below stops it.
    if (puesto || (!pin && !repetido)) return true;
    if (pin.length !== LARGO_PIN) throw new Error('El PIN tiene que tener 4 cifras.');
    if (pin !== repetido) throw new Error('Los dos PIN no coinciden.');
    await clienteApi.ponerPinSupervisor({ pin });
    return true;
  }

  return (
    <MarcoDePaso
      paso={paso}
      accion={accion}
      guardar={guardar}
      hecho={puesto ? 'El PIN de supervisor ya está puesto.' : ''}
    >
      {!puesto && (
        <div className={estilos.dos}>
          <CampoPin rotulo="PIN nuevo" value={pin} onChange={ponerPin} />
          <CampoPin rotulo="Repítelo" value={repetido} onChange={ponerRepetido} />
        </div>
      )}
    </MarcoDePaso>
  );
}
