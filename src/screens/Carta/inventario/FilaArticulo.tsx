/*
 * Draws one inventory row and turns each control in it into a small change object for the server.
 * The row keeps no copy of the article: its buttons and selectors show what the article prop says,
 * and a change shows once the parent passes the updated article down. The quantity and unit cells
 * receive the same cambiar function as the row's own buttons, so one busy flag covers them all.
 * Only the quantity cell has local state, for the text being typed.
 */
import { Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { ArticuloStock, CambioDeArticulo } from '../../../../comun/tipos/stock.ts';
import { Boton } from '../../../components/Boton.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import {
  COMO_CANTIDAD,
  cantidadDeTexto,
  ETIQUETAS_TIPO_ARTICULO,
  textoCantidad,
  textoEstadoStock,
  tipoArticulo,
} from '../../../utils/catalogo/articulos.ts';
import { clases } from '../../../utils/clases.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { memoPorValor } from '../memoPorValor.ts';
import estilos from './inventario.module.css';

interface PropsDeFila {
  articulo: ArticuloStock;
  sinGestion: boolean;
  acciones: {
    /**
     * Changes are addressed by ref, which every row has; editar and borrar take the numeric id and
     * are offered just for rows of tipo 'insumo'.
     */
    cambiar(ref: string, cambio: CambioDeArticulo): Promise<void>;
    editar(insumoId: number): unknown;
    borrar(insumoId: number, nombre: string): unknown;
  };
}

/**
 * The values are sent as they are in the categoria field of a change.
 */
const CATEGORIAS = [
  { value: 'ingrediente', label: 'Ingrediente' },
  { value: 'producto', label: 'Producto' },
] as const;

/**
 * Agotado and Gestionar stock both send the opposite of the value currently shown. The category
 * selector appears for ingredients alone; other types get a fixed label.
 */
export const FilaArticulo = memoPorValor<PropsDeFila>('articulo', ({ articulo, sinGestion, acciones }) => {
  const { ref, id, tipo, nombre, agotado, gestionar_stock } = articulo;
  const { ocupado, ejecutar } = usarAccion();
  // While a change is running, ocupado disables the whole fieldset, so a second change cannot be
  // started from a state about to be replaced. The void drops the promise, as the callers do not
  // wait for it.
  const cambiar = (cambio: CambioDeArticulo) => void ejecutar(() => acciones.cambiar(ref, cambio));
  return (
    <li className={estilos.fila} aria-label={nombre}>
      <fieldset className={estilos.articulo} disabled={ocupado}>
        <div className={estilos.nombre}>
          <b>{nombre}</b>
          {tipo === 'ingrediente' ? (
            <span title="Ingrediente: lo que lleva otro plato. Producto: lo que se sirve tal cual (bebidas, postres…)">
              <SelectorTactil
                ariaLabel="Categoría"
                opciones={CATEGORIAS}
                value={tipoArticulo(articulo)}
                onChange={(categoria) => cambiar({ categoria })}
              />
            </span>
          ) : (
            <Insignia>{ETIQUETAS_TIPO_ARTICULO[tipo]}</Insignia>
          )}
        </div>
        <Cantidad {...{ articulo, cambiar }} />
        <Boton
          className={estilos.agotar}
          pulsado={agotado}
          title={agotado ? 'Quitar agotado' : 'Marcar como agotado'}
          onClick={() => cambiar({ agotado: !agotado })}
        >
          Agotado
          {agotado && articulo.agotado_auto && <small title="Se agotó solo al llegar a 0">auto</small>}
        </Boton>
        <Boton
          pulsado={gestionar_stock}
          disabled={sinGestion}
          title={
            sinGestion
              ? 'Apaga «Sin gestión de inventario» (arriba) para controlar el stock'
              : 'Solo lo marcado se controla: se agota solo al llegar a 0 y se manda a Gestión'
          }
          onClick={() => cambiar({ gestionar_stock: !gestionar_stock })}
        >
          Gestionar stock
        </Boton>
        <div className={estilos.unidad}>
          <Unidad {...{ articulo, cambiar }} />
          {tipo === 'insumo' && (
            <>
              <Boton icono={Pencil} aria-label="Editar" title="Editar" onClick={() => acciones.editar(id)} />
              <Boton
                tono="quita"
                icono={Trash2}
                aria-label="Eliminar"
                title="Eliminar"
                onClick={() => acciones.borrar(id, nombre)}
              />
            </>
          )}
        </div>
      </fieldset>
    </li>
  );
});

/**
 * Shared by both cells; cambiar returns nothing, so a cell cannot tell when its change has been
 * saved.
 */
interface PropsDeCelda {
  articulo: ArticuloStock;
  cambiar(cambio: CambioDeArticulo): void;
}

