/*
 * Shows what was collected in a span of days, with the cash movements and the paid orders behind
 * it, and prints the summary. Two requests run side by side: one for the figures and orders, one
 * for movements and drawer openings. The days and the till go into both; payment method, origin
 * and driver narrow only the first, and the movement type only the second. A filter change alters
 * the query values and so what is asked for. Each list has its own limit, which grows when the
 * user asks for more.
 */
import { Printer } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import { pluralizar } from '../../../../comun/textos.ts';
import { etiquetaFormaPago } from '../../../../comun/textosFactura.ts';
import type { ClaseDeApunte, PedidoCobrado, ResumenDeDias } from '../../../../comun/tipos/caja.ts';
import { TODAS } from '../../../../comun/tipos/equipo.ts';
import { DESTINOS_DE_PEDIDO } from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { BandaDeError } from '../../../components/BandaDeError.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { BotonRefrescar } from '../../../components/BotonRefrescar.tsx';
import { Campo } from '../../../components/Campo.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import { type Columna, Tabla } from '../../../components/Tabla.tsx';
import { mensajeDeError } from '../../../utils/errores.ts';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { esLargo, esRango, type RangoDeDias } from '../../../utils/rangoDeDias.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAvisoDeCambios } from '../../../utils/servidor/usarAvisoDeCambios.ts';
import { usarConsulta } from '../../../utils/servidor/usarConsulta.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarError } from '../../../utils/usarError.ts';
import { TANDA } from '../../../utils/usarTandas.ts';
import comunes from '../caja.module.css';
import { Dato, NoSeAbrio, Panel } from '../piezas.tsx';
import { entra, type NombreEquipo, sale } from '../textosCaja.ts';
import { type Cajas, EVENTOS_DE_MOVIMIENTOS } from '../usarCajas.ts';
import { usarDatosDeDias } from '../usarDatosDeDias.tsx';
import { type FilaDeResumen, filasDeResumen } from './filasDeResumen.ts';
import estilos from './resumen.module.css';

/**
 * Value first, label second; `filtro` turns the pairs into the options of the selector.
 */
type Opcion<V> = readonly [value: V, label: string];

const METODOS: Opcion<string>[] = [
  ['', 'Todos'],
  ['efectivo', 'Efectivo'],
  ['tarjeta', 'Tarjeta'],
];
const ORIGENES: Opcion<string>[] = [
  ['', 'Todos'],
  ['local', 'Local (mesas y recogida)'],
  ['reparto', 'Reparto'],
];
const APUNTES: Opcion<ClaseDeApunte | ''>[] = [
  ['', 'Todo (entradas, salidas y cajón)'],
  ['entrada', 'Solo entradas'],
  ['salida', 'Solo salidas'],
  ['entrega', 'Solo entregas de repartidores'],
  ['apertura', 'Solo aperturas del cajón'],
];

