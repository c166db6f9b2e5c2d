/*
 * Builds the rows of a till summary by merging money movements and drawer openings into one list
 * ordered by time. Movements come through apuntesDe and are given their wording here. Openings are
 * filtered first, then worded by queSeHizo and given a notice when the drawer stayed shut. Both
 * halves end in the same row shape, so a single sort on created_at can interleave them.
 */
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { AperturaCajon, MovimientosDeDias } from '../../../../comun/tipos/caja.ts';
import { NOMBRES_MOVIMIENTO_CAJA } from '../../../utils/caja/movimientosCaja.ts';
import { apuntesDe, CLASES_MOVIMIENTO, importeConSigno } from '../movimientos/apuntes.ts';
import { conceptoMovimiento, porHora, SIN_RESPUESTA } from '../textosCaja.ts';

export interface FilaDeResumen extends Pick<AperturaCajon, 'created_at' | 'equipo' | 'cierre_id'> {
  que: string;
  texto: string;
  importe: string;
  quien: string | null;
  /** Why the drawer stayed shut. */
  aviso?: string;
}

/** Movements and openings in one list. An opening that came with money shows only when it failed or is asked for. */
export function filasDeResumen(movimientos: MovimientosDeDias, soloAperturas: boolean): FilaDeResumen[] {
  const deDinero = apuntesDe(movimientos).map((apunte) => ({
    ...apunte,
    que: `${CLASES_MOVIMIENTO[apunte.clase]}${apunte.origen === 'cajon' ? ' (cajón)' : ''}`,
    texto: conceptoMovimiento(apunte),
    importe: importeConSigno(apunte),
    quien: (apunte.clase === 'entrega' && apunte.repartidor_nombre) || apunte.usuario_nombre,
  }));
  // The flag acts on openings alone; the movements above are listed either way. With it off, an
  // opening whose tipo is not 'sin_movimiento' and that did open is dropped, while the same one
  // with abierto false stays and carries its aviso.
  const deCajon = movimientos.aperturas
    .filter(({ tipo, abierto }) => soloAperturas || tipo === 'sin_movimiento' || !abierto)
    .map((apertura) => ({
      ...apertura,
      ...queSeHizo(apertura, soloAperturas),
      texto: apertura.motivo,
      quien: apertura.usuario_nombre,
      aviso: apertura.abierto ? undefined : apertura.error || SIN_RESPUESTA,
    }));
  // The sort works on a fresh array, so the input lists keep their order. It is stable: with equal
  // times a movement stays ahead of an opening.
  return [...deDinero, ...deCajon].sort(porHora);
}

/**
 * The 'cobro' origin is tested first, so such an opening shows a plain amount whatever its tipo.
 */
function queSeHizo(apertura: AperturaCajon, soloAperturas: boolean) {
  const { origen, tipo, importe } = apertura;
  if (origen === 'cobro') return { que: 'Apertura por cobro', importe: formatoEuros(importe) };
  return {
    que: soloAperturas ? NOMBRES_MOVIMIENTO_CAJA[tipo] : 'Apertura del cajón',
    importe: tipo === 'sin_movimiento' ? '—' : importeConSigno(apertura),
  };
}
