/*
 * Draws the side menu: the screens this session may open, the state of the office link and the
 * button to change user. The bar keeps no state of its own; the caller says which screen is active
 * and is told which one was pressed. Who is signed in and which screens are allowed come from the
 * session.
 */
import {
  Banknote,
  BookOpen,
  ChartLine,
  ClipboardList,
  Clock,
  FileChartColumn,
  History,
  LayoutGrid,
  type LucideIcon,
  ReceiptText,
  RefreshCw,
  Settings,
  SquarePlus,
  Users,
} from 'lucide-react';
import type { IdPantalla } from '../../../comun/tipos/sesion.ts';
import { clases } from '../../utils/clases.ts';
import { sePuedeSalir } from '../../utils/salidaDePantalla.ts';
import { usarSesion } from '../../utils/sesion/almacenSesion.ts';
import { salir } from '../../utils/sesion/salir.ts';
import { etiquetaRol } from '../../utils/sesion/textosPersonal.ts';
import { Boton } from '../Boton.tsx';
import estilos from './BarraLateral.module.css';
import { IndicadorOficina } from './IndicadorOficina.tsx';
import { Marca } from './Marca.tsx';

/**
 * The order here is the order on the bar. A screen left out of this list has no button, even if
 * the session allows it.
 */
const MENU_PANTALLAS: readonly { id: IdPantalla; etiqueta: string; icono: LucideIcon }[] = [
  { id: 'nuevo-pedido', etiqueta: 'Nuevo pedido', icono: SquarePlus },
  { id: 'pedidos', etiqueta: 'Pedidos', icono: ClipboardList },
  { id: 'mesas', etiqueta: 'Mesas', icono: LayoutGrid },
  { id: 'historial', etiqueta: 'Historial', icono: History },
  { id: 'caja', etiqueta: 'Caja', icono: Banknote },
  { id: 'fichajes', etiqueta: 'Fichajes', icono: Clock },
  { id: 'facturas', etiqueta: 'Facturas', icono: ReceiptText },
  { id: 'informes', etiqueta: 'Informes', icono: FileChartColumn },
  { id: 'analitica', etiqueta: 'Analítica', icono: ChartLine },
  { id: 'clientes', etiqueta: 'Clientes', icono: Users },
  { id: 'productos', etiqueta: 'Productos', icono: BookOpen },
  { id: 'actualizaciones', etiqueta: 'Actualizaciones', icono: RefreshCw },
  { id: 'ajustes', etiqueta: 'Ajustes', icono: Settings },
];

/**
 * This entry gets a style of its own, whether or not it is the active screen.
 */
const PRINCIPAL: IdPantalla = 'nuevo-pedido';

interface PropsDeBarra {
  /**
   * Undefined marks no button as the current page.
   */
  activeScreen: IdPantalla | undefined;
  /**
   * Called also for the screen that is already active; the bar filters nothing out.
   */
  onNavigate(id: IdPantalla): void;
}

export function BarraLateral({ activeScreen, onNavigate }: PropsDeBarra) {
  const { usuario, pantallas } = usarSesion().sesion;
  // A session without a list of screens sees all the entries, while an empty list hides them all:
  // the test is for a missing list, not for its length.
  const entradas = MENU_PANTALLAS.filter(({ id }) => !pantallas || pantallas.includes(id));
  return (
    <nav className={estilos.barra} aria-label="Pantallas">
      <div className={estilos.marca}>
        <Marca />
      </div>
      <div className={estilos.botones}>
        {entradas.map(({ id, etiqueta, icono: Icono }) => (
          <button
            key={id}
            type="button"
            className={clases(estilos.boton, id === PRINCIPAL && estilos.principal)}
            aria-current={id === activeScreen ? 'page' : undefined}
            onClick={() => onNavigate(id)}
          >
            <Icono aria-hidden />
            {etiqueta}
          </button>
        ))}
      </div>
      <IndicadorOficina />
      {usuario && (
        <Boton
          className={estilos.usuario}
          title="Cambiar de usuario"
          onClick={async () => {
            // Signing out waits for sePuedeSalir, so a refusal leaves the user and the screen as
            // they are.
            if (await sePuedeSalir()) await salir();
          }}
        >
          <b>{usuario.nombre}</b>
          <span>{etiquetaRol(usuario.rol)} · Cambiar</span>
        </Boton>
      )}
    </nav>
  );
}
