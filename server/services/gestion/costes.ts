// Costs and the sold-out list from the management web. One reception replaces all that the former ones said.
import type { CambioDeAgotados, ProductoNombrado } from '../../../comun/tipos/gestion.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import { idOpcion, idProducto, idSinPrefijo } from '../catalogo/idsEstables.ts';
import { setConfig } from '../config/configService.ts';
import { estaSinGestion } from '../stock/sinInventarioService.ts';
import { aIsoZ } from '../tunel/protocolo/protocolo.ts';
import { K } from './enlace.ts';
import { esNumeroHasta, esTexto, esTextoOpcional, exigir, exigirCabida } from './formato.ts';
import { costesDeEstado, leerAgotados } from './rastro.ts';

/**
 * Takes one reception of costs and sold-out products, checks it whole and then writes it in a
 * single transaction. validar turns the body into numeric ids and checked costs before anything is
 * stored, and aplicarCostes drops a reception whose version is not newer than the last. The three
 * writers then replace product costs, option costs and the sold-out list, the last by comparing it
 * with the list saved the time before.
 */
const MAX_ELEMENTOS = 20_000;
const MAX_COSTE = 10_000_000;

type Recepcion = ReturnType<typeof validar>;

export function aplicarCostes(
  db: Base,
  cuerpo: unknown,
): { version: number; aplicada: boolean; cambioAgotados?: CambioDeAgotados } {
  const { version, productos, opciones, agotados } = validar(cuerpo);
  const anterior = costesDeEstado(db);
  // With version 7 stored, 7 or 6 is answered with 7 and not applied, while 8 goes on. Before the
  // first reception any valid version passes, 0 included.
  if (anterior.recibido && version <= anterior.version) return { version: anterior.version, aplicada: false };
  // The version is saved with the data it stands for: if a write fails, both roll back and the
  // same version can be sent again.
  return transaccion(db, () => {
    setConfig(db, K.costesVersion, version);
    setConfig(db, K.costesRecibidos, aIsoZ(Date.now()));
    setConfig(db, K.costesProductos, guardarCostesDeProductos(db, productos));
    setConfig(db, K.costesOpciones, guardarCostesDeOpciones(db, opciones));
    // While estaSinGestion holds, the list counts as empty, so products that the web had marked as
    // sold out leave it.
    return {
      version,
      aplicada: true,
      cambioAgotados: cambiarAgotados(db, estaSinGestion(db) ? [] : agotados),
    };
  });
}

/** The cost in cents follows too, so that whatever reads it sees the web's value. */
function guardarCostesDeProductos(db: Base, productos: Recepcion['productos']): number {
  // Clearing first is what makes a product absent from this reception lose its web cost.
  db.sql.run`UPDATE productos SET coste_gestion = NULL WHERE coste_gestion IS NOT NULL`;
  let escritos = 0;
  for (const { id, coste } of productos) {
    // A cost of 2.456 stays whole in coste_gestion and becomes 246 cents in coste. A null id
    // matches no row and adds nothing to the count.
    escritos += db.sql.run`UPDATE productos SET coste_gestion = ${coste},
      coste = ${Math.max(0, Math.round(coste * 100))}, updated_at = datetime('now') WHERE id = ${id}`.changes;
  }
  return escritos;
}

function guardarCostesDeOpciones(db: Base, opciones: Recepcion['opciones']): number {
  // An option without a product gets an empty producto_ref, the general cost that
  // crearCalculadorDeCostes falls back to.
  const filas = opciones.flatMap(({ opcion, producto, coste }) =>
    opcion ? [[idOpcion(opcion), producto ? idProducto(producto) : '', coste]] : [],
  );
  db.sql.run`DELETE FROM gestion_costes_opcion`;
  // All rows travel as one JSON parameter, so a long list still takes a single statement.
  db.sql.run`INSERT OR REPLACE INTO gestion_costes_opcion (opcion_ref, producto_ref, coste)
    SELECT value ->> 0, value ->> 1, value ->> 2 FROM json_each(${JSON.stringify(filas)})`;
  return filas.length;
}

/**
 * Only what enters or leaves the list is touched, and what this system switched off itself stays off. A mirror
 * that took the state of its source while that was on the list comes back with it.
 */
