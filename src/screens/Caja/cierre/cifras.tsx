// The fields and figures that an open period and a close-out share.
import { CircleCheck, TriangleAlert } from 'lucide-react';
import { formatoEuros, formatoEurosConSigno } from '../../../../comun/dinero.ts';
import piezas from '../../../estilos/piezas.module.css';
import { clases } from '../../../utils/clases.ts';
import { fechaLarga } from '../../../utils/fechas.ts';
import estilos from '../caja.module.css';
import { Dato } from '../piezas.tsx';
import type { ConteoLeido } from './recuento.ts';

/**
 * Shared so that the label reads the same wherever the field appears. The text is typed in euros;
 * leerConteo turns it into cents.
 */
export const ROTULO_CAMBIO = 'Cambio que dejas en billetes (€)';

/**
 * The sum is shown from the start, but the split stays as dashes until reparto exists. With 120 €
 * in notes, 8,30 € in coins and 50 € left as change, the total is 128,30 €, the next opening gets
 * 58,30 € and 70 € are taken away.
 */
export const CifrasDeConteo = ({ contado, reparto }: ConteoLeido) => (
  <>
    <Dato de="Total contado" valor={contado} />
    <Dato de="Cambio para abrir" valor={reparto?.apertura ?? '—'} />
    <Dato de="Te llevas en billetes" valor={reparto?.retirado ?? '—'} />
  </>
);

/**
 * Expects counted minus expected, so a negative number means missing cash. It serves as the icon's
 * accessible name in the notice and as visible text in the breakdown.
 */
const explicar = (diferencia: number): string => {
  if (diferencia === 0) return 'El efectivo contado coincide exactamente con el esperado.';
  return diferencia < 0 ? 'Falta efectivo respecto a lo esperado.' : 'Hay más efectivo del esperado.';
};

/** For the display; null while nothing is counted. */
export function AvisoDiferencia({ diferencia }: { diferencia: number | null }) {
  // Only null means "not counted"; 0 is a real result and goes on to the balanced notice.
  if (diferencia === null) return <Dato de="Diferencia" valor="—" />;
  // A surplus warns just as a shortage does; only an exact 0 gets the check mark.
  const Icono = diferencia === 0 ? CircleCheck : TriangleAlert;
  return (
    <div role="status" className={clases(piezas.fila, diferencia === 0 ? estilos.cuadra : estilos.descuadre)}>
      <Icono role="img" aria-label={explicar(diferencia)} />
      <Dato
        de={diferencia === 0 ? 'La caja cuadra' : diferencia < 0 ? 'Descuadre:' : 'Sobran:'}
        valor={formatoEurosConSigno(diferencia).replace('-', '−')}
      />
    </div>
  );
}

/**
 * The six amounts must be known before the breakdown is drawn; only the difference may still be
 * null.
 */
type PropsDeDesglose = Record<
  'fondo' | 'ventasEfectivo' | 'totalEntradas' | 'totalSalidas' | 'totalEntregas' | 'esperado',
  number
> & { diferencia: number | null };

/**
 * It prints the terms but does not add them, so esperado must come from the same figures: 100 €
 * fund + 250 € cash sales + 20 € in − 30 € out = 340 €. Courier deliveries are no term of that
 * sum.
 */
export const DesgloseEsperado = (cifras: PropsDeDesglose) => (
  <div>
    <p>
      Efectivo esperado: <b>{formatoEuros(cifras.esperado)}</b>
      <span className={piezas.nota}>
        {' '}
        = fondo inicial {formatoEuros(cifras.fondo)} + ventas en efectivo{' '}
        {formatoEuros(cifras.ventasEfectivo)} + entradas {formatoEuros(cifras.totalEntradas)} − salidas{' '}
        {formatoEuros(cifras.totalSalidas)}
      </span>
    </p>
    {cifras.totalEntregas > 0 && (
      <p>
        Entregado en caja por repartidores: <b>{formatoEuros(cifras.totalEntregas)}</b>
        <span className={piezas.nota}>
          {' '}
          (ya está dentro de las ventas en efectivo: no se suma otra vez; con él en el cajón, el efectivo
          contado debe coincidir con el esperado)
        </span>
      </p>
    )}
    {cifras.diferencia !== null && (
      <p className={cifras.diferencia === 0 ? estilos.cuadra : estilos.descuadre}>
        {explicar(cifras.diferencia)}
      </p>
    )}
  </div>
);

interface PropsDeTurnos {
  jornada: string | null;
  dia: number | null;
  noche: number | null;
}

/**
 * With both counts null nothing is drawn; if just one is known, the other shows as 0. A null
 * jornada only drops the date.
 */
export const TurnosDiaNoche = ({ jornada, dia, noche }: PropsDeTurnos) =>
  (dia !== null || noche !== null) && (
    <p className={piezas.nota}>
      {jornada && `${fechaLarga(jornada)} · `}Pedidos de día: <b>{dia ?? 0}</b> · de noche:{' '}
      <b>{noche ?? 0}</b>
    </p>
  );
