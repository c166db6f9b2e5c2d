/*
 * Edits one option of a group, which is in one of two states: linked to a product of the menu, or
 * free text with stock settings of its own. `producto_id` decides between them, but a link counts
 * only if that product is found in `enlaces.productos`. Edits pass through `poner` for this option
 * or `enLista` for the whole list, and both end in a change to the draft. The same choices can be
 * reached from the selector, the search field and the offer to link a product of equal name.
 */
import { memo, useState } from 'react';
import { clave } from '../../../../comun/nombres.ts';
import { NINGUNO } from '../../../../comun/tipos/stock.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import {
  articuloEnlazado,
  articuloPorNombre,
  buscarArticulos,
  deMismoNombre,
  type NombreDeArticulo,
} from '../../../utils/catalogo/articulos.ts';
import type { OpcionEnEditor } from '../../../utils/catalogo/editorCarta.ts';
import { intercambiar } from '../../../utils/catalogo/ordenPasos.ts';
import formulario from '../formulario.module.css';
import { BuscadorArticulo } from './BuscadorArticulo.tsx';
import { ControlesStock } from './ControlesStock.tsx';
import { conGrupoCambiado } from './cambiosDePasos.ts';
import type { Cambiar } from './ficha.ts';
import { BotonesMover, BotonQuitar } from './piezas.tsx';
import estilos from './producto.module.css';
import type { Enlaces } from './usarEnlaces.ts';

interface PropsDeLinea {
  /**
   * The group is found by its id when the change is applied, so moving the groups about does not
   * send an edit to the wrong one.
   */
  grupoId: string;
  opcion: OpcionEnEditor;
  /**
   * Index in the group's `opciones`, counted from 0. It must exist in the list, since `with`
   * throws a `RangeError` outside it.
   */
  posicion: number;
  total: number;
  /**
   * Has to keep its identity between renders, or `memo` would redraw all the lines at each key
   * typed.
   */
  cambiar: Cambiar;
  enlaces: Enlaces;
}

/**
 * Its null is the value the selector takes when no product is linked, so choosing it removes the
 * link.
 */
const TEXTO_LIBRE = { value: null, label: 'Texto libre…' };

/** One option of a step: a product of the menu, or a text with the stock that it consumes. */
export const LineaOpcion = memo(({ grupoId, opcion, posicion, total, cambiar, enlaces }: PropsDeLinea) => {
  const { texto } = opcion;
  /** The field stays while it is typed in, also when its text passes through the product's own name. */
  const [escribiendo, ponerEscribiendo] = useState(false);
  // The function form starts from the latest list in the draft, not from the one this line was
  // drawn with. The spread turns a read-only result into the mutable array that the group holds.
  const enLista = (cambio: (opciones: OpcionEnEditor[]) => readonly OpcionEnEditor[]) =>
    cambiar((ficha) =>
      conGrupoCambiado(ficha, grupoId, ({ opciones }) => ({ opciones: [...cambio(opciones)] })),
    );
  // Fields missing from `cambio` are taken from the option as it was drawn. Values that change
  // together must therefore go in one call: a second call in the same event would put the old
  // value of the first back. `with` leaves the other options as the same objects, which lets their
  // lines skip a render.
  const poner = (cambio: Partial<OpcionEnEditor>) =>
    enLista((opciones) => opciones.with(posicion, { ...opcion, ...cambio }));

  const enlazado = enlaces.productos.find(({ id }) => id === opcion.producto_id);
  // True for all free text. For a linked option it is true when the text differs from the
  // product's name once both have passed through `clave`, and then the text field is shown.
  const conTextoPropio = !enlazado || clave(texto) !== clave(enlazado.nombre);
  // The first product of equal name, looked for while nothing is linked, so the offer goes away
  // once it is accepted.
  const [igual] = enlazado ? [] : deMismoNombre(enlaces.productos, texto);

  // Links the product with that id, or unlinks with null, and decides whether the text survives.
  function enlazar(id: number | null) {
    const elegido = enlaces.productos.find((producto) => producto.id === id);
    // The text stays when unlinking, or when a linked option has a text of its own. Linked to
    // «Cocacola» with the text «Refresco», choosing «Fanta» keeps «Refresco»; with the text
    // «Cocacola» it becomes «Fanta». Free text that gets its first link takes the product's name.
    const seQueda = !elegido || (enlazado && conTextoPropio && texto.trim());
    poner({ producto_id: id, texto: seQueda ? texto : elegido.nombre });
  }

  return (
    <li className={estilos.linea}>
      <div className={formulario.fila}>
        <span
          className={estilos.ancho}
          title="Elige un producto de la carta (si se agota, no se podrá elegir) o escribe la opción a mano"
        >
          <SelectorTactil<number | null>
            ariaLabel="Producto de la carta"
            opciones={[enlazado ? { value: enlazado.id, label: enlazado.nombre } : TEXTO_LIBRE]}
            todas={() => [
              TEXTO_LIBRE,
              ...conParecidos(
                texto,
                enlazado ? [] : buscarArticulos(enlaces.productos, texto),
                [{ titulo: 'Productos', lista: enlaces.productos }],
                ({ id }) => id,
              ),
            ]}
            value={enlazado?.id ?? null}
            onChange={enlazar}
          />
        </span>
        {(conTextoPropio || escribiendo) && (
          <Entrada
            className={estilos.ancho}
            placeholder={enlazado ? 'Texto que se ve al pedir' : 'Opción (p.ej. Cocacola)'}
            aria-label={enlazado ? 'Texto que se ve al pedir' : 'Opción'}
            title={enlazado && 'Lo que se ve al pedir (el producto enlazado es el del desplegable)'}
            value={texto}
            onFocus={() => ponerEscribiendo(true)}
            onBlur={() => ponerEscribiendo(false)}
            onChange={({ target }) => poner({ texto: target.value, producto_id: enlazado?.id ?? null })}
          />
        )}
        <EntradaNumero
          conSigno
          className={estilos.suplemento}
          placeholder="+ €"
          aria-label="Suplemento en euros"
          value={opcion.suplemento}
          onChange={(suplemento) => poner({ suplemento })}
        />
        <BotonesMover
          {...{ posicion, total }}
          nombre="la opción"
          mover={(desplazamiento) => enLista((opciones) => intercambiar(opciones, posicion, desplazamiento))}
        />
        <BotonQuitar
          etiqueta="Quitar opción"
          alQuitar={() => enLista((opciones) => opciones.toSpliced(posicion, 1))}
        />
      </div>
      {!enlazado && !texto.trim() && opcion.articulo && (
        <Banda tipo="ojo">
          Esta opción no tiene nombre y no se guardará. Escribe uno o busca un producto abajo y pulsa «+
          Añadir».
        </Banda>
      )}
      {igual && (
        <div className={formulario.fila}>
          <span className={formulario.nota}>Hay un producto de la carta con este nombre.</span>
          <Boton tono="llano" onClick={() => enlazar(igual.id)}>
            Vincular con «{igual.nombre}»
          </Boton>
        </div>
      )}
      {enlazado ? (
        <p className={formulario.nota}>
          {enlazado.ingredientes.length
            ? `Lleva: ${enlazado.ingredientes.join(', ')}`
            : 'Este producto no tiene ingredientes cargados.'}
        </p>
      ) : (
        <StockDeOpcion {...{ opcion, enlaces, poner }} />
      )}
    </li>
  );
});

