// Two working kitchens with a menu of their own, and what comes out of their printers. After whatever opens the scene:
//   montarCocinasEnCadaPrueba();
import { beforeEach } from 'vitest';
import type { ProductoCompleto } from '../../comun/tipos/producto.ts';
import type { Base } from '../../server/db/sqlite.ts';
import { reintentarImpresiones } from '../../server/jobs/retryImpresiones.ts';
import { crearFamilia } from '../../server/services/catalogo/familiasService.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { guardarCocina } from '../../server/services/cocinas/cocinasService.ts';
import { guardarFamilia } from '../../server/services/cocinas/familiasCocina.ts';
import { guardar } from '../../server/services/impresion/politicaImpresion.ts';
import { opcion } from './carta.ts';
import { ana, imprenta, local } from './escena.ts';

interface CartaDeCocinas {
  /** Kitchen 1, printer «Horno». Extras: bacón. */
  pizza: ProductoCompleto;
  /** Kitchen 2, printer «Plancha». */
  burger: ProductoCompleto;
  /** No kitchen. */
  cola: ProductoCompleto;
}

export let carta: CartaDeCocinas;
/** The papers since the last look, each on one row from the kitchen's name on. */
export let salio: () => Promise<string[]>;

export function montarCocinasEnCadaPrueba(): void {
  beforeEach(() => {
    carta = montarCocinas(local.db);
    salio = mirarPapeles();
  });
}

export const unaPizza = (tamano = 'Grande') => ({
  producto_id: carta.pizza.id,
  selecciones: [opcion(carta.pizza, 'Tamaño', tamano)],
});

/** Kitchen tickets print as orders come in; customer tickets do not. */
function montarCocinas(db: Base): CartaDeCocinas {
  guardarCocina(db, 1, { nombre: 'Pizzas', impresora: 'Horno' });
  guardarCocina(db, 2, { nombre: 'Plancha', impresora: 'Plancha' });
  for (const tipo of ['mesa', 'recogida', 'delivery']) {
    guardar(db, tipo, { ticket: 'no', cocina1_cuando: 'entrar', cocina2_cuando: 'entrar' });
  }
  const familia = (nombre: string, orden: number, cocina: number | null) => {
    const { id } = crearFamilia(db, {
      nombre,
      orden,
      ...(cocina ? { extras: [{ texto: 'Bacón', suplemento: 120 }] } : {}),
    });
    guardarFamilia(db, id, { cocina });
    return id;
  };
  const pizzas = familia('Pizzas', 1, 1);
  const burgers = familia('Hamburguesas', 2, 2);
  const bebidas = familia('Bebidas', 3, null);
  return {
    pizza: crearProducto(db, {
      categoria_id: pizzas,
      nombre: 'Pizza carbonara',
      precio: 1000,
      ingredientes: ['Cebolla', 'Nata'],
      grupos: [{ nombre: 'Tamaño', opciones: [{ texto: 'Grande' }, { texto: 'Mediana' }] }],
    }),
    burger: crearProducto(db, { categoria_id: burgers, nombre: 'Hamburguesa', precio: 850 }),
    cola: crearProducto(db, { categoria_id: bebidas, nombre: 'Cocacola', precio: 250 }),
  };
}

function mirarPapeles(): () => Promise<string[]> {
  let vistas = 0;
  return async () => {
    await local.todoHecho();
    const nuevas = imprenta.salidas().slice(vistas);
    vistas += nuevas.length;
    return nuevas
      .map(({ texto }) => texto.slice(texto.search(/PIZZAS|PLANCHA|BARRA/)).replace(/[\s-]+/g, ' '))
      .sort();
  };
}

/** The order's dialog closes. */
export const listo = (id: number) => ana.lograr('POST', `/api/pedidos/${id}/imprimir-pendientes`);

/** So many passes over what is owed. */
export async function reintentar(veces = 1): Promise<void> {
  for (let i = 0; i < veces; i++) await reintentarImpresiones(local.db, local.servidor.io, null);
}

/** As if everything so far had happened earlier. */
export function pasan(minutos: number): void {
  const antes = `'-${minutos} minutes'`;
  for (const tabla of ['impresiones_cocina', 'cambios_a_cocina', 'pedidos']) {
    local.db.exec(`UPDATE ${tabla} SET created_at = datetime(created_at, ${antes})`);
  }
  local.db.exec(`UPDATE pedidos SET updated_at = datetime(updated_at, ${antes})`);
}
