/*
 * Loads the customer display's settings and lays out the blocks that edit them in two columns. All
 * the blocks receive the same edit state, so a colour moved in one is seen at once by the previews
 * in another, and their saves share one set of messages at the bottom.
 */
import { useId } from 'react';
import type { AjustesDePantalla } from '../../../../comun/tipos/pantallaCliente.ts';
import { type Datos, usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Bloque } from '../piezas/Bloque.tsx';
import { sinGuardar } from '../piezas/BotonGuardar.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { BloqueGeneral } from './BloqueGeneral.tsx';
import { BloqueImagenes } from './BloqueImagenes.tsx';
import { BloqueRed } from './BloqueRed.tsx';
import { BloqueEspera, BloqueFondo, BloqueTamanos } from './BloquesDeAspecto.tsx';
import estilos from './pantalla.module.css';
import { usarEdicion } from './usarEdicion.ts';

export function SeccionPantallaCliente() {
  const carga = usarDatos((api) => api.getPantallaClienteAjustes());
  // The editing hook needs loaded settings and hooks cannot be called conditionally, so it lives
  // in a child that is mounted only once there is data.
  if (carga.datos) return <Bloques datos={carga.datos} carga={carga} />;
  return (
    <Bloque titulo="Pantalla">
      <Carga de={carga} />
    </Bloque>
  );
}

function Bloques({ datos, carga }: { datos: AjustesDePantalla; carga: Datos<AjustesDePantalla> }) {
  const id = useId();
  // Settings returned by a save replace the loaded ones through this callback, so every block
  // redraws from what the server answered, with local edits still on top.
  const edicion = usarEdicion(datos, (nuevos) => carga.poner(() => nuevos));
  return (
    <>
      <div className={estilos.columnas}>
        <div className={estilos.pila}>
          <BloqueGeneral {...edicion} />
          <BloqueImagenes {...edicion} />
          <BloqueTamanos {...edicion} />
          <BloqueRed {...edicion} recargar={carga.recargar} />
        </div>
        <div className={estilos.pila}>
          <BloqueFondo {...edicion} />
          <BloqueEspera {...edicion} />
        </div>
      </div>
      <div
        id={id}
        className={estilos.mensajes}
        {...sinGuardar(edicion.pendiente, 'prueba otra vez con «Guardar cambios»')}
      >
        <Mensajes de={edicion.guardado} />
      </div>
    </>
  );
}
