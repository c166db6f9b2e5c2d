// A save that waits for the principal ends with its window, and a terminal restarts by itself when it finds the
// principal at a new address. So their count is kept, and the next start tells of those that were left.
// They are not sent again: the principal may by then be another PC, where an order's number means another order.
import { useEffect, useState } from 'react';
import { abrirCopiaFirme } from '../../../utils/copiaFirme.ts';
import { colaEnvios } from '../../../utils/servidor/envioSeguro.ts';

export function usarEnviosPerdidos() {
  const [copia] = useState(() => abrirCopiaFirme('envios-en-espera'));
  const [perdidos, ponerPerdidos] = useState<number>();

  useEffect(() => void copia.leer().then((guardada) => ponerPerdidos(Number(guardada?.texto ?? 0))), [copia]);
  useEffect(() => {
    if (perdidos === undefined) return;
    const anotar = () => copia.guardar({ sello: Date.now(), texto: String(perdidos + colaEnvios.cuantos()) });
    anotar();
    return colaEnvios.suscribir(anotar);
  }, [copia, perdidos]);

  return { perdidos, olvidar: () => ponerPerdidos(0) };
}
