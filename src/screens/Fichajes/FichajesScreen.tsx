/*
 * Shows who is clocked in, and under two tabs either the keypad with the list of waiters or the
 * log of clockings. A single query for the waiters feeds the count in the header, the list and the
 * log's filter. The keypad gets that query's reload function, so the count and the list follow a
 * clocking made here.
 */
import { Clock } from 'lucide-react';
import type { CamareroQueFicha } from '../../../comun/tipos/fichaje.ts';
import { Banda } from '../../components/Banda.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { Pestanas } from '../../components/Pestanas.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import piezas from '../../estilos/piezas.module.css';
import { recordarEstado } from '../../utils/memoria.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { FicharConCodigo } from './FicharConCodigo.tsx';
import estilos from './fichajes.module.css';
import { RegistroDeFichajes } from './RegistroDeFichajes.tsx';
import { textoEstado } from './textosFichajes.ts';

/**
 * The values stay literal types thanks to "as const", and the tabs, the ids and the view in use
 * all come from them. A view added here also needs its branch in the render, where whatever is not
 * "registro" draws the keypad.
 */
const VISTAS = [
  { value: 'fichar', label: 'Fichar' },
  { value: 'registro', label: 'Registro de fichajes' },
] as const;

const IDS = VISTAS.map(({ value }) => value);

/** Waiters clock in and out with their code; the owner and the manager read the log. */
export function FichajesScreen() {
  const [vista, ponerVista] = recordarEstado('fichajes_vista', 'fichar', IDS);
  const { datos, error, recargar } = usarDatos((api) => api.getFichajesCamareros(), {
    ambitos: ['fichajes', 'camareros'],
    eventos: ['camarero:actualizado'],
  });
  // Undefined until there is data, and 0 when nobody is in. The header tells them apart: it says
  // nothing in the first case and "Nadie dentro ahora" in the second.
  const dentro = datos?.camareros.filter(({ estado }) => estado === 'dentro').length;
  return (
    <section className={piezas.columnaPantalla}>
      <header className={piezas.cabeza}>
        <Clock aria-hidden />
        <h1 className={piezas.estira}>Fichajes</h1>
        {dentro ? (
          <p>
            <b>{dentro}</b> {dentro === 1 ? 'camarero dentro' : 'camareros dentro'} ahora
          </p>
        ) : (
          datos && <p>Nadie dentro ahora</p>
        )}
      </header>
      <Pestanas etiqueta="Fichajes" opciones={VISTAS} value={vista} onChange={(nueva) => ponerVista(nueva)} />
      {error && <Banda tipo="mal">{error}</Banda>}
      {vista === 'registro' ? (
        <RegistroDeFichajes camareros={datos?.camareros ?? []} />
      ) : (
        <div className={estilos.paneles}>
          <FicharConCodigo onFichado={recargar} />
          <Camareros camareros={datos?.camareros} />
        </div>
      )}
    </section>
  );
}

/**
 * Takes undefined as well as an array, so that the notice about having no waiters appears only for
 * a list that came back empty, not while there is no answer yet.
 */
const Camareros = ({ camareros }: { camareros: CamareroQueFicha[] | undefined }) => (
  <section className={estilos.panel}>
    <h2>Camareros</h2>
    <p className={piezas.nota}>Quién está dentro ahora y desde cuándo.</p>
    {camareros?.length === 0 && (
      <Vacio>{'Todavía no hay camareros: se dan de alta en Ajustes > Personal.'}</Vacio>
    )}
    <ul>
      {camareros?.map((camarero) => (
        <li key={camarero.camarero_id} className={estilos.camarero} data-estado={camarero.estado}>
          <b className={piezas.estira}>{camarero.nombre}</b>
          {!camarero.tiene_codigo && (
            <Insignia
              tono="ojo"
              title="Sin código no puede fichar: se lo da el supervisor en Ajustes > Personal"
            >
              Sin código
            </Insignia>
          )}
          {textoEstado(camarero)}
        </li>
      ))}
    </ul>
  </section>
);
