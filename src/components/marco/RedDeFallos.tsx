import { CircleAlert } from 'lucide-react';
import { Component, type ReactNode } from 'react';
import { almacenPedido } from '../../utils/pedido/almacenPedido.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { Boton } from '../Boton.tsx';
import { Vacio } from '../Vacio.tsx';
import estilos from './RedDeFallos.module.css';

/**
 * A part of the program did not arrive: the network failed, or the principal was updated with this window open. The
 * browser does not fetch it again in the same page.
 */
let incompleto = false;
addEventListener('vite:preloadError', () => {
  incompleto = true;
});

interface Estado {
  caida: boolean;
  /** It has been opened again, and fell again. */
  otraVez: boolean;
}

/** What fails while it is drawn takes down this part only, and there is a way back to it. */
export class RedDeFallos extends Component<{ children: ReactNode }, Estado> {
  override state: Estado = { caida: false, otraVez: false };

  static getDerivedStateFromError(): Partial<Estado> {
    return { caida: true };
  }

  private readonly abrir = async () => {
    // Without an answer a new page would be none at all.
    if (incompleto && (await fetch(location.href).catch(() => null))?.ok) location.reload();
    else this.setState({ caida: false, otraVez: !incompleto });
  };

  /** An order that cannot be drawn must not keep the till closed. */
  private readonly vaciar = async () => {
    const seguro = await preguntar({
      titulo: '¿Vaciar el pedido en curso?',
      texto: 'Se perderán los productos añadidos.',
      seguir: 'Vaciar',
    });
    if (!seguro) return;
    almacenPedido.vaciar();
    await this.abrir();
  };

  override render(): ReactNode {
    const { caida, otraVez } = this.state;
    if (!caida) return this.props.children;
    return (
      <div role="alert" className={estilos.caida}>
        <Vacio icono={CircleAlert}>
          <h1>Esta pantalla ha fallado</h1>
          <p>El pedido en curso está guardado. Vuelve a abrirla para seguir donde estabas.</p>
          <div className={estilos.botones}>
            {otraVez && (
              <Boton tecla tono="quita" onClick={this.vaciar}>
                Vaciar el pedido en curso
              </Boton>
            )}
            <Boton tecla tono="lleno" onClick={this.abrir}>
              Volver a abrir
            </Boton>
          </div>
        </Vacio>
      </div>
    );
  }
}
