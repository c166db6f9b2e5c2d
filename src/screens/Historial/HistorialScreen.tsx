/*
 * Lists the orders of a range of days, optionally from one origin, with their count and the amount
 * billed. Days, origin and row limit make up the query, and a change in the orders loads it again
 * in the background. Each answer carries the key of the filters it was asked with, and the render
 * compares that key with the current one to decide whether the rows may stay while a load is
 * running. The CSV export takes the days alone, without the origin or the limit.
 */
import { type ComponentProps, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import {
  type EstadoPedido,
  ETIQUETAS_ORIGEN,
  type FilaDeHistorial,
  type OrigenPedido,
} from '../../../comun/tipos/pedido.ts';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Boton } from '../../components/Boton.tsx';
import { BotonExportar } from '../../components/BotonExportar.tsx';
import { BotonRefrescar } from '../../components/BotonRefrescar.tsx';
import { Campo } from '../../components/Campo.tsx';
import { CamposDeDias } from '../../components/CamposDeDias.tsx';
import { Cifra } from '../../components/Cifra.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { type OpcionDeSelector, SelectorTactil } from '../../components/SelectorTactil.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import piezas from '../../estilos/piezas.module.css';
import { fechaHoy } from '../../utils/fechas.ts';
import { cuandoEn, type RangoDeDias } from '../../utils/rangoDeDias.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarAvisoDeCambios } from '../../utils/servidor/usarAvisoDeCambios.ts';
import { usarConsulta } from '../../utils/servidor/usarConsulta.ts';
import { TANDA } from '../../utils/usarTandas.ts';
import estilos from './HistorialScreen.module.css';
import {
  clienteDePedido,
  ETIQUETAS_ESTADO_PEDIDO,
  notasDeTipo,
  resumenProductosPedido,
  tipoDePedido,
} from './textosHistorial.ts';

/**
 * The blank value stands for every origin. The list is typed with "as const" so that each value
 * also serves as a key of the labels.
 */
const ORIGENES: OpcionDeSelector<OrigenPedido | ''>[] = [
  { value: '', label: 'Todos' },
  ...(['web', 'retell', 'kiosko', 'camarero', 'tpv'] as const).map((value) => ({
    value,
    label: ETIQUETAS_ORIGEN[value],
  })),
];

const SIN_PEDIDOS = { pedidos: [], cuantos: 0, facturado: 0 };

/**
 * A function, so that today is worked out on each call: on a screen left open past midnight, the
 * "Hoy" button gives the new day.
 */
const soloHoy = () => ({ desde: fechaHoy(), hasta: fechaHoy() });