interface PropsDeStock {
  opcion: OpcionEnEditor;
  enlaces: Enlaces;
  poner(cambio: Partial<OpcionEnEditor>): void;
}

/**
 * Shown for options without a linked product, and settles which article the sale takes stock from.
 * A null `articulo` leaves that to the name, `NINGUNO` means none, and any other value is the
 * `ref` of an article.
 */
function StockDeOpcion({ opcion, enlaces, poner }: PropsDeStock) {
  const { texto, articulo } = opcion;
  const { articulos, articulosPorTipo } = enlaces;
  const sugerido = articuloPorNombre(articulos, opcion);
  const suyo = articulos.find(({ ref }) => ref === articulo);
  // A stored `ref` that is no longer among the articles is shown as not chosen, because the
  // selector would have no label for it. The stored value is not touched until something is
  // picked.
  const actual = articulo === NINGUNO || suyo ? articulo : null;
  const sinArticulo = [
    { value: null, label: `Descuenta de: ${sugerido ? `${sugerido.nombre} (por el nombre)` : 'sin elegir'}` },
    { value: NINGUNO, label: 'No descuenta stock (tamaño, punto, «sin…»)' },
  ];

  // A search result can change the option in two ways, according to its type.
  function alElegir(elegido: NombreDeArticulo) {
    // An ingredient or stock item becomes the article to deduct from, and its name is used just to
    // fill a blank text: «Grande» stays «Grande».
    if (elegido.tipo !== 'producto')
      return poner({ articulo: elegido.ref, texto: texto.trim() ? texto : elegido.nombre });
    // The line counts as linked once `enlaces.productos` holds this product, so it is passed on
    // before its id is stored.
    enlaces.recordarProducto(elegido);
    // A product replaces the text as well, and the article is cleared because a linked option no
    // longer shows stock settings.
    poner({ producto_id: elegido.id, texto: elegido.nombre, articulo: null });
  }

  return (
    <div className={estilos.stock}>
      <b>Stock</b>
      <BuscadorArticulo {...{ articulos, actual, alElegir }} excluido={enlaces.refPropia} />
      <span className={estilos.ancho} title="Artículo del que descuenta esta opción al venderse">
        <SelectorTactil<string | null>
          ariaLabel="Descuenta de"
          opciones={suyo ? [{ value: suyo.ref, label: suyo.nombre }] : sinArticulo}
          todas={() => [
            ...sinArticulo,
            ...conParecidos(texto, buscarArticulos(articulos, texto), articulosPorTipo, ({ ref }) => ref),
          ]}
          value={actual}
          onChange={(elegido) => poner({ articulo: elegido })}
        />
      </span>
      <ControlesStock
        articulo={articuloEnlazado(articulos, opcion)}
        motivo={articulo === NINGUNO ? 'Esta opción no descuenta stock' : undefined}
        enlaces={enlaces}
      />
    </div>
  );
}

/** The choices of a selector: first those that match the text, then the rest under their headings. */
function conParecidos<E extends { nombre: string }, V>(
  texto: string,
  parecidos: E[],
  grupos: { titulo: string; lista: readonly E[] }[],
  valorDe: (elemento: E) => V,
) {
  // Compares objects, not names. The matches have to be the same objects as in `grupos`, or they
  // would be listed twice.
  const arriba = new Set(parecidos);
  // With A, B and C in a group and B as the match, this gives a heading with «(1)», B, the group's
  // heading, A and C. A list left empty loses its heading too.
  return [
    { titulo: `Coinciden con «${texto.trim()}» (${parecidos.length})`, lista: parecidos },
    ...grupos.map(({ titulo, lista }) => ({
      titulo,
      lista: lista.filter((elemento) => !arriba.has(elemento)),
    })),
  ].flatMap(({ titulo, lista }) =>
    lista.length
      ? [
          { cabecera: titulo },
          ...lista.map((elemento) => ({ value: valorDe(elemento), label: elemento.nombre })),
        ]
      : [],
  );
}
