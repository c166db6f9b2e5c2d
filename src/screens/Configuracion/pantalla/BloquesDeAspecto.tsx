// The three blocks that have a preview: sizes, background and waiting screen.
import { Fragment } from 'react';
import {
  COLORES_AUTOMATICOS,
  COLORES_DEFECTO,
  ESPERA_DEFECTO,
  TAMANOS_VENTA_DEFECTO,
} from '../../../../comun/pantallaCliente.ts';
import type { EsperaPantalla } from '../../../../comun/tipos/pantallaCliente.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { Apartado, Bloque, Linea } from '../piezas/Bloque.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import { ImagenUnica } from './BloqueImagenes.tsx';
import { Deslizador, EleccionDeColor } from './Mandos.tsx';
import type { Edicion } from './usarEdicion.ts';
import { tintaSobre, VistaPreviaEspera, VistaPreviaTamanos } from './VistasPrevias.tsx';

/**
 * Each entry is a key of escalas, its label and its help text. The const assertion keeps the keys
 * literal, so escalas[clave] is type-checked. The first key multiplies the others in the preview:
 * with general at 150 and lineas at 120, product lines are drawn at 180 % of their base size.
 */
const TAMANOS_VENTA = [
  ['general', 'Todas las letras', 'Se aplica a todo el texto de la pantalla, además de lo de abajo.'],
  [
    'lineas',
    'Líneas de producto',
    'Cantidad, nombre e importe de cada producto, y lo alta que es cada línea.',
  ],
  ['detalles', 'Detalles de cada línea', 'La letra gris bajo el producto (sin cebolla, extra queso…).'],
  ['total', 'Total e importes', 'El TOTAL grande, el cambio y los importes del cobro.'],
  ['cabecera', 'Nombre del local y nº de pedido', 'La cabecera de arriba.'],
] as const;

/**
 * Keys of fondo that hold a colour. The same key reads the current value, finds the default and
 * names the field in the change that is sent.
 */
const COLORES = [
  ['color', 'Color de fondo'],
  ['acento', 'Color de acento'],
] as const;

/**
 * Each key must exist both in espera.escalas and in the waiting screen's colours, because one pass
 * of the loop draws a size slider and a colour picker for it.
 */
const TEXTOS_ESPERA = [
  ['nombre', 'Nombre del local'],
  ['bienvenida', 'Mensaje de bienvenida'],
  ['hora', 'Hora'],
] as const;

/**
 * Sliders go through mover, which redraws the preview at once and delays the save; the defaults
 * button goes through restablecer, which saves straight away. Only that button is disabled while a
 * save is running, so the sliders can still be moved.
 */
export function BloqueTamanos({ ajustes, guardado, mover, restablecer }: Edicion) {
  // Every change sends this whole object with one key replaced. Changes are merged deeply for
  // fondo alone, so sending just { total: 120 } as escalas would drop the other sizes from the
  // edited settings.
  const { escalas } = ajustes;
  return (
    <Bloque
      titulo="Tamaño de las letras"
      ayuda="Cambia el tamaño del texto de la segunda pantalla (50 % a 200 %; 100 % es el de siempre). Las pantallas abiertas se actualizan solas. Si no caben todos los productos se enseñan los últimos y arriba sale «+N productos más»."
    >
      <VistaPreviaTamanos {...ajustes} />
      {TAMANOS_VENTA.map(([clave, etiqueta, ayuda]) => (
        <Deslizador
          key={clave}
          rotulo={`${etiqueta}:`}
          ayuda={ayuda}
          min={50}
          max={200}
          valor={escalas[clave]}
          alCambiar={(valor) => mover({ escalas: { ...escalas, [clave]: valor } })}
        />
      ))}
      <Linea>
        <Boton
          disabled={guardado.ocupado}
          onClick={() => restablecer({ escalas: TAMANOS_VENTA_DEFECTO }, 'Tamaños por defecto.')}
        >
          Valores por defecto
        </Boton>
      </Linea>
    </Bloque>
  );
}

/**
 * Sends partial fondo changes, such as the accent alone, because the merge in usarEdicion keeps
 * the other fondo fields. Restoring a colour passes two different changes to restablecer: the
 * first is shown here at once, the last is what goes to the server. The reset button is disabled
 * when the colour already equals its default. The darkening slider appears only with a photo, as
 * the dark layer is drawn only over one.
 */
