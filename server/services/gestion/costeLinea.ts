// What one unit of a sold line costs the restaurant: its dish and the options that were chosen.
import type { Base } from '../../db/sqlite.ts';
import { leerDetalleGuardado } from '../catalogo/detalleGuardado.ts';
import { idProducto } from '../catalogo/idsEstables.ts';

interface LineaConDetalle {
  producto_id: number;
  /** As stored, or already read. */
  detalle_json?: unknown;
}

interface Coste {
  /** Euros without VAT, not rounded. */
  coste: number;
  /** `gestion` when any part of it came from the management web. */
  origen: 'gestion' | 'manual';
}

type CosteDeLinea = (Coste & { completo: true }) | { coste: null; completo: false; origen: null };

/** Reads every cost once, and then prices any number of lines from memory. */
export function crearCalculadorDeCostes(db: Base) {
  const platos = costesDePlatos(db);
  const opciones = new Map(
    db.sql.all<{ opcion_ref: string; producto_ref: string; coste: number }>`
      SELECT opcion_ref, producto_ref, coste FROM gestion_costes_opcion`.map(
      ({ opcion_ref, producto_ref, coste }) => [`${opcion_ref} ${producto_ref}`, coste],
    ),
  );

  /** Its cost on this dish wins over its general one, and that over the cost of the product that it stands for. */
  function costeDeOpcion(plato: number, opcionId: unknown, enlazado: unknown): Coste | undefined {
    const coste = opciones.get(`${opcionId} ${idProducto(plato)}`) ?? opciones.get(`${opcionId} `);
    if (coste !== undefined) return { coste, origen: 'gestion' };
    return platos.get(Number(String(enlazado).replace(/^p/, '')));
  }

  return {
    costeUnitario({ producto_id, detalle_json }: LineaConDetalle): CosteDeLinea {
      const plato = platos.get(producto_id);
      if (!plato) return { coste: null, completo: false, origen: null };
      let { coste, origen } = plato;
      const elegidas = leerDetalleGuardado(detalle_json)?.opciones;
      for (const opcion of Array.isArray(elegidas) ? elegidas : []) {
        const parte = costeDeOpcion(producto_id, opcion?.opcion_id, opcion?.producto_id);
        coste += parte?.coste ?? 0;
        if (parte?.origen === 'gestion') origen = 'gestion';
      }
      return { coste, completo: true, origen };
    },
  };
}

/** A cost of 0 from the web is a cost; one typed by the owner is none. */
function costesDePlatos(db: Base): Map<number, Coste> {
  const productos = db.sql.all<{ id: number; coste: number; coste_gestion: number | null }>`
    SELECT id, coste, coste_gestion FROM productos WHERE coste_gestion IS NOT NULL OR coste > 0`;
  return new Map(
    productos.map(({ id, coste, coste_gestion }) => [
      id,
      coste_gestion === null
        ? { coste: coste / 100, origen: 'manual' }
        : { coste: coste_gestion, origen: 'gestion' },
    ]),
  );
}