/** Every order that was made in some days, in any state. */
export function HistorialScreen() {
  const [dias, ponerDias] = useState(soloHoy);
  const [origen, ponerOrigen] = useState<OrigenPedido | ''>('');
  const [limite, ponerLimite] = useState(TANDA);
  const filtros = { ...dias, origen };
  // The limit is left out of this key on purpose. Asking for more rows keeps the key, so the
  // present ones stay in view during the load; another origin changes it, and the table empties
  // until its answer comes.
  const de = JSON.stringify(filtros);
  const consulta = { ...filtros, limite };
  // The key is the one from the render that made the request, so the answer is tagged with the
  // filters it was asked for and not with those chosen since.
  const { datos, cargando, error, cargar, ponerError } = usarConsulta(
    async (api) => ({ de, ...(await api.getHistorial(consulta)) }),
    consulta,
  );
  usarAvisoDeCambios([], () => cargar('deFondo'), ['pedido:nuevo', 'pedido:actualizado', 'pedido:eliminado']);
  // Orders of other days must not stand under the new ones, however long these take.
  const { pedidos, cuantos, facturado } = (!cargando || datos?.de === de) && datos ? datos : SIN_PEDIDOS;
  // Gives the title and the format of the first column to suit the days, which is why that column
  // is built in the render and the others are not.
  const cuando = cuandoEn(dias);

  // New days start again from the first limit, so one that was doubled several times for a long
  // range is not carried over to the next.
  function elegirDias(nuevos: RangoDeDias) {
    ponerDias(nuevos);
    ponerLimite(TANDA);
  }

  // Seeing more doubles the limit and asks for the list again from its start, instead of adding a
  // page: with 130 orders and 100 shown, 30 are missing and the next request covers them. The text
  // for an empty range is given only once there is data, so a first load that failed is not
  // presented as days without orders.
  return (
    <section className={piezas.columnaPantalla}>
      <header className={piezas.cabeza}>
        <h1 className={piezas.estira}>Historial de pedidos</h1>
        <BotonRefrescar disabled={cargando} onClick={() => cargar('pedida')} />
        <BotonExportar tono="lleno" pedir={() => clienteApi.getCsvHistorial(dias)} ponerError={ponerError}>
          Exportar CSV
        </BotonExportar>
      </header>
      <div className={piezas.cabeza}>
        <CamposDeDias valor={dias} onChange={elegirDias} />
        <Boton onClick={() => elegirDias(soloHoy())}>Hoy</Boton>
        <Campo rotulo="Origen" className={estilos.origen}>
          <SelectorTactil ariaLabel="Origen" value={origen} onChange={ponerOrigen} opciones={ORIGENES} />
        </Campo>
      </div>
      <BandaDeError error={error} ponerError={ponerError} />
      <div className={piezas.listado}>
        <Tabla
          etiqueta="Pedidos"
          columnas={[
            {
              id: 'hora',
              titulo: cuando.titulo,
              className: estilos.junto,
              celda: ({ created_at }) => cuando.texto(created_at),
            },
            ...COLUMNAS,
          ]}
          filas={pedidos}
          claveDeFila={({ id }) => id}
          claseDeFila={({ estado }) => estado === 'cancelado' && estilos.cancelado}
          mas={{ faltan: cuantos - pedidos.length, verMas: () => ponerLimite(limite * 2) }}
          vacia={
            cargando ? (
              <Vacio cargando>Cargando pedidos…</Vacio>
            ) : (
              datos && 'No hay pedidos en este rango de fechas.'
            )
          }
        />
      </div>
      {(datos || cargando) && (
        <footer className={estilos.pie}>
          <span>
            {cargando ? (
              'Cargando…'
            ) : (
              <>
                <b>{cuantos}</b> pedidos
              </>
            )}
          </span>
          <span className={cargando ? estilos.oculto : undefined}>
            Total facturado: <Cifra centimos={facturado} />
          </span>
        </footer>
      )}
    </section>
  );
}

/**
 * As a record over the order states, it fails to compile if one of them has no tone. The first two
 * share theirs, as they also share their label.
 */
const TONOS: Readonly<Record<EstadoPedido, ComponentProps<typeof Insignia>['tono']>> = {
  pendiente: 'acento',
  aceptado: 'acento',
  en_preparacion: 'ojo',
  listo: 'previsto',
  en_reparto: 'enReparto',
  entregado: 'bien',
  cancelado: 'mal',
};

/**
 * These columns do not depend on the days, so they are built once. The component above can use
 * them because it reads them only when it renders, after the module has run.
 */
const COLUMNAS: readonly Columna<FilaDeHistorial>[] = [
  {
    id: 'tipo',
    titulo: 'Tipo',
    // The notes need no separator here, as each one brings its own in front.
    celda: (pedido) => (
      <>
        <span className={estilos.junto}>{tipoDePedido(pedido)}</span>
        <small className={piezas.nota}>{notasDeTipo(pedido)}</small>
      </>
    ),
  },
  { id: 'cliente', titulo: 'Cliente', celda: clienteDePedido },
  { id: 'direccion', titulo: 'Dirección', celda: ({ direccion }) => direccion || '—' },
  { id: 'productos', titulo: 'Productos', celda: resumenProductosPedido },
  { id: 'total', titulo: 'Total', cifra: true, celda: ({ total }) => <b>{formatoEuros(total)}</b> },
  {
    id: 'estado',
    titulo: 'Estado',
    celda: ({ estado }) => (
      <Insignia tono={TONOS[estado]} className={estilos.junto}>
        {ETIQUETAS_ESTADO_PEDIDO[estado]}
      </Insignia>
    ),
  },
];
