// The order being composed at this window: its record, and the plain rules over it.
import type { TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { idAleatorio } from '../servidor/idempotencia.ts';

export interface ExtraElegido {
  texto: string;
  veces: number;
  /** Cents for each time. */
  suplemento: number;
}

/** What was chosen for a product that has choices. */
export interface EleccionDeMenu {
  /** Chosen options, one id for each unit. */
  ids: number[];
  textos: string[];
  /** Cents of one unit, choices included. */
  precio: number;
  /** Parts of the line's note. */
  notas: string[];
  extras: ExtraElegido[];
  invitacion?: TipoInvitacion;
}

export interface LineaEnCurso {
  lineaId: string;
  /** As the menu held it when it was last read. */
  producto: ProductoCompleto;
  cantidad: number;
  nota: string;
  menu?: EleccionDeMenu;
  /** Cents; only on free-price products. */
  precioLibre?: number;
  /** The line is a treat and is not charged. */
  invitacion?: TipoInvitacion;
}

interface ExtraEnCurso {
  id: string;
  concepto: string;
  importe: number;
}

/** A table, and what its guests have declared in an order that they had before. */
export interface MesaConAlergias {
  mesa: string;
  alergias: readonly string[];
}

export interface PedidoEnCurso {
  mesaNumero: string;
  avisador: number | null;
  items: LineaEnCurso[];
  extras: ExtraEnCurso[];
  /** "normal", "recogida", "cumpleanos", or "cuenta:" and the id of an open account. */
  destino: string;
  cumpleanosNombre: string;
  alergias: string[];
  /** The table that it was started for. Those allergies count while it is still for that one. */
  deMesa?: MesaConAlergias;
  descuentoPersonal: boolean;
  /** Random half of its request keys. Saved with the lines: whatever comes back after a crash is sent once. */
  envio?: string;
  /** The latest request that may have got through, or whose order is still to be paid. */
  intento?: IntentoDeEnvio;
}

export interface LineaEnviada extends Pick<LineaEnCurso, 'lineaId' | 'cantidad' | 'nota'> {
  nombre: string;
  /** Whatever else was chosen for it. */
  eleccion: string;
}

/** What a request carried of the order in progress. */
export interface Enviado extends Omit<PedidoEnCurso, 'items' | 'extras' | 'deMesa' | 'envio' | 'intento'> {
  items: readonly LineaEnviada[];
  extras: readonly Pick<ExtraEnCurso, 'id'>[];
}

export interface IntentoDeEnvio extends Enviado {
  clave: string;
  /** The open account that it adds to; null when it makes an order. */
  cuenta: number | null;
  /** Tells whether the order has been changed since. */
  huella: string;
  /** What came of it, once the answer is here. */
  hecho?: {
    pedido: number;
    numero: number;
    /** Its lines in the order in which they were sent; none in an open account, where they join others. */
    lineas: readonly { id: number; notas: string | null }[];
  };
}

export const PEDIDO_VACIO: Readonly<PedidoEnCurso> = {
  mesaNumero: '',
  avisador: null,
  items: [],
  extras: [],
  destino: 'normal',
  cumpleanosNombre: '',
  alergias: [],
  descuentoPersonal: false,
};

export const pedidoNuevo = (): PedidoEnCurso => ({ ...PEDIDO_VACIO, items: [], extras: [], alergias: [] });

export const pedidoTieneLineas = (pedido: PedidoEnCurso | null | undefined): boolean =>
  Boolean(pedido && (pedido.items.length || pedido.extras.length));

/** Nothing in it that a restart should bring back. */
export const pedidoEnBlanco = (pedido: PedidoEnCurso): boolean =>
  !pedidoTieneLineas(pedido) &&
  !pedido.mesaNumero &&
  !pedido.avisador &&
  pedido.destino === 'normal' &&
  !pedido.cumpleanosNombre &&
  !pedido.alergias.length &&
  !pedido.intento;

type Cambio = (pedido: PedidoEnCurso) => PedidoEnCurso;

/** One more of the line that `igual` finds; without one, a new line. A treat never grows by it. */
function sumar(
  igual: (linea: LineaEnCurso) => boolean,
  nueva: Omit<LineaEnCurso, 'lineaId' | 'cantidad'>,
): Cambio {
  return (pedido) => {
    const linea = pedido.items.find((una) => una.invitacion === nueva.invitacion && igual(una));
    if (linea) return cambiarLinea(linea.lineaId, { cantidad: linea.cantidad + 1 })(pedido);
    return { ...pedido, items: [...pedido.items, { lineaId: idAleatorio(), cantidad: 1, ...nueva }] };
  };
}

/** A product without choices. */
export const anadirProducto = (producto: ProductoCompleto): Cambio =>
  sumar((linea) => linea.producto.id === producto.id && !linea.nota && !linea.menu, {
    producto,
    nota: '',
  });

/** Two choices are the same whatever the order in which they were made. */
const claveDeEleccion = ({ ids, extras }: EleccionDeMenu): string =>
  `${ids.toSorted((a, b) => a - b).join(',')}|${extras
    .map(({ texto, veces }) => `${texto}x${veces}`)
    .sort()
    .join(',')}`;

export function anadirConOpciones(producto: ProductoCompleto, menu: EleccionDeMenu): Cambio {
  const nota = menu.notas.join(', ');
  return sumar(
    (linea) =>
      linea.producto.id === producto.id &&
      linea.menu !== undefined &&
      linea.nota === nota &&
      claveDeEleccion(linea.menu) === claveDeEleccion(menu),
    { producto, nota, menu, ...(menu.invitacion && { invitacion: menu.invitacion }) },
  );
}

export const anadirLibre = (producto: ProductoCompleto, nota: string, precioLibre: number): Cambio =>
  sumar(
    (linea) => linea.producto.id === producto.id && linea.precioLibre === precioLibre && linea.nota === nota,
    { producto, nota, precioLibre },
  );

/** A line left without units is gone. */
export const cambiarLinea =
  (lineaId: string, cambio: Partial<LineaEnCurso>): Cambio =>
  (pedido) => ({
    ...pedido,
    items: pedido.items
      .map((linea) => (linea.lineaId === lineaId ? { ...linea, ...cambio } : linea))
      .filter(({ cantidad }) => cantidad > 0),
  });

export const sumarUnidades =
  (lineaId: string, unidades: number): Cambio =>
  (pedido) => {
    const linea = pedido.items.find((una) => una.lineaId === lineaId);
    return linea ? cambiarLinea(lineaId, { cantidad: linea.cantidad + unidades })(pedido) : pedido;
  };

export const quitarLinea = (lineaId: string): Cambio => cambiarLinea(lineaId, { cantidad: 0 });

/** Charged again without a kind. */
export const invitarLinea =
  (lineaId: string, tipo: TipoInvitacion | undefined): Cambio =>
  (pedido) => ({
    ...pedido,
    items: pedido.items.map((linea) => {
      if (linea.lineaId !== lineaId) return linea;
      const { invitacion: _, ...cobrada } = linea;
      return tipo ? { ...cobrada, invitacion: tipo } : cobrada;
    }),
  });

export const cambiarEleccion =
  (lineaId: string, menu: EleccionDeMenu): Cambio =>
  (pedido) => {
    const cambiado = cambiarLinea(lineaId, { menu, nota: menu.notas.join(', ') })(pedido);
    return invitarLinea(lineaId, menu.invitacion)(cambiado);
  };

export const anadirExtra =
  (concepto: string, importe: number): Cambio =>
  (pedido) => ({ ...pedido, extras: [...pedido.extras, { id: idAleatorio(), concepto, importe }] });

export const quitarExtra =
  (id: string): Cambio =>
  (pedido) => ({ ...pedido, extras: pedido.extras.filter((extra) => extra.id !== id) });
