// A menu pushed by the central server: checked by its hash, turned into a menu file and imported as one.
import { createHash } from 'node:crypto';
import { esGrupoExtras } from '../../../comun/extras.ts';
import { colapsar } from '../../../comun/nombres.ts';
import type { MensajeDeArchivo, ResumenDeImportacion } from '../../../comun/tipos/cartaArchivo.ts';
import type { Base } from '../../db/sqlite.ts';
import { type Fallo, fallo } from '../../utils/fallo.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import { aplicarCarta, type OpcionesDeImportacion } from './aplicarCarta.ts';
import { FORMATO as FORMATO_DE_ARCHIVO, VERSION } from './cartaFormato.ts';
import type { Conservar } from './planDeImportacion.ts';

export const FORMATO = 'carta-1';
/** The reason of a failure travels in a heartbeat. */
export const MAX_MOTIVO = 300;

type ResultadoCartaUno =
  | {
      ok: true;
      aplicada: boolean;
      resumen: ReturnType<typeof contadoresDe>;
      copia: string | null;
      advertencias: number;
    }
  | { ok: false; error: string; errores: MensajeDeArchivo[] };

/** Never throws: a failure is a result, and has changed nothing. */
export async function aplicarCartaUno(
  db: Base,
  respuesta: unknown,
  opciones: Pick<OpcionesDeImportacion, 'dataDir' | 'alAplicar' | 'canal' | 'ahora'> = {},
): Promise<ResultadoCartaUno> {
  const { carta, hash, modo } = esRegistro(respuesta) ? respuesta : ({} as Registro);
  try {
    if (hashCarta(carta) !== hash) {
      return {
        ok: false,
        error: 'hash no coincide',
        errores: [{ ruta: 'hash', mensaje: 'hash no coincide' }],
      };
    }
    const { aplicada, resumen, conservados, copia, advertencias } = await aplicarCarta(db, convertir(carta), {
      ...opciones,
      ...(modo === 'reemplazar' && { modo: 'sustituir', conservar: crearConservar(db) }),
      alergenosSinRevisar: true,
    });
    return {
      ok: true,
      aplicada,
      resumen: contadoresDe(resumen, conservados?.productos.length),
      copia,
      advertencias: advertencias.length,
    };
  } catch (error) {
    return comoResultado(error as Fallo);
  }
}

/** Over the content with its keys as they came, unlike the sorted form that hashes the remote settings. */
export const hashCarta = (carta: unknown): string =>
  `sha256:${createHash('sha256')
    .update(JSON.stringify(carta ?? null))
    .digest('hex')}`;

/** All five count products. */
export const contadoresDe = ({ productos }: ResumenDeImportacion, omitidos = 0) => ({
  creados: productos.nuevos,
  actualizados: productos.cambian,
  sin_cambios: productos.sin_cambios,
  desactivados: productos.quitar ?? productos.ocultar,
  omitidos,
});

export function motivoDe({ message, errores = [] }: Fallo): string {
  const primeros = errores.slice(0, 3).map(({ ruta, mensaje }) => (ruta ? `${ruta}: ${mensaje}` : mensaje));
  const texto =
    colapsar(primeros.length ? `${message}: ${primeros.join('; ')}` : message) || 'error desconocido';
  return texto.length > MAX_MOTIVO ? `${texto.slice(0, MAX_MOTIVO - 1)}…` : texto;
}

function comoResultado(causa: Fallo): ResultadoCartaUno {
  const error = motivoDe(causa);
  return {
    ok: false,
    error,
    errores: causa.errores?.length ? causa.errores : [{ ruta: '', mensaje: error }],
  };
}

/** The members that travel, each with the condition under which it does. The rest counts as not said. */
type Miembros = Record<string, (valor: unknown) => boolean>;

const siempre = () => true;
const esDado = (valor: unknown) => valor !== null;
const esBooleano = (valor: unknown) => typeof valor === 'boolean';
const listaConAlgo = (valor: unknown) => Array.isArray(valor) && valor.length > 0;

const DE_FAMILIA: Miembros = {
  nombre: siempre,
  cocina: (valor) => valor === 1 || valor === 2 || valor === null,
  orden: Number.isInteger,
  activa: esBooleano,
  canales: esRegistro,
  extras: esRegistro,
};

/** Only the owner, at the till, says that allergens are reviewed. */
const DE_PRODUCTO: Miembros = {
  nombre: siempre,
  precio: siempre,
  descripcion: esDado,
  iva: esDado,
  cocina: (valor) => valor === 1 || valor === 2 || valor === 'familia' || valor === 'ninguna',
  disponible: esBooleano,
  ingredientes: listaConAlgo,
  alergenos: listaConAlgo,
  opciones: listaConAlgo,
  grupos: listaConAlgo,
  canales: esRegistro,
  carta_web: esBooleano,
  orden: Number.isInteger,
  pasos: (valor) => esRegistro(valor) && Object.keys(valor).length > 0,
};

/** Families and products keep their positions, so the path of an error names the same place in both. */
function convertir(carta: unknown): Registro {
  const rechazo = (ruta: string, mensaje: string) =>
    fallo(mensaje, 400, undefined, { errores: [{ ruta, mensaje }] });
  if (!esRegistro(carta) || carta.formato !== FORMATO) {
    throw rechazo('formato', `la carta no tiene el formato "${FORMATO}"`);
  }
  if (!Array.isArray(carta.categorias)) throw rechazo('categorias', 'la carta no trae la lista "categorias"');
  const categorias = carta.categorias.map((familia: Registro | null) => ({
    ...copiar(familia, DE_FAMILIA),
    productos: Array.isArray(familia?.productos) ? familia.productos.map((p) => copiar(p, DE_PRODUCTO)) : [],
  }));
  return { formato: FORMATO_DE_ARCHIVO, version: VERSION, categorias };
}

const copiar = (origen: unknown, miembros: Miembros): Registro =>
  Object.fromEntries(
    Object.entries(esRegistro(origen) ? origen : {}).filter(
      ([nombre, valor]) => Object.hasOwn(miembros, nombre) && miembros[nombre]?.(valor),
    ),
  );

const MENUS = 'menus';

/** Replacing spares what an open order holds, and set menus, which the central server's menus do not carry. */
function crearConservar(db: Base): Conservar {
  // Each plan asks anew: an order may have been opened while the base was copied.
  const abiertosPorPlan = new WeakMap<object, Set<number>>();
  const enPedidosAbiertos = (): Set<number> =>
    new Set(
      db.sql.all<{ producto_id: number }>`SELECT DISTINCT producto_id FROM items_pedido
        WHERE pedido_id IN (SELECT id FROM pedidos WHERE estado NOT IN ('entregado', 'cancelado'))`.map(
        (fila) => fila.producto_id,
      ),
    );
  return {
    producto({ id, familia }, estado) {
      const abiertos = abiertosPorPlan.get(estado) ?? enPedidosAbiertos();
      abiertosPorPlan.set(estado, abiertos);
      if (abiertos.has(id)) return 'pedido_abierto';
      const grupos = estado.gruposDe(id);
      const esMenu =
        familia?.clave === MENUS ||
        grupos.some(({ opciones }) => opciones.some((opcion) => opcion.producto_id !== null)) ||
        grupos.filter(({ nombre }) => !esGrupoExtras(nombre)).length >= 2;
      return esMenu ? 'menu' : null;
    },
    categoria: ({ clave }) => (clave === MENUS ? 'menus' : null),
  };
}
