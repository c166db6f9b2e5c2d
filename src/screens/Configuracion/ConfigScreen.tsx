/*
 * Draws the settings screen: a search box, the save button, the tab bar and the body of the chosen
 * tab. A click on a tab, a search result, a refused field and a setting asked for from outside all
 * end in `elegir`; the last three pass through `saltar`, which adds the anchor that an effect then
 * scrolls to and highlights. Tabs left with unsaved content stay mounted but hidden, so the checks
 * made on leaving and on saving can still read them from the root element.
 */
import { Check } from 'lucide-react';
import { Activity, useEffect, useRef, useState } from 'react';
import { Boton } from '../../components/Boton.tsx';
import { Pestanas } from '../../components/Pestanas.tsx';
import { OPCIONES_APP } from '../../utils/ajustes/opcionesApp.ts';
import { guardarLocal, leerLocal } from '../../utils/memoria.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { usarSalida } from '../../utils/salidaDePantalla.ts';
import type { AjusteInicial, PropsDePantalla } from '../pantallas.ts';
import { BuscadorAjustes } from './busqueda/BuscadorAjustes.tsx';
import {
  anclaDeCampo,
  anclaDeSeccion,
  construirIndiceAjustes,
  type EntradaDeIndice,
} from './busqueda/indiceAjustes.ts';
import { resaltarAjuste } from './busqueda/resaltarAjuste.ts';
import estilos from './ConfigScreen.module.css';
import { CONFIG_GRUPOS } from './configSchema.ts';
import { CuerpoDePestana } from './marco/CuerpoDePestana.tsx';
import { usarAltura } from './marco/usarAltura.ts';
import { PESTANAS_AJUSTES } from './pestanasAjustes.ts';
import { bloqueSinGuardar, faltaPulsarGuardar, pestanasSinGuardar } from './piezas/BotonGuardar.tsx';
import { acabarGuardadosPropios } from './piezas/guardadosPropios.ts';
import { Mensajes } from './piezas/Mensajes.tsx';
import { usarCampos } from './piezas/usarCampos.ts';

const CLAVE_PESTANA = 'ajustes_pestana';
const OPCIONES = PESTANAS_AJUSTES.map(({ id, titulo }) => ({ value: id, label: titulo }));
/**
 * Built once when the module loads, from constant lists. The search box and `saltarA` share it, so
 * an anchor reached by a jump belongs to the same tab that the search would open.
 */
const INDICE_AJUSTES = construirIndiceAjustes(PESTANAS_AJUSTES, CONFIG_GRUPOS, OPCIONES_APP);

const anclaDe = (inicial: AjusteInicial): string =>
  'campo' in inicial ? anclaDeCampo(inicial.campo) : anclaDeSeccion(inicial.seccion);

