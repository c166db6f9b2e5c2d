// One upload: the service's copy of the menu and its photos is made equal to ours, sending only what changed.
import type { SubidaDeCarta } from '../../../comun/tipos/cartaWeb.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { enFila } from '../../utils/enFila.ts';
import { sha256De } from '../../utils/huella.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { type ClienteCartaWeb, ErrorCartaWeb } from './cartaWebCliente.ts';
import { construirCarta, refDeProducto } from './construirCarta.ts';
import { type Foto, fotosDePublicados, redimensionarFoto } from './fotosWeb.ts';

const CLAVE_HUELLA = 'cartaweb_huella_carta';
/** The shop that the hash and the photo rows speak of. */
const CLAVE_DESTINO = 'cartaweb_destino';
/** In place of a hash: something was sent, and it is like nothing that there is now. */
const DESCONOCIDA = 'desconocida';

interface Opciones {
  uploadsDir: string;
  /** Sends the menu even when the service should have it already. */
  forzar?: boolean;
  /** Asked before each photo; once it says no, the rest wait for another run. */
  hayTiempo?: () => boolean;
}

/** `pendiente` tells that some photo is still to be sent or removed. A menu that fails to go up throws. */
export async function sincronizarCarta(
  db: Base,
  cliente: ClienteCartaWeb,
  { uploadsDir, forzar = false, hayTiempo = () => true }: Opciones,
): Promise<{ resultado: SubidaDeCarta; pendiente: boolean }> {
  olvidarOtroDestino(db, cliente.destino);
  const { carta, advertencias, publicados } = construirCarta(db);
  const ids = publicados.map(({ id }) => id);
  const resultado: SubidaDeCarta = {
    ok: true,
    subida: false,
    productos: carta.productos.length,
    categorias: carta.categorias.length,
    advertencias,
    fotos: { subidas: 0, borradas: 0, omitidas: 0, errores: 0 },
  };
  const huellaAnterior = getConfig(db, CLAVE_HUELLA);
  if (!ids.length && !huellaAnterior) {
    advertencias.push('Ningún producto marcado para la web: no se sube nada todavía');
    return { resultado, pendiente: false };
  }

  const huella = sha256De(JSON.stringify(carta));
  if (forzar || huella !== huellaAnterior) {
    await cliente.subirCarta(carta);
    resultado.subida = true;
    apuntar(db, cliente, () => {
      setConfig(db, CLAVE_HUELLA, huella);
      // The service drops the photo of a product that leaves the menu.
      db.sql
        .run`DELETE FROM cartaweb_fotos WHERE producto_id NOT IN (SELECT value FROM json_each(${lista(ids)}))`;
    });
  }

  const { fotos } = resultado;
  const { porSubir, porBorrar } = cambiosDeFotos(db, ids, await fotosDePublicados(publicados, uploadsDir));
  const tandas = [
    porSubir.map((foto) => () => subirFoto(db, cliente, foto)),
    porBorrar.map((id) => () => borrarFoto(db, cliente, id)),
  ];
  let aMedias = false;
  for (const tanda of tandas) {
    for (const paso of tanda) {
      aMedias ||= !hayTiempo();
      if (aMedias) break;
      try {
        fotos[await paso()]++;
      } catch (error) {
        fotos.errores++;
        if (error instanceof ErrorCartaWeb && (error.red || [401, 429].includes(error.status))) break;
      }
    }
  }
  if (fotos.errores) advertencias.push(`${fotos.errores} foto(s) no se pudieron subir; se reintentará`);
  return { resultado, pendiente: aMedias || fotos.errores > 0 };
}

/** Another address or token may be another shop, which has nothing of what was sent before. */
function olvidarOtroDestino(db: Base, destino: string): void {
  const anterior = getConfig(db, CLAVE_DESTINO);
  if (anterior === destino) return;
  transaccion(db, () => {
    setConfig(db, CLAVE_DESTINO, destino);
    if (!anterior) return;
    setConfig(db, CLAVE_HUELLA, '');
    db.sql.run`DELETE FROM cartaweb_fotos`;
  });
}

/**
 * After a restore nobody knows which menu and photos the service has: it may be any that `otra`, the restored base or
 * the replaced one, had sent. They are sent, or removed, again.
 */
export function desconfiarDeLoSubido(db: Base, otra: Base): void {
  if (getConfig(otra, CLAVE_HUELLA)) setConfig(db, CLAVE_HUELLA, DESCONOCIDA);
  const ids = otra.sql.all<{ id: number }>`SELECT producto_id AS id FROM cartaweb_fotos`;
  db.sql.run`INSERT OR REPLACE INTO cartaweb_fotos (producto_id, huella)
    SELECT id, ${DESCONOCIDA} FROM productos
    WHERE id IN (SELECT value FROM json_each(${lista(ids.map(({ id }) => id))}))`;
}

/** What a slow run sent to the former shop says nothing of the present one. */
function apuntar(db: Base, { destino }: ClienteCartaWeb, trabajo: () => unknown): void {
  if (getConfig(db, CLAVE_DESTINO) === destino) transaccion(db, trabajo);
}

function cambiosDeFotos(db: Base, publicados: readonly number[], fotos: readonly Foto[]) {
  const filas = db.sql.all<{
    producto_id: number;
    huella: string;
  }>`SELECT producto_id, huella FROM cartaweb_fotos`;
  const subidas = new Map(filas.map(({ producto_id, huella }) => [producto_id, huella]));
  const conFoto = new Set(fotos.map(({ productoId }) => productoId));
  return {
    porSubir: fotos.filter(({ productoId, huella }) => subidas.get(productoId) !== huella),
    porBorrar: publicados.filter((id) => subidas.has(id) && !conFoto.has(id)),
  };
}

async function subirFoto(db: Base, cliente: ClienteCartaWeb, { productoId, archivo, huella }: Foto) {
  // The upload by hand may overlap an automatic one; the PC still scales one photo at a time.
  const imagen = await enFila(db, 'foto-web', () => redimensionarFoto(archivo));
  if (!imagen) return 'omitidas';
  await cliente.subirFoto(refDeProducto(productoId), imagen);
  apuntar(
    db,
    cliente,
    () => db.sql.run`INSERT OR REPLACE INTO cartaweb_fotos (producto_id, huella, subida_at)
      SELECT id, ${huella}, datetime('now') FROM productos WHERE id = ${productoId}`,
  );
  return 'subidas';
}

async function borrarFoto(db: Base, cliente: ClienteCartaWeb, productoId: number): Promise<'borradas'> {
  await cliente.borrarFoto(refDeProducto(productoId));
  apuntar(db, cliente, () => db.sql.run`DELETE FROM cartaweb_fotos WHERE producto_id = ${productoId}`);
  return 'borradas';
}
