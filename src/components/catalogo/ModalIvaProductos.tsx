/*
 * Shows the products by family with their stored VAT rate, lets the user pick others, and sends
 * the picked ones in a single request. `revision` holds what the server gave and `cambios` the
 * rates picked but not saved; the badges, counters and pressed buttons are derived from those two.
 * Both a row and the button of a whole family write to `cambios` through `elegir`. A successful
 * save runs `alGuardar` and closes the dialog, while a failed one leaves it open with the picks
 * intact.
 */
import { memo, useState } from 'react';
import type { ProductoConIva } from '../../../comun/tipos/ivaProductos.ts';
import { CUAL_ES_EL_IVA, TIPOS_IVA, textoIva } from '../../utils/catalogo/cartasDeCanal.ts';
import { textoProductos } from '../../utils/catalogo/editorCarta.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { usarFijas } from '../../utils/usarFijas.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Insignia } from '../Insignia.tsx';
import { Interruptor } from '../Interruptor.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { Vacio } from '../Vacio.tsx';
import estilos from './ModalIvaProductos.module.css';

interface PropsDeIva {
  alCerrar(): void;
  /** Runs after a save, just before the dialog closes. */
  alGuardar?(): unknown;
}

/** Every product's VAT rate beside the suggested one; nothing is saved until the button is pressed. */
export function ModalIvaProductos({ alCerrar, alGuardar }: PropsDeIva) {
  const revision = usarDatos((api) => api.getIvaProductos());
  // Product id to picked rate, holding just the rates that differ from the stored one. It is
  // replaced by a new map on each change, because React would not redraw for one altered in place.
  const [cambios, ponerCambios] = useState<ReadonlyMap<number, number>>(new Map());
  const [soloFaltan, ponerSoloFaltan] = useState(false);
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  // `elegir` is a prop of the memoised `Fila`, so a new function on each render would redraw all
  // the rows.
  const { elegir } = usarFijas({
    // Takes a list so that a family is applied in one update. Calling it once per product would
    // start each time from the same `cambios`, and the last call would overwrite the others.
    elegir(elegidos: [ProductoConIva, number][]) {
      const nuevos = new Map(cambios);
      for (const [{ id, iva_porcentaje }, iva] of elegidos) {
        // Going back to the stored rate removes the change. With 10 stored, picking 21 leaves one
        // change and picking 10 again leaves none, which disables the save button.
        if (iva === iva_porcentaje) nuevos.delete(id);
        else nuevos.set(id, iva);
      }
      ponerCambios(nuevos);
    },
  });

  const guardar = () =>
    ejecutar(async () => {
      // A map keeps the order of the touches, so it is sorted by id: picks for 7 and then 3 are
      // sent as 3, 7.
      const pedidos = [...cambios]
        .sort(([a], [b]) => a - b)
        .map(([producto_id, iva]) => ({ producto_id, iva }));
      // A cancelled PIN is told too: the rates on show are not saved.
      await clienteApi.guardarIvaProductos(pedidos).catch((fallo: Error) => {
        // Just the message goes on to `ejecutar`; the class and other fields of the failure are
        // dropped. Throwing also skips the two calls below, which keeps the dialog open.
        throw new Error(fallo.message);
      });
      // Not awaited: if it returns a promise, the dialog closes without waiting for it.
      alGuardar?.();
      alCerrar();
    });

  // Compared with null because 0 is a rate too. A pick counts at once, so with the filter on the
  // row leaves the list before it is saved.
  const falta = ({ id, iva_porcentaje }: ProductoConIva) => iva_porcentaje === null && !cambios.has(id);
  const todas = revision.datos?.categorias ?? [];
  // Counted over all the families, whether or not the filter is on.
  const faltan = todas.flatMap(({ productos }) => productos).filter(falta).length;
  // The filter keeps a family with at least one product missing. Its heading and its button still
  // refer to the whole family: with 2 missing out of 8 there are 2 rows under "(8)", and the
  // button sets the suggested rate on all 8.
  const familias = todas.filter(({ productos }) => !soloFaltan || productos.some(falta));

  // A failed save is shown before a failed load, and it is the one of the two that can be
  // dismissed.
  return (
    <Modal
      titulo="IVA de los productos"
      ancho="mayor"
      alto
      conCerrar
      conCancelar
      ocupado={ocupado}
      editado={cambios.size > 0}
      alCerrar={alCerrar}
      pie={
        <Boton
          tecla
          tono="lleno"
          className={alFinal}
          disabled={!cambios.size}
          ocupado="Guardando…"
          onClick={guardar}
        >
          Guardar cambios{cambios.size > 0 && ` (${cambios.size})`}
        </Boton>
      }
    >
      <div className={estilos.cuerpo}>
        <p className={estilos.nota}>
          {CUAL_ES_EL_IVA} Marcado con un punto lo que se sugiere; no se guarda nada hasta que pulses «Guardar
          cambios».
        </p>
        {revision.datos && (
          <div className={estilos.barra}>
            <Insignia tono={faltan ? 'ojo' : 'bien'}>
              {faltan ? `${textoProductos(faltan)} sin IVA` : 'Todos los productos tienen IVA'}
            </Insignia>
            <div>
              <Interruptor activo={soloFaltan} alCambiar={ponerSoloFaltan}>
                Ver solo los que faltan
              </Interruptor>
            </div>
          </div>
        )}
        {(error || revision.error) && (
          <Banda tipo="mal" alCerrar={error ? () => ponerError('') : undefined}>
            {error || revision.error}
          </Banda>
        )}
        <div className={estilos.lista}>
          {revision.cargando && <Vacio cargando>Cargando…</Vacio>}
          {revision.datos && !familias.length && (
            <Vacio>{soloFaltan ? 'No falta ningún IVA.' : 'No hay productos.'}</Vacio>
          )}
          {familias.map(({ id, nombre, productos }) => (
            <section key={id} aria-label={nombre}>
              <header className={estilos.familia}>
                <h2>
                  {nombre} ({productos.length})
                </h2>
                <Boton
                  title="Rellena en pantalla el IVA sugerido de todos los productos de esta familia; se guarda con «Guardar cambios»"
                  onClick={() => elegir(productos.map((producto) => [producto, producto.sugerido]))}
                >
                  Poner el sugerido en esta familia
                </Boton>
              </header>
              <ul>
                {(soloFaltan ? productos.filter(falta) : productos).map((producto) => (
                  <Fila
                    key={producto.id}
                    producto={producto}
                    cambio={cambios.get(producto.id)}
                    elegir={elegir}
                  />
                ))}
              </ul>
            </section>
          ))}
        </div>
      </div>
    </Modal>
  );
}

