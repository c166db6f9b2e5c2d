/*
 * Shows one group of options as a foldable card and turns what is typed or pressed in it into
 * changes of the product's sheet. The group is not copied into state: its values come from
 * `ficha`, edits go through `poner` to `cambiar`, and the card is drawn again from the new sheet.
 * Cloning and removing go by the group's index instead, since they change the list of groups and
 * the order of steps together. The block for the condition and the one for ingredients build a new
 * value and hand it back to the card, which stores it like any other edit.
 */
import { Copy, Plus } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { pluralizar } from '../../../../comun/textos.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import {
  condicionInicial,
  esGrupoExtras,
  type GrupoEnEditor,
  grupoConOpciones,
  opcionVacia,
  resumenGrupo,
  textoCondicion,
} from '../../../utils/catalogo/editorCarta.ts';
import formulario from '../formulario.module.css';
import {
  anadirIngredientesComoOpciones,
  conGrupoCambiado,
  conGrupoClonado,
  sinGrupo,
} from './cambiosDePasos.ts';
import type { Cambiar, Ficha } from './ficha.ts';
import { LineaOpcion } from './LineaOpcion.tsx';
import { BotonQuitar, type SitioDePaso, TarjetaPlegable } from './piezas.tsx';
import estilos from './producto.module.css';
import type { Enlaces } from './usarEnlaces.ts';

/** One text for the cost of ingredients as options, whichever group it is typed in. */
type Coste = [texto: string, poner: (texto: string) => void];

interface PropsDeGrupo {
  grupo: GrupoEnEditor;
  sitio: SitioDePaso;
  ficha: Ficha;
  cambiar: Cambiar;
  enlaces: Enlaces;
  /**
   * Shown only while `ficha.grupoEnError` holds this group's `_id`, so a text that belongs to
   * another card does no harm here.
   */
  error: string;
  coste: Coste;
}

