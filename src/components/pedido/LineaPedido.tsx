/*
 * Draws one line of the order being taken: its quantity, product, details, price and the actions
 * on it. The line holds no order data of its own; it reports each touch by its id through the
 * actions it receives, and the new item comes back as a prop. Its only state is whether the note
 * is being edited. While it is, the editor takes the place of the action buttons, which otherwise
 * show on the active line alone.
 */
import { Minus, Pencil, Plus, TriangleAlert, X } from 'lucide-react';
import { memo, useEffect, useRef, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import type { TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import { clases } from '../../utils/clases.ts';
import { gruposDeDetalle, textoDeGrupo } from '../../utils/pedido/detalleLinea.ts';
import type { LineaEnCurso } from '../../utils/pedido/pedidoEnCurso.ts';
import { precioConsumoPersonal, precioDeCarta, precioLinea } from '../../utils/pedido/totalesPedido.ts';
import { trasElClic } from '../../utils/toques.ts';
import { Boton } from '../Boton.tsx';
import { Entrada } from '../Campo.tsx';
import { Insignia } from '../Insignia.tsx';
import estilos from './LineaPedido.module.css';

/** What can be done to a line; each is told the line's id. */
export type AccionesDeLinea = {
  onIncrement(lineaId: string): unknown;
  onDecrement(lineaId: string): void;
  onRemove(lineaId: string): void;
  onSetNota(lineaId: string, nota: string): void;
  /**
   * Without it, or on a line that is not a menu, the edit button opens the note instead.
   */
  onEditarMenu?(lineaId: string): void;
  /** Without it the line cannot be treated. */
  onInvitar?(lineaId: string, tipo: TipoInvitacion | undefined): unknown;
  onConsumoPersonal?(lineaId: string): void;
};

interface PropsDeLinea {
  item: LineaEnCurso;
  /** The line last added or touched: it alone shows its buttons. */
  activa: boolean;
  onActivar(lineaId: string): void;
  /**
   * The memo compares props by identity, so this object must stay the same between renders; a new
   * one each time would redraw every line at each touch.
   */
  acciones: AccionesDeLinea;
  /** Names of the declared allergens that the product holds. */
  alergiaCliente?: string;
  /**
   * The staff discount is on the whole order, so it reaches the line from outside and not in the
   * item.
   */
  descuentoPersonal?: boolean;
}

const ETIQUETAS_INVITACION_LINEA: Readonly<Record<TipoInvitacion, string>> = {
  invitacion: 'INVITACIÓN',
  consumo_personal: 'C. PERSONAL',
};

/** Drawn again only when it changes itself: a long order takes a touch as fast as a short one. */
export const LineaPedido = memo((props: PropsDeLinea) => {
  const { item, activa, acciones, alergiaCliente, descuentoPersonal = false } = props;
  const { lineaId, producto, invitacion } = item;
  const [editandoNota, editarNota] = useState(false);
  const fila = useRef<HTMLLIElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a line that changes while active may have grown.
  useEffect(() => {
    // "nearest" scrolls no more than needed and leaves a line that is already in full view where
    // it is.
    if (activa) fila.current?.scrollIntoView({ block: 'nearest' });
  }, [activa, item]);

  // While the note is edited its text is already in the field, so the "sin" and "nota" details are
  // hidden to avoid showing it twice.
  const detalles = gruposDeDetalle(item).filter(
    ({ tipo }) => !editandoNota || (tipo !== 'sin' && tipo !== 'nota'),
  );
  return (
    <li ref={fila} className={clases(estilos.linea, activa && estilos.activa)}>
      <div className={estilos.cuenta}>
        <Boton icono={Minus} aria-label="Quitar uno" delicado onClick={() => acciones.onDecrement(lineaId)} />
        <b>{item.cantidad}</b>
        <Boton icono={Plus} aria-label="Añadir uno" onClick={() => acciones.onIncrement(lineaId)} />
      </div>
      <button
        type="button"
        className={estilos.texto}
        aria-expanded={activa}
        onClick={() => props.onActivar(lineaId)}
      >
        <span className={estilos.nombre}>{producto.nombre}</span>
        {detalles.map((grupo, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two halves may read the same, and none has a state.
          <span key={i} className={clases(estilos.detalle, estilos[grupo.tipo])}>
            {textoDeGrupo(grupo)}
          </span>
        ))}
        {alergiaCliente && (
          <span className={estilos.alergia}>
            <TriangleAlert aria-hidden />
            Contiene {alergiaCliente}
          </span>
        )}
        <Precio item={item} descuentoPersonal={descuentoPersonal} />
        {invitacion && !activa && <Insignia tono="acento">{ETIQUETAS_INVITACION_LINEA[invitacion]}</Insignia>}
      </button>
      <Boton
        tono="llano"
        className={estilos.quitar}
        icono={X}
        aria-label="Eliminar línea"
        delicado
        onClick={() => acciones.onRemove(lineaId)}
      />
      {editandoNota && (
        <EditorDeNota
          nota={item.nota}
          onGuardar={(nota) => {
            acciones.onSetNota(lineaId, nota);
            // The field saves on blur, which a press elsewhere causes before its click arrives.
            // Removing the editor at once would move the buttons under the finger, so it stays
            // until that click is over.
            void trasElClic().then(() => editarNota(false));
          }}
        />
      )}
      {activa && !editandoNota && item.precioLibre === undefined && (
        <Botones item={item} {...acciones} onEditarNota={() => editarNota(true)} />
      )}
    </li>
  );
});

function Precio({ item, descuentoPersonal }: { item: LineaEnCurso; descuentoPersonal: boolean }) {
  // The first is the menu price, shown struck through when there is a reduction; the second is
  // what the line charges, with any invitation counted.
  const [deCarta, cobrado] = [precioDeCarta(item), precioLinea(item)];
  // Either cause is enough to strike the menu price. The staff discount is then taken from the
  // charged price, not from the menu price, so an invited line keeps its own reduction.
  const rebajado = item.invitacion !== undefined || descuentoPersonal;
  return (
    <span className={estilos.precio}>
      {rebajado && <s>{formatoEuros(deCarta)}</s>}
      {formatoEuros(descuentoPersonal ? precioConsumoPersonal(cobrado) : cobrado)} / ud.
    </span>
  );
}

/**
 * The caller shows these for the active line only, and never for a free-price one. An invited line
 * offers just the way back to being charged; one that is not offers both ways to reduce it, and
 * neither appears without onInvitar.
 */
function Botones({
  item: { lineaId, menu, invitacion },
  onEditarMenu,
  onEditarNota,
  onInvitar,
  onConsumoPersonal,
}: AccionesDeLinea & { item: LineaEnCurso; onEditarNota(): void }) {
  return (
    <div className={estilos.acciones}>
      <Boton icono={Pencil} onClick={() => (menu && onEditarMenu ? onEditarMenu(lineaId) : onEditarNota())}>
        Editar
      </Boton>
      {onInvitar && invitacion && (
        <Boton icono={X} title="Quitar: vuelve a cobrarse" onClick={() => onInvitar(lineaId, undefined)}>
          {ETIQUETAS_INVITACION_LINEA[invitacion]}
        </Boton>
      )}
      {onInvitar && !invitacion && (
        <>
          <Boton
            title="Invitar: no se cobra"
            ocupado="Invitando…"
            onClick={() => onInvitar(lineaId, 'invitacion')}
          >
            Invitar
          </Boton>
          <Boton
            title="Consumo del personal: coste 0 o 40 % de descuento"
            onClick={() => onConsumoPersonal?.(lineaId)}
          >
            C. personal
          </Boton>
        </>
      )}
    </div>
  );
}

/** Leaving the field or Enter saves. */
function EditorDeNota({ nota, onGuardar }: { nota: string; onGuardar(nota: string): void }) {
  const campo = useRef<HTMLInputElement>(null);
  // The editor is mounted by a touch on the edit button, so the focus moves once, on mounting, and
  // the user can type straight away.
  useEffect(() => {
    campo.current?.focus();
  }, []);
  return (
    <div className={estilos.ancha}>
      <Entrada
        ref={campo}
        defaultValue={nota}
        placeholder="p.ej. sin cebolla"
        aria-label="Nota de la línea"
        onBlur={(evento) => onGuardar(partesDeNota(evento.target.value).join(', '))}
        onKeyDown={(evento) => {
          // Enter only leaves the field; the saving happens in onBlur, so both ways share one path
          // and the note is not saved twice.
          if (evento.key === 'Enter') evento.currentTarget.blur();
        }}
      />
    </div>
  );
}