export function BloqueFondo(edicion: Edicion) {
  // The edit state is taken whole and unpacked here because ImagenUnica needs all of it as a prop.
  const { ajustes, guardado, mover, restablecer } = edicion;
  const { fondo } = ajustes;
  return (
    <Bloque
      titulo="Fondo y colores"
      ayuda="El color de fondo de la pantalla (y de la espera), el color de acento (cantidades, hora y la pantalla «¡Gracias!») y, si quieres, una foto de fondo. Las tarjetas con los productos y el total siguen en blanco para que se lean bien."
    >
      {COLORES.map(([clave, rotulo]) => (
        <EleccionDeColor
          key={clave}
          rotulo={rotulo}
          valor={fondo[clave]}
          alCambiar={(color) => mover({ fondo: { [clave]: color } })}
          sinRestablecer={guardado.ocupado || fondo[clave] === COLORES_DEFECTO[clave]}
          alRestablecer={() =>
            restablecer({ fondo: { [clave]: COLORES_DEFECTO[clave] } }, 'Color restablecido.', {
              fondo: { [clave]: '' },
            })
          }
        />
      ))}
      <Apartado
        titulo="Foto de fondo"
        ayuda="PNG, JPG, WEBP o GIF de hasta 5 MB. Mejor apaisada y de la resolución de la pantalla."
      >
        <ImagenUnica tipo="fondo" url={fondo.foto} edicion={edicion} />
        {fondo.foto && (
          <Deslizador
            rotulo="Oscurecer la foto:"
            ayuda="Con la foto el texto sobre el fondo sale en blanco; una capa oscura ayuda a leerlo."
            min={0}
            max={80}
            valor={fondo.oscurecer}
            alCambiar={(oscurecer) => mover({ fondo: { oscurecer } })}
          />
        )}
      </Apartado>
      <VistaPreviaTamanos {...ajustes} />
    </Bloque>
  );
}

/**
 * Moves, switches and single colour resets all go through cambiar, so they share the delayed save;
 * only the button that restores the whole waiting screen saves at once. The font switch for the
 * sales screen is disabled while the default font is chosen. The preview receives the local's own
 * name when the display's name is blank or only spaces.
 */
export function BloqueEspera({ ajustes, guardado, mover, restablecer }: Edicion) {
  const { espera, fondo, fuentes } = ajustes;
  // There are two levels of automatic colour: the whole set may be missing, which is covered here,
  // or one entry may be null, which is covered where it is read. A null hora falls back to the
  // accent; the other texts take the ink that suits the background. On plain #ffffff without a
  // photo that ink is #1f2a37. Resetting a colour therefore stores null for its key instead of the
  // colour being shown.
  const colores = espera.colores ?? COLORES_AUTOMATICOS;
  // The merge replaces espera as a block, so the current values are spread in first; otherwise
  // changing the font would lose the sizes. This spread is shallow too, which is why callers that
  // change one size or colour pass the complete escalas or colores with that key replaced.
  const cambiar = (cambios: Partial<EsperaPantalla>) => mover({ espera: { ...espera, ...cambios } });
  return (
    <Bloque
      titulo="Pantalla de espera"
      ayuda="Cómo se ve la pantalla cuando no hay venta: el nombre del local, el mensaje de bienvenida y la hora. Con el fondo, la foto y el color de acento de arriba. Con promociones a pantalla completa, la franja de abajo usa también estos tamaños, colores y tipo de letra."
    >
      <VistaPreviaEspera {...ajustes} nombre={ajustes.nombre.trim() || ajustes.nombre_del_local} />
      {TEXTOS_ESPERA.map(([clave, etiqueta]) => (
        <Fragment key={clave}>
          <Deslizador
            rotulo={`${etiqueta}: tamaño`}
            min={50}
            max={250}
            valor={espera.escalas[clave]}
            alCambiar={(valor) => cambiar({ escalas: { ...espera.escalas, [clave]: valor } })}
          />
          <EleccionDeColor
            rotulo="Color"
            etiqueta={`${etiqueta}: color`}
            valor={colores[clave] ?? (clave === 'hora' ? fondo.acento : tintaSobre(fondo))}
            texto={colores[clave] ?? 'automático (según el fondo)'}
            alCambiar={(color) => cambiar({ colores: { ...colores, [clave]: color } })}
            sinRestablecer={guardado.ocupado || !colores[clave]}
            alRestablecer={() => cambiar({ colores: { ...colores, [clave]: null } })}
          />
        </Fragment>
      ))}
      <Eleccion
        rotulo="Tipo de letra"
        ayuda="Solo tipos de letra que ya trae el equipo (no se descarga nada)."
        value={espera.fuente}
        opciones={fuentes.map(({ clave, nombre, css }) => ({
          value: clave,
          label: nombre,
          estilo: { fontFamily: css },
        }))}
        onChange={(fuente) => cambiar({ fuente })}
      />
      <Interruptor
        activo={espera.fuente_todo}
        disabled={espera.fuente === ESPERA_DEFECTO.fuente}
        alCambiar={(fuente_todo) => cambiar({ fuente_todo })}
      >
        Usar también este tipo de letra en la pantalla de venta
      </Interruptor>
      <Interruptor activo={espera.negrita_nombre} alCambiar={(negrita_nombre) => cambiar({ negrita_nombre })}>
        Nombre del local en negrita
      </Interruptor>
      <Linea>
        <Boton
          disabled={guardado.ocupado}
          onClick={() => restablecer({ espera: ESPERA_DEFECTO }, 'Pantalla de espera por defecto.')}
        >
          Valores por defecto
        </Boton>
      </Linea>
    </Bloque>
  );
}
