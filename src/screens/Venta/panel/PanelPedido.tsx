/*
 * Draws the order in progress as one sheet: a head with its destination, table, pager and
 * allergies, then its lines, then the total with the buttons. The order itself is held by the
 * caller: an edit leaves through a callback and comes back as a new `pedido`, from which titles,
 * warnings and visible fields are worked out again. The same props go to the three parts. Beside
 * them they share the ref `extra`, which is given to the lines and consulted when one of the two
 * sending buttons is pressed.
 */
import { BellRing, Info, TriangleAlert, X } from 'lucide-react';
import { useRef } from 'react';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import type { Cargo } from '../../../../comun/tipos/cargo.ts';
import type { CuentaAbierta } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { CampoAlergias } from '../../../components/pedido/CampoAlergias.tsx';
import { CampoMesa } from '../../../components/pedido/CampoMesa.tsx';
import type { AccionesDeLinea } from '../../../components/pedido/LineaPedido.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import { avisosAlergiaCliente } from '../../../utils/catalogo/ingredientes.ts';
import { clases } from '../../../utils/clases.ts';
import type { AvisadoresDelLocal } from '../../../utils/pedido/avisadores.ts';
import type { PedidoEnCurso } from '../../../utils/pedido/pedidoEnCurso.ts';
import type { Totales } from '../../../utils/pedido/totalesPedido.ts';
import { alergiasDeMesa, alergiasDePedido } from '../alergiasDePedido.ts';
import { cuentaDeDestino, esCumpleanos, esParaRecoger, esPedidoNormal } from '../cuerpoDePedido.ts';
import type { Tarea } from '../usarEnvio.ts';
import type { ExtraEscrito } from './FormularioExtra.tsx';
import { LineasDePanel } from './LineasDePanel.tsx';
import estilos from './PanelPedido.module.css';
import { VisorDePanel } from './VisorDePanel.tsx';

export interface PropsDePanel {
  pedido: PedidoEnCurso;
  /** They write down what they want, and the staff take the money. */
  deClientes: boolean;
  avisadores: AvisadoresDelLocal;
  /**
   * Counts as true when left out. False takes away the pager field together with its two warnings.
   */
  mostrarAvisador?: boolean;
  /** The automatic charges that apply. */
  cargosAuto: readonly Cargo[];
  /** What its dishes are held against. */
  alergiasPorVigilar: readonly string[];
  /**
   * Each one becomes a destination of its own in the selector, after the fixed ones.
   */
  cuentasAbiertas: readonly CuentaAbierta[];
  totales: Totales;
  /** What the order is busy with now. */
  tarea: Tarea | null;
  /** Another number after each order that was given up: what was typed for it does not reach the next. */
  turno: number;
  /** They keep their identity: a line is drawn again only when it changes. */
  deLinea: AccionesDeLinea;
  /**
   * Gets `normal`, `recogida`, `cumpleanos`, or `cuenta:` followed by the id of an open account,
   * such as `cuenta:12`.
   */
  onDestinoChange(destino: string): void;
  onCumpleanosNombreChange(nombre: string): void;
  onMesaNumeroChange(codigo: string): void;
  /**
   * Null when what is typed holds no digit, or nothing but zeros in its first three.
   */
  onAvisadorChange(avisador: number | null): void;
  onAlergiasChange(alergias: string[]): void;
  /**
   * Offered only while `alergiasDeMesa` finds some in the order.
   */
  onQuitarAlergiasDeMesa(): void;
  onAddExtra(concepto: string, importe: number): void;
  onRemoveExtra(id: string): void;
  /** A line's note is being typed, or no longer. */
  onAnotar(anotando: boolean): void;
  onQuitarDescuento(): void;
  onCancelar(): void;
  /**
   * The button does not call this directly: `conExtra` runs first and may hold it back. The same
   * goes for `onCobrar`.
   */
  onGuardar(): unknown;
  onCobrar(): unknown;
}

/** The paper on which the order is written down. It changes nothing by itself. */
export function PanelPedido(props: PropsDePanel) {
  const { pedido } = props;
  // While no form has filled it, `extra.current?.anadir()` gives undefined, which is not false, so
  // the order goes on. Only an explicit false stops it.
  const extra = useRef<ExtraEscrito>(null);
  /** An extra charge that is typed and not added goes along; one that cannot be added keeps the order here. */
  const conExtra = (seguir: () => unknown) => () => extra.current?.anadir() === false || seguir();
  // In `VisorDePanel` the two wrapped handlers have to come after the spread: placed before it,
  // the plain ones in `props` would replace them and a typed extra would be left behind.
  return (
    <aside className={estilos.papel} aria-label={tituloDe(pedido)} data-sin-tapar>
      <Cabeza {...props} />
      <LineasDePanel {...props} extra={extra} />
      <VisorDePanel {...props} onGuardar={conExtra(props.onGuardar)} onCobrar={conExtra(props.onCobrar)} />
    </aside>
  );
}

/**
 * Serves as the visible heading and as the label of the whole panel. Birthday and pick-up are
 * settled first, so the last line only has to tell an order of its own from one that joins an open
 * account.
 */
function tituloDe(pedido: PedidoEnCurso): string {
  if (esCumpleanos(pedido)) return 'Cuenta de cumpleaños';
  if (esParaRecoger(pedido)) return 'Pedido para recoger';
  return cuentaDeDestino(pedido) === null ? 'Pedido en curso' : 'Añadir a cuenta abierta';
}

/**
 * Name and table are taken out for the text, and the rest of the account goes to `numeroDePedido`.
 * With neither of them the label is just the birthday wording and the number.
 */
