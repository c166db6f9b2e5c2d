// Writes what a plan says, inside the caller's transaction. No row is deleted, and none changes family.
import { type CartaDeCanal, COLUMNAS_CARTA, flagsNuevosDeCarta } from '../../../comun/cartas.ts';
import { clave } from '../../../comun/nombres.ts';
import type { Canal } from '../../../comun/tipos/canales.ts';
import { textoParaGuardar } from '../../../comun/titulosPasos.ts';
import { type Base, lista, type Valor } from '../../db/sqlite.ts';
import { guardarAlergenos } from '../catalogo/alergenosService.ts';
import { guardarTablaExtras } from '../catalogo/extrasDeFamilia.ts';
import { ponerFamiliaEnCarta } from '../catalogo/familiasService.ts';
import { guardarGrupos } from '../catalogo/gruposService.ts';
import { idSinPrefijo, vincularIngredientes } from '../catalogo/idsEstables.ts';
import { guardarIngredientes } from '../catalogo/ingredientesService.ts';
import { guardarOpciones } from '../catalogo/productosService.ts';
import { cocinaDeArchivo } from './camposQueCambian.ts';
import { CANALES_FAMILIA, CANALES_PRODUCTO, type FilaDeArchivo } from './cartaFormato.ts';
import { type FamiliaLeida, type ProductoLeido, productosDe } from './estadoCarta.ts';
import type { AccionDeFamilia, AccionDeProducto, Plan } from './planDeImportacion.ts';

/**
 * What the first pass leaves for guardarPasos: a new product has no id until its row is written.
 */
interface Escrito {
  id: number;
  familia: AccionDeFamilia;
  accion: AccionDeProducto;
}

/**
 * The order matters. A family is written before its products, which need its id, and a product
 * before its lists. Groups wait until every product has an id, and what is left over is withdrawn
 * last.
 */
export function ejecutarPlan(db: Base, plan: Plan): void {
  const escribir = escritorDeFilas(db);
  const escritos = plan.familias.flatMap((familia): Escrito[] => {
    const familiaId = guardarFamilia(db, escribir, familia, plan.canal);
    return familia.productos.map((accion) => {
      const id = guardarProducto(escribir, familiaId, accion, plan.canal);
      guardarListas(db, id, accion, plan.idsVigentes);
      return { id, familia, accion };
    });
  });
  // An option may be a product that comes later in the file.
  guardarPasos(db, plan, escritos);
  retirarLoQueSobra(db, plan);
}

/** An undefined value is not written: a new row takes the base's default, a stored one keeps what it has. */
type Columnas = Record<string, Valor | boolean | undefined>;
/**
 * Without an id it inserts, with one it updates; either way it returns the id of the row.
 */
type Escribir = (tabla: 'categorias' | 'productos', id: number | undefined, columnas: Columnas) => number;

/**
 * Statements are kept by their SQL text for the length of one plan, so rows that give the same
 * columns share one.
 */
function escritorDeFilas(db: Base): Escribir {
  const sentencias = new Map<string, ReturnType<Base['prepare']>>();
  return (tabla, id, columnas) => {
    // Only undefined is dropped; null is written. For id 7, { nombre: 'A', orden: undefined,
    // eliminado: 0 } becomes SET nombre = ?, eliminado = ? with the values 'A', 0 and 7. At least
    // one column must remain, or the SQL is not valid.
    const dadas = Object.keys(columnas).filter((columna) => columnas[columna] !== undefined);
    const valores = dadas
      .map((columna) => columnas[columna] ?? null)
      .map((valor) => (typeof valor === 'boolean' ? Number(valor) : valor));
    const sql = id
      ? `UPDATE ${tabla} SET ${dadas.join(' = ?, ')} = ?, updated_at = datetime('now') WHERE id = ?`
      : `INSERT INTO ${tabla} (${dadas.join(', ')}) VALUES (${dadas.map(() => '?').join(', ')})`;
    const sentencia = sentencias.get(sql) ?? db.prepare(sql);
    sentencias.set(sql, sentencia);
    const { lastInsertRowid } = id ? sentencia.run(...valores, id) : sentencia.run(...valores);
    // After an update lastInsertRowid says nothing about this row, so the id that was given is
    // returned.
    return id ?? Number(lastInsertRowid);
  };
}

/**
 * For a new row every field counts as changed, whatever the plan lists.
 */
