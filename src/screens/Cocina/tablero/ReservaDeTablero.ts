// The orders are kept at hand behind the other screens, so that the board opens without waiting for its load.
import { useEffect, useState } from 'react';
import { clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { conectarSocket } from '../../../utils/servidor/conectarSocket.ts';
import { type AlmacenTablero, crearTablero } from './almacenTablero.ts';
import { usarEventosDePedidos } from './usarEventosDePedidos.ts';

/** Events keep it current; a load only sheds old finished orders, and is too heavy to repeat during sales. */
const RECARGA_MS = 3_600_000;

let reserva: AlmacenTablero | undefined;

/** Draws nothing and never beeps. The shell mounts one for each user who may see the board. */
export function ReservaDeTablero() {
  const [tablero] = useState(() => crearTablero(() => {}));
  usarEventosDePedidos(tablero);
  useEffect(() => {
    reserva = tablero;
    const cargar = () => void tablero.cargarTablero(clienteApiDeFondo).catch(() => {});
    const olvidar = () => tablero.datos.poner((antes) => ({ ...antes, cargado: false }));
    const socket = conectarSocket().on('connect', cargar).on('disconnect', olvidar);
    if (socket.connected) cargar();
    const reloj = setInterval(cargar, RECARGA_MS);
    return () => {
      reserva = undefined;
      socket.off('connect', cargar).off('disconnect', olvidar);
      clearInterval(reloj);
    };
  }, [tablero]);
  return null;
}

/** Fills a new board, unless events may have been missed. The board still loads for itself. */
export function tomarDeReserva(tablero: AlmacenTablero): AlmacenTablero {
  const datos = reserva?.datos.leer();
  if (datos?.cargado && conectarSocket().connected) tablero.datos.poner(datos);
  return tablero;
}

/** A board that closes has loaded more recently than the reserve. */
export function dejarEnReserva(tablero: AlmacenTablero): void {
  const datos = tablero.datos.leer();
  if (datos.cargado && reserva?.datos.leer().cargado) reserva.datos.poner({ ...datos, abierto: null });
}
