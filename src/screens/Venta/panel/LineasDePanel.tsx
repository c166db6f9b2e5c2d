/*
 * Shows the lines of the order, the automatic charges and the extra ones in a single list, with
 * the form for extras below it unless the panel is for customers. Changes go up through callbacks
 * in the props, and the new order comes back down as props. A hook compares each new set of lines
 * with the previous one to decide which line is active. A new `turno` remounts the form, which
 * drops whatever was typed in it.
 */
import { ShoppingCart, X } from 'lucide-react';
import { type Ref, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { Boton } from '../../../components/Boton.tsx';
import { LineaPedido } from '../../../components/pedido/LineaPedido.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { alergiaDeLinea } from '../../../utils/catalogo/ingredientes.ts';
import { type LineaEnCurso, pedidoTieneLineas } from '../../../utils/pedido/pedidoEnCurso.ts';
import { esCumpleanos } from '../cuerpoDePedido.ts';
import { type ExtraEscrito, FormularioExtra } from './FormularioExtra.tsx';
import estilos from './PanelPedido.module.css';
import type { PropsDePanel } from './PanelPedido.tsx';

/**
 * React's focus and blur events bubble up to the list, so its buttons raise them too; only inputs
 * may count as writing a note.
 */
const esCampo = (elemento: EventTarget): boolean => elemento instanceof HTMLInputElement;

/** What the order has so far, and the form for what is not on the menu. */
export function LineasDePanel(props: PropsDePanel & { extra: Ref<ExtraEscrito> }) {
  const { pedido, cargosAuto } = props;
  const { activa, activar, lista } = usarLineaActiva(pedido.items);
  return (
    <div className={estilos.lineas}>
      {!pedidoTieneLineas(pedido) && (
        <Vacio icono={ShoppingCart} className={estilos.vacio}>
          {esCumpleanos(pedido)
            ? 'Puedes abrir la cuenta vacía o tocar productos para añadirlos'
            : 'Toca un producto para añadirlo al pedido'}
        </Vacio>
      )}
      <ul
        ref={lista}
        onFocus={({ target }) => esCampo(target) && props.onAnotar(true)}
        onBlur={({ target }) => esCampo(target) && props.onAnotar(false)}
      >
        {pedido.items.map((item) => (
          <LineaPedido
            key={item.lineaId}
            item={item}
            acciones={props.deLinea}
            activa={item.lineaId === activa}
            onActivar={activar}
            alergiaCliente={alergiaDeLinea(item, props.alergiasPorVigilar).join(', ')}
            descuentoPersonal={pedido.descuentoPersonal}
          />
        ))}
        {cargosAuto.map(({ id, concepto, importe }) => (
          <li key={id} className={estilos.cargo}>
            <span>{concepto}</span>
            <b>{formatoEuros(importe)}</b>
          </li>
        ))}
        {pedido.extras.map(({ id, concepto, importe }) => (
          <li key={id} className={estilos.cargo}>
            <span>Extra: {concepto}</span>
            <b>{formatoEuros(importe)}</b>
            <Boton
              tono="llano"
              icono={X}
              delicado
              aria-label={`Quitar el coste extra ${concepto}`}
              onClick={() => props.onRemoveExtra(id)}
            />
          </li>
        ))}
      </ul>
      {!props.deClientes && (
        <FormularioExtra key={props.turno} ref={props.extra} onAddExtra={props.onAddExtra} />
      )}
    </div>
  );
}

/**
 * The line last added from the menu, or touched on its text. Its buttons take room: were − and + to move them, the
 * next touch of the same finger would fall on something else.
 */
function usarLineaActiva(items: readonly LineaEnCurso[]) {
  // May keep the id of a line that has since been removed; it then matches no line and none shows
  // as active.
  const [activa, activar] = useState<string | null>(null);
  const vistas = useRef(items);
  const lista = useRef<HTMLUListElement>(null);
  // Whether the latest click fell inside the list, charges included.
  const desdeLista = useRef(false);
  useEffect(() => {
    const alPulsar = ({ target }: MouseEvent) => {
      desdeLista.current = lista.current?.contains(target as Node) ?? false;
    };
    // Capturing on the document runs before the click handlers that change the order, so the flag
    // is already right when the effect below reads it.
    document.addEventListener('click', alPulsar, true);
    return () => document.removeEventListener('click', alPulsar, true);
  }, []);
  // Runs before the browser paints, so a line never appears first without its buttons.
  useLayoutEffect(() => {
    const cantidades = new Map(vistas.current.map(({ lineaId, cantidad }) => [lineaId, cantidad]));
    // A new line has no earlier quantity, so it differs as well. From a: 1, b: 1 to a: 2, b: 1 the
    // answer is a; if several differ, the last in the list wins. On mounting, the lines are
    // compared with themselves and none is chosen.
    const cambiada = items.findLast(({ lineaId, cantidad }) => cantidades.get(lineaId) !== cantidad);
    if (cambiada && !desdeLista.current) activar(cambiada.lineaId);
    // Updated even when the click came from the list; otherwise that change would still look new
    // at the next touch on the menu and could activate the wrong line.
    vistas.current = items;
  }, [items]);
  return { activa, activar, lista };
}
