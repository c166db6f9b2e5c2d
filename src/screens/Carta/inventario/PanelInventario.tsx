/*
 * Puts together the inventory tab: the switch for working without inventory, the tabs by type, the
 * search, the article rows and the dialog for inventory products. It owns the article and option
 * lists, and its children report back through callbacks that replace one article or reload the
 * list. A row's change replaces that article alone, while deleting, saving in the dialog or moving
 * the switch reloads them all. The chosen tab and the search text decide which list is shown and
 * what is in it.
 */
import { type ReactNode, useState } from 'react';
import type { CambioDeArticulo, Insumo } from '../../../../comun/tipos/stock.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Buscador } from '../../../components/Buscador.tsx';
import { Pestanas } from '../../../components/Pestanas.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import {
  conNombre,
  reemplazarArticulo,
  TIPOS_DE_ARTICULO,
  tipoArticulo,
} from '../../../utils/catalogo/articulos.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { type Datos, usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarFijas } from '../../../utils/usarFijas.ts';
import { type Avisos, usarFalloDeCarga } from '../usarAvisos.ts';
import { CAMBIOS_DEL_CATALOGO } from '../usarCatalogo.ts';
import { FilaArticulo } from './FilaArticulo.tsx';
import { InterruptorSinGestion } from './InterruptorSinGestion.tsx';
import estilos from './inventario.module.css';
import { ModalInsumo } from './ModalInsumo.tsx';
import { OpcionesSinArticulo } from './OpcionesSinArticulo.tsx';

interface PropsDeInventario {
  /** The screen's own tabs and bands, which stand between this tab's bar and its list. */
  pestanas: ReactNode;
  /**
   * Drawn below the header, which holds pestanas, and above the list.
   */
  bandas: ReactNode;
  avisos: Avisos;
  sinGestion: Datos<boolean>;
}

