/*
 * Loads the same day for the tills in `cajas.paraCerrar`, turns what came and what was typed into
 * table rows, and closes the tills together after a single question. Rows are worked out anew on
 * each render by `estadoCajaParaCierre`, so the typed texts are the only editable state and the
 * figures follow from them. `preparar` checks the rows and gives `BotonDeCierre` a proposal, whose
 * `cerrar` sends the close-outs, shows the outcome and reloads. The note and coin count of one
 * till is done in a modal that writes back through the same `teclear` as the fields.
 */
import { useState } from 'react';
import { errorDeImporte, eurosSinSimbolo, formatoEuros } from '../../../../comun/dinero.ts';
import type { PeriodoPendiente } from '../../../../comun/tipos/caja.ts';
import { BandaDeError } from '../../../components/BandaDeError.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { type Columna, Tabla } from '../../../components/Tabla.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarError } from '../../../utils/usarError.ts';
import comunes from '../caja.module.css';
import { AperturasCajon } from '../movimientos/AperturasCajon.tsx';
import { Dato, Diferencia, Panel, Resultado } from '../piezas.tsx';
import { entra, eurosONada, type Mensaje, porHora, sale, sumar } from '../textosCaja.ts';
import { type Cajas, EVENTOS_DE_CAJA } from '../usarCajas.ts';
import { BotonDeCierre, type Propuesta } from './BotonDeCierre.tsx';
import { cerrarEnOrden, nombresDe } from './cerrar.ts';
import estilos from './cierre.module.css';
import {
  claveDePeriodo,
  estadoCajaParaCierre,
  type FilaDeCaja,
  prepararCierres,
  type Tecleado,
} from './cierres.ts';
import { ModalContarCaja } from './ModalContarCaja.tsx';
import { conteoSugerido } from './recuento.ts';

/**
 * Serves as both placeholder and accessible name, since the field has no visible label.
 */
const NOTAS = 'Notas del cierre (opcional)';

interface PropsDeTodas {
  fecha: string;
  cajas: Cajas;
  /**
   * Runs after an attempt to close, whether or not it went well, and is awaited together with this
   * screen's own reload.
   */
  onCambio(): Promise<unknown>;
}

