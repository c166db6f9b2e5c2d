/*
 * Draws the order board: tabs, search, totals, the content of the active tab and its dialogs. Live
 * data comes from usarTablero and passes through usarQuieto before it is drawn, while handlers act
 * on the live object. usarPedidosDePestana then splits the orders into what the tab shows, counts
 * and totals. Cards get their handlers in one bundle, manos, and whatever needs a question first
 * sets dialogo, which DialogosDeTablero resolves. Two tabs, repartos and repartidores, bring their
 * own content in place of the columns.
 */
import { LayoutGrid, Rows3, Trash2 } from 'lucide-react';
import { useMemo, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Grupo } from '../../components/Grupo.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import { clases } from '../../utils/clases.ts';
import { fechaHoy } from '../../utils/fechas.ts';
import { guardarTextoLocal, leerTextoLocal } from '../../utils/memoria.ts';
import { filtrarPedidos } from '../../utils/pedido/busquedaPedidos.ts';
import { esperaEnKiosko } from '../../utils/pedido/mesas.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { usarFijas } from '../../utils/usarFijas.ts';
import { usarSegunLaHora } from '../../utils/usarSegunLaHora.ts';
import { PestanaRepartidores } from '../Repartidores/PestanaRepartidores.tsx';
import { RepartosTab } from '../Repartidores/RepartosTab.tsx';
import type { RespuestaWeb } from './accionesDePedido.ts';
import { peticionDeBorrado } from './borrados/peticionDeBorrado.ts';
import estilos from './PedidosScreen.module.css';
import { BuscadorTablero } from './tablero/BuscadorTablero.tsx';
import { Columnas, EsperaDeKiosko } from './tablero/Columnas.tsx';
import { type Dialogo, DialogosDeTablero } from './tablero/DialogosDeTablero.tsx';
import { EstadoTelefono } from './tablero/EstadoTelefono.tsx';
import { conCambios, type Novedades, porNovedad } from './tablero/novedades.ts';
import { PestanasTablero } from './tablero/PestanasTablero.tsx';
import { type Columna, cuentaEnPestana, esDeHoy, esDeReparto, type Pestana } from './tablero/pestanas.ts';
import { usarNovedades } from './tablero/usarNovedades.ts';
import { usarPestanas } from './tablero/usarPestanas.ts';
import { usarQuieto } from './tablero/usarQuieto.ts';
import { usarTablero } from './tablero/usarTablero.ts';

const CLAVE_VISTA = 'pedidos_vista';
const VISTAS = [
  {
    value: 'cuadricula',
    label: 'Comandas en cuadrícula (varias por fila)',
    icono: LayoutGrid,
    soloIcono: true,
  },
  {
    value: 'lineas',
    label: 'Comandas en líneas (una por fila, a todo el ancho)',
    icono: Rows3,
    soloIcono: true,
  },
];

