import { Boton } from '../../components/Boton.tsx';
import type { AccionDePedido } from './accionesDePedido.ts';

/** Runs the work and shows its failure where its owner shows failures; true when it went well. */
export type Ejecutar = (trabajo: () => unknown) => Promise<boolean>;

interface PropsDeBotones {
  acciones: readonly AccionDePedido[];
  ejecutar: Ejecutar;
  tecla?: boolean;
  disabled?: boolean;
  className?: string;
}

/** A tap on one of them is no tap on what holds them. */
export const BotonesDeAcciones = ({ acciones, ejecutar, disabled, ...aspecto }: PropsDeBotones) =>
  acciones.map(({ rotulo, etiqueta, icono, tono, ayuda, ocupado, impedida, hacer }) => (
    <Boton
      key={rotulo}
      {...{ icono, tono, ocupado, ...aspecto }}
      aria-label={etiqueta}
      title={ayuda}
      disabled={disabled || impedida}
      onClick={(evento) => {
        evento.stopPropagation();
        return ejecutar(hacer);
      }}
    >
      {rotulo}
    </Boton>
  ));
