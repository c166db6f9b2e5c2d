import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Boton } from './Boton.tsx';

const AVISO_MS = 1500;

interface PropsDeCopiar {
  texto: string;
  'aria-label'?: string;
  className?: string;
  /** Only the icon shows; name it with `aria-label`. */
  soloIcono?: boolean;
  children?: string;
}

/** Puts a text in the clipboard, and says so for a moment. */
export function BotonCopiar({ texto, soloIcono, children = 'Copiar', ...resto }: PropsDeCopiar) {
  const [copiado, ponerCopiado] = useState(false);
  useEffect(() => {
    if (!copiado) return;
    const reloj = setTimeout(() => ponerCopiado(false), AVISO_MS);
    return () => clearTimeout(reloj);
  }, [copiado]);

  async function copiar() {
    try {
      await navigator.clipboard.writeText(texto);
    } catch {
      throw new Error('No se ha podido copiar. Selecciona el texto y cópialo a mano.');
    }
    ponerCopiado(true);
  }

  return (
    <Boton {...resto} icono={copiado ? Check : Copy} onClick={copiar}>
      {!soloIcono && (copiado ? 'Copiado' : children)}
    </Boton>
  );
}
