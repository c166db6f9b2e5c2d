// The menu as the management web reads it, in the stable ids to which it ties its recipes and costs.
import { esCategoriaDeSistema, esProductoDeSistema } from '../../../comun/filasDeSistema.ts';
import { clave } from '../../../comun/nombres.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { huellaDeJson } from '../../utils/huella.ts';
import {
  idFamilia,
  idGrupo,
  idIngrediente,
  idOpcion,
  idProducto,
  idSinPrefijo,
  ingredienteIds,
} from '../catalogo/idsEstables.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { ivaLocal } from '../config/datosLocal.ts';
import { euros } from '../oficina/valores.ts';
import { articulosDeOpciones, type OpcionConEnlace } from '../stock/articuloDeOpcion.ts';
import { aIsoZ } from '../tunel/protocolo/protocolo.ts';
import { K } from './enlace.ts';

/**
 * Builds the whole menu from the database and saves a new version time when its content changes.
 * cartaConVersion gets the menu from construirCartaGestion, hashes it and compares that with the
 * saved hash. leerIngredientes and leerPasos each return a map from product id to rows, which the
 * product loop joins in memory instead of querying per product. That loop also collects the
 * ingredients it meets, so the ingredient list can be put together only after it.
 */
const ALERGENO_API: Record<string, string> = { huevo: 'huevos', frutos_cascara: 'frutos_de_cascara' };

type Nombrada = { id: number; nombre: string };
type Producto = Nombrada & Record<'categoria_id' | 'precio' | 'disponible', number> & { iva: number | null };
/**
 * `de` is the row id of the owner: the product here, the step in Opcion. Public ids are made from
 * uid instead.
 */
type Paso = Nombrada & Record<'uid' | 'de' | 'obligatorio' | 'max', number>;
type Opcion = OpcionConEnlace & Record<'uid' | 'de' | 'suplemento', number> & { producto_id: number | null };
type Texto = { de: number; texto: string };

/** The version is the time at which a change was first noticed here, not that of the edit. */
export function cartaConVersion(db: Base) {
  const carta = construirCartaGestion(db);
  const hash = huellaDeJson(carta);
  // A missing version also forces the write, so the answer carries one even if the hash already
  // matches.
  if (hash !== getConfig(db, K.cartaHash) || !getConfig(db, K.cartaVersion)) {
    transaccion(db, () => {
      setConfig(db, K.cartaHash, hash);
      setConfig(db, K.cartaVersion, aIsoZ(Date.now()));
    });
  }
  return { ok: true, version: getConfig(db, K.cartaVersion), hash, ...carta };
}

/**
 * Rows keep their query order within each group. An owner without rows has no entry, hence the `??
 * []` wherever these maps are read.
 */
const porDueno = <F extends { de: number }>(filas: F[]) => Map.groupBy(filas, ({ de }) => de);

