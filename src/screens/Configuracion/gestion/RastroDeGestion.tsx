/*
 * Lists the traces that the management web leaves here: access, port, last query, costs, stock,
 * delivery notes and sold-out products. Each row has a function that turns the state into text or
 * markup, and valor calls it once the state has loaded. Those functions can therefore count on
 * having a state, and deal just with things that have not happened yet.
 */
import type { ReactNode } from 'react';
import { pluralizar } from '../../../../comun/textos.ts';
import type { EstadoGestion } from '../../../../comun/tipos/gestion.ts';
import { Insignia } from '../../../components/Insignia.tsx';
import { Ayuda } from '../piezas/Bloque.tsx';
import { Dato, Datos } from '../piezas/Datos.tsx';
import estilos from './RastroDeGestion.module.css';
import { fechaHoraGestion, haceTiempo } from './textosGestion.ts';

/**
 * Names both the row and the list inside it, so a screen reader hears the same words that are on
 * screen.
 */
const AGOTADOS = 'Productos agotados por Gestión';

/** What the management web last did. */
export function RastroDeGestion({ estado }: { estado: EstadoGestion | undefined }) {
  // Shows an ellipsis while loading, so that "not yet" is not claimed before it is known. The row
  // functions are constants declared further down, which works because they are read on rendering,
  // when the module has already been evaluated.
  const valor = (de: (estado: EstadoGestion) => ReactNode) => (estado ? de(estado) : '…');
  return (
    <Datos>
      <Dato de="Acceso del administrador">{valor(acceso)}</Dato>
      <Dato de="Puerto asignado">
        {valor(puerto)}
        <Ayuda>En Tavol Gestión: Locales &gt; Añadir local, con este puerto y la clave.</Ayuda>
      </Dato>
      <Dato de="Última consulta de Gestión">{valor(consulta)}</Dato>
      <Dato de="Últimos costes recibidos">{valor(costes)}</Dato>
      <Dato de="Stock recibido de Gestión">{valor(niveles)}</Dato>
      <Dato de="Entradas de albarán">{valor(entradas)}</Dato>
      <Dato de={AGOTADOS}>{valor(agotados)}</Dato>
    </Datos>
  );
}

const acceso = ({ por_administrador }: EstadoGestion) =>
  por_administrador ? (
    <Insignia tono="bien">Conectado por el administrador</Insignia>
  ) : (
    'Sin acceso desde el panel'
  );

/**
 * A port of zero counts as unassigned, the same as null.
 */
const puerto = ({ puerto_tunel }: EstadoGestion) =>
  puerto_tunel ? (
    <b>{puerto_tunel}</b>
  ) : (
    'Todavía sin asignar (se asigna al conectar este equipo con el master)'
  );

/**
 * With a known route, the line shows the elapsed time and the route, and the exact date is left to
 * the tooltip. Without one, the date takes the place of the route. The elapsed time is worked out
 * on rendering, so it advances when the section draws again.
 */
function consulta({ ultima_consulta: cuando, ultima_consulta_ruta: ruta }: EstadoGestion) {
  if (!cuando) return 'Todavía no ha consultado';
  return (
    <span title={fechaHoraGestion(cuando)}>
      <b>{haceTiempo(cuando, Date.now())}</b>
      {ruta ? ` (${ruta})` : ` · ${fechaHoraGestion(cuando)}`}
    </span>
  );
}

/**
 * A null date comes back as null, which is what lets the callers add their own "not yet" text with
 * ??. An empty string would not trigger that fallback.
 */
const recibido = (cuando: string | null, que: string) =>
  cuando && (
    <>
      <b>{fechaHoraGestion(cuando)}</b> — {que}
    </>
  );

function costes(estado: EstadoGestion) {
  const productos = pluralizar(estado.costes_productos, 'producto', 'productos');
  const opciones = pluralizar(estado.costes_opciones, 'opción', 'opciones');
  const que = `versión ${estado.costes_version} (${productos}, ${opciones})`;
  return recibido(estado.ultima_recepcion_costes, que) ?? 'Todavía no se han recibido';
}

/**
 * Even before any levels arrive, the row tells how many items are under stock control, a count
 * that does not depend on them.
 */
const niveles = ({ stock }: EstadoGestion) =>
  recibido(
    stock.niveles_en,
    `${pluralizar(stock.niveles_aplicados, 'artículo', 'artículos')} (niveles de ingredientes e insumos)`,
  ) ??
  `Todavía no ha mandado niveles · ${pluralizar(stock.controlados, 'artículo controlado', 'artículos controlados')}`;

const entradas = ({ stock }: EstadoGestion) =>
  recibido(
    stock.entradas_en,
    `${pluralizar(stock.entradas_aplicadas, 'entrada', 'entradas')} (productos sueltos)`,
  ) ?? 'Todavía no ha mandado ninguna';

/**
 * An empty list gives a word instead of an empty ul. The items are keyed by id, so two products
 * may share a name.
 */
function agotados({ agotados: productos }: EstadoGestion) {
  if (!productos.length) return 'Ninguno';
  return (
    <ul aria-label={AGOTADOS} className={estilos.agotados}>
      {productos.map(({ id, nombre }) => (
        <li key={id}>
          <Insignia tono="ojo">{nombre}</Insignia>
        </li>
      ))}
    </ul>
  );
}
