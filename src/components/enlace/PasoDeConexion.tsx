/*
 * Turns the start-up state into one message at a time, from the first wait to a failed connection.
 * The checks run in order, so the later ones can rely on master being there and on the earlier
 * phases being ruled out. After a failure it offers a retry, opening offline where that is
 * allowed, and enrolling this PC as a terminal.
 */
import { useState } from 'react';
import { puente } from '../../utils/puente.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import estilos from './TarjetaDeArranque.module.css';
import { Esperando } from './TarjetaDeArranque.tsx';
import { AltaDeTerminal } from './terminal/AltaDeTerminal.tsx';
import type { Arranque } from './usarArranque.ts';

/** What the start-up card says of the wait for the central server, with the ways out when it fails. */
export function PasoDeConexion({ master, inalcanzable, ocupado, reintentar, abrirSinConexion }: Arranque) {
  // Counts only until master has been read; after that, inalcanzable changes nothing that is drawn
  // here.
  if (!master && inalcanzable) {
    return (
      <Banda tipo="mal">
        No se puede contactar con el servidor local de la aplicación. Cierra y vuelve a abrir Tavol.
      </Banda>
    );
  }
  if (!master) return <Esperando>Iniciando la aplicación…</Esperando>;
  if (master.fase === 'comprobando') {
    return (
      <div>
        <Esperando>{`${master.mensaje} ${master.segundos} s`}</Esperando>
        <p className={estilos.nota}>
          Como mucho {master.maxSegundos} segundos; si no contesta, Tavol se abrirá sin conexión.
        </p>
      </div>
    );
  }
  if (master.fase !== 'sin_conexion') return null;
  // Comes before the buttons are drawn, so neither a retry nor an offline opening can be pressed
  // while the activation runs.
  if (master.activando)
    return <Esperando>Activando este equipo… Tavol se abrirá solo al terminar.</Esperando>;
  return (
    <>
      <Banda tipo="mal">{master.motivo}</Banda>
      <div className={estilos.botones}>
        {master.puedeAbrirSinConexion && (
          <Boton tecla disabled={ocupado} onClick={abrirSinConexion}>
            Abrir sin conexión
          </Boton>
        )}
        <Boton tecla tono="lleno" disabled={ocupado} onClick={reintentar}>
          Reintentar
        </Boton>
      </div>
      <PasarATerminal rechazado={master.rechazado || master.claveRechazada} />
    </>
  );
}

/** A PC that the central server refuses has usually been replaced as the principal: it can go on as a terminal. */
function PasarATerminal({ rechazado }: { rechazado: boolean }) {
  const [pedido, ponerPedido] = useState(false);
  if (!puente.posConfig) return null;
  // A refusal opens the form without a press and keeps it open whatever pedido says; otherwise the
  // button folds and unfolds it.
  const abierto = pedido || rechazado;
  return (
    <>
      <Boton tono="llano" aria-expanded={abierto} onClick={() => ponerPedido(!pedido)}>
        Tengo un código del master
      </Boton>
      {abierto && <AltaDeTerminal posConfig={puente.posConfig} />}
    </>
  );
}
