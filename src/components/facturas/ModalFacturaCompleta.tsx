/*
 * Issues a full invoice with the customer's data, either for an order or by converting a given
 * invoice. A read on opening gathers the customer and the invoices of the order, and from it come
 * the first values of the fields, a possible obstacle and the notice of what will happen. Once an
 * invoice is issued, or the read finds a full one held as a record, the printing dialog takes
 * over. `alEmitir` is told of ordinary invoices, not of records.
 */
import { useEffect, useState } from 'react';
import { esConDatos } from '../../../comun/textosFactura.ts';
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import type { FacturasDeUnPedido } from '../../../comun/tipos/listasFacturas.ts';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import type { CompletaRegistrada } from '../../../comun/tipos/verifactu.ts';
import {
  type ClienteEscrito,
  clienteEscritoDe,
  datosFiscalesQueFaltan,
  recortado,
} from '../../utils/facturas/clienteEscrito.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { BuscarClienteFiscal } from './BuscarClienteFiscal.tsx';
import { CamposDeCliente } from './CamposDeCliente.tsx';
import { FacturaEmitida } from './FacturaEmitida.tsx';
import estilos from './formularios.module.css';
import type { Mensaje } from './usarMensaje.ts';

/** One of `pedido`, `pedidoId` and `factura` says what is invoiced. */
interface PropsDeCompleta {
  /**
   * When the order is given, its customer is taken from here and the order is not read from the
   * server.
   */
  pedido?: Pick<PedidoListado, 'id' | 'cliente'>;
  pedidoId?: number;
  /** The invoice to convert. */
  factura?: FacturaCompleta;
  alEmitir?(factura: FacturaCompleta): void;
  alCerrar(): void;
}

const NO_GUARDADO: Mensaje = {
  tipo: 'ojo',
  texto:
    'El código postal, la localidad y la provincia NO se han guardado: el programa abierto es anterior a este cambio. Cierra Tavol del todo y ábrelo otra vez; después puedes añadirlos con «Editar» en Facturas.',
};

/** For the `impedido` of a button that opens this dialog. */
export const usarImpedimentoDeFacturar = (): string | undefined =>
  usarImpedimento('POST', '/api/facturas/completa-de-pedido');

/** «Factura con datos»: the full invoice of a paid order, in place of its simplified one. */
export function ModalFacturaCompleta({ alEmitir, alCerrar, ...origen }: PropsDeCompleta) {
  const { factura } = origen;
  // An explicit id goes first, then that of the order, then that of the invoice to convert. 0
  // means no order and makes `usarLoSabido` skip its reads.
  const pedidoId = origen.pedidoId ?? origen.pedido?.id ?? factura?.pedido_id ?? 0;
  const sabido = usarLoSabido(pedidoId, origen);
  const [escrito, ponerEscrito] = useState<ClienteEscrito>();
  const [emitida, ponerEmitida] = useState<FacturaCompleta | CompletaRegistrada>();
  const { ocupado, error, ejecutar } = usarAccion();
  const impedido = usarImpedimentoDeFacturar();
  // What the user wrote wins over what was read. `escrito` stays undefined until the first edit,
  // so the data read can still fill the fields when it arrives, and the same undefined tells the
  // dialog that nothing has been edited.
  const cliente = escrito ?? sabido?.cliente ?? clienteEscritoDe();
  // A given invoice is converted without looking for an obstacle; the test is for orders.
  const obstaculo = factura ? null : obstaculoDe(sabido);
  // Until the read ends an obstacle cannot be ruled out, so the fields, the search and the button
  // stay disabled.
  const cerrado = !sabido || Boolean(obstaculo);

  const emitir = () =>
    ejecutar(async () => {
      // Converting goes by the invoice's id, issuing by the order's. If the call is rejected,
      // nothing below runs: the form stays and `alEmitir` is not called.
      const nueva = await (factura
        ? clienteApi.facturaCompleta(factura.id, recortado(cliente))
        : clienteApi.facturaCompletaDePedido(pedidoId, recortado(cliente)));
      ponerEmitida(nueva);
      // A record is not a `FacturaCompleta` and has no `id` that the parent could open, so it is
      // not passed on.
      if (!('registro_id' in nueva)) alEmitir?.(nueva);
    });

  // No list shows a record's invoice: this is where it is printed again.
  const registrada = emitida && 'registro_id' in emitida ? emitida : sabido?.fuera?.completa;
  // Also catches a record found by the read, so opening the dialog for such an order leads
  // straight to printing.
  if (registrada) return <FacturaEmitida factura={registrada} alCerrar={alCerrar} />;
  // The comparison is with undefined alone, so a null `cliente_cp` counts as a field the server
  // knows. The warning also needs one of the three fields to be filled in: with all three blank
  // nothing was lost.
  if (emitida && 'id' in emitida) {
    // A principal PC that runs an older version knows nothing of these three fields.
    const perdidos =
      (cliente.cp || cliente.localidad || cliente.provincia) && emitida.cliente_cp === undefined;
    return (
      <FacturaEmitida factura={emitida} aviso={perdidos ? NO_GUARDADO : undefined} alCerrar={alCerrar} />
    );
  }
  // Choosing a customer in the search replaces everything written so far and counts as an edit.
  return (
    <Modal
      titulo="Factura con datos"
      ancho="mayor"
      arriba
      conCerrar
      conCancelar
      ocupado={ocupado}
      editado={escrito !== undefined}
      alCerrar={alCerrar}
      pie={
        <>
          {error && (
            <Banda tipo="mal" className={estilos.enElPie}>
              {error}
            </Banda>
          )}
          <Boton
            tecla
            tono="lleno"
            className={alFinal}
            ocupado="Emitiendo…"
            impedido={impedido}
            disabled={cerrado || datosFiscalesQueFaltan(cliente).length > 0}
            onClick={emitir}
          >
            Emitir factura completa
          </Boton>
        </>
      }
    >
      <div className={estilos.columna}>
        <Banda tipo={obstaculo ? 'ojo' : 'nota'}>{obstaculo ?? queOcurrira(sabido)}</Banda>
        <BuscarClienteFiscal
          disabled={cerrado}
          alElegir={(ficha) => ponerEscrito(clienteEscritoDe(null, ficha))}
        />
        <CamposDeCliente
          cliente={cliente}
          alCambiar={ponerEscrito}
          pistaDeNif="Obligatorio"
          obligatorios
          disabled={cerrado}
        />
      </div>
    </Modal>
  );
}

