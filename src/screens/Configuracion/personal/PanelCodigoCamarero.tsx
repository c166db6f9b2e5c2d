/*
 * Keeps a typed or suggested code in local state until it is sent for the waiter `id`. The three
 * actions share one `guardado`, so they queue up, and a single error or success message stands for
 * them. After a code is set or removed, `alCambiar` runs within the same action, which puts the
 * success message after it.
 */
import { useState } from 'react';
import { Boton } from '../../../components/Boton.tsx';
import { Campo } from '../../../components/Campo.tsx';
import { EntradaDigitos } from '../../../components/EntradaNumero.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';

const MIN_CIFRAS = 4;
const MAX_CIFRAS = 8;

interface PropsDePanel {
  id: number;
  tieneCodigo: boolean;
  alCambiar(): Promise<void>;
  alCerrar(): void;
}

/** Sets or removes the code that a waiter clocks in with. A stored code never comes back. */
export function PanelCodigoCamarero({ id, tieneCodigo, alCambiar, alCerrar }: PropsDePanel) {
  const [codigo, ponerCodigo] = useState('');
  const guardado = usarGuardado();
  const { ocupado, error, hecho, guardar } = guardado;
  // Enter on the field tests this too, since the keyboard does not go through the disabled state
  // of the button.
  const listo = !ocupado && codigo.length >= MIN_CIFRAS;

  // Only fills the field: nothing is stored until `poner` runs. An empty suggestion leaves the
  // code that was there at the click, and success has no message.
  const generar = () =>
    guardar(async () => ponerCodigo((await clienteApi.getCodigoSugeridoCamarero()).codigo || codigo));
  const quitar = () =>
    guardar(() => clienteApi.quitarCodigoCamarero(id).then(alCambiar), 'Código quitado: ya no puede fichar.');
  const poner = () =>
    guardar(async () => {
      await clienteApi.ponerCodigoCamarero(id, codigo);
      // Cleared only after the server has taken the code, so that a refused one stays typed for
      // correction.
      ponerCodigo('');
      await alCambiar();
    }, 'Código guardado.');

  return (
    <>
      <Campo rotulo={tieneCodigo ? 'Nuevo código' : 'Código'} error={error}>
        <EntradaDigitos
          autoFocus
          placeholder="4 a 8 números"
          error={error}
          value={codigo}
          onChange={(cifras) => ponerCodigo(cifras.slice(0, MAX_CIFRAS))}
          onKeyDown={(evento) => evento.key === 'Enter' && listo && poner()}
        />
      </Campo>
      <Linea>
        <Boton title="Proponer un código libre" disabled={ocupado} onClick={generar}>
          Generar
        </Boton>
        <BotonGuardar pendiente={listo} onClick={poner}>
          Guardar
        </BotonGuardar>
        {tieneCodigo && (
          <Boton tono="quita" disabled={ocupado} onClick={quitar}>
            Quitar código
          </Boton>
        )}
        <Boton tono="llano" onClick={alCerrar}>
          Cerrar
        </Boton>
      </Linea>
      {hecho && <Mensajes de={guardado} />}
    </>
  );
}
