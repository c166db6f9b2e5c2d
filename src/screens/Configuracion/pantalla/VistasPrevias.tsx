// Small likenesses of the display. They wear the display's colours, not the till's.
import { FUENTE_DEFECTO } from '../../../../comun/pantallaCliente.ts';
import type {
  AspectoPantalla,
  EscalasDeVenta,
  TextoDeEspera,
} from '../../../../comun/tipos/pantallaCliente.ts';
import { urlApi } from '../../../utils/servidor/baseApi.ts';
import estilos from './VistasPrevias.module.css';

type Fondo = AspectoPantalla['fondo'];

/**
 * Secondary text on the cards, and the welcome message when the background counts as light.
 */
const GRIS = '#5b6672';

export function VistaPreviaTamanos({ escalas, fondo }: Pick<AspectoPantalla, 'escalas' | 'fondo'>) {
  // Multiplies the general scale by the one for this text. With base 13, general 150 and cabecera
  // 200 the result is 2.6rem, which is 39 px where a rem is 15 px, three times the base.
  const letra = (base: number, clave: keyof EscalasDeVenta) => ({
    fontSize: medida((base * escalas.general) / 100, escalas[clave]),
  });
  return (
    <div
      role="img"
      aria-label="Vista previa de los tamaños"
      className={estilos.venta}
      style={{ ...pintura(fondo), color: tintaSobre(fondo) }}
    >
      <b style={letra(13, 'cabecera')}>Nombre del local · Pedido nº 12</b>
      <div
        className={estilos.tarjeta}
        style={{ ...letra(13, 'lineas'), paddingBlock: medida(6, escalas.lineas) }}
      >
        <span style={{ color: fondo.acento }}>2 ×</span>
        <div className={estilos.producto}>
          Pizza margarita
          <small style={{ ...letra(11, 'detalles'), color: GRIS }}>sin cebolla · extra queso</small>
        </div>
        <span>13,00 €</span>
      </div>
      <div className={estilos.tarjeta}>
        <b style={{ ...letra(10, 'total'), color: GRIS }}>TOTAL</b>
        <b style={letra(22, 'total')}>13,00 €</b>
      </div>
    </div>
  );
}

export function VistaPreviaEspera({
  espera,
  fondo,
  fuentes,
  nombre,
  bienvenida,
}: Pick<AspectoPantalla, 'espera' | 'fondo' | 'fuentes' | 'nombre' | 'bienvenida'>) {
  // A stored key that is not in the list of fonts falls back to the default font.
  const fontFamily = fuentes.find(({ clave }) => clave === espera.fuente)?.css ?? FUENTE_DEFECTO;
  // A colour chosen by the owner wins; null or a missing set gives the automatic one passed in.
  // The general sales scale plays no part in these sizes.
  const letra = (clave: TextoDeEspera, base: number, automatico: string, fontWeight: number) => ({
    fontSize: medida(base, espera.escalas[clave]),
    color: espera.colores?.[clave] ?? automatico,
    fontWeight,
  });
  return (
    <div
      role="img"
      aria-label="Vista previa de la pantalla de espera"
      className={estilos.espera}
      style={{ ...pintura(fondo), fontFamily }}
    >
      <span style={letra('nombre', 20, tintaSobre(fondo), espera.negrita_nombre ? 700 : 400)}>
        {nombre || 'Nombre del local'}
      </span>
      <span style={letra('bienvenida', 12, esOscuro(fondo) ? 'rgba(255,255,255,0.82)' : GRIS, 400)}>
        {bienvenida || '¡Bienvenido! Pide aquí'}
      </span>
      <span style={letra('hora', 28, fondo.acento, 300)}>13:25</span>
    </div>
  );
}

/**
 * Also used by the waiting screen's colour pickers, so the swatch of an automatic colour matches
 * the preview.
 */
export const tintaSobre = (fondo: Fondo): string => (esOscuro(fondo) ? '#ffffff' : '#1f2a37');

/**
 * A photo counts as dark whatever the colour under it, so text over it is white. Without one, a
 * luminance below 140 on the 0 to 255 scale is dark; exactly 140 is light.
 */
const esOscuro = ({ foto, color }: Fondo): boolean => Boolean(foto) || luminancia(color) < 140;

/**
 * Expects the #rrggbb form: #5b6672 gives channels 91, 102 and 114, and about 100, hence dark. A
 * short form such as #fff leaves the last channel unreadable and yields NaN, which the comparison
 * treats as light.
 */
function luminancia(color: string): number {
  const canal = (desde: number) => Number.parseInt(color.slice(desde, desde + 2), 16);
  return 0.299 * canal(1) + 0.587 * canal(3) + 0.114 * canal(5);
}

function pintura({ color, foto, oscurecer }: Fondo) {
  // The percentage becomes an opacity, so 40 gives 0.4.
  const velo = `rgba(0,0,0,${oscurecer / 100})`;
  // CSS paints the first image on top, so the flat gradient must come before the photo to darken
  // it. The colour stays beneath both.
  return {
    backgroundColor: color,
    backgroundImage: foto ? `linear-gradient(${velo},${velo}),url("${urlApi()}${foto}")` : undefined,
  };
}

/** Sizes are given in pixels of a 1024×768 till, whose rem is 15: they are as large on any other screen. */
const medida = (base: number, porcentaje: number): string =>
  `${Math.round((base * porcentaje) / 10) / 150}rem`;
