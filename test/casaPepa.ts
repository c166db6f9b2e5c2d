// A whole furnished restaurant on an ordinary evening: what `npm run demo` opens.
import type { ProductoCompleto } from '../comun/tipos/producto.ts';
import type { Base } from '../server/db/sqlite.ts';
import { crearFamilia } from '../server/services/catalogo/familiasService.ts';
import { crearProducto } from '../server/services/catalogo/productosService.ts';
import { guardarCocina } from '../server/services/cocinas/cocinasService.ts';
import { guardarFamilia } from '../server/services/cocinas/familiasCocina.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { guardar } from '../server/services/impresion/politicaImpresion.ts';
import { crearCamarero } from '../server/services/personal/camarerosService.ts';
import { amueblarCarta, opcion } from './carta.ts';
import type { Restaurante } from './restaurante.ts';

/**
 * Prices here are in euros and become cents in `servirFamilia`. The optional third element is
 * spread last into the new product, so a field in it wins over the computed price or order.
 */
type Ficha = [nombre: string, euros: number, mas?: Record<string, unknown>];

interface FamiliaDeCarta {
  nombre: string;
  /**
   * Matches the kitchen numbers that `abrirCasaPepa` names: 1 is Cocina and 2 is Horno. Left out,
   * `servirFamilia` assigns no kitchen to the family.
   */
  cocina?: 1 | 2;
  /**
   * In euros, unlike the `suplemento` of the option groups below, which is already in cents.
   */
  extras?: [texto: string, euros: number][];
  productos: Ficha[];
}

/**
 * Groups reach `crearProducto` untouched, so supplements are written in cents: oat milk adds 30,
 * taking a Cortado from 140 to 170.
 */
const LECHE = {
  nombre: 'Leche',
  opciones: [{ texto: 'Normal' }, { texto: 'Sin lactosa' }, { texto: 'De avena', suplemento: 30 }],
};
/**
 * Shared by the four pizzas, so an edit here changes them all. A Familiar Barbacoa comes to 1150 +
 * 400 = 1550 cents.
 */
const TAMANO = { nombre: 'Tamaño', opciones: [{ texto: 'Mediana' }, { texto: 'Familiar', suplemento: 400 }] };

/**
 * Position matters twice: it sets the order of the families and of the products within each.
 * Product names must not repeat across families, because the orders below look them up by name
 * alone.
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
      ['Tercio', 2.7],
      ['Sin alcohol', 2.5],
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
      ['Tarta de queso', 5, { alergenos: ['lacteos', 'huevos'] }],
      ['Flan casero', 3.5, { alergenos: ['lacteos', 'huevos'] }],
      ['Fruta del tiempo', 3],
    ],
  },
];

/**
 * The first two take the table orders below, so keep Ana and Luis in front. Marta is created as
 * well but serves nobody here.
 */
const PERSONAL = ['Ana', 'Luis', 'Marta'];

/**
 * Fills an open restaurant in dependency order: settings and kitchens, then the menu, then the
 * staff, and finally four orders that refer to product and waiter ids created earlier. Meant for a
 * restaurant without this data, since nothing here looks for existing rows.
 */
