import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Boton } from './Boton.tsx';

const AVISO_MS = 2000;

interface PropsDeCopiar {
  texto: string;
  'aria-label'?: string;
  className?: string;
  /** Only the icon shows; name it with `aria-label`. */
  soloIcono?: boolean;
  /** What it reads for a moment afterwards. */
  hecho?: string;
  children?: string;
}

/** Puts a text in the clipboard, and says so for a moment. */
export function BotonCopiar({
  texto,
  soloIcono,
  hecho = 'Copiado',
  children = 'Copiar',
  ...resto
}: PropsDeCopiar) {
  const [copiado, ponerCopiado] = useState(false);
  useEffect(() => {
    if (!copiado) return;
    const reloj = setTimeout(() => ponerCopiado(false), AVISO_MS);
    return () => clearTimeout(reloj);
  }, [copiado]);

  async function copiar() {
    await copiarAlPortapapeles(texto);
    ponerCopiado(true);
  }

  return (
    <Boton {...resto} icono={copiado ? Check : Copy} onClick={copiar}>
      {!soloIcono && (copiado ? hecho : children)}
    </Boton>
  );
}

/** A page that another PC serves over plain HTTP has no clipboard, but may still copy what is selected. */
export async function copiarAlPortapapeles(texto: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(texto);
  } catch {
    const area = Object.assign(document.createElement('textarea'), { value: texto, readOnly: true });
    document.body.append(area);
    area.select();
    const copiado = document.execCommand('copy');
    area.remove();
    if (!copiado) throw new Error('No se ha podido copiar. Selecciona el texto y cópialo a mano.');
  }
}
