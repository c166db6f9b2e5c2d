// What an import would do, as the server has worked it out.
import type { ReactNode } from 'react';
import type {
  MensajeDeArchivo,
  ProductoNombrado,
  VistaDeCartas,
  VistaDeImportacion,
} from '../../../../comun/tipos/cartaArchivo.ts';
import { Banda } from '../../../components/Banda.tsx';
import { CARTAS_CANAL } from '../../../utils/catalogo/cartasDeCanal.ts';
import formulario from '../formulario.module.css';
import estilos from './archivo.module.css';

/**
 * Limits the lines drawn, not the figure in the summary: 57 products announce (57), list 40 and
 * end with «… y 17 más».
 */
const MAX_EN_LISTA = 40;

/**
 * The family goes first because a name alone may not tell two products apart: 'Bebidas › Agua'.
 */
const nombrar = ({ categoria, nombre }: ProductoNombrado): string => `${categoria} › ${nombre}`;
const textoDeAviso = ({ ruta, mensaje }: MensajeDeArchivo): string =>
  ruta ? `${ruta}: ${mensaje}` : mensaje;

/**
 * Draws the preview of one menu, either alone or inside each fold of ResumenDeCartas. The figures
 * come from resumen and the names from detalle, both taken as the server sent them.
 */
export function ResumenImportacion({ vista }: { vista: VistaDeImportacion }) {
  const { productos, categorias } = vista.resumen;
  // The two lists of removals may be absent from the detail; without the empty defaults, the map
  // calls below would throw.
  const {
    productos_nuevos,
    productos_cambian,
    productos_quitar = [],
    categorias_quitar = [],
  } = vista.detalle;
  // quita marks the figures that take something away. They are highlighted only above zero, and a
  // missing figure is drawn as 0.
  const cifras = [
    { cifra: productos.nuevos, texto: 'productos nuevos (solo en esta carta)' },
    { cifra: productos.cambian, texto: 'productos que cambian' },
    { cifra: productos.quitar, texto: 'productos se quitarían de esta carta', quita: true },
    { cifra: categorias.nuevas, texto: 'familias nuevas (solo en esta carta)' },
    { cifra: categorias.cambian, texto: 'familias que cambian' },
    { cifra: categorias.quitar, texto: 'familias se quitarían de esta carta', quita: true },
  ];
  return (
    <div className={formulario.apartado}>
      <ul className={estilos.cifras}>
        {cifras.map(({ cifra = 0, texto, quita }) => (
          <li key={texto} className={quita && cifra ? estilos.ojo : undefined}>
            <b>{cifra}</b> {texto}
          </li>
        ))}
      </ul>
      {!vista.hayCambios && <Banda tipo="bien">Nada que cambiar: la carta ya es igual que el archivo.</Banda>}
      <ListaImportacion titulo="Productos nuevos" lineas={productos_nuevos.map(nombrar)} />
      <ListaImportacion
        titulo="Productos que cambian"
        lineas={productos_cambian.map((producto) => `${nombrar(producto)} (${producto.campos.join(', ')})`)}
      />
      <ListaImportacion
        titulo="Productos que se quitarían de esta carta"
        lineas={productos_quitar.map(nombrar)}
      />
      <ListaImportacion
        titulo="Familias que se quitarían de esta carta"
        lineas={categorias_quitar.map(({ nombre }) => nombre)}
      />
      <ListaImportacion titulo="Avisos" lineas={vista.advertencias.map(textoDeAviso)} />
    </div>
  );
}

/**
 * Goes through CARTAS_CANAL rather than the keys of the answer, so the menus keep a fixed order
 * and get their titles.
 */
export function ResumenDeCartas({ vista: { cartas, advertencias } }: { vista: VistaDeCartas }) {
  return (
    <div className={formulario.apartado}>
      <p>
        <b>Archivo con todas las cartas.</b> Cada una entra en la suya; las que no vengan en el archivo no se
        tocan.
      </p>
      {CARTAS_CANAL.map(({ id, titulo }) => {
        // A menu that didn't come in the file has no entry here and gets no fold.
        const vista = cartas[id];
        if (!vista) return null;
        const { nuevos, cambian, quitar } = vista.resumen.productos;
        // Counts products alone; the families are inside the fold. With 3, 2 and 0 it reads «3
        // nuevos, 2 cambian», as removals are named only when there are some.
        const cambios = `${nuevos} nuevos, ${cambian} cambian${quitar ? `, ${quitar} se quitarían` : ''}`;
        // Menus with changes start unfolded, so that the user sees them before applying.
        return (
          <details key={id} className={estilos.plegable} open={vista.hayCambios}>
            <summary>
              {titulo} · {vista.hayCambios ? cambios : 'sin cambios'}
            </summary>
            <ResumenImportacion vista={vista} />
          </details>
        );
      })}
      <ListaImportacion titulo="Avisos" lineas={advertencias.map(textoDeAviso)} />
    </div>
  );
}

/**
 * An empty list yields false, which React draws as nothing, so callers can pass every list without
 * checking it first.
 */
function ListaImportacion({ titulo, lineas }: { titulo: string; lineas: string[] }) {
  return (
    lineas.length > 0 && (
      <details className={estilos.plegable}>
        <summary>
          {titulo} ({lineas.length})
        </summary>
        <Primeros cuantos={MAX_EN_LISTA} de={lineas}>
          {(linea) => linea}
        </Primeros>
      </details>
    )
  );
}

/**
 * Draws the first cuantos elements in the order given, leaving to children how each one looks. The
 * closing line appears only when some are left over: exactly cuantos elements add none.
 */
export function Primeros<E>({
  cuantos,
  de,
  children,
}: {
  cuantos: number;
  de: E[];
  children(elemento: E): ReactNode;
}) {
  return (
    <ul className={estilos.puntos}>
      {de.slice(0, cuantos).map((elemento, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list is only ever replaced whole.
        <li key={i}>{children(elemento)}</li>
      ))}
      {de.length > cuantos && <li>… y {de.length - cuantos} más</li>}
    </ul>
  );
}
