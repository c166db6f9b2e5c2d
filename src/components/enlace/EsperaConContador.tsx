import { LoaderCircle } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import estilos from './Alta.module.css';
import { textoContador } from './conexionTextos.ts';

/** A wait that shows that it is alive. It counts from when it appears, whatever its text says meanwhile. */
export function EsperaConContador({ texto }: { texto: string }) {
  const [segundos, ponerSegundos] = useState(0);
  const linea = useRef<HTMLDivElement>(null);
  useEffect(() => {
    linea.current?.scrollIntoView({ block: 'nearest' });
    const reloj = setInterval(() => ponerSegundos((antes) => antes + 1), 1000);
    return () => clearInterval(reloj);
  }, []);

  return (
    <div ref={linea} role="status" className={estilos.linea}>
      <LoaderCircle className="gira" aria-hidden />
      <b>{texto}</b>
      <span className={estilos.nota}>{textoContador(segundos)}</span>
    </div>
  );
}
