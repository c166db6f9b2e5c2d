/*
 * Counts the cash of an open period, compares it with what should be there and closes the till.
 * The count comes either from notes and coins or from a typed total; both end up as `contado` in
 * cents, and the expected amount and the difference are derived from it and the float on each
 * render. `preparar` checks the input and hands `BotonDeCierre` a proposal; on a yes, `cerrar`
 * saves, tells the parent and only then deals with the ticket. The detailed count is remembered
 * outside the component's own state under the period's key, while the float, the typed total and
 * the notes live only as long as the form.
 */
import { useRef, useState } from 'react';
import { centimosDeTexto, eurosSinSimbolo, formatoEuros } from '../../../../comun/dinero.ts';
import type { PeriodoPendiente } from '../../../../comun/tipos/caja.ts';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { CampoImporte } from '../../../components/caja/CampoImporte.tsx';
import { Grupo } from '../../../components/Grupo.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { mensajeDeError } from '../../../utils/errores.ts';
import { recordarEstado } from '../../../utils/memoria.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarPreferenciasInformes } from '../informes/preferencias.ts';
import { Dato, Panel } from '../piezas.tsx';
import { eurosONada } from '../textosCaja.ts';
import { BotonDeCierre, type Propuesta } from './BotonDeCierre.tsx';
import { ContarCaja } from './ContarCaja.tsx';
import { cerrarUna, imprimirAlCerrar } from './cerrar.ts';
import estilos from './cierre.module.css';
import { type CierreListo, claveDePeriodo, cuerpoDeConteo, esperadoDe } from './cierres.ts';
import {
  AvisoDiferencia,
  CifrasDeConteo,
  DesgloseEsperado,
  ROTULO_CAMBIO,
  TurnosDiaNoche,
} from './cifras.tsx';
import { type Conteo, type ConteoLeido, centimosOCero, conteoSugerido, leerConteo } from './recuento.ts';

const MODOS_CONTEO = [
  { value: 'contar', label: 'Contar billetes y monedas' },
  { value: 'total', label: 'Escribir solo el total' },
] as const;

/**
 * The bare values, given to `recordarEstado` with the remembered mode.
 */
const MODOS = MODOS_CONTEO.map(({ value }) => value);

/**
 * How the form reports to its parent. A close-out that went through but whose ticket did not print
 * goes to `onAviso`, not to `onError`, since the till is closed all the same.
 */
export interface AvisosDeCierre {
  /**
   * Awaited before printing; a rejection ends up in `onError` and skips the ticket.
   */
  onCerrado(): Promise<unknown>;
  onError(texto: string): void;
  onAviso(texto: string): void;
}

