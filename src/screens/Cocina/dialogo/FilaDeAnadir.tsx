import { Plus } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { centimosDeTexto } from '../../../../comun/dinero.ts';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import estilos from './FilaDeAnadir.module.css';
import { ModalAnadirProductos } from './ModalAnadirProductos.tsx';
import type { PropsDeBloque } from './usarCambios.ts';

/** One more product, or a charge that is not on the menu. */
export function FilaDeAnadir({
  pedido,
  cambios,
  onCambiado,
}: PropsDeBloque & { onCambiado(pedido: PedidoListado): void }) {
  const [conCarta, abrirCarta] = useState(false);
  const [texto, ponerTexto] = useState('');
  const [euros, ponerEuros] = useState('');

  async function anadirExtra(evento: FormEvent) {
    evento.preventDefault();
    if (cambios.ocupado) return;
    const [concepto, importe] = [texto.trim(), centimosDeTexto(euros, { min: 1 })];
    if (!concepto || importe === null) {
      cambios.ponerError('El coste extra necesita un concepto y un importe mayor que cero');
    } else if (await cambios.cambiar(() => clienteApi.agregarCosteExtra(pedido.id, { concepto, importe }))) {
      ponerTexto('');
      ponerEuros('');
    }
  }

  const pagado = pedido.estado_pago === 'pagado';
  return (
    <div className={estilos.fila}>
      <Boton icono={Plus} disabled={pagado} onClick={() => abrirCarta(true)}>
        Añadir producto
      </Boton>
      {pagado ? (
        <p className={estilos.cobrado}>
          Ya está pagado: no se puede añadir ni rescatar nada. Para cobrar algo más, haz otro pedido.
        </p>
      ) : (
        <form onSubmit={anadirExtra}>
          <Entrada
            value={texto}
            maxLength={80}
            placeholder="Coste extra (concepto)"
            aria-label="Concepto del coste extra"
            onChange={(evento) => ponerTexto(evento.target.value)}
          />
          <EntradaNumero
            value={euros}
            placeholder="€"
            aria-label="Importe del coste extra en euros"
            onChange={ponerEuros}
          />
          <Boton type="submit" icono={Plus} disabled={cambios.ocupado}>
            Añadir extra
          </Boton>
        </form>
      )}
      {conCarta && (
        <ModalAnadirProductos
          key={pedido.tipo}
          pedido={pedido}
          onAgregado={onCambiado}
          onClose={() => abrirCarta(false)}
        />
      )}
    </div>
  );
}
