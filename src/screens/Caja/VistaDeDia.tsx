/*
 * Shows a single day of a till by picking one of several views: a count form when a period is
 * open, otherwise one of the day's close-outs, with the drawer openings of whichever is on show in
 * the side column. The open period wins over the close-outs, so the form and a close-out's detail
 * are not shown together. The choice between several close-outs is kept here as a position in the
 * list. Moving between the form and the close-outs is left to the parent, which is told through
 * `onReabrir`.
 */
import { type ReactNode, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { DiaDeCaja, PeriodoPendiente } from '../../../comun/tipos/caja.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import estilos from './caja.module.css';
import { type AvisosDeCierre, CierreCaja } from './cierre/CierreCaja.tsx';
import { claveDePeriodo } from './cierre/cierres.ts';
import { DetalleCierre } from './cierre/DetalleCierre.tsx';
import { AperturasCajon } from './movimientos/AperturasCajon.tsx';
import { DosColumnas } from './piezas.tsx';
import type { NombreEquipo } from './textosCaja.ts';

interface PropsDeDia extends AvisosDeCierre {
  /**
   * Undefined while it loads and also after a failure; `fallo` tells the two apart, so the loading
   * text does not stay up after an error.
   */
  dia: DiaDeCaja | undefined;
  /** Its load has failed. */
  fallo: boolean;
  /** The period to count, in place of a close-out. */
  abierto: PeriodoPendiente | null;
  /** What stands above the openings. */
  efectivo: ReactNode;
  nombreEquipo: NombreEquipo;
  onReabrir(clave: string): void;
}

/** One day of one till: the period to close, or what was closed. */
export function VistaDeDia({
  dia,
  fallo,
  abierto,
  efectivo,
  nombreEquipo,
  onReabrir,
  ...avisos
}: PropsDeDia) {
  // A position, not an id: it may point past the end for a while, and the next lines allow for
  // that.
  const [indice, ponerIndice] = useState(0);
  // Only a closed day carries close-outs and a later period; for the other states both fall back
  // to empty values.
  const { cierres = [], posterior = null } = dia?.estado === 'cerrado' ? dia : {};
  // With two close-outs and `indice` 2, `cierres[2]` is undefined and the last one is shown.
  const cierre = abierto ? undefined : (cierres[indice] ?? cierres.at(-1));
  const aperturas = (abierto ?? cierre ?? (dia?.estado === 'sin_cierre' ? dia : undefined))?.aperturas;
  return (
    <DosColumnas
      lado={
        <>
          {efectivo}
          {aperturas && <AperturasCajon {...{ aperturas, nombreEquipo }} />}
        </>
      }
    >
      {!dia && !fallo && <Vacio cargando>Cargando…</Vacio>}
      {abierto && posterior && (
        <Banda tipo="nota" acciones={<Boton onClick={() => onReabrir('')}>Volver al cierre</Boton>}>
          Nuevo periodo tras el cierre de hoy.
        </Banda>
      )}
      {cierre && cierres.length > 1 && (
        <Banda
          tipo="nota"
          acciones={
            <SelectorTactil
              ariaLabel="Cierre"
              className={estilos.cual}
              value={cierres.indexOf(cierre)}
              onChange={ponerIndice}
              opciones={cierres.map((_, n) => ({ value: n, label: `Cierre ${n + 1}` }))}
            />
          }
        >
          Este día se cerró {cierres.length} veces.
        </Banda>
      )}
      {cierre && posterior && (
        <Banda
          tipo="ojo"
          acciones={<Boton onClick={() => onReabrir(claveDePeriodo(posterior))}>Abrir nuevo periodo</Boton>}
        >
          Desde el cierre hay {posterior.resumen.pedidosContados} pedido(s) cobrado(s) (
          {formatoEuros(posterior.resumen.ventasTotal)})
          {posterior.salidas.length > 0 && ` y ${posterior.salidas.length} salida(s) de caja`} sin cerrar.
        </Banda>
      )}
      {dia?.estado === 'sin_cierre' && (
        <Banda tipo="nota">En este día no se cerró la caja: solo se muestran las ventas cobradas.</Banda>
      )}
      {abierto && (
        <CierreCaja
          key={claveDePeriodo(abierto)}
          pendiente={abierto}
          {...avisos}
          onCerrado={() => {
            // The close-out just made comes on show: it is the one whose ticket may have to be repeated.
            ponerIndice(cierres.length);
            // The promise is handed back because the form waits for it before it prints the
            // ticket.
            return avisos.onCerrado();
          }}
        />
      )}
      {cierre && <DetalleCierre key={cierre.id} cierre={cierre} />}
    </DosColumnas>
  );
}