/** The count of a till's open period and its close-out. Another period needs another `key`. */
export function CierreCaja({
  pendiente,
  onCerrado,
  onError,
  onAviso,
}: AvisosDeCierre & { pendiente: PeriodoPendiente }) {
  const clave = claveDePeriodo(pendiente);
  const [modo, ponerModo] = recordarEstado('caja_modo_cierre', 'contar', MODOS);
  // Stored with the key of its period, because a count left from one period must not be taken for
  // another's.
  const [guardado, guardar] = recordarEstado<(Conteo & { clave: string }) | null>('caja_recuento', null);
  // The suggestion is read only on mount. This is one reason why another period needs another
  // `key`: otherwise the old float would stay in the field.
  const [fondoTexto, ponerFondo] = useState(eurosSinSimbolo(pendiente.efectivoInicialSugerido));
  const [totalTexto, ponerTotal] = useState('');
  const [notas, ponerNotas] = useState('');
  const campos = useRef<HTMLDivElement>(null);

  const contando = modo === 'contar';
  // A remembered count from another period is ignored, and the suggestion is used until the first
  // change.
  const conteo = guardado?.clave === clave ? guardado : conteoSugerido(pendiente);
  // `clave` goes last so that the saved count always belongs to the period on screen. The first
  // edit thus replaces whatever count was remembered before.
  const cambiar = (cambio: Partial<Conteo>) => guardar({ ...conteo, ...cambio, clave });
  const leido = leerConteo(conteo);
  // Null, not zero, when nothing is written or some quantity is wrong, so that no misleading
  // difference is shown from a partial sum.
  const sumado = leido.algo && leido.mal.length === 0 ? leido.contado : null;
  const contado = contando ? sumado : centimosDeTexto(totalTexto);
  const fondo = centimosOCero(fondoTexto);
  // Depends on the float, so an unreadable one leaves both this and the difference unknown.
  const esperado = fondo === null ? null : esperadoDe(pendiente, fondo);
  // Counted minus expected: 15000 against 15250 cents gives -250, which is 2,50 € short.
  const diferencia = contado === null || esperado === null ? null : contado - esperado;

  // Gives a proposal only when the float and the count are both usable. What is missing from the
  // count goes to `onError`; a bad float gets the focus instead, as its field is the first input
  // inside `campos`. Keep it first there, or the focus will land elsewhere.
  function preparar(): Propuesta | undefined {
    const falta = contando ? faltaEnConteo(leido) : contado === null && FALTA_EL_TOTAL;
    onError(falta || '');
    if (fondo === null) campos.current?.querySelector('input')?.focus();
    if (falta || fondo === null || contado === null) return undefined;
    // A detailed count is sent as its breakdown, a typed one as a bare total in cents.
    const efectivo = contando ? cuerpoDeConteo(conteo) : { efectivo_contado: contado };
    return {
      pregunta: {
        titulo: '¿Cerrar la caja con estos datos?',
        texto: `No se puede deshacer, aunque puedes seguir vendiendo después con normalidad.${contando ? resumenDe(leido) : ''}`,
        seguir: 'Cerrar la caja',
      },
      cerrar: () => cerrar({ periodo: pendiente, datos: { efectivo_inicial: fondo, ...efectivo } }),
    };
  }

  // The order matters: the close-out is saved first, then the remembered count is dropped, the
  // parent refreshes, and the ticket comes last. If saving fails, the later steps are skipped and
  // the count stays for another try. Failures are caught here, as `Propuesta` expects.
  async function cerrar(listo: CierreListo) {
    try {
      const cierre = await cerrarUna(clienteApi, listo, notas);
      // Leaves alone a remembered count that belongs to another period.
      if (guardado?.clave === clave) guardar(null);
      await onCerrado();
      // Gives the reason when the ticket could not be printed, and something falsy when there is
      // nothing to tell.
      const porque = await imprimirAlCerrar(clienteApi, cierre);
      if (!porque) return;
      onAviso(
        `La caja se ha cerrado, pero no se ha podido imprimir el ticket: ${porque}. Puedes repetirlo con «Imprimir».`,
      );
    } catch (fallo) {
      onError(mensajeDeError(fallo));
    }
  }

  return (
    <Panel
      titulo="Cierre de caja"
      acciones={
        <Grupo
          etiqueta="Cómo contar la caja"
          opciones={MODOS_CONTEO}
          value={modo}
          onChange={(nuevo) => ponerModo(nuevo)}
        />
      }
      visor={
        <>
          <div className={estilos.cifras}>
            <Dato de="Debería haber" valor={eurosONada(esperado)} />
            {contando ? (
              <CifrasDeConteo {...leido} />
            ) : (
              <Dato de="Total contado" valor={eurosONada(contado)} />
            )}
            <AvisoDiferencia diferencia={diferencia} />
          </div>
          <BotonDeCierre preparar={preparar}>Cerrar caja</BotonDeCierre>
        </>
      }
    >
      <div ref={campos} className={estilos.dos}>
        <CampoImporte rotulo="Fondo de caja inicial (€)" value={fondoTexto} onChange={ponerFondo} />
        {contando ? (
          <CampoImporte
            rotulo={ROTULO_CAMBIO}
            value={conteo.cambio}
            onChange={(cambio) => cambiar({ cambio })}
          />
        ) : (
          <CampoImporte rotulo="Efectivo contado ahora (€)" value={totalTexto} onChange={ponerTotal} />
        )}
      </div>
      {contando && <ContarCaja escrito={conteo.escrito} onChange={(escrito) => cambiar({ escrito })} />}
      {contando && leido.errorDeCambio && (
        <p role="alert" className={estilos.mal}>
          {leido.errorDeCambio}
        </p>
      )}
      {fondo !== null && esperado !== null && (
        <DesgloseEsperado {...pendiente} {...pendiente.resumen} {...{ fondo, esperado, diferencia }} />
      )}
      <TurnosDiaNoche jornada={pendiente.jornada} {...pendiente.turnos} />
      <Campo rotulo="Observaciones (opcional)">
        <Entrada
          placeholder="p.ej. faltaban 5€ por un error al dar cambio"
          value={notas}
          onChange={(evento) => ponerNotas(evento.target.value)}
        />
      </Campo>
      <OpcionesDeTicket />
    </Panel>
  );
}

/**
 * Edits the shared report preferences directly, not state of this form. The second switch appears
 * only while printing at closing is on, since it has no meaning without it.
 */
function OpcionesDeTicket() {
  const [{ imprimirAlCerrar, conInformes }, cambiar] = usarPreferenciasInformes();
  return (
    <div className={estilos.dos}>
      <Interruptor activo={imprimirAlCerrar} alCambiar={(activo) => cambiar({ imprimirAlCerrar: activo })}>
        Imprimir el ticket al cerrar
      </Interruptor>
      {imprimirAlCerrar && (
        <Interruptor activo={conInformes} alCambiar={(activo) => cambiar({ conInformes: activo })}>
          Con los informes marcados en «Informes de cierre»
        </Interruptor>
      )}
    </div>
  );
}

const FALTA_EL_TOTAL = 'Indica el efectivo contado para poder cerrar la caja.';

/**
 * Wrong quantities are reported before an empty count, and the change is judged last, once there
 * is a count to judge it by. Null means nothing is missing.
 */
function faltaEnConteo({ mal, algo, errorDeCambio }: ConteoLeido): string | null {
  if (mal.length) return 'Las cantidades de billetes y monedas deben ser números enteros.';
  return algo ? errorDeCambio : 'Escribe cuántos billetes y monedas hay para poder cerrar la caja.';
}

/**
 * Added to the question only in the detailed mode, after `faltaEnConteo` has found nothing wrong.
 * The leading line break leaves a blank line between the question's text and the figures.
 */
const resumenDe = ({ contado, reparto }: ConteoLeido): string =>
  [
    '\n',
    `Contado: ${formatoEuros(contado)}`,
    `Cambio para abrir: ${formatoEuros(reparto?.apertura)}`,
    `Te llevas en billetes: ${formatoEuros(reparto?.retirado)}`,
  ].join('\n');
