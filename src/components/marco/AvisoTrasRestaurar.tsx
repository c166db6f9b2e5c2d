/*
 * Reminds the staff of what must be looked at after a backup has been restored. The pending points
 * live in one setting, one per line; a band announces them and a dialog lists them. Marking them
 * as reviewed empties the setting, and with no lines left the component draws neither band nor
 * dialog.
 */
import { useState } from 'react';
import { guardarAjuste, usarAjustes } from '../../utils/ajustes/ajustes.ts';
import { usarPermisoDePantalla } from '../../utils/sesion/almacenSesion.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { Banda } from '../Banda.tsx';
import { BandaDeError } from '../BandaDeError.tsx';
import { Boton } from '../Boton.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import estilos from './AvisoTrasRestaurar.module.css';

const CLAVE = 'avisos_tras_restaurar';

/** What a restored copy leaves to be set again, until somebody who can do it says that it is done. */
export function AvisoTrasRestaurar() {
  // Splitting an empty text gives one empty string, not an empty list; the filter drops it, and
  // blank lines too, so an emptied setting counts as no points.
  const avisos = usarAjustes()[CLAVE]?.split('\n').filter(Boolean) ?? [];
  const [abierto, ponerAbierto] = useState(false);
  if (!avisos.length) return null;
  return (
    <>
      <Banda tipo="ojo" acciones={<Boton onClick={() => ponerAbierto(true)}>Ver qué falta</Boton>}>
        Se ha recuperado una copia de seguridad y hay cosas por revisar.
      </Banda>
      {abierto && <CosasPorRevisar avisos={avisos} alCerrar={() => ponerAbierto(false)} />}
    </>
  );
}

/**
 * Everybody can read the list, but the button that clears it is disabled without permission for
 * the settings screen, and a note says who can.
 */
function CosasPorRevisar({ avisos, alCerrar }: { avisos: string[]; alCerrar(): void }) {
  // A failed save shows its error in the dialog, and the points stay because the setting has not
  // changed.
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  const puedeAjustar = usarPermisoDePantalla('ajustes');
  return (
    <Modal
      titulo="Tras recuperar la copia"
      alCerrar={alCerrar}
      conCerrar
      ocupado={ocupado}
      pie={
        <Boton
          tecla
          tono="lleno"
          className={alFinal}
          disabled={!puedeAjustar}
          ocupado="Guardando…"
          onClick={() => ejecutar(() => guardarAjuste(CLAVE, ''))}
        >
          Ya está revisado
        </Boton>
      }
    >
      <BandaDeError error={error} ponerError={ponerError} />
      <ul className={estilos.avisos}>
        {avisos.map((aviso) => (
          <li key={aviso}>{aviso}</li>
        ))}
      </ul>
      {!puedeAjustar && <p className={estilos.nota}>Este aviso lo quita quien lleva los ajustes.</p>}
    </Modal>
  );
}
