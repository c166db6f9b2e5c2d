import { useState } from 'react';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Banda } from '../../Banda.tsx';
import { Boton } from '../../Boton.tsx';
import { Vacio } from '../../Vacio.tsx';
import estilos from './MarcoDePaso.module.css';
import { MarcoDePaso, type Paso } from './MarcoDePaso.tsx';

export function PasoRed({ paso }: { paso: Paso }) {
  const red = usarDatos(async (api) => (await api.getRed()).firewall);
  const [abierto, ponerAbierto] = useState(false);
  const accion = usarAccion();
  const cortafuegos = red.datos;
  const publicas = cortafuegos?.redes.filter(({ categoria }) => /public/i.test(categoria)) ?? [];
  const activa = cortafuegos?.estado === 'activa';
  const listo = abierto
    ? 'Listo: Windows deja entrar a Tavol en la red local.'
    : 'Tavol ya está permitida en la red local.';

  const permitir = () =>
    accion.ejecutar(async () => {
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
      {publicas.length > 0 && (
        <Banda tipo="ojo">
          Windows considera «pública» la red {publicas.map(({ nombre }) => nombre).join(', ')}: cámbiala a
          «privada» en Configuración de Windows &gt; Red e Internet.
        </Banda>
      )}
    </MarcoDePaso>
  );
}
