/*
 * Shows the saved reasons as pairs of buttons, one to use the reason and one to delete it. It
 * keeps no state: the parent owns the list and the chosen text, and hears of each choice, deletion
 * and failure through callbacks.
 */
import { X } from 'lucide-react';
import type { MotivoCaja } from '../../../comun/tipos/caja.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { Boton } from '../Boton.tsx';
import estilos from './MotivosRapidos.module.css';

interface PropsDeMotivos {
  motivos: readonly MotivoCaja[];
  /**
   * Compared by text and not by id, so a reason typed by hand that matches a saved one also shows
   * as pressed.
   */
  elegido: string;
  alElegir(texto: string): void;
  alQuitar(): unknown;
  alFallar(mensaje: string): void;
}

/** The reasons given before, a touch away. */
export function MotivosRapidos({ motivos, elegido, alElegir, alQuitar, alFallar }: PropsDeMotivos) {
  // Deletes only after confirmation, and waits for the server before calling `alQuitar`. A failure
  // in either step ends up in `alFallar`.
  async function quitar({ id, texto }: MotivoCaja) {
    const titulo = `¿Quitar «${texto}» de los motivos guardados?`;
    if (!(await preguntar({ titulo, seguir: 'Quitar' }))) return;
    try {
      await clienteApi.borrarMotivoCaja(id);
      await alQuitar();
    } catch (fallo) {
      alFallar(mensajeDeError(fallo));
    }
  }
  if (motivos.length === 0) return null;
  return (
    <div className={estilos.motivos}>
      {motivos.map((guardado) => (
        <span key={guardado.id}>
          <Boton pulsado={guardado.texto === elegido} onClick={() => alElegir(guardado.texto)}>
            {guardado.texto}
          </Boton>
          <Boton
            icono={X}
            aria-label={`Quitar el motivo guardado «${guardado.texto}»`}
            title="Quitar de los motivos guardados"
            onClick={() => quitar(guardado)}
          />
        </span>
      ))}
    </div>
  );
}
