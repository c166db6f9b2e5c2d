// A product's own step titles in the base; their rules are shared with the screens.
import type { TitulosPasos } from '../../../comun/tipos/producto.ts';
import { limpiarTitulosPasos, textoParaGuardar } from '../../../comun/titulosPasos.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';

export function normalizarTitulosPasos(valor: unknown): TitulosPasos | undefined {
  const visto = limpiarTitulosPasos(valor);
  if (!visto.ok) throw fallo(visto.error, 400);
  return visto.valor;
}

/** An absent value leaves what is stored; any other replaces it whole. */
export function guardarTitulosPasos(db: Base, productoId: number, valor: unknown): TitulosPasos | undefined {
  const titulos = normalizarTitulosPasos(valor);
  if (titulos) {
    db.sql.run`UPDATE productos SET titulos_pasos = ${textoParaGuardar(titulos)}, updated_at = datetime('now')
      WHERE id = ${productoId}`;
  }
  return titulos;
}
