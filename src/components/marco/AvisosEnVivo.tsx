import { CircleAlert, CircleCheck, X } from 'lucide-react';
import { useEffect } from 'react';
import { usarAlmacen } from '../../utils/almacen.ts';
import { avisar, avisos, cerrarAviso } from '../../utils/avisos.ts';
import { clases } from '../../utils/clases.ts';
import { canalActual, esModoTerminal } from '../../utils/servidor/baseApi.ts';
import { conectarSocket } from '../../utils/servidor/conectarSocket.ts';
import { esDeEsteEquipo } from '../../utils/servidor/esteEquipo.ts';
import { Boton } from '../Boton.tsx';
import estilos from './AvisosEnVivo.module.css';
import { avisosDeEvento } from './avisosDeEventos.ts';

/** The stack of notices over the screen, and the ears for the news that becomes one. */
export function AvisosEnVivo() {
  const lista = usarAlmacen(avisos);
  useEffect(() => {
    const socket = conectarSocket();
    const oir = async (evento: string, datos: unknown) => {
      for (const { tipo, texto, ms, equipo = null } of avisosDeEvento(evento, datos, esModoTerminal())) {
        if (await esDeEsteEquipo(equipo)) avisar(tipo, texto, ms);
      }
    };
    // The server keeps warnings about money until a screen of the staff says that it shows them.
    const aLaVista = () => socket.emit('avisos:a_la_vista', canalActual() !== 'kiosco');
    socket.onAny(oir).on('connect', aLaVista);
    if (socket.connected) aLaVista();
    return () => {
      socket.offAny(oir).off('connect', aLaVista);
      if (socket.connected) socket.emit('avisos:a_la_vista', false);
    };
  }, []);
  return (
    <div className={estilos.avisos} aria-live="polite">
      {lista.map(({ id, tipo, texto }) => {
        const Icono = tipo === 'ok' ? CircleCheck : CircleAlert;
        return (
          // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a bigger «Cerrar aviso».
          <div
            key={id}
            className={clases(estilos.aviso, estilos[tipo])}
            // Good news gives way to whoever reaches for what it covers; a failure has to be closed on purpose.
            onClick={tipo === 'ok' ? () => cerrarAviso(id) : undefined}
          >
            <Icono aria-hidden />
            <span>{texto}</span>
            <Boton tono="llano" icono={X} aria-label="Cerrar aviso" onClick={() => cerrarAviso(id)} />
          </div>
        );
      })}
    </div>
  );
}