export async function abrirCasaPepa(local: Restaurante): Promise<void> {
  const { db } = local;
  setConfig(db, 'local_nombre', 'Casa Pepa');
  setConfig(db, 'asistente_pendiente', 'no');
  setConfig(db, 'impresora_nombre', 'Barra');
  guardarCocina(db, 1, { nombre: 'Cocina', impresora: 'Cocina' });
  guardarCocina(db, 2, { nombre: 'Horno', impresora: 'Horno' });
  // Gives table, pick-up and delivery orders the same rule for both kitchens. A kind left out of
  // this list would keep whatever policy it already had.
  for (const tipo of ['mesa', 'recogida', 'delivery']) {
    guardar(db, tipo, { cocina1_cuando: 'entrar', cocina2_cuando: 'entrar' });
  }
  const carta = amueblarCarta(db);
  guardarFamilia(db, carta.hamburguesas.id, { cocina: 1 });
  guardarFamilia(db, carta.menus.id, { cocina: 1 });
  // Positions 4 to 9 go to the six families, Cafés first and Postres last, leaving the lower
  // numbers to the families that `amueblarCarta` made. If two products shared a name, the later
  // one would replace the earlier in the map.
  const otros = new Map(CARTA.flatMap((familia, i) => servirFamilia(db, familia, i + 4)));
  // A misspelt name stops the set-up with a message that quotes it, rather than sending an order
  // with no product id.
  const plato = (nombre: string): ProductoCompleto => {
    const producto = otros.get(nombre);
    if (!producto) throw new Error(`Casa Pepa no tiene «${nombre}»`);
    return producto;
  };
  // All three waiters are created by the map; only the first two are kept in variables.
  const [ana, luis] = PERSONAL.map((nombre) => crearCamarero(db, nombre));

  const barra = local.persona('barra');
  await barra.crearPedido({
    mesa_numero: 'T2',
    camarero_id: ana?.id ?? null,
    items: [
      { producto_id: plato('Caña').id, cantidad: 3 },
      { producto_id: plato('Patatas bravas').id, cantidad: 1, notas: 'sin alioli' },
    ],
  });
  // Each step of the menu needs its own selection, found by group name and option text. The
  // quantity of 2 applies the same three choices to both menus.
  await barra.crearPedido({
    mesa_numero: 'S5',
    camarero_id: luis?.id ?? null,
    alergias: ['lacteos'],
    items: [
      {
        producto_id: carta.menu.id,
        cantidad: 2,
        selecciones: [
          opcion(carta.menu, 'Plato', 'Hamburguesa'),
          opcion(carta.menu, 'Punto', 'Poco hecha'),
          opcion(carta.menu, 'Bebida', 'Cola'),
        ],
      },
    ],
  });
  // The result is kept because the next call needs its id to move this order on to
  // `en_preparacion`; the other three stay as they were created.
  const recogida = await barra.crearPedido({
    tipo: 'recogida',
    cliente: { nombre: 'Carmen', telefono: '600000001' },
    items: [
      {
        producto_id: plato('Barbacoa').id,
        cantidad: 1,
        selecciones: [opcion(plato('Barbacoa'), 'Tamaño', 'Familiar')],
      },
    ],
  });
  await barra.ponerEstado(recogida.id, 'en_preparacion');
  await barra.crearPedido({
    tipo: 'delivery',
    direccion: 'Calle Mayor 3, 2.º B',
    cliente: { nombre: 'Jorge', telefono: '600000002' },
    items: [{ producto_id: carta.hamburguesa.id, cantidad: 2 }],
  });
  await local.todoHecho();
}

/**
 * Creates one family and then its products in list order, and returns name and product pairs ready
 * for the `Map` in `abrirCasaPepa`.
 */
function servirFamilia(
  db: Base,
  { nombre, cocina, extras = [], productos }: FamiliaDeCarta,
  orden: number,
): [string, ProductoCompleto][] {
  // Only a family with extras gets the default price of 100 cents for added ingredients; in this
  // menu that is Pizzas.
  const familia = crearFamilia(db, {
    nombre,
    orden,
    extras: extras.map(([texto, euros]) => ({ texto, suplemento: Math.round(euros * 100) })),
    ...(extras.length ? { extras_ingredientes: { precio_defecto: 100 } } : {}),
  });
  if (cocina) guardarFamilia(db, familia.id, { cocina });
  // Rounding is needed because euros times 100 can miss the whole cent: 1.1 * 100 gives
  // 110.00000000000001, and prices must be integers.
  return productos.map(([producto, euros, mas], i) => [
    producto,
    crearProducto(db, {
      categoria_id: familia.id,
      nombre: producto,
      precio: Math.round(euros * 100),
      orden: i,
      ...mas,
    }),
  ]);
}
