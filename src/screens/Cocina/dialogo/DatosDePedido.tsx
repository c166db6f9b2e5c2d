/*
 * Shows what surrounds an order in its dialog: customer, address, cash details, notes, allergies,
 * others who have it open, and its origin and age for the heading. Most of it is read straight
 * from the order. Two pieces hold state: the amount the customer pays with, which is a draft until
 * it is saved, and the menu corrections, which are fetched apart because the order given here
 * lacks its history. Both save through the shared cambios.
 */
import { Cake, Clock, MapPin } from 'lucide-react';
import { useEffect, useState } from 'react';
import { nombresAlergenos } from '../../../../comun/alergenos.ts';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { conPuntos } from '../../../../comun/textos.ts';
import { ETIQUETAS_ORIGEN, type EventoPedido, type PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { haceTexto } from '../../../utils/fechas.ts';
import { clienteApi, clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import { usarSegunLaHora } from '../../../utils/usarSegunLaHora.ts';
import { ICONOS_ORIGEN } from '../tarjeta/senasPedido.ts';
import { textoAceptado, textoAvisoMenu } from '../textosPedido.ts';
import estilos from './DatosDePedido.module.css';
import { type PropsDeBloque, usarEscrito } from './usarCambios.ts';
import { usarPresenciaEdicion } from './usarPresenciaEdicion.ts';

/** What is known of the order beside its lines, and what must be looked at before touching it. */
export function DatosDePedido({ pedido, cambios }: PropsDeBloque) {
  const { cliente, direccion, notas, alergias, efectivo_recibido } = pedido;
  const otros = usarPresenciaEdicion(pedido.id);
  const quien = conPuntos(cliente?.nombre, cliente?.telefono);
  // Decides whether the change note can still be edited: a paid or cancelled delivery needs none.
  // The form is keyed by the stored amount, so a new amount mounts it again and a half-written
  // draft is dropped.
  const porCobrar = pedido.estado_pago !== 'pagado' && pedido.estado !== 'cancelado';
  return (
    <div className={estilos.datos}>
      {quien && <b>{quien}</b>}
      {direccion && (
        <p className={estilos.fila}>
          <MapPin aria-hidden />
          {direccion}
        </p>
      )}
      {pedido.tipo === 'delivery' && porCobrar && <PagaCon key={pedido.paga_con} {...{ pedido, cambios }} />}
      {Boolean(efectivo_recibido) && (
        <p>
          Cobrado en efectivo por el repartidor: dio {formatoEuros(efectivo_recibido)}, devuelto{' '}
          {formatoEuros(pedido.efectivo_cambio)}
        </p>
      )}
      {otros.length > 0 && (
        <p className={estilos.aviso} role="alert">
          ⚠ {otros.map(({ nombre }) => nombre).join(', ')} también {otros.length === 1 ? 'tiene' : 'tienen'}{' '}
          este pedido abierto. Revisa los cambios antes de guardar para no pisar los suyos.
        </p>
      )}
      {notas && <p>{notas}</p>}
      <AvisoDeMenu {...{ pedido, cambios }} />
      {alergias.length > 0 && (
        <div className={estilos.aviso} role="alert">
          <b>⚠ ALERGIA: {nombresAlergenos(alergias).join(', ')}</b>
          {pedido.avisos_alergenos.map(({ producto_id, producto, alergenos }) => (
            <p key={producto_id}>
              {producto} contiene {nombresAlergenos(alergenos).join(', ')}
            </p>
          ))}
        </div>
      )}
    </div>
  );
}

/** Where the order came from and how long ago, beside the dialog's title. */
export function SenasDeCabeza({ pedido }: { pedido: PedidoListado }) {
  const { origen, web } = pedido;
  const edad = usarSegunLaHora(() => haceTexto(pedido.created_at));
  // Used only for orders of origin "retell"; a voice call id on the order picks the first text.
  const porTelefono = pedido.voz_llamada_id ? 'Teléfono (voz propia)' : 'Por teléfono';
  return (
    <div className={estilos.fila}>
      <Insignia
        icono={ICONOS_ORIGEN[origen]}
        tono={origen === 'tpv' || origen === 'retell' ? undefined : 'acento'}
      >
        {origen === 'retell' ? porTelefono : conPuntos(ETIQUETAS_ORIGEN[origen], web?.codigo)}
      </Insignia>
      {pedido.evento === 'cumpleanos' && (
        <Insignia tono="acento" icono={Cake}>
          {conPuntos('Cumpleaños', pedido.evento_nombre)}
        </Insignia>
      )}
      {textoAceptado(web) && <Insignia tono="bien">{textoAceptado(web)}</Insignia>}
      <Insignia icono={Clock}>{edad}</Insignia>
    </div>
  );
}

/** The note that the driver must bring change for. It starts afresh with every stored amount. */
function PagaCon({ pedido, cambios }: PropsDeBloque) {
  // Cents to euros with a decimal comma: 5000 becomes "50" and 1250 becomes "12,5". Null and 0
  // both give an empty field.
  const guardado = pedido.paga_con ? String(pedido.paga_con / 100).replace('.', ',') : '';
  const [texto, ponerTexto] = useState(guardado);
  // Kept apart from cambios.ocupado, so that only this button shows as saving and not when another
  // field is being saved.
  const [guardando, ponerGuardando] = useState(false);
  const impedido = usarImpedimento('PUT', `/api/pedidos/${pedido.id}/paga-con`);

  async function guardar(): Promise<boolean> {
    ponerGuardando(true);
    // The text goes as it was typed, with only its outer spaces cut; an emptied field sends null,
    // which is how the note is removed.
    const hecho = await cambios.cambiar(() =>
      clienteApi.actualizarPagaConPedido(pedido.id, texto.trim() || null),
    );
    // Still here after a success: it was the stored amount, written another way.
    if (hecho) ponerTexto(guardado);
    ponerGuardando(false);
    return hecho;
  }

  // Empty when there is nothing to save. With "50" stored, "50 " counts as unchanged and "20"
  // gives "paga con 20"; "50,00" counts as a draft too, since texts are compared and not amounts,
  // until saving puts "50" back.
  const escrito = texto.trim() === guardado ? '' : `paga con ${texto}`;
  // The draft and the way to save it are handed to cambios, so it is not known to this form alone.
  // The submit goes through the function returned and not straight to guardar.
  const enviar = usarEscrito(cambios, escrito, { enviar: guardar, sobraAlCobrar: true });

  return (
    <form
      className={estilos.pagaCon}
      onSubmit={(evento) => {
        // Without this the browser would send the form itself and reload the page.
        evento.preventDefault();
        void enviar();
      }}
    >
      El cliente paga con
      <EntradaNumero
        aria-label="El cliente paga con"
        placeholder="p.ej. 50"
        value={texto}
        disabled={Boolean(impedido)}
        onChange={ponerTexto}
      />
      €
      <Boton
        type="submit"
        ocupado="Guardando…"
        trabajando={guardando}
        impedido={impedido}
        disabled={!escrito}
      >
        Guardar
      </Boton>
    </form>
  );
}

/** What was corrected in a dictated order. Lists carry no history: it is read when the dialog opens or a warning comes. */
function AvisoDeMenu({ pedido, cambios }: PropsDeBloque) {
  const { id, aviso_menu, total_agente } = pedido;
  const [correcciones, ponerCorrecciones] = useState<EventoPedido[]>([]);
  const impedido = usarImpedimento('PATCH', `/api/pedidos/${id}/aviso-menu`);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new warning has a new text.
  useEffect(() => {
    // Only events whose name starts with "menu_" are kept. A failed read is swallowed: the
    // corrections stay as they were and the warning, which comes with the order, still shows.
    clienteApiDeFondo.getPedido(id).then(
      ({ historial }) => ponerCorrecciones(historial.filter(({ evento }) => evento.startsWith('menu_'))),
      () => {},
    );
  }, [id, aviso_menu]);
  // Corrections outlive the warning: once aviso_menu is cleared they stay in the quieter style,
  // without the alert role or the button. The block disappears only when there is neither.
  if (!aviso_menu && correcciones.length === 0) return null;
  return (
    <div className={aviso_menu ? estilos.aviso : estilos.revisado} role={aviso_menu ? 'alert' : undefined}>
      {aviso_menu && <b>{textoAvisoMenu(aviso_menu, ' de lo pedido')}</b>}
      {correcciones.map((correccion) => (
        <p key={correccion.id}>{correccion.detalle}</p>
      ))}
      {total_agente !== null && (
        <p>
          Total que mandó el agente: {formatoEuros(total_agente)} · total real (carta):{' '}
          {formatoEuros(pedido.total)}
        </p>
      )}
      {aviso_menu && (
        <Boton
          disabled={cambios.ocupado}
          impedido={impedido}
          onClick={() => cambios.cambiar(() => clienteApi.marcarMenuRevisado(id))}
        >
          Ya lo he revisado
        </Boton>
      )}
    </div>
  );
}
