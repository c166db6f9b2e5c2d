/*
 * Edits the three details of the business over a copy of the settings and stores them one by one
 * when the step is saved. A value that is refused is told beside its field and keeps the step
 * open; other failures go up to the frame.
 */
import { useState } from 'react';
import { guardarAjuste, usarAjustes } from '../../../utils/ajustes/ajustes.ts';
import { esRechazo } from '../../../utils/errores.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Campo, Entrada } from '../../Campo.tsx';
import { MarcoDePaso, type Paso } from './MarcoDePaso.tsx';

const CAMPOS_LOCAL = [
  { clave: 'local_nombre', rotulo: 'Nombre del local' },
  { clave: 'local_nif', rotulo: 'NIF / CIF' },
  { clave: 'local_direccion', rotulo: 'Dirección' },
];

export function PasoLocal({ paso }: { paso: Paso }) {
  const [valores, ponerValores] = useState(usarAjustes());
  const [rechazos, ponerRechazos] = useState<Record<string, string>>({});
  const accion = usarAccion();

  async function guardar(): Promise<boolean> {
    // Stored in order, stopping at the first refusal. If the NIF is refused, the name is already
    // saved and the address has not been tried; the next attempt sends the name again.
    for (const { clave } of CAMPOS_LOCAL) {
      const valor = valores[clave]?.trim();
      try {
        // A blank field is skipped, so clearing one here does not erase the stored value.
        if (valor) await guardarAjuste(clave, valor);
      } catch (fallo) {
        // Only a refusal belongs to a field. Anything else is thrown again for accion to show.
        if (!esRechazo(fallo)) throw fallo;
        ponerRechazos({ [clave]: fallo.message });
        return false;
      }
    }
    return true;
  }

  return (
    <MarcoDePaso paso={paso} accion={accion} guardar={guardar}>
      {CAMPOS_LOCAL.map(({ clave, rotulo }) => (
        <Campo key={clave} rotulo={rotulo} error={rechazos[clave]}>
          <Entrada
            value={valores[clave] ?? ''}
            error={rechazos[clave]}
            onChange={(evento) => {
              ponerValores({ ...valores, [clave]: evento.target.value });
              ponerRechazos({ ...rechazos, [clave]: '' });
            }}
          />
        </Campo>
      ))}
    </MarcoDePaso>
  );
}
