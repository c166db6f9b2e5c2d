/*
 * Collects the one thing an answer to a web order needs, either the minutes to promise or the
 * reason for refusing, and sends it. `modo` picks the wording, the field and the API call, while
 * both fields write to the same text state. The call runs through `usarAccion`, whose busy flag
 * and error feed the form and its banner. On success the changed order goes to the opener first
 * and then the dialog closes.
 */
import { Check, X } from 'lucide-react';
import { useState } from 'react';
import { MAX_MOTIVO_WEB, MINUTOS_WEB } from '../../../../comun/tipos/cartaWeb.ts';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Campo, TextoLargo } from '../../../components/Campo.tsx';
import { EntradaDigitos } from '../../../components/EntradaNumero.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import type { RespuestaWeb } from '../accionesDePedido.ts';
import { COCINA_CON_COMANDA, estaEnCocina } from '../textosPedido.ts';

interface PropsDeRespuesta {
  pedido: PedidoListado;
  modo: RespuestaWeb;
  onCambiado(pedido: PedidoListado): void;
  onClose(): void;
}

/** What the customer of a paid web order is told: how long it will take, or why it will not come. */
export function ModalRespuestaWeb({ pedido, modo, onCambiado, onClose }: PropsDeRespuesta) {
  // Kept as text in both modes, so an empty minutes field stays distinct from a typed number.
  const [texto, ponerTexto] = useState('');
  const { ocupado, error, ejecutar } = usarAccion();
  const acepta = modo === 'aceptar';
  const verbo = acepta ? 'Aceptar' : 'Rechazar';

  // Runs inside `ejecutar`. When the call fails, the `await` throws before `onCambiado` and
  // `onClose` are reached, so the dialog stays open with what was typed and the error shows in its
  // banner.
  async function responder() {
    // Typing 25 sends the number 25; an empty field sends `undefined`, which leaves the time to
    // the default that the placeholder announces. A reason goes out without its outer spaces.
    onCambiado(
      await (acepta
        ? clienteApi.aceptarPedidoWeb(pedido.id, texto ? Number(texto) : undefined)
        : clienteApi.rechazarPedidoWeb(pedido.id, texto.trim())),
    );
    onClose();
  }

  // An order without `web` data gives no code, and `trim` then takes off the space left at the end
  // of the title.
  return (
    <ModalFormulario
      titulo={`${verbo} pedido web ${pedido.web?.codigo ?? ''}`.trim()}
      enviar={ocupado ? 'Enviando…' : `${verbo} pedido`}
      boton={{ delicado: true, ...(acepta ? { icono: Check } : { icono: X, tono: 'quita' }) }}
      listo
      ocupado={ocupado}
      alEnviar={() => ejecutar(responder)}
      alCerrar={onClose}
    >
      {error && <Banda tipo="mal">{error}</Banda>}
      {acepta
        ? pedido.web?.observaciones && <Banda tipo="ojo">El cliente dice: «{pedido.web.observaciones}»</Banda>
        : estaEnCocina(pedido) && <Banda tipo="ojo">{COCINA_CON_COMANDA}</Banda>}
      {acepta ? (
        <Campo
          rotulo={`Minutos que verá el cliente (${MINUTOS_WEB.min}–${MINUTOS_WEB.max})`}
          ayuda="El pedido pasará a «En preparación»."
        >
          <EntradaDigitos
            data-foco
            value={texto}
            maxLength={3}
            placeholder="Los del local por defecto"
            onChange={ponerTexto}
          />
        </Campo>
      ) : (
        <Campo
          rotulo={`Motivo (lo verá el cliente, máx. ${MAX_MOTIVO_WEB})`}
          ayuda="El pedido ya está pagado: la devolución NO es automática, hay que hacerla desde el portal de Redsys. Quedará anotada como pendiente en Ajustes → Carta web."
        >
          <TextoLargo
            data-foco
            value={texto}
            maxLength={MAX_MOTIVO_WEB}
            placeholder="p.ej. Sin repartidores"
            onChange={(evento) => ponerTexto(evento.target.value)}
          />
        </Campo>
      )}
    </ModalFormulario>
  );
}
