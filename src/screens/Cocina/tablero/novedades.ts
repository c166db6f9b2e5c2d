// The changes that the cook of a kitchen without a printer has to hear of, and to see on their cards.
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { crearAlmacen } from '../../../utils/almacen.ts';
import { guardarLocal, leerLocal } from '../../../utils/memoria.ts';
import { comparar, type Recuerdo, recordar, tieneCambios } from './loVisto.ts';

/** What a kitchen was last shown, by order: it outlives a reload. */
const claveGuardada = (cocina: number): string => `pedidos_visto_en_cocina${cocina}`;
/** Several changes to one order within this time sound once. */
const CALMA_MS = 10_000;
/** No order has this id: it stands for all those that come unannounced. */
const LLEGADOS = 0;

/** By order: only those that have changed since they were sent. */
export type Novedades = ReadonlyMap<number, Recuerdo>;

const NINGUNA: Novedades = new Map();

/** Also when nothing is left in it for that kitchen: its cook still has to see what was taken off. */
export function conCambios(novedades: Novedades, { id }: PedidoListado): boolean {
  const recuerdo = novedades.get(id);
  return recuerdo !== undefined && tieneCambios(recuerdo);
}

/** Newest first, and one that has changed stands where an order made then would. */
export function porNovedad(
  pedidos: readonly PedidoListado[],
  novedades: Novedades,
): readonly PedidoListado[] {
  if (novedades.size === 0) return pedidos;
  // Of the same second, the change came later.
  const cuando = ({ id, created_at }: PedidoListado) => {
    const subido = novedades.get(id)?.subido;
    return subido ? `${subido} ` : created_at;
  };
  return pedidos.toSorted((a, b) => (cuando(a) === cuando(b) ? 0 : cuando(a) < cuando(b) ? 1 : -1));
}

/** A new base gives the same ids again. */
const claveDe = ({ id, created_at }: PedidoListado): string => `${id} ${created_at}`;

/** Nothing in it is news, but its account may be opened again to add to it. */
const estaCerrado = ({ estado, estado_pago }: PedidoListado): boolean =>
  estado === 'entregado' && estado_pago === 'pagado';

export function crearNovedades(pitar: () => void, ahora = Date.now) {
  const datos = crearAlmacen(NINGUNA);
  let cocina: number | undefined;
  let recuerdos = new Map<string, Recuerdo>();
  let pedidos: readonly PedidoListado[] = [];
  /** Orders that need no announcement; none is known until the first look, which comes with the tab. */
  let conocidos: Set<number> | undefined;
  let sonados = new Map<number, number>();

  function guardar(nuevos: typeof recuerdos): void {
    recuerdos = nuevos;
    if (cocina !== undefined) guardarLocal(claveGuardada(cocina), Object.fromEntries(recuerdos));
    const cambiados = pedidos.flatMap((pedido): [number, Recuerdo][] => {
      const recuerdo = recuerdos.get(claveDe(pedido));
      return recuerdo?.subido ? [[pedido.id, recuerdo]] : [];
    });
    datos.poner(cambiados.length ? new Map(cambiados) : NINGUNA);
  }

  /** True when one of them has not sounded for a while. */
  function tocaPitar(cambiados: readonly number[]): boolean {
    sonados = new Map([...sonados].filter(([, cuando]) => ahora() - cuando < CALMA_MS));
    const callados = cambiados.filter((id) => !sonados.has(id));
    for (const id of callados) sonados.set(id, ahora());
    return callados.length > 0;
  }

  return {
    datos,
    /** A new order, or one that is released: it sounds on every tab. */
    anunciar({ id }: PedidoListado): void {
      conocidos?.add(id);
      pitar();
    },
    /** The tab on show: that of a kitchen without a printer, or any other. */
    abrir(nueva: number | undefined): void {
      cocina = nueva;
      pedidos = [];
      conocidos = undefined;
      const guardados = nueva === undefined ? {} : leerLocal<Record<string, Recuerdo>>(claveGuardada(nueva));
      recuerdos = new Map(Object.entries(guardados ?? {}));
      datos.poner(NINGUNA);
    },
    /** Compares the whole board with what was last shown. However much has changed, it sounds once. */
    mirar(nuevos: readonly PedidoListado[]): void {
      if (cocina === undefined || nuevos === pedidos) return;
      pedidos = nuevos;
      const vistos = new Map<string, Recuerdo>();
      const cambiados: number[] = [];
      for (const pedido of pedidos) {
        // What is held has not been sent.
        if (pedido.cocina_retenida) continue;
        const antes = recuerdos.get(claveDe(pedido));
        const recuerdo = antes ? comparar(antes, pedido, cocina) : recordar(pedido, cocina);
        const cerrado = estaCerrado(pedido);
        vistos.set(claveDe(pedido), cerrado && recuerdo.subido ? recordar(pedido, cocina) : recuerdo);
        if (cerrado) continue;
        if (antes && antes !== recuerdo) cambiados.push(pedido.id);
        // It came while the live channel was cut, or back from the deleted ones.
        if (!antes && conocidos?.has(pedido.id) === false && pedido.cocinas.includes(cocina))
          cambiados.push(LLEGADOS);
      }
      const primera = !conocidos;
      conocidos = new Set(pedidos.flatMap(({ id, cocina_retenida }) => (cocina_retenida ? [] : id)));
      const igual =
        vistos.size === recuerdos.size && [...vistos].every(([de, uno]) => recuerdos.get(de) === uno);
      if (primera || !igual) guardar(vistos);
      if (tocaPitar(cambiados)) pitar();
    },
    /** The cook has touched the card as it was shown: what has changed since is still news. */
    atender(mostrado: PedidoListado): void {
      const clave = claveDe(mostrado);
      const antes = recuerdos.get(clave);
      const vigente = pedidos.find(({ id }) => id === mostrado.id);
      if (cocina === undefined || !antes?.subido || !vigente) return;
      const atendido = { ...recordar(mostrado, cocina), subido: antes.subido };
      guardar(new Map(recuerdos).set(clave, comparar(atendido, vigente, cocina)));
    },
  };
}
