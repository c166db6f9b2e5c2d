// The board's copy of the open orders: loaded whole, then kept equal to the server change by change.
import type { PedidoListado, Tablero } from '../../../../comun/tipos/pedido.ts';
import type { Repartidor } from '../../../../comun/tipos/reparto.ts';
import { crearAlmacen } from '../../../utils/almacen.ts';
import { crearEco } from '../../../utils/pedido/ecoDePedidos.ts';
import type { ClienteApi } from '../../../utils/servidor/clienteApi.ts';

interface DatosDeTablero extends Tablero {
  cargado: boolean;
  repartidores: readonly Repartidor[];
  fondoDiario: number;
  /** A driver who has been out for longer is flagged. */
  avisoMinutos: number;
  /** The order of the dialog; it stays there when it leaves the board. */
  abierto: PedidoListado | null;
}

export type ApiDeTablero = Pick<ClienteApi, 'getTablero' | 'getRepartidores'>;

const FINALIZADOS_POR_TANDA = 100;
const VUELTAS_DE_CARGA = 3;

const nuevosPrimero = (a: PedidoListado, b: PedidoListado): number =>
  a.created_at === b.created_at ? b.id - a.id : a.created_at < b.created_at ? 1 : -1;

export function crearTablero(anunciar: (pedido: PedidoListado) => void, ahora = Date.now) {
  const datos = crearAlmacen<DatosDeTablero>({
    cargado: false,
    pedidos: [],
    anteriores: 0,
    repartidores: [],
    fondoDiario: 7000,
    avisoMinutos: 45,
    abierto: null,
  });
  const cambiar = (cambio: Partial<DatosDeTablero>) => datos.poner((antes) => ({ ...antes, ...cambio }));
  const buscar = (id: number) => datos.leer().pedidos.find((pedido) => pedido.id === id);
  /** The card that was tapped may have been held still, older than the board. */
  const alDia = (pedido: PedidoListado): PedidoListado => buscar(pedido.id) ?? pedido;
  const sin = (id: number) => datos.leer().pedidos.filter((pedido) => pedido.id !== id);
  let finalizados = FINALIZADOS_POR_TANDA;
  let generacion = 0;
  let cambiosEnVivo = 0;
  const eco = crearEco(ahora);

  /** An answer that travelled while an order changed may be older than the board: it is asked for again. */
  async function cargarTablero(api: ApiDeTablero): Promise<void> {
    const mia = ++generacion;
    for (let vuelta = 1; ; vuelta++) {
      const vistos = cambiosEnVivo;
      // The kitchen's role may not read the drivers, and this is its only screen.
      const [tablero, reparto] = await Promise.all([
        api.getTablero(finalizados),
        api.getRepartidores().catch(() => null),
      ]);
      if (mia !== generacion) return;
      if (vistos !== cambiosEnVivo && vuelta < VUELTAS_DE_CARGA) continue;
      const { abierto } = datos.leer();
      const pedidos = conLosDeAntes(tablero.pedidos, datos.leer().pedidos);
      return cambiar({
        cargado: true,
        pedidos,
        anteriores: tablero.anteriores,
        abierto: pedidos.find(({ id }) => id === abierto?.id) ?? abierto,
        ...(reparto && {
          repartidores: reparto.repartidores,
          fondoDiario: reparto.fondo_diario,
          avisoMinutos: reparto.aviso_minutos,
        }),
      });
    }
  }

  function poner(pedido: PedidoListado): void {
    cambiosEnVivo++;
    const sigue = pedido.estado !== 'cancelado';
    if (sigue && buscar(pedido.id)?.cocina_retenida && !pedido.cocina_retenida) anunciar(pedido);
    cambiar({
      pedidos: sigue ? [...sin(pedido.id), pedido].sort(nuevosPrimero) : sin(pedido.id),
      ...(datos.leer().abierto?.id === pedido.id && { abierto: pedido }),
    });
  }

  function oir(pedido: PedidoListado): void {
    eco.oir(pedido);
    poner(pedido);
  }

  return {
    datos,
    alDia,
    cargarTablero,
    verMasAntiguos(): void {
      finalizados += FINALIZADOS_POR_TANDA;
    },
    oir,
    oirNuevo(pedido: PedidoListado): void {
      if (!pedido.cocina_retenida) anunciar(pedido);
      oir(pedido);
    },
    /** Takes the answer of an action. */
    fundir(pedido: PedidoListado): void {
      if (eco.esNoticia(pedido, buscar(pedido.id))) poner(pedido);
    },
    retocar(id: number, cambio: Partial<PedidoListado>): void {
      const pedido = buscar(id);
      if (pedido) poner({ ...pedido, ...cambio });
    },
    quitar(id: number): void {
      cambiosEnVivo++;
      cambiar({ pedidos: sin(id) });
    },
    ponerRepartidor(repartidor: Repartidor): void {
      const otros = datos.leer().repartidores.filter(({ id }) => id !== repartidor.id);
      const repartidores = repartidor.activo ? [...otros, repartidor] : otros;
      cambiar({ repartidores: repartidores.sort((a, b) => a.nombre.localeCompare(b.nombre, 'es')) });
    },
    abrir: (pedido: PedidoListado) => cambiar({ abierto: alDia(pedido) }),
    cerrar: () => cambiar({ abierto: null }),
  };
}

export type AlmacenTablero = ReturnType<typeof crearTablero>;

/** An order that has not changed stays the same object, so that a load draws only the cards that differ. */
function conLosDeAntes(nuevos: PedidoListado[], antes: readonly PedidoListado[]): PedidoListado[] {
  const porId = new Map(antes.map((pedido) => [pedido.id, pedido]));
  return nuevos.map((nuevo) => {
    const viejo = porId.get(nuevo.id);
    return viejo && JSON.stringify(viejo) === JSON.stringify(nuevo) ? viejo : nuevo;
  });
}
