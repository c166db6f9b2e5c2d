// A small furnished menu for any test that needs something to sell.
import type { FamiliaCompleta } from '../../comun/tipos/familia.ts';
import type { ProductoCompleto } from '../../comun/tipos/producto.ts';
import type { Base } from '../../server/db/sqlite.ts';
import { crearFamilia } from '../../server/services/catalogo/familiasService.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';

/**
 * The records as the create services returned them, so a test can take ids, prices and option ids
 * from here without querying the base again. `opcion` below works on these products, because their
 * `grupos` carry the ids that the base gave to the options.
 */
export interface Carta {
  bebidas: FamiliaCompleta;
  hamburguesas: FamiliaCompleta;
  menus: FamiliaCompleta;
  /** 1,50 € */
  agua: ProductoCompleto;
  /** 2,50 € */
  cola: ProductoCompleto;
  /** 8,50 €. Extras: its own ingredients 0,80 €, Huevo 1,00 €. */
  hamburguesa: ProductoCompleto;
  /** 12,00 €. How the meat is done is asked only with the hamburger; Cola costs 0,50 € more. */
  menu: ProductoCompleto;
}

/**
 * Prices are in cents: 150 is 1,50 €. The order of the calls matters: a family must exist before
 * its products take its id, and the hamburger, the water and the cola must exist before the menu
 * points at them through `producto_id`.
 */
export function amueblarCarta(db: Base): Carta {
  const bebidas = crearFamilia(db, { nombre: 'Bebidas', orden: 1 });
  const hamburguesas = crearFamilia(db, {
    nombre: 'Hamburguesas',
    orden: 2,
    extras: [{ texto: 'Huevo', suplemento: 100 }],
    extras_ingredientes: { precio_defecto: 80 },
  });
  const menus = crearFamilia(db, { nombre: 'Menús', orden: 3 });
  const agua = crearProducto(db, { categoria_id: bebidas.id, nombre: 'Agua', precio: 150 });
  const cola = crearProducto(db, { categoria_id: bebidas.id, nombre: 'Cola', precio: 250, orden: 1 });
  const hamburguesa = crearProducto(db, {
    categoria_id: hamburguesas.id,
    nombre: 'Hamburguesa',
    descripcion: 'De ternera, con patatas',
    precio: 850,
    ingredientes: ['Queso', 'Bacón', 'Cebolla'],
    alergenos: ['gluten', 'lacteos'],
    opciones: ['Poco hecha'],
  });
  // «Punto» hangs on «Plato» by the step's name and the option's text, so renaming either there
  // means renaming it in `solo_si` too. With Cola and Fruta this menu comes to 1200 + 50 + 100 =
  // 1350 cents.
  const menu = crearProducto(db, {
    categoria_id: menus.id,
    nombre: 'Menú del día',
    precio: 1200,
    grupos: [
      {
        nombre: 'Plato',
        opciones: [{ texto: 'Hamburguesa', producto_id: hamburguesa.id }, { texto: 'Ensalada' }],
      },
      {
        nombre: 'Punto',
        solo_si: { grupo: 'Plato', opcion: 'Hamburguesa' },
        opciones: [{ texto: 'Poco hecha' }, { texto: 'Muy hecha' }],
      },
      {
        nombre: 'Bebida',
        opciones: [
          { texto: 'Agua', producto_id: agua.id },
          { texto: 'Cola', producto_id: cola.id, suplemento: 50 },
        ],
      },
      {
        nombre: 'Postre',
        obligatorio: false,
        opciones: [{ texto: 'Helado' }, { texto: 'Fruta', suplemento: 100 }],
      },
    ],
  });
  return { bebidas, hamburguesas, menus, agua, cola, hamburguesa, menu };
}

/** The id that an order line sends in `selecciones` for that option of that step. */
export function opcion(producto: ProductoCompleto, paso: string, texto: string): number {
  // Both names must match to the letter, accents included, and the first match wins. An unknown
  // step gives undefined and ends in the same error as an unknown option.
  const elegida = producto.grupos
    .find((grupo) => grupo.nombre === paso)
    ?.opciones.find((candidata) => candidata.texto === texto);
  // Failing here names the dish, the step and the text; an undefined id would otherwise travel on
  // inside an order line.
  if (!elegida) throw new Error(`«${producto.nombre}» no tiene «${texto}» en «${paso}»`);
  return elegida.id;
}
