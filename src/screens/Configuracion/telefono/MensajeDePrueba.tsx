/*
 * Sends a test message to a phone number typed here. The number stays in local state and is not
 * stored by this code, while the channel comes from the frame's `valores`, so it follows the
 * screen. `usarGuardado` carries the busy state and the result, as in a section that saves.
 */
import { useState } from 'react';
import { Boton } from '../../../components/Boton.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { Apartado, Linea } from '../piezas/Bloque.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import type { PropsDeSeccion } from '../secciones.ts';

/** Tries the saved account by the channel that is on the screen, saved or not. */
export function MensajeDePrueba({ valores }: PropsDeSeccion) {
  const [telefono, ponerTelefono] = useState('');
  const envio = usarGuardado({ conCancelado: true });

  function enviar() {
    // Checks only that something was typed, not its format. Nothing is sent for a blank field.
    if (!telefono.trim()) {
      return envio.ponerError('Indica un teléfono de prueba (formato internacional, p.ej. +34600000000).');
    }
    // The number goes out trimmed, and an empty or absent channel counts as `sms`. `valores` is
    // read at the click, so a channel changed a moment ago is the one tried.
    return envio.guardar(
      () => clienteApi.probarTwilio(telefono.trim(), valores.notificaciones_canal || 'sms'),
      'Mensaje de prueba enviado.',
    );
  }

  return (
    <Apartado titulo="Mensaje de prueba">
      <Entrada
        aria-label="Teléfono de prueba"
        placeholder="Teléfono de prueba, p.ej. +34600000000"
        value={telefono}
        onChange={(evento) => ponerTelefono(evento.target.value)}
      />
      <Linea>
        <Boton ocupado="Enviando…" onClick={enviar}>
          Enviar mensaje de prueba
        </Boton>
      </Linea>
      <Mensajes de={envio} />
    </Apartado>
  );
}
