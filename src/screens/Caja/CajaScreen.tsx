/*
 * Puts together the till screen: the chosen till, days and view decide which content is drawn
 * below the header. `usarCajas` gives the tills and `usarDias` the days; from both comes the
 * request for one till's day, whose answer says whether its period is open. That result goes down
 * to the view of the day, which reports back through callbacks: reopening a period, a close-out,
 * an error or a notice. After a change in the cash, `recargar` asks again for both the day and the
 * tills, as the two are shown together.
 */
import { Banknote, Lock, LockOpen, Printer } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { TODAS } from '../../../comun/tipos/equipo.ts';
import { Banda } from '../../components/Banda.tsx';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Boton } from '../../components/Boton.tsx';
import { ModalAbrirCajon } from '../../components/caja/ModalAbrirCajon.tsx';
import { FiltroDias } from '../../components/FiltroDias.tsx';
import { Grupo } from '../../components/Grupo.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { Pestanas } from '../../components/Pestanas.tsx';
import piezas from '../../estilos/piezas.module.css';
import { recordarEstado } from '../../utils/memoria.ts';
import { esRango } from '../../utils/rangoDeDias.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarError } from '../../utils/usarError.ts';
import estilos from './caja.module.css';
import { CerrarTodasCajas } from './cierre/CerrarTodasCajas.tsx';
import { claveDePeriodo, periodoDe } from './cierre/cierres.ts';
import { ListaCierres } from './cierre/ListaCierres.tsx';
import { EfectivoPorCaja } from './EfectivoPorCaja.tsx';
import { InvitacionesConsumo } from './InvitacionesConsumo.tsx';
import { ModalInformesCierre } from './informes/ModalInformesCierre.tsx';
import { AperturasDeDias } from './movimientos/AperturasCajon.tsx';
import { EntradasSalidasCaja } from './movimientos/EntradasSalidasCaja.tsx';
import { DosColumnas } from './piezas.tsx';
import { ResumenDiaCaja } from './resumen/ResumenDiaCaja.tsx';
import { type Cajas, EVENTOS_DE_CAJA, usarCajas } from './usarCajas.ts';
import { usarDias } from './usarDias.ts';
import { VistaDeDia } from './VistaDeDia.tsx';

const PESTANAS_CAJA = [
  { value: 'caja', label: 'Caja' },
  { value: 'movimientos', label: 'Entradas y salidas' },
  { value: 'invitaciones', label: 'Invitaciones y consumo' },
  { value: 'resumen', label: 'Resumen del día' },
] as const;

/**
 * Taken from the tabs, so that a new tab is also a valid view without a second list to maintain.
 */
const VISTAS = PESTANAS_CAJA.map(({ value }) => value);

/**
 * Each entry is spread as the props of the badge, and that is why its text is called `children`.
 */
const ESTADOS_CAJA = {
  abierto: { tono: 'abierta', icono: LockOpen, children: 'Caja abierta' },
  cerrado: { tono: 'cerrada', icono: Lock, children: 'Caja cerrada' },
  sin_cierre: { tono: 'ojo', children: 'Sin cierre' },
} as const;