interface PropsDeFila {
  producto: ProductoConIva;
  /**
   * Undefined when nothing is pending. A pending 0 is a change like any other, so test against
   * undefined and not for truth.
   */
  cambio: number | undefined;
  elegir(elegidos: [ProductoConIva, number][]): void;
}

/**
 * With the same `producto` and `elegir`, picking a rate changes `cambio` for that product alone,
 * and the other rows are not drawn again.
 */
const Fila = memo(({ producto, cambio, elegir }: PropsDeFila) => {
  // The pick wins over the stored rate: with 10 stored and 21 picked, 21 is pressed. Null is left
  // when there is neither, and the row says "Falta".
  const iva = cambio ?? producto.iva_porcentaje;
  // A stored rate outside `TIPOS_IVA` matches none of the buttons, so a badge shows it until
  // another is picked.
  return (
    <li className={estilos.producto}>
      <span>{producto.nombre}</span>
      {iva === null && <Insignia tono="ojo">Falta</Insignia>}
      {cambio !== undefined && <Insignia tono="acento">Sin guardar</Insignia>}
      {iva !== null && !TIPOS_IVA.includes(iva) && cambio === undefined && (
        <Insignia title={`Tiene un IVA especial guardado: ${textoIva(iva)}`}>{textoIva(iva)}</Insignia>
      )}
      {TIPOS_IVA.map((tipo) => (
        <Boton
          key={tipo}
          className={tipo === producto.sugerido ? estilos.sugerido : undefined}
          title={tipo === producto.sugerido ? 'Sugerido' : undefined}
          pulsado={tipo === iva}
          onClick={() => elegir([[producto, tipo]])}
        >
          {textoIva(tipo)}
        </Boton>
      ))}
    </li>
  );
});
