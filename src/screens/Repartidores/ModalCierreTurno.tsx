/*
 * Draws the modal that settles one driver's shift: its orders in a table, a warning about the
 * unpaid ones, the sums of cash, and the buttons that print the settlement or close the shift. A
 * single loaded settlement feeds it all: the table takes its orders, while SinCobrar and Cuentas
 * receive it whole as props. The table's last column and the warning both rely on textoCobro, so
 * they cannot disagree on which order is unpaid. Printing and closing report their failures in the
 * same banner as a failed load.
 */
import { Lock, Printer } from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { pluralizar } from '../../../comun/textos.ts';
import type { LiquidacionDeTurno, PedidoLiquidado, Repartidor } from '../../../comun/tipos/reparto.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Cifra } from '../../components/Cifra.tsx';
import { alFinal, Modal } from '../../components/Modal.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import { mensajeDeError } from '../../utils/errores.ts';
import { fechaHoraServidor } from '../../utils/fechas.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import estilos from './ModalCierreTurno.module.css';

/**
 * Both a text on screen and a marker: SinCobrar finds the unpaid orders by comparing against it,
 * so textoCobro must return this very constant.
 */
const SIN_COBRAR = 'Sin cobrar';

/**
 * The order of the tests matters: cash that the driver answers for is settled first, whatever the
 * payment method says. With a total of 2000 cents and 1500 to hand over, the text names the 1500;
 * with both at 2000 it is plain "Efectivo".
 */
function textoCobro(pedido: PedidoLiquidado): string {
  // The default applies only when a_entregar is undefined, and then the whole total is due. A 0
  // stays 0 and is printed as an amount of its own.
  const { total, estimado, efectivo, a_entregar = total, metodo_pago } = pedido;
  if (efectivo) {
    const cuanto = a_entregar === total ? 'Efectivo' : `Efectivo: ${formatoEuros(a_entregar)}`;
    return estimado ? `${cuanto} (aún en reparto)` : cuanto;
  }
  // Reached only when efectivo is falsy, so this is an order paid in cash that is not the driver's
  // to hand over.
  if (metodo_pago === 'efectivo') return 'Cobrado en caja';
  // Whatever is not a card payment ends up as unpaid, a missing method included. A new payment
  // method would raise the warning until it had a case here.
  return metodo_pago === 'tarjeta' ? 'Tarjeta' : SIN_COBRAR;
}

const COLUMNAS: readonly Columna<PedidoLiquidado>[] = [
  { id: 'pedido', titulo: 'Pedido', celda: numeroDePedido },
  { id: 'direccion', titulo: 'Dirección', celda: ({ direccion }) => direccion || '—' },
  { id: 'total', titulo: 'Total', cifra: true, celda: ({ total }) => formatoEuros(total) },
  { id: 'cobro', titulo: 'Cobro', celda: textoCobro },
];

interface PropsDeCierre {
  repartidor: Repartidor;
  onClose(): void;
  onCerrado(): void;
}

