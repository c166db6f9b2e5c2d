/*
 * Checks whether the Windows firewall lets the program in from the local network, and offers to
 * allow it when it does not. The data from getRed decides what shows, and it is read again after
 * permission is given. It passes no guardar, so the frame's main button simply moves on whatever
 * the firewall state is.
 */
import { useState } from 'react';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Boton } from '../../Boton.tsx';
import { Vacio } from '../../Vacio.tsx';
import { AvisoRedPublica } from '../AvisoRedPublica.tsx';
import estilos from './MarcoDePaso.module.css';
import { MarcoDePaso, type Paso } from './MarcoDePaso.tsx';

export function PasoRed({ paso }: { paso: Paso }) {
  const red = usarDatos(async (api) => (await api.getRed()).firewall);
  // Only chooses the wording: permission given just now, or already there on arrival. The message
  // itself waits for the estado 'activa'.
  const [abierto, ponerAbierto] = useState(false);
  const accion = usarAccion();
  const cortafuegos = red.datos;
  const activa = cortafuegos?.estado === 'activa';
  const listo = abierto
    ? 'Listo: Windows deja entrar a Tavol en la red local.'
    : 'Tavol ya está permitida en la red local.';

  const permitir = () =>
    accion.ejecutar(async () => {
      // If this fails, neither the flag nor the reload follows. When it succeeds, the reload is
      // what replaces the button with the message.
      await clienteApi.abrirFirewall();
      ponerAbierto(true);
      await red.recargar();
    });

  return (
    <MarcoDePaso paso={paso} accion={accion} hecho={activa ? listo : ''} sinDatos={red.error}>
      {red.cargando && <Vacio cargando>Comprobando el cortafuegos de Windows…</Vacio>}
      {cortafuegos && !activa && (
        <>
          <Boton ocupado="Esperando a Windows…" disabled={!cortafuegos.soportado} onClick={permitir}>
            Permitir Tavol en la red local
          </Boton>
          <p className={estilos.nota}>
            Windows pedirá permiso de administrador. Solo se abre en redes privadas y de dominio.
          </p>
        </>
      )}
      {cortafuegos && <AvisoRedPublica redes={cortafuegos.redes} />}
    </MarcoDePaso>
  );
}
