/*
 * Creates or edits a family of products together with two price tables: its extras and the extra
 * price of its ingredients. The fields edit a draft, ficha, and the first draft is kept as the
 * baseline for detecting and sending changes. On submit, guardar turns the draft into a request
 * body, and the id it resolves to goes to alGuardar. Both tables are the same component,
 * TablaDePrecios, told apart by their texts and price columns; it keeps no rows itself and hands
 * back a new array for each edit.
 */
import { Plus, X } from 'lucide-react';
import { useRef, useState } from 'react';
import type { CartaDeCanal } from '../../../../comun/cartas.ts';
import { MAX_TEXTO_INGREDIENTE } from '../../../../comun/nombres.ts';
import type { FamiliaCompleta } from '../../../../comun/tipos/familia.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { esIgual, soloLoCambiado } from '../../../utils/cambios.ts';
import { canalesFamiliaNueva } from '../../../utils/catalogo/cartasDeCanal.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { BandaALaVista } from '../BandaALaVista.tsx';
import estilos from '../formulario.module.css';
import { cuerpoDeFamilia, type FilaDePrecio, fichaDeFamilia, filaDePrecio } from './fichaDeFamilia.ts';

interface PropsDeCategoria {
  /** Absent for a new one. */
  familia: FamiliaCompleta | undefined;
  /**
   * Matters only for a new family, whose channels are derived from it; editing an existing one
   * never reads it.
   */
  carta: CartaDeCanal;
  /**
   * Gets the id of the saved family, whether new or edited, and only after all the requests have
   * succeeded.
   */
  alGuardar(id: number): unknown;
  alCerrar(): void;
}

export function ModalCategoria({ familia, carta, alGuardar, alCerrar }: PropsDeCategoria) {
  // Built once, on the first render, and never replaced: a later change of the familia prop
  // doesn't reset the form. Both editado and the list of changes to send are measured against it.
  const [inicial] = useState(() => fichaDeFamilia(familia));
  const [ficha, ponerFicha] = useState(inicial);
  // Makes a new object on each edit instead of altering the old one. guardar relies on that to
  // notice, by identity alone, that the draft has changed since it was sent.
  const cambiar = (cambio: Partial<typeof ficha>) => ponerFicha({ ...ficha, ...cambio });
  const { ocupado, error, ejecutar } = usarAccion();
  /** A new family takes two requests: when the second fails, trying again must not make another one. */
  const creada = useRef<{ id: number; ficha: typeof ficha }>(undefined);

  async function guardar(): Promise<number> {
    const cuerpo = cuerpoDeFamilia(ficha);
    if (familia) {
      // Both sides go through cuerpoDeFamilia, so the comparison is between request bodies, not
      // between drafts, and fields the user left alone are not sent.
      const cambios = soloLoCambiado(cuerpo, cuerpoDeFamilia(inicial));
      return (await clienteApi.updateCategoria(familia.id, cambios)).id;
    }
    // The right side runs only while the ref is empty. If the creation itself fails, nothing is
    // stored and the next try creates again; if it succeeds, the id and the draft that was sent
    // are kept for later tries.
    creada.current ??= { id: (await clienteApi.createCategoria(cuerpo)).id, ficha };
    const { id, ficha: enviada } = creada.current;
    const canales = canalesFamiliaNueva(carta);
    // Say the creation gave id 12 and this request failed. Trying again goes straight to updating
    // 12: with the channels alone if the draft is the same object, or with the whole body as well
    // if the user has edited it meanwhile. Spreading false adds no fields.
    if (canales) await clienteApi.updateCategoria(id, { ...(enviada !== ficha && cuerpo), ...canales });
    return id;
  }

  return (
    <ModalFormulario
      {...{ ocupado, alCerrar }}
      titulo={familia ? 'Editar categoría' : 'Nueva categoría'}
      ancho="mayor"
      enviar="Guardar"
      listo={ficha.nombre.trim() !== ''}
      editado={!esIgual(ficha, inicial)}
      alEnviar={() => ejecutar(() => guardar().then(alGuardar))}
    >
      <BandaALaVista error={error} />
      <Campo rotulo="Nombre">
        <Entrada
          data-foco
          required
          placeholder="p.ej. Entrantes"
          value={ficha.nombre}
          onChange={({ target }) => cambiar({ nombre: target.value })}
        />
      </Campo>
      <section className={estilos.seccion}>
        <h2>Extras de la familia</h2>
        <p className={estilos.nota}>
          Lo que se puede añadir con suplemento a los productos de esta familia (p.ej. «Bacón» +1,20 €). Un
          producto con su propio grupo «Ingredientes extra» usa el suyo. El IVA es el del producto. Vacía =
          sin extras.
        </p>
        <TablaDePrecios textos={DE_EXTRAS} filas={ficha.extras} alCambiar={(extras) => cambiar({ extras })} />
      </section>
      <section className={estilos.seccion}>
        <h2>Extras de ingredientes</h2>
        <p className={estilos.nota}>
          Cada ingrediente de un producto se puede pedir «sin» o «extra». El extra cuesta lo de su fila o, si
          no tiene, el precio por defecto. Si dejas el defecto vacío, los ingredientes sin fila no se pueden
          pedir extra.
        </p>
        <div className={estilos.dos}>
          <Campo rotulo="Precio por defecto">
            <EntradaNumero
              placeholder="0,00 €"
              value={ficha.defecto}
              onChange={(defecto) => cambiar({ defecto })}
            />
          </Campo>
          <Campo rotulo="Por defecto en productos «(grande)»">
            <EntradaNumero
              placeholder="opcional"
              value={ficha.grande}
              onChange={(grande) => cambiar({ grande })}
            />
          </Campo>
        </div>
        <TablaDePrecios
          textos={DE_INGREDIENTES}
          filas={ficha.precios}
          alCambiar={(precios) => cambiar({ precios })}
        />
      </section>
    </ModalFormulario>
  );
}

