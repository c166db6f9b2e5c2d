/*
 * Draws one order as a card that is itself a button: a click, Enter or Space opens the order for
 * editing, and the buttons inside it answer a web order, take the next step or retry what failed.
 * The card keeps no order data of its own; all of it is derived from `pedido` on each draw, and
 * changes leave through `manos`. With a `recuerdo` it also marks what differs from what the
 * kitchen last saw. The draggable version wraps the same card and adds only the drag listeners and
 * a class.
 */
import { useDraggable } from '@dnd-kit/core';
import {
  AlarmClock,
  BellRing,
  Check,
  Clock,
  MapPin,
  MessageSquareText,
  Pencil,
  TriangleAlert,
} from 'lucide-react';
import { type KeyboardEvent, memo } from 'react';
import { nombresAlergenos } from '../../../../comun/alergenos.ts';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import { observacionesDe } from '../../../../comun/observaciones.ts';
import { conPuntos } from '../../../../comun/textos.ts';
import type { LineaPedido, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Insignia } from '../../../components/Insignia.tsx';
import { clases } from '../../../utils/clases.ts';
import { haceTexto } from '../../../utils/fechas.ts';
import type { Ejecutar } from '../../../utils/usarAccion.ts';
import { usarSegunLaHora } from '../../../utils/usarSegunLaHora.ts';
import { type RespuestaWeb, respuestasWebDe } from '../accionesDePedido.ts';
import { BotonesDeAcciones } from '../BotonesDeAcciones.tsx';
import { faltaComanda, reintentosDe } from '../reintentosDePedido.ts';
import { cambiosDe, type Recuerdo, tieneCambios } from '../tablero/loVisto.ts';
import { type Mover, pasosDe } from '../tablero/pasosDePedido.ts';
import type { Pestana } from '../tablero/pestanas.ts';
import {
  esCosteExtra,
  esDictada,
  horaPedido,
  notasEntreParentesis,
  numeroConCeros,
  textoAceptado,
} from '../textosPedido.ts';
import { marcaDe, senasDe } from './senasPedido.ts';
import estilos from './TarjetaPedido.module.css';

/** The same object for the life of the board, or every card is drawn again. */
export type ManosDeTarjeta = {
  onEditar(pedido: PedidoListado): void;
  onResponder(pedido: PedidoListado, modo: RespuestaWeb): void;
  ejecutar: Ejecutar;
  mover: Mover;
};

/**
 * Both cards are wrapped in `memo`, which compares these props by reference. A changed order must
 * therefore arrive as a new object: one mutated in place would leave the old card on screen.
 */
interface PropsDeTarjeta {
  pedido: PedidoListado;
  /** The tab in whose columns it stands: it tells whose lines are whose, and where the order goes next. */
  pestana?: Pestana;
  /** On the tab of a kitchen without a printer, for an order that has changed since it was sent. */
  recuerdo?: Recuerdo;
  manos: ManosDeTarjeta;
}

