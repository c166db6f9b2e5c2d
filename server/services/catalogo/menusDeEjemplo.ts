// Four set menus that show an owner how steps work, to be edited or deleted at will.
import { type Base, transaccion } from '../../db/sqlite.ts';
import { asegurarFamilia } from './asegurarFamilia.ts';
import { guardarGrupos } from './gruposService.ts';

const NOMBRE_CATEGORIA_MENUS = 'Menús';
const DESCRIPCION = 'Menú de ejemplo: edítalo o elimínalo a tu gusto.';

/**
 * A bare text costs nothing extra; the pair adds its supplement in cents, so ['Cerveza', 50] adds
 * 0.50.
 */
type Opcion = string | [texto: string, suplemento: number];

/**
 * Only departures from the defaults are written: normalizarGrupos takes a step without
 * `obligatorio` as mandatory and one without `max_selecciones` as a single choice. That is why
 * `false` is the one value allowed here.
 */
interface PasoDeEjemplo {
  nombre: string;
  opciones: Opcion[];
  obligatorio?: false;
  max_selecciones?: number;
}

/**
 * Shared by three of the menus, so an edit here reaches them all. The children's menu has its own
 * drinks step, without beer.
 */
const BEBIDA: PasoDeEjemplo = {
  nombre: 'Bebida',
  opciones: ['Cocacola', 'Fanta de naranja', 'Fanta de limón', 'Agua', ['Cerveza', 50]],
};

/**
 * Prices are in cents, like the supplements: 850 is 8.50.
 */
const MENUS_DE_EJEMPLO: readonly { nombre: string; precio: number; pasos: PasoDeEjemplo[] }[] = [
  {
    nombre: 'Menú Completo',
    precio: 850,
    pasos: [
      { nombre: 'Completo', opciones: ['Completo de lomo', 'Completo de pollo', 'Completo de ternera'] },
      { nombre: 'Patatas', opciones: ['Patatas fritas', ['Patatas deluxe', 100], 'Sin patatas'] },
      BEBIDA,
    ],
  },
  {
    nombre: 'Menú Hamburguesa',
    precio: 900,
    pasos: [
      { nombre: 'Tamaño', opciones: ['Normal', ['Grande', 150]] },
      { nombre: 'Hamburguesa', opciones: ['Clásica', ['Doble carne', 200], 'Pollo crispy'] },
      { nombre: 'Patatas', opciones: ['Patatas fritas', ['Patatas deluxe', 100]] },
      BEBIDA,
      {
        nombre: 'Extras',
        obligatorio: false,
        max_selecciones: 3,
        opciones: [
          ['Bacon', 100],
          ['Queso extra', 50],
          ['Huevo', 80],
        ],
      },
    ],
  },
  {
    nombre: 'Menú Bocadillo',
    precio: 700,
    pasos: [
      {
        nombre: 'Bocadillo',
        opciones: ['Lomo con queso', 'Tortilla de patatas', 'Calamares', 'Jamón y queso'],
      },
      { nombre: 'Patatas', opciones: ['Patatas fritas', 'Sin patatas'] },
      BEBIDA,
      { nombre: 'Café', obligatorio: false, opciones: ['Café solo', 'Café con leche'] },
    ],
  },
  {
    nombre: 'Menú Infantil',
    precio: 600,
    pasos: [
      { nombre: 'Plato', opciones: ['Nuggets', 'Perrito caliente', 'Mini hamburguesa'] },
      { nombre: 'Bebida', opciones: ['Zumo', 'Agua', 'Cocacola'] },
      { nombre: 'Postre', opciones: ['Helado', 'Fruta'] },
    ],
  },
];

/** Leaves alone every menu whose name some product on the menu already has. */
export function crearMenusDeEjemplo(db: Base): { creados: string[]; yaExistian: string[] } {
  // One transaction for all the menus: if the steps of the last one are refused, the earlier ones
  // are undone too, and no product stays behind without its steps.
  return transaccion(db, () => {
    // Runs before the loop, so the family is ensured even when every menu turns out to exist.
    const { id: familia } = asegurarFamilia(db, NOMBRE_CATEGORIA_MENUS);
    const creados: string[] = [];
    const yaExistian: string[] = [];
    for (const { nombre, precio, pasos } of MENUS_DE_EJEMPLO) {
      // Looks in every family, not just this one. Deleted products don't count, so a menu that the
      // owner deleted is created again on the next call.
      if (db.sql.get`SELECT 1 FROM productos WHERE nombre = ${nombre} AND eliminado = 0`) {
        yaExistian.push(nombre);
        continue;
      }
      // Each menu goes to the end of its family: with 4 as the highest `orden` it gets 5. In an
      // empty family MAX gives null, the sum stays null and COALESCE makes it 0. The subquery runs
      // for each insert, so it sees the menus added just before.
      const { lastInsertRowid } = db.sql
        .run`INSERT INTO productos (categoria_id, nombre, descripcion, precio, orden)
        VALUES (${familia}, ${nombre}, ${DESCRIPCION}, ${precio},
          (SELECT COALESCE(MAX(orden) + 1, 0) FROM productos WHERE categoria_id = ${familia}))`;
      // Steps hang from the product's id, so the product row has to be inserted first.
      guardarGrupos(db, lastInsertRowid, pasos.map(conOpciones));
      creados.push(nombre);
    }
    return { creados, yaExistian };
  });
}

/**
 * Builds new objects, which leaves the shared BEBIDA untouched, and passes the optional fields on
 * only where the step has them.
 */
const conOpciones = (paso: PasoDeEjemplo) => ({
  ...paso,
  opciones: paso.opciones.map((opcion) => {
    // 'Agua' becomes { texto: 'Agua', suplemento: 0 } and ['Cerveza', 50] becomes { texto:
    // 'Cerveza', suplemento: 50 }.
    const [texto, suplemento] = typeof opcion === 'string' ? [opcion, 0] : opcion;
    return { texto, suplemento };
  }),
});
