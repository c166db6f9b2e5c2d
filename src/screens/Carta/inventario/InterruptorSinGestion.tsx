/*
 * Switches inventory control on or off for the whole catalogue, after asking for confirmation. The
 * flag belongs to the parent, which shares it with the rest of the tab; this component writes to
 * it after the server has accepted the change. The parent is then told, so that it can reload the
 * articles.
 */
import { Interruptor } from '../../../components/Interruptor.tsx';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import type { Datos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import type { Avisos } from '../usarAvisos.ts';
import estilos from './inventario.module.css';

const AL_ACTIVAR = {
  pregunta:
    'Se quitará «Gestionar stock» y «Agotado» a TODOS los productos e ingredientes, y todo se podrá pedir. Las cantidades guardadas no se borran. ¿Continuar?',
  hecho: 'Sin gestión de inventario: todos los productos se pueden pedir.',
};

const AL_APAGAR = {
  pregunta:
    '¿Volver a la gestión de inventario? Ningún artículo cambia: solo se controlará lo que marques después con «Gestionar stock».',
  hecho: 'Gestión de inventario activada: marca «Gestionar stock» en lo que quieras controlar.',
};

interface PropsDeSinGestion {
  sinGestion: Datos<boolean>;
  avisos: Avisos;
  alCambiar(): unknown;
}

export function InterruptorSinGestion({ sinGestion, avisos, alCambiar }: PropsDeSinGestion) {
  const { ocupado, ejecutar } = usarAccion();
  // Tests for undefined rather than falsiness, because false is a loaded value that must show the
  // switch as off. It comes after the hook, which has to run on every render.
  if (sinGestion.datos === undefined) return null;

  async function alternar(activo: boolean) {
    // Here activo true means working without inventory control, so AL_ACTIVAR is the text that
    // warns about clearing marks.
    const { pregunta, hecho } = activo ? AL_ACTIVAR : AL_APAGAR;
    if (!(await preguntar({ titulo: 'Sin gestión de inventario', texto: pregunta, seguir: 'Continuar' })))
      return;
    await avisos.intentar(async () => {
      // The server goes first: if it rejects, the shared flag keeps its value and no success
      // message appears.
      await clienteApi.ponerSinGestion(activo);
      sinGestion.poner(() => activo);
      avisos.ponerHecho(hecho);
      // Awaited, so the switch stays disabled until the parent has finished its part.
      await alCambiar();
    });
  }

  return (
    <div title="Activado: ningún producto ni ingrediente controla stock y todo se puede pedir">
      <Interruptor
        activo={sinGestion.datos}
        disabled={ocupado}
        palabras={['ACTIVADO', 'APAGADO']}
        alCambiar={(activo) => ejecutar(() => alternar(activo))}
      >
        Sin gestión de inventario
        <p className={estilos.nota}>Todo disponible para pedir</p>
      </Interruptor>
    </div>
  );
}