const cambia = ({ existente, campos }: AccionDeFamilia | AccionDeProducto, campo: string): boolean =>
  !existente || campos.includes(campo);

/**
 * A channel that the file does not mention gives undefined, so its stored flag stays.
 */
const columnasDeCanales = (canales: readonly Canal[], archivo: FilaDeArchivo): Columnas =>
  Object.fromEntries(canales.map((canal) => [`canal_${canal}`, archivo.canales?.[canal]]));

/** A new row, or one that was deleted, is in that menu alone; any other enters it and keeps its other flags. */
function columnasDeCarta(
  carta: CartaDeCanal | null,
  de: 'fam' | 'prod',
  existente: FamiliaLeida | ProductoLeido | undefined,
): Columnas {
  // A plan without a menu adds no flags here. Otherwise callers spread these columns last, so they
  // win over the same columns taken from the file.
  if (!carta) return {};
  if (existente && !existente.fila.eliminado) return { [COLUMNAS_CARTA[carta][de]]: 1 };
  // The same flags serve both tables. Undefined makes the writer skip visible_web for a family and
  // canal_web for a product.
  return { ...flagsNuevosDeCarta(carta), [de === 'fam' ? 'visible_web' : 'canal_web']: undefined };
}

function guardarFamilia(db: Base, escribir: Escribir, accion: AccionDeFamilia, carta: CartaDeCanal | null) {
  const { archivo, existente, campos, productos } = accion;
  // Only products that already have a row are passed; new ones have no id yet and get their flags
  // in guardarProducto.
  if (existente && carta) {
    ponerFamiliaEnCarta(
      db,
      existente.id,
      carta,
      productos.flatMap((producto) => producto.existente?.id ?? []),
    );
  }
  // An empty list of changes also passes this test, so an unchanged family is not touched. If only
  // 'en_esta_carta' remains besides 'extras', just the menu flag is written. Any other change
  // writes all the columns the file gives, and a deleted family comes back active unless the file
  // says otherwise.
  const id =
    existente && campos.every((campo) => campo === 'extras')
      ? existente.id
      : escribir('categorias', existente?.id, {
          ...((!existente || campos.some((campo) => campo !== 'extras' && campo !== 'en_esta_carta')) && {
            nombre: archivo.nombre,
            orden: archivo.orden,
            activo: archivo.activa ?? (existente?.fila.eliminado ? true : undefined),
            eliminado: 0,
            cocina: archivo.cocina,
            ...columnasDeCanales(CANALES_FAMILIA, archivo),
          }),
          ...columnasDeCarta(carta, 'fam', existente),
        });
  // The extras are saved apart from the row and need its id, which a new family has only now.
  if (archivo.extras && cambia(accion, 'extras')) guardarTablaExtras(db, id, archivo.extras);
  return id;
}

function guardarProducto(
  escribir: Escribir,
  familiaId: number,
  { archivo, existente, campos }: AccionDeProducto,
  carta: CartaDeCanal | null,
): number {
  // An unchanged product keeps its updated_at, but its id is still needed for the lists and links.
  if (existente && !campos.length) return existente.id;
  // With campos ['en_esta_carta'] only the menu flag is written; with ['precio'] so is every
  // column the file gives. An empty description clears the stored one, while an absent one leaves
  // it.
  return escribir('productos', existente?.id, {
    ...((!existente || campos.some((campo) => campo !== 'en_esta_carta')) && {
      categoria_id: familiaId,
      nombre: archivo.nombre,
      descripcion: archivo.descripcion === '' ? null : archivo.descripcion,
      precio: archivo.precio,
      iva_porcentaje: archivo.iva,
      orden: archivo.orden,
      ...cocinaDeArchivo(archivo),
      visible_web: archivo.web,
      disponible: archivo.disponible ?? (existente?.fila.eliminado ? true : undefined),
      ...columnasDeCanales(CANALES_PRODUCTO, archivo),
      alergenos_revisados: archivo.alergenosRevisados,
      titulos_pasos: archivo.pasos && textoParaGuardar(archivo.pasos),
      eliminado: 0,
    }),
    ...columnasDeCarta(carta, 'prod', existente),
  });
}

/**
 * A list that the file leaves out keeps what is stored. An empty list is still a list and is
 * passed on to be saved.
 */
