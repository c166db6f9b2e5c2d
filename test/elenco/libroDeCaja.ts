// A small ledger of what changes hands. It knows nothing of how the program keeps its accounts: each act puts money
// into a drawer or takes it out, at the moment when that happens.
import type { MetodoPago } from '../../comun/tipos/pedido.ts';

interface Parte {
  metodo: MetodoPago;
  importe: number;
  caja: string;
  /** The driver who collected it at the door. */
  repartidor: number | null;
  /** Its till has been closed since. */
  contada: boolean;
  /** Cash that the customer has got back for its cancelled invoice. */
  reembolsado: number;
  /** Cash that he got back because the sale was cancelled or deleted. */
  devuelto: number;
  /** Cash that left the sums of its till with a sale that was cancelled or deleted. */
  retirada: boolean;
  /** Cash that left a till for its invoice while the sale kept its own. */
  salido: number;
}

export interface Venta {
  id: number;
  total: number;
  partes: Parte[];
  pagada: boolean;
  fuera: 'cancelada' | 'borrada' | null;
  /** What its invoice in force is for. */
  facturado: number | null;
}

export class Libro {
  readonly ventas: Venta[] = [];
  private readonly cajones = new Map<string, Record<MetodoPago, number>>();
  private movido = 0;

  /** What a till has taken since it was last closed. */
  cajon(caja: string): Record<MetodoPago, number> {
    return this.cajones.getOrInsertComputed(caja, () => ({ efectivo: 0, tarjeta: 0 }));
  }

  /** Or taken out, when it is negative. */
  meter(caja: string, importe: number): void {
    this.cajon(caja).efectivo += importe;
    this.movido += importe;
  }

  /** What all the tills together have kept of the sales that stand, and of what was put in and taken out. */
  neto({ soloSaldadas }: { soloSaldadas: boolean }): number {
    const deVenta = ({ fuera, pagada, partes }: Venta): number =>
      sumar(
        partes.map(({ metodo, importe, salido }) => {
          if (metodo === 'tarjeta') return -salido;
          return !fuera && (pagada || !soloSaldadas) ? importe - salido : 0;
        }),
      );
    return this.movido + sumar(this.ventas.map(deVenta));
  }

  abrir(id: number, total: number): Venta {
    const venta: Venta = { id, total, partes: [], pagada: false, fuera: null, facturado: null };
    this.ventas.push(venta);
    return venta;
  }

  cobrar(
    venta: Venta,
    pago: Pick<Parte, 'metodo' | 'importe' | 'caja'> & { repartidor?: number | undefined },
  ): void {
    const { metodo, importe, caja, repartidor = null } = pago;
    venta.partes.push({
      ...pago,
      repartidor,
      contada: false,
      reembolsado: 0,
      devuelto: 0,
      retirada: false,
      salido: 0,
    });
    this.cajon(caja)[metodo] += importe;
    if (debe(venta) > 0) return;
    venta.pagada = true;
    venta.facturado = venta.total;
  }

  /** One payment or all were a mistake, and go back, but for what the customer already has. */
  deshacer(venta: Venta, cual?: number): void {
    const erradas = cual === undefined ? venta.partes.splice(0) : venta.partes.splice(cual, 1);
    for (const parte of erradas) this.devolver(parte);
    venta.pagada = false;
  }

  /** Something is taken off a sale that was paid in one go, and the customer gets its price back from that till. */
  rebajar(venta: Venta, total: number, caja: string): void {
    for (const parte of venta.partes) {
      const resto = parte.importe - total;
      if (parte.metodo === 'efectivo') {
        this.cajon(caja).efectivo -= Math.min(resto, parte.importe - parte.reembolsado);
        parte.reembolsado = Math.min(parte.reembolsado, total);
        parte.salido = Math.min(parte.salido, total);
      } else if (!parte.contada) this.cajon(parte.caja).tarjeta -= resto;
      parte.importe = total;
    }
    venta.total = total;
    if (venta.facturado !== null) venta.facturado = total;
  }

  /** A sale that a close-out has counted stays as it was. */
  retirar(venta: Venta, fuera: 'cancelada' | 'borrada'): void {
    if (!venta.fuera) {
      for (const parte of venta.partes.filter(({ contada }) => !contada)) {
        parte.devuelto = this.devolver(parte);
        if (parte.metodo === 'efectivo') Object.assign(parte, { salido: 0, retirada: true });
      }
    }
    venta.fuera = fuera;
  }

  /**
   * The customer pays again what he was given. Once the till that gave it has been closed no sum says so, and he is
   * taken to have paid it all.
   */
  reponer(venta: Venta): void {
    venta.fuera = null;
    for (const parte of venta.partes) {
      if (!parte.contada) {
        this.cajon(parte.caja)[parte.metodo] += parte.metodo === 'tarjeta' ? parte.importe : parte.devuelto;
        if (parte.metodo === 'efectivo') parte.salido = parte.importe - parte.devuelto;
      } else if (parte.retirada) parte.reembolsado = 0;
      Object.assign(parte, { devuelto: 0, retirada: false });
    }
  }

  /** With cash from that till, for whatever of it the customer has not got back yet. */
  anularFactura(venta: Venta, caja: string | null): void {
    let queda = venta.facturado ?? 0;
    venta.facturado = null;
    if (!caja) return;
    for (const parte of venta.partes) {
      const suyo = Math.min(queda, parte.importe - parte.reembolsado);
      const yaTiene = Math.min(suyo, parte.devuelto);
      this.cajon(caja).efectivo -= suyo - yaTiene;
      parte.salido += suyo - yaTiene;
      parte.reembolsado += suyo;
      parte.devuelto -= yaTiene;
      queda -= suyo;
    }
  }

  cerrar(caja: string): void {
    this.cajones.delete(caja);
    for (const parte of this.partes()) if (parte.caja === caja) parte.contada = true;
  }

  /** He hands in what he has. */
  liquidar(repartidor: number): void {
    for (const parte of this.partes()) if (parte.repartidor === repartidor) parte.repartidor = null;
  }

  /** The cash that a driver has of the sales that stand. */
  lleva(repartidor: number): number {
    const enPie = this.ventas.filter(({ fuera }) => !fuera).flatMap(({ partes }) => partes);
    const suyas = enPie.filter((parte) => parte.repartidor === repartidor && parte.metodo === 'efectivo');
    return sumar(suyas.map(({ importe }) => importe));
  }

  private partes = (): Parte[] => this.ventas.flatMap(({ partes }) => partes);

  /** Gives the cash that leaves. */
  private devolver({ metodo, importe, caja, reembolsado }: Parte): number {
    const efectivo = metodo === 'efectivo' ? importe - reembolsado : 0;
    this.cajon(caja)[metodo] -= metodo === 'efectivo' ? efectivo : importe;
    return efectivo;
  }
}

export const debe = ({ total, partes }: Venta): number => total - sumar(partes.map(({ importe }) => importe));

const sumar = (importes: readonly number[]): number =>
  importes.reduce((total, importe) => total + importe, 0);
