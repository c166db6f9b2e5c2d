/*
 * Copies a product, either in place or into another menu or family. The form starts on the
 * product's own menu and family, and clonar picks the server call by comparing the choice with
 * that start. It resolves to the sentence to show, which goes to alTerminar; a rejection goes to
 * usarAccion, whose error shares the band with a failed load of the families.
 */
import { Copy } from 'lucide-react';
import { useState } from 'react';
import type { CartaDeCanal } from '../../../comun/cartas.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Campo } from '../../components/Campo.tsx';
import { Grupo } from '../../components/Grupo.tsx';
import { alFinal, Modal } from '../../components/Modal.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import {
  CARTA_POR_ID,
  CARTAS_CANAL,
  esFamiliaDeSistema,
  familiaEnCarta,
} from '../../utils/catalogo/cartasDeCanal.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import estilos from './formulario.module.css';

interface PropsDeClonar {
  producto: ProductoCompleto;
  carta: CartaDeCanal;
  alTerminar(hecho: string): unknown;
  alCerrar(): void;
}

export function ModalClonarProducto({ producto, carta, alTerminar, alCerrar }: PropsDeClonar) {
  // Loads the families of every menu, not just the open one, since the copy may go to a menu that
  // lacks the family so far.
  const todas = usarDatos((api) => api.getCategorias());
  // Starting from the current menu is what makes an untouched form a clone in place.
  const [destino, ponerDestino] = useState(carta);
  const [familiaId, ponerFamiliaId] = useState(producto.categoria_id);
  const { ocupado, error, ejecutar } = usarAccion();
  // Empty until the families load, which disables both the selector and the button. System
  // families are left out, so they cannot be chosen as a destination.
  const familias = todas.datos?.filter((familia) => !esFamiliaDeSistema(familia)) ?? [];

  async function clonar(): Promise<string> {
    // The starting family can be missing from this list if it is a system one. In that case
    // nothing is selected that can be used, and the throw asks the user to choose before any
    // request goes out.
    const familia = familias.find(({ id }) => id === familiaId);
    if (!familia) throw new Error('Elige la familia.');
    // Both must be unchanged. For a product in family 4 of 'local', keeping both clones it by id
    // alone; picking family 7, or 'web' with family 4, goes to the copy call below with the
    // destination spelled out.
    if (destino === carta && familiaId === producto.categoria_id) {
      const { nombre } = await clienteApi.clonarProducto(producto.id);
      return `Producto clonado: «${nombre}». Pulsa «Editar» en la copia para cambiarle el nombre o lo que quieras.`;
    }
    const { nombre } = await clienteApi.copiarProductoACarta(producto.id, {
      carta: destino,
      categoria_id: familiaId,
    });
    return `Copiado a la carta ${CARTA_POR_ID[destino].titulo} › ${familia.nombre} como «${nombre}».`;
  }

  // alTerminar is chained inside ejecutar, so it runs only after the copy succeeded, and the
  // action lasts until what it returns has settled.
  return (
    <Modal
      {...{ ocupado, alCerrar }}
      titulo={`Clonar «${producto.nombre}»`}
      conCancelar
      pie={
        <Boton
          tecla
          tono="lleno"
          className={alFinal}
          icono={Copy}
          ocupado="Clonando…"
          disabled={!familias.length}
          onClick={() => ejecutar(() => clonar().then(alTerminar))}
        >
          Clonar
        </Boton>
      }
    >
      <div className={estilos.columna}>
        <p>Elige dónde quieres la copia. Si no cambias nada, se clona aquí mismo.</p>
        <div className={estilos.apartado}>
          <h3>Carta</h3>
          <Grupo<CartaDeCanal>
            etiqueta="Carta"
            opciones={CARTAS_CANAL.map(({ id, titulo }) => ({
              value: id,
              label: id === carta ? `${titulo} (esta)` : titulo,
            }))}
            value={destino}
            onChange={ponerDestino}
          />
        </div>
        <Campo rotulo="Familia">
          <SelectorTactil
            ariaLabel="Familia"
            disabled={!familias.length}
            textoVacio={familias.length ? 'Elige la familia.' : 'Cargando…'}
            opciones={familias.map((familia) => ({
              value: familia.id,
              label: familia.nombre + (familiaEnCarta(destino, familia) ? '' : ' · se añadirá a esa carta'),
            }))}
            value={familiaId}
            onChange={ponerFamiliaId}
          />
        </Campo>
        {(error || todas.error) && <Banda tipo="mal">{error || todas.error}</Banda>}
      </div>
    </Modal>
  );
}
