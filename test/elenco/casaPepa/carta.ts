// The menu of Casa Pepa: the small one of the tests, and a bar's own dishes.
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import type { Base } from '../../../server/db/sqlite.ts';
import { crearFamilia } from '../../../server/services/catalogo/familiasService.ts';
import { crearProducto, listarProductos } from '../../../server/services/catalogo/productosService.ts';
import { guardarFamilia } from '../../../server/services/cocinas/familiasCocina.ts';
import { desactivarSinGestion } from '../../../server/services/stock/sinInventarioService.ts';
import { amueblarCarta } from '../carta.ts';

/** Finds a dish by its name. */
export type Platos = (nombre: string) => ProductoCompleto;

/**
 * The price is in euros, but whatever `mas` holds goes to `crearProducto` as it is, so any amounts
 * inside it are in cents.
 */
type Ficha = [nombre: string, euros: number, mas?: Record<string, unknown>];

/**
 * Without `cocina` the family is given no kitchen at all, and without `extras` it gets no default
 * price for ingredients either. The amounts in `extras` are in euros, like those of the dishes.
 */
interface FamiliaDeCarta {
  nombre: string;
  cocina?: 1 | 2;
  extras?: [texto: string, euros: number][];
  productos: Ficha[];
}

/**
 * Shared by Cortado and Café con leche. The 30 is cents, since `grupos` is passed on unconverted.
 * Normal comes first because the simulated days choose the first option of a required step.
 */
const LECHE = {
  nombre: 'Leche',
  opciones: [{ texto: 'Normal' }, { texto: 'Sin lactosa' }, { texto: 'De avena', suplemento: 30 }],
};
/**
 * Mediana costs nothing more and is what the simulated days choose; Familiar adds 400 cents, so a
 * Margarita goes from 900 to 1300. The open orders look both up by these texts.
 */
const TAMANO = { nombre: 'Tamaño', opciones: [{ texto: 'Mediana' }, { texto: 'Familiar', suplemento: 400 }] };

/**
 * Stock is counted for the dishes that spread this in. Of those three, Tarta de queso is the one
 * that the simulated days sell, so its figure has to last for the whole history.
 */
const conExistencias = (stock_actual: number) => ({ stock_gestionado: true, stock_actual });

/**
 * Position decides order, for the families and for the dishes within them. Dishes are later found
 * by name, so a name must be unique here and in the small menu as well, and a dish that the
 * working day or the open orders mention can't be renamed here alone.
 */
const CARTA: FamiliaDeCarta[] = [
  {
    nombre: 'Cafés',
    productos: [
      ['Café solo', 1.3],
      ['Cortado', 1.4, { grupos: [LECHE] }],
      ['Café con leche', 1.6, { grupos: [LECHE] }],
      [
        'Infusión',
        1.5,
        {
          grupos: [
            { nombre: 'Cuál', opciones: ['Manzanilla', 'Poleo', 'Té rojo'].map((texto) => ({ texto })) },
          ],
        },
      ],
      ['Chocolate', 2.6],
      ['Tostada con tomate', 2.4, { ingredientes: ['Tomate', 'Aceite'], alergenos: ['gluten'] }],
    ],
  },
  {
    nombre: 'Cervezas y vinos',
    productos: [
      ['Caña', 1.8],
      ['Doble', 2.8],
      ['Tercio', 2.7, conExistencias(48)],
      ['Sin alcohol', 2.5, conExistencias(3)],
      ['Copa de tinto', 2.9],
      ['Copa de blanco', 2.9],
      ['Tinto de verano', 3],
    ],
  },
  {
    nombre: 'Tapas',
    cocina: 1,
    productos: [
      ['Croquetas de jamón', 6.5, { alergenos: ['gluten', 'lacteos', 'huevos'] }],
      ['Patatas bravas', 5.5, { ingredientes: ['Salsa brava', 'Alioli'], alergenos: ['huevos'] }],
      ['Tortilla', 4, { opciones: ['Con cebolla', 'Sin cebolla'], alergenos: ['huevos'] }],
      ['Calamares', 9.5, { alergenos: ['moluscos', 'gluten'] }],
      ['Ensaladilla', 5, { alergenos: ['huevos', 'pescado'] }],
      ['Jamón ibérico', 16],
    ],
  },
  {
    nombre: 'Pizzas',
    cocina: 2,
    extras: [
      ['Bacón', 1.2],
      ['Champiñones', 1],
      ['Queso de cabra', 1.5],
    ],
    productos: [
      [
        'Margarita',
        9,
        {
          ingredientes: ['Tomate', 'Mozzarella', 'Albahaca'],
          grupos: [TAMANO],
          alergenos: ['gluten', 'lacteos'],
        },
      ],
      [
        'Cuatro quesos',
        11,
        {
          ingredientes: ['Mozzarella', 'Azul', 'Parmesano', 'Cabra'],
          grupos: [TAMANO],
          alergenos: ['gluten', 'lacteos'],
        },
      ],
      [
        'Barbacoa',
        11.5,
        {
          ingredientes: ['Ternera', 'Cebolla', 'Salsa barbacoa'],
          grupos: [TAMANO],
          alergenos: ['gluten', 'lacteos'],
        },
      ],
      [
        'Vegetal',
        10.5,
        {
          ingredientes: ['Pimiento', 'Calabacín', 'Aceitunas'],
          grupos: [TAMANO],
          alergenos: ['gluten', 'lacteos'],
        },
      ],
    ],
  },
  {
    nombre: 'Ensaladas',
    cocina: 1,
    productos: [
      [
        'Mixta',
        7,
        { ingredientes: ['Atún', 'Huevo', 'Cebolla', 'Aceitunas'], alergenos: ['pescado', 'huevos'] },
      ],
      ['César', 9, { ingredientes: ['Pollo', 'Parmesano', 'Picatostes'], alergenos: ['gluten', 'lacteos'] }],
    ],
  },
  {
    nombre: 'Postres',
    productos: [
      ['Tarta de queso', 5, { ...conExistencias(400), alergenos: ['lacteos', 'huevos'] }],
      ['Flan casero', 3.5, { alergenos: ['lacteos', 'huevos'] }],
      ['Fruta del tiempo', 3],
    ],
  },
];