/** The quantity, which a tap turns into a field: to count what there is, or to add to it. */
function Cantidad({ articulo, cambiar }: PropsDeCelda) {
  // Null shows the quantity as a button. Otherwise the field is open: entrada tells adding from
  // counting, and mal marks text that was refused.
  const [campo, ponerCampo] = useState<{ entrada: boolean; texto: string; mal?: boolean } | null>(null);
  const { stock, minimo, agotado } = articulo;

  if (!campo) {
    // Low means strictly below the minimum, and needs both numbers: 2 with a minimum of 3 is low,
    // 3 with 3 is not, and an uncounted stock is not low either. Below, being sold out takes
    // precedence over low, and low over uncounted.
    const baja = stock !== null && minimo !== null && stock < minimo;
    return (
      <div className={estilos.cantidad}>
        <Boton
          className={clases(
            agotado ? estilos.agotada : baja ? estilos.falta : stock === null && estilos.sinContar,
          )}
          title={`Clic para contar (fija la cantidad)${minimo === null ? '' : ` · mínimo ${textoCantidad(minimo)}`}`}
          onClick={() => ponerCampo({ entrada: false, texto: stock === null ? '' : textoCantidad(stock) })}
        >
          {textoEstadoStock(articulo)}
        </Boton>
        <Boton
          title="Sumar (o restar con −) a lo que hay"
          onClick={() => ponerCampo({ entrada: true, texto: '' })}
        >
          + Entrada
        </Boton>
      </div>
    );
  }

  const { entrada, texto, mal } = campo;
  function confirmar() {
    // The third argument is true for an entry, which may carry a minus sign, and false for a
    // count.
    const valor = cantidadDeTexto(texto, articulo.unidad, entrada);
    // An entry of 0 would change nothing and is refused, but a count of 0 is valid: there is none
    // left. The text stays in the field for correction, and the next keystroke clears mal because
    // onChange rebuilds the state without it.
    if (valor === null || (entrada && valor === 0)) return ponerCampo({ entrada, texto, mal: true });
    // Closes the field before sending, so the button shows the old quantity until the updated
    // article arrives.
    ponerCampo(null);
    // An entry is sent as a difference and a count as the new total. Typing 5 as an entry gives
    // ajuste 5 with tipo 'entrada', −2 gives ajuste −2 with tipo 'ajuste', and a count of 5 gives
    // stock 5.
    cambiar(entrada ? { ajuste: valor, tipo: valor > 0 ? 'entrada' : 'ajuste' } : { stock: valor });
  }

  return (
    <div className={estilos.campo}>
      {mal ? COMO_CANTIDAD : entrada ? 'Entrada' : 'Recuento'}
      <EntradaNumero
        autoFocus
        conSigno={entrada}
        placeholder={entrada ? '+ o − cantidad' : 'Cuántos hay'}
        aria-label={entrada ? 'Cantidad a sumar o restar' : 'Cantidad contada'}
        error={mal}
        value={texto}
        onChange={(escrito) => ponerCampo({ entrada, texto: escrito })}
        seReemplaza
        onBlur={() => ponerCampo(null)}
        onKeyDown={({ key }) => {
          // Enter is the one way to save. Escape and leaving the field both close it and discard
          // what was typed.
          if (key === 'Enter') confirmar();
          if (key === 'Escape') ponerCampo(null);
        }}
      />
    </div>
  );
}

const UNIDADES = ['kg', 'g', 'l', 'ml', 'ud'];
/**
 * Only 'ud' is spelled out for the reader; the stored value remains 'ud'.
 */
const nombreDeUnidad = (unidad: string): string => (unidad === 'ud' ? 'unidades' : unidad);

/**
 * Works with unidad_guardada, not the unidad that Cantidad uses to read amounts, so a missing
 * stored unit shows as missing. Ingredients choose their unit here, and the rest show it as plain
 * text. The options add the stored unit to the fixed list, so one outside it, such as 'barriles',
 * can still be displayed; the Set removes the repeat when it is already there.
 */
function Unidad({ articulo: { tipo, unidad_guardada: unidad }, cambiar }: PropsDeCelda) {
  if (tipo !== 'ingrediente') {
    return unidad ? (
      <span>{nombreDeUnidad(unidad)}</span>
    ) : (
      <span className={estilos.falta} title="Sin unidad: edítalo para elegirla">
        sin unidad
      </span>
    );
  }
  return (
    <span
      title={
        unidad
          ? 'Unidad en la que se cuenta este ingrediente: Tavol Gestión manda las cantidades en esta unidad'
          : 'Elige la unidad (kg, l, unidades…): hasta entonces Tavol Gestión no puede mandar el stock de este ingrediente'
      }
    >
      <SelectorTactil
        ariaLabel="Unidad"
        className={unidad ? undefined : estilos.falta}
        textoVacio="Elegir unidad…"
        opciones={[...new Set([...UNIDADES, unidad ?? 'ud'])].map((value) => ({
          value,
          label: nombreDeUnidad(value),
        }))}
        value={unidad}
        onChange={(elegida) => cambiar({ unidad: elegida })}
      />
    </span>
  );
}
