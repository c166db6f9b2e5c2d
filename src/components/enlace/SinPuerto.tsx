/*
 * Offers two ways on when the server's port could not be opened: restart with the same port, or
 * save another and restart. Both run through usarAccion, whose error takes the place of the
 * original reason in the banner.
 */
import { useState } from 'react';
import { impedimentoDePuerto, PUERTO_POR_DEFECTO } from '../../../comun/direccionDeRed.ts';
import type { PosConfig } from '../../../comun/tipos/puente.ts';
import { urlApi } from '../../utils/servidor/baseApi.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { TarjetaDeArranque } from './TarjetaDeArranque.tsx';

/** The principal's server could not open its port: another, first the usual one, gets the restaurant going again. */
export function SinPuerto({ posConfig }: { posConfig: PosConfig }) {
  const { ocupado, error, ejecutar } = usarAccion();
  // Reads what follows the last colon of the API address, so one that ends in :4000 gives 4000. It
  // needs the port to come last, with no path after it.
  const suyo = Number(urlApi().split(':').at(-1));
  const [otro, ponerOtro] = useState(suyo === PUERTO_POR_DEFECTO ? suyo + 1 : PUERTO_POR_DEFECTO);
  // When something rules this port out for good, retrying it is not offered and the button for the
  // other port becomes the main one.
  const puedeQuedarLibre = impedimentoDePuerto(suyo) === null;

  // The port is saved before the restart, and a failed save skips the restart. The next proposal
  // steps over the port that already failed: with suyo 4001 and otro 4000, it is 4002.
  async function usarOtro() {
    try {
      await posConfig.setDeviceSettings({ puerto: otro });
    } catch (fallo) {
      // Taken too.
      ponerOtro(otro + 1 === suyo ? otro + 2 : otro + 1);
      // Thrown again so that ejecutar sees the failure and the restart below is not reached.
      throw fallo;
    }
    await posConfig.restartApp();
  }

  return (
    <TarjetaDeArranque titulo="Tavol no puede abrir su puerto">
      <Banda tipo="mal">{error || posConfig.sinPuerto}</Banda>
      {puedeQuedarLibre && (
        <>
          <p>Cierra el programa que lo usa, o reinicia el PC, y prueba otra vez.</p>
          <Boton tecla tono="lleno" disabled={ocupado} onClick={() => ejecutar(posConfig.restartApp)}>
            Probar otra vez con el mismo
          </Boton>
        </>
      )}
      <p>
        En otro puerto, Tavol se abre con todos sus datos, pero los terminales y móviles tienen que elegir de
        nuevo este PC.
      </p>
      <Boton
        tecla
        tono={puedeQuedarLibre ? undefined : 'lleno'}
        trabajando={ocupado}
        onClick={() => ejecutar(usarOtro)}
      >
        Usar el puerto {otro}
      </Boton>
    </TarjetaDeArranque>
  );
}