/** The settlement of a shift, kept current while his cash is being counted, and its close-out. */
export function ModalCierreTurno({ repartidor: { id, nombre }, onClose, onCerrado }: PropsDeCierre) {
  // The rest of the result stays in carga, whose error is read below. The event name ties the
  // loaded settlement to changes in drivers made elsewhere.
  const { datos, ...carga } = usarDatos((api) => api.getLiquidacionRepartidor(id), {
    eventos: ['repartidor:actualizado'],
  });
  const cierre = usarAccion();
  const impedido = usarImpedimento('POST', `/api/repartidores/${id}/cierre-turno`);
  // There is one banner for both sources, and a failed print or close hides a failed load.
  const error = cierre.error || carga.error;
  // Shared by both buttons: neither works before the settlement has loaded, nor while the shift is
  // being closed.
  const comunes = { tecla: true, impedido, disabled: !datos || cierre.ocupado };

  // Does not go through cierre.ejecutar, so printing leaves cierre.ocupado alone. An old message
  // is cleared first, and a failure is caught here, so the returned promise does not reject
  // because of the request.
  function imprimir() {
    cierre.ponerError('');
    return clienteApi
      .imprimirLiquidacionRepartidor(id)
      .catch((fallo) => cierre.ponerError(mensajeDeError(fallo)));
  }

  async function cerrar() {
    const seguro = await preguntar({
      titulo: `¿Cerrar el turno de ${nombre}?`,
      texto: 'Quedará fuera de turno y su efectivo a liquidar volverá a cero.',
      seguir: 'Cerrar turno',
    });
    // The steps stop at the first falsy one: without a yes nothing is sent, and without a truthy
    // result from ejecutar onCerrado is not called and the modal stays open.
    if (seguro && (await cierre.ejecutar(() => clienteApi.cerrarTurnoRepartidor(id, false)))) onCerrado();
  }

  return (
    <Modal
      titulo={`Cierre de turno de ${nombre}`}
      ancho="mayor"
      sinRelleno
      conCancelar
      ocupado={cierre.ocupado}
      alCerrar={onClose}
      pie={
        <>
          <Boton {...comunes} className={alFinal} icono={Printer} ocupado="Imprimiendo…" onClick={imprimir}>
            Imprimir
          </Boton>
          <Boton {...comunes} tono="lleno" icono={Lock} trabajando={cierre.ocupado} onClick={cerrar}>
            {cierre.ocupado ? 'Cerrando…' : 'Cerrar turno'}
          </Boton>
        </>
      }
    >
      <div className={estilos.hoja}>
        {datos && <p>Turno desde {fechaHoraServidor(datos.desde)}</p>}
        {!datos && !error && <Vacio cargando>Cargando…</Vacio>}
        {datos?.pedidos.length === 0 && <Vacio>No ha repartido ningún pedido en este turno.</Vacio>}
        {!!datos?.pedidos.length && (
          <Tabla
            etiqueta="Pedidos del turno"
            columnas={COLUMNAS}
            filas={datos.pedidos}
            claveDeFila={(pedido) => pedido.id}
          />
        )}
      </div>
      <div className={estilos.cuentas}>
        {error && <Banda tipo="mal">{error}</Banda>}
        {datos && <SinCobrar {...datos} />}
        {datos && <Cuentas {...datos} />}
      </div>
    </Modal>
  );
}

/** What he has delivered and nobody has charged counts in no sum: its cash would be missed by no one. */
function SinCobrar({ pedidos }: LiquidacionDeTurno) {
  // Cash orders still being delivered are left out, because textoCobro gives them a text of their
  // own.
  const olvidados = pedidos.filter((pedido) => textoCobro(pedido) === SIN_COBRAR);
  if (olvidados.length === 0) return null;
  return (
    <Banda tipo="ojo">
      Hay {pluralizar(olvidados.length, 'pedido entregado', 'pedidos entregados')} sin cobrar. Si trae ese
      dinero, cóbralo en su pedido antes de cerrar el turno.
    </Banda>
  );
}

/** The last of its sums is the one to be counted. */
function Cuentas({ fondo, efectivoTotal, entregado, propinas }: LiquidacionDeTurno) {
  const lleva = fondo + efectivoTotal;
  // With a float of 5000 and 12000 collected, the lines are 5000, 12000 and 17000. Without a float
  // a single line is enough, since what he carries equals what he collected.
  const sumas: [rotulo: string, centimos: number][] = fondo
    ? [
        ['Fondo inicial', fondo],
        ['Efectivo cobrado', efectivoTotal],
        ['A entregar (fondo + efectivo)', lleva],
      ]
    : [['Efectivo a entregar', efectivoTotal]];
  if (entregado)
    sumas.push(['Ya entregado en caja', entregado], ['Le falta entregar', Math.max(0, lleva - entregado)]);
  // Tips are listed apart and enter none of the sums. The last sum is picked by position, so a
  // line pushed after the others would take over the large figure.
  return (
    <div className={estilos.visor}>
      <div>
        {propinas.total > 0 && (
          <p>
            Propinas del turno: <b>{formatoEuros(propinas.total)}</b>
          </p>
        )}
        {propinas.efectivo > 0 && (
          <p>En efectivo: {formatoEuros(propinas.efectivo)} (se las queda el repartidor).</p>
        )}
        {propinas.tarjeta > 0 && <p>Con tarjeta: {formatoEuros(propinas.tarjeta)} (se le deben).</p>}
      </div>
      <div className={estilos.sumas}>
        {sumas.map(([rotulo, centimos], posicion) => (
          <p key={rotulo}>
            {rotulo}:{' '}
            {posicion === sumas.length - 1 ? <Cifra centimos={centimos} /> : <b>{formatoEuros(centimos)}</b>}
          </p>
        ))}
      </div>
    </div>
  );
}