export function TarjetaGrupo({ grupo, sitio, ficha, cambiar, enlaces, error, coste }: PropsDeGrupo) {
  const { _id: grupoId } = grupo;
  // The search is by identity, so `grupo` has to be the very object held in `ficha.grupos`. A copy
  // would give -1: the card would be titled «Opción 0», and `sinGrupo` would take out the last
  // group, because `toSpliced` counts negative positions from the end.
  const indice = ficha.grupos.indexOf(grupo);
  const nombre = `la opción ${indice + 1}`;
  const enError = ficha.grupoEnError === grupoId;
  const { obligatorio, opciones, hasta } = resumenGrupo(grupo);
  const condicion = textoCondicion(ficha.grupos, grupo);
  // Passes a function rather than a finished list, so that the change is applied to the sheet as
  // it is by then and two edits in a row don't undo each other. The group is found by `_id`, which
  // still holds if its position has changed meanwhile.
  const poner = (cambio: Partial<GrupoEnEditor>) =>
    cambiar((antes) => conGrupoCambiado(antes, grupoId, () => cambio));

  const campoNombre = useRef<HTMLInputElement>(null);
  // `conGrupoNuevo` and `conGrupoClonado` leave the new group's `_id` in `foco`. While the card is
  // folded the request stays pending, and it is met once the card is open.
  const pideFoco = ficha.foco === grupoId && !sitio.plegada;
  useEffect(() => {
    if (!pideFoco) return;
    // The focus must not scroll by itself, or it would compete with the next line, which brings
    // the field to the middle of the view.
    campoNombre.current?.focus({ preventScroll: true });
    campoNombre.current?.scrollIntoView({ block: 'center' });
    // The request is used up here. If `foco` stayed set, folding and unfolding the card later
    // would take the focus again.
    cambiar({ foco: '' });
  }, [pideFoco, cambiar]);

  return (
    <TarjetaPlegable
      {...{ sitio, nombre, enError }}
      etiqueta={`Opción ${indice + 1}`}
      titulo={grupo.nombre.trim()}
      insignias={
        <>
          <Insignia tono={obligatorio ? 'acento' : undefined}>
            {obligatorio ? 'Obligatorio' : 'Opcional'}
          </Insignia>
          <Insignia>{pluralizar(opciones, 'opción', 'opciones')}</Insignia>
          {hasta && <Insignia>hasta {hasta}</Insignia>}
          {condicion && <Insignia tono={condicion.rota ? 'mal' : 'ojo'}>{condicion.texto}</Insignia>}
        </>
      }
      antes={
        <Boton
          icono={Copy}
          aria-label={`Clonar ${nombre}`}
          title="Clonar este paso: se copia con todas sus opciones y la copia sale justo debajo"
          onClick={() => cambiar(conGrupoClonado(ficha, indice))}
        />
      }
      quitar={
        <BotonQuitar
          etiqueta={`Quitar ${nombre}`}
          confirmar={grupo.nombre.trim() !== '' || grupoConOpciones(grupo)}
          alQuitar={() => cambiar(sinGrupo(ficha, indice))}
        />
      }
    >
      {enError && error && <Banda tipo="mal">{error}</Banda>}
      <div className={estilos.reglas}>
        <Campo rotulo="Nombre del paso">
          <Entrada
            ref={campoNombre}
            placeholder="p.ej. Bebida, Tamaño, Modificaciones"
            error={enError}
            value={grupo.nombre}
            onChange={({ target }) => {
              // Two separate changes can follow each other because they touch different values:
              // this one replaces `grupos`, the next only `grupoEnError`. Typing in the name thus
              // removes both the red field and the banner, which hang on `enError`; the other
              // fields leave the mark as it is.
              poner({ nombre: target.value });
              if (enError) cambiar({ grupoEnError: '' });
            }}
          />
        </Campo>
        <Interruptor activo={obligatorio} alCambiar={(activo) => poner({ obligatorio: activo })}>
          Obligatorio
        </Interruptor>
        <Campo rotulo="Elegir hasta">
          <EntradaNumero
            entero
            aria-label="Máximo de opciones a elegir"
            value={grupo.max_selecciones}
            onChange={(max_selecciones) => poner({ max_selecciones })}
          />
        </Campo>
      </div>
      <Condicion
        anteriores={ficha.grupos.slice(0, indice)}
        soloSi={grupo.soloSi}
        alCambiar={(soloSi) => poner({ soloSi })}
      />
      {condicion?.rota && (
        <Banda tipo="ojo">
          Este paso tiene que ir DESPUÉS del paso del que depende y la opción tiene que existir.
        </Banda>
      )}
      <ul>
        {grupo.opciones.map((opcion, posicion) => (
          <LineaOpcion
            key={opcion._id}
            {...{ grupoId, opcion, posicion, cambiar, enlaces }}
            total={grupo.opciones.length}
          />
        ))}
      </ul>
      <Boton
        className={formulario.alPrincipio}
        icono={Plus}
        onClick={() => poner({ opciones: [...grupo.opciones, opcionVacia()] })}
      >
        Añadir opción
      </Boton>
      {esGrupoExtras(grupo) && (
        <IngredientesComoOpciones {...{ grupo, coste, poner }} ingredientes={ficha.ingredientes} />
      )}
    </TarjetaPlegable>
  );
}

interface PropsDeCondicion {
  /**
   * The groups that come before this one, which are the only ones offered as a condition; for the
   * first group the list is empty.
   */
  anteriores: GrupoEnEditor[];
  /**
   * Null means that the step always appears. An object means that it is conditional, even if its
   * step or option is still to be chosen.
   */
  soloSi: GrupoEnEditor['soloSi'];
  alCambiar(soloSi: GrupoEnEditor['soloSi']): void;
}

/**
 * A condition that is switched on but names no step yet. It can't be null, since the selector
 * reads null as «Siempre».
 */
const SIN_CONDICION = { grupoId: '', opcionId: null };
const elegible = (_id: string, texto: string) => ({ value: _id, label: texto.trim() || '(sin nombre)' });

/**
 * Edits the condition without keeping any of it: each choice sends a whole new `soloSi` up, or
 * null for «Siempre». The conditional choice is also offered when there is no earlier step but a
 * condition exists, so that the selector can show the present value and the user can leave it.
 */
