// Writes the catalogue as a menu file. The central server compares hashes of it: the order of keys counts.
import type { CartaDeCanal } from '../../../comun/cartas.ts';
import { colapsar } from '../../../comun/nombres.ts';
import type { TablaExtras } from '../../../comun/tipos/extras.ts';
import type { GrupoDeProducto, OpcionDeGrupo } from '../../../comun/tipos/producto.ts';
import { leerTitulosPasos } from '../../../comun/titulosPasos.ts';
import type { Base } from '../../db/sqlite.ts';
import { isoDeUtc, textoUtc } from '../../utils/fechas.ts';
import { normalizarCartaCanal } from '../catalogo/menusDeCanal.ts';
import { FORMATO, VERSION } from './cartaFormato.ts';
import {
  type Estado,
  type FamiliaLeida,
  familiasDe,
  leerEstado,
  type ProductoLeido,
  productosDe,
} from './estadoCarta.ts';

/** One menu, or the whole catalogue without `canal`. */
export function exportarCarta(
  db: Base,
  { canal, ahora = () => new Date() }: { canal?: unknown; ahora?: () => Date } = {},
) {
  const carta = normalizarCartaCanal(canal);
  const fuente = leerEstado(db);
  const categorias = sinGemelos(familiasDe(fuente.categorias, carta))
    .map((familia) => familiaParaArchivo(fuente, familia, carta))
    .filter(({ productos }) => !carta || productos.length);
  return { formato: FORMATO, version: VERSION, exportado_en: isoDeUtc(textoUtc(ahora())), categorias };
}

/** A file may not name two rows alike: the first one stands. */
function sinGemelos<F extends { clave: string }>(filas: F[]): F[] {
  const vistas = new Set<string>();
  return filas.filter((fila) => !vistas.has(fila.clave) && vistas.add(fila.clave));
}

const euros = (centimos: number): number => Math.round(centimos) / 100;

function familiaParaArchivo(fuente: Estado, familia: FamiliaLeida, carta: CartaDeCanal | null) {
  const { id, nombre, fila } = familia;
  const extras = extrasParaArchivo(fuente.extrasDe(id));
  return {
    nombre,
    orden: fila.orden,
    activa: !!fila.activo,
    cocina: fila.cocina,
    canales: {
      barra: !!fila.canal_barra,
      kiosco: !!fila.canal_kiosco,
      web: !!fila.canal_web,
      telefono: !!fila.canal_telefono,
      domicilio: !!fila.canal_domicilio,
    },
    ...(Object.keys(extras).length > 0 && { extras }),
    productos: sinGemelos(productosDe(familia.productos, carta)).map((p) => productoParaArchivo(fuente, p)),
  };
}

function extrasParaArchivo({ precio_defecto, precio_grande, precios }: TablaExtras) {
  const grande = (precio: number | null) => precio !== null && { precio_grande: euros(precio) };
  const filas = precios.map((fila) => ({
    ingrediente: colapsar(fila.ingrediente),
    precio: euros(fila.precio),
    ...grande(fila.precio_grande),
  }));
  return {
    ...(precio_defecto !== null && { precio_defecto: euros(precio_defecto) }),
    ...grande(precio_grande),
    ...(filas.length > 0 && { precios: filas }),
  };
}

function productoParaArchivo(fuente: Estado, { id, nombre, fila }: ProductoLeido) {
  const descripcion = colapsar(fila.descripcion);
  const ingredientes = fuente.ingredientesDe(id).map(colapsar);
  const alergenos = fuente.alergenosDe(id);
  const opciones = fuente.opcionesDe(id).map(colapsar);
  const grupos = fuente.gruposDe(id).filter((grupo) => grupo.opciones.length);
  const pasos = leerTitulosPasos(fila.titulos_pasos);
  return {
    nombre,
    precio: euros(fila.precio),
    ...(descripcion !== '' && { descripcion }),
    ...(fila.iva_porcentaje !== null && { iva: fila.iva_porcentaje }),
    cocina: fila.sin_cocina ? 'ninguna' : (fila.cocina ?? 'familia'),
    carta_web: !!fila.visible_web,
    disponible: !!fila.disponible,
    canales: {
      barra: !!fila.canal_barra,
      kiosco: !!fila.canal_kiosco,
      telefono: !!fila.canal_telefono,
      domicilio: !!fila.canal_domicilio,
    },
    orden: fila.orden,
    ...(ingredientes.length > 0 && { ingredientes }),
    ...(alergenos.length > 0 && { alergenos }),
    ...((alergenos.length > 0 || fila.alergenos_revisados === 1) && {
      alergenos_revisados: !!fila.alergenos_revisados,
    }),
    ...(opciones.length > 0 && { opciones }),
    ...(grupos.length > 0 && { grupos: grupos.map((grupo) => grupoParaArchivo(fuente, grupo)) }),
    ...(Object.keys(pasos).length > 0 && { pasos }),
  };
}

const grupoParaArchivo = (fuente: Estado, grupo: GrupoDeProducto) => ({
  nombre: grupo.nombre,
  minimo: grupo.obligatorio ? 1 : 0,
  maximo: Math.max(grupo.max_selecciones, 1),
  opciones: grupo.opciones.map((opcion) => opcionParaArchivo(fuente, opcion)),
  ...(grupo.solo_si && { solo_si: grupo.solo_si }),
});

function opcionParaArchivo(fuente: Estado, { texto, suplemento, producto_id }: OpcionDeGrupo) {
  const producto = fuente.vinculoA(producto_id);
  if (!suplemento && !producto) return texto;
  return {
    texto,
    ...(suplemento !== 0 && { suplemento: euros(suplemento) }),
    ...(producto && { producto }),
  };
}
