/*
 * Takes the path of a copy file, shows what the file holds if asked, and has the server prepare it
 * to replace the current data. The path typed in the box drives everything: the contents belong to
 * the path they were read from, and both requests send that same path. Reading and restoring run
 * through the action handed in by the parent, so one blocks the other and their messages appear
 * wherever the parent draws them. A prepared restore ends with a restart in the desktop program.
 * In a browser, or after a failure, the parent is told instead.
 */
import { FolderOpen } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { CopiaInspeccionada } from '../../../../comun/tipos/copias.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { puente } from '../../../utils/puente.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { traerALaVista } from '../../../utils/traerALaVista.ts';
import { Ayuda, Linea } from '../piezas/Bloque.tsx';
import type { Guardado } from '../piezas/usarGuardado.ts';
import estilos from './copias.module.css';
import { resumenDeCopia, SE_GUARDA_EN, tamanoDeCopia } from './textos.ts';

/**
 * Also the question asked when the contents of the chosen path have not been viewed, because the
 * origin of the copy is not known here then.
 */
const PREGUNTA =
  'Se van a SUSTITUIR todos los datos actuales (productos, pedidos, facturas, clientes, ajustes y fotos) por los de la copia, y la aplicación se reiniciará.';
const PREGUNTA_NUBE =
  'Se van a SUSTITUIR los datos de este equipo (productos, pedidos, facturas, clientes, usuarios, terminales, ajustes y fotos) por los de la copia de la nube, y la aplicación se reiniciará. La conexión de este equipo con el master no se toca.';

interface PropsDeRestaurar {
  /** The path of the standard full copy. */
  habitual: string;
  /**
   * Owned by the parent. Its busy state disables the buttons of this panel, which draws none of
   * its messages itself.
   */
  accion: Guardado;
  /** A restore has been staged, or a refused one has taken the staged one away. */
  alIntentar(): Promise<void>;
  alCerrar(): void;
}

export function PanelRestaurar({ habitual, accion, alIntentar, alCerrar }: PropsDeRestaurar) {
  // The prop is just the starting text: a later change of it does not overwrite what is in the
  // box.
  const [escrita, ponerEscrita] = useState(habitual);
  // Keeps the exact text of the box beside the contents, so that they can be matched later.
  const [vista, ponerVista] = useState<{ de: string; copia: CopiaInspeccionada }>();
  // Editing the path hides the contents at once, and typing the same text back shows them again
  // without a new request. Otherwise the panel could describe one file and restore another.
  const copia = vista?.de === escrita ? vista.copia : undefined;
  // The standard path is sent as an empty string; a different one goes trimmed.
  const ruta = escrita.trim() === habitual ? '' : escrita.trim();
  // A blank box must block both requests: its route would be the same empty string that stands for
  // the standard copy, which the user has not asked for.
  const impedido = accion.ocupado || !escrita.trim();
  const { posConfig } = puente;

  // It opens near the foot of a long block: what it shows would stay below the edge of the screen.
  const panel = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it grows with the copy's contents.
  useEffect(() => traerALaVista(panel.current), [vista]);

  // If no path comes back from the picker, the box keeps its text.
  async function examinar() {
    const elegida = await posConfig?.elegirArchivoCopia();
    if (elegida) ponerEscrita(elegida);
  }

  function verContenido() {
    // The old contents go first, so a failed reading leaves nothing on show. If the box is edited
    // during the wait, the answer is still filed under the old text and stays hidden.
    ponerVista(undefined);
    return accion.guardar(async () =>
      ponerVista({ de: escrita, copia: await clienteApi.inspeccionarCopia(ruta) }),
    );
  }

  async function restaurarCopiaElegida() {
    const queSePierde = copia?.origen === 'nube' ? PREGUNTA_NUBE : PREGUNTA;
    const texto = `${queSePierde} Lo que hay ahora se guarda por si acaso ${SE_GUARDA_EN}. ¿Restaurar?`;
    if (!(await preguntar({ titulo: 'Restaurar la copia', texto, seguir: 'Restaurar' }))) return;
    // A true result means that the copy was accepted and prepared. The current data is replaced at
    // the restart, which is why the message depends on whether the program can restart itself.
    const preparada = await accion.guardar(
      () => clienteApi.restaurarCopia(ruta),
      posConfig
        ? 'Copia validada. Reiniciando la aplicación para restaurarla…'
        : 'Copia validada. Cierra y vuelve a abrir la aplicación para terminar la restauración.',
    );
    // A refusal must never lead to a restart, so it takes the other branch, as does a browser,
    // where the user has to reopen the program by hand.
    await (preparada && posConfig ? posConfig.restartApp() : alIntentar());
  }

  return (
    <section ref={panel} aria-label="Restaurar desde una copia" className={estilos.restaurar}>
      <Campo rotulo="Archivo de la copia (.tavol, o la copia de la nube descargada del panel del master)">
        <Entrada
          value={escrita}
          spellCheck={false}
          onChange={(evento) => ponerEscrita(evento.target.value)}
        />
      </Campo>
      <Linea>
        {posConfig && (
          <Boton icono={FolderOpen} disabled={accion.ocupado} onClick={examinar}>
            Examinar…
          </Boton>
        )}
        <Boton disabled={impedido} onClick={verContenido}>
          Ver contenido
        </Boton>
      </Linea>
      {copia && <Contenido copia={copia} />}
      <Linea>
        <Boton
          delicado
          tono="quita"
          ocupado="Comprobando…"
          disabled={impedido}
          onClick={restaurarCopiaElegida}
        >
          Restaurar y reiniciar
        </Boton>
        <Boton disabled={accion.ocupado} onClick={alCerrar}>
          Cancelar
        </Boton>
      </Linea>
      <Ayuda>
        Se comprueba que la copia es válida y está íntegra antes de tocar nada. Los datos actuales se guardan
        en la carpeta «antes-de-restaurar» de los datos de la aplicación.
      </Ayuda>
    </section>
  );
}

function Contenido({ copia }: { copia: CopiaInspeccionada }) {
  // Cloud copies get two texts, told apart by the creation date: without one, no date, version or
  // device is mentioned.
  const deLaNube = copia.origen === 'nube';
  // A daily copy is the same kind of file as a cloud copy, but says nothing of itself.
  if (deLaNube && !copia.creada)
    return (
      <p>
        Copia de la base de datos · {tamanoDeCopia(copia.tamano)}: {resumenDeCopia(copia)}. Las fotos actuales
        se conservan.
      </p>
    );
  // A copy with no version shows a question mark in its place.
  return (
    <>
      <p>
        Copia{deLaNube && ' de la nube'} del <b>{fechaHoraServidor(copia.creada)}</b> (versión{' '}
        {copia.version || '?'}) · {tamanoDeCopia(copia.tamano)}: {resumenDeCopia(copia)}.
      </p>
      {deLaNube && (
        <Ayuda>
          Es la copia que este local sube al master{copia.equipo && ` (hecha en el equipo «${copia.equipo}»)`}
          . Sirve para traer los datos a un PC principal nuevo: los usuarios, los terminales dados de alta y
          los ajustes. Se conserva la conexión de ESTE equipo con el master; las claves secretas (de pagos,
          etc.) y el certificado de Veri*Factu hay que volver a ponerlos si lo pide Ajustes.
        </Ayuda>
      )}
    </>
  );
}