/** What was collected in some days, through filters of its own. It closes nothing. */
export function ResumenDiaCaja({ dias, cajas }: { dias: RangoDeDias; cajas: Cajas }) {
  // The filters live only in this component and do not touch the till chosen elsewhere. They are
  // held as text, ids included, to match the values of the options.
  const [caja, ponerCaja] = useState('');
  const [metodo, ponerMetodo] = useState('');
  const [origen, ponerOrigen] = useState('');
  const [tipo, ponerTipo] = useState<ClaseDeApunte | ''>('');
  const [repartidor, ponerRepartidor] = useState('');
  const [impreso, ponerImpreso] = useState(false);

  // The limits are separate, so asking for more orders does not fetch more openings. They only
  // grow: a change of filter keeps the size reached.
  const [limiteDePedidos, ponerLimiteDePedidos] = useState(TANDA);
  const [limiteDeAperturas, ponerLimiteDeAperturas] = useState(TANDA);

  // Shared by the screen and the printer, so the paper follows the filters on show. The limit is
  // left out here and added only for the screen, since it concerns how many orders are listed.
  const consulta = { ...dias, metodo, origen, repartidor_id: repartidor, caja };
  const { datos, cargando, error, cargar, ponerError } = usarConsulta(
    (api) => api.getResumenCaja({ ...consulta, limite: limiteDePedidos }),
    { ...consulta, limiteDePedidos },
  );
  // A long range is not reloaded each time an order changes: `esLargo` being true ends the
  // expression before `cargar`. Those ranges get a refresh button in the panel instead.
  usarAvisoDeCambios([], () => esLargo(dias) || cargar('deFondo'), ['pedido:actualizado']);
  // There is an opening for every cash payment: only they come in parts.
  const apuntes = {
    ...dias,
    tipo,
    caja: caja || TODAS,
    ...(tipo === 'apertura' && { limite: limiteDeAperturas }),
  };
  // `apuntes` serves as the request and as the values that go with it, so a new filter or limit
  // reaches both at once.
  const movimientos = usarDatosDeDias(
    (api) => api.getMovimientosCaja(apuntes),
    apuntes,
    EVENTOS_DE_MOVIMIENTOS,
  );
  const { repartidores = [] } = usarDatos((api) => api.getRepartidores(true)).datos ?? {};

  // The old error and the old notice are cleared before sending, so what appears afterwards speaks
  // of this print alone. The notice is set only once the request has succeeded.
  async function imprimir() {
    ponerError('');
    ponerImpreso(false);
    try {
      await clienteApi.imprimirResumenCaja(consulta);
      ponerImpreso(true);
    } catch (fallo) {
      ponerError(mensajeDeError(fallo));
    }
  }

  // Only the main device and those with a till of their own are offered; other devices have no
  // till to filter by.
  const deCajas = cajas.equipos
    .filter(({ principal, cajaPropia }) => principal || cajaPropia)
    .map(({ id, nombre }): Opcion<string> => [id, nombre]);
  // Ids become text because the filter holds text. Drivers who are no longer active stay in the
  // list, marked "(baja)", so their past orders can still be looked up.
  const deReparto = repartidores.map(
    ({ id, nombre, activo }): Opcion<string> => [String(id), activo ? nombre : `${nombre} (baja)`],
  );
  const sumas = movimientos.datos;
  // When both requests fail with the same message, the second band is left empty and the user
  // reads it once. In the movements table, more rows are offered only if the answer carries
  // `faltan`; a missing count means the list is not given in parts, which is different from a
  // count of 0.
  return (
    <>
      <BandaDeError {...{ error, ponerError }} />
      <BandaDeError {...usarError(movimientos.error === error ? '' : movimientos.error)} />
      {impreso && (
        <Banda tipo="bien" alCerrar={() => ponerImpreso(false)}>
          Resumen enviado a la impresora.
        </Banda>
      )}
      <div className={estilos.filtros}>
        {filtro('Caja', caja, ponerCaja, [['', 'Todas las cajas'], ...deCajas])}
        {filtro('Método de pago', metodo, ponerMetodo, METODOS)}
        {filtro('Origen', origen, ponerOrigen, ORIGENES)}
        {filtro('Entradas y salidas de caja', tipo, ponerTipo, APUNTES)}
        {filtro('Repartidor', repartidor, ponerRepartidor, [['', 'Todos'], ...deReparto])}
      </div>
      <div className={comunes.pila}>
        <Panel
          titulo={esRango(dias) ? 'Resumen de esos días' : 'Resumen del cierre del día'}
          acciones={
            <>
              {esLargo(dias) && <BotonRefrescar disabled={cargando} onClick={() => cargar('pedida')} />}
              <Boton icono={Printer} ocupado="Imprimiendo…" disabled={!datos} onClick={imprimir}>
                Imprimir resumen
              </Boton>
            </>
          }
        >
          {datos ? <Cifras {...datos} /> : cargando && 'Cargando…'}
        </Panel>
        <Panel
          titulo="Entradas, salidas y aperturas del cajón"
          acciones={movimientos.refrescar}
          ayuda={
            sumas &&
            `Entradas ${entra(sumas.totalEntradas)} · Salidas ${sale(sumas.totalSalidas)} · Repartidores ${formatoEuros(sumas.totalEntregas)}`
          }
        >
          <Tabla
            etiqueta="Entradas, salidas y aperturas"
            className={comunes.tabla}
            columnas={columnasDeApuntes(cajas.nombreEquipo)}
            filas={sumas ? filasDeResumen(sumas, tipo === 'apertura') : []}
            claveDeFila={(_, posicion) => posicion}
            mas={
              sumas?.faltan === undefined
                ? undefined
                : { faltan: sumas.faltan, verMas: () => ponerLimiteDeAperturas(limiteDeAperturas * 2) }
            }
            vacia={sumas && 'No hay entradas, salidas ni aperturas del cajón con estos filtros.'}
          />
        </Panel>
        <Panel titulo="Pedidos">
          <Tabla
            etiqueta="Pedidos cobrados"
            className={comunes.tabla}
            columnas={columnasDePedidos(Boolean(caja))}
            filas={datos?.pedidos ?? []}
            claveDeFila={({ id }) => id}
            mas={{
              faltan: datos ? datos.resumen.pedidos - datos.pedidos.length : 0,
              // Doubling asks again for the list from its start with a higher limit. The number
              // still to come is the order count of the summary minus the rows received: with 130
              // orders counted and 100 received, 30 are missing.
              verMas: () => ponerLimiteDePedidos(limiteDePedidos * 2),
            }}
            vacia={datos && 'No hay pedidos cobrados con estos filtros.'}
          />
        </Panel>
      </div>
    </>
  );
}

/**
 * `NoInfer` leaves `valor` as the only source of the type, so the setter and the options must fit
 * it. For the movement type, an option outside `ClaseDeApunte` is then a type error instead of
 * quietly widening the type.
 */
