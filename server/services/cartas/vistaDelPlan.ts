// A plan as the screens and the central server are told it.
import type { VistaDeImportacion } from '../../../comun/tipos/cartaArchivo.ts';
import type { Plan } from './planDeImportacion.ts';

/**
 * Turns an import plan into the summary, detail lists and change flag that are shown to others.
 * Families and products go through the same split into new, changed and left over, and the counts
 * and lists are both built from it. What is left over is reported as hidden for the whole
 * catalogue, but as taken out when the plan is for one menu.
 */
const MAX_DETALLE = 200;

export function publico({ modo, canal, familias, sobran, advertencias }: Plan): VistaDeImportacion {
  const deFamilias = repartir(
    familias.map((accion) => ({ ...accion, nombres: { nombre: accion.archivo.nombre } })),
    sobran.categorias.map(({ nombre }) => ({ nombre })),
  );
  // Products are flattened out of their families, so a changed product does not make its family
  // count as changed.
  const deProductos = repartir(
    familias.flatMap(({ archivo: { nombre: categoria }, productos }) =>
      productos.map((accion) => ({ ...accion, nombres: { categoria, nombre: accion.archivo.nombre } })),
    ),
    sobran.productos.map(({ familia, nombre }) => ({ categoria: familia?.nombre ?? '', nombre })),
  );
  // `fuera` is not part of `total`: 10 in the file with 3 new and 2 changing leaves 5 unchanged,
  // however many are left over.
  const contar = ({ total, nuevos, cambian, fuera }: typeof deFamilias) => ({
    cambian: cambian.length,
    ocultar: canal ? 0 : fuera.length,
    sin_cambios: total - nuevos.length - cambian.length,
    ...(canal && { quitar: fuera.length }),
  });
  // Shortens only the detail; the counts and `hayCambios` use the full lists.
  const primeros = <E>(lista: E[]): E[] => lista.slice(0, MAX_DETALLE);
  return {
    modo,
    ...(canal && { canal }),
    resumen: {
      categorias: { nuevas: deFamilias.nuevos.length, ...contar(deFamilias) },
      productos: { nuevos: deProductos.nuevos.length, ...contar(deProductos) },
      en_archivo: { categorias: deFamilias.total, productos: deProductos.total },
    },
    detalle: {
      categorias_nuevas: primeros(deFamilias.nuevos),
      categorias_cambian: primeros(deFamilias.cambian),
      categorias_ocultar: canal ? [] : primeros(deFamilias.fuera),
      productos_nuevos: primeros(deProductos.nuevos),
      productos_cambian: primeros(deProductos.cambian),
      productos_ocultar: canal ? [] : primeros(deProductos.fuera),
      ...(canal && {
        categorias_quitar: primeros(deFamilias.fuera),
        productos_quitar: primeros(deProductos.fuera),
      }),
    },
    advertencias,
    hayCambios: [deFamilias, deProductos].some(
      (de) => de.nuevos.length + de.cambian.length + de.fuera.length > 0,
    ),
  };
}

/**
 * New rows must come with empty `campos`, as the planner gives them, or they would count as
 * changed too.
 */
const repartir = <N>(acciones: { existente: unknown; campos: string[]; nombres: N }[], fuera: N[]) => ({
  total: acciones.length,
  nuevos: acciones.filter(({ existente }) => !existente).map(({ nombres }) => nombres),
  cambian: acciones
    .filter(({ campos }) => campos.length)
    .map(({ nombres, campos }) => ({ ...nombres, campos })),
  fuera,
});
