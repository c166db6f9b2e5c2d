import { BellRing, Info, ShoppingCart, TriangleAlert, X } from 'lucide-react';
import { type Ref, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { Cargo } from '../../../comun/tipos/cargo.ts';
import type { AvisoAlergenos, CuentaAbierta } from '../../../comun/tipos/pedido.ts';
import { Boton } from '../../components/Boton.tsx';
import { Entrada } from '../../components/Campo.tsx';
import { Cifra } from '../../components/Cifra.tsx';
import { CampoAlergias } from '../../components/pedido/CampoAlergias.tsx';
import { CampoMesa } from '../../components/pedido/CampoMesa.tsx';
import { type AccionesDeLinea, LineaPedido } from '../../components/pedido/LineaPedido.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import { alergiaDeLinea } from '../../utils/catalogo/ingredientes.ts';
import { clases } from '../../utils/clases.ts';
import type { AvisadoresDelLocal } from '../../utils/pedido/avisadores.ts';
import {
  type LineaEnCurso,
  type PedidoEnCurso,
  pedidoEnBlanco,
  pedidoTieneLineas,
} from '../../utils/pedido/pedidoEnCurso.ts';
import type { Totales } from '../../utils/pedido/totalesPedido.ts';
import { cuentaDeDestino, esCumpleanos, esParaRecoger, esPedidoNormal } from './cuerpoDePedido.ts';
import { type ExtraEscrito, FormularioExtra } from './FormularioExtra.tsx';
import estilos from './PanelPedido.module.css';
import type { Tarea } from './usarEnvio.ts';

interface PropsDePanel {
  pedido: PedidoEnCurso;
  /** They write down what they want, and the staff take the money. */
  deClientes: boolean;
  avisadores: AvisadoresDelLocal;
  mostrarAvisador?: boolean;
  /** The automatic charges that apply. */
  cargosAuto: readonly Cargo[];
  avisosAlergia: readonly AvisoAlergenos[];
  cuentasAbiertas: readonly CuentaAbierta[];
  totales: Totales;
  /** What the order is busy with now. */
  tarea: Tarea | null;
  /** Another number after each order that was given up: what was typed for it does not reach the next. */
  turno: number;
  /** They keep their identity: a line is drawn again only when it changes. */
  deLinea: AccionesDeLinea;
  onDestinoChange(destino: string): void;
  onCumpleanosNombreChange(nombre: string): void;
  onMesaNumeroChange(codigo: string): void;
  onAvisadorChange(avisador: number | null): void;
  onAlergiasChange(alergias: string[]): void;
  onAddExtra(concepto: string, importe: number): void;
  onRemoveExtra(id: string): void;
  /** A line's note is being typed, or no longer. */
  onAnotar(anotando: boolean): void;
  onQuitarDescuento(): void;
  onCancelar(): void;
  onGuardar(): unknown;
  onCobrar(): unknown;
}

/** The paper on which the order is written down. It changes nothing by itself. */
export function PanelPedido(props: PropsDePanel) {
  const { pedido } = props;
  const extra = useRef<ExtraEscrito>(null);
  /** An extra charge that is typed and not added goes along; one that cannot be added keeps the order here. */
  const conExtra = (seguir: () => unknown) => () => extra.current?.anadir() === false || seguir();
  return (
    <aside className={estilos.papel} aria-label={tituloDe(pedido)} data-sin-tapar>
      <Cabeza {...props} />
      <Lineas {...props} extra={extra} />
      <Visor {...props} onGuardar={conExtra(props.onGuardar)} onCobrar={conExtra(props.onCobrar)} />
    </aside>
  );
}

function tituloDe(pedido: PedidoEnCurso): string {
  if (esCumpleanos(pedido)) return 'Cuenta de cumpleaños';
  if (esParaRecoger(pedido)) return 'Pedido para recoger';
  return cuentaDeDestino(pedido) === null ? 'Pedido en curso' : 'Añadir a cuenta abierta';
}

const nombreDeCuenta = ({ evento_nombre, mesa_numero, ...cuenta }: CuentaAbierta): string =>
  `Añadir a: Cumpleaños${evento_nombre ? ` de ${evento_nombre}` : ''} · #${numeroDePedido(cuenta)}${
    mesa_numero ? ` · mesa ${mesa_numero}` : ''
  }`;

function Cabeza(props: PropsDePanel) {
  const { pedido, cuentasAbiertas, avisosAlergia, avisadores, mostrarAvisador = true } = props;
  const cumpleanos = esCumpleanos(pedido);
  const conCuenta = cuentaDeDestino(pedido) !== null;
  const conAvisador = mostrarAvisador && esPedidoNormal(pedido) && avisadores.cantidad !== 0;
  const enUso = avisadores.en_uso.find(({ avisador }) => avisador === pedido.avisador);
  const fueraDeRango = Boolean(
    avisadores.cantidad && pedido.avisador && pedido.avisador > avisadores.cantidad,
  );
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
      <CampoAlergias valor={pedido.alergias} onChange={props.onAlergiasChange} />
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

const avisadorDeTexto = (texto: string): number | null =>
  Number(texto.replace(/\D/g, '').slice(0, 3)) || null;

const esCampo = (elemento: EventTarget): boolean => elemento instanceof HTMLInputElement;

function Lineas(props: PropsDePanel & { extra: Ref<ExtraEscrito> }) {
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
            alergiaCliente={alergiaDeLinea(item, pedido.alergias).join(', ')}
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
  const [activa, activar] = useState<string | null>(null);
  const vistas = useRef(items);
  const lista = useRef<HTMLUListElement>(null);
  const desdeLista = useRef(false);
  useEffect(() => {
    const alPulsar = ({ target }: MouseEvent) => {
      desdeLista.current = lista.current?.contains(target as Node) ?? false;
    };
    document.addEventListener('click', alPulsar, true);
    return () => document.removeEventListener('click', alPulsar, true);
  }, []);
  useLayoutEffect(() => {
    const cantidades = new Map(vistas.current.map(({ lineaId, cantidad }) => [lineaId, cantidad]));
    const cambiada = items.findLast(({ lineaId, cantidad }) => cantidades.get(lineaId) !== cantidad);
    if (cambiada && !desdeLista.current) activar(cambiada.lineaId);
    vistas.current = items;
  }, [items]);
  return { activa, activar, lista };
}

function Visor(props: PropsDePanel) {
  const { pedido, totales, tarea } = props;
  const submitting = tarea !== null;
  const conLineas = pedidoTieneLineas(pedido);
  const cumpleanos = esCumpleanos(pedido);
  const conCuenta = cuentaDeDestino(pedido) !== null;
  const seCobra = !props.deClientes && !cumpleanos && !conCuenta;
  return (
    <div className={estilos.visor}>
      {pedido.descuentoPersonal && conLineas && (
        <>
          <div className={estilos.resumen}>
            Subtotal <span>{formatoEuros(totales.sinDescuento)}</span>
          </div>
          <div className={estilos.resumen}>
            Consumo personal −40 %
            <Boton
              tono="llano"
              icono={X}
              aria-label="Quitar el descuento de consumo personal"
              title="Quitar: el pedido vuelve a su precio"
              onClick={props.onQuitarDescuento}
            />
            <span>−{formatoEuros(totales.descuento)}</span>
          </div>
        </>
      )}
      <div className={estilos.total}>
        Total
        <Cifra centimos={totales.total} />
      </div>
      <div className={clases(estilos.botones, !seCobra && estilos.dosBotones)}>
        <Boton
          tecla
          tono="llano"
          className={estilos.cancelar}
          disabled={submitting || pedidoEnBlanco(pedido)}
          onClick={props.onCancelar}
        >
          Cancelar
        </Boton>
        <Boton
          tecla
          ocupado="Enviando…"
          trabajando={tarea === 'enviar'}
          disabled={submitting || !(conLineas || cumpleanos)}
          onClick={props.onGuardar}
        >
          {cumpleanos ? 'Abrir cuenta' : conCuenta ? 'Añadir a la cuenta' : 'Aceptar pedido'}
        </Boton>
        {seCobra && (
          <Boton
            tecla
            tono="lleno"
            className={estilos.cobrar}
            ocupado="Abriendo…"
            trabajando={tarea === 'cobrar'}
            disabled={submitting || !conLineas}
            onClick={props.onCobrar}
          >
            Abrir caja / Cobrar
          </Boton>
        )}
      </div>
    </div>
  );
}
