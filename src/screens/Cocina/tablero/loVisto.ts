// What the screen of a kitchen without a printer has shown of an order, and what its cook has still to notice.
import { nombreAlergeno } from '../../../../comun/alergenos.ts';
import type { LineaPedido, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { esCosteExtra, esDictada, nombreDeLinea, notasEntreParentesis } from '../textosPedido.ts';

/** A dish with its note, or an allergy. */
interface Dicho {
  clave: string;
  /** Of a dish: with another note it is still the same one. */
  producto?: number;
  texto: string;
  hay: number;
}

/** With what has happened to it since the card was last touched. */
interface Visto extends Dicho {
  mas?: number;
  menos?: number;
  otraNota?: boolean;
}

export interface Recuerdo {
  platos: readonly Visto[];
  alergias: readonly Visto[];
  /** The order's last change: its card stands where an order made then would. */
  subido?: string;
}

const platoConNota = ({ producto_id, notas }: LineaPedido): string => `${producto_id} ${notas ?? ''}`;

/** By dish and not by line: a gift or a split bill divides a line, and that is nothing to the cook. */
function platosDe({ items }: PedidoListado, cocina: number): Dicho[] {
  const platos = new Map<string, Dicho>();
  for (const linea of items) {
    if (linea.cocina !== cocina || esCosteExtra(linea)) continue;
    const clave = platoConNota(linea);
    platos.set(clave, {
      clave,
      producto: linea.producto_id,
      texto: nombreDeLinea(linea) + (esDictada(linea) ? '' : notasEntreParentesis(linea.notas)),
      hay: linea.cantidad + (platos.get(clave)?.hay ?? 0),
    });
  }
  return [...platos.values()];
}

const alergiasDe = ({ alergias }: PedidoListado): Dicho[] =>
  alergias.map((clave) => ({ clave, texto: `Alergia: ${nombreAlergeno(clave)}`, hay: 1 }));

/** The order as it stands, with nothing to notice in it. */
export const recordar = (pedido: PedidoListado, cocina: number): Recuerdo => ({
  platos: platosDe(pedido, cocina),
  alergias: alergiasDe(pedido),
});

/** The very same memory when the order says the same to this kitchen. */
export function comparar(antes: Recuerdo, pedido: PedidoListado, cocina: number): Recuerdo {
  const platos = seguir(antes.platos, platosDe(pedido, cocina));
  // They are nothing to a kitchen that has no part in the order.
  const alergias = pedido.cocinas.includes(cocina)
    ? seguir(antes.alergias, alergiasDe(pedido))
    : antes.alergias;
  const igual = platos === antes.platos && alergias === antes.alergias;
  return igual ? antes : { platos, alergias, subido: pedido.updated_at };
}

/** The very same list when nothing has changed. */
function seguir(antes: readonly Visto[], ahora: readonly Dicho[]): readonly Visto[] {
  const unidades = new Map(ahora.map(({ clave, hay }) => [clave, hay]));
  const recientes = ahora.filter(({ clave }) => !antes.some((visto) => visto.clave === clave));
  const vistos = [...antes, ...recientes.map((dicho) => ({ ...dicho, hay: 0 }))].map((visto) => {
    const hay = unidades.get(visto.clave) ?? 0;
    return { mas: 0, menos: 0, otraNota: false, ...visto, hay, paso: hay - visto.hay };
  });
  if (vistos.every(({ paso }) => paso === 0)) return antes;

  // What one note of a dish loses and another one gains has only changed its note; what was new stays so.
  for (const de of vistos) {
    for (const a of vistos) {
      if (de.producto === undefined || de.producto !== a.producto || de.paso >= 0 || a.paso <= 0) continue;
      const pasan = Math.min(-de.paso, a.paso);
      const nuevas = Math.min(pasan, de.mas);
      de.paso += pasan;
      a.paso -= pasan;
      de.mas -= nuevas;
      a.mas += nuevas;
      a.otraNota ||= pasan > nuevas;
    }
  }
  return vistos
    .filter(({ hay, menos, paso }) => hay || menos || paso)
    .map(({ paso, ...visto }) => ({
      ...visto,
      // What was added and is taken off again may be in the oven by now, and what comes back was put away.
      mas: Math.max(0, visto.mas + paso),
      menos: Math.max(0, visto.menos - paso),
    }));
}

export const tieneCambios = ({ platos, alergias }: Recuerdo): boolean =>
  [...platos, ...alergias].some(({ mas, menos, otraNota }) => mas || menos || otraNota);

interface Cambios {
  /** By line, in words. */
  lineas: ReadonlyMap<number, string[]>;
  quitados: string[];
  alergias: string[];
}

/** What is marked on the card. */
export function cambiosDe({ platos, alergias }: Recuerdo, { items }: PedidoListado): Cambios {
  const lineas = new Map<number, string[]>();
  for (const { clave, mas, otraNota } of platos) {
    const linea = items.find((una) => platoConNota(una) === clave);
    if (linea) lineas.set(linea.id, [...(mas ? [`+${mas}`] : []), ...(otraNota ? ['Nota cambiada'] : [])]);
  }
  return {
    lineas,
    quitados: [
      ...platos.flatMap(({ menos, texto }) => (menos ? `x${menos} ${texto}` : [])),
      ...alergias.flatMap(({ menos, texto }) => (menos ? texto : [])),
    ],
    alergias: alergias.flatMap(({ mas, clave }) => (mas ? clave : [])),
  };
}
