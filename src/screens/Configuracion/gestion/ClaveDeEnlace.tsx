/*
 * Shows, copies, types or generates the key that links the management web with this local. The
 * field starts empty even when a key is stored, and laDelCampo fetches the key when showing or
 * copying calls for it. Requests run through the action received from the section, so their busy
 * state and messages are shared with the section's switch.
 */
import { Copy, Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { MAX_CLAVE, MIN_CLAVE } from '../../../../comun/tipos/gestion.ts';
import { Boton } from '../../../components/Boton.tsx';
import { copiarAlPortapapeles } from '../../../components/BotonCopiar.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import type { Guardado } from '../piezas/usarGuardado.ts';

interface PropsDeClave {
  /** Whether the owner has a key; unknown until the first load. */
  guardada: boolean | undefined;
  accion: Guardado;
  /**
   * Has to reject when saving fails: the key is remembered as stored right after it resolves.
   */
  guardarClave(clave: string): Promise<void>;
  /**
   * Generating does not go through guardarClave, so the section learns here that its data are out
   * of date.
   */
  alGenerar(): unknown;
}

/** The stored key is asked for only when it is needed, and is forgotten with the section. */
export function ClaveDeEnlace({ guardada, accion, guardarClave, alGenerar }: PropsDeClave) {
  const [texto, ponerTexto] = useState('');
  // The key known to be on the server. It saves a second request and keeps the save button quiet
  // while the field holds that same key.
  const [conocida, ponerConocida] = useState<string>();
  const [enClaro, ponerEnClaro] = useState(false);
  const escrita = texto.trim();
  // Until the first load, showing and copying are off even with text in the field. After that,
  // typed text is enough, stored or not.
  const sinClave = guardada === undefined || (!guardada && !texto);
  const sePuedeGuardar = !accion.ocupado && escrita !== '' && escrita !== conocida;

  // Typed text goes first, then the key already known, and the server last. Copying therefore
  // takes an unsaved text as it stands in the field.
  async function laDelCampo(): Promise<string> {
    if (texto) return texto;
    const clave = conocida ?? (await clienteApi.verClaveGestion()).clave;
    ponerConocida(clave);
    return clave;
  }

  function recordar(clave: string) {
    ponerTexto(clave);
    ponerConocida(clave);
  }

  const ver = () =>
    accion.guardar(async () => {
      // The text is uncovered after the key has arrived, so a failed request leaves the field as
      // it was.
      ponerTexto(await laDelCampo());
      ponerEnClaro(true);
    });

  const copiar = () =>
    accion.guardar(async () => {
      const clave = await laDelCampo();
      // Throwing here stops an empty key from replacing the clipboard and being announced as
      // copied.
      if (!clave) throw new Error('Todavía no hay ninguna clave: pulsa «Generar».');
      await copiarAlPortapapeles(clave);
    }, 'Clave copiada.');

  async function generarClaveNueva() {
    const pregunta = {
      titulo: 'Generar una clave nueva',
      texto:
        'Se generará una clave nueva y la web de gestión dejará de conectar hasta que pegues la nueva. ¿Continuar?',
      seguir: 'Generar',
    };
    // A first key breaks no existing link, so it is generated without asking.
    if (guardada && !(await preguntar(pregunta))) return;
    await accion.guardar(async () => {
      // The new key is put in the field before the section reloads, so it is on screen even if
      // that reload fails.
      recordar((await clienteApi.generarClaveGestion()).clave);
      ponerEnClaro(true);
      await alGenerar();
    }, 'Clave nueva generada y guardada. Cópiala y pégala en Tavol Gestión.');
  }

  function guardar() {
    // The limits apply to the trimmed text, the same that is sent. The field itself caps the
    // length but does not enforce the minimum.
    if (escrita.length < MIN_CLAVE || escrita.length > MAX_CLAVE)
      return accion.ponerError(`La clave debe tener entre ${MIN_CLAVE} y ${MAX_CLAVE} caracteres.`);
    return accion.guardar(async () => {
      await guardarClave(escrita);
      recordar(escrita);
    }, 'Clave guardada.');
  }

  return (
    <>
      <Campo rotulo="Clave de enlace">
        <Entrada
          type={enClaro ? 'text' : 'password'}
          value={texto}
          maxLength={MAX_CLAVE}
          spellCheck={false}
          placeholder={
            guardada ? '•••••••••••••••• (clave guardada)' : 'Sin clave: escríbela o pulsa «Generar»'
          }
          onChange={(evento) => ponerTexto(evento.target.value)}
          onKeyDown={(evento) => evento.key === 'Enter' && sePuedeGuardar && guardar()}
        />
      </Campo>
      <Linea>
        <Boton
          icono={enClaro ? EyeOff : Eye}
          disabled={sinClave}
          onClick={enClaro ? () => ponerEnClaro(false) : ver}
        >
          {enClaro ? 'Ocultar' : 'Ver'}
        </Boton>
        <Boton icono={Copy} disabled={sinClave} onClick={copiar}>
          Copiar
        </Boton>
        <Boton disabled={guardada === undefined || accion.ocupado} onClick={generarClaveNueva}>
          Generar
        </Boton>
        <BotonGuardar pendiente={sePuedeGuardar} onClick={guardar}>
          Guardar
        </BotonGuardar>
      </Linea>
    </>
  );
}
