/*
 * Shows the card of one of the three fixed steps: ingredients, extras or simple options. The value
 * of `paso` picks the texts and is also the name of the sheet's list and of its entry in
 * `titulos`, so one component can count, rename and empty them. Ingredients and simple options are
 * edited by their own lists, which share the buttons of each row and send a whole new array
 * through `cambiar`. Extras are only displayed, because they arrive from outside the sheet.
 */
import { Plus } from 'lucide-react';
import { pluralizar } from '../../../../comun/textos.ts';
import type { ExtraOfrecido } from '../../../../comun/tipos/extras.ts';
import type { PasoFijo } from '../../../../comun/tipos/producto.ts';
import { MAX_TITULO } from '../../../../comun/titulosPasos.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { articuloDeIngrediente } from '../../../utils/catalogo/articulos.ts';
import { unirListas } from '../../../utils/catalogo/editorCarta.ts';
import { intercambiar } from '../../../utils/catalogo/ordenPasos.ts';
import { TITULOS_PASOS_FIJOS } from '../../../utils/catalogo/pasosCarrusel.ts';
import formulario from '../formulario.module.css';
import { ControlesStock } from './ControlesStock.tsx';
import type { Cambiar, Ficha } from './ficha.ts';
import { BotonesMover, BotonQuitar, type SitioDePaso, TarjetaPlegable } from './piezas.tsx';
import estilos from './producto.module.css';
import type { Enlaces } from './usarEnlaces.ts';

/**
 * The keys have to match the values of `PasoFijo`. They double as the plural beside `uno` when the
 * card counts its contents, as in «1 extra» and «2 extras». `quitar` labels the remove button, and
 * for the extras it explains why that button is disabled.
 */
const TEXTOS = {
  ingredientes: {
    etiqueta: 'Ingredientes',
    uno: 'ingrediente',
    quitar: 'Quitar todos los ingredientes (el paso deja de salir)',
    pantalla: 'Es la pantalla en la que se quita lo que no se quiere («sin queso»).',
    ayuda:
      'Lo que lleva el producto. Al tomar el pedido hay un botón para quitar cada uno (gratis) y el cliente los ve en la carta web, el kiosco y por teléfono. Si los pones, ya no hacen falta las opciones «Sin …». El orden de aquí es el de la pantalla.',
  },
  extras: {
    etiqueta: 'Añadir extra',
    uno: 'extra',
    quitar: 'Estos extras salen de la tabla de extras de la familia: no se quitan desde aquí',
    pantalla: 'Es la pantalla de las cosas que no lleva y se pueden añadir con suplemento.',
    ayuda:
      'Aquí no se escribe nada: los extras salen solos de la tabla de precios de extras de la familia del producto (cada ingrediente con su precio) y de las opciones de un paso llamado «Ingredientes extra». Para ponerle extras con precio solo a este producto, añade una opción con suplemento.',
  },
  opciones: {
    etiqueta: 'Opciones simples',
    uno: 'opción',
    quitar: 'Quitar todas las opciones simples (el paso deja de salir)',
    pantalla: 'Es la pantalla de las modificaciones rápidas, sin coste.',
    ayuda:
      'Cosas que se marcan con un toque al pedir (p.ej. «sin sal», «poco hecho»), sin coste. También se publican en la carta web. Las opciones con precio van en una opción con suplemento.',
  },
};

interface PropsDeLista {
  ficha: Ficha;
  cambiar: Cambiar;
  enlaces: Enlaces;
}

interface PropsDePaso extends PropsDeLista {
  paso: PasoFijo;
  sitio: SitioDePaso;
  /**
   * What the sale offers for this product. The sheet has no list of its own for it, so the count
   * and the labels are taken from here.
   */
  extras: ExtraOfrecido[];
}

/**
 * `props` gathers what the two editable lists need, and is handed on to them whole.
 */
export function TarjetaPasoFijo({ paso, sitio, extras, ...props }: PropsDePaso) {
  const { ficha, cambiar } = props;
  const { etiqueta, uno, quitar, pantalla, ayuda } = TEXTOS[paso];
  const porDefecto = TITULOS_PASOS_FIJOS[paso].titulo;
  // Trimmed only for the comparison, while the field keeps the text as typed. The card shows a
  // title of its own when this is neither blank nor the same as the default name.
  const propio = ficha.titulos[paso].trim();
  const cuantos = (paso === 'extras' ? extras : ficha[paso]).length;
  return (
    <TarjetaPlegable
      {...{ sitio, etiqueta }}
      titulo={propio && propio !== porDefecto ? propio : undefined}
      nombre={`el paso ${etiqueta}`}
      insignias={<Insignia>{pluralizar(cuantos, uno, paso)}</Insignia>}
      quitar={
        <BotonQuitar
          confirmar
          etiqueta={quitar}
          disabled={paso === 'extras' || !cuantos}
          alQuitar={() => cambiar({ [paso]: [] })}
        />
      }
    >
      <Campo rotulo="Nombre del paso" ayuda={`${pantalla} Déjalo vacío para que se llame «${porDefecto}».`}>
        <Entrada
          maxLength={MAX_TITULO}
          placeholder={porDefecto}
          value={ficha.titulos[paso]}
          onChange={({ target }) => cambiar({ titulos: { ...ficha.titulos, [paso]: target.value } })}
        />
      </Campo>
      <p className={formulario.nota}>{ayuda}</p>
      {paso === 'ingredientes' && <Ingredientes {...props} />}
      {paso === 'opciones' && <OpcionesSimples {...props} />}
      {paso === 'extras' && (
        <div className={formulario.envuelve}>
          {extras.map(({ texto }) => (
            <Insignia key={texto}>{texto}</Insignia>
          ))}
        </div>
      )}
    </TarjetaPlegable>
  );
}