/** Everything whose stock can be controlled, and the options of steps that still take from nothing. */
export function PanelInventario({ pestanas, bandas, avisos, sinGestion }: PropsDeInventario) {
  // Article load errors are passed to avisos below, while those of the options are shown inside
  // their own tab.
  const articulos = usarDatos((api) => api.getArticulos(), CAMBIOS_DEL_CATALOGO);
  const opciones = usarDatos((api) => api.getOpcionesSinArticulo());
  const [vista, ponerVista] = useState('todos');
  // Shared by the articles and the options, and kept when the tab changes.
  const [busqueda, ponerBusqueda] = useState('');
  // Three states: null is closed, an empty object opens the dialog for a new product, and one with
  // insumo opens it for editing.
  const [ficha, ponerFicha] = useState<{ insumo?: Insumo } | null>(null);
  usarFalloDeCarga(avisos, articulos.error);

  const { recargar } = articulos;
  // These go to every row, and each runs its request inside avisos.intentar.
  const acciones = usarFijas({
    cambiar: (ref: string, cambio: CambioDeArticulo) =>
      avisos.intentar(async () => {
        // The server's answer is used instead of merging the change locally, because one change
        // can affect other fields, such as agotado when the stock reaches 0.
        const nuevo = await clienteApi.actualizarArticulo(ref, cambio);
        // Takes the list as it is when the answer arrives, so changes made to other rows in the
        // meantime are not lost.
        articulos.poner((antes) => reemplazarArticulo(antes, nuevo));
      }),
    editar: (id: number) =>
      avisos.intentar(async () => {
        // A row carries an article, not the Insumo the dialog needs, so the current one is fetched
        // by id. If it is no longer there, no dialog opens.
        const insumo = (await clienteApi.getInsumos()).find((otro) => otro.id === id);
        if (insumo) ponerFicha({ insumo });
      }),
    async borrar(id: number, nombre: string) {
      // Nothing is sent unless the question is accepted.
      if (await preguntar({ titulo: `¿Eliminar "${nombre}" del inventario?`, seguir: 'Eliminar' })) {
        // The reload waits for the deletion to resolve; before that the list could still contain
        // the product.
        await avisos.intentar(() => clienteApi.deleteInsumo(id).then(recargar));
      }
    },
  });

  const todos = articulos.datos ?? [];
  // Compares against tipoArticulo and not the tipo field, so an ingredient whose category was
  // changed to product is filed under its chosen category.
  const deTipo = (tipo: string) =>
    todos.filter((articulo) => tipo === 'todos' || tipoArticulo(articulo) === tipo);
  // Type first, then name. On the options tab this result is not drawn; that list does its own
  // filtering with the same search text.
  const visibles = conNombre(deTipo(vista), busqueda);
  // The counts ignore the search: with 10 articles, 4 of them ingredients, the tabs say 10 and 4
  // whatever is typed. The options tab shows «…» until its list has loaded, so that a 0 is not
  // taken for the real count.
  const vistas = [
    ...[{ tipo: 'todos', titulo: 'Todos' }, ...TIPOS_DE_ARTICULO].map(({ tipo, titulo }) => ({
      value: tipo,
      label: titulo,
      cuenta: String(deTipo(tipo).length),
    })),
    {
      value: 'opciones',
      label: 'Opciones sin artículo',
      cuenta: opciones.cargando ? '…' : String(opciones.datos?.length ?? 0),
      title:
        'Opciones de los pasos (p. ej. «Coca cola zero» dentro de «Cocacola») que aún no descuentan de ningún artículo',
    },
  ];

  return (
    <>
      <header className={estilos.cabeza}>
        {pestanas}
        <InterruptorSinGestion {...{ avisos, sinGestion }} alCambiar={recargar} />
        <Boton tono="lleno" className={estilos.aparte} onClick={() => ponerFicha({})}>
          + Nuevo producto de inventario
        </Boton>
      </header>
      {bandas}
      <section className={estilos.panel}>
        <header className={estilos.cabeza}>
          <h2>Productos de inventario</h2>
          <Buscador placeholder="Buscar por nombre" value={busqueda} alCambiar={ponerBusqueda} />
        </header>
        <Pestanas<string> etiqueta="Tipo de artículo" opciones={vistas} value={vista} onChange={ponerVista} />
        <p
          className={estilos.nota}
          title={
            sinGestion.datos
              ? undefined
              : 'Gestionar stock marca lo que se controla: solo eso se agota solo al llegar a 0 y se manda a Tavol Gestión. Agotado a mano se queda hasta que lo quites; «auto» se quita solo al reponer.'
          }
        >
          {sinGestion.datos
            ? 'Sin gestión de inventario: nada controla stock y todo se puede pedir · Agotado a mano sigue funcionando.'
            : 'Gestionar stock = lo que se controla (se agota solo al llegar a 0 y se manda a Gestión) · Agotado a mano se queda hasta que lo quites, auto se quita solo al reponer · clic en la cantidad para contar.'}
        </p>
        <div key={vista} className={estilos.lista}>
          {vista === 'opciones' ? (
            <OpcionesSinArticulo {...{ opciones, busqueda, avisos }} alCrearArticulos={recargar} />
          ) : visibles.length ? (
            <>
              <div className={estilos.titulos}>
                {['Artículo', 'Stock', 'Estado', 'Control', 'Unidad'].map((titulo) => (
                  <span key={titulo}>{titulo}</span>
                ))}
              </div>
              <ul>
                {visibles.map((articulo) => (
                  <FilaArticulo
                    key={articulo.ref}
                    {...{ articulo, acciones }}
                    sinGestion={sinGestion.datos === true}
                  />
                ))}
              </ul>
            </>
          ) : (
            articulos.datos && (
              <Vacio>
                {todos.length
                  ? 'Ningún artículo coincide con la búsqueda.'
                  : 'Todavía no hay nada que controlar. Aquí salen los ingredientes de tus productos, los productos de inventario (masa, barriles de cerveza, servilletas…) y los productos que vendes tal cual (bebidas…).'}
              </Vacio>
            )
          )}
        </div>
      </section>
      {ficha && <ModalInsumo insumo={ficha.insumo} alGuardar={recargar} alCerrar={() => ponerFicha(null)} />}
    </>
  );
}
