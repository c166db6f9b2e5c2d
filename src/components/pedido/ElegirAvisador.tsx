/*
 * Asks which pager goes with an order, in a dialog whose list opens by itself. Pagers held by
 * another order are shown with its number and total but cannot be chosen. The choice goes straight
 * to the caller, which also decides when the dialog closes.
 */
import type { CSSProperties } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { type AvisadoresDelLocal, listaAvisadores } from '../../utils/pedido/avisadores.ts';
import { Modal } from '../Modal.tsx';
import { SelectorTactil } from '../SelectorTactil.tsx';
import estilos from './ElegirAvisador.module.css';

/**
 * These two size the gap under the selector: 12 pagers need 3 rows, while 30 would need 6 and are
 * held at 5.
 */
const POR_FILA = 5;
const FILAS_QUE_CABEN = 5;

interface PropsDeElegir {
  avisadores: AvisadoresDelLocal;
  /** The order being edited: it does not hold its own pager against itself. */
  pedidoId?: number | null;
  /** Null: without a pager. */
  onElegir(avisador: number | null): unknown;
  onCancelar(): void;
}

export function ElegirAvisador({ avisadores, pedidoId = null, onElegir, onCancelar }: PropsDeElegir) {
  // The selector works with text, so the numbers become strings here and are turned back in
  // onChange, where the empty value of "Sin avisador" becomes null.
  const numeros = listaAvisadores(avisadores, pedidoId).map(({ numero, ocupado }) => ({
    value: String(numero),
    label: String(numero),
    detalle: ocupado && `pedido #${numeroDePedido(ocupado)}\n${formatoEuros(ocupado.total)}`,
    disabled: ocupado !== undefined,
    clase: estilos.numero,
  }));
  const filas = Math.min(FILAS_QUE_CABEN, Math.ceil(numeros.length / POR_FILA));
  return (
    <Modal
      titulo="¿Qué avisador lleva el pedido?"
      etiqueta="Elegir avisador"
      arriba
      conCancelar
      alCerrar={onCancelar}
    >
      <SelectorTactil
        rejilla
        autoAbrir
        claseLista={estilos.lista}
        ariaLabel="Avisador del pedido"
        textoVacio="Elige el avisador"
        value={null}
        opciones={[{ value: '', label: 'Sin avisador', clase: estilos.ninguno }, ...numeros]}
        onChange={(valor) => onElegir(valor ? Number(valor) : null)}
      />
      <div className={estilos.hueco} style={{ '--filas': filas } as CSSProperties} />
    </Modal>
  );
}
