/*
 * Turns a printer's connection and status text into a badge: bad when disconnected, a warning when
 * connected with something to report, good otherwise.
 */
import { CircleAlert, CircleCheck } from 'lucide-react';
import { Insignia } from '../../../components/Insignia.tsx';

export const PRUEBA_ENVIADA = 'Ticket de prueba enviado — revisa la impresora.';

export function EstadoDeImpresora({ conectada, estado }: { conectada: boolean; estado: string }) {
  if (!conectada) {
    return (
      <Insignia tono="mal" icono={CircleAlert}>
        {estado || 'Sin respuesta'}
      </Insignia>
    );
  }
  // One without paper, or with its lid open, still counts as connected.
  const reparo = estado !== '' && estado !== 'Normal';
  // An empty status and 'Normal' add nothing; other text follows «Conectada».
  return (
    <Insignia tono={reparo ? 'ojo' : 'bien'} icono={reparo ? CircleAlert : CircleCheck}>
      Conectada{reparo && ` · ${estado}`}
    </Insignia>
  );
}
