// Imports the file of one menu: all or nothing, after a copy of the base. Every menu file comes in through here.
import type { CartaImportada, ResumenDeImportacion } from '../../../comun/tipos/cartaArchivo.ts';
import { copiarYPodar, type OpcionesDeCopia } from '../../db/copiasDeBase.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { ejecutarPlan } from './ejecutarPlan.ts';
import { type AjustesDePlan, type Conservados, type Plan, planDeImportacion } from './planDeImportacion.ts';
import { publico } from './vistaDelPlan.ts';

const PREFIJO_COPIA = 'pos.db.antes-de-importar-carta-';

export interface OpcionesDeImportacion extends AjustesDePlan, OpcionesDeCopia {
  modo?: unknown;
  /** False when the caller has taken a copy already. */
  copiar?: boolean;
  /** Called once, after the commit of an import that changed something. */
  alAplicar?: ((resumen: ResumenDeImportacion) => void) | null;
}

export async function aplicarCarta(
  db: Base,
  entrada: unknown,
  opciones: OpcionesDeImportacion = {},
): Promise<CartaImportada & { conservados?: Conservados }> {
  const planear = () => planDeImportacion(db, entrada, opciones.modo, opciones);
  const resultadoDe = (plan: Plan, copia: string | null) => {
    const vista = publico(plan);
    return {
      aplicada: vista.hayCambios,
      ...vista,
      ...(opciones.conservar && { conservados: plan.conservados }),
      copia,
    };
  };
  let plan = planear();
  let resultado = resultadoDe(plan, null);
  if (resultado.hayCambios && opciones.copiar !== false) {
    const copia = await copiarYPodar(db, PREFIJO_COPIA, opciones);
    // The catalogue may have changed meanwhile. From this plan to the commit nothing may be awaited.
    plan = planear();
    resultado = resultadoDe(plan, copia);
  }
  if (!resultado.hayCambios) return resultado;
  transaccion(db, () => {
    ejecutarPlan(db, plan);
    return resultado;
  });
  avisarDeImportacion(opciones, resultado.resumen);
  return resultado;
}

export const avisarDeImportacion = (
  { alAplicar }: OpcionesDeImportacion,
  resumen: ResumenDeImportacion,
): void => intentar('[carta] aviso tras importar:', () => alAplicar?.(resumen));
