import type { ReactNode } from 'react';
import type { Accion } from '../../../utils/usarAccion.ts';
import { Banda } from '../../Banda.tsx';
import { Boton } from '../../Boton.tsx';
import { alFinal, Modal } from '../../Modal.tsx';
import estilos from './MarcoDePaso.module.css';

export interface Paso {
  titulo: string;
  ayuda: string;
  numero: number;
  de: number;
  seguir(): Promise<void>;
  saltar(): Promise<void>;
}

interface PropsDeMarco {
  paso: Paso;
  /** Whatever the step does goes through it: one thing at a time, and its failure shows here. */
  accion: Accion;
  /** Stores the step; false keeps it open, for a fault that it tells beside a field. */
  guardar?(): Promise<boolean>;
  /** What its last action achieved. */
  hecho?: string;
  /** Why its data did not come. */
  sinDatos?: string;
  children: ReactNode;
}

/** The dialog that every step stands in. Nothing closes it but its own buttons. */
export function MarcoDePaso({ paso, accion, guardar, hecho, sinDatos, children }: PropsDeMarco) {
  const { ocupado, ejecutar } = accion;
  const error = accion.error || sinDatos;
  const guardarYSeguir = () =>
    ejecutar(async () => {
      if (!guardar || (await guardar())) await paso.seguir();
    });
  return (
    <Modal
      etiqueta="Primeros pasos"
      titulo={`Paso ${paso.numero} de ${paso.de}`}
      arriba
      ocupado={ocupado}
      acciones={
        <Boton tono="llano" disabled={ocupado} onClick={() => ejecutar(paso.saltar)}>
          Saltar el asistente
        </Boton>
      }
      pie={
        <>
          <Boton tecla disabled={ocupado} onClick={() => ejecutar(paso.seguir)}>
            Dejar para luego
          </Boton>
          <Boton tecla tono="lleno" className={alFinal} disabled={ocupado} onClick={guardarYSeguir}>
            {paso.numero === paso.de ? 'Terminar' : 'Guardar y seguir'}
          </Boton>
        </>
      }
    >
      <div className={estilos.paso}>
        <header>
          <h2>{paso.titulo}</h2>
          <p className={estilos.nota}>{paso.ayuda}</p>
        </header>
        {children}
        {error && <Banda tipo="mal">{error}</Banda>}
        {!error && !ocupado && hecho && <Banda tipo="bien">{hecho}</Banda>}
      </div>
    </Modal>
  );
}