/**
 * The row's buttons receive the whole list and not just their text, since moving or removing one
 * entry gives a new list.
 */
interface PropsDeFila {
  textos: string[];
  posicion: number;
  /** Completes «Subir …»; `quitar` names the last button. */
  nombre: string;
  quitar: string;
  alCambiar(textos: string[]): void;
}

/**
 * Neither action alters `textos`: `toSpliced` returns a copy, and the result of `intercambiar` is
 * spread into a new array. That matters because the same array is held by the current sheet and
 * may also belong to the first one, against which the edits are compared.
 */
function BotonesDeFila({ textos, posicion, nombre, quitar, alCambiar }: PropsDeFila) {
  return (
    <>
      <BotonesMover
        {...{ posicion, nombre }}
        total={textos.length}
        mover={(desplazamiento) => alCambiar([...intercambiar(textos, posicion, desplazamiento)])}
      />
      <BotonQuitar etiqueta={quitar} alQuitar={() => alCambiar(textos.toSpliced(posicion, 1))} />
    </>
  );
}

/**
 * Ingredients are not edited in place, only added, moved or removed. That lets the text be the key
 * of its row, which requires that no text is repeated in the list.
 */
function Ingredientes({ ficha: { ingredientes, escrito }, cambiar, enlaces }: PropsDeLista) {
  // The list and the field change in one step, so that the text is never both added and pending.
  // Text that is still in the field isn't lost on saving either: `leerFicha` joins it to the list
  // in the same way. With «Queso» present, «queso; Jamón» adds only «Jamón».
  const anadir = () => cambiar({ ingredientes: unirListas(ingredientes, escrito), escrito: '' });
  return (
    <>
      {ingredientes.map((texto, posicion) => (
        <div key={texto} className={estilos.stock}>
          <b className={estilos.ancho}>{texto}</b>
          <ControlesStock
            articulo={articuloDeIngrediente(enlaces.articulos, texto)}
            motivo="Guarda el producto para poder controlar el stock de este ingrediente"
            enlaces={enlaces}
          />
          <BotonesDeFila
            textos={ingredientes}
            posicion={posicion}
            nombre={texto}
            quitar={`Quitar ${texto}`}
            alCambiar={(textos) => cambiar({ ingredientes: textos })}
          />
        </div>
      ))}
      <div className={formulario.fila}>
        <Entrada
          maxLength={120}
          placeholder="p.ej. queso, tomate, cebolla"
          aria-label="Añadir ingredientes"
          value={escrito}
          onChange={({ target }) => cambiar({ escrito: target.value })}
          onKeyDown={(evento) => {
            if (evento.key !== 'Enter') return;
            // Enter in a field would otherwise submit the form around it, if there is one, instead
            // of just adding the ingredient.
            evento.preventDefault();
            anadir();
          }}
        />
        <Boton disabled={!escrito.trim()} onClick={anadir}>
          Añadir
        </Boton>
      </div>
    </>
  );
}

/**
 * These texts are edited in place, so a row may be blank or equal to another while it is typed.
 * «Añadir opción» relies on that and appends an empty text; `limpiarLista` goes over the list when
 * the sheet is read for saving.
 */
function OpcionesSimples({ ficha: { opciones }, cambiar }: PropsDeLista) {
  // Replaces the whole list. Callers build it with `with`, a spread or `BotonesDeFila`, which
  // leave the present array as it was.
  const poner = (textos: string[]) => cambiar({ opciones: textos });
  return (
    <>
      {opciones.map((texto, posicion) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a text that is being typed is no key.
        <div key={posicion} className={formulario.fila}>
          <Entrada
            placeholder="p.ej. sin sal"
            aria-label="Opción simple"
            value={texto}
            onChange={({ target }) => poner(opciones.with(posicion, target.value))}
          />
          <BotonesDeFila
            textos={opciones}
            posicion={posicion}
            nombre="la opción"
            quitar="Quitar opción"
            alCambiar={poner}
          />
        </div>
      ))}
      <Boton className={formulario.alPrincipio} icono={Plus} onClick={() => poner([...opciones, ''])}>
        Añadir opción
      </Boton>
    </>
  );
}