/** One till or all of them, on one day or several: their cash, their movements and their close-outs. */
export function CajaScreen() {
  // The view is remembered under its own key and starts at 'caja'.
  const [vista, ponerVista] = recordarEstado('caja_vista', 'caja', VISTAS);
  const cajas = usarCajas();
  const { elegida, todas, nombreEquipo } = cajas;
  const { hoy, dias, elegirDias, irAHoy } = usarDias();
  // Without a chosen till no request is made and the data are undefined. Only the last of the
  // chosen days is asked for, since the answer is used in the view of a single day. The keys are
  // the two values that the request depends on.
  const carga = usarDatos(async (api) => (elegida ? api.getCajaDia(dias.hasta, elegida) : undefined), {
    claves: [dias.hasta, elegida],
    eventos: EVENTOS_DE_CAJA,
  });
  // One banner serves both sources; when both fail, the error of the day is the one shown.
  const { error, ponerError } = usarError(carga.error || cajas.error);
  const [aviso, ponerAviso] = useState('');
  // A single state for both dialogs, so they can never be open at once.
  const [dialogo, abrir] = useState<'cajon' | 'informes' | null>(null);
  /** The period after today's close-out that the user has opened. */
  const [reabierto, reabrir] = useState('');

  // At midnight today's data stay until the new day's come: somebody may be in the middle of a count.
  const sigueValiendo = carga.datos?.caja === elegida && carga.datos.esHoy && dias.hasta === hoy;
  // Data that are not up to date are kept only if they belong to the same till, were today's when
  // they came and the screen is still on today. Changing till or going to another day drops them,
  // so one till's figures are not shown under another's name.
  const dia = carga.alDia || sigueValiendo ? carga.datos : undefined;
  const periodo = dia && periodoDe(dia);
  // The period counts as open if the day says so or if the user has reopened this very one. What
  // is kept is the key of the period and not a yes or no, so a reopening stops counting once the
  // key is a different one. Without data or without a period it is not open.
  const abierto =
    periodo && (dia.estado === 'abierto' || reabierto === claveDePeriodo(periodo)) ? periodo : null;
  // May be undefined while no till is chosen; then there is no content and the reports button is
  // disabled.
  const caja = todas ? TODAS : elegida;
  // Both are needed: a movement changes the day of the till and also the balances that the list of
  // tills shows.
  const recargar = () => Promise.all([carga.recargar(), cajas.recargar()]);
  const efectivo = <EfectivoPorCaja cajas={cajas} />;

  // The order of the checks matters: first the views with their own tab, then several days, then
  // all the tills, and what is left is one till on one day. The parameter hides the outer `caja`
  // and is surely a string here. Using the till as key mounts the content anew when it changes, so
  // that nothing half written for one till stays for another.
  function contenido(caja: string) {
    const filtro = { ...dias, caja };
    // Takes the days and all the tills instead of the filter: the summary does not follow the
    // chosen till, and its selector is hidden in this view.
    if (vista === 'resumen') return <ResumenDiaCaja dias={dias} cajas={cajas} />;
    if (vista === 'invitaciones') return <InvitacionesConsumo key={caja} {...{ filtro, nombreEquipo }} />;
    if (vista === 'movimientos') {
      return <EntradasSalidasCaja key={caja} {...{ filtro, cajas }} onIrAHoy={irAHoy} onCambio={recargar} />;
    }
    // Over several days there is no single period to count, so the close-outs are listed instead.
    // The list has the days as its key and starts afresh when they change. The cash of each till
    // goes at the side only when one till is chosen.
    if (esRango(dias)) {
      return (
        <DosColumnas
          key={caja}
          lado={
            <>
              {!todas && efectivo}
              <AperturasDeDias {...{ filtro, nombreEquipo }} />
            </>
          }
        >
          <ListaCierres key={`${dias.desde}|${dias.hasta}`} {...{ filtro, nombreEquipo }} onIrAHoy={irAHoy} />
        </DosColumnas>
      );
    }
    // Today's key is the word 'hoy' and not the date: at midnight the date changes but the key
    // does not, so the component stays mounted and a count in progress is not lost.
    if (todas) {
      return (
        <CerrarTodasCajas
          key={dias.hasta === hoy ? 'hoy' : dias.hasta}
          fecha={dias.hasta}
          cajas={cajas}
          onCambio={recargar}
        />
      );
    }
    // The till is part of the key, so changing it starts from scratch; today keeps the fixed word
    // for the same reason as above. `dia` may be undefined while loading or after a failure, and
    // `fallo` lets the view tell the two apart.
    return (
      <VistaDeDia
        key={`${caja}|${dias.hasta === hoy ? 'hoy' : dias.hasta}`}
        {...{ dia, abierto, efectivo, nombreEquipo }}
        fallo={Boolean(carga.error)}
        onReabrir={reabrir}
        onCerrado={recargar}
        onError={ponerError}
        onAviso={ponerAviso}
      />
    );
  }

  // The hidden blocks stay in the tree and are only marked with `data-oculto`. The `|| undefined`
  // takes the attribute away when it is not needed, since React would write a false one as "false"
  // and a selector on its presence would still match.
  return (
    <section className={piezas.columnaPantalla}>
      <header className={piezas.cabeza}>
        <h1>Caja</h1>
        {cajas.conSelector && <SelectorDeCaja cajas={cajas} oculto={vista === 'resumen'} />}
        <FiltroDias valor={dias} onChange={elegirDias} tituloQuitar="Volver a hoy" />
        <div className={estilos.alFinal} data-oculto={vista !== 'caja' || undefined}>
          {dias.hasta === hoy && (
            <Boton
              icono={Banknote}
              disabled={todas || !elegida}
              title={
                todas
                  ? 'Elige una caja para abrir su cajón'
                  : 'Abre el cajón: antes te pregunta el motivo y queda registrado en Caja'
              }
              onClick={() => abrir('cajon')}
            >
              Abrir cajón
            </Boton>
          )}
        </div>
      </header>
      <div className={piezas.cabeza}>
        <Pestanas
          etiqueta="Caja"
          opciones={PESTANAS_CAJA}
          value={vista}
          onChange={(nueva) => ponerVista(nueva)}
        />
        <Boton
          tono="llano"
          icono={Printer}
          className={estilos.informes}
          title="Arqueo, ventas por salones, horas, artículos y familias, y anulaciones"
          disabled={!caja}
          onClick={() => abrir('informes')}
        >
          Informes de cierre
        </Boton>
        <div className={estilos.alFinal} data-oculto={vista !== 'caja' || undefined}>
          {dia && !todas && !esRango(dias) && (
            <Insignia {...ESTADOS_CAJA[abierto ? 'abierto' : dia.estado]} />
          )}
        </div>
      </div>
      {vista !== 'resumen' && <BandaDeError {...{ error, ponerError }} />}
      {vista !== 'resumen' && aviso && (
        <Banda tipo="ojo" acciones={<Boton onClick={() => ponerAviso('')}>Entendido</Boton>}>
          {aviso}
        </Banda>
      )}
      {vista === 'caja' && !todas && <SinCerrar cajas={cajas} enHoy={dias.desde === hoy} onIrAHoy={irAHoy} />}
      {caja && contenido(caja)}
      {dialogo === 'cajon' && elegida && (
        <ModalAbrirCajon caja={elegida} onCerrar={() => abrir(null)} onAbierto={recargar} />
      )}
      {dialogo === 'informes' && caja && (
        <ModalInformesCierre
          caja={caja}
          nombreCaja={todas ? 'todas' : nombreEquipo(caja)}
          onCerrar={() => abrir(null)}
        />
      )}
    </section>
  );
}

