// Which kitchen prepares each line of an order, and which kitchens get a ticket for it.
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import { clave } from '../../../comun/nombres.ts';
import type { Cocina } from '../../../comun/tipos/cocina.ts';
import type { DatosDeProducto, TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { datosDeProductos } from '../pedidos/lectura/datosDeProductos.ts';
import { cocinasConImpresora } from './cocinasService.ts';
import { cocinasParaDetallar, esInterna, type LineaDeComanda, tienePapeles } from './sigue.ts';

type LineaConCocina = DatosDeProducto & {
  notas: string | null;
  cocina: number | null;
  cocina_prestada?: boolean;
};

/** A dish that the free text of a phone order may name. */
interface CandidataDeVoz {
  norm: string;
  cocina: number;
}

const MIN_NOMBRE_DE_VOZ = 3;

/** Sets the kitchen of every line and the kitchens of every order. Settings are read once, if at all. */
export function adjuntarCocinas(
  db: Base,
  pedidos: {
    tipo: TipoPedido;
    items: LineaConCocina[];
    items_anulados?: LineaConCocina[];
    cocinas: number[];
  }[],
): void {
  let platoDictado: PlatoDictado | undefined;
  let conImpresora: Cocina[] | undefined;
  for (const pedido of pedidos) {
    const { tipo, items, items_anulados = [] } = pedido;
    for (const linea of [...items, ...items_anulados]) {
      linea.cocina = linea.producto_cocina;
      if (!esDeVoz(linea)) continue;
      platoDictado ??= crearPlatoDictado(db);
      linea.cocina = platoDictado(linea.notas)?.cocina ?? null;
    }
    const cocinas = new Set(items.flatMap((linea) => (esInterna(linea) ? [] : (linea.cocina ?? []))));
    const sueltas = tipo === 'mesa' ? [] : items.filter(sePresta);
    if (sueltas.length) {
      conImpresora ??= cocinasConImpresora(db);
      const destino = conImpresora.find(({ id }) => cocinas.has(id)) ?? conImpresora[0];
      if (destino) {
        for (const linea of sueltas) Object.assign(linea, { cocina: destino.id, cocina_prestada: true });
        cocinas.add(destino.id);
      }
    }
    for (const id of cocinasParaDetallar(items, cocinas, tipo)) cocinas.add(id);
    pedido.cocinas = [...cocinas].sort();
  }
}

/** Orders that leave the house are packed in one place, so a kitchen takes their drinks along. */
const sePresta = (linea: LineaDeComanda): boolean =>
  linea.cocina === null && !linea.producto_sin_cocina && !esInterna(linea) && !tienePapeles(linea);

const esDeVoz = ({ producto_cocina, producto_nombre }: DatosDeProducto): boolean =>
  producto_cocina === null && producto_nombre === PRODUCTO_TELEFONO;

export type PlatoDictado = (texto: string | null) => CandidataDeVoz | undefined;

/** The free text of a phone order goes to one kitchen: that of the dish with the longest name in it. */
export function crearPlatoDictado(db: Base): PlatoDictado {
  const candidatas = productosConCocina(db);
  return (dictado) => {
    const texto = claveDictada(dictado);
    return candidatas.find(({ norm }) => texto.includes(norm));
  };
}

/** «Dos pizzas carbonara» are of the «Pizza carbonara» in the menu. */
const claveDictada = (texto: string | null): string => clave(texto).replace(/s\b/g, '');

/** Longest names first, so that a dish wins over another one whose name it contains. */
function productosConCocina(db: Base): CandidataDeVoz[] {
  const ids = db.sql.all<{ id: number }>`SELECT id FROM productos WHERE eliminado = 0 ORDER BY id`;
  const productos = datosDeProductos(
    db,
    ids.map(({ id }) => id),
  );
  return ids
    .flatMap(({ id }) => {
      const { producto_nombre = '', producto_cocina = null } = productos.get(id) ?? {};
      const norm = claveDictada(producto_nombre);
      return producto_cocina === null ||
        norm.length < MIN_NOMBRE_DE_VOZ ||
        producto_nombre === PRODUCTO_TELEFONO
        ? []
        : [{ norm, cocina: producto_cocina }];
    })
    .sort((a, b) => b.norm.length - a.norm.length);
}
