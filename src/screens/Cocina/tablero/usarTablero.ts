// The board alive: its loads, the events that it hears, and what is done to its orders.
import { useEffect, useRef, useState } from 'react';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../../comun/tipos/reparto.ts';
import { usarAlmacen } from '../../../utils/almacen.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import { clienteApi, clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { conectarSocket } from '../../../utils/servidor/conectarSocket.ts';
import { usarAvisoDeCambios } from '../../../utils/servidor/usarAvisoDeCambios.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import type { Ejecutar } from '../../../utils/usarAccion.ts';
import { usarFijas } from '../../../utils/usarFijas.ts';
import { crearTablero } from './almacenTablero.ts';
import { crearNovedades } from './novedades.ts';
import { estaTodoListo } from './pasosDePedido.ts';
import { type Columna, type Pestana, puedePasar } from './pestanas.ts';
import { pitidoPedidoNuevo } from './pitido.ts';
import { dejarEnReserva, tomarDeReserva } from './ReservaDeTablero.ts';
import { usarEventosDePedidos } from './usarEventosDePedidos.ts';

/**
 * Everything a screen needs to show and work the board comes from this hook. Orders live in
 * `tablero`, outside React state. The screen draws from `datos`, while the callbacks ask the store
 * itself through `alDia`, so they judge an order by its present state and not by the copy that a
 * card was drawn with.
 */
export function usarTablero() {
  const [novedades] = useState(() => crearNovedades(pitidoPedidoNuevo));
  // The initialiser runs once per mount. It pairs with `dejarEnReserva` in the effect's cleanup,
  // which hands the store over when the screen closes.
  const [tablero] = useState(() => tomarDeReserva(crearTablero(novedades.anunciar)));
  const [error, ponerError] = useState('');
  const [sinRepartidor, ponerSinRepartidor] = useState<PedidoListado | null>(null);
  // True while the shown error is about a lost connection. It is a ref because it only decides
  // whether a later load may clear that text; nothing is drawn from it.
  const sinConexion = useRef(false);
  const sinSacar = usarImpedimento('POST', '/api/repartidores/pedidos/0/salir');

  // This one rejects when the load fails, so its callers must handle that; `cargarDeFondo`
  // swallows the failure and can be awaited without a catch.
  const cargar = () => tablero.cargarTablero(clienteApi);
  const cargarDeFondo = () => tablero.cargarTablero(clienteApiDeFondo).catch(() => {});

  // Failures end here: the message goes to `error` and the caller gets false instead of a
  // rejection. The old message is cleared before the work starts, so a retry does not run under
  // it.
  const ejecutar: Ejecutar = async (trabajo) => {
    ponerError('');
    try {
      await trabajo();
      return true;
    } catch (fallo) {
      ponerError(mensajeDeError(fallo));
      return false;
    }
  };

  function perderConexion(texto: string) {
    sinConexion.current = true;
    ponerError(texto);
  }

  /** Drivers' routes answer no order: the board is loaded again, also after a refusal. */
  async function conRecarga(llamada: Promise<unknown>): Promise<void> {
    // The `finally` keeps a refusal going to the caller after the reload. As `cargarDeFondo` does
    // not reject, it cannot replace the original error.
    try {
      await llamada;
    } finally {
      await cargarDeFondo();
    }
  }

  async function sacarAReparto(pedido: PedidoListado, repartidor?: number): Promise<void> {
    if (pedido.tipo !== 'delivery') throw new Error('Solo los pedidos a domicilio pueden salir a reparto.');
    // An order that has already left, perhaps from another screen, is not an error: there is
    // nothing to do.
    if (!ESTADOS_PRE_SALIDA.includes(pedido.estado)) return;
    if (sinSacar) throw new Error(`Sacar un pedido a reparto: ${sinSacar.toLowerCase()}.`);
    // A driver passed in wins over the one assigned on the board. With neither, the order is kept
    // in `sinRepartidor`, no departure is sent, and the board is only refreshed.
    const conQuien = repartidor ?? tablero.alDia(pedido).repartidor_id;
    ponerSinRepartidor(conQuien ? null : pedido);
    await (conQuien ? conRecarga(clienteApi.salirPedidoARepartir(pedido.id, repartidor)) : cargarDeFondo());
  }

  const cargarOAvisar = () => cargar().catch((fallo) => perderConexion(mensajeDeError(fallo)));

  const acciones = usarFijas({
    ejecutar,
    cargar,
    cargarDeFondo,
    sacarAReparto,
    dejarSinRepartidor: () => ponerSinRepartidor(null),
    quitarError: () => ponerError(''),
    /** «En reparto» is never sent as a state: an order gets there with its driver. */
    async mover(pedido: PedidoListado, { estado }: Columna, pestana: Pestana) {
      if (estado === 'en_reparto') return sacarAReparto(pedido);
      const ahora = tablero.alDia(pedido);
      if (!puedePasar(ahora, estado, pestana)) {
        throw new Error('El pedido está en la calle: se finaliza desde «Domicilio».');
      }
      // The state is sent only if `estaTodoListo` resolves to true; otherwise the move ends
      // without a change or an error.
      if (await estaTodoListo([ahora], pestana.cocina))
        tablero.fundir(await clienteApi.actualizarEstadoPedido(pedido.id, estado));
    },
    asignar: (id: number, repartidor: number | null) =>
      conRecarga(clienteApi.asignarRepartidor(id, repartidor)),
    /** For a list that has orders which the board does not. */
    abrirPorId: async (id: number) => tablero.abrir(await clienteApi.getPedido(id)),
    verMasAntiguos() {
      tablero.verMasAntiguos();
      return cargarOAvisar();
    },
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs once, when the screen opens.
  useEffect(() => {
    void cargarOAvisar();
    const alFallar = () => perderConexion('Sin conexión con el servidor en tiempo real.');
    const socket = conectarSocket().on('connect_error', alFallar);
    return () => {
      // `off` needs the same function that `on` was given, hence the named constant.
      socket.off('connect_error', alFallar);
      dejarEnReserva(tablero);
    };
  }, []);
  usarAvisoDeCambios([], () =>
    tablero.cargarTablero(clienteApiDeFondo).then(
      () => {
        // Only a connection message is wiped here, so a background load does not erase the refusal
        // of an action before it has been read.
        if (sinConexion.current) ponerError('');
        sinConexion.current = false;
      },
      () => {},
    ),
  );
  usarEventosDePedidos(tablero);

  return { tablero, novedades, datos: usarAlmacen(tablero.datos), error, sinRepartidor, acciones };
}

export type TableroVivo = ReturnType<typeof usarTablero>;
