/*
 * Lays out the steps of a product as cards that can be folded, moved and edited. The order comes
 * from `secuenciaDe`, which mixes the fixed steps with the product's own groups, and one array
 * position ties together a step, its status and its moves. The component holds almost no state:
 * folding, moving and adding a group are all changes to the draft, sent through `cambiar`, and the
 * new draft brings back the new sequence.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import type { ExtraOfrecido } from '../../../../comun/tipos/extras.ts';
import { Boton } from '../../../components/Boton.tsx';
import { alternar } from '../../../utils/catalogo/carrusel.ts';
import { idsDePasos } from '../../../utils/catalogo/editorCarta.ts';
import { numerarPasos } from '../../../utils/catalogo/gruposEnEditor.ts';
import formulario from '../formulario.module.css';
import { conGrupoNuevo, conPasoMovido, secuenciaDe } from './cambiosDePasos.ts';
import type { Cambiar, Ficha } from './ficha.ts';
import type { SitioDePaso } from './piezas.tsx';
import { TarjetaGrupo } from './TarjetaGrupo.tsx';
import { TarjetaPasoFijo } from './TarjetaPasoFijo.tsx';
import type { Enlaces } from './usarEnlaces.ts';

interface PropsDePasos {
  ficha: Ficha;
  cambiar: Cambiar;
  enlaces: Enlaces;
  /** As the product was loaded with them. */
  extras: ExtraOfrecido[];
  /** What is wrong with the group in error. */
  error: string;
}

/** One card for each step of the carousel, in the order in which the sale asks them. */
export function EditorDePasos({ ficha, cambiar, enlaces, extras, error }: PropsDePasos) {
  // The value and its setter travel as one pair to all the group cards, so they share a single
  // text and what one card sets the others see.
  const coste = useState('');
  // An entry is either the name of a fixed step or a number, which is an index into
  // `ficha.grupos`.
  const secuencia = secuenciaDe(ficha);
  // Runs parallel to `secuencia`, so it must be read with the position in the full sequence.
  const estados = numerarPasos(secuencia, { ...ficha, extras });
  // `posicion` and `total` also count the steps that get no card. Numbering just the visible cards
  // would make `mover` shift a different step.
  const sitioDe = (id: string, posicion: number): SitioDePaso => ({
    estado: estados[posicion] ?? '',
    plegada: ficha.plegados.has(id),
    alternar: () => cambiar({ plegados: alternar(ficha.plegados, id) }),
    posicion,
    total: secuencia.length,
    mover: (desplazamiento) => cambiar(conPasoMovido(ficha, posicion, desplazamiento)),
  });
  // Which fixed steps get a card. Ingredients do in any case, extras if the product was loaded
  // with some, and simple options if one has more than spaces: `['', ' ']` gives no card, `['',
  // 'Poco hecha']` does.
  const conTarjeta = {
    ingredientes: true,
    extras: extras.length > 0,
    opciones: ficha.opciones.some((texto) => texto.trim()),
  };

  return (
    <section className={formulario.seccion}>
      <h2>Pasos del pedido (carrusel)</h2>
      <p className={formulario.nota}>
        Así se pide este producto, pantalla por pantalla y en este orden: las «Opciones» (tamaño, bebida,
        modificaciones…) y los pasos fijos (ingredientes, extras y opciones simples), todos juntos. Puedes
        cambiar el nombre de todos, subir y bajar cada uno con las flechas y marcar si cada opción es
        obligatoria. Un paso vacío no sale.
      </p>
      <div className={formulario.fila}>
        <Boton onClick={() => cambiar({ plegados: new Set(idsDePasos(ficha.grupos)) })}>Plegar todo</Boton>
        <Boton onClick={() => cambiar({ plegados: new Set() })}>Desplegar todo</Boton>
      </div>
      {secuencia.map((paso, posicion) => {
        if (typeof paso !== 'number') {
          const sitio = sitioDe(paso, posicion);
          return (
            conTarjeta[paso] && (
              <TarjetaPasoFijo key={paso} {...{ paso, sitio, ficha, cambiar, enlaces, extras }} />
            )
          );
        }
        // An index without a group draws nothing. The key is the group's `_id` and not its
        // position, so a card keeps its local state when it is moved.
        const grupo = ficha.grupos[paso];
        return (
          grupo && (
            <TarjetaGrupo
              key={grupo._id}
              {...{ grupo, ficha, cambiar, enlaces, error, coste }}
              sitio={sitioDe(grupo._id, posicion)}
            />
          )
        );
      })}
      <Boton className={formulario.alPrincipio} icono={Plus} onClick={() => cambiar(conGrupoNuevo(ficha))}>
        Añadir opción (grupo de opciones)
      </Boton>
      <p className={formulario.nota}>
        Cada opción puede ser obligatoria o no y dejar elegir una o varias; el suplemento se suma al precio.
        En cada línea puedes elegir un producto de tu carta (si se agota, no se podrá elegir) o escribirla a
        mano. Para cosas como «extra de queso +0,50» crea una opción y ponle suplemento a cada línea. Si no
        añades ninguna, es un producto normal.
      </p>
    </section>
  );
}