/** One day of every till; today they are counted and closed in one go. */
export function CerrarTodasCajas({ fecha, cajas, onCambio }: PropsDeTodas) {
  // Part of the load's keys as well, so a change in the list of tills asks for the days again.
  const ids = cajas.paraCerrar.map(({ id }) => id);
  // One request per till, in parallel. `Promise.all` rejects as soon as one fails, so the table
  // never gets a partial set of tills from a load.
  const carga = usarDatos((api) => Promise.all(ids.map((id) => api.getCajaDia(fecha, id))), {
    claves: [fecha, ...ids],
    eventos: EVENTOS_DE_CAJA,
  });
  /** By period: what was typed for one that has been closed is never offered to the next. */
  const [tecleados, ponerTecleados] = useState<Record<string, Tecleado>>({});
  // A single text for the whole batch: `cerrarEnOrden` receives it once, along with the prepared
  // close-outs.
  const [notas, ponerNotas] = useState('');
  const [mensaje, ponerMensaje] = useState<Mensaje | null>(null);
  // Holds the till's id and not its row, because rows are rebuilt on each render and a stored one
  // would go stale.
  const [contando, contar] = useState<string | null>(null);
  // Empty until the load brings data, which also leaves the closing button without anything to
  // close.
  const filas = (carga.datos ?? []).map((dia) => estadoCajaParaCierre(dia, tecleados));
  const enConteo = filas.find(({ caja }) => caja === contando);

  // Merges a change into what is already typed for that period. Typing a float of "100" and then a
  // count of "250,50" keeps both. The functional update matters, since two changes made before a
  // render would otherwise overwrite each other. A till with no open period has no key to file the
  // text under, so the change is dropped.
  function teclear(periodo: PeriodoPendiente | null, cambio: Tecleado) {
    if (!periodo) return;
    const clave = claveDePeriodo(periodo);
    ponerTecleados((antes) => ({ ...antes, [clave]: { ...antes[clave], ...cambio } }));
  }

  // Called by the button on each press. Either the rows give a list of close-outs or an object
  // with `error`; in the second case the text is shown and nothing is proposed, so no question is
  // asked. A good result clears the message left by an earlier attempt.
  function preparar(): Propuesta | undefined {
    const cierres = prepararCierres(filas);
    ponerMensaje('error' in cierres ? { ok: false, texto: cierres.error } : null);
    if ('error' in cierres) return undefined;
    const nombres = nombresDe(cierres);
    const que = cierres.length === 1 ? `la caja «${nombres}»` : `estas ${cierres.length} cajas (${nombres})`;
    return {
      pregunta: { titulo: `¿Cerrar ${que}?`, texto: 'No se puede deshacer.', seguir: 'Cerrar' },
      // Works on the close-outs captured when the button was pressed, so the ones sent are the
      // ones named in the question.
      async cerrar() {
        const resultado = await cerrarEnOrden(clienteApi, cierres, notas);
        ponerMensaje(resultado);
        // Notes survive a failed attempt so they need not be typed again.
        if (resultado.ok) ponerNotas('');
        // Reloads after a failure too: the rows must show the state the server now has, whatever
        // the attempt achieved.
        await Promise.all([carga.recargar(), onCambio()]);
      },
    };
  }

  return (
    <div className={comunes.pila}>
      <BandaDeError {...usarError(carga.error)} />
      <Resultado mensaje={mensaje} />
      <Panel
        titulo="Todas las cajas"
        ayuda="Escribe el efectivo contado de cada una y ciérralas a la vez; cada caja queda con su propio cierre."
        visor={
          carga.datos?.[0]?.esHoy && (
            <>
              <Dato de="Debería haber" valor={sumar(filas, ({ esperado }) => esperado)} />
              <Entrada
                className={estilos.notas}
                aria-label={NOTAS}
                placeholder={NOTAS}
                value={notas}
                onChange={(evento) => ponerNotas(evento.target.value)}
              />
              <BotonDeCierre preparar={preparar} disabled={!filas.some(({ periodo }) => periodo)}>
                Cerrar todas las cajas
              </BotonDeCierre>
            </>
          )
        }
      >
        <Tabla
          etiqueta="Cajas"
          className={comunes.tabla}
          columnas={columnasDe(filas, { teclear, contar, elegir: cajas.elegir })}
          filas={filas}
          claveDeFila={({ caja }) => caja}
          vacia={carga.cargando && 'Cargando…'}
        />
        {carga.datos && (
          <AperturasCajon
            aperturas={filas.flatMap(({ aperturas }) => aperturas).sort(porHora)}
            nombreEquipo={cajas.nombreEquipo}
          />
        )}
      </Panel>
      {enConteo?.periodo && (
        <ModalContarCaja
          nombre={enConteo.nombre}
          inicial={enConteo.tecleado.conteo ?? conteoSugerido(enConteo.periodo)}
          onCerrar={() => contar(null)}
          onAceptar={(conteo, contado) => {
            // Both go in one change: the count, so that the modal can reopen with it, and its
            // total as text, because the field edits text and not cents.
            teclear(enConteo.periodo, { conteo, contado: eurosSinSimbolo(contado) });
            contar(null);
          }}
        />
      )}
    </div>
  );
}

/**
 * What the cells can do to the screen's state; passed in so that the columns can be built by a
 * plain function outside the component.
 */
interface Mandos {
  teclear(periodo: PeriodoPendiente | null, cambio: Tecleado): void;
  contar(caja: string): void;
  elegir(caja: string): void;
}

/**
 * Builds the columns afresh from the current rows, since the footers hold totals of them.
 */
