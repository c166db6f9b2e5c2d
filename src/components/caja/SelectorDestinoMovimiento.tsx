/*
 * Lets the user say what a cash movement is for: first a category, then one of its options, then a
 * free text where the option calls for it. The parent owns the destination, and each change hands
 * it a complete new one through `onChange`. Saved reasons can also be deleted from here, which
 * clears the selection before the parent is told to refresh.
 */
import type { TipoApertura } from '../../../comun/tipos/caja.ts';
import {
  CATEGORIAS_DESTINO,
  DESTINO_VACIO,
  type Destino,
  destinoDeCategoria,
  type ListasDeDestinos,
  motivoDeDestino,
  motivosDeTipo,
  opcionesDestinoMovimiento,
  seEscribe,
} from '../../utils/caja/movimientosCaja.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { Boton } from '../Boton.tsx';
import { Entrada } from '../Campo.tsx';
import { SelectorTactil } from '../SelectorTactil.tsx';
import estilos from './SelectorDestinoMovimiento.module.css';

/**
 * Extends the lists of destinations so that `props` can be passed whole to
 * `opcionesDestinoMovimiento`.
 */
interface PropsDeSelectorDestino extends ListasDeDestinos {
  tipo: TipoApertura;
  valor: Destino;
  onChange(destino: Destino): void;
  /** The suppliers have been asked for. */
  listos: boolean;
  /**
   * When absent, Enter in the text field keeps its normal behaviour.
   */
  onEnter?(): void;
  onMotivoBorrado?(): unknown;
  onError?(mensaje: string): void;
}

/** Whom or what the money of a cash movement is for. */
export function SelectorDestinoMovimiento(props: PropsDeSelectorDestino) {
  const { tipo, valor: destino, onChange, motivos, listos, onEnter, onMotivoBorrado, onError } = props;
  const { categoria } = destino;
  const rotulo = CATEGORIAS_DESTINO.find(({ value }) => value === categoria)?.label ?? 'Motivo';
  // Undefined unless the current destination is a saved reason of this movement type; the delete
  // button appears only when it is found.
  const guardado = motivosDeTipo(motivos, tipo).find(({ id }) => id === motivoDeDestino(destino));

  async function quitar(id: number, texto: string) {
    const sigue = await preguntar({
      titulo: 'Quitar motivo',
      texto: `¿Quitar «${texto}» de los motivos guardados? Lo ya anotado no cambia.`,
      seguir: 'Quitar',
    });
    if (!sigue) return;
    try {
      await clienteApi.borrarMotivoCaja(id);
      // Comes after the deletion, so a failed request leaves the selection alone, and before the
      // refresh, so the destination no longer points at the deleted reason when the new list
      // arrives. The category stays on reasons, ready for another choice.
      onChange({ ...DESTINO_VACIO, categoria: 'motivo' });
      await onMotivoBorrado?.();
    } catch (fallo) {
      onError?.(mensajeDeError(fallo));
    }
  }

  // The keys force remounts. A new category gets a fresh selector, told to open by itself if no
  // option is set yet, and a new option gets a fresh text field, so `autoFocus`, which acts on
  // mount, works again. Choosing an option also empties the text, so that words typed for one
  // never end up under another.
  return (
    <div className={estilos.destino}>
      {/* biome-ignore lint/a11y/useSemanticElements: a set of switches, not of form fields. */}
      <div className={estilos.categorias} role="group" aria-label="A qué corresponde">
        {CATEGORIAS_DESTINO.map(({ value, label }) => (
          <Boton
            key={value}
            pulsado={value === categoria}
            onClick={() => onChange(destinoDeCategoria(value, tipo, motivos))}
          >
            {label}
          </Boton>
        ))}
      </div>
      {listos ? (
        <SelectorTactil
          key={categoria}
          rejilla
          anchoMinimo={420}
          claseLista={estilos.lista}
          disabled={!categoria}
          autoAbrir={categoria !== '' && destino.valor === ''}
          ariaLabel={rotulo}
          value={destino.valor}
          opciones={opcionesDestinoMovimiento(categoria, tipo, props)}
          onChange={(valor) => onChange({ ...destino, valor, texto: '' })}
        />
      ) : (
        <p>Cargando…</p>
      )}
      {seEscribe(destino) && (
        <Entrada
          key={destino.valor}
          autoFocus
          maxLength={120}
          aria-label={destino.valor === 'nuevo' ? 'Nombre del proveedor nuevo' : 'Motivo'}
          placeholder={
            destino.valor === 'nuevo' ? 'p.ej. Panadería San Blas' : 'Motivo nuevo (pide PIN de supervisor)'
          }
          value={destino.texto}
          onChange={(evento) => onChange({ ...destino, texto: evento.target.value })}
          onKeyDown={(evento) => {
            if (evento.key !== 'Enter' || !onEnter) return;
            // Keeps the same key press from also setting off the browser's default action, such as
            // submitting a surrounding form.
            evento.preventDefault();
            onEnter();
          }}
        />
      )}
      {guardado && (
        <Boton
          tono="llano"
          className={estilos.quitar}
          title="Quitar de los motivos guardados"
          onClick={() => quitar(guardado.id, guardado.texto)}
        >
          Quitar motivo
        </Boton>
      )}
    </div>
  );
}