/**
 * Builds the whole menu and returns a finder over it. The small menu takes family positions 1 to
 * 3, so these start at `i + 4`: Cafés is 4 and Postres is 9.
 */
export function servirCarta(db: Base): Platos {
  desactivarSinGestion(db);
  const { hamburguesas, menus } = amueblarCarta(db);
  // The two families of the small menu that are cooked go to kitchen 1; its drinks are left
  // without one.
  for (const { id } of [hamburguesas, menus]) guardarFamilia(db, id, { cocina: 1 });
  for (const [i, familia] of CARTA.entries()) servirFamilia(db, familia, i + 4);
  // Sets the VAT rate and a cost of 30 % of the price, rounded to whole cents: 850 gives 255. It
  // has to run after the last dish is created, or that dish would miss both, and before the list
  // below is read.
  db.sql.run`UPDATE productos SET iva_porcentaje = 10, coste = round(precio * 0.3) WHERE precio > 0`;
  // Read once, so the finder keeps handing out the products as they were at this moment, whatever
  // the later sales change in the base. Of two dishes with the same name the last one listed would
  // win.
  const platos = new Map(listarProductos(db).map((producto) => [producto.nombre, producto]));
  return (nombre) => {
    const producto = platos.get(nombre);
    if (!producto) throw new Error(`Casa Pepa no tiene «${nombre}»`);
    return producto;
  };
}

/**
 * Creates one family and then its dishes, turning euros into whole cents on the way. Rounding is
 * needed because a product such as 1.1 * 100 is not exactly 110 in floating point.
 */
function servirFamilia(
  db: Base,
  { nombre, cocina, extras = [], productos }: FamiliaDeCarta,
  orden: number,
): void {
  // Where the family has extras, its dishes' own ingredients can be added at 100 cents each; in
  // this menu that is the pizzas.
  const familia = crearFamilia(db, {
    nombre,
    orden,
    extras: extras.map(([texto, euros]) => ({ texto, suplemento: Math.round(euros * 100) })),
    ...(extras.length ? { extras_ingredientes: { precio_defecto: 100 } } : {}),
  });
  if (cocina) guardarFamilia(db, familia.id, { cocina });
  // `mas` is spread last, so a field in it would win over the name, price or position worked out
  // here.
  for (const [i, [producto, euros, mas]] of productos.entries()) {
    const precio = Math.round(euros * 100);
    crearProducto(db, { categoria_id: familia.id, nombre: producto, precio, orden: i, ...mas });
  }
}
