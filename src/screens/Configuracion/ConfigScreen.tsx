import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Boton } from '../../components/Boton.tsx';
import { Pestanas } from '../../components/Pestanas.tsx';
import { OPCIONES_APP } from '../../utils/ajustes/opcionesApp.ts';
import { guardarLocal, leerLocal } from '../../utils/memoria.ts';
import { BuscadorAjustes } from './busqueda/BuscadorAjustes.tsx';
import { anclaDeCampo, construirIndiceAjustes, type EntradaDeIndice } from './busqueda/indiceAjustes.ts';
import { resaltarAjuste } from './busqueda/resaltarAjuste.ts';
import estilos from './ConfigScreen.module.css';
import { CONFIG_GRUPOS } from './configSchema.ts';
import { CuerpoDePestana } from './marco/CuerpoDePestana.tsx';
import { usarAltura } from './marco/usarAltura.ts';
import { PESTANAS_AJUSTES } from './pestanasAjustes.ts';
import { bloqueSinGuardar } from './piezas/BotonGuardar.tsx';
import { Mensajes } from './piezas/Mensajes.tsx';
import { usarCampos } from './piezas/usarCampos.ts';

const CLAVE_PESTANA = 'ajustes_pestana';
const OPCIONES = PESTANAS_AJUSTES.map(({ id, titulo }) => ({ value: id, label: titulo }));
const INDICE_AJUSTES = construirIndiceAjustes(PESTANAS_AJUSTES, CONFIG_GRUPOS, OPCIONES_APP);

/** Every setting, in tabs. «Guardar cambios» writes the schema's fields; each section saves by itself. */
export function ConfigScreen() {
  const [elegida, ponerElegida] = useState(() => leerLocal<string>(CLAVE_PESTANA));
  const pestana = PESTANAS_AJUSTES.find(({ id }) => id === elegida) ?? PESTANAS_AJUSTES[0];
  const campos = usarCampos(CONFIG_GRUPOS);
  const cuerpo = usarAltura(pestana?.id ?? '', campos.cargados);
  /** Each choice is a new record: choosing the same result again jumps again. */
  const [salto, ponerSalto] = useState<{ ancla: string }>();

  useEffect(() => {
    if (salto && cuerpo.ref.current) return resaltarAjuste(cuerpo.ref.current, salto.ancla);
  }, [salto, cuerpo.ref]);

  // The refused field may be on another tab.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new refusal jumps.
  useEffect(() => {
    const ancla = campos.rechazo && anclaDeCampo(campos.rechazo.clave);
    const entrada = INDICE_AJUSTES.find((otra) => otra.ancla === ancla);
    if (entrada) saltar(entrada);
  }, [campos.rechazo]);

  function elegir(id: string) {
    ponerElegida(id);
    ponerSalto(undefined);
    guardarLocal(CLAVE_PESTANA, id);
    // Over another tab it would vouch for what has not been saved there.
    if (campos.mensajes.hecho) campos.mensajes.ponerError('');
  }

  function saltar({ tabId, ancla }: EntradaDeIndice) {
    elegir(tabId);
    ponerSalto({ ancla });
  }

  /** It does not call everything saved while a section holds something that only its own button saves. */
  async function guardar() {
    const falta = bloqueSinGuardar(cuerpo.ref.current);
    const escritos = await campos.guardar(falta ? '' : 'Configuración guardada.');
    if (!escritos || !falta) return;
    campos.mensajes.ponerError(`Falta guardar «${falta.titulo}»: se guarda con su propio botón.`);
    falta.boton.addEventListener('click', () => campos.mensajes.ponerError(''), { once: true });
    ponerSalto({ ancla: falta.boton.id });
  }

  if (!pestana) return null;
  return (
    <section className={estilos.pantalla}>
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
      <div key={pestana.id} className={estilos.cuerpo} {...cuerpo}>
        <CuerpoDePestana pestana={pestana} campos={campos} />
      </div>
    </section>
  );
}
