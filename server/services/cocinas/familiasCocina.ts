// Which kitchen prepares each family, and what its lines do on the tickets of the others.
import {
  type FamiliaCocina,
  type IdCocina,
  type ReglasPizzeria,
  ROLES_SIGUE,
  type RolesDeFamilia,
  type RolSigue,
} from '../../../comun/tipos/cocina.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { COCINAS, exigirCocina, getCocinas } from './cocinasService.ts';
import { leerSigueJson } from './sigue.ts';

interface FilaFamilia {
  id: number;
  nombre: string;
  cocina: IdCocina | null;
  en_sigue: 0 | 1 | null;
  sigue_json: string | null;
}

interface CambiosDeFamilia {
  cocina?: unknown;
  en_sigue?: unknown;
  /** Kitchen to role; a kitchen that is not named keeps its role, an empty one loses it. */
  sigue?: unknown;
}

const vacio = (valor: unknown): boolean => valor === null || valor === '';

export const listarFamilias = (db: Base): FamiliaCocina[] =>
  db.sql.all<FilaFamilia>`SELECT id, nombre, cocina, en_sigue, sigue_json FROM categorias
    WHERE eliminado = 0 ORDER BY orden, id`.map(detallar);

const detallar = ({ sigue_json, ...familia }: FilaFamilia): FamiliaCocina => ({
  ...familia,
  en_sigue_efectivo: familia.en_sigue === null ? familia.cocina !== null : familia.en_sigue === 1,
  sigue: leerSigueJson(sigue_json),
});

export function guardarFamilia(db: Base, id: number, cambios: CambiosDeFamilia): FamiliaCocina {
  return transaccion(db, () => {
    const familia = exigirFamilia(db, id);
    if (cambios.cocina !== undefined) {
      const cocina = vacio(cambios.cocina) ? null : exigirCocina(cambios.cocina);
      db.sql.run`UPDATE categorias SET cocina = ${cocina}, updated_at = datetime('now') WHERE id = ${id}`;
      // The family's choice rules its products, so none keeps a kitchen of its own.
      db.sql.run`UPDATE productos SET cocina = NULL, updated_at = datetime('now')
        WHERE categoria_id = ${id} AND cocina IS NOT NULL`;
    }
    if (cambios.en_sigue !== undefined) {
      const enSigue = cambios.en_sigue === null ? null : Number(Boolean(cambios.en_sigue));
      db.sql.run`UPDATE categorias SET en_sigue = ${enSigue}, updated_at = datetime('now') WHERE id = ${id}`;
    }
    if (cambios.sigue !== undefined) {
      const roles = fundirRoles(leerSigueJson(familia.sigue_json), cambios.sigue);
      const texto = Object.keys(roles).length ? JSON.stringify(roles) : null;
      db.sql.run`UPDATE categorias SET sigue_json = ${texto}, updated_at = datetime('now') WHERE id = ${id}`;
    }
    return detallar(exigirFamilia(db, id));
  });
}

function exigirFamilia(db: Base, id: number): FilaFamilia {
  const familia = db.sql.get<FilaFamilia>`SELECT id, nombre, cocina, en_sigue, sigue_json FROM categorias
    WHERE id = ${id} AND eliminado = 0`;
  if (!familia) throw fallo('Familia no encontrada', 404);
  return familia;
}

function fundirRoles(guardados: RolesDeFamilia, cambios: unknown): RolesDeFamilia {
  const roles = { ...guardados };
  for (const [cocina, valor] of Object.entries(cambios ?? {})) {
    const id = exigirCocina(cocina);
    if (vacio(valor)) delete roles[id];
    else roles[id] = exigirRol(valor);
  }
  return roles;
}

function exigirRol(valor: unknown): RolSigue {
  const rol = ROLES_SIGUE.find((conocido) => conocido === valor);
  if (!rol) throw fallo(`Valor no válido para «sigue, sigue»: ${valor}`, 400);
  return rol;
}

/**
 * Roles of all families at once, for a kitchen of pizzas and a general one: on the pizzas' ticket only
 * starters are worth listing, on the other one what is packed along with the food.
 */
export function aplicarReglasPizzeria(db: Base, pizzas?: unknown): ReglasPizzeria {
  const porNombre = () => getCocinas(db).find(({ nombre }) => /pizza/i.test(nombre))?.id ?? 1;
  const cocinaPizzas = pizzas === undefined || pizzas === null ? porNombre() : exigirCocina(pizzas);
  const general = COCINAS.find((id) => id !== cocinaPizzas) as IdCocina;
  return transaccion(db, () => {
    for (const { id, nombre, cocina } of listarFamilias(db)) {
      const sigue: RolesDeFamilia = {};
      if (cocina !== cocinaPizzas)
        sigue[cocinaPizzas] = /entrante/i.test(nombre) ? 'detalle_si_solo' : 'sigue';
      if (cocina !== general) sigue[general] = cocina === cocinaPizzas ? 'sigue' : 'detalle_llevar';
      guardarFamilia(db, id, { sigue });
    }
    return { cocinaPizzas, familias: listarFamilias(db) };
  });
}

/** Once for each base: a family whose products all named the same kitchen takes it over from them. */
export function asegurarFamiliasPorCocina(db: Base): void {
  if (getConfig(db, 'familias_cocina_migrado') === 'si') return;
  transaccion(db, () => {
    const familias = db.sql.all<{ id: number; cocina: number }>`
      SELECT categoria_id AS id, min(cocina) AS cocina FROM productos
      WHERE eliminado = 0 AND categoria_id IN (SELECT id FROM categorias WHERE eliminado = 0 AND cocina IS NULL)
      GROUP BY categoria_id HAVING count(cocina) = count(*) AND min(cocina) = max(cocina)`;
    for (const { id, cocina } of familias) {
      db.sql.run`UPDATE categorias SET cocina = ${cocina} WHERE id = ${id}`;
      db.sql.run`UPDATE productos SET cocina = NULL WHERE categoria_id = ${id} AND eliminado = 0`;
    }
    setConfig(db, 'familias_cocina_migrado', 'si');
  });
}