/**
 * All that differs between the two tables, so TablaDePrecios needs no case for either.
 */
interface TextosDeTabla {
  cosa: string;
  ejemplo: string;
  anadir: string;
  quitar: string;
  precios: {
    /**
     * The key of the row that the column reads and writes; it also serves as React key, so a table
     * can't have the same one twice.
     */
    campo: 'precio' | 'grande';
    titulo: string;
    vacio: string;
    /**
     * n counts from 1, as the user sees the rows, and texto arrives trimmed, so it is '' for a row
     * with only spaces.
     */
    etiqueta(n: number, texto: string): string;
  }[];
}

/**
 * A single price column: rows have a 'grande' field too, but this table doesn't show it.
 */
const DE_EXTRAS: TextosDeTabla = {
  cosa: 'Extra',
  ejemplo: 'p.ej. Bacón',
  anadir: 'Añadir extra',
  quitar: 'Quitar el extra',
  precios: [
    {
      campo: 'precio',
      titulo: 'Suplemento',
      vacio: '0,00 €',
      etiqueta: (n) => `Suplemento del extra ${n} en euros`,
    },
  ],
};

/**
 * Falls back on the row number while the ingredient has no name: row 2 gives «Precio del extra de
 * ingrediente 2», and with the name «Queso» it gives «Precio del extra de Queso».
 */
const precioDe = (n: number, texto: string): string => `Precio del extra de ${texto || `ingrediente ${n}`}`;

const DE_INGREDIENTES: TextosDeTabla = {
  cosa: 'Ingrediente',
  ejemplo: 'p.ej. Queso',
  anadir: 'Añadir ingrediente',
  quitar: 'Quitar el precio del ingrediente',
  precios: [
    {
      campo: 'precio',
      titulo: 'Precio',
      vacio: '0,00 €',
      etiqueta: (n, texto) => `${precioDe(n, texto)} en euros`,
    },
    {
      campo: 'grande',
      titulo: 'Precio (grande)',
      vacio: 'opcional',
      // Has to differ from the label of the other column, since both inputs belong to the same
      // ingredient and a screen reader would otherwise read them alike.
      etiqueta: (n, texto) => `${precioDe(n, texto)} en productos grandes, en euros`,
    },
  ],
};

interface PropsDeTabla {
  textos: TextosDeTabla;
  /**
   * Owned by the caller's draft: a change shows up only once alCambiar has brought the new array
   * back as a prop.
   */
  filas: FilaDePrecio[];
  alCambiar(filas: FilaDePrecio[]): void;
}

/**
 * with, toSpliced and the spread all return copies, so the arrays that inicial still holds stay as
 * they were and editado can tell the difference. Rows are keyed by _id, not by position: removing
 * the first of three leaves the other two with their own inputs and focus. With no rows, only the
 * button to add one is drawn.
 */
function TablaDePrecios({ textos, filas, alCambiar }: PropsDeTabla) {
  return (
    <>
      {filas.length > 0 && (
        <table className={estilos.tabla}>
          <thead>
            <tr>
              {[textos.cosa, ...textos.precios.map(({ titulo }) => titulo)].map((titulo) => (
                <th key={titulo}>{titulo}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {filas.map((fila, i) => (
              <tr key={fila._id}>
                <td>
                  <Entrada
                    maxLength={MAX_TEXTO_INGREDIENTE}
                    placeholder={textos.ejemplo}
                    aria-label={`${textos.cosa} ${i + 1}`}
                    value={fila.texto}
                    onChange={({ target }) => alCambiar(filas.with(i, { ...fila, texto: target.value }))}
                  />
                </td>
                {textos.precios.map(({ campo, vacio, etiqueta }) => (
                  <td key={campo}>
                    <EntradaNumero
                      placeholder={vacio}
                      aria-label={etiqueta(i + 1, fila.texto.trim())}
                      value={fila[campo]}
                      onChange={(euros) => alCambiar(filas.with(i, { ...fila, [campo]: euros }))}
                    />
                  </td>
                ))}
                <td>
                  <Boton
                    tono="quita"
                    icono={X}
                    aria-label={`${textos.quitar} ${i + 1}`}
                    onClick={() => alCambiar(filas.toSpliced(i, 1))}
                  />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      <Boton
        className={estilos.alPrincipio}
        icono={Plus}
        onClick={() => alCambiar([...filas, filaDePrecio()])}
      >
        {textos.anadir}
      </Boton>
    </>
  );
}