/**
 * 'Todas' is offered only from two tills on, as with one it would be the same choice. It is marked
 * as chosen through `todas`, before looking at `elegida`.
 */
function SelectorDeCaja({ cajas, oculto }: { cajas: Cajas; oculto: boolean }) {
  // The till of this device carries "(esta)" after its name, so it can be told apart in the list.
  const opciones = cajas.lista.map(({ id, nombre }) =>
    id === cajas.deEsteEquipo
      ? { value: id, label: `${nombre} (esta)`, title: 'La caja de este equipo' }
      : { value: id, label: nombre },
  );
  return (
    <div data-oculto={oculto || undefined} className={estilos.selector}>
      <Grupo
        etiqueta="Caja seleccionada"
        opciones={opciones.length > 1 ? [...opciones, { value: TODAS, label: 'Todas' }] : opciones}
        value={cajas.todas ? TODAS : (cajas.elegida ?? '')}
        onChange={cajas.elegir}
      />
    </div>
  );
}

/** The tills that no longer show in the selector and still hold money. */
function SinCerrar({ cajas, enHoy, onIrAHoy }: { cajas: Cajas; enHoy: boolean; onIrAHoy(): void }) {
  // The button is disabled only when that till is already the chosen one and the days start today,
  // because then it would lead nowhere.
  return cajas.fueraDeLista.map(({ caja, nombre, motivo, efectivoEsperado }) => (
    <Banda
      key={caja}
      tipo="ojo"
      acciones={
        <Boton
          disabled={enHoy && caja === cajas.elegida}
          onClick={() => {
            // Both steps are needed: choosing the till alone would leave the screen on the days
            // being looked at, and the cash still to be closed is today's.
            cajas.elegir(caja);
            onIrAHoy();
          }}
        >
          Ver y cerrar
        </Boton>
      }
    >
      <b>{nombre}</b> ({motivo === 'baja' ? 'dado de baja' : 'sin caja'}) tiene la caja sin cerrar: debería
      haber <b>{formatoEuros(efectivoEsperado)}</b>.
    </Banda>
  ));
}