/** One order at a glance; drawn again only when the order changes, or turns late. */
export const TarjetaPedido = memo(({ pedido, pestana, recuerdo, manos }: PropsDeTarjeta) => {
  const { cliente, alergias, direccion, web } = pedido;
  // `marcaDe` gets no time here, so it reads the clock at each call and the mark can change
  // although the order has not.
  const marca = usarSegunLaHora(() => marcaDe(pedido));
  const observaciones = observacionesDe(pedido);
  // Extra-cost lines leave both the list and the product count, but stay in the price, which is
  // `pedido.total`. Two pizzas and one extra-cost line read "2 prod." with the full amount.
  const lineas = pedido.items.filter((linea) => !esCosteExtra(linea));
  // Either text may be empty, and its paragraph is then left out.
  const [aceptado, quien] = [textoAceptado(web), conPuntos(cliente?.nombre, cliente?.telefono)];
  // Undefined both without a memory and when nothing in it has changed, so this one value switches
  // the badge, the card's class, the marks on lines and the removed dishes together.
  const cambios = recuerdo && tieneCambios(recuerdo) ? cambiosDe(recuerdo, pedido) : undefined;
  const respuestas = respuestasWebDe(pedido, (modo) => manos.onResponder(pedido, modo));

  function alTeclear(evento: KeyboardEvent) {
    // Key presses bubble up from the buttons inside. Without the target check, Enter on one of
    // them would also open the order.
    if (evento.target !== evento.currentTarget || (evento.key !== 'Enter' && evento.key !== ' ')) return;
    // Space would otherwise scroll the page.
    evento.preventDefault();
    manos.onEditar(pedido);
  }

  // The first mark is the edge of the card, and "urgente" also changes the clock icon. Removed
  // dishes are no longer in `pedido.items`, so they come from `cambios.quitados` and are listed
  // after the living lines. Of the steps forward only the first gets a button, and without a
  // `pestana` there is none.
  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds buttons of its own, which a button cannot.
    <div
      role="button"
      tabIndex={0}
      aria-label={`Pedido ${numeroDePedido(pedido)}`}
      className={clases(
        estilos.tarjeta,
        marca && `kds-card--${marca}`,
        faltaComanda(pedido) && 'kds-card--sin-comanda',
        cambios && estilos.cambiada,
      )}
      onClick={() => manos.onEditar(pedido)}
      onKeyDown={alTeclear}
    >
      <div className={estilos.cabeza}>
        <b>{numeroConCeros(pedido)}</b>
        <Tiempo desde={pedido.created_at} urgente={marca === 'urgente'} />
        <Pencil aria-hidden />
      </div>
      <div className={estilos.senas}>
        {cambios && (
          <Insignia tono="ojo" icono={BellRing} title="Toca la comanda cuando lo hayas visto">
            Ha cambiado
          </Insignia>
        )}
        {senasDe(pedido).map(({ texto, alerta, ...sena }) => (
          <Insignia key={texto} {...sena}>
            {alerta ? <span role="alert">{texto}</span> : texto}
          </Insignia>
        ))}
      </div>
      <p className={estilos.sumas}>
        {lineas.reduce((suma, { cantidad }) => suma + cantidad, 0)} prod.
        <b>{formatoEuros(pedido.total)}</b>
      </p>
      {aceptado && <p className={estilos.dato}>{aceptado}</p>}
      {quien && <p className={estilos.cliente}>{quien}</p>}
      {alergias.length > 0 && (
        <p className={estilos.alergia} title="El cliente ha declarado alergias">
          <TriangleAlert aria-hidden />
          <span>
            ALERGIA: {nombresAlergenos(alergias).join(', ')}
            {cambios && cambios.alergias.length > 0 && (
              <mark>Nueva: {nombresAlergenos(cambios.alergias).join(', ')}</mark>
            )}
          </span>
        </p>
      )}
      {observaciones && (
        <p className={estilos.alergia} title="Lo que ha dicho el cliente">
          <MessageSquareText aria-hidden />
          {observaciones}
        </p>
      )}
      {direccion && (
        <p className={estilos.dato}>
          <MapPin aria-hidden />
          {direccion}
        </p>
      )}
      <div className={estilos.pie}>
        <ul className={estilos.lineas}>
          {lineas.map((linea) => (
            <li key={linea.id} className={claseLineaCocina(linea, pestana?.cocina)}>
              <b>x{linea.cantidad}</b>{' '}
              {esDictada(linea) ? (
                `${linea.notas ?? ''} — ${formatoEuros(linea.precio_unitario)}`
              ) : (
                <>
                  {linea.producto_nombre}
                  {linea.notas && <small>{notasEntreParentesis(linea.notas)}</small>}
                </>
              )}
              {cambios?.lineas.get(linea.id)?.map((cambio) => (
                <mark key={cambio}>{cambio}</mark>
              ))}
            </li>
          ))}
          {cambios?.quitados.map((quitado) => (
            <li key={quitado} className="kds-card__item--propio">
              <s>{quitado}</s>
              <mark>Quitado</mark>
            </li>
          ))}
        </ul>
        {pestana && (
          <BotonesDeAcciones
            className={estilos.paso}
            acciones={pasosDe(pedido, pestana, manos.mover).adelante.slice(0, 1)}
            ejecutar={manos.ejecutar}
          />
        )}
      </div>
      {respuestas.length > 0 && (
        <div className={estilos.respuestas}>
          <BotonesDeAcciones acciones={respuestas} ejecutar={manos.ejecutar} />
        </div>
      )}
      <BotonesDeAcciones acciones={reintentosDe(pedido)} ejecutar={manos.ejecutar} />
      {pedido.notificacion?.estado === 'enviado' && (
        <p className={estilos.dato}>
          <Check aria-hidden />
          Cliente avisado
        </p>
      )}
    </div>
  );
});

/**
 * `useDraggable` redraws this wrapper during a drag. The props are passed on one by one with the
 * same references, so the memoised card inside is not drawn again for it.
 */
export const TarjetaArrastrable = memo((props: PropsDeTarjeta) => {
  // The id is the order's own, which is how a drop handler can tell which order was moved. Two
  // draggables for one order in the same drag context would clash.
  const { setNodeRef, listeners, isDragging } = useDraggable({ id: props.pedido.id });
  return (
    <div
      ref={setNodeRef}
      className={clases(estilos.envoltorio, isDragging && 'kds-card-envoltorio--arrastrando')}
      {...listeners}
    >
      <TarjetaPedido {...props} />
    </div>
  );
});

function claseLineaCocina({ cocina }: LineaPedido, cocinaId: number | undefined): string | undefined {
  // Without a kitchen there is no "ours" or "theirs", so lines get no class at all.
  if (!cocinaId) return undefined;
  // In the tab of kitchen 2, a line with `cocina` 2 is "propio"; one with 1, or with no kitchen,
  // is "otro".
  return cocina === cocinaId ? 'kds-card__item--propio' : 'kds-card__item--otro';
}

/**
 * A component of its own, so that a new age redraws this small piece and not the whole card. The
 * age counts from the order's creation, while `urgente` counts from the last change of state: a
 * card may show a long time without being urgent.
 */
function Tiempo({ desde, urgente }: { desde: string; urgente: boolean }) {
  const edad = usarSegunLaHora(() => haceTexto(desde));
  return (
    <span className={estilos.tiempo}>
      <span className={estilos.edad}>
        {urgente ? <AlarmClock aria-hidden /> : <Clock aria-hidden />}
        {edad}
      </span>
      {horaPedido(desde)}
    </span>
  );
}