function construirCartaGestion(db: Base) {
  const familias = db.sql.all<Nombrada & { orden: number }>`SELECT id, nombre, orden FROM categorias
    WHERE eliminado = 0 ORDER BY orden, id`.filter(({ nombre }) => !esCategoriaDeSistema(nombre));
  // Serves twice: a product whose family is not in it is left out of the menu, and its names tell
  // the menus family below.
  const familiaDe = new Map(familias.map(({ id, nombre }) => [id, nombre]));
  const filas = db.sql
    .all<Producto>`SELECT id, nombre, categoria_id, precio, disponible, iva_porcentaje AS iva
    FROM productos WHERE eliminado = 0 ORDER BY orden, id`.filter(
    ({ nombre, categoria_id }) => familiaDe.has(categoria_id) && !esProductoDeSistema(nombre),
  );
  // Ingredients first: an option may be named like one that gets its id only now.
  const ingredientesDe = leerIngredientes(db, filas);
  const pasosDe = leerPasos(db);
  const alergenosDe = porDueno(
    db.sql.all<Texto>`SELECT producto_id AS de, alergeno AS texto FROM producto_alergenos`,
  );
  // Read after leerIngredientes, so that names which got their id in that call are found too.
  const guardados = new Map(
    db.sql.all<Nombrada>`SELECT id, nombre FROM ingredientes`.map(({ id, nombre }) => [id, nombre]),
  );
  const general = ivaLocal(db);

  /** An ingredient goes by the text under which it is first met. */
  const vistos = new Map<number, string | undefined>();
  // Filling `vistos` is a side effect of this map, so it must run before the ingredient list is
  // built in the return.
  const productos = filas.map((producto) => {
    const ingredientes = ingredientesDe.get(producto.id) ?? [];
    const pasos = pasosDe.get(producto.id) ?? [];
    const opciones = pasos.flatMap((paso) => paso.opciones);
    for (const { id, nombre } of ingredientes) vistos.getOrInsert(id, nombre);
    // Options without an ingredient yield an empty list here and drop out. The others take their
    // stored name, unless a product's text came first.
    for (const id of opciones.flatMap((opcion) => idSinPrefijo(opcion.ingrediente_id, 'i') ?? []))
      vistos.getOrInsert(id, guardados.get(id));
    // One option that stands for a product is enough to make a menu, whatever its family.
    const esMenu =
      opciones.some((opcion) => opcion.producto_id) || familiaDe.get(producto.categoria_id) === 'Menús';
    // A product that is not available stays in the menu with `activo` false. A VAT of 0 is kept,
    // as only null takes the general rate. Allergens are read in no set order, so sorting them
    // keeps the hash from changing when nothing else did.
    return {
      id: idProducto(producto.id),
      nombre: producto.nombre,
      familia_id: idFamilia(producto.categoria_id),
      tipo: esMenu ? 'menu' : 'producto',
      precio: euros(producto.precio),
      iva: producto.iva ?? general,
      activo: producto.disponible !== 0,
      ingredientes: ingredientes.map(({ id }) => ({ ingrediente_id: idIngrediente(id) })),
      grupos: pasos.map(({ uid }) => idGrupo(uid)),
      alergenos: (alergenosDe.get(producto.id) ?? []).map(({ texto }) => ALERGENO_API[texto] ?? texto).sort(),
    };
  });

  // Groups come from the listed products only, and carry the product's name: step "Punto" of
  // "Burger" becomes "Burger · Punto".
  return {
    familias: familias.map(({ id, nombre, orden }) => ({ id: idFamilia(id), nombre, orden })),
    ingredientes: [...vistos]
      .sort(([a], [b]) => a - b)
      .map(([id, nombre]) => ({ id: idIngrediente(id), nombre, alergenos: [] })),
    insumos: db.sql.all`SELECT 's' || s.id AS id, nombre, coalesce(nullif(unidad, ''), 'ud') AS unidad
      FROM insumos s ORDER BY orden, s.id`,
    grupos: filas.flatMap((producto) =>
      (pasosDe.get(producto.id) ?? []).map(({ uid, nombre, obligatorio, max, opciones }) => ({
        id: idGrupo(uid),
        nombre: `${producto.nombre} · ${nombre}`,
        min: obligatorio ? 1 : 0,
        max,
        opciones,
      })),
    ),
    productos,
  };
}

/**
 * Texts are reduced to one of each before their ids are asked for, and only those of listed
 * products take part.
 */
function leerIngredientes(db: Base, productos: Producto[]) {
  const listados = new Set(productos.map(({ id }) => id));
  const filas = db.sql.all<Texto>`SELECT producto_id AS de, texto FROM producto_ingredientes
    ORDER BY orden, id`.filter(({ de }) => listados.has(de));
  const textos = [...new Set(filas.map(({ texto }) => texto))];
  const porClave = ingredienteIds(db, textos);
  // porClave is keyed by the normalised name, so two spellings with the same key share one id
  // while each row keeps its own text.
  const ids = new Map(textos.map((texto) => [texto, porClave.get(clave(texto))]));
  return porDueno(
    filas.flatMap(({ de, texto }) => {
      const id = ids.get(texto);
      return id ? { de, id, nombre: texto } : [];
    }),
  );
}

/** Each product's steps that have any option. */
function leerPasos(db: Base) {
  const opciones = db.sql.all<Opcion>`SELECT grupo_id AS de, uid, texto, suplemento, producto_id, articulo
    FROM producto_grupo_opciones ORDER BY orden, id`;
  // The result is matched to `opciones` by position, so neither list may be filtered or sorted
  // before they are joined.
  const articulos = articulosDeOpciones(db, opciones);
  const opcionesDe = porDueno(
    opciones.map((fila, i) => ({ de: fila.de, opcion: comoViaja(fila, articulos[i]?.efectivo) })),
  );
  return porDueno(
    db.sql.all<Paso>`SELECT id, uid, producto_id AS de, nombre, obligatorio, max_selecciones AS max
      FROM producto_grupos ORDER BY orden, id`
      .map((paso) => ({ ...paso, opciones: (opcionesDe.get(paso.id) ?? []).map(({ opcion }) => opcion) }))
      .filter((paso) => paso.opciones.length),
  );
}

/**
 * An article 'i12' travels both as articulo_id and as ingrediente_id; one with another prefix only
 * as articulo_id. Fields left undefined vanish from the JSON.
 */
const comoViaja = ({ uid, texto, suplemento, producto_id }: Opcion, articulo?: string | null) => ({
  id: idOpcion(uid),
  nombre: texto,
  suplemento: euros(suplemento),
  producto_id: producto_id ? idProducto(producto_id) : undefined,
  articulo_id: articulo ?? undefined,
  ingrediente_id: articulo?.startsWith('i') ? articulo : undefined,
});
