import type { ReactNode } from 'react';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import formulario from '../formulario.module.css';

interface PropsDeResultado {
  titulo: string;
  /** The line that names the copy of the base, if one was taken. */
  copia: string | null;
  alCerrar(): void;
  children: ReactNode;
}

/** What became of a whole menu. */
export function ModalResultado({ titulo, copia, alCerrar, children }: PropsDeResultado) {
  return (
    <Modal
      {...{ titulo, alCerrar }}
      pie={
        <Boton tecla tono="lleno" className={alFinal} onClick={alCerrar}>
          Cerrar
        </Boton>
      }
    >
      <div className={formulario.columna}>
        <Banda tipo="bien">{children}</Banda>
        {copia && <p className={formulario.nota}>{copia}</p>}
      </div>
    </Modal>
  );
}
