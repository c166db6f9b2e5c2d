import { PUERTO_POR_DEFECTO } from '../../../comun/direccionDeRed.ts';
import type { PosConfig } from '../../../comun/tipos/puente.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { TarjetaDeArranque } from './TarjetaDeArranque.tsx';

/** The principal's server could not open its port: the usual one gets the restaurant going again. */
export function SinPuerto({ posConfig }: { posConfig: PosConfig }) {
  const { ocupado, error, ejecutar } = usarAccion();

  async function usarElDeSiempre() {
    await posConfig.setDeviceSettings({ puerto: PUERTO_POR_DEFECTO });
    await posConfig.restartApp();
  }

  return (
    <TarjetaDeArranque titulo="Tavol no puede abrir su puerto">
      <Banda tipo="mal">{error || posConfig.sinPuerto}</Banda>
      <p>
        Con el puerto de siempre, el {PUERTO_POR_DEFECTO}, Tavol se abre con todos sus datos. Los terminales y
        móviles que usaban el otro tienen que elegir de nuevo este PC.
      </p>
      <Boton tecla tono="lleno" trabajando={ocupado} onClick={() => ejecutar(usarElDeSiempre)}>
        Usar el puerto {PUERTO_POR_DEFECTO}
      </Boton>
      <Boton tecla disabled={ocupado} onClick={() => ejecutar(posConfig.restartApp)}>
        Probar otra vez con el mismo
      </Boton>
    </TarjetaDeArranque>
  );
}
