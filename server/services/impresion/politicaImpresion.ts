// What an order prints by itself, and when: one rule for each order type.
import type { IdCocina } from '../../../comun/tipos/cocina.ts';
import {
  type AjustesImpresion,
  MOMENTOS,
  type MomentoCocina,
  type MomentoImpresion,
  type ReglaImpresion,
  type SiNo,
} from '../../../comun/tipos/impresion.ts';
import type { OrigenPedido, TipoPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { COCINAS } from '../cocinas/cocinasService.ts';
import { getConfig, setConfig } from '../config/configService.ts';

type Campo = keyof AjustesImpresion;

/**
 * The rule of one order type with its gaps filled in: switches as booleans, copies already between
 * 1 and 5, a moment or 'no' for each kitchen. AjustesImpresion carries the same choices in the
 * form that is saved.
 */
export interface PoliticaImpresion {
  tipo: TipoPedido;
  ticket: boolean;
  ticketCuando: MomentoImpresion;
  ticketPagados: boolean;
  ticketCopias: number;
  impresora: string;
  qr: AjustesImpresion['qr'];
  cocinasCuando: Record<IdCocina, MomentoCocina>;
  cocinasCopias: number;
}

/**
 * tipoValido accepts no type outside this list, and listar returns the rules in this order.
 */
const TIPOS: readonly { id: TipoPedido; nombre: string }[] = [
  { id: 'mesa', nombre: 'Local' },
  { id: 'delivery', nombre: 'Domicilio' },
  { id: 'recogida', nombre: 'Recogida' },
];

export const COPIAS_MAX = 5;

/**
 * guardar accepts only the keys of this object, so a new setting needs its entry here. getPolitica
 * takes just `qr` from these values; its other fallbacks stand in its own code, and a change here
 * alone does not move them.
 */
export const DEFECTOS: Readonly<AjustesImpresion> = {
  ticket: 'si',
  ticket_cuando: 'entrar',
  ticket_pagados: 'si',
  ticket_copias: 1,
  impresora: '',
  qr: 'heredar',
  cocina1_cuando: 'entrar',
  cocina2_cuando: 'entrar',
  cocinas_copias: 1,
};

const claveCocina = (id: IdCocina): 'cocina1_cuando' | 'cocina2_cuando' => `cocina${id}_cuando`;

/**
 * For example `impresion_delivery_ticket_cuando`. Older fields such as `cuando` and `cocinas` pass
 * through here too, so the field is a plain string.
 */
const claveDe = (tipo: TipoPedido, campo: string): string => `impresion_${tipo}_${campo}`;

const tipoValido = (tipo: unknown): tipo is TipoPedido => TIPOS.some(({ id }) => id === tipo);

/**
 * 'reparto' holds only for deliveries. Under another type the same word is odd: getPolitica falls
 * back from it and guardar refuses it.
 */
const momentoValido = (tipo: TipoPedido, momento: unknown): momento is MomentoImpresion =>
  MOMENTOS.some((conocido) => conocido === momento) && (momento !== 'reparto' || tipo === 'delivery');

const esSiNo = (valor: unknown): valor is SiNo => valor === 'si' || valor === 'no';
const esQr = (valor: unknown): valor is AjustesImpresion['qr'] => valor === 'heredar' || esSiNo(valor);

/** Never throws: an odd value in the base counts as the default, so that it stops no print. */
export function getPolitica(db: Base, tipoPedido: unknown): PoliticaImpresion {
  // An unknown type gets the rule of mesa here, while guardar refuses it.
  const tipo = tipoValido(tipoPedido) ? tipoPedido : 'mesa';
  const leer = (campo: string): string => {
    try {
      return getConfig(db, claveDe(tipo, campo))?.trim() ?? '';
    } catch {
      return '';
    }
  };
  const momento = (campo: string, porDefecto: MomentoImpresion): MomentoImpresion => {
    const valor = leer(campo);
    return momentoValido(tipo, valor) ? valor : porDefecto;
  };
  const qr = leer('qr');
  // One moment for ticket and kitchens, used where they have none of their own. With only `cuando`
  // = 'preparar' stored, the ticket and both kitchens print at 'preparar'.
  const unicoMomento = momento('cuando', 'entrar');
  const cocinaDe = (id: IdCocina): MomentoCocina => {
    // The order decides: the kitchen's own value wins, then the older switch and list, then the
    // shared moment. A kitchen with its own 'entrar' therefore prints even if `cocinas` still says
    // 'no'.
    const valor = leer(claveCocina(id));
    if (valor === 'no' || momentoValido(tipo, valor)) return valor;
    return cocinaApagadaAntes(id, leer) ? 'no' : unicoMomento;
  };
  // Both ticket switches are on unless the base says 'no', so a missing or unreadable value does
  // not stop the paper.
  return {
    tipo,
    ticket: leer('ticket') !== 'no',
    ticketCuando: momento('ticket_cuando', unicoMomento),
    ticketPagados: leer('ticket_pagados') !== 'no',
    ticketCopias: copias(leer('ticket_copias')),
    impresora: leer('impresora'),
    qr: esQr(qr) ? qr : DEFECTOS.qr,
    cocinasCuando: { 1: cocinaDe(1), 2: cocinaDe(2) },
    cocinasCopias: copias(leer('cocinas_copias')),
  };
}

/**
 * Bends a stored value into range where validarCopias would refuse it: '0' and '-3' give 1, '9'
 * gives 5, '3x' gives 3, and no number at all gives 1.
 */
const copias = (texto: string): number => Math.min(Math.max(Number.parseInt(texto, 10) || 1, 1), COPIAS_MAX);

/** Older bases had one switch and one list for the kitchens. */
function cocinaApagadaAntes(id: IdCocina, leer: (campo: string) => string): boolean {
  if (leer('cocinas') === 'no') return true;
  // The list names the kitchens that print, so '2' switches off kitchen 1. Pieces that are not
  // numbers from 1 to 99 drop out, and a list with nothing left switches off none.
  const cuales = leer('cocinas_cuales')
    .split(/[,;\s]+/)
    .map((trozo) => Number.parseInt(trozo, 10))
    .filter((numero) => numero >= 1 && numero <= 99);
  return cuales.length > 0 && !cuales.includes(id);
}

/**
 * The result may be empty and must be handed on as it is: apuntar reads a missing list, not an
 * empty one, as every kitchen that is not off.
 */
export const cocinasEn = ({ cocinasCuando }: PoliticaImpresion, momento: MomentoImpresion): number[] =>
  COCINAS.filter((id) => cocinasCuando[id] === momento);

/** Orders of the mobile app print by rules of their own. */
export const esDeApp = (origen: OrigenPedido): boolean => origen === 'kiosko' || origen === 'camarero';

/** Whether the customer ticket of a new order is due at once; if not, the retries must not touch it. */
export function ticketAlCrear(
  db: Base,
  { origen, tipo, pagado = false }: { origen: OrigenPedido; tipo: TipoPedido; pagado?: boolean },
): boolean {
  return !esDeApp(origen) && tocaTicket(getPolitica(db, tipo), 'entrar', pagado);
}

/**
 * An unpaid order never looks at ticketPagados; a paid one needs it. With ticketCuando 'entrar'
 * the answer at 'preparar' is false, paid or not.
 */
export const tocaTicket = (
  { ticket, ticketCuando, ticketPagados }: PoliticaImpresion,
  momento: MomentoImpresion,
  pagado: boolean,
): boolean => ticket && ticketCuando === momento && (!pagado || ticketPagados);

/**
 * Gives the rule that applies, not what the base literally holds: a moment inherited from the
 * older fields comes out as the field's own.
 */
function paraAjustes(db: Base, tipo: unknown): AjustesImpresion {
  const politica = getPolitica(db, tipo);
  return {
    ticket: politica.ticket ? 'si' : 'no',
    ticket_cuando: politica.ticketCuando,
    ticket_pagados: politica.ticketPagados ? 'si' : 'no',
    ticket_copias: politica.ticketCopias,
    impresora: politica.impresora,
    qr: politica.qr,
    cocina1_cuando: politica.cocinasCuando[1],
    cocina2_cuando: politica.cocinasCuando[2],
    cocinas_copias: politica.cocinasCopias,
  };
}

export const listar = (db: Base): ReglaImpresion[] =>
  TIPOS.map(({ id, nombre }) => ({ id, nombre, ...paraAjustes(db, id) }));

/** Stores the fields that come, all or none. */
export function guardar(
  db: Base,
  tipo: unknown,
  cambios: unknown = {},
): AjustesImpresion & { id: TipoPedido } {
  if (!tipoValido(tipo)) throw fallo('Tipo de pedido no válido (mesa, delivery o recogida)', 400);
  if (cambios === null || typeof cambios !== 'object' || Array.isArray(cambios)) {
    throw fallo('Faltan los cambios a guardar', 400);
  }
  // Every field is checked before the transaction begins, so one bad value throws with nothing
  // written. An empty object writes nothing and returns the present rule.
  const valores = Object.entries(cambios).map(
    ([campo, valor]) => [claveDe(tipo, campo), validar(tipo, campo, valor)] as const,
  );
  return transaccion(db, () => {
    for (const [clave, valor] of valores) setConfig(db, clave, valor);
    return { id: tipo, ...paraAjustes(db, tipo) };
  });
}

function validar(tipo: TipoPedido, campo: string, valor: unknown): string {
  // Own keys only, so that an inherited name such as 'toString' is refused too. The cast below
  // relies on this check.
  if (!Object.hasOwn(DEFECTOS, campo)) throw fallo(`Opción desconocida: ${campo}`, 400);
  switch (campo as Campo) {
    case 'ticket':
    case 'ticket_pagados':
      if (esSiNo(valor)) return valor;
      throw fallo(`La opción ${campo} debe ser sí o no`, 400);
    case 'qr':
      if (esQr(valor)) return valor;
      throw fallo('«QR de pago» debe ser: como en Ajustes personales, con QR o sin QR', 400);
    case 'ticket_copias':
    case 'cocinas_copias':
      return validarCopias(valor);
    case 'impresora':
      // The length counts before trimming: 200 characters and a trailing blank are refused.
      if (typeof valor === 'string' && valor.length <= 200) return valor.trim();
      throw fallo('El nombre de la impresora no es válido', 400);
    case 'ticket_cuando':
      if (momentoValido(tipo, valor)) return valor;
      throw fallo(motivoDeMomento(valor, ''), 400);
    case 'cocina1_cuando':
    case 'cocina2_cuando':
      if (valor === 'no' || momentoValido(tipo, valor)) return valor;
      throw fallo(motivoDeMomento(valor, ' o no imprimir'), 400);
  }
}

function validarCopias(valor: unknown): string {
  // Text such as ' 3 ' is stored as '3'. Other kinds, like true or null, count as 0 and fail the
  // range, as do 2.5 and 6.
  const numero = typeof valor === 'number' || typeof valor === 'string' ? Number(valor) : 0;
  if (Number.isInteger(numero) && numero >= 1 && numero <= COPIAS_MAX) return String(numero);
  throw fallo(`Las copias deben ser un número entre 1 y ${COPIAS_MAX}`, 400);
}

/**
 * Called only once the moment has been refused, so 'reparto' here means that the order is not a
 * delivery.
 */
const motivoDeMomento = (valor: unknown, oNoImprimir: string): string =>
  valor === 'reparto'
    ? '«Al pasar a En reparto» solo existe en los pedidos a domicilio'
    : `«Cuándo imprimir» debe ser: al entrar, al preparar, al sacarlo a repartir (solo domicilio), solo a mano${oNoImprimir}`;