/** Every setting, in tabs. «Guardar cambios» writes the schema's fields; each section saves by itself. */
export function ConfigScreen({ ajusteInicial }: Pick<PropsDePantalla, 'ajusteInicial'>) {
  const [elegida, ponerElegida] = useState(() => leerLocal<string>(CLAVE_PESTANA));
  // A stored id that matches no tab, or none stored, falls back to the first tab. The result is
  // undefined only if the list of tabs is empty.
  const pestana = PESTANAS_AJUSTES.find(({ id }) => id === elegida) ?? PESTANAS_AJUSTES[0];
  const campos = usarCampos(CONFIG_GRUPOS);
  const cuerpo = usarAltura(pestana?.id ?? '', campos.cargados);
  const marco = useRef<HTMLElement>(null);
  /** Tabs that were left with something unsaved in them: it waits there. */
  const [conservadas, ponerConservadas] = useState<readonly (string | undefined)[]>([]);
  /** Each choice is a new record: choosing the same result again jumps again. */
  const [salto, ponerSalto] = useState<{ ancla: string }>();

  // Runs after the render that `saltar` causes, so the target tab is already in the document when
  // its anchor is looked up. The function returned is the effect's cleanup: a new jump, or a plain
  // change of tab, ends the previous highlight.
  useEffect(() => {
    if (salto && cuerpo.ref.current) return resaltarAjuste(cuerpo.ref.current, salto.ancla);
  }, [salto, cuerpo.ref]);

  // The refused field may be on another tab.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new refusal jumps.
  useEffect(() => saltarA(campos.rechazo && anclaDeCampo(campos.rechazo.clave)), [campos.rechazo]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new request jumps.
  useEffect(() => saltarA(ajusteInicial && anclaDe(ajusteInicial)), [ajusteInicial]);

  // True lets the user leave at once; otherwise the answer to the question decides. Both checks
  // are needed, because the schema's fields and the sections that save by themselves keep their
  // changes apart.
  usarSalida(() => {
    if (!campos.porGuardar && !faltaPulsarGuardar(marco.current)) return true;
    return preguntar({
      titulo: 'Hay ajustes sin guardar',
      texto: 'Si sales ahora, se pierde lo que has escrito.',
      seguir: 'Salir sin guardar',
      volver: 'Seguir en Ajustes',
    });
  });

  function elegir(id: string) {
    // Read before the tab changes, while the one being left is still on screen. A tab missing from
    // this list is unmounted by the next render and loses what was typed in it.
    ponerConservadas(pestanasSinGuardar(marco.current));
    ponerElegida(id);
    ponerSalto(undefined);
    guardarLocal(CLAVE_PESTANA, id);
    // Over another tab it would vouch for what has not been saved there.
    if (campos.mensajes.hecho) campos.mensajes.ponerError('');
  }

  // The order matters: `elegir` clears the jump, and the anchor set after it wins because both
  // updates land in the same render.
  function saltar({ tabId, ancla }: Pick<EntradaDeIndice, 'tabId' | 'ancla'>) {
    elegir(tabId);
    ponerSalto({ ancla });
  }

  // With no anchor, or with one that the index lacks, nothing moves.
  function saltarA(ancla: string | null | undefined) {
    const entrada = INDICE_AJUSTES.find((otra) => otra.ancla === ancla);
    if (entrada) saltar(entrada);
  }

  /** It does not call everything saved while a section, on any tab, holds something that is not. */
  async function guardar() {
    // Awaited first, so that the blocks are not looked at before it has settled.
    await acabarGuardadosPropios();
    // The success text is a function that looks at the blocks when it is called; it gives an empty
    // text while one of them is unsaved.
    const escritos = await campos.guardar(() =>
      bloqueSinGuardar(marco.current) ? '' : 'Configuración guardada.',
    );
    // If the fields were not written this stops here, since a refused field has its own jump
    // above.
    const falta = escritos && bloqueSinGuardar(marco.current);
    if (!falta) return;
    const suya = PESTANAS_AJUSTES.find(({ id }) => id === falta.pestana);
    // The anchor comes from the element itself and need not be in the index, hence `saltar` and
    // not `saltarA`. It goes before the message, because changing tab may clear the messages.
    saltar({ tabId: suya?.id ?? '', ancla: falta.marca.id });
    campos.mensajes.ponerError(`Falta guardar «${falta.titulo ?? suya?.titulo}»: ${falta.comoSeGuarda}.`);
    falta.marca.addEventListener('click', () => campos.mensajes.ponerError(''), { once: true });
  }

  // Stands after the hooks, which React needs called in the same order on each render.
  if (!pestana) return null;
  return (
    <section ref={marco} className={estilos.pantalla}>
      <header className={estilos.cabeza}>
        <h1>Configuración</h1>
        <BuscadorAjustes indice={INDICE_AJUSTES} onElegir={saltar} />
        <Boton tono="lleno" icono={Check} ocupado="Guardando…" onClick={guardar}>
          Guardar cambios
        </Boton>
      </header>
      <Pestanas
        className={estilos.pestanas}
        etiqueta="Apartados de Ajustes"
        opciones={OPCIONES}
        value={pestana.id}
        onChange={elegir}
      />
      <Mensajes de={campos.mensajes} />
      {PESTANAS_AJUSTES.filter((otra) => otra === pestana || conservadas.includes(otra.id)).map((otra) => (
        <Activity key={otra.id} mode={otra === pestana ? 'visible' : 'hidden'}>
          <div className={estilos.cuerpo} data-pestana={otra.id} {...cuerpo}>
            <CuerpoDePestana pestana={otra} campos={campos} />
          </div>
        </Activity>
      ))}
    </section>
  );
}