function guardarListas(db: Base, id: number, accion: AccionDeProducto, idsVigentes: boolean): void {
  const { opciones, ingredientes, ingredientesIds = [], alergenos } = accion.archivo;
  if (opciones && cambia(accion, 'opciones')) guardarOpciones(db, id, opciones);
  if (ingredientes && cambia(accion, 'ingredientes')) {
    // The file's ids are used only while the plan holds them valid, as with the uids in
    // guardarPasos.
    if (idsVigentes) vincularIngredientes(db, ingredientes, ingredientesIds);
    guardarIngredientes(db, id, ingredientes);
  }
  if (alergenos && cambia(accion, 'alergenos')) guardarAlergenos(db, id, alergenos);
}

/** No stock article is passed, so an option that is recognised keeps its own. */
function guardarPasos(db: Base, plan: Plan, escritos: Escrito[]): void {
  // Built after all the rows are written, so links can reach products this plan has just created.
  const productoDe = indiceDeVinculos(plan, escritos);
  const uid = (id: string | undefined, prefijo: string) =>
    plan.idsVigentes ? idSinPrefijo(id, prefijo) : null;
  for (const { id, accion } of escritos) {
    if (!accion.archivo.grupos || !cambia(accion, 'grupos')) continue;
    const grupos = accion.archivo.grupos.map((grupo) => ({
      ...grupo,
      uid: uid(grupo.idArchivo, 'g'),
      opciones: grupo.opciones.map(({ idArchivo, texto, suplemento, vinculo }) => ({
        uid: uid(idArchivo, 'o'),
        texto,
        suplemento,
        producto_id: vinculo && productoDe(clave(vinculo.categoria), clave(vinculo.nombre)),
      })),
    }));
    // An option whose linked product is not found is still saved, with a null producto_id.
    guardarGrupos(db, id, grupos);
  }
}

/** Among products of one name the file's own come first, then those of its menu, then any other. */
function indiceDeVinculos({ estado, canal }: Plan, escritos: Escrito[]) {
  // The first id noted under a key stays, so the order of the two loops below is the precedence.
  const ids = new Map<string, number>();
  const anotar = (familia: string, nombre: string, id: number) => {
    // A name key holds no line break.
    for (const llave of [`${familia}\n${nombre}`, nombre]) if (!ids.has(llave)) ids.set(llave, id);
  };
  for (const { id, familia, accion } of escritos) anotar(familia.archivo.clave, accion.archivo.clave, id);
  for (const producto of [...productosDe(estado.productos, canal), ...productosDe(estado.productos, null)]) {
    if (producto.familia) anotar(producto.familia.clave, producto.clave, producto.id);
  }
  // The family's own product wins over a bare name. If product 4 is noted as postres/agua and then
  // 9 as bebidas/agua, a link to bebidas/agua gives 9, and one to a family without agua gives 4.
  return (familia: string, nombre: string) => ids.get(`${familia}\n${nombre}`) ?? ids.get(nombre) ?? null;
}

/**
 * A plan for one menu only clears that menu's flags; without a menu the rows are marked as deleted
 * but stay in the table.
 */
function retirarLoQueSobra(db: Base, { canal, sobran }: Plan): void {
  if (canal) {
    quitarDeLaCarta(db, canal, sobran);
    return;
  }
  cambiarTodas(db, 'productos', 'eliminado = 1, disponible = 0, visible_web = 0', sobran.productos);
  cambiarTodas(db, 'categorias', 'eliminado = 1, activo = 0', sobran.categorias);
}

/** Only that menu's flag changes: the phone keeps its own, also when the menu is the local one. */
export function quitarDeLaCarta(
  db: Base,
  carta: CartaDeCanal,
  { productos, categorias }: Plan['sobran'],
): void {
  cambiarTodas(db, 'productos', `${COLUMNAS_CARTA[carta].prod} = 0`, productos);
  cambiarTodas(db, 'categorias', `${COLUMNAS_CARTA[carta].fam} = 0`, categorias);
}

/**
 * The ids travel as one JSON array, so a single placeholder serves any number of rows, and an
 * empty list changes nothing. The table and the change go into the SQL as text, so they must come
 * from code and not from data.
 */
function cambiarTodas(db: Base, tabla: string, cambio: string, filas: { id: number }[]): void {
  db.prepare(
    `UPDATE ${tabla} SET ${cambio}, updated_at = datetime('now') WHERE id IN (SELECT value FROM json_each(?))`,
  ).run(lista(filas.map(({ id }) => id)));
}
