import { Lock } from 'lucide-react';
import { useState } from 'react';
import { Boton } from '../../../components/Boton.tsx';
import { type Pregunta, preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { cargarPendientesCierre, type PendientesDeCierre } from './cerrar.ts';
import { ModalPagosPendientes } from './ModalPagosPendientes.tsx';

/** A close-out that only lacks the user's word. `cerrar` tells of its own failures. */
export interface Propuesta {
  pregunta: Pregunta;
  cerrar(): Promise<void>;
}

interface PropsDeBoton {
  /** Gives nothing when what was typed will not do. */
  preparar(): Propuesta | undefined;
  disabled?: boolean;
  children: string;
}

/** Closes after one question: about the money still owed when there is any, else the one proposed. */
export function BotonDeCierre({ preparar, disabled, children }: PropsDeBoton) {
  const { ocupado, ejecutar } = usarAccion();
  const [espera, ponerEspera] = useState<(PendientesDeCierre & Propuesta) | null>(null);

  const empezar = () =>
    ejecutar(async () => {
      const propuesta = preparar();
      if (!propuesta) return;
      const debido = await cargarPendientesCierre(clienteApi);
      if (debido.pendientes.pedidos.length || debido.repartidores.length)
        ponerEspera({ ...debido, ...propuesta });
      else if (await preguntar(propuesta.pregunta)) await propuesta.cerrar();
    });

  return (
    <>
      <Boton
        tecla
        delicado
        tono="lleno"
        icono={Lock}
        ocupado="Cerrando…"
        trabajando={ocupado}
        disabled={disabled}
        onClick={empezar}
      >
        {children}
      </Boton>
      {espera && (
        <ModalPagosPendientes
          pendientes={espera.pendientes}
          repartidores={espera.repartidores}
          cerrando={ocupado}
          onVolver={() => ponerEspera(null)}
          onCerrar={() => ejecutar(() => espera.cerrar().finally(() => ponerEspera(null)))}
        />
      )}
    </>
  );
}