function columnasDe(
  filas: readonly FilaDeCaja[],
  { teclear, contar, elegir }: Mandos,
): Columna<FilaDeCaja>[] {
  // A money column whose footer adds up the same field its cells show. With 12000 and 8050 cents
  // in two tills, the footer formats 20050. The `texto` function formats cells and footer alike,
  // so entries and withdrawals keep their own style in both.
  const sumada = (
    id: 'efectivo' | 'tarjeta' | 'entradas' | 'salidas',
    titulo: string,
    texto: (centimos: number) => string,
  ): Columna<FilaDeCaja> => ({
    id,
    titulo,
    cifra: true,
    celda: (fila) => texto(fila[id]),
    pie: texto(sumar(filas, (fila) => fila[id])),
  });
  return [
    {
      id: 'caja',
      titulo: 'Caja',
      pie: 'Total',
      // The name is a button that goes to that till alone, by way of `cajas.elegir`.
      celda: ({ caja, nombre }) => (
        <Boton
          tono="llano"
          className={estilos.nombre}
          title="Ver solo esta caja"
          onClick={() => elegir(caja)}
        >
          {nombre}
        </Boton>
      ),
    },
    { id: 'estado', titulo: 'Estado', celda: ({ estado }) => estado },
    sumada('efectivo', 'Efectivo', formatoEuros),
    sumada('tarjeta', 'Tarjeta', formatoEuros),
    sumada('entradas', 'Entradas', entra),
    sumada('salidas', 'Salidas', sale),
    {
      id: 'fondo',
      titulo: 'Fondo (€)',
      cifra: true,
      // An open period gives an editable field, and a till without one just the figure. The field
      // shows `fondoTexto`, the raw text, so a half-written amount is not rewritten under the
      // user's fingers; `fondo` is null when that text is not an amount, which marks the field and
      // shows the warning.
      celda: ({ periodo, nombre, fondo, fondoTexto }) =>
        periodo ? (
          <>
            <EntradaNumero
              className={estilos.fondo}
              aria-label={`Fondo inicial de ${nombre}`}
              error={fondo === null}
              value={fondoTexto}
              onChange={(texto) => teclear(periodo, { fondo: texto })}
              seReemplaza
            />
            {fondo === null && <p className={estilos.mal}>No es un importe</p>}
          </>
        ) : (
          eurosONada(fondo)
        ),
    },
    {
      id: 'esperado',
      titulo: 'Debería haber',
      cifra: true,
      celda: ({ esperado }) => <b>{eurosONada(esperado)}</b>,
      pie: formatoEuros(sumar(filas, ({ esperado }) => esperado)),
    },
    {
      id: 'contado',
      titulo: 'Contado (€)',
      cifra: true,
      // Typing a total by hand also discards the note and coin count, because the two could no
      // longer be trusted to agree. The «Contar» button then stops looking pressed, and the modal
      // opens again from the suggested count.
      celda: ({ periodo, caja, nombre, actividad, contado, tecleado }) =>
        periodo ? (
          <span className={comunes.acciones}>
            <EntradaNumero
              className={estilos.contado}
              aria-label={`Efectivo contado de ${nombre}`}
              placeholder={actividad ? '0,00' : 'Sin movimientos'}
              error={errorDeImporte(tecleado.contado)}
              value={tecleado.contado ?? ''}
              onChange={(texto) => teclear(periodo, { contado: texto, conteo: undefined })}
            />
            <Boton
              title="Contar por billetes y monedas"
              pulsado={Boolean(tecleado.conteo)}
              onClick={() => contar(caja)}
            >
              Contar
            </Boton>
          </span>
        ) : (
          eurosONada(contado)
        ),
    },
    {
      id: 'diferencia',
      titulo: 'Diferencia',
      cifra: true,
      // Null means there is no difference to tell, which is not the same as a difference of zero,
      // so it gets a dash.
      celda: ({ diferencia }) => (diferencia === null ? '—' : <Diferencia centimos={diferencia} />),
    },
  ];
}
