/*
 * Collects a new PIN in two fields and hands it to the caller's `poner`, run through the
 * `guardado` that the caller also owns. `guardar` answers true only when `poner` resolved, and
 * that answer is what closes the dialog. A rejected `poner` therefore has to reach `guardar`
 * unswallowed, or the dialog would close as if the PIN had been stored.
 */
import { useState } from 'react';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { CampoPin } from '../../../components/sesion/CampoPin.tsx';
import { LARGO_PIN } from '../../../components/sesion/TecladoPin.tsx';
import { Ayuda, Linea } from '../piezas/Bloque.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import type { Guardado } from '../piezas/usarGuardado.ts';

interface PropsDePinNuevo {
  titulo: string;
  rotulo: string;
  nota: string;
  /** The card's own: it goes on showing `hecho` after the dialog has closed. */
  guardado: Guardado;
  hecho: string;
  poner(pin: string): Promise<void>;
  alCerrar(): void;
}

/** Asks for a PIN twice; after a failure it stays open with what was typed. */
export function ModalPinNuevo({ titulo, rotulo, nota, guardado, hecho, poner, alCerrar }: PropsDePinNuevo) {
  const [pin, ponerPin] = useState('');
  // Compared as a prefix while it is typed: against 1234, an empty field or 12 shows no error, and
  // 13 shows it at once.
  const [repetido, ponerRepetido] = useState('');
  return (
    <ModalFormulario
      titulo={titulo}
      enviar="Guardar PIN"
      listo={pin.length === LARGO_PIN && pin === repetido}
      ocupado={guardado.ocupado}
      alEnviar={async () => (await guardado.guardar(() => poner(pin), hecho)) && alCerrar()}
      alCerrar={alCerrar}
    >
      <Linea>
        <CampoPin conFoco rotulo={rotulo} value={pin} onChange={ponerPin} />
        <CampoPin
          rotulo="Repítelo"
          error={pin.startsWith(repetido) ? '' : 'No coinciden.'}
          value={repetido}
          onChange={ponerRepetido}
        />
      </Linea>
      {nota && <Ayuda>{nota}</Ayuda>}
      {guardado.error && <Mensajes de={guardado} />}
    </ModalFormulario>
  );
}