type YaFacturado = Partial<Pick<FacturasDeUnPedido, 'vigente' | 'fuera'>>;

/**
 * Gives the text that explains why nothing can be issued, or a falsy value when nothing stands in
 * the way. An invoice in force that already has the data goes before the impediment of `fuera`.
 * The default `{}` covers the time before the read ends.
 */
const obstaculoDe = ({ vigente, fuera }: YaFacturado = {}): string | null | undefined =>
  vigente && esConDatos(vigente)
    ? `Este pedido ya tiene la factura completa ${vigente.numero_texto}. Para cambiar sus datos, edítala desde la pantalla Facturas.`
    : fuera?.impedimento;

/**
 * Foretells the result of issuing. `fuera` decides first, whatever `vigente` holds. Otherwise a
 * replacement is announced only for an invoice in the state `emitida` that is not full; a
 * cancelled one, for example, gets the plain text.
 */
function queOcurrira({ vigente, fuera }: YaFacturado = {}): string {
  if (fuera) {
    const sustituye = fuera.ticket ? ` y sustituye a la simplificada ${fuera.ticket}` : '';
    return `La factura completa se registra en Veri*Factu${sustituye}. Revisa bien los datos: después no se puede cambiar.`;
  }
  return vigente?.estado === 'emitida' && vigente.tipo !== 'completa'
    ? `Este pedido ya tiene la factura simplificada ${vigente.numero_texto}. La factura completa la sustituye y la simplificada queda marcada como modificada.`
    : 'Se emitirá la factura completa de este pedido con los datos del cliente.';
}

/** The invoice in force and what is known of the customer; what cannot be loaded is simply not known. */
function usarLoSabido(pedidoId: number, { pedido, factura }: Pick<PropsDeCompleta, 'pedido' | 'factura'>) {
  // Stays undefined until both reads have ended, which is what keeps the form closed meanwhile.
  const [sabido, ponerSabido] = useState<YaFacturado & { cliente: ClienteEscrito }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is read once, when the dialog opens.
  useEffect(() => {
    // A rejected read becomes undefined, as does a read without an order. One failure therefore
    // does not discard the other result, and the form still opens with what is known.
    const leer = <T,>(pedir: (id: number) => Promise<T>) =>
      pedidoId ? pedir(pedidoId).catch(() => undefined) : undefined;
    // `Promise.all` accepts plain values among promises, so an order or invoice already at hand
    // passes through without a request. If `hecho` is undefined, spreading it adds nothing and
    // just the customer is set.
    void Promise.all([
      pedido ?? leer(clienteApi.getPedido),
      factura ? { vigente: factura } : leer(clienteApi.getFacturasDePedido),
    ]).then(([suyo, hecho]) =>
      ponerSabido({ ...hecho, cliente: clienteEscritoDe(hecho?.vigente, suyo?.cliente) }),
    );
  }, []);
  return sabido;
}