/** Every open order, live: in tabs by place, channel and kitchen, and in columns by state. */
export function PedidosScreen() {
  const vivo = usarTablero();
  const { acciones } = vivo;
  const dePestanas = usarPestanas();
  const { activa } = dePestanas;
  // From here on, what is drawn reads quieto and what is done goes to vivo. alTocar is bound to
  // the pointer on the content area only, so touching the tabs or the tools does not reach it. The
  // error goes through the same object as the orders, so the band and the list come from one
  // state.
  const [quieto, alTocar] = usarQuieto({
    ...vivo.datos,
    error: vivo.error,
    novedades: usarNovedades(vivo, activa),
  });
  const { pedidos, anteriores, repartidores, fondoDiario, avisoMinutos, cargado, error, novedades } = quieto;
  // One search for each tab, by its id: going to another tab and back finds the text again. It
  // lasts as long as the screen is mounted.
  const [busquedas, ponerBusquedas] = useState<Record<string, string>>({});
  // Anything stored other than 'lineas', including nothing, gives the grid.
  const [vista, ponerVista] = useState<string>(() =>
    leerTextoLocal(CLAVE_VISTA) === 'lineas' ? 'lineas' : 'cuadricula',
  );
  const [dialogo, abrir] = useState<Dialogo | null>(null);
  const [bien, ponerBien] = useState('');
  /** Counts the deletions and their undoings: each starts the tab's content afresh. */
  const [barridos, ponerBarridos] = useState(0);
  const sinPapelera = usarImpedimento('GET', '/api/pedidos/borrados');

  const busqueda = busquedas[activa.id] ?? '';
  const { cuentaDe, vistos, enEspera, finalizados } = usarPedidosDePestana(
    pedidos,
    novedades,
    activa,
    busqueda,
  );
  // The handlers that every card receives, passed through usarFijas as one bundle. Opening,
  // answering or moving an order first marks it as attended in novedades, so a new handler that
  // deals with an order should do the same.
  const manos = usarFijas({
    onEditar(pedido: PedidoListado) {
      vivo.novedades.atender(pedido);
      vivo.tablero.abrir(pedido);
    },
    // The answer is not sent here: this only opens the dialog with the chosen modo.
    onResponder(pedido: PedidoListado, modo: RespuestaWeb) {
      vivo.novedades.atender(pedido);
      abrir({ tipo: 'web', pedido, modo });
    },
    ejecutar: acciones.ejecutar,
    // Returns the promise of the move, so the caller can wait for it.
    mover(pedido: PedidoListado, columna: Columna, pestana: Pestana) {
      vivo.novedades.atender(pedido);
      return acciones.mover(pedido, columna, pestana);
    },
  });
  // Nothing is deleted yet: it opens the dialog with the request that peticionDeBorrado builds
  // from the chosen orders, the place to name and the whole list. It needs the full pedidos and
  // not just those on show, as a search may be hiding some.
  const borrar = (suyos: Parameters<typeof peticionDeBorrado>[0], donde: string) =>
    abrir({ tipo: 'borrar', ...peticionDeBorrado(suyos, donde, pedidos) });
  // The columns know only their own name; the tab's title is added here for the text of the
  // question.
  const onBorrar = (suyos: readonly PedidoListado[], columna: string) =>
    borrar(suyos, `la columna «${columna}» de ${activa.titulo}`);

  return (
    <section className={clases('kds-screen', estilos.pantalla)}>
      <PestanasTablero {...dePestanas} cuentaDe={cuentaDe} />
      <div className={estilos.herramientas}>
        <EstadoTelefono />
        <BuscadorTablero
          key={activa.id}
          texto={busqueda}
          resultados={esDeReparto(activa) ? null : vistos.length}
          onCambiar={(texto) => ponerBusquedas({ ...busquedas, [activa.id]: texto })}
        />
        {!esDeReparto(activa) && (
          <>
            <p className={estilos.finalizados} title="Finalizados hoy">
              <span>Finalizados hoy</span>
              <span>Hoy</span> <b>{finalizados.length}</b> ·{' '}
              <b>{formatoEuros(finalizados.reduce((suma, { total }) => suma + total, 0))}</b>
            </p>
            <Grupo
              etiqueta="Cómo se ven las comandas"
              opciones={VISTAS}
              value={vista}
              onChange={(nueva) => {
                ponerVista(nueva);
                // Stored on the device at the moment of choosing, to be read by the initial state
                // on the next mounting.
                guardarTextoLocal(CLAVE_VISTA, nueva);
              }}
            />
          </>
        )}
        <Boton
          icono={Trash2}
          title="Pedidos borrados: ver lo que se ha borrado y recuperarlo si hace falta"
          aria-label="Pedidos borrados"
          impedido={sinPapelera}
          onClick={() => abrir({ tipo: 'borrados' })}
        >
          Borrados
        </Boton>
      </div>
      {bien && (
        <Banda tipo="bien" alCerrar={() => ponerBien('')}>
          {bien}
        </Banda>
      )}
      {error && (
        <Banda tipo="mal" alCerrar={acciones.quitarError}>
          {error}
        </Banda>
      )}
      <div key={`${activa.id} ${barridos}`} className={estilos.contenido} onPointerDown={alTocar}>
        <EsperaDeKiosko pedidos={enEspera} {...{ manos, onBorrar }} />
        {activa.id === 'repartos' ? (
          <RepartosTab
            busqueda={busqueda}
            onEditar={(id) => acciones.ejecutar(() => acciones.abrirPorId(id))}
            onBorrar={(suyos) => borrar(suyos, 'la lista de Repartos')}
          />
        ) : !cargado && !error ? (
          <Vacio cargando>Cargando los pedidos…</Vacio>
        ) : activa.id === 'repartidores' ? (
          <PestanaRepartidores
            ejecutar={acciones.ejecutar}
            onCambio={acciones.cargarDeFondo}
            onEditar={manos.onEditar}
            {...{ pedidos, repartidores, fondoDiario, avisoMinutos, busqueda, onBorrar }}
          />
        ) : (
          <Columnas
            pestana={activa}
            pedidos={vistos}
            enLineas={vista === 'lineas'}
            buscando={busqueda.trim() !== ''}
            onVerMas={acciones.verMasAntiguos}
            {...{ anteriores, novedades, manos, onBorrar }}
          />
        )}
      </div>
      <DialogosDeTablero
        {...{ vivo, dialogo }}
        pestana={activa}
        onCerrar={() => abrir(null)}
        onBarrido={(texto) => {
          ponerBien(texto);
          // The counter is part of the content's key: on the kiosko tab it goes from «kiosko 0» to
          // «kiosko 1», so React discards that subtree and mounts a new one. State held inside it
          // is lost, while searches, view and dialog live in this component and survive.
          ponerBarridos((antes) => antes + 1);
          // Reads the orders again through ejecutar, with its promise deliberately not awaited:
          // the message and the fresh content do not wait for the server.
          void acciones.ejecutar(acciones.cargar);
        }}
      />
    </section>
  );
}