function Condicion({ anteriores, soloSi, alCambiar }: PropsDeCondicion) {
  // Undefined if no step is chosen, or if the chosen one was removed or now comes later. The step
  // selector then shows «Elige un paso…» and the option selector is disabled, while `soloSi`
  // itself is left untouched.
  const anterior = anteriores.find(({ _id }) => _id === soloSi?.grupoId);
  // Serves both selectors: switching the condition on passes all the earlier steps, choosing a
  // step passes a list with just that one, and «Elige un paso…» passes an empty list. Without a
  // first condition to propose, `SIN_CONDICION` keeps the block open. The old `opcionId` is not
  // carried over, as it belongs to the options of the former step.
  const dependerDe = (grupos: GrupoEnEditor[]) =>
    alCambiar(condicionInicial(grupos, grupos.length) ?? SIN_CONDICION);
  return (
    <div className={estilos.condicion}>
      <Campo rotulo="¿Cuándo sale este paso?">
        <SelectorTactil
          ariaLabel="¿Cuándo sale este paso?"
          opciones={[
            { value: false, label: 'Siempre' },
            ...(anteriores.length || soloSi
              ? [{ value: true, label: 'Solo si en otro paso se elige…' }]
              : []),
          ]}
          value={soloSi !== null}
          onChange={(condicional) => (condicional ? dependerDe(anteriores) : alCambiar(null))}
        />
      </Campo>
      {soloSi && (
        <>
          <Campo rotulo="Paso">
            <SelectorTactil
              ariaLabel="Paso"
              opciones={[
                { value: '', label: 'Elige un paso…' },
                ...anteriores.map(({ _id, nombre }) => elegible(_id, nombre)),
              ]}
              value={anterior?._id ?? ''}
              onChange={(id) => dependerDe(anteriores.filter(({ _id }) => _id === id))}
            />
          </Campo>
          <Campo rotulo="Opción elegida">
            <SelectorTactil
              ariaLabel="Opción elegida"
              disabled={!anterior}
              opciones={[
                { value: '', label: 'Elige una opción…' },
                ...(anterior?.opciones ?? []).map(({ _id, texto }) => elegible(_id, texto)),
              ]}
              value={soloSi.opcionId ?? ''}
              onChange={(id) => alCambiar({ ...soloSi, opcionId: id || null })}
            />
          </Campo>
        </>
      )}
    </div>
  );
}

interface PropsDeIngredientes {
  grupo: GrupoEnEditor;
  ingredientes: readonly string[];
  coste: Coste;
  poner(cambio: Partial<GrupoEnEditor>): void;
}

function IngredientesComoOpciones({
  grupo,
  ingredientes,
  coste: [coste, ponerCoste],
  poner,
}: PropsDeIngredientes) {
  // Outcome of the last press. It lives only as long as this block, unlike the cost, which is held
  // outside so that other groups share it.
  const [mensaje, ponerMensaje] = useState('');

  // Adds only what is lacking: with the option «Brava» present, the ingredients «brava» and
  // «Queso» and the cost «0,5», just «Queso» is added, at 0.50. If the cost is refused or nothing
  // is lacking, `resultado.opciones` is the list that went in, so storing it changes no option and
  // only the message is news.
  function anadir() {
    const resultado = anadirIngredientesComoOpciones(grupo, ingredientes, coste);
    poner({ opciones: resultado.opciones });
    ponerMensaje(resultado.mensaje);
  }

  return (
    <div className={formulario.seccion}>
      <b>Los ingredientes de este producto como opciones</b>
      <p className={formulario.nota}>
        {ingredientes.length
          ? `Lleva: ${ingredientes.join(', ')}. Pon el coste de cada una y pulsa el botón: se añaden todas de golpe a este paso.`
          : 'Este producto todavía no tiene ingredientes: añádelos más abajo (paso «Ingredientes») y vuelve aquí.'}
      </p>
      {ingredientes.length > 0 && (
        <div className={estilos.alPie}>
          <Campo rotulo="Coste de cada una (€)">
            <EntradaNumero
              placeholder="0,50"
              aria-label="Coste de cada ingrediente en euros"
              value={coste}
              onChange={ponerCoste}
            />
          </Campo>
          <Boton onClick={anadir}>Añadir los {ingredientes.length} ingredientes como opciones</Boton>
        </div>
      )}
      {mensaje && <p role="status">{mensaje}</p>}
    </div>
  );
}
