/*
 * Moves the order in progress to a table chosen elsewhere, or asks first when it has lines and is
 * not on that table. usarMesaInicial tries the table when it arrives and returns it as pending if
 * it has to wait. AvisoDeMesaPendiente then offers to move the order or leave it. Both write to
 * almacenPedido, which holds the order.
 */
import { useEffect, useState } from 'react';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { almacenPedido } from '../../utils/pedido/almacenPedido.ts';
import {
  type MesaConAlergias,
  type PedidoEnCurso,
  pedidoTieneLineas,
} from '../../utils/pedido/pedidoEnCurso.ts';
import { usarUltima } from '../../utils/usarUltima.ts';

const { poner } = almacenPedido;

/**
 * Makes the change for poner to apply to the order. The lines stay, but destino goes back to
 * 'normal', so an open account chosen before is let go.
 */
const paraMesa =
  (deMesa: MesaConAlergias) =>
  (pedido: PedidoEnCurso): PedidoEnCurso => ({
    ...pedido,
    mesaNumero: deMesa.mesa,
    destino: 'normal',
    deMesa,
  });

/** Puts the order on the table it was started for; the table waits when another order is unfinished. */
export function usarMesaInicial(mesaInicial: MesaConAlergias | null, alTomarla: () => void) {
  const [pendiente, ponerPendiente] = useState<MesaConAlergias | null>(null);
  const tomada = usarUltima(alTomarla);
  useEffect(() => {
    if (!mesaInicial) return;
    // Turned off on leaving or when the table changes, so a tomar still waiting for an order being
    // sent does nothing.
    let pedida = true;
    const tomar = () => {
      if (!pedida) return;
      // Read from the store at this moment, as the order may have changed during the wait.
      const pedido = almacenPedido.leer();
      const sinEmpezar = !pedidoTieneLineas(pedido);
      const yaEsSuya = pedido.mesaNumero === mesaInicial.mesa;
      // An order without lines takes the table. One already on it keeps its lines and gets the
      // table's allergies, if there are any. One with lines for table 4 stays there when 7 is
      // touched, and 7 waits.
      if (sinEmpezar) poner(paraMesa(mesaInicial));
      else if (yaEsSuya && mesaInicial.alergias.length) poner({ ...pedido, deMesa: mesaInicial });
      ponerPendiente(sinEmpezar || yaEsSuya ? null : mesaInicial);
      // Called in all these cases: a table left waiting is kept here from now on.
      tomada.current();
    };
    // It is not for the order that is leaving.
    if (almacenPedido.enviando()) void almacenPedido.sinEnvio().then(tomar);
    else tomar();
    return () => {
      pedida = false;
    };
  }, [mesaInicial, tomada]);
  return [pendiente, ponerPendiente] as const;
}

interface PropsDeAviso {
  /** The one that waits. */
  pendiente: MesaConAlergias | null;
  pedido: PedidoEnCurso;
  onResuelto(): void;
}

/** Asks whether the unfinished order goes to the table that was touched. */
export function AvisoDeMesaPendiente({ pendiente, pedido, onResuelto }: PropsDeAviso) {
  // The question is also settled when the order gets the waiting table's number in some other way.
  if (!pendiente || pendiente.mesa === pedido.mesaNumero) return null;
  return (
    <Banda
      tipo="ojo"
      acciones={
        <>
          <Boton
            onClick={() => {
              poner(paraMesa(pendiente));
              onResuelto();
            }}
          >
            Pasarlo a la mesa {pendiente.mesa}
          </Boton>
          <Boton onClick={onResuelto}>Dejarlo como está</Boton>
        </>
      }
    >
      Tienes un pedido sin terminar{pedido.mesaNumero && ` de la mesa ${pedido.mesaNumero}`}. Está a la
      derecha.
    </Banda>
  );
}