const filtro = <V,>(
  rotulo: string,
  valor: V,
  poner: (valor: NoInfer<V>) => void,
  opciones: Opcion<NoInfer<V>>[],
) => (
  <Campo rotulo={rotulo}>
    <SelectorTactil
      ariaLabel={rotulo}
      value={valor}
      onChange={poner}
      opciones={opciones.map(([value, label]) => ({ value, label }))}
    />
  </Campo>
);

/**
 * The title follows the `filtros` that came with the answer, not the days now chosen, so it
 * matches the figures beside it while a new answer is on its way. The order count is turned into
 * text because `Dato` reads a number as cents: 12 orders would otherwise appear as 12 cents.
 */
const Cifras = ({ filtros, resumen, invitaciones }: ResumenDeDias) => (
  <>
    <div className={estilos.cifras}>
      <Dato de="Efectivo en local" valor={resumen.efectivoLocal} />
      <Dato de="Efectivo de repartidores" valor={resumen.efectivoReparto} />
      <Dato de="Tarjeta en local" valor={resumen.tarjetaLocal} />
      <Dato de="Tarjeta de reparto" valor={resumen.tarjetaReparto} />
      <Dato
        de={esRango(filtros) ? 'Total' : 'Total del día'}
        valor={resumen.total}
        className={estilos.total}
      />
      <Dato de="Pedidos" valor={String(resumen.pedidos)} />
      <Dato de="Invitaciones y consumo personal" valor={invitaciones.valor} />
    </div>
    {resumen.efectivoPorRepartidor.length > 0 && (
      <>
        <h3>Efectivo de repartidores, por repartidor</h3>
        <div className={comunes.datos}>
          {resumen.efectivoPorRepartidor.map(({ repartidor_id, nombre, pedidos, total }) => (
            <Dato
              key={repartidor_id}
              de={`${nombre} (${pluralizar(pedidos, 'pedido', 'pedidos')})`}
              valor={total}
            />
          ))}
        </div>
      </>
    )}
  </>
);

/**
 * The figures arrive ready to show from `filasDeResumen`, so the amount is printed as it comes and
 * not formatted again.
 */
const columnasDeApuntes = (nombreEquipo: NombreEquipo): Columna<FilaDeResumen>[] => [
  { id: 'fecha', titulo: 'Fecha', celda: ({ created_at }) => fechaHoraServidor(created_at) },
  { id: 'equipo', titulo: 'Equipo', celda: ({ equipo }) => nombreEquipo(equipo) },
  { id: 'que', titulo: 'Qué', celda: ({ que }) => que },
  {
    id: 'texto',
    titulo: 'Motivo / concepto',
    // `aviso` is the reason a drawer did not open; rows without one show just their text.
    celda: ({ texto, aviso }) => (
      <>
        {texto} {aviso && <NoSeAbrio porque={aviso} />}
      </>
    ),
  },
  { id: 'importe', titulo: 'Importe', cifra: true, celda: ({ importe }) => <b>{importe}</b> },
  { id: 'quien', titulo: 'Quién', celda: ({ quien }) => quien || '—' },
  {
    id: 'cierre',
    titulo: 'Cierre',
    // A movement without a close-out number has not been counted in one yet.
    celda: ({ cierre_id }) => (cierre_id ? `Cierre ${cierre_id}` : 'Sin cerrar'),
  },
];

/** Seen from one till, an order is worth the part that was paid there. */
const columnasDePedidos = (deUnaCaja: boolean): Columna<PedidoCobrado>[] => [
  { id: 'pedido', titulo: 'Pedido', celda: numeroDePedido },
  { id: 'tipo', titulo: 'Tipo', celda: ({ tipo }) => DESTINOS_DE_PEDIDO[tipo] },
  {
    id: 'metodo',
    titulo: 'Método',
    // An order counts as mixed only when both parts are above zero: 1000 cents in cash and 500 by
    // card read as mixed, while 1500 and 0 keep the stored method. With no method stored it reads
    // as cash.
    celda: ({ metodo_pago, importe_efectivo, importe_tarjeta }) =>
      etiquetaFormaPago(importe_efectivo && importe_tarjeta ? 'mixto' : (metodo_pago ?? 'efectivo')),
  },
  { id: 'repartidor', titulo: 'Repartidor', celda: ({ repartidor_nombre }) => repartidor_nombre || '—' },
  { id: 'donde', titulo: 'Cobrado en', celda: ({ cobrado_en }) => cobrado_en || '—' },
  { id: 'cuando', titulo: 'Cobrado', celda: ({ pagado_at }) => fechaHoraServidor(pagado_at) },
  {
    id: 'importe',
    titulo: 'Importe',
    cifra: true,
    // For an order of 3000 cents with 1000 in cash and 500 by card paid at the chosen till, the
    // row shows 1500; with all tills on show it is 3000.
    celda: ({ total, importe_efectivo, importe_tarjeta }) =>
      formatoEuros(deUnaCaja ? importe_efectivo + importe_tarjeta : total),
  },
];
