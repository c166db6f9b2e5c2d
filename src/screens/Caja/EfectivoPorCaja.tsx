/*
 * Lists the tills with the cash that each should hold, and lets one be chosen by touching it.
 * Everything comes from the `cajas` shared by the whole screen: the balances, the total, the
 * chosen till and the function that changes it. There is no state here, so a touch goes up through
 * `cajas.elegir` and comes back as the pressed button.
 */
import { Coins } from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { SaldoCaja } from '../../../comun/tipos/caja.ts';
import { TODAS } from '../../../comun/tipos/equipo.ts';
import { Boton } from '../../components/Boton.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { fechaHoraServidor } from '../../utils/fechas.ts';
import estilos from './caja.module.css';
import { Panel } from './piezas.tsx';
import { entra, sale } from './textosCaja.ts';
import type { Cajas } from './usarCajas.ts';

/** What each till should hold now, where there are several; a touch chooses one. */
export function EfectivoPorCaja({ cajas }: { cajas: Cajas }) {
  // With fewer than two tills there is nothing to compare or to choose.
  if (cajas.resumen.length < 2) return null;
  return (
    <Panel
      titulo="Efectivo en cada caja"
      icono={Coins}
      ayuda={
        <>
          Todas juntas: <b>{formatoEuros(cajas.efectivoEn(TODAS))}</b>
        </>
      }
    >
      {cajas.resumen.map((saldo) => (
        <Boton
          key={saldo.caja}
          className={estilos.saldo}
          pulsado={saldo.caja === cajas.elegida}
          onClick={() => cajas.elegir(saldo.caja)}
        >
          <span>
            {saldo.nombre} {saldo.caja === cajas.deEsteEquipo && <Insignia>Esta</Insignia>}
          </span>
          <span title="Debería haber">{formatoEuros(saldo.efectivoEsperado)}</span>
          <small>
            Fondo {formatoEuros(saldo.fondo)} · Cobrado en efectivo {formatoEuros(saldo.ventasEfectivo)} ·
            Entradas {entra(saldo.entradas)} · Salidas {sale(saldo.salidas)}
          </small>
          <small>{ultimoCierreDe(saldo)}</small>
        </Boton>
      ))}
    </Panel>
  );
}

/**
 * The last close-out in one line, with its difference only if there was one.
 */
function ultimoCierreDe({ ultimoCierre }: SaldoCaja): string {
  if (!ultimoCierre) return 'Sin cierres';
  const { hasta, descuadre } = ultimoCierre;
  // The sign picks the function and the amount goes in as positive: a difference of -5 becomes
  // `sale(5)`, and one of 5 becomes `entra(5)`. With 0 the result is not used, as the next line
  // leaves it out.
  const diferencia = descuadre > 0 ? entra(descuadre) : sale(-descuadre);
  return `Último cierre ${fechaHoraServidor(hasta)}${descuadre ? ` · ${diferencia}` : ''}`;
}
