import { formatoEuros } from '../../comun/dinero.ts';
import estilos from '../estilos/piezas.module.css';
import { clases } from '../utils/clases.ts';

/** An amount that decides, in the display's large figures. */
export function Cifra({ centimos, className }: { centimos: number; className?: string }) {
  return <b className={clases(estilos.visorCifra, className)}>{formatoEuros(centimos).replace('-', '−')}</b>;
}