function cambiarAgotados(db: Base, pedidos: number[]): CambioDeAgotados | undefined {
  const nombres = new Map(
    db.sql.all<ProductoNombrado>`SELECT id, nombre FROM productos`.map(({ id, nombre }) => [id, nombre]),
  );
  const antes = new Set(leerAgotados(db));
  // Ids of products that do not exist are dropped, and repeated ones merge.
  const ahora = new Set(pedidos.filter((id) => nombres.has(id)));
  // From {3, 5} to {5, 8}, 8 is new and 3 is removed. 5 is left alone, so if someone made it
  // available by hand meanwhile, it stays so.
  const [nuevos, quitados] = [[...ahora.difference(antes)], [...antes.difference(ahora)]];
  db.sql.run`UPDATE productos SET disponible = 0, updated_at = datetime('now')
    WHERE id IN (SELECT value FROM json_each(${lista(nuevos)}))`;
  // The NOT IN keeps off a mirror that is itself on the new list, although its source has just
  // left it.
  db.sql.run`UPDATE productos SET disponible = 1, updated_at = datetime('now')
    WHERE (id IN (SELECT value FROM json_each(${lista(quitados)}))
        OR descuenta_de IN (SELECT value FROM json_each(${lista(quitados)})))
      AND id NOT IN (SELECT value FROM json_each(${lista([...ahora])})) AND eliminado = 0 AND agotado_tavol = 0`;
  // This is the list that the next reception compares with, so it must hold what was accepted and
  // not what was asked.
  setConfig(db, K.agotados, lista([...ahora]));
  if (!nuevos.length && !quitados.length) return undefined;
  // A product that left the list because its row is gone has no name any more and shows as "#3".
  const nombrar = (ids: number[]) => ids.map((id) => ({ id, nombre: nombres.get(id) ?? `#${id}` }));
  return { agotados: nombrar([...ahora]), nuevos: nombrar(nuevos), quitados: nombrar(quitados) };
}

/** A text that does not read as an id is no fault: it names nothing. */
function validar(cuerpo: unknown) {
  exigir(esRegistro(cuerpo), 'El cuerpo debe ser un objeto JSON.');
  const { version } = cuerpo;
  exigir(
    typeof version === 'number' && Number.isInteger(version) && version >= 0,
    'version debe ser un número entero mayor o igual que 0.',
  );
  const productos = listaDe(cuerpo, 'productos');
  const opciones = listaDe(cuerpo, 'opciones');
  const agotados = listaDe(cuerpo, 'agotados');
  return {
    version,
    productos: productos.map((entrada) => {
      exigir(
        esRegistro(entrada) && esTexto(entrada.producto_id),
        'Cada producto necesita producto_id (texto).',
      );
      // The cost is checked even when the id names nothing, so a bad number still rejects the
      // whole body.
      return {
        id: idSinPrefijo(entrada.producto_id, 'p') || null,
        coste: leerCoste(entrada.producto_id, entrada.coste),
      };
    }),
    opciones: opciones.map((entrada) => {
      exigir(esRegistro(entrada) && esTexto(entrada.opcion_id), 'Cada opción necesita opcion_id (texto).');
      const coste = leerCoste(entrada.opcion_id, entrada.coste);
      exigir(esTextoOpcional(entrada.producto_id), 'producto_id de una opción debe ser un texto.');
      return {
        opcion: idSinPrefijo(entrada.opcion_id, 'o'),
        producto: idSinPrefijo(entrada.producto_id, 'p'),
        coste,
      };
    }),
    agotados: agotados.flatMap((id) => {
      exigir(esTexto(id), 'agotados debe ser una lista de ids de producto (texto).');
      return idSinPrefijo(id, 'p') || [];
    }),
  };
}

/**
 * A missing field counts as an empty list and so clears what it covers; null does not take the
 * default and is rejected.
 */
function listaDe(cuerpo: Registro, campo: string): unknown[] {
  const { [campo]: elementos = [] } = cuerpo;
  exigir(Array.isArray(elementos), `${campo} debe ser una lista.`);
  exigirCabida(campo, elementos, MAX_ELEMENTOS);
  return elementos;
}

/**
 * The id comes from the body, so it is cut to 64 characters to keep the message short.
 */
function leerCoste(id: string, coste: unknown): number {
  exigir(esNumeroHasta(coste, MAX_COSTE), `El coste de ${id.slice(0, 64)} no es un número válido.`);
  return coste;
}
