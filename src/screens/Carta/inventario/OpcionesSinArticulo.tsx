/*
 * Shows the step options that are not yet tied to stock and lets the user sort them, one at a time
 * or in bulk. Each action sends option names to the server and then reloads the list, so options
 * dealt with drop out through the reload and not by local removal. The search text comes from the
 * parent and narrows both the table and what the bulk buttons act on. Creating articles also
 * refreshes the parent's article list.
 */
import { NINGUNO, type OpcionSinArticulo } from '../../../../comun/tipos/stock.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { conNombre } from '../../../utils/catalogo/articulos.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import type { Datos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import type { Avisos } from '../usarAvisos.ts';
import estilos from './inventario.module.css';

interface PropsDeOpciones {
  opciones: Datos<OpcionSinArticulo[]>;
  busqueda: string;
  avisos: Avisos;
  /**
   * Awaited before the options are reloaded, so both lists are fresh when the buttons become
   * active again.
   */
  alCrearArticulos(): Promise<void>;
}

/** Options that take stock off nothing yet: each gets an article, or is marked as consuming none. */
export function OpcionesSinArticulo({ opciones, busqueda, avisos, alCrearArticulos }: PropsDeOpciones) {
  // One flag disables the whole fieldset, since a second action could work on names the first is
  // already classifying.
  const { ocupado, ejecutar } = usarAccion();
  // The shared path of both actions: do the work, then reload the options. If the work rejects,
  // the reload is skipped and avisos.intentar receives the failure.
  const clasificar = (trabajo: () => Promise<unknown>) =>
    ejecutar(() => avisos.intentar(() => trabajo().then(opciones.recargar)));
  // Accepts a list so that a row button, with one name, and the bulk button use the same request.
  // The order is create the articles, refresh the parent's list, then reload the options.
  const controlar = (nombres: string[]) =>
    clasificar(() => clienteApi.crearArticulos(nombres).then(alCrearArticulos));
  // Links the names to NINGUNO instead of an article, which records that they consume nothing; no
  // article is created, so the parent's list needs no refresh.
  const noDescuenta = (nombres: string[]) => clasificar(() => clienteApi.vincularOpciones(nombres, NINGUNO));

  // Missing data counts as an empty list here; the markup checks opciones.datos separately to tell
  // a failed load from a search without matches.
  const visibles = conNombre(opciones.datos ?? [], busqueda);
  // Starts from the visible options, so the bulk buttons leave alone whatever the search hides.
  const queParecen = (sugerida: OpcionSinArticulo['sugerencia']) =>
    visibles.filter(({ sugerencia }) => sugerencia === sugerida).map(({ nombre }) => nombre);
  // The suggestion merely groups and highlights; either action can be used on any row. With three
  // visible options, two 'consumible' and one 'modificador', the buttons offer 2 and 1, and a
  // button with 0 is disabled.
  const [consumibles, modificadoras] = [queParecen('consumible'), queParecen('modificador')];

  return (
    <fieldset className={estilos.opciones} disabled={ocupado}>
      <p>
        Opciones de los pasos que aún no descuentan stock. Lo que se consume (bebidas, extras, toppings…) →{' '}
        <b>Controlar stock</b> crea su artículo y todas las opciones con ese nombre descuentan de él. Lo que
        solo cambia cómo se prepara (tamaño, punto de la carne, «sin…») → <b>No descuenta</b>.
      </p>
      <div className={estilos.cabeza}>
        <Boton disabled={!consumibles.length} onClick={() => controlar(consumibles)}>
          Controlar las {consumibles.length} consumibles visibles
        </Boton>
        <Boton disabled={!modificadoras.length} onClick={() => noDescuenta(modificadoras)}>
          «No descuenta» a las {modificadoras.length} modificadoras visibles
        </Boton>
      </div>
      {opciones.cargando ? (
        <Vacio cargando>Cargando…</Vacio>
      ) : !opciones.datos ? (
        <Vacio>{opciones.error}</Vacio>
      ) : visibles.length ? (
        <table>
          <thead>
            <tr>
              <th>Opción</th>
              <th>Está en</th>
              <th>Parece</th>
            </tr>
          </thead>
          <tbody>
            {visibles.map(({ nombre, grupos, productos, veces, sugerencia }) => (
              <tr key={nombre}>
                <td>
                  <b>{nombre}</b>
                </td>
                <td className={estilos.nota}>
                  {grupos.join(', ')} · {productos.join(', ')}
                  {veces > productos.length && '…'}
                </td>
                <td>
                  <Insignia>{sugerencia}</Insignia>
                </td>
                <td className={estilos.botones}>
                  <Boton
                    className={sugerencia === 'consumible' ? estilos.sugerido : undefined}
                    onClick={() => controlar([nombre])}
                  >
                    Controlar stock
                  </Boton>{' '}
                  <Boton
                    className={sugerencia === 'modificador' ? estilos.sugerido : undefined}
                    onClick={() => noDescuenta([nombre])}
                  >
                    No descuenta
                  </Boton>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      ) : (
        <Vacio>
          {opciones.datos.length
            ? 'Ninguna opción coincide con la búsqueda.'
            : 'Todas las opciones ya están clasificadas: descuentan de un artículo o están marcadas como «no descuenta».'}
        </Vacio>
      )}
    </fieldset>
  );
}
