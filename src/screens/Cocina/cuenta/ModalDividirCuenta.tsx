/*
 * Charges an order in parts, by chosen articles or by equal shares of what is pending, and lists
 * the payments made so that they can be undone. The order belongs to the caller: a charge, a paid
 * QR or an undoing hands its new version to onCambiado, and the totals, the panels and the settled
 * state follow from the prop. Cash is booked at once, while card first opens a QR payment that
 * covers the panels. Charges, QR steps and undoings run through one usarAccion, so they share one
 * busy flag and one error band.
 */
import { CircleCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import { conPuntos } from '../../../../comun/textos.ts';
import type { CobroPedido, MetodoPago, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { BandaDeError } from '../../../components/BandaDeError.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Cifra } from '../../../components/Cifra.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import { Pestanas } from '../../../components/Pestanas.tsx';
import type { ParteDeCuenta } from '../../../utils/api/pedidos.ts';
import {
  cancelarPantalla,
  enviarCobroPantalla,
  enviarGraciasPantalla,
} from '../../../utils/caja/pantallaCliente.ts';
import { haceTexto } from '../../../utils/fechas.ts';
import { type Pregunta, preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { usarUltima } from '../../../utils/usarUltima.ts';
import { CobroConQr, type ParteConQr } from './CobroConQr.tsx';
import estilos from './ModalDividirCuenta.module.css';
import { PartesIguales } from './PartesIguales.tsx';
import { PorArticulos } from './PorArticulos.tsx';
import { PreguntaDelDatafono } from './PreguntaDelDatafono.tsx';

interface PropsDeDividir {
  /**
   * No copy is kept here: unless the caller passes the order back in after onCambiado, the totals
   * and the parts offered stay those of before the payment.
   */
  pedido: PedidoListado;
  /** Every version of the order that a payment or its undoing leaves. */
  onCambiado(pedido: PedidoListado): void;
  onClose(): void;
}

const MODOS = [
  { value: 'articulos', label: 'Por artículos' },
  { value: 'iguales', label: 'A partes iguales' },
] as const;
/**
 * Taken from MODOS, so a tab added there widens the type; the panels compare against the literals
 * and need a block of their own.
 */
type Modo = (typeof MODOS)[number]['value'];

/** Charges one part; `alCobrar` runs once it is paid. */
export type CobrarParte = (
  parte: ParteDeCuenta,
  metodo: MetodoPago,
  alCobrar: () => void,
) => Promise<unknown>;

/** The bill of an order paid in parts: by what each one had, or in equal parts of what is left. */
export function ModalDividirCuenta({ pedido, onCambiado, onClose }: PropsDeDividir) {
  const [modo, ponerModo] = useState<Modo>('articulos');
  // While it is set both panels are hidden. It carries the part and its alCobrar along with the
  // payment, because cobrarEnDatafono may have to book that same part later.
  const [conQr, ponerConQr] = useState<ParteConQr | null>(null);
  /** The link that whoever closes the dialog is asked about. */
  const [preguntado, preguntarPor] = useState<number | null>(null);
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  // Read from the stored payment state on each render, so an order that comes back from an undoing
  // as unpaid brings the panels back with no flag to reset.
  const saldada = pedido.estado_pago === 'pagado';
  usarPantallaDelCliente(pedido, saldada);
  // Closing takes two steps. Calling onClose right after a charge could unmount the dialog before
  // the settled order is rendered, and the cleanup in usarPantallaDelCliente would then still see
  // an unpaid bill and cancel the display.
  const [saliendo, salir] = useState(false);
  // Once what was charged last has been drawn: the customer's display says thanks.
  useEffect(() => {
    if (saliendo) onClose();
  }, [saliendo, onClose]);

  const cobrarYa = (parte: ParteDeCuenta, metodo: MetodoPago, alCobrar: () => void) =>
    ejecutar(async () => {
      // If this call throws, neither onCambiado nor alCobrar runs, so the panel keeps what was
      // chosen for another try. The true returned at the end is how cobrarEnDatafono tells a
      // booked part from a failed one.
      const cobrada = await clienteApi.cobrarParteCuenta(pedido.id, { ...parte, metodo });
      onCambiado(cobrada.pedido);
      alCobrar();
      return true;
    });

  const cobrar: CobrarParte = async (parte, metodo, alCobrar) => {
    // Only cash is booked straight away. Any other method asks for a QR payment first and books
    // nothing yet.
    if (metodo === 'efectivo') return cobrarYa(parte, metodo, alCobrar);
    const cobro = await ejecutar(() => clienteApi.cobroQrParteCuenta(pedido.id, parte));
    if (cobro) ponerConQr({ ...cobro, parte, alCobrar, pagada: false });
  };

  const recibirQr = (qr: ParteConQr) =>
    ejecutar(async () => {
      // The link has already taken the money, so the order is read again instead of charged. If
      // the reading fails, pagada stays false and the QR still counts as waiting.
      onCambiado(await clienteApi.getPedido(pedido.id));
      ponerConQr({ ...qr, pagada: true });
      return true;
    });

  /** The diner may have paid by the link at the last moment: then there is nothing more to charge. */
  async function cobrarEnDatafono(qr: ParteConQr) {
    const pagado = await ejecutar(async () => {
      // Cancel first, ask afterwards: with the order reversed, the diner could pay between the
      // answer and the cancelling, and the same part would be charged twice.
      await clienteApi.cancelarCobroQr(pedido.id, qr.pagoId);
      return (await clienteApi.estadoCobroQr(pedido.id, qr.pagoId)).estado === 'autorizado';
    });
    if (pagado) return recibirQr(qr);
    // Undefined means that a call failed, which says nothing about the link having been paid, so
    // nothing is booked. Only a plain false goes on to the charge.
    if (pagado === undefined) return;
    // Until it is booked the QR stays, and whoever closes on it is asked again.
    const cobrada = await cobrarYa({ ...qr.parte, pagoId: qr.pagoId }, 'tarjeta', qr.alCobrar);
    if (cobrada) ponerConQr(null);
    return cobrada;
  }

  // The QR payment that still needs an answer: none once its part is paid or the whole bill is
  // settled, and then the dialog closes without asking.
  const enEspera = saldada || conQr?.pagada ? null : conQr;
  // Shared by the dialog's own close and the button at its foot. It keeps the payment's id and not
  // a flag, so the question shows only while that same link is waiting: if it gets paid meanwhile,
  // enEspera turns null and the question goes away.
  const cerrar = () => (enEspera ? preguntarPor(enEspera.pagoId) : onClose());

  async function cerrarTrasDatafono(qr: ParteConQr, haCobrado: boolean) {
    preguntarPor(null);
    // A "no" leaves at once. A "yes" leaves only if the part was booked or the link turned out to
    // be paid; after a failure the dialog stays open with its QR.
    if (!haCobrado || (await cobrarEnDatafono(qr))) salir(true);
  }

  const lugar = pedido.mesa_numero ? `Mesa ${pedido.mesa_numero}` : `Pedido #${numeroDePedido(pedido)}`;
  const paneles = { pedido, ocupado, cobrar };

  // A QR comes before the settled message, so the one that paid the last part stays in view until
  // alSalir clears it. Settling the bill unmounts both panels, so a bill reopened by an undoing
  // starts with nothing chosen.
  return (
    <Modal
      titulo={`Dividir la cuenta — ${lugar}`}
      ancho="mayor"
      className={estilos.dialogo}
      sinRelleno
      conCerrar
      ocupado={ocupado}
      alCerrar={cerrar}
      pie={
        <Boton
          tecla
          tono={saldada ? 'lleno' : undefined}
          className={alFinal}
          disabled={ocupado}
          onClick={cerrar}
        >
          {saldada ? 'Cerrar' : 'Listo'}
        </Boton>
      }
    >
      <dl className={estilos.cifras}>
        {(
          [
            ['Total', pedido.total],
            ['Cobrado', pedido.cobrado],
            ['Pendiente', pedido.pendiente],
          ] as const
        ).map(([rotulo, centimos]) => (
          <div
            key={rotulo}
            className={rotulo === 'Pendiente' ? estilos[saldada ? 'hecho' : 'falta'] : undefined}
          >
            <dt>{rotulo}</dt>
            <dd>
              <Cifra centimos={centimos} />
            </dd>
          </div>
        ))}
      </dl>
      <div className={estilos.cuerpo}>
        <BandaDeError {...{ error, ponerError }} />
        {conQr ? (
          <CobroConQr
            key={conQr.pagoId}
            pedidoId={pedido.id}
            qr={conQr}
            ocupado={ocupado}
            alPagar={() => recibirQr(conQr)}
            alCobrarEnDatafono={() => cobrarEnDatafono(conQr)}
            alSalir={() => ponerConQr(null)}
          />
        ) : saldada ? (
          <p className={estilos.saldada}>
            <CircleCheck aria-hidden />
            ¡Cuenta saldada!
          </p>
        ) : (
          <Pestanas<Modo> etiqueta="Cómo se divide" opciones={MODOS} value={modo} onChange={ponerModo} />
        )}
        {/* Both stay, hidden: what was chosen is still there after a look at the other one, or a QR. */}
        {!saldada && (
          <>
            <div hidden={conQr !== null || modo !== 'articulos'}>
              <PorArticulos {...paneles} />
            </div>
            <div hidden={conQr !== null || modo !== 'iguales'}>
              <PartesIguales {...paneles} />
            </div>
          </>
        )}
        <CobrosRealizados {...{ pedido, saldada, ocupado, ejecutar, onCambiado }} />
      </div>
      {enEspera && enEspera.pagoId === preguntado && (
        <PreguntaDelDatafono
          importe={enEspera.importe}
          alResponder={(haCobrado) => cerrarTrasDatafono(enEspera, haCobrado)}
          alVolver={() => preguntarPor(null)}
        />
      )}
    </Modal>
  );
}

function usarPantallaDelCliente({ id, pendiente }: PedidoListado, saldada: boolean): void {
  // The cleanup below is created once, so it needs a ref to read whether the bill is settled at
  // closing time and not as it was at the start.
  const pagada = usarUltima(saldada);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another pending amount is news for the customer.
  useEffect(() => {
    if (saldada) enviarGraciasPantalla(id);
    else enviarCobroPantalla({ pedidoId: id });
  }, [id, saldada, pendiente]);
  // Kept apart from the effect above, whose cleanup would also run between one payment and the
  // next. Here it runs when the dialog goes: a settled bill leaves the thanks on the display, a
  // pending one takes the charge off.
  useEffect(
    () => () => {
      if (!pagada.current) cancelarPantalla();
    },
    [pagada],
  );
}

interface PropsDeCobros {
  pedido: PedidoListado;
  saldada: boolean;
  ocupado: boolean;
  /**
   * The dialog's own runner, so an undoing in progress also disables the charge buttons, and its
   * error shows in the same band.
   */
  ejecutar<T>(trabajo: () => Promise<T>): Promise<T | undefined>;
  onCambiado(pedido: PedidoListado): void;
}

/**
 * A payment by articles reads like "2× Caña, 1× Tapa" after the diner's name. One in equal parts
 * is sent without lines, so the optional chaining leaves just the name.
 */
const detalleDe = ({ comensal, lineas }: CobroPedido): string =>
  conPuntos(
    comensal || 'Cobro',
    lineas?.map(({ unidades, producto }) => `${unidades}× ${producto}`).join(', '),
  );

function CobrosRealizados({ pedido, saldada, ocupado, ejecutar, onCambiado }: PropsDeCobros) {
  const { cobros } = pedido;
  // Asked before the early return because hooks must run in the same order on each render, and the
  // list goes from empty to filled with the first payment.
  const impedido = usarImpedimento('DELETE', `/api/pedidos/${pedido.id}/cobros`);
  if (cobros.length === 0) return null;

  async function deshacer(pregunta: Pregunta, llamada: () => Promise<PedidoListado>) {
    // The request comes wrapped in a function so that it does not start until the question has
    // been accepted. The order it resolves to replaces the caller's.
    if (await preguntar(pregunta)) await ejecutar(async () => onCambiado(await llamada()));
  }

  // Warnings that do not apply are false and get filtered out. Undoing an online payment on a
  // settled bill shows both sentences; undoing cash on an open one shows neither.
  const deshacerUno = ({ id, importe, origen }: CobroPedido) =>
    deshacer(
      {
        titulo: `¿Deshacer el cobro de ${formatoEuros(importe)}?`,
        texto: [
          saldada && 'La cuenta se reabrirá y volverá a quedar pendiente.',
          origen === 'redsys' &&
            'Fue un pago online con tarjeta: esto NO devuelve el dinero al cliente (la devolución se hace en el banco).',
        ]
          .filter(Boolean)
          .join(' '),
        seguir: 'Deshacer',
      },
      () => clienteApi.deshacerCobroParcial(pedido.id, id),
    );

  // One online payment among them is enough for the refund warning, even if the others were in
  // cash.
  const anularTodos = () =>
    deshacer(
      {
        titulo: `¿Anular los ${cobros.length} cobros (${formatoEuros(pedido.cobrado)})?`,
        texto: [
          saldada && 'La cuenta se reabrirá.',
          cobros.some(({ origen }) => origen === 'redsys') &&
            'Hay pagos online con tarjeta: esto NO devuelve ese dinero al cliente.',
        ]
          .filter(Boolean)
          .join(' '),
        seguir: 'Anular todos',
      },
      () => clienteApi.deshacerTodosLosCobros(pedido.id),
    );

  return (
    <section className={estilos.cobros}>
      <h2>Cobros realizados</h2>
      <ul>
        {cobros.map((cobro) => (
          <li key={cobro.id}>
            <span>
              {detalleDe(cobro)}
              <small>
                {cobro.metodo === 'efectivo' ? 'Efectivo' : 'Tarjeta'} · {haceTexto(cobro.created_at)}
              </small>
            </span>
            <b>{formatoEuros(cobro.importe)}</b>
            <Boton
              title="Deshacer este cobro"
              disabled={ocupado}
              impedido={impedido}
              onClick={() => deshacerUno(cobro)}
            >
              Deshacer
            </Boton>
          </li>
        ))}
      </ul>
      {cobros.length > 1 && (
        <Boton tono="quita" disabled={ocupado} impedido={impedido} onClick={anularTodos}>
          Anular todos los cobros
        </Boton>
      )}
    </section>
  );
}
