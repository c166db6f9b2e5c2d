/*
 * Keeps the form state of a dialog that prepares a PDF and runs the request for it. The dialog
 * passes its own request to preparar, which goes through usarAccion, so busy state and error come
 * from there. A new channel and a new attempt both drop the previous result, so an old one is not
 * taken for the answer to what is now on screen.
 */
import { useState } from 'react';
import type { CanalDeEnvio, PdfPreparado } from '../../../comun/tipos/envioFacturas.ts';
import { entregarPdf } from '../../utils/facturas/entregarPdf.ts';
import { usarAccion } from '../../utils/usarAccion.ts';

export type Envio = ReturnType<typeof usarEnvio>;

/** Channel, destination and outcome of a dialog that prepares a PDF; `destinoDe` fills the field of a channel. */
export function usarEnvio(destinoDe: (canal: CanalDeEnvio) => string) {
  const [canal, ponerCanal] = useState<CanalDeEnvio>('email');
  const [destino, ponerDestino] = useState(() => destinoDe('email'));
  const [resultado, ponerResultado] = useState<PdfPreparado>();
  // Goes up once for each prepared PDF; a rejected request leaves it as it was.
  const [envios, ponerEnvios] = useState(0);
  const { ocupado, error, ponerError, ejecutar } = usarAccion();

  function olvidar() {
    ponerError('');
    ponerResultado(undefined);
  }

  return {
    ...{ canal, destino, ponerDestino, resultado, envios, ocupado, error, olvidar },
    // Replaces whatever was typed in the destination, since an address for one channel makes no
    // sense in another.
    elegirCanal(nuevo: CanalDeEnvio) {
      ponerCanal(nuevo);
      ponerDestino(destinoDe(nuevo));
      olvidar();
    },
    preparar: (pedir: () => Promise<PdfPreparado>) =>
      ejecutar(async () => {
        ponerResultado(undefined);
        const preparado = await pedir();
        ponerResultado(preparado);
        // Counted before the delivery, so an error thrown by entregarPdf leaves both the result
        // and the count in place.
        ponerEnvios((cuantos) => cuantos + 1);
        entregarPdf(preparado);
      }),
  };
}
