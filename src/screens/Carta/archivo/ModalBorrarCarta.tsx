/*
 * Asks for a typed confirmation, has the server empty one menu, and then shows what was taken out.
 * The count fetched on opening feeds the warning and can block the button when there is nothing to
 * remove. Once the answer is stored in hecho, the result replaces the form for as long as the
 * modal stays mounted.
 */
import { useState } from 'react';
import type { CartaDeCanal } from '../../../../comun/cartas.ts';
import { pluralizar } from '../../../../comun/textos.ts';
import type { CartaBorrada } from '../../../../comun/tipos/cartaArchivo.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import { CARTA_POR_ID } from '../../../utils/catalogo/cartasDeCanal.ts';
import { textoProductos } from '../../../utils/catalogo/editorCarta.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import formulario from '../formulario.module.css';
import estilos from './archivo.module.css';
import { ModalResultado } from './ModalResultado.tsx';

interface PropsDeBorrar {
  carta: CartaDeCanal;
  /**
   * Called as soon as the server has emptied the menu, while the result is still on screen;
   * closing is told apart, through alCerrar.
   */
  alVaciar(): unknown;
  alCerrar(): void;
}

export function ModalBorrarCarta({ carta, alVaciar, alCerrar }: PropsDeBorrar) {
  // Undefined until the count arrives, so everything below that reads it must cope without it: the
  // warning simply leaves out the figures in brackets.
  const { datos: cuenta } = usarDatos((api) => api.contarBorrarCarta(carta));
  const [palabra, ponerPalabra] = useState('');
  const [hecho, ponerHecho] = useState<CartaBorrada>();
  const { ocupado, error, ejecutar } = usarAccion();
  const { etiqueta } = CARTA_POR_ID[carta];
  const titulo = `Vaciar carta · ${CARTA_POR_ID[carta].titulo}`;

  if (hecho) {
    const { total, categorias, copia } = hecho;
    return (
      <ModalResultado
        {...{ titulo, alCerrar }}
        copia={copia && `Copia de seguridad antes de borrar: ${copia}`}
      >
        {total + categorias ? (
          <>
            <b>Carta {etiqueta} vaciada.</b> Se han quitado de esta carta {textoProductos(total)} y{' '}
            {pluralizar(categorias, 'familia', 'familias')}.
          </>
        ) : (
          'La carta ya estaba vacía.'
        )}
      </ModalResultado>
    );
  }

  // Spaces and case don't matter: ' vaciar ' passes. Without a count the word alone is enough, so
  // a slow count doesn't hold the user up; with 0 products and 0 families the button stays
  // disabled whatever is typed.
  const listo =
    palabra.trim().toUpperCase() === 'VACIAR' && (!cuenta || cuenta.productos + cuenta.familias > 0);
  // Shared by the button and the modal's own accept, which gets it only while listo holds, so both
  // ways in obey the same condition.
  const vaciar = () =>
    ejecutar(async () => {
      // A rejected request skips this and alVaciar alike: the form stays with the word still
      // typed, and the error appears under its field.
      ponerHecho(await clienteApi.borrarCarta(carta));
      alVaciar();
    });

  return (
    <Modal
      {...{ titulo, ocupado, alCerrar }}
      arriba
      conCerrar
      conCancelar
      alAceptar={listo ? vaciar : undefined}
      pie={
        <Boton
          tecla
          tono="quita"
          className={alFinal}
          disabled={!listo}
          trabajando={ocupado}
          ocupado="Vaciando…"
          onClick={vaciar}
        >
          Vaciar la carta {etiqueta}
        </Boton>
      }
    >
      <div className={formulario.columna}>
        <Banda tipo="ojo">
          Se va a vaciar la carta {etiqueta}: sus productos{cuenta && ` (${cuenta.productos})`} y sus familias
          {cuenta && ` (${cuenta.familias})`} dejan de estar en ella. No se borran: siguen en las otras cartas
          y en los pedidos antiguos.
        </Banda>
        <ul className={estilos.puntos}>
          <li>Los pedidos ya hechos, las facturas y los cierres de caja no cambian.</li>
          <li>Antes de vaciar se guarda una copia de seguridad de la base de datos.</li>
          <li>
            Para volver a tener esta carta tendrás que importarla de nuevo o volver a marcar sus productos en
            ella.
          </li>
        </ul>
        <Campo rotulo="Escribe VACIAR para confirmar" error={error}>
          <Entrada
            placeholder="VACIAR"
            spellCheck={false}
            disabled={ocupado}
            value={palabra}
            onChange={({ target }) => ponerPalabra(target.value)}
          />
        </Campo>
      </div>
    </Modal>
  );
}
