/*
 * Turns a list of order actions into buttons that all run through the caller's ejecutar. The
 * action brings its text, look and work, while the props shared by the row are spread over every
 * button.
 */
import { Boton } from '../../components/Boton.tsx';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import type { Ejecutar } from '../../utils/usarAccion.ts';
import type { AccionDePedido } from './accionesDePedido.ts';

interface PropsDeBoton {
  ejecutar: Ejecutar;
  tecla?: boolean;
  disabled?: boolean;
  className?: string;
}

/**
 * The rotulo is also the key, so two actions in one list must not share it.
 */
export const BotonesDeAcciones = ({
  acciones,
  ...props
}: PropsDeBoton & { acciones: readonly AccionDePedido[] }) =>
  acciones.map((accion) => <BotonDeAccion key={accion.rotulo} accion={accion} {...props} />);

/** A tap on it is no tap on the card that holds it. */
function BotonDeAccion({
  accion,
  ejecutar,
  disabled,
  ...aspecto
}: PropsDeBoton & { accion: AccionDePedido }) {
  // An action that names no request of its own is checked against the permission to read orders.
  const { icono, tono, ocupado, llamada = ['GET', '/api/pedidos'] } = accion;
  return (
    <Boton
      {...{ icono, tono, ocupado, ...aspecto }}
      aria-label={accion.etiqueta}
      title={accion.ayuda}
      delicado={accion.delicada}
      disabled={disabled || accion.impedida}
      impedido={usarImpedimento(...llamada)}
      onClick={(evento) => {
        evento.stopPropagation();
        return ejecutar(accion.hacer);
      }}
    >
      {accion.rotulo}
    </Boton>
  );
}
