import { type ComponentProps, type ReactNode, useId } from 'react';
import { clases } from '../utils/clases.ts';
import { Banda } from './Banda.tsx';
import { Boton } from './Boton.tsx';
import { alFinal, Modal } from './Modal.tsx';
import estilos from './ModalFormulario.module.css';

interface PropsDeFormulario {
  titulo: ReactNode;
  /** What the button that sends it reads. */
  enviar: ReactNode;
  /** How that button looks, where it is not the plain way forward. */
  boton?: Pick<ComponentProps<typeof Boton>, 'tono' | 'icono' | 'delicado'>;
  /** What is typed can be sent. */
  listo: boolean;
  ocupado?: boolean;
  /**
   * Given by a long form: something was changed in it, which a tap outside must not throw away. Only its button sends
   * it, never the on-screen keyboard.
   */
  editado?: boolean;
  ancho?: 'mayor';
  /** Why it was refused; it stands in the foot, and takes the place of the browser's own checks. */
  error?: string;
  alEnviar(): unknown;
  alCerrar(): void;
  className?: string;
  children: ReactNode;
}

/** A dialog with a few fields, sent by its button or by Enter in any of them. */
export function ModalFormulario({ titulo, enviar, listo, ocupado = false, ...props }: PropsDeFormulario) {
  const formulario = useId();
  const sePuede = listo && !ocupado;
  return (
    <Modal
      titulo={titulo}
      ancho={props.ancho}
      arriba
      conCancelar
      ocupado={ocupado}
      alCerrar={props.alCerrar}
      editado={props.editado}
      pie={
        <>
          {props.error && (
            <Banda tipo="mal" className={estilos.error}>
              {props.error}
            </Banda>
          )}
          <Boton
            tecla
            tono="lleno"
            {...props.boton}
            className={alFinal}
            type="submit"
            form={formulario}
            disabled={!sePuede}
            trabajando={ocupado}
          >
            {enviar}
          </Boton>
        </>
      }
    >
      <form
        id={formulario}
        data-solo-con-boton={props.editado !== undefined || undefined}
        noValidate={props.error !== undefined}
        className={clases(estilos.formulario, props.className)}
        onSubmit={(evento) => {
          evento.preventDefault();
          if (sePuede) props.alEnviar();
        }}
      >
        {props.children}
      </form>
    </Modal>
  );
}
