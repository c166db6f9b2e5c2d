// What the sections of the till screen are drawn with.
import { type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { Banda } from '../../components/Banda.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import piezas from '../../estilos/piezas.module.css';
import { clases } from '../../utils/clases.ts';
import estilos from './caja.module.css';
import { type Mensaje, textoDiferencia } from './textosCaja.ts';

interface PropsDePanel {
  titulo: string;
  icono?: LucideIcon;
  /** Small print under the title. */
  ayuda?: ReactNode;
  acciones?: ReactNode;
  /** What the display at its foot holds; with it the panel fills its column and only its body scrolls. */
  visor?: ReactNode;
  /** It fills its column though it has no display. */
  lleno?: boolean;
  children: ReactNode;
}

export function Panel({ titulo, icono: Icono, ayuda, acciones, visor, lleno, children }: PropsDePanel) {
  return (
    <section className={clases(estilos.panel, Boolean(visor || lleno) && estilos.lleno)} aria-label={titulo}>
      <header>
        <div>
          <h2>
            {Icono && <Icono aria-hidden />}
            {titulo}
          </h2>
          {ayuda && <p className={piezas.nota}>{ayuda}</p>}
        </div>
        {acciones}
      </header>
      <div className={estilos.cuerpo}>{children}</div>
      {visor && <footer className={estilos.visor}>{visor}</footer>}
    </section>
  );
}

/** The keypad stands over the narrow column, so that the fields and the display stay in sight. */
export const DosColumnas = ({ lado, children }: { lado: ReactNode; children: ReactNode }) => (
  <div className={estilos.columnas}>
    <div className={estilos.pila}>{children}</div>
    <aside className={estilos.pila} data-sitio-teclado>
      {lado}
    </aside>
  </div>
);

/** A figure under its name; a number is cents. */
export const Dato = ({
  de,
  valor,
  className,
}: {
  de: string;
  valor: number | string;
  className?: string;
}) => (
  <div className={clases(estilos.dato, className)}>
    <span>{de}</span> <b>{typeof valor === 'number' ? formatoEuros(valor) : valor}</b>
  </div>
);

export const Diferencia = ({ centimos }: { centimos: number }) => (
  <b className={centimos === 0 ? estilos.cuadra : estilos.descuadre}>{textoDiferencia(centimos)}</b>
);

export const NoSeAbrio = ({ porque }: { porque: string }) => (
  <>
    <Insignia tono="ojo" icono={TriangleAlert}>
      No se abrió
    </Insignia>{' '}
    <small>{porque}</small>
  </>
);

export const Resultado = ({ mensaje }: { mensaje: Mensaje | null }) =>
  mensaje?.texto && <Banda tipo={mensaje.ok ? 'bien' : 'mal'}>{mensaje.texto}</Banda>;