/**
 * Derives everything the active tab needs in one pass. The search narrows vistos and enEspera but
 * neither the tab counts nor finalizados, so «Finalizados hoy» keeps its number and its sum while
 * someone types.
 */
function usarPedidosDePestana(
  pedidos: readonly PedidoListado[],
  novedades: Novedades,
  activa: Pestana,
  busqueda: string,
) {
  // The day is a dependency of the memo below, so the counts and today's finished orders are
  // worked out again when it changes, even if no order does.
  const hoy = usarSegunLaHora(fechaHoy);
  return useMemo(() => {
    // Orders waiting at the kiosk are taken out before anything else: they are in no column and no
    // count, and appear only in enEspera on the kiosko tab.
    const enMarcha = pedidos.filter((pedido) => !esperaEnKiosko(pedido));
    const contados = enMarcha.filter((pedido) => cuentaEnPestana(pedido, hoy));
    // An order belongs to the active tab if it matches it or if novedades holds changes for it.
    // The second part keeps a changed order in view though it may no longer match.
    const esSuyo = (pedido: PedidoListado) => activa.coincide(pedido) || conCambios(novedades, pedido);
    const suyos = porNovedad(enMarcha.filter(esSuyo), novedades);
    return {
      // The active tab counts with esSuyo, so its number also includes the orders kept for their
      // changes; other tabs use their plain match. With 4 matching and 1 kept, all countable, the
      // active tab says 5.
      cuentaDe: (pestana: Pestana) =>
        contados.filter(pestana.id === activa.id ? esSuyo : pestana.coincide).length,
      vistos: filtrarPedidos(suyos, busqueda),
      enEspera: activa.id === 'kiosko' ? filtrarPedidos(pedidos.filter(esperaEnKiosko), busqueda) : [],
      finalizados: suyos.filter((pedido) => pedido.estado === 'entregado' && esDeHoy(pedido, hoy)),
    };
  }, [pedidos, novedades, activa, busqueda, hoy]);
}