const nombreDeCuenta = ({ evento_nombre, mesa_numero, ...cuenta }: CuentaAbierta): string =>
  `Añadir a: Cumpleaños${evento_nombre ? ` de ${evento_nombre}` : ''} · #${numeroDePedido(cuenta)}${
    mesa_numero ? ` · mesa ${mesa_numero}` : ''
  }`;

function Cabeza(props: PropsDePanel) {
  const { pedido, cuentasAbiertas, avisadores, mostrarAvisador = true } = props;
  // Compared with `alergiasPorVigilar`, not with the allergies field below. An empty result leaves
  // the alert out.
  const avisosAlergia = avisosAlergiaCliente(pedido.items, props.alergiasPorVigilar);
  const conAlergiasDeMesa = alergiasDeMesa(pedido).length > 0;
  const cumpleanos = esCumpleanos(pedido);
  const conCuenta = cuentaDeDestino(pedido) !== null;
  // Only a count of exactly 0 hides the field. With a count that is not set the field would stay,
  // and the range check below would be skipped.
  const conAvisador = mostrarAvisador && esPedidoNormal(pedido) && avisadores.cantidad !== 0;
  // The whole entry is kept, not just a yes or no, because the warning names the order that holds
  // the pager. It marks the field and warns; the buttons in `VisorDePanel` do not depend on it.
  const enUso = avisadores.en_uso.find(({ avisador }) => avisador === pedido.avisador);
  // With 12 pagers, 12 passes and 13 is out of range. No count or no pager chosen means there is
  // nothing to compare; `Boolean` turns the null or 0 left by the chain into false.
  const fueraDeRango = Boolean(
    avisadores.cantidad && pedido.avisador && pedido.avisador > avisadores.cantidad,
  );
  // The destination decides the fields. An open account or a pick-up order shows neither table nor
  // pager; a birthday adds the name and keeps the table. Allergies can be written for any of them.
  // Customers are not offered the birthday account.
  return (
    <div className={estilos.cabeza}>
      <div className={pedido.destino === 'normal' ? estilos.dos : estilos.apilados}>
        <h2>{tituloDe(pedido)}</h2>
        <SelectorTactil
          ariaLabel="Destino del pedido"
          value={pedido.destino}
          onChange={props.onDestinoChange}
          anchoMinimo={340}
          opciones={[
            { value: 'normal', label: 'Pedido normal' },
            { value: 'recogida', label: 'Pedido para recoger en el local' },
            ...(props.deClientes ? [] : [{ value: 'cumpleanos', label: '🎂 Abrir cuenta de cumpleaños' }]),
            ...cuentasAbiertas.map((cuenta) => ({
              value: `cuenta:${cuenta.id}`,
              label: nombreDeCuenta(cuenta),
            })),
          ]}
        />
      </div>
      {cumpleanos && (
        <Entrada
          value={pedido.cumpleanosNombre}
          maxLength={80}
          placeholder="Nombre del cumpleaños (opcional)"
          aria-label="Nombre del cumpleaños"
          onChange={(evento) => props.onCumpleanosNombreChange(evento.target.value)}
        />
      )}
      {!conCuenta && !esParaRecoger(pedido) && (
        <div className={clases(conAvisador && estilos.dos)}>
          <CampoMesa
            valor={pedido.mesaNumero}
            onChange={props.onMesaNumeroChange}
            // What holds the table after a send may be this very order.
            avisarSiSeOcupa={!props.deClientes && !pedido.intento}
          />
          {conAvisador && (
            <div className={estilos.avisador}>
              <BellRing aria-hidden />
              <Entrada
                value={pedido.avisador ?? ''}
                inputMode="numeric"
                placeholder="Avisador nº"
                aria-label="Número del avisador (para que recojan el pedido en la barra)"
                error={Boolean(enUso) || fueraDeRango}
                onChange={(evento) => props.onAvisadorChange(avisadorDeTexto(evento.target.value))}
              />
            </div>
          )}
        </div>
      )}
      {conAvisador && enUso && (
        <p className={estilos.fallo}>
          El avisador {enUso.avisador} ya está en uso (pedido #{numeroDePedido(enUso)}).
        </p>
      )}
      <div className={clases(conAlergiasDeMesa && estilos.conQuitar)}>
        <CampoAlergias valor={alergiasDePedido(pedido)} onChange={props.onAlergiasChange} />
        {conAlergiasDeMesa && (
          <Boton
            icono={X}
            aria-label="Quitar las alergias del pedido anterior de la mesa"
            onClick={props.onQuitarAlergiasDeMesa}
          >
            Las de antes
          </Boton>
        )}
      </div>
      {conAvisador && fueraDeRango && (
        <p className={estilos.fallo}>Solo hay {avisadores.cantidad} avisadores.</p>
      )}
      {cumpleanos && (
        <p className={estilos.ayuda}>
          <Info aria-hidden />
          La cuenta queda abierta: ve añadiendo productos a medida que los pidan y cóbrala al final desde
          Pedidos.
        </p>
      )}
      {avisosAlergia.length > 0 && (
        <div className={estilos.alergia} role="alert">
          <TriangleAlert aria-hidden />
          <span>
            Cuidado, alergia del cliente:
            {avisosAlergia.map(({ producto_id, producto, alergenos }) => (
              <div key={producto_id}>
                {producto} contiene {alergenos.join(', ')}
              </div>
            ))}
          </span>
        </div>
      )}
    </div>
  );
}

/**
 * Non-digits go first and the cut to three comes after, so "a1234" becomes "1234", then 123. An
 * empty text or "000" gives 0, which `||` turns into null, so the result is null or a whole number
 * from 1 to 999.
 */
const avisadorDeTexto = (texto: string): number | null =>
  Number(texto.replace(/\D/g, '').slice(0, 3)) || null;
