/*
 * Lists the cash movements of the chosen days with their totals, and lets the user add, print or
 * delete one. The movements come from the server through `usarDatosDeDias`, are merged by
 * `apuntesDe` and sorted for the table, while the cash now in the till comes from `cajas`.
 * Choosing a type opens `ModalMovimiento`, which saves the movement and hands it to `alAnotar`;
 * that closes the form, reports the result, reloads and prints if asked. Outcomes of saving and
 * printing go to `mensaje`, while failures to load or delete go to the error band.
 */
import { Banknote, Minus, Plus, Printer, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { DiasDeCaja, MovimientoAnotado, TipoMovimiento } from '../../../../comun/tipos/caja.ts';
import { TODAS } from '../../../../comun/tipos/equipo.ts';
import { BandaDeError } from '../../../components/BandaDeError.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { type Columna, Tabla } from '../../../components/Tabla.tsx';
import { clases } from '../../../utils/clases.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import { fechaHoy } from '../../../utils/fechas.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { cuandoEn } from '../../../utils/rangoDeDias.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarError } from '../../../utils/usarError.ts';
import estilos from '../caja.module.css';
import { Dato, Panel, Resultado } from '../piezas.tsx';
import { conceptoMovimiento, entra, type Mensaje, porHora, sale, TICKET_ENVIADO } from '../textosCaja.ts';
import { type Cajas, EVENTOS_DE_MOVIMIENTOS } from '../usarCajas.ts';
import { usarDatosDeDias } from '../usarDatosDeDias.tsx';
import { type Apunte, apuntesDe, CLASES_MOVIMIENTO, importeConSigno } from './apuntes.ts';
import { ModalMovimiento } from './ModalMovimiento.tsx';

interface PropsDeMovimientos {
  filtro: DiasDeCaja;
  cajas: Cajas;
  onIrAHoy(): void;
  /**
   * Called after each movement added or deleted, so that the owner can renew figures this
   * component does not load; its promise is awaited together with the list.
   */
  onCambio(): Promise<unknown>;
}

/** The cash that went in and out of a till without being a sale. */
export function EntradasSalidasCaja({ filtro, cajas, onIrAHoy, onCambio }: PropsDeMovimientos) {
  const { datos, ...carga } = usarDatosDeDias(
    (api) => api.getMovimientosCaja(filtro),
    filtro,
    EVENTOS_DE_MOVIMIENTOS,
  );
  // Load errors and failed deletions share one band: the hook starts from the load error and
  // `eliminar` puts its own there.
  const { error, ponerError } = usarError(carga.error);
  // Doubles as the open state of the form: null means closed, a type means open for that type.
  const [tipo, ponerTipo] = useState<TipoMovimiento | null>(null);
  const [mensaje, ponerMensaje] = useState<Mensaje | null>(null);
  // Both reloads run at the same time, and the promise fails if either does.
  const recargar = () => Promise.all([carga.recargar(), onCambio()]);

  // The old message goes first, so the result of an earlier movement is not on show while a new
  // one is being written.
  function empezar(nuevo: TipoMovimiento) {
    ponerMensaje(null);
    ponerTipo(nuevo);
  }

  // Runs once the movement is already stored. The result is put on show before the reload and the
  // print begin, and neither is waited for, so a slow printer does not hold back the list.
  function alAnotar({ id, tipo, importe, cajon }: MovimientoAnotado, conTicket: boolean) {
    // A drawer that stayed shut turns the message into a bad one, yet the text still says the
    // movement was noted: the user has to use the key, not enter it again.
    const llave = cajon.abierto ? '' : `El cajón no se ha abierto (${cajon.error}): ábrelo con la llave. `;
    const hecho = {
      ok: cajon.abierto,
      texto: `${CLASES_MOVIMIENTO[tipo]} de ${formatoEuros(importe)} anotada. ${llave}`,
    };
    ponerTipo(null);
    ponerMensaje(hecho);
    // A movement just noted belongs to today, so a range that ended earlier would not show it.
    if (filtro.hasta < fechaHoy()) onIrAHoy();
    void recargar();
    if (conTicket) void imprimir(id, hecho);
  }

  // After saving, `alAnotar` passes its own message and the print result is added to it, so a
  // warning about the drawer survives a good print. From the row button there is nothing to keep
  // and the default applies. A failed print always gives a bad message, but the movement stays
  // stored.
  async function imprimir(id: number, { ok, texto }: Mensaje = { ok: true, texto: '' }) {
    try {
      await clienteApi.imprimirMovimientoCaja(id);
      ponerMensaje({ ok, texto: texto + TICKET_ENVIADO });
    } catch (fallo) {
      ponerMensaje({ ok: false, texto: `${texto}No se ha podido imprimir: ${mensajeDeError(fallo)}` });
    }
  }

  // Nothing is sent until the user confirms. The message is cleared only after the server has
  // deleted the movement, because it may speak of that very one; a failure leaves it and fills the
  // error band.
  async function eliminar(apunte: Apunte) {
    const titulo = `¿Eliminar la ${apunte.clase} «${conceptoMovimiento(apunte)}» de ${formatoEuros(apunte.importe)}?`;
    if (!(await preguntar({ titulo, seguir: 'Eliminar' }))) return;
    try {
      await clienteApi.eliminarMovimientoCaja(apunte.id);
      ponerMensaje(null);
      await recargar();
    } catch (fallo) {
      ponerError(mensajeDeError(fallo));
    }
  }

  const acciones: Columna<Apunte> = {
    id: 'acciones',
    titulo: 'Acciones',
    cifra: true,
    // Rows that came from opening the drawer, or that already belong to a close-out, get the
    // `invisible` class on the delete button instead of losing the button. Printing stays on offer
    // for each row.
    celda: (apunte) => (
      <span className={estilos.acciones}>
        <Boton
          icono={Printer}
          aria-label={`Imprimir el ticket: ${conceptoMovimiento(apunte)}`}
          title="Imprimir el ticket"
          onClick={() => imprimir(apunte.id)}
        />
        <Boton
          delicado
          tono="quita"
          icono={Trash2}
          className={clases((apunte.origen === 'cajon' || apunte.cierre_id !== null) && estilos.invisible)}
          aria-label={`Eliminar ${apunte.clase} ${conceptoMovimiento(apunte)}`}
          title="Eliminar"
          onClick={() => eliminar(apunte)}
        />
      </span>
    ),
  };
  // Looks only at the first day: a range that starts today has nothing earlier in it, so the text
  // can speak of today.
  const ninguno =
    filtro.desde === fechaHoy()
      ? 'Hoy todavía no hay entradas ni salidas de caja.'
      : 'No hay entradas ni salidas de caja en esos días.';
  // `apuntesDe` builds a new array, so sorting in place leaves the loaded data as it was; equal
  // times fall back to the id to keep a steady order. The empty text needs `datos`, so a failed
  // load does not claim that there are no movements. The cash figure shows "…" while the summary
  // of the tills is empty, rather than a zero that could be believed.
  return (
    <>
      <BandaDeError {...{ error, ponerError }} />
      <Resultado mensaje={mensaje} />
      <Panel
        titulo="Entradas y salidas"
        ayuda="Lo que entregan los repartidores ya está dentro de las ventas en efectivo: no suma al efectivo esperado."
        acciones={carga.refrescar}
        visor={
          <>
            <div role="status">
              <Dato
                className={estilos.mayor}
                de={tituloDeEfectivo(filtro.caja, cajas)}
                valor={cajas.resumen.length ? cajas.efectivoEn(filtro.caja) : '…'}
              />
            </div>
            <Dato de="Entradas" valor={entra(datos?.totalEntradas ?? 0)} />
            <Dato de="Salidas" valor={sale(datos?.totalSalidas ?? 0)} />
            <Dato de="Repartidores" valor={datos?.totalEntregas ?? 0} />
            <span className={estilos.acciones}>
              <Boton tecla icono={Plus} onClick={() => empezar('entrada')}>
                Entrada
              </Boton>
              <Boton tecla icono={Minus} onClick={() => empezar('salida')}>
                Salida
              </Boton>
            </span>
          </>
        }
      >
        <Tabla
          etiqueta="Movimientos"
          className={estilos.tabla}
          columnas={[...columnasDe(filtro, cajas), acciones]}
          filas={datos ? apuntesDe(datos).sort((a, b) => porHora(a, b) || a.id - b.id) : []}
          claveDeFila={({ id }) => id}
          vacia={carga.cargando ? 'Cargando…' : datos && ninguno}
        />
      </Panel>
      {tipo && (
        <ModalMovimiento
          {...{ tipo, cajas }}
          caja={filtro.caja}
          onAnotado={alAnotar}
          onCerrar={() => ponerTipo(null)}
        />
      )}
    </>
  );
}

/**
 * The till is named only where `conSelector` is set; otherwise the short title is enough. All
 * tills together are settled first, since `TODAS` is not a till to look up a name for.
 */
function tituloDeEfectivo(caja: string, { conSelector, nombreEquipo }: Cajas): string {
  if (caja === TODAS) return 'En todas las cajas ahora';
  return conSelector ? `En la caja «${nombreEquipo(caja)}» ahora` : 'En caja ahora';
}

const TONOS = { entrada: 'bien', salida: 'mal', entrega: 'enReparto' } as const;

/**
 * The till column appears only when all tills are listed together; with one till chosen it would
 * repeat the same name in each row. The title and text of the time column both come from
 * `cuandoEn`, so they follow the same range.
 */
function columnasDe(filtro: DiasDeCaja, { nombreEquipo }: Cajas): Columna<Apunte>[] {
  const cuando = cuandoEn(filtro);
  const deCaja: Columna<Apunte> = { id: 'caja', titulo: 'Caja', celda: ({ caja }) => nombreEquipo(caja) };
  return [
    {
      id: 'tipo',
      titulo: 'Tipo',
      celda: ({ clase }) => <Insignia tono={TONOS[clase]}>{CLASES_MOVIMIENTO[clase]}</Insignia>,
    },
    {
      id: 'concepto',
      titulo: 'Concepto',
      celda: (apunte) => (
        <>
          {conceptoMovimiento(apunte)}{' '}
          {apunte.origen === 'cajon' && (
            <Insignia icono={Banknote} title="Se anotó al abrir el cajón">
              Cajón
            </Insignia>
          )}
        </>
      ),
    },
    { id: 'importe', titulo: 'Importe', cifra: true, celda: (apunte) => <b>{importeConSigno(apunte)}</b> },
    { id: 'hora', titulo: cuando.titulo, celda: ({ created_at }) => cuando.texto(created_at) },
    {
      id: 'quien',
      titulo: 'Quién',
      // The driver comes before the user who wrote the movement down. When both are known the user
      // moves to the tooltip; with only one known, that name is shown and there is no tooltip.
      celda: ({ repartidor_nombre, usuario_nombre }) => (
        <span title={repartidor_nombre && usuario_nombre ? `Lo anotó ${usuario_nombre}` : undefined}>
          {repartidor_nombre || usuario_nombre || '—'}
        </span>
      ),
    },
    ...(filtro.caja === TODAS ? [deCaja] : []),
    { id: 'equipo', titulo: 'Equipo', celda: ({ equipo }) => nombreEquipo(equipo) },
    { id: 'nota', titulo: 'Nota', celda: ({ nota }) => nota || '—' },
  ];
}
