import { useEffect, useState } from 'react';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { almacenPedido } from '../../utils/pedido/almacenPedido.ts';
import { type PedidoEnCurso, pedidoTieneLineas } from '../../utils/pedido/pedidoEnCurso.ts';
import { usarUltima } from '../../utils/usarUltima.ts';

const { poner } = almacenPedido;

/** Puts the order on the table it was started for; the table waits when another order is unfinished. */
export function usarMesaInicial(mesaInicial: string, alTomarla: () => void) {
  const [pendiente, ponerPendiente] = useState('');
  const tomada = usarUltima(alTomarla);
  useEffect(() => {
    if (!mesaInicial) return;
    let pedida = true;
    const tomar = () => {
      if (!pedida) return;
      const pedido = almacenPedido.leer();
      if (!pedidoTieneLineas(pedido)) {
        poner({ ...pedido, mesaNumero: mesaInicial, destino: 'normal' });
        ponerPendiente('');
      } else ponerPendiente(pedido.mesaNumero === mesaInicial ? '' : mesaInicial);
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
  /** The one that waits; empty for none. */
  mesa: string;
  pedido: PedidoEnCurso;
  onResuelto(): void;
}

/** Asks whether the unfinished order goes to the table that was touched. */
export function AvisoDeMesaPendiente({ mesa, pedido, onResuelto }: PropsDeAviso) {
  if (!mesa || mesa === pedido.mesaNumero) return null;
  return (
    <Banda
      tipo="ojo"
      acciones={
        <>
          <Boton
            onClick={() => {
              poner((antes) => ({ ...antes, mesaNumero: mesa, destino: 'normal' }));
              onResuelto();
            }}
          >
            Pasarlo a la mesa {mesa}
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
