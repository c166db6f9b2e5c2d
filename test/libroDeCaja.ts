// A small ledger of what changes hands at one till. It knows nothing of how the program keeps its accounts.
import type { MetodoPago } from '../comun/tipos/pedido.ts';

interface Parte {
  metodo: MetodoPago;
  importe: number;
  /** The driver who collected it at the door. */
  repartidor: number | null;
  /** A close-out has passed since. */
  contada: boolean;
}

/** Cash handed back for a cancelled invoice: what it was for, and what left the till on its account. */
interface Devolucion {
  total: number;
  entregado: number;
  contada: boolean;
}

export interface Venta {
  id: number;
  total: number;
  partes: Parte[];
  pagada: boolean;
  /** Cancelled or in the bin: what no close-out had counted has gone back to the customer. */
  fuera: 'cancelada' | 'borrada' | null;
  /** The cash that went back so. */
  salioCon: number;
  devoluciones: Devolucion[];
  /** What its invoice in force is for. */
  facturado: number | null;
}

export class Libro {
  readonly ventas: Venta[] = [];
  private movido = 0;

  abrir(id: number, total: number): Venta {
    const cobro = { partes: [], pagada: false, devoluciones: [], facturado: null };
    const venta: Venta = { id, total, fuera: null, salioCon: 0, ...cobro };
    this.ventas.push(venta);
    return venta;
  }

  /** Cash that is no sale; below 0 it goes out. */
  mover(importe: number): void {
    this.movido += importe;
  }

  cobrar(venta: Venta, metodo: MetodoPago, importe: number, repartidor: number | null = null): void {
    venta.partes.push({ metodo, importe, repartidor, contada: false });
    if (debe(venta) > 0) return;
    venta.pagada = true;
    venta.facturado = venta.total;
  }

  deshacer(venta: Venta): void {
    const efectivo = sinContar(venta);
    Object.assign(venta, { partes: [], pagada: false });
    yaEntregado(venta, efectivo);
  }

  /** Something is taken off a sale that was paid in one go, and the customer gets its price back. */
  rebajar(venta: Venta, total: number): void {
    const antes = sinContar(venta);
    for (const parte of venta.partes) parte.importe = total;
    venta.total = total;
    if (venta.facturado !== null) venta.facturado = total;
    yaEntregado(venta, antes - sinContar(venta));
  }

  retirar(venta: Venta, fuera: 'cancelada' | 'borrada'): void {
    if (!venta.fuera) {
      venta.salioCon = sinContar(venta);
      yaEntregado(venta, venta.salioCon);
    }
    venta.fuera = fuera;
  }

  /** The customer pays again, except for what had been handed back to him for a cancelled invoice. */
  reponer(venta: Venta): void {
    venta.fuera = null;
    let queda = sinContar(venta);
    for (const devolucion of venta.devoluciones) {
      const falta = Math.min(queda, devolucion.total - devolucion.entregado);
      if (falta <= 0) continue;
      queda -= falta;
      venta.devoluciones.push({ total: 0, entregado: falta, contada: false });
      devolucion.total -= falta;
    }
  }

  anularFactura(venta: Venta, conEfectivo: boolean): void {
    const total = venta.facturado ?? 0;
    venta.facturado = null;
    if (!conEfectivo) return;
    const devuelto = venta.fuera ? venta.salioCon : Math.max(0, debe(venta));
    venta.devoluciones.push({ total, entregado: Math.max(0, total - devuelto), contada: false });
  }

  /** What the till has taken since its last close-out. */
  get periodo(): { efectivo: number; tarjeta: number } {
    const enPie = this.ventas.filter(({ fuera }) => !fuera);
    const devuelto = this.ventas.flatMap(({ devoluciones }) =>
      devoluciones.filter(({ contada }) => !contada),
    );
    return {
      efectivo:
        sumar(enPie.map((venta) => sinContar(venta))) +
        this.movido -
        sumar(devuelto.map(({ entregado }) => entregado)),
      tarjeta: sumar(enPie.map((venta) => sinContar(venta, 'tarjeta'))),
    };
  }

  cerrar(): void {
    this.movido = 0;
    for (const { partes, devoluciones } of this.ventas) {
      for (const apunte of [...partes, ...devoluciones]) apunte.contada = true;
    }
  }

  /** He hands in what he has. */
  liquidar(repartidor: number): void {
    for (const parte of this.ventas.flatMap(({ partes }) => partes)) {
      if (parte.repartidor === repartidor) parte.repartidor = null;
    }
  }

  /** The cash that a driver has of the sales that stand. */
  lleva(repartidor: number): number {
    const partes = this.ventas.filter(({ fuera }) => !fuera).flatMap((venta) => venta.partes);
    const suyas = partes.filter((parte) => parte.repartidor === repartidor && parte.metodo === 'efectivo');
    return sumar(suyas.map(({ importe }) => importe));
  }
}

export const debe = ({ total, partes }: Venta): number => total - sumar(partes.map(({ importe }) => importe));

const sumar = (importes: readonly number[]): number =>
  importes.reduce((total, importe) => total + importe, 0);

const sinContar = ({ partes }: Venta, metodo: MetodoPago = 'efectivo'): number =>
  sumar(partes.filter((parte) => parte.metodo === metodo && !parte.contada).map(({ importe }) => importe));

/** The customer is not given again what he already got for a cancelled invoice. */
function yaEntregado({ devoluciones }: Venta, efectivo: number): void {
  let queda = efectivo;
  for (const devolucion of devoluciones.filter(({ contada }) => !contada)) {
    const menos = Math.min(queda, devolucion.entregado);
    devolucion.entregado -= menos;
    queda -= menos;
  }
}
