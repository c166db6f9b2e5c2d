import { Check } from 'lucide-react';
import { useState } from 'react';
import { Boton } from '../../components/Boton.tsx';
import { Pestanas } from '../../components/Pestanas.tsx';
import { guardarLocal, leerLocal } from '../../utils/memoria.ts';
import estilos from './ConfigScreen.module.css';
import { CONFIG_GRUPOS } from './configSchema.ts';
import { CuerpoDePestana } from './marco/CuerpoDePestana.tsx';
import { usarAltura } from './marco/usarAltura.ts';
import { pestanasCon } from './pestanasAjustes.ts';
import { Mensajes } from './piezas/Mensajes.tsx';
import { usarCampos } from './piezas/usarCampos.ts';
import { SECCIONES } from './secciones.ts';

const CLAVE_PESTANA = 'ajustes_pestana';
const PESTANAS = pestanasCon((clave) => clave in SECCIONES);
const OPCIONES = PESTANAS.map(({ id, titulo }) => ({ value: id, label: titulo }));

/** Every setting, in tabs. «Guardar cambios» writes the schema's fields; each section saves by itself. */
export function ConfigScreen() {
  const [elegida, ponerElegida] = useState(() => leerLocal<string>(CLAVE_PESTANA));
  const pestana = PESTANAS.find(({ id }) => id === elegida) ?? PESTANAS[0];
  const campos = usarCampos(CONFIG_GRUPOS);
  const cuerpo = usarAltura(pestana?.id ?? '', campos.cargados);
  if (!pestana) return null;

  function elegir(id: string) {
    ponerElegida(id);
    guardarLocal(CLAVE_PESTANA, id);
  }

  return (
    <section className={estilos.pantalla}>
      <header className={estilos.cabeza}>
        <h1>Configuración</h1>
        <Boton
          tono="lleno"
          icono={Check}
          ocupado="Guardando…"
          onClick={() => campos.guardar('Configuración guardada.')}
        >
          Guardar cambios
        </Boton>
      </header>
      <Pestanas etiqueta="Apartados de Ajustes" opciones={OPCIONES} value={pestana.id} onChange={elegir} />
      <Mensajes de={campos.mensajes} />
      <div key={pestana.id} className={estilos.cuerpo} {...cuerpo}>
        <CuerpoDePestana pestana={pestana} campos={campos} />
      </div>
    </section>
  );
}
